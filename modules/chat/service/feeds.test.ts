/*
 * Checks that a room's loaded messages stay in order and up to date when changes, pages, deletions
 * and readers arrive in an awkward order. The pure functions get small feeds built by hand, while
 * the cases about timing run `createFeeds` with a substituted request and a real news desk.
 */
import { describe, expect, test } from "vitest";
import { createDeletions } from "./deletions";
import { boundFeed, createFeeds, type Feed, mergeMessages, withReader } from "./feeds";
import { ANNA, message } from "./messages.fixture";
import { createNews } from "./news";

/**
 * By default the feed ends at the newest message and has older ones before it; a case overrides
 * just what it is about.
 */
const feed = (ids: number[], changes: Partial<Feed> = {}): Feed => ({
  roomId: "r",
  messages: ids.map((id) => message(id)),
  hasOlder: true,
  hasNewer: false,
  ...changes,
});
const idsOf = ({ messages }: Feed) => messages.map(({ id }) => id);

describe("a feed takes in", () => {
  // With 10 to 12 held, 3 lies before the first and is refused while `hasOlder` is true, since the
  // messages between may be missing. 13 is refused in the same way when `hasNewer` is true.
  test.each([
    ["a new message", {}, message(13), [10, 11, 12, 13]],
    ["one that was missing in between", { messages: [message(10), message(12)] }, message(11), [10, 11, 12]],
    ["no reaction to a message older than what is loaded", {}, message(3, { revision: 2 }), [10, 11, 12]],
    ["an older one once everything is loaded", { hasOlder: false }, message(3), [3, 10, 11, 12]],
    ["no new message while the past is read", { hasNewer: true }, message(13), [10, 11, 12]],
    ["no answer of a thread", {}, message(13, { threadRootId: 10 }), [10, 11, 12]],
    ["nothing of another room", {}, message(13, { roomId: "s" }), [10, 11, 12]],
  ])("%s", (_, changes, incoming, expected) => {
    expect(idsOf(mergeMessages(feed([10, 11, 12], changes), [incoming]))).toEqual(expected);
  });

  test("the newer copy, whichever comes last", () => {
    const edited = mergeMessages(feed([10]), [message(10, { revision: 3, body: "Новый" })]);
    const late = mergeMessages(edited, [message(10, { revision: 2, body: "Старый" })]);
    expect(late.messages[0]?.body).toBe("Новый");
  });
});

// Six messages and a size of 3 leave a surplus of 3. By default the cut starts at index 3, after a
// step into the past at 0. Message 2 sits at index 1, which pulls the start back to 1 and leaves
// some out on both sides.
test.each([
  ["the newest", {}, [4, 5, 6], true, false],
  ["the oldest after a step into the past", { isPast: true }, [1, 2, 3], false, true],
  ["around the message that is being read", { anchorId: 2 }, [2, 3, 4], true, true],
])("a long feed keeps %s", (_, options, expected, hasOlder, hasNewer) => {
  // `hasOlder` starts as false, so a true in the result can come only from the cut.
  const bound = boundFeed(feed([1, 2, 3, 4, 5, 6], { hasOlder: false }), { size: 3, ...options });
  expect([idsOf(bound), bound.hasOlder, bound.hasNewer]).toEqual([expected, hasOlder, hasNewer]);
});

test("what arrives while a page is on its way is not lost behind it", async () => {
  let answer: (page: object) => void = () => undefined;
  const page = new Promise<never>((resolve) => {
    answer = resolve as typeof answer;
  });
  const request = () => page;
  const feeds = createFeeds({ request, news: createNews(), actor: () => ANNA });
  // Must begin before the merge: the page registers its list of arrivals at once, and only what is
  // merged while it is registered gets added to the answer.
  const loading = feeds.loadNewest("r");
  feeds.merge([message(10, { revision: 2, body: "Изменено" }), message(12)]);
  answer({ items: [message(10), message(11)], hasMore: false });
  expect(idsOf(await loading)).toEqual([10, 11, 12]);
  expect(feeds.find(10)?.body).toBe("Изменено");
});

test("what was once seen deleted stays empty, also in quotes and in late answers", () => {
  // One `clean` for both replies, because the memory of what was deleted lives in its closure.
  const { clean } = createDeletions();
  const quote = { id: 10, author: ANNA, body: "Текст 10", attachments: [] };
  clean({ items: [message(10, { revision: 2, deletedAt: "2026-07-16T12:05:00Z" })] });
  const { items } = clean({ items: [message(10), message(11, { reply: quote })] });
  expect(items[0]).toMatchObject({ body: "", deletedAt: "2026-07-16T12:05:00Z", canEdit: false });
  expect(items[1]?.reply).toMatchObject({ body: "", deletedAt: "2026-07-16T12:05:00Z" });
  expect(items[1]?.body).toBe("Текст 11");
});

test("a message that comes without a text and without files has a place for both", () => {
  const { body, attachments, ...poll } = message(10, { poll: { question: "Когда?", options: [], votes: 0 } });
  expect(createDeletions().clean({ items: [poll] }).items[0]).toMatchObject({ body: "", attachments: [] });
});

test("a reader counts once, and the author never", () => {
  const reader = { id: "e:8", name: "Участник" };
  const once = withReader([message(10), message(11, { readByCount: 25 })], reader, new Set([10, 11]));
  // Neither call changes anything: the first reader is already listed, and ANNA wrote the message.
  const twice = withReader(withReader(once, reader, new Set([10])), ANNA, new Set([10]));
  expect(twice.map(({ readByCount }) => readByCount)).toEqual([1, 26]);
});

test("who has read is asked for where the server only says that somebody has", async () => {
  const readers = [{ id: "e:8", name: "Вера" }];
  const request = async () => ({ items: [message(10, { readBy: readers, readByCount: 1 })] }) as never;
  const news = createNews();
  const feeds = createFeeds({ request, news, actor: () => ANNA });
  // A read event is noted only for a room whose feed is loaded.
  feeds.put(feed([10]));
  // Without `messageIds` the event names no messages, so the room waits for "synced" to have its
  // page read again.
  news.tell("event", { id: 1, roomId: "r", kind: "read", actorId: "e:8", payload: {} });
  news.tell("synced");
  // Telling the news does not wait for that page, hence the polling.
  await expect.poll(() => feeds.find(10)?.readBy).toEqual(readers);
});
