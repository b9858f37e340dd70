// Whether an hourly digest is heard, and how loud the till rings for it.
import type { ReceiptSoundKind } from "../../../contracts/game-feedback";
import type { NotificationItem } from "../../../contracts/notifications";
import { notificationCreatedMs } from "../merging";

/** Polls that are further apart, and hours that ended longer ago, are old news. */
export const FRESH_MS = 90_000;
/** The server's times are whole seconds. */
const ROUNDING_MS = 1000;

interface Moments {
  /** When the poll before this one was sent; 0 when none counts. */
  previousPoll: number;
  now: number;
}

/** A digest that deviates in any field is silent. */
export function soundOf(
  item: NotificationItem,
  uid: number,
  { previousPoll, now }: Moments,
): ReceiptSoundKind | undefined {
  const { kind, entityId, hourlyCash: cash } = item;
  if (kind !== "digest" || cash?.version !== 1 || cash.scope !== "all" || cash.currencyCode !== "RUB") return undefined;
  const isOwn = cash.recipientUid === uid && cash.entityId === entityId;
  const isHour = /^\d{4}-\d\d-\d\dT\d\d$/.test(cash.bucket) && entityId === `digest:hourly:all:${uid}:${cash.bucket}`;
  const { amountMinor } = cash;
  if (!isOwn || !isHour || !Number.isSafeInteger(amountMinor) || amountMinor <= 0) return undefined;

  const ended = cash.windowEndUtc?.endsWith("Z") ? Date.parse(cash.windowEndUtc) : Number.NaN;
  const created = notificationCreatedMs(item);
  const isJustOver = ended >= previousPoll - ROUNDING_MS && ended <= now && now - ended <= FRESH_MS;
  if (!isJustOver || !(created >= ended - ROUNDING_MS && created <= now + ROUNDING_MS)) return undefined;
  return amountMinor < 700_000 ? "small" : amountMinor < 1_800_000 ? "medium" : "large";
}
