// The way of a check and of a sale: to the server directly, and into the outbox when the answer proves nothing.
import type { Host } from "../../../contracts/host";
import type { OutboxEntry, OutboxMeta } from "../../../contracts/outbox";
import type { PortalWriteOwner } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { waitAtMost, warnOnFailure } from "../../../lib/async";
import { isStorageFailure } from "../../../lib/device-database";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { sendJson } from "../../../lib/net/api";
import { serverNow } from "../../../lib/net/server-clock";
import { noteWaited } from "../../../lib/net/waited-writes";
import { errorMessage } from "../../../lib/parse";
import { judgeAnswer } from "../../../lib/screen/outcome";
import { CHECK_PATH, SALE_PATH } from "./intents";
import { isStillOwner } from "./owner";

const DIRECT_LIMIT_MS = 15_000;
const NEXT_CUSTOMER_WAIT_MS = 500;
const NOT_CONFIRMED = "Запись не подтверждена";
const TIMED_OUT = "Ответ сервера не подтверждён. Исходная запись сохранена для повтора.";

interface QueuedWrite {
  path: string;
  envelope: PortalWriteOwner & { client_key: string; source_event_at: string };
  meta: OutboxMeta;
}

interface PortalWrite extends QueuedWrite {
  /** The person was offered it for a repeat, and may take it for the next customer's. */
  isRepeat: boolean;
  /** Beyond `ok`; with what the person reads when a success fails it. */
  proof?: { holds(reply: Reply): boolean; missing: string };
}

/** `isRepeat`: it adds nothing for the customer who is here now, being of an earlier day or known before. */
export type Delivery =
  | { kind: "proven"; reply: Reply; isRepeat: boolean }
  | { kind: "queued"; isRepeat: boolean }
  /** Not on the server. The outbox holds it with the reason, until the person sends it again or removes it. */
  | { kind: "refused"; message: string; isRepeat: boolean }
  /** Not on the server, and as it is never will be: what was typed is put right in the form. */
  | { kind: "wrong"; message: string }
  /** Neither on the server for sure nor in the outbox: only the same write may follow. */
  | { kind: "unsettled"; message: string };

type Direct =
  Extract<Delivery, { kind: "proven" | "wrong" | "unsettled" }> | { kind: "unknown" | "refused"; message: string };

async function portalWriteJson(host: Host, { path, envelope, proof, isRepeat }: PortalWrite): Promise<Direct> {
  if (!isStillOwner(envelope)) return { kind: "unsettled", message: "Аккаунт изменился" };
  try {
    const answer = await sendJson(host.transport, "POST", path, envelope, DIRECT_LIMIT_MS);
    if (answer.response.status === 401) {
      // Unless the session guard has halted the page, the person is still signed in and has only changed the password.
      if (!host.state.bootHalted) return { kind: "unknown", message: NOT_CONFIRMED };
      globalThis.TarkelPWA?.pauseAccess();
    }
    const outcome = judgeAnswer(answer, envelope.client_key, { failure: NOT_CONFIRMED });
    if (outcome.kind === "accepted") {
      const { reply } = outcome;
      if (proof && !proof.holds(reply)) return { kind: "unknown", message: proof.missing };
      return { kind: "proven", reply, isRepeat: isRepeat && reply.dedup === true };
    }
    const { kind, status, code, message } = outcome;
    if (kind === "unanswered") return { kind: "unknown", message };
    // Whoever was moved to another city would have every further check refused until the page learns of it.
    if (code === "OWNER_MISMATCH") void globals.refreshCities(true);
    // Goods that have run out would be sold twice, were the sale corrected in the form and sent again later.
    return { kind: status === 400 || code === "OUT_OF_STOCK" ? "wrong" : "refused", message };
  } catch (error) {
    const isTimeout = error instanceof DOMException && error.name === "TimeoutError";
    return { kind: "unknown", message: isTimeout ? TIMED_OUT : errorMessage(error, NOT_CONFIRMED) };
  }
}

/** The business day on which the write counts, unless it is the running one. */
export function earlierDayOf(host: Host, { source_event_at }: { source_event_at: string }): string | undefined {
  const dateAt = (moment: number) => cityOperationalDateIso(host.city.timezone(), new Date(moment));
  const date = dateAt(Date.parse(source_event_at));
  return date === dateAt(serverNow()) ? undefined : date;
}

