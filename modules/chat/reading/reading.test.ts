/*
 * Checks how the chat is read, first through plain functions with made-up messages, then in a real
 * browser against an in-process server. The browser tests open the team room, act through the page
 * or post straight to the server under another login, and look at what the page shows. Pages and
 * events arrive in their own time, so most expectations wait with `vi.waitFor`. Where the order of
 * two things matters, a server switch holds one request back. Positions are compared with a
 * tolerance of two pixels.
 */
import { describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ChatMessage, ChatMessageReply, ChatSentReply } from "../../../contracts/chat";
import { sleep } from "../../../lib/async";
import { MEANT_MS } from "../../../lib/dom/not-taken";
import { globals } from "../../../lib/globals";
import type { InProcessServer } from "../../../server/in-process";
import { find, messagesOf, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";
import { message } from "../service/messages.fixture";
import { arrange } from "./arrange";
import { isLong, linkedHtml } from "./body";
import { mergePins } from "./pins";

describe("a text keeps its signs, and its addresses become links", () => {
  test.each([
    ["<https://a.ru/x> да", "https://a.ru/x", "<https://a.ru/x> да"],
    ['Вот "https://a.ru/?a=1&b=2"!', "https://a.ru/?a=1&b=2", 'Вот "https://a.ru/?a=1&b=2"!'],
    ["«https://a.ru»", "https://a.ru", "«https://a.ru»"],
    ["ftp://a.ru <b>жирно</b>", undefined, "ftp://a.ru <b>жирно</b>"],
    ["https://", undefined, "https://"],
  ])("%s", (text, address, shown) => {
    const place = document.createElement("p");
    // The markup is really parsed here, so a sign that was not escaped would turn into an element
    // or vanish from the text.
    place.innerHTML = linkedHtml(text).markup;
    expect(place.querySelector("a")?.getAttribute("href")).toBe(address);
    // The count of elements is what keeps `<b>` honest: one element for the link, none where there
    // is no address.
    expect([place.textContent, place.querySelectorAll("*").length]).toEqual([shown, address ? 1 : 0]);
  });
});

// The limits themselves still fit: 693 letters and 7 line breaks make exactly 700 signs on 8
// lines. Eight breaks alone already make a ninth line.
test.each([
  ["700 signs on 8 lines", false, "я".repeat(693) + "\n".repeat(7)],
  ["701 signs", true, "я".repeat(701)],
  ["a ninth line", true, "\n".repeat(8)],
])("a text of %s is folded: %s", (_, expected, body) => {
  expect(isLong(message(1, { body }))).toBe(expected);
  // The same bodies under the id 0 are not folded, whatever their length.
  expect(isLong(message(0, { body }))).toBe(false);
});

test("messages of one person stand together for five minutes, within a day and on one side of the unread mark", () => {
  // Minutes count from 23:50 local time on 15 July, so anything from 10 on falls on the next day.
  const at = (id: number, minutes: number, changes?: Partial<ChatMessage>) =>
    message(id, {
      createdAt: new Date(new Date(2026, 6, 15, 23, 50).getTime() + minutes * 60_000).toISOString(),
      ...changes,
    });
  // Message 2 follows 1 by 4.99 minutes and joins it. 3 comes a full five minutes after 2 and
  // stands alone. 4 is close to 3 but past midnight, 5 is where the unread ones begin, 6 is
  // deleted, and 7 follows a deleted one.
  const feed = [at(1, 0), at(2, 4.99), at(3, 9.99), at(4, 11), at(5, 12), at(6, 13, { deletedAt: "x" }), at(7, 14)];
  const placed = arrange(feed, 5, new Date(2026, 6, 16, 12));
  expect(placed.map(({ continues, isContinued }) => [continues, isContinued])).toEqual([
    [false, true],
    [true, false],
    [false, false],
    [false, false],
    [false, false],
    [false, false],
    [false, false],
  ]);
  // Only the first message of a day carries its name. The current time is given as noon on 16
  // July, which makes the 15th yesterday.
  expect(placed.flatMap(({ day }) => day ?? [])).toEqual(["Вчера", "Сегодня"]);
});

test("the newest pin comes first, and one that is unpinned or deleted goes", () => {
  const pin = (id: number, changes?: Partial<ChatMessage>) => message(id, { pinned: true, revision: 2, ...changes });
  // 2 is newly pinned and goes to the front, 3 leaves because a higher revision unpins it, and 9,
  // which is not pinned, stays out.
  const pins = mergePins([pin(5), pin(3), pin(1)], [pin(2), pin(3, { revision: 3, pinned: false }), message(9)]);
  expect(pins.map(({ id }) => id)).toEqual([2, 5, 1]);
  // A late copy from before it was pinned changes nothing.
  expect(mergePins(pins, [message(5, { revision: 1 })])).toBe(pins);
});

/**
 * These helpers look into the page at each call, so they give what is there now and not an element
 * from before a repaint.
 */
const feed = () => find("[data-chat-place=feed]");
const entries = () => [...document.querySelectorAll<HTMLElement>("[data-message-id]")];
const entry = (id: number) => find(`[data-message-id="${id}"]`);
const topOf = (id: number) => Math.round(entry(id).getBoundingClientRect().top);
/**
 * The pixels still below the visible part, 0 at the very end.
 */
const toEnd = () => feed().scrollHeight - feed().scrollTop - feed().clientHeight;

/**
 * Posts directly to the server as the photographer, so the page learns of it as of a colleague's
 * message. `fields` come last and can add to the content or replace parts of it, such as a thread,
 * a quote or a poll.
 */
async function say(server: InProcessServer, body: string, fields: object = {}): Promise<ChatMessage> {
  const content = { clientKey: crypto.randomUUID(), body, mentionActorIds: [], cardRefs: [], ...fields };
  return (await server.api("photographer").post<ChatSentReply>(`${TEAM_API}/messages`, content)).body.message;
}

/**
 * `login` chooses who acts, since the tests pin under another login than the one that wrote the
 * message.
 */
function change(server: InProcessServer, { id }: ChatMessage, action: string, body = {}, login = "photographer") {
  return server.api(login).post<ChatMessageReply>(`/api/team-chat/messages/${id}/${action}`, body);
}

/** Scrolls to the loaded beginning until nothing older comes. */
async function readBack(pages: number): Promise<void> {
  for (let page = 0; page < pages; page++) {
    // Waiting until the first id changes makes sure that a page has arrived before the next scroll
    // asks for another.
    const first = entries()[0]?.dataset.messageId;
    feed().scrollTop = 0;
    await vi.waitFor(() => expect(entries()[0]?.dataset.messageId).not.toBe(first));
  }
}

test("whoever reads the past keeps their place, hears of new messages and comes back to them", async () => {
  const { server, chat } = await openTeamRoom();
  await vi.waitFor(() => expect(entries().length).toBeGreaterThan(40));
  const first = Number(entries()[0]?.dataset.messageId);
  // Near the top, but not at it, older messages are fetched without a press on anything.
  feed().scrollTop = 100;
  const before = topOf(first);
  await vi.waitFor(() => expect(entries().length).toBeGreaterThan(90));
  // A page was put in above, and yet the message that stood first has hardly moved.
  expect(Math.abs(topOf(first) - before)).toBeLessThan(2);

  await readBack(4);
  // However far one reads back, the feed holds no more than 300 messages.
  expect(chat.feeds.of(TEAM)?.messages.length).toBeLessThanOrEqual(300);
  const reading = Number(entries()[20]?.dataset.messageId);
  // Brings the twenty-first entry to the upper edge of the feed, so that there is a definite place
  // to keep.
  feed().scrollTop += topOf(reading) - feed().getBoundingClientRect().top;
  const place = topOf(reading);
  const old = (await messagesOf(server))[0];
  const fresh = await say(server, "Свежее");
  // A reaction to what is loaded no longer, or was read long ago, is no new message.
  if (old) await change(server, old, "react", { emoji: "🔥", on: true });
  // The count is one: the fresh message is in it and the reaction is not.
  await vi.waitFor(() => expect(find(".tq-jump-latest").textContent).toContain("1 новых"));
  expect(Math.abs(topOf(reading) - place)).toBeLessThan(2);

  find(".tq-jump-latest").click();
  await vi.waitFor(() => expect(Math.abs(toEnd())).toBeLessThan(2));
  expect(entries().at(-1)?.dataset.messageId).toBe(String(fresh.id));
  // At the newest message there is nothing left to jump to, so the button is gone.
  expect(document.querySelector(".tq-jump-latest")).toBeNull();
});

test("a vote that was aimed before a message moved the poll goes to no other answer", async () => {
  const { server } = await openTeamRoom();
  const poll = { question: "Кто завтра у фонтана?", options: ["Анна", "Вера", "Тимур", "Никто"] };
  const asked = await say(server, "", { poll });
  // The mark has the form `id:option`, with options counted from 1.
  const option = (place: number) => find(`[data-poll-vote="${asked.id}:${place}"]`);
  // Once the last option is there, the poll stands complete and can be measured.
  await vi.waitFor(() => option(4));
  const { left, top, height } = option(1).getBoundingClientRect();
  // The point is fixed now, before anything moves. Later presses go to whatever stands there by
  // then.
  const [clientX, clientY] = [left + 10, top + height / 2];
  /** Answers whether it was taken. */
  const press = () =>
    document
      .elementFromPoint(clientX, clientY)
      ?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1, clientX, clientY }));
  const votes = async () => (await messagesOf(server)).find(({ id }) => id === asked.id)?.poll?.votes;
  // In the very moment when it moves, however busy the machine is.
  const isTaken = new Promise((pressed) => {
    // The callback runs right after entries were added, and ignores changes until the first option
    // has risen above its old place. It then presses within the same callback, before a person
    // could have seen the move.
    const watch = new MutationObserver(() => {
      if (option(1).getBoundingClientRect().top >= top) return;
      watch.disconnect();
      pressed(press());
    });
    watch.observe(feed(), { childList: true });
  });
  await say(server, "Я буду");
  // `dispatchEvent` gives false when a listener has prevented the default, which is how a refused
  // press shows.
  expect(await isTaken).toBe(false);
  // After this pause a press at the same point counts as meant. The votes are still 0 first, which
  // shows that the refused press left no trace, and then become 1.
  await sleep(MEANT_MS);
  expect(await votes()).toBe(0);
  press();
  await vi.waitFor(async () => expect(await votes()).toBe(1));
});

