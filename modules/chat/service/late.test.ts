/*
 * Checks that answers which come late, incomplete or out of order neither lose news nor undo newer
 * state. chatWith joins real news, rooms and feeds to a request function that the test supplies,
 * and a poll or a drafts store is then built on top. Nothing polls by itself: a test calls tick,
 * waits for connection to show the outcome, and moves the date on before the next tick, as an
 * earlier one would find the pause still running. Drafts made in one test share localStorage, as
 * tabs do.
 */
import { expect, test, vi } from "vitest";
import type { ChatRoom } from "../../../contracts/chat";
import { createDrafts } from "../writing/draft-sync";
import type { ChatParts } from "./chat";
import { createFeeds } from "./feeds";
import { ANNA, message } from "./messages.fixture";
import { createNews } from "./news";
import { createPoll } from "./poll";
import { createRooms } from "./rooms";

const room = (id: string) => ({ id, revision: 1, members: [], memberCount: 2, unreadCount: 0 }) as unknown as ChatRoom;

/**
 * Leaves it to the test when the server answers. The promise runs its callback at once, so the
 * real resolve is in place before anybody can call the returned one.
 */
function heldAnswer() {
  let resolve: (answer: object) => void = () => undefined;
  const promise = new Promise<object>((settle) => {
    resolve = settle;
  });
  return { promise, resolve: (answer: object) => resolve(answer) };
}

/** A chat in which the test itself answers for the server. */
function chatWith(request: (path: string, body?: object) => Promise<object>, changes: Partial<ChatParts> = {}) {
  const news = createNews();
  const rooms = createRooms(news);
  // Events are told only for rooms that are known, so one room is there from the start.
  rooms.replace([room("r")]);
  const asked = request as ChatParts["request"];
  const feeds = createFeeds({ request: asked, news, actor: () => ANNA });
  const parts = { news, rooms, feeds, actor: ANNA, request: asked, signal: new AbortController().signal };
  // The list of rooms always counts as just read, so only fresh events make the poll refresh it.
  // There is no `end` here: a test that expects it to be callable passes its own.
  const idle = { isReadOnly: () => false, refreshRooms: async () => true, roomsReadAt: () => Date.now() };
  return { ...parts, ...idle, ...changes } as ChatParts;
}

test("the first message of a new conversation is told although the list of rooms failed at first", async () => {
  const event = { id: 5, roomId: "new", kind: "message", actorId: "e:8", message: message(9, { roomId: "new" }) };
  const asked: string[] = [];
  // The first read of the rooms fails, so the poll throws before its cursor moves and event 5
  // stays untold. The second read brings the room, and the event is told once.
  const answers = [false, true];
  const chat = chatWith(
    async (path) => {
      asked.push(path);
      return { actorId: ANNA.id, roomIds: ["r", "new"], items: [event], nextCursor: 5, hasMore: false };
    },
    {
      async refreshRooms() {
        const isRead = answers.shift() ?? true;
        if (isRead) chat.rooms.put(room("new"));
        return isRead;
      },
    },
  );
  const told = vi.fn();
  chat.news.on("event", told);
  const poll = createPoll(chat, 0, () => "chat");
  poll.tick();
  await vi.waitFor(() => expect(poll.connection()).toBe("delayed"));
  // One failure doubles the pause of 1500 ms to 3000, so after 4000 the next poll is due.
  vi.setSystemTime(Date.now() + 4000);
  poll.tick();
  await vi.waitFor(() => expect(poll.connection()).toBe("online"));
  // Equal addresses mean that the second poll asked from the same cursor, 0.
  expect([told.mock.calls.length, asked[1]]).toEqual([1, asked[0]]);
});

test("news still comes after the device's clock was set back a day", async () => {
  const request = vi.fn(async () => ({ actorId: ANNA.id, roomIds: ["r"], items: [], nextCursor: 0, hasMore: false }));
  const poll = createPoll(chatWith(request), 0, () => "chat");
  poll.tick();
  await vi.waitFor(() => expect(poll.connection()).toBe("online"));
  // The pause now seems to end almost a day ahead, far beyond the 60 seconds that tick names as
  // the longest wait.
  vi.setSystemTime(Date.now() - 86_400_000);
  poll.tick();
  // No waiting is needed: poll calls request before its first await.
  expect(request).toHaveBeenCalledTimes(2);
});

