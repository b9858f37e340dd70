/**
 * One kind of write. Make it once, when the screen is mounted: it holds the keys of what is not settled yet.
 *
 *   const markSent = createCommand(host, { failure: "Не удалось сохранить отметку" });
 *   const outcome = await markSent.send({ path: "/api/shipment-marks", body: { city, date, sent }, about: date });
 *   if (report(host, outcome, "Отметка сохранена")) await marks.reload();
 *
 * `send` never rejects and is not ended by leaving the screen. Keep the time of the press out of the body: what
 * differs from the last attempt is a new intent and gets a new key. Where records are added one at a time, say
 * `isOneRecord`: whoever corrects a field after a lost answer would make a second one. Where these carry money, name the
 * list that shows them (`listed`): it is read before anybody repeats a write without an answer.
 */
import type { Host } from "../../contracts/host";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import type { Reply } from "../../contracts/reply";
import { actorRefOf } from "../domain/identity";
import { exchange, SIDE_LIMIT_MS, USUAL_LIMIT_MS, uploadTimeMs } from "../net/api";
import { asRecord, asText, errorMessage } from "../parse";
import { noteDeparture } from "./departures";
import { createIntentKeys, fingerprintOf, type KeyOptions } from "./intent-keys";
import { type Failed, type Ignored, judgeAnswer, type Outcome, type OutcomeTexts } from "./outcome";
import { acceptedAs, equalsShown, findUnheard, judgeSilence, type Listed } from "./unheard";

export type CommandHost = Pick<Host, "transport"> & { state: Pick<Host["state"], "profile"> };

type Body = Record<string, unknown>;

export interface CommandOptions extends OutcomeTexts, KeyOptions {
  /** The body's member for the key, "clientKey" by default. False for an endpoint that takes none. */
  keyField?: string | false;
  /** Headers that carry the key too. */
  keyHeaders?: readonly string[];
  /** `UPLOAD_LIMIT_MS` for a body with a file. */
  limitMs?: number;
  /**
   * Without any answer the write is sent once more, under its key, before anybody hears that it has failed: the first may have
   * arrived. For small writes that the server may take twice.
   */
  asksAgain?: boolean;
}

export interface Write {
  path: string;
  method?: "POST" | "PUT" | "PATCH" | "DELETE";
  body?: object;
  /** In place of a body, for an endpoint that takes a file as a browser's form sends it. It carries no key. */
  form?: FormData;
  /** The record, where the path does not name it. Writes about one record go out in turn, others side by side. */
  about?: string | number;
  /** A key that the caller holds: a dialog's for as long as it is open, or a file's. */
  key?: string;
  /** Of the file in the body, which gets the time that it needs on a slow line. */
  fileBytes?: number;
  /** Sent directly, it also gets out when the page is closed at that moment. For small bodies only. */
  keepalive?: boolean;
  /** A file that the form's own write will name: until that has left, the form is not taken away. */
  isPart?: boolean;
  /** Where the new record shows. After no answer it is looked for there, and found, it counts as accepted. */
  listed?: Listed;
  /** A button that looks busy meanwhile. */
  control?: Element | null;
  /** In place of `ok`. A success that it rejects is unanswered. */
  proves?(reply: Reply): boolean;
  /** Makes it an offline command: it goes through the outbox also when online, and comes back as "queued". */
  offline?: OfflineCommandOptions;
  /** As `offline`, through another of the outbox's enqueues, which gets the body with its key. */
  enqueue?(body: Body, key: string): Promise<unknown>;
  /** Sent directly, and handed to this enqueue only when no answer comes. */
  enqueueUnanswered?(body: Body, key: string): Promise<unknown>;
}

export interface Command {
  send(write: Write): Promise<Outcome>;
  /** Whether any write of this kind is under way, or one about that record. */
  isSending(about?: string | number): boolean;
}

type Settled = Exclude<Outcome, Ignored>;

interface Flight {
  about: Write["about"];
  fingerprint: string;
  outcome: Promise<Settled>;
}

/** The paths of the records that this page has deleted, the latest last. */
const deleted: string[] = [];
const DELETION = /\/(delete|revoke)$/;

function noteDeletion({ path, method }: Write): void {
  const [address = ""] = path.split("?");
  if (method === "DELETE" || DELETION.test(address)) deleted.push(address.replace(DELETION, ""));
}

/** Whether the reply is about a record that this page has deleted since: a repeated key brings the first reply again. */
function namesDeleted({ path }: Write, reply: Reply, since: number): boolean {
  const ids = [reply, ...Object.values(reply)].map((part) => asText(asRecord(part).id));
  return ids.some((id) => deleted.includes(`${path}/${encodeURIComponent(id)}`, since));
}

function withoutResponse(kind: Failed["kind"], key: string, message: string): Failed {
  return { kind, key, message, status: 0, code: "", reply: {} };
}