test("under a mouse come older messages that were asked for, and a colleague's above one's own that still waits", async () => {
  const { server, chat } = await openTeamRoom();
  const held = () => chat.feeds.of(TEAM)?.messages ?? [];
  await vi.waitFor(() => expect(entries().length).toBeGreaterThan(40));
  // The pointer rests on the feed from here on, as it would with a mouse.
  await userEvent.hover(feed());
  feed().scrollTop = 0;
  await vi.waitFor(() => expect(held().length).toBeGreaterThan(90));
  // Everything that is held is also drawn, so older messages were not kept back because of the
  // pointer.
  expect(entries()).toHaveLength(held().length);

  // Holds one single POST, the person's own message. The colleague's, sent after it, gets through.
  const sending = server.switches.hold({ method: "POST", path: `${TEAM_API}/messages`, times: 1 });
  chat.queue.send({ roomId: TEAM, body: "Еду" });
  // Without waiting for this, the colleague's message could be the one that is held.
  await sending.hit;
  await userEvent.hover(entries().at(-1) ?? feed());
  await say(server, "Где ты?");
  await vi.waitFor(() => expect(held().at(-1)?.body).toBe("Где ты?"));
  // The last entry with a message id is the colleague's, although one's own was written first.
  expect(entries().at(-1)?.textContent).toContain("Где ты?");
});

