// The checks that only this device has: the outbox's, and the stored intent, which may not have reached the outbox.
import type { Host } from "../../../contracts/host";
import type { PortalCheckEnvelope } from "../../../contracts/portal-checks";
import { paced } from "../../../lib/async";
import { CHECK_PATH, checkIntent } from "../writes/intents";
import { presentOwner } from "../writes/owner";
import { queuedWrites } from "../writes/send";
import { type WaitingCheck, waitingOf } from "./record";

/** A refused intent waits for nothing, and a damaged one is reported by the dialog. */
function unsettledIntent(): PortalCheckEnvelope | undefined {
  const actor = presentOwner()?.expected_actor;
  try {
    const intent = actor ? checkIntent.read(actor) : undefined;
    return intent && !checkIntent.isRefused(intent.expected_actor, intent.client_key) ? intent : undefined;
  } catch {
    return undefined;
  }
}

export function createWaitingChecks({ signal }: Host) {
  let queued: WaitingCheck[] | undefined;
  let newestLook = 0;
  let changed = () => {};

  function list(): WaitingCheck[] {
    const intent = unsettledIntent();
    if (!intent) return queued ?? [];
    const { client_key: key, amount, expected_actor: actor } = intent;
    return [...(queued ?? []), { key, amount, needsRepeat: queued !== undefined && checkIntent.wasTold(actor, key) }];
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
  function take({ client_key: key, amount }: Pick<PortalCheckEnvelope, "client_key" | "amount">): Promise<void> {
    queued = [...(queued ?? []), { key, amount }];
    return look();
  }

  /** The server has refused it, and what was in its way may be gone. */
  async function retry(key: string): Promise<void> {
    const entry = (await queuedWrites(CHECK_PATH)).find(({ body }) => body.client_key === key);
    if (entry) await globalThis.TarkelPWA?.pwaRetryEntry(entry);
  }

  addEventListener("tarkel:pwa-outbox-changed", paced("[portal] the waiting checks were not read again", look), {
    signal,
  });

  return {
    list,
    look,
    take,
    retry,
    /** The stored intent has changed. */
    repaint: () => changed(),
    onChange(listener: () => void): void {
      changed = listener;
    },
  };
}

export type WaitingChecks = ReturnType<typeof createWaitingChecks>;