export function createCommand(host: CommandHost, options: CommandOptions): Command {
  const { keyField = "clientKey", keyHeaders = [] } = options;
  const keys = createIntentKeys(options);
  /** By slot (a kind of write to one record), the last write: the next one waits for it. */
  const flights = new Map<string, Flight>();
  /** Writes without an answer, by key: the length of `deleted` at that time, and listed records that looked the same before. */
  const lost = new Map<string, { deletions: number; fingerprint?: string; equals?: readonly string[] }>();

  /** An enqueue that throws has stored nothing. One that finds the write already waiting answers with that one's key. */
  async function queue(key: string, enqueue: () => Promise<unknown>): Promise<Settled> {
    try {
      const stored = asRecord(await enqueue());
      return { kind: "queued", key: asText(stored.clientKey ?? asRecord(stored.body).clientKey) || key };
    } catch (error) {
      return withoutResponse("refused", key, errorMessage(error, options.failure));
    }
  }

  async function sendDirectly(
    { path, method = "POST", form, keepalive, proves, fileBytes = 0 }: Write,
    body: Body | undefined,
    key: string,
    usualLimitMs = options.limitMs ?? USUAL_LIMIT_MS,
  ) {
    const headers = new Headers(keyHeaders.map((name): [string, string] => [name, key]));
    if (body && !form) headers.set("Content-Type", "application/json");
    try {
      const content = form ?? (body && JSON.stringify(body));
      const init = { method, headers, body: content, ...(keepalive && { keepalive }) };
      const limitMs = Math.max(usualLimitMs, uploadTimeMs(fileBytes));
      return judgeAnswer(await exchange(host.transport, path, init, limitMs), key, options, proves);
    } catch (error) {
      return withoutResponse("unanswered", key, options.unanswered ?? errorMessage(error, options.failure));
    }
  }

  async function deliver(write: Write, key: string): Promise<Settled> {
    const { path, method = "POST", offline, enqueue, enqueueUnanswered } = write;
    const engine = globalThis.TarkelOfflineOperations;
    if (offline && engine) {
      // The engine knows whether the same intent still waits, so the key is its choice unless the caller holds one.
      const body = { ...write.body, ...(write.key && { clientKey: write.key }) };
      return queue(key, async () => (await engine.request(path, { method, body }, offline)).json());
    }
    const body: Body = { ...write.body, ...(keyField && { [keyField]: key }) };
    if (enqueue) return queue(key, () => enqueue(body, key));
    const sent = write.body || keyField ? body : undefined;
    const first = await sendDirectly(write, sent, key);
    const isUnclear = first.kind === "unanswered" && first.status === 0 && options.asksAgain;
    const outcome = isUnclear ? await sendDirectly(write, sent, key, SIDE_LIMIT_MS) : first;
    if (outcome.kind !== "unanswered" || !enqueueUnanswered) return outcome;
    const rescued = await queue(key, () => enqueueUnanswered(body, key));
    return rescued.kind === "queued" ? rescued : outcome;
  }

  /** Looks for the record before a repeat, too: the first attempt may have arrived late. */
  async function deliverOnce(write: Write, key: string, fingerprint: string): Promise<Settled> {
    const { listed } = write;
    if (!listed) return deliver(write, key);
    const before = lost.get(key);
    const earlier = before?.fingerprint === fingerprint ? before : undefined;
    const equals = earlier ? earlier.equals : (listed.equals ?? equalsShown(listed));
    const late = (earlier || listed.equals) && (await findUnheard(host.transport, listed, equals));
    if (late) return acceptedAs(late, key, true);
    const hasLeft = navigator.onLine;
    const outcome = await deliver(write, key);
    if (outcome.kind !== "unanswered") return outcome;
    lost.set(key, { deletions: before?.deletions ?? deleted.length, fingerprint, equals });
    const found = await findUnheard(host.transport, listed, equals);
    return hasLeft || found !== undefined ? judgeSilence(outcome, found) : outcome;
  }

  async function settle(write: Write, slot: string, fingerprint: string, before?: Flight): Promise<Settled> {
    if (before) await before.outcome;
    const key = write.key ?? keys.keyFor(slot, fingerprint);
    const outcome = await deliverOnce(write, key, fingerprint);
    if (outcome.kind === "unanswered") lost.set(key, lost.get(key) ?? { deletions: deleted.length });
    else keys.release(slot, key);
    if (outcome.kind !== "accepted") return outcome;
    noteDeletion(write);
    // A bonus was added without an answer, found in the list and deleted. Now the same bonus is added again, under the same key:
    // the server would only repeat its first reply, and there would be no bonus. So it is sent under a new key.
    const since = write.key ? undefined : lost.get(key)?.deletions;
    const isGone = since !== undefined && namesDeleted(write, outcome.reply, since);
    return isGone ? settle(write, slot, fingerprint) : outcome;
  }

  async function send(write: Write): Promise<Outcome> {
    const { profile } = host.state;
    const { path, method = "POST", about, control } = write;
    const slot = [profile && actorRefOf(profile), method, path, about].join("|");
    const fingerprint = fingerprintOf([write.body, write.key]);
    const before = flights.get(slot);
    if (before?.fingerprint === fingerprint) return { kind: "ignored" };

    const flight = { about, fingerprint, outcome: settle(write, slot, fingerprint, before) };
    flights.set(slot, flight);
    if (!write.isPart) noteDeparture();
    control?.setAttribute("aria-busy", "true");
    const outcome = await flight.outcome;
    control?.removeAttribute("aria-busy");
    if (flights.get(slot) === flight) flights.delete(slot);
    return outcome;
  }

  return {
    send,
    isSending: (about) => [...flights.values()].some((flight) => about === undefined || flight.about === about),
  };
}