test("a page that was given up on leaving does not keep the next stay from reading on", async () => {
  const { chat } = await openTeamRoom();
  const surface = await globals.teamChat();
  await vi.waitFor(() => expect(entries().length).toBeGreaterThan(40));
  // Asks for an older page and leaves before it can be used, because the room is opened again at
  // once.
  find("[data-act=older]").click();
  expect(await surface?.open({ roomId: TEAM })).toBe(true);
  // Fewer than 90 messages means that the page given up was not added to the new stay.
  expect(chat.feeds.of(TEAM)?.messages.length).toBeLessThan(90);
  feed().scrollTop = 100;
  // Reading on has to work again, which it would not if the feed still took the old request for
  // running.
  await vi.waitFor(() => expect(entries().length).toBeGreaterThan(90));
});

test("a jump to a quote far back returns to the place where one read, also from another room", async () => {
  const { server, chat } = await openTeamRoom();
  // The first of the few messages around number 9 lies far before the newest page, so the jump has
  // to load another part of the feed.
  const oldest = (await server.api("manager").get<{ items: ChatMessage[] }>(`${TEAM_API}/context?messageId=9&limit=5`))
    .body.items[0];
  if (!oldest) throw new Error("The room is empty");
  await say(server, "Помните?", { replyToId: oldest.id });
  await vi.waitFor(() => expect(document.querySelector(`[data-chat-jump="${oldest.id}"]`)).not.toBeNull());
  const quote = find(`[data-chat-jump="${oldest.id}"]`);
  const reading = Number(quote.closest<HTMLElement>("[data-message-id]")?.dataset.messageId);
  // Measured before the jump. It is the place that the return has to restore.
  const place = topOf(reading);

  quote.click();
  await vi.waitFor(() => expect(entry(oldest.id).classList).toContain("tq-highlight"));
  // The feed now ends before the newest message, so the way back cannot be a mere scroll.
  expect(chat.feeds.of(TEAM)?.hasNewer).toBe(true);
  // Another room in between shows that the return point outlasts the change of rooms.
  find("[data-chat-room=staff]").click();
  await vi.waitFor(() => expect(find(".tq-title").textContent).toContain("Руководители"));
  find(".tq-return").click();
  await vi.waitFor(() => expect(Math.abs(topOf(reading) - place)).toBeLessThan(2));
  // The way back is used up once it has been taken.
  await vi.waitFor(() => expect(document.querySelector(".tq-return")).toBeNull());
});