const NO_OUTBOX = new Error("Аккаунт изменился");

/** Hands the write to the outbox, with the server's reason if it was refused. Answers why that does not take it. */
async function refusalOfOutbox({ path, envelope, meta }: QueuedWrite, reason?: string): Promise<Error | undefined> {
  const outbox = globalThis.TarkelPWA;
  if (!outbox || !isStillOwner(envelope)) return NO_OUTBOX;
  const owner = {
    actorRef: envelope.expected_actor,
    expectedEmployeeId: envelope.expected_employee_id,
    expectedUid: envelope.expected_uid,
    sourceEventAt: envelope.source_event_at,
  };
  try {
    if (reason !== undefined) {
      await (await outbox.keepWrite(path, envelope, { ...meta, ...owner })).refuse(reason);
      return undefined;
    }
    await outbox.queueWrite(path, envelope, { ...meta, ...owner });
    // Its first way has failed, or another one waits before it.
    noteWaited(envelope.client_key);
    void outbox.flushQueue();
    return undefined;
  } catch (error) {
    return error instanceof Error ? error : NO_OUTBOX;
  }
}

export const enqueueWrite = async (write: QueuedWrite) => !(await refusalOfOutbox(write));

/** With a customer waiting, a line that has just failed is not tried again for each of them. */
async function isLineDown(): Promise<boolean> {
  const entries = await Promise.all([CHECK_PATH, SALE_PATH].map(queuedWrites)).catch(() => []);
  return entries.flat().some(({ status }) => status === "pending");
}

async function deliverWrite(host: Host, write: PortalWrite): Promise<Delivery> {
  const isRepeat = write.isRepeat && earlierDayOf(host, write.envelope) !== undefined;
  if ((await isLineDown()) && (await enqueueWrite(write))) return { kind: "queued", isRepeat };
  const direct = await portalWriteJson(host, write);
  if (direct.kind === "proven") {
    const { path, envelope } = write;
    const proven = { actorRef: envelope.expected_actor, path, body: { ...envelope } };
    if (isStillOwner(envelope))
      warnOnFailure("[portal] a receipt was not kept for a start without a network", () =>
        globalThis.TarkelPWA?.keepProvenWrite(proven, direct.reply),
      );
    return { ...direct, isRepeat: direct.isRepeat || isRepeat };
  }
  if (direct.kind === "wrong" || direct.kind === "unsettled") return direct;
  const { kind, message } = direct;
  const refusal = await refusalOfOutbox(write, kind === "refused" ? message : undefined);
  if (!refusal) return kind === "refused" ? { kind, message, isRepeat } : { kind: "queued", isRepeat };
  return { kind: "unsettled", message: isStorageFailure(refusal) ? refusal.message : message };
}

/** A form's writes, one at a time. */
export function createDelivery(host: Host) {
  let underWay: { write: PortalWrite; ended: Promise<void> } | undefined;

  return {
    /** `conclude` is not called once the outbox has taken the write over. */
    async run(write: PortalWrite, conclude: (delivery: Delivery) => void): Promise<void> {
      const delivery = deliverWrite(host, write);
      const flight = {
        write,
        ended: delivery.then((ending) => {
          if (underWay !== flight) return;
          underWay = undefined;
          conclude(ending);
        }),
      };
      underWay = flight;
      await flight.ended;
    },
    /**
     * The form is opened for the next customer, who cannot wait for the last one's answer on a silent line. Answers the write
     * that the outbox has taken over.
     */
    async makeRoom(): Promise<QueuedWrite | undefined> {
      const flight = underWay;
      if (flight) await waitAtMost(flight.ended, NEXT_CUSTOMER_WAIT_MS);
      if (!flight || underWay !== flight || !(await enqueueWrite(flight.write)) || underWay !== flight)
        return undefined;
      underWay = undefined;
      return flight.write;
    },
  };
}

/** This person's entries for the path, oldest first. Rejects when the device's database cannot be read. */
export async function queuedWrites(path: string): Promise<OutboxEntry[]> {
  return ((await globalThis.TarkelPWA?.queuedEntries()) ?? []).filter((entry) => entry.path === path);
}
