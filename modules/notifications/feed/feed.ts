// What the server has for this person: read every half minute while the page is in sight.
import type { Host } from "../../../contracts/host";
import type { NotificationEntry, NotificationItem, NotificationsReply } from "../../../contracts/notifications";
import { cityTitleByCode } from "../../../lib/domain/city";
import { profileKey } from "../../../lib/domain/profile-key";
import { globals } from "../../../lib/globals";
import { exchange, isSavedCopy } from "../../../lib/net/api";
import { asNumber, asRecords, withTextIds } from "../../../lib/parse";
import { entriesOf } from "../merging";

const POLL_MS = 30_000;
const LIMIT_MS = 8000;
const FEED = "/api/notifications";
const MOST_LISTED = 50;

interface FeedListener {
  /** The entries or their marks are new. */
  changed(): void;
  /** Before each poll. What it answers hears the poll's raw items, or nothing when the poll gave none. */
  polling?(): (items: readonly NotificationItem[] | undefined) => void;
}

export type Feed = ReturnType<typeof createFeed>;

export function createFeed(host: Host, listener: FeedListener) {
  const { state, transport, signal } = host;
  let entries: readonly NotificationEntry[] = [];
  let unread = 0;
  /** Unread ones that the newest have pushed out of the server's list. */
  let unlisted = 0;
  let poll: Promise<void> | undefined;
  /** Marks on their way to the server. A reply that set out before they arrived would take them back. */
  let marksUnderWay = 0;
  let marksSettled = 0;
  let isStale = false;

  const actor = () => profileKey(state.profile);
  const mayAsk = () => !document.hidden && !state.bootHalted && !globals.liveRefresh.awaitsAccess;

  function take(reply: Partial<NotificationsReply>): void {
    const items = withTextIds(asRecords(reply.items)) as unknown as NotificationItem[];
    entries = entriesOf(items, (code) => cityTitleByCode(state.cities, code));
    unread = asNumber(reply.unread_count);
    const listed = items.filter(({ read }) => !read).length;
    unlisted = items.length < MOST_LISTED ? 0 : Math.max(0, unread - listed);
    listener.changed();
  }

  async function ask(): Promise<void> {
    const asker = actor();
    const settledBefore = marksSettled;
    const heard = listener.polling?.();
    let items: NotificationItem[] | undefined;
    try {
      const answer = await exchange(transport, `${FEED}?limit=${MOST_LISTED}`, { cache: "no-store", signal }, LIMIT_MS);
      const reply = answer.reply as Partial<NotificationsReply>;
      const isOwn = asker !== null && asker === actor();
      if (!answer.response.ok || answer.reply.ok === false || !isOwn || isSavedCopy(answer)) return;
      if (reply.ok) items = reply.items;
      isStale = marksUnderWay > 0 || marksSettled !== settledBefore;
      if (!isStale) take(reply);
    } catch {
      // The next poll tries again.
    } finally {
      heard?.(Array.isArray(items) ? items : undefined);
    }
  }

  function refresh(): Promise<void> {
    if (!mayAsk() || signal.aborted) return Promise.resolve();
    poll ??= ask().finally(() => {
      poll = undefined;
      askAgainIfStale();
    });
    return poll;
  }

  function askAgainIfStale(): void {
    if (!isStale || marksUnderWay) return;
    isStale = false;
    void refresh();
  }

  async function mark(paths: readonly string[]): Promise<boolean> {
    marksUnderWay++;
    try {
      const answers = await Promise.all(
        paths.map((path) => exchange(transport, `${FEED}/${path}`, { method: "POST" })),
      );
      return answers.every(({ response }) => response.ok);
    } catch {
      return false;
    } finally {
      marksUnderWay--;
      marksSettled++;
      if (!poll) askAgainIfStale();
    }
  }

  /** Everything that was merged into the entry. A failure shows at the next poll. */
  function markRead(id: string): Promise<boolean> {
    const found = entries.find((entry) => entry.id === id);
    const ids = found?.notificationIds ?? [id];
    if (found && found.groupUnread > 0) {
      unread = Math.max(0, unread - found.groupUnread);
      entries = entries.map((entry) => (entry === found ? { ...entry, read: true, groupUnread: 0 } : entry));
      listener.changed();
    }
    return mark(ids.map((each) => `${encodeURIComponent(each)}/read`));
  }

  /** All that the panel has shown: what has come since the last poll nobody has seen yet. */
  async function markAllRead(): Promise<void> {
    const newest = entries[0]?.id ?? "";
    if (!(await mark([`read-all?upTo=${encodeURIComponent(newest)}`]))) return;
    [unread, unlisted] = [0, 0];
    entries = entries.map((entry) => ({ ...entry, read: true, groupUnread: 0 }));
    listener.changed();
    void refresh();
  }

  async function onReturn(): Promise<void> {
    if (document.hidden) return;
    // The wake asks first whether the person's rights still hold.
    await Promise.resolve(globals.resumeLiveSync()).catch(() => undefined);
    await refresh();
  }

  return {
    entries: () => entries,
    find: (id: string) => entries.find((entry) => entry.id === id),
    unread: () => unread,
    unlisted: () => unlisted,
    refresh,
    markRead,
    markAllRead,
    start(): Promise<void> {
      const timer = setInterval(refresh, POLL_MS);
      signal.addEventListener("abort", () => clearInterval(timer));
      document.addEventListener("visibilitychange", onReturn, { signal });
      return refresh();
    },
  };
}
