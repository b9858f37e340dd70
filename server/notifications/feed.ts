// What a person finds in the bell. Every right, city and switch is judged anew at each read.
import type { NotificationItem, NotificationsReply } from "../../contracts/notifications";
import { noticesFor, type StoredNotice } from "../ground/notifications";
import { worldRecords } from "../ground/records";
import { type Account, utcTime, type World } from "../ground/world";
import { isInBell } from "./choices";
import { isUrgent } from "./kinds";
import { seedNotices } from "./seed";
import { textOf } from "./templates";

const readMarks = worldRecords("notifications.readMarks", (world) => {
  seedNotices(world);
  return new Map<Account, Set<string>>();
});

function marksOf(world: World, account: Account): Set<string> {
  const marks = readMarks(world).get(account) ?? new Set();
  readMarks(world).set(account, marks);
  return marks;
}

export function itemFor(world: World, account: Account, notice: StoredNotice): NotificationItem {
  const { id, kind, city, entityId = "", businessDate, route, createdAt, settled = false, hourlyCash } = notice;
  return {
    id,
    kind,
    ...textOf(world, notice),
    city: city?.code ?? "",
    // With a decided registration's id its buttons would come back.
    entityId: settled && entityId.startsWith("reg:") ? "" : entityId,
    linkRoute: route,
    ...(businessDate && { businessDate }),
    createdAt: utcTime(createdAt),
    read: settled || marksOf(world, account).has(id),
    group: isUrgent(notice) && !settled ? "active" : "",
    ...(hourlyCash && { hourlyCash }),
  };
}

export function bellOf(world: World, account: Account): NotificationItem[] {
  // Before the notices are listed: this lays the seeds.
  marksOf(world, account);
  return noticesFor(world, account)
    .filter((notice) => isInBell(world, account, notice))
    .map((notice) => itemFor(world, account, notice));
}

export function feedReply(world: World, account: Account, limit: number): NotificationsReply {
  const all = bellOf(world, account);
  const unread = all.filter(({ read }) => !read);
  const isKept = ({ read, group }: NotificationItem) => !read && group === "active";
  let room = limit - unread.filter(isKept).length;
  const items = all.filter((item) => isKept(item) || room-- > 0);
  return { ok: true, items, unread_count: unread.length };
}

/** Also one that only came as a push. Undefined for what the person may not see. */
export function noticeNamed(world: World, account: Account, id: string): StoredNotice | undefined {
  marksOf(world, account);
  return noticesFor(world, account).find((notice) => notice.id === id);
}

export function markRead(world: World, account: Account, notice: StoredNotice): NotificationItem {
  marksOf(world, account).add(notice.id);
  return itemFor(world, account, notice);
}

/** Up to the named one, or all. Answers how many are left. */
export function markAllRead(world: World, account: Account, upTo: string): number {
  const all = bellOf(world, account);
  const newest = all.findIndex(({ id }) => id === upTo);
  const later = all.slice(0, Math.max(0, newest));
  for (const { id } of all.slice(later.length)) marksOf(world, account).add(id);
  return later.filter(({ read }) => !read).length;
}
