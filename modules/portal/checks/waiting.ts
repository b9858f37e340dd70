// The checks that only this device has: the outbox's, and the stored intent, which may not have reached the outbox.
import type { Host } from "../../../contracts/host";
import type { PortalCheckEnvelope } from "../../../contracts/portal-checks";
import { paced } from "../../../lib/async";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { CHECK_PATH, checkIntent } from "../writes/intents";
import { presentOwner } from "../writes/owner";
import { earlierDayOf, queuedWrites } from "../writes/send";
import { type CheckRow, type WaitingCheck, waitingOf } from "./record";

/** A damaged one is reported by the dialog. */
function unsettledIntent(): PortalCheckEnvelope | undefined {
  const actor = presentOwner()?.expected_actor;
  try {
    return actor ? checkIntent.read(actor) : undefined;
  } catch {
    return undefined;
  }
}

export function createWaitingChecks(host: Host) {
  const { signal } = host;
  let queued: WaitingCheck[] | undefined;
  let newestLook = 0;
  let changed = () => {};

  function unsettled(): WaitingCheck[] {
    const intent = unsettledIntent();
    if (!intent) return [];
    const { client_key: key, amount, source_event_at: madeAt, expected_actor: actor } = intent;
    return [{ key, amount, madeAt, needsRepeat: queued !== undefined && checkIntent.wasTold(actor, key) }];
  }

  /** Among today's checks, last night's must not pass for one of them. */
  function list(): WaitingCheck[] {
    return [...(queued ?? []), ...unsettled()].map((check) => {
      const date = check.madeAt && earlierDayOf(host, { source_event_at: check.madeAt });
      return { ...check, day: date && dayAndMonth(date) };
    });
  }

  /** An outbox that cannot be read keeps the rows that it had. */
  async function look(): Promise<void> {
    const turn = ++newestLook;
    const entries = await queuedWrites(CHECK_PATH).catch(() => undefined);
    if (turn !== newestLook || signal.aborted) return;
    queued = entries?.map(waitingOf) ?? queued ?? [];
    changed();
  }

  /** The stored intent has gone to the outbox. Until that is read, its row must not disappear. */
  function take({ client_key: key, amount, source_event_at: madeAt }: PortalCheckEnvelope): Promise<void> {
    queued = [...(queued ?? []), { key, amount, madeAt }];
    return look();
  }

  /** The server has it after all. Neither its answer nor the outbox of a full phone could say so, and it would hold up the next one. */
  function letGoListed(listed: readonly CheckRow[]): void {
    const intent = unsettledIntent();
    const key = intent?.client_key ?? "";
    if (
      intent &&
      checkIntent.wasTold(intent.expected_actor, key) &&
      listed.some(({ client_key }) => client_key === key)
    )
      checkIntent.confirm(intent.expected_actor, key);
  }

  /** The server has refused it, and what was in its way may be gone. */
  async function retry(key: string): Promise<void> {
    const entry = (await queuedWrites(CHECK_PATH)).find(({ body }) => body.client_key === key);
    if (entry) await globalThis.TarkelPWA?.retryEntry(entry);
  }

  addEventListener("tarkel:pwa-outbox-changed", paced("[portal] the waiting checks were not read again", look), {
    signal,
  });

  return {
    list,
    look,
    take,
    letGoListed,
    retry,
    /** The stored intent has changed. */
    repaint: () => changed(),
    onChange(listener: () => void): void {
      changed = listener;
    },
  };
}

export type WaitingChecks = ReturnType<typeof createWaitingChecks>;
