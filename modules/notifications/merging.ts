// Repeats, and alerts about one delivery, become one entry of the panel.
import type { NotificationEntry, NotificationItem, ReadableNotification } from "../../contracts/notifications";
import { humanizeObservabilityNotification } from "../../lib/domain/observability";

type Mergeable = ReadableNotification & Partial<NotificationEntry>;

const REPEAT_WITHIN_MS = 90_000;
const REPEATS_WITHOUT_ENTITY = /заруба|новый лидер/i;

function asEntry(entry: Mergeable): NotificationEntry {
  return {
    ...entry,
    notificationIds: entry.notificationIds ?? [entry.id],
    notificationCount: entry.notificationCount ?? 1,
    groupUnread: entry.groupUnread ?? (entry.read ? 0 : 1),
  };
}

/** Into the newer entry, whose text and time stay. Only copies that this module has made are changed. */
function fold(into: NotificationEntry, later: NotificationEntry): void {
  into.notificationIds = [...into.notificationIds, ...later.notificationIds];
  into.notificationCount += later.notificationCount;
  into.groupUnread += later.groupUnread;
  into.read &&= later.read;
}

function groupCheckIncidentNotifications(entries: readonly Mergeable[]): Mergeable[] {
  const merged = new Map<string, NotificationEntry>();
  return entries.flatMap((entry) => {
    const incident = entry.deliveryIncident;
    if (!incident) return [entry];
    const { id, city, source } = incident;
    const key = id ? `event:${id}:${city}` : `legacy:${city}:${source}`;
    const known = merged.get(key);
    const own = asEntry(entry);
    if (known) {
      fold(known, own);
      return [];
    }
    merged.set(key, own);
    return [own];
  });
}

/** NaN for a time that cannot be read. One without a zone is UTC. */
export function notificationCreatedMs({ createdAt }: Pick<NotificationItem, "createdAt">): number {
  const stamp = String(createdAt ?? "").replace(" ", "T");
  return Date.parse(/(Z|[+-]\d\d:?\d\d)$/i.test(stamp) ? stamp : `${stamp}Z`);
}

function repeatKeyOf({ kind, entityId, title, body, city, linkRoute }: Mergeable): string | undefined {
  if (!entityId?.trim() && !REPEATS_WITHOUT_ENTITY.test(title)) return undefined;
  return [kind, entityId, title, body, city, linkRoute].map((text) => String(text ?? "").trim()).join("\n");
}

function groupRepeatedNotifications(entries: readonly Mergeable[]): NotificationEntry[] {
  const newest = new Map<string, NotificationEntry>();
  return entries.flatMap((entry) => {
    const key = repeatKeyOf(entry);
    const own = asEntry(entry);
    const known = key === undefined ? undefined : newest.get(key);
    // Two times of which one is unreadable are never close.
    if (known && Math.abs(notificationCreatedMs(known) - notificationCreatedMs(own)) <= REPEAT_WITHIN_MS) {
      fold(known, own);
      return [];
    }
    if (key !== undefined) newest.set(key, own);
    return [own];
  });
}

/** What the panel shows of a reply's items. */
export function entriesOf(
  items: readonly NotificationItem[],
  cityTitle?: (code: string) => string | undefined,
): NotificationEntry[] {
  const readable = items.map((item) => humanizeObservabilityNotification(item, cityTitle));
  return groupRepeatedNotifications(groupCheckIncidentNotifications(readable));
}
