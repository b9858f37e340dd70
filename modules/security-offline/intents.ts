/*
 * Remembers for a day that a person wanted something that needs a connection. intent writes or
 * clears a row in the device's snapshot store and announces it on the window; pendingIntent reads
 * the row back while it is still valid. Rows are kept per actor and action.
 */
import type { SecurityAction, SecurityIntent } from "../../contracts/offline-operations";
import { DAY_MS } from "../../lib/durations";
import { asText } from "../../lib/parse";
import { actorRef, demandActor, outbox, signedInActor } from "./rows";

const INTENT_LIFE_MS = DAY_MS;
/** On the window, after every change. */
export const INTENT_EVENT = "tarkel:security-intent";
const ACTIONS: readonly SecurityAction[] = ["passkey-create", "vk-bind"];

/**
 * Begins with the row type and a bar, the prefix by which deleteRows finds these rows.
 */
const intentId = (actor: string, action: SecurityAction) => `security-intent|${actor}|${action}`;

function vkIdOf(value: unknown): string {
  // Accepts 1 to 18 digits without a leading zero: "42" passes, "0" and "042" throw before
  // anything is stored.
  if (!/^[1-9]\d{0,17}$/.test(asText(value))) throw new Error("Некорректный ID VK");
  return asText(value);
}

export async function intent(
  action: SecurityAction = "passkey-create",
  clear = false,
  details?: { vkUserId?: unknown },
) {
  if (!ACTIONS.includes(action)) throw new Error("Неизвестное интерактивное действие");
  const actor = signedInActor();
  const id = intentId(actor, action);
  const savedAt = Date.now();
  const row: SecurityIntent | null = clear
    ? null
    : {
        id,
        type: "security-intent",
        actorRef: actor,
        action,
        savedAt,
        expiresAt: savedAt + INTENT_LIFE_MS,
        ...(action === "vk-bind" && details && { vkUserId: vkIdOf(details.vkUserId) }),
      };
  // The actor is compared again by the callback, since the account may change while the store is
  // being opened.
  await outbox().snapshotRow(id, row, () => actorRef() === actor);
  // Sent before the actor check, so listeners look again even when the call then fails.
  dispatchEvent(new Event(INTENT_EVENT));
  demandActor(actor);
  return row;
}

export async function pendingIntent(action: SecurityAction = "passkey-create"): Promise<SecurityIntent | null> {
  const row = await outbox().snapshotRow<SecurityIntent>(intentId(actorRef(), action));
  // The owner is read anew after the wait. A row counts as expired from the very millisecond of
  // expiresAt; it is ignored here, not deleted.
  return row && row.actorRef === actorRef() && row.expiresAt > Date.now() ? row : null;
}