test("a conversation that the list of rooms never shows keeps back no message of the others", async () => {
  const event = (id: number, roomId: string) => ({ id, roomId, kind: "message", message: message(id, { roomId }) });
  const items = [event(5, "hidden"), event(6, "r")];
  // The idle refreshRooms succeeds but never adds "hidden". After two reads the poll goes on
  // without that room, and event 6 is still told.
  const chat = chatWith(async () => ({ actorId: ANNA.id, roomIds: ["r", "hidden"], items, nextCursor: 6 }));
  const told: string[] = [];
  chat.news.on("event", ({ roomId }) => told.push(roomId));
  const poll = createPoll(chat, 0, () => "chat");
  poll.tick();
  await vi.waitFor(() => expect(poll.connection()).toBe("online"));
  expect(told).toEqual(["r"]);
});

test("events that name neither the person nor their rooms are told, and end no chat", async () => {
  const items = [{ id: 5, roomId: "r", kind: "message", message: message(5, { roomId: "r" }) }];
  const end = vi.fn();
  const asked: string[] = [];
  const chat = chatWith(
    async (path) => {
      asked.push(path);
      // Without a cursor in the reply, the highest event id becomes the next one: 5. The same item
      // in the second answer is then no longer fresh.
      return { items };
    },
    { end },
  );
  const told = vi.fn();
  chat.news.on("event", told);
  const poll = createPoll(chat, 0, () => "chat");
  for (const calls of [1, 2]) {
    vi.setSystemTime(Date.now() + 4000);
    poll.tick();
    await vi.waitFor(() => expect([asked.length, poll.connection()]).toEqual([calls, "online"]));
  }
  expect([told.mock.calls.length, end.mock.calls.length, chat.rooms.all.length]).toEqual([1, 0, 1]);
  expect(asked[1]).toContain("afterId=5&");
});

test("members stay known where the list of rooms counts none", () => {
  const { rooms } = chatWith(async () => ({}));
  // A count of 0 means unknown, so neither it nor the empty list may wipe out the member learned
  // in between.
  const listed = { ...room("r"), memberCount: 0 };
  rooms.replace([listed]);
  rooms.put({ ...listed, members: [ANNA] });
  rooms.replace([listed]);
  expect(rooms.of("r")).toMatchObject({ members: [ANNA], memberCount: 1 });
});

test("a conversation that begins while a poll is on its way stays open, and a lost one goes", async () => {
  const reply = heldAnswer();
  const chat = chatWith(() => reply.promise);
  const poll = createPoll(chat, 0, () => "chat");
  poll.tick();
  // Must come after tick, which starts watching for opened rooms, and before the answer. The reply
  // names no room, so "r" goes, while "begun" is kept as opened meanwhile.
  chat.rooms.put(room("begun"));
  reply.resolve({ actorId: ANNA.id, roomIds: [], items: [], nextCursor: 0, hasMore: false });
  await vi.waitFor(() => expect(poll.connection()).toBe("online"));
  expect(chat.rooms.all.map(({ id }) => id)).toEqual(["begun"]);
});

test("a late look at the server's draft never replaces what another tab has typed and saved meanwhile", async () => {
  const place = { roomId: "r" };
  const empty = { body: "", replyToId: null, reply: null, attachments: [], sendMode: "album", mentions: [], cards: [] };
  // The revision is spread last, so no field echoed from a write can change it.
  const answer = (revision: number, fields: object = {}) => ({
    actorId: ANNA.id,
    roomId: "r",
    draft: { ...empty, requireAcknowledgement: false, ...fields, revision },
  });
  const late = heldAnswer();
  const other = createDrafts(chatWith(() => late.promise));
  const looking = other.check(place);

  // A request with a body is a write and comes back as revision 1; a read still finds revision 0.
  const typing = createDrafts(chatWith(async (_, body) => (body ? answer(1, body) : answer(0))));
  await typing.check(place);
  typing.change(place, { body: "Уже напечатано" });
  const saved = () => localStorage.getItem("tarkel:team-chat:draft:v1:e%3A7:r:agreed:v1") ?? "";
  // The newer text must be saved as revision 1 before the held answer with revision 0 is let go.
  await vi.waitFor(() => expect(JSON.parse(saved()).revision).toBe(1));
  late.resolve(answer(0));
  await looking;
  expect(typing.of(place).body).toBe("Уже напечатано");

  // The tabs hear of each other's writes a moment late: one that only asks must not write the text back as it knows it.
  const write = vi.spyOn(Storage.prototype, "setItem");
  await createDrafts(chatWith(async () => answer(1, { body: "Уже напечатано" }))).check(place);
  // Other keys may be written; only those with this ending count here.
  expect(write.mock.calls.filter(([key]) => key.endsWith(":context:v1"))).toEqual([]);
  write.mockRestore();
});