test("whoever opens one hit of a search comes back to the others, with all that was asked for", async () => {
  await openTeamRoom();
  const hits = () => [...document.querySelectorAll<HTMLElement>("[data-found]")].map(({ dataset }) => dataset.found);
  // Reads the text, the author, the first date and the type, all as the fields show them.
  const asked = () =>
    [
      "[data-search-text]",
      "[data-explore-author-query]",
      "[data-search-field=dateFrom]",
      "[data-search-field=type]",
    ].map((field) => find<HTMLInputElement>(field).value);
  find("[data-act=search]").click();
  await userEvent.fill(find("[data-search-text]"), "а");
  await userEvent.click(find("[data-explore-author-query]"));
  await vi.waitFor(() => expect(document.querySelectorAll("[data-author]").length).toBeGreaterThan(1));
  await userEvent.click(find("[data-author]:nth-child(2)"));
  await userEvent.selectOptions(find("[data-search-field=type]"), "text");
  await vi.waitFor(() => expect(hits().length).toBeGreaterThan(1));
  // The last hit makes the list scroll, so there is a scroll position that could get lost.
  const last = Number(hits().at(-1));
  find(`[data-found="${last}"]`).scrollIntoView();
  const left = () => [asked(), hits(), find(".tq-found-list").scrollTop];
  const before = left();
  // With 0 here, the later comparison would pass even if the position were forgotten.
  expect(before.at(-1)).toBeGreaterThan(0);
  await userEvent.click(find(`[data-found="${last}"]`));
  await vi.waitFor(() => expect(entry(last).classList).toContain("tq-highlight"));

  await userEvent.click(find(".tq-hits"));
  expect(left()).toEqual(before);
  // The focus is back on the hit that was opened, so the keyboard goes on from there.
  expect(document.activeElement).toBe(find(`[data-found="${last}"]`));
  find(".tq-dialog [data-dialog-dismiss]").click();
  find("[data-chat-room=staff]").click();
  // Going to another room ends the way back to the hits.
  await vi.waitFor(() => expect(document.querySelector(".tq-hits")).toBeNull());
});

test("a newest page that comes late takes nobody away from the message that they have gone to meanwhile", async () => {
  const { server } = await openTeamRoom();
  const surface = await globals.teamChat();
  const old = (await server.api("manager").get<{ items: ChatMessage[] }>(`${TEAM_API}/context?messageId=9&limit=5`))
    .body.items[0];
  if (!old) throw new Error("The room is empty");
  await say(server, "Помните?", { replyToId: old.id });
  await vi.waitFor(() => expect(document.querySelector(`[data-chat-jump="${old.id}"]`)).not.toBeNull());
  // Leaves the team room first, so that opening it again asks for its newest page.
  expect(await surface?.open({ roomId: "staff" })).toBe(true);

  // That page is held until the jump is over, which makes it the late one in any run.
  const held = server.switches.hold({ method: "GET", path: `${TEAM_API}/messages` });
  const entering = surface?.open({ roomId: TEAM });
  await held.hit;
  // The quote is pressed while the room is still being entered, so it must already be drawn from
  // what was loaded before.
  find(`[data-chat-jump="${old.id}"]`).click();
  await vi.waitFor(() => expect(entry(old.id).classList).toContain("tq-highlight"));
  held.off();
  expect(await entering).toBe(true);
  // After the late page has come, the old message has to be in the page still.
  expect(document.querySelector(`[data-message-id="${old.id}"]`)).not.toBeNull();
});

test("the way to an answer leads through its message to the thread", async () => {
  const { server } = await openTeamRoom();
  const root = (await messagesOf(server)).find(({ replyCount }) => replyCount > 0);
  if (!root) throw new Error("The room has no thread");
  const answer = await say(server, "Ответ в обсуждении", { threadRootId: root.id });
  const surface = await globals.teamChat();
  // Only the id of the answer is given. The thread that it belongs to has to be found from it.
  expect(await surface?.open({ roomId: TEAM, messageId: answer.id })).toBe(true);
  expect(find(".tq-discussion-messages").textContent).toContain(answer.body);
  // A message that does not exist makes `open` answer false.
  expect(await surface?.open({ roomId: TEAM, messageId: 999_999 })).toBe(false);
});

test("a deleted message is gone from feed, quote, pins and list, and a voice note plays on meanwhile", async () => {
  const { server } = await openTeamRoom();
  // The body looks like markup on purpose: it must appear as these very signs, and it is easy to
  // search for after the deletion.
  const said = await say(server, "<img src=x onerror=alert(1)> & точка");
  // Pinned and quoted, the message stands in several places, and the deletion has to reach all of
  // them.
  await change(server, said, "pin", { pinned: true }, "manager");
  await say(server, "Ответ", { replyToId: said.id });
  await vi.waitFor(() => expect(document.querySelector(`[data-chat-jump="${said.id}"]`)).not.toBeNull());
  expect(entry(said.id).querySelector(".tq-body")?.textContent).toBe(said.body);
  await vi.waitFor(() => expect(find(".tq-pin").textContent).toContain(said.body));
  const player = find(".tq-audio");
  const sound = player.querySelector("audio");
  // Set by hand as a mark, with no sound needed. Had the repaint built the player anew, the mark
  // would be lost.
  player.dataset.playing = "true";

  await change(server, said, "delete");
  await vi.waitFor(() => expect(entry(said.id).textContent).toContain("Сообщение удалено"));
  expect(find(`[data-chat-jump="${said.id}"]`).textContent).toContain("Сообщение удалено");
  // Looks through the whole page, so a leftover in any part of it would be found.
  expect(document.body.textContent).not.toContain("onerror");
  // The element is still in the page, holds the very same `audio` and has kept its mark.
  expect([player.isConnected, player.querySelector("audio") === sound, player.dataset.playing]).toEqual([
    true,
    true,
    "true",
  ]);
});

test("what was in sight is read, with names, and what was not is not", async () => {
  // Makes the document report focus regardless of the window that the test runs in.
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const { server, chat } = await openTeamRoom();
  await vi.waitFor(() => expect(chat.rooms.of(TEAM)?.unreadCount).toBe(0));
  const last = (await messagesOf(server)).at(-1);
  expect(last?.readBy.map(({ id }) => id)).toContain(chat.actor.id);

  feed().scrollTop = 0;
  // Makes sure that the end is well out of sight before the next message arrives.
  await vi.waitFor(() => expect(toEnd()).toBeGreaterThan(500));
  await say(server, "Не видно");
  await vi.waitFor(() => expect(chat.rooms.of(TEAM)?.unreadCount).toBe(1));
  // That something does not happen cannot be waited for, so a fixed time is given in which a wrong
  // report would have gone out.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect((await messagesOf(server)).at(-1)?.readByCount).toBe(0);
});
