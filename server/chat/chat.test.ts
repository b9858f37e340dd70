/*
 * Exercises the team chat through its HTTP routes, signed in as people with different rights, and
 * compares what each of them gets back. Each test starts its own in-process server, so rooms, read
 * marks and clock changes do not leak between tests, while seeded messages do count and are
 * measured first where they matter. Many tests take an event cursor, act as one person, then read
 * as another the events after that cursor. Time moves only through the server's switches, and the
 * tests lean on message order, with the newest at the end of a feed.
 */
import { expect, test, vi } from "vitest";
import type {
  ChatAttentionReply,
  ChatBootstrapReply,
  ChatEventsReply,
  ChatMessage,
  ChatMessagesReply,
  ChatPushKeyReply,
  ChatReadersReply,
  ChatRoomReply,
  ChatRoomsReply,
  ChatSearchReply,
  ChatSentReply,
  ChatUploadReply,
} from "../../contracts/chat";
import type { SignedInProfile } from "../../contracts/profile";
import { actorOf } from "../../lib/domain/offline-actor";
import { toBase64 } from "../ground/bytes";
import { type ApiClient, startInProcess, TEST_NOW } from "../in-process";
import { createPushService } from "../testing/push-service";
import { moveChatPerson } from "./merge";

const API = "/api/team-chat";
const TEAM = `${API}/rooms/team%3Aseverogorsk`;
const PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/**
 * The counter is shared by the whole module, so two calls cannot give the same key by accident. A
 * test that wants a repeat has to keep the key and send it again. The result, such as
 * key-for-a-message-1, also fits the 8 to 100 word characters and hyphens that readKey demands.
 */
let lastKey = 0;
const newKey = () => `key-for-a-message-${++lastKey}`;

/**
 * Makes a new key per call, so saying the same text twice gives two messages. The extra fields are
 * spread last and can therefore replace the key or the body. The whole response comes back because
 * several tests need its status rather than the message.
 */
const say = (api: ApiClient, body: string, more: object = {}, room = TEAM) =>
  api.post<ChatSentReply>(`${room}/messages`, { clientKey: newKey(), body, ...more });

async function roomsOf(api: ApiClient) {
  return (await api.get<ChatRoomsReply>(`${API}/rooms?includeMembers=0`)).body.items;
}

/**
 * Asks for one page of 50, so a test can only find here what is among the latest messages. The
 * newest is last, which is why callers take at(-1) right after sending.
 */
async function feedOf(api: ApiClient, room = TEAM) {
  return (await api.get<ChatMessagesReply>(`${room}/messages?limit=50`)).body.items;
}

/**
 * Call this before the action under test: eventsOf with this number then returns what came later
 * and none of the seeded events.
 */
async function cursorOf(api: ApiClient) {
  return (await api.post<ChatBootstrapReply>(`${API}/bootstrap`)).body.lastEventId;
}

async function eventsOf(api: ApiClient, after: number) {
  return (await api.get<ChatEventsReply>(`${API}/events?afterId=${after}&limit=100`)).body;
}

// The comparison includes the order of the rooms, so a change in how the list is sorted fails here
// just as a missing or extra room does.
test.each([
  ["photographer", ["team:severogorsk", "group:1", "dm:1"]],
  ["manager", ["staff", "team:severogorsk", "management:severogorsk", "group:1", "dm:1", "dm:2"]],
  ["manager2", ["staff", "team:primorsk", "management:primorsk", "team:kedrovsk", "management:kedrovsk"]],
])("%s has the rooms of their city and their own", async (login, expected) => {
  expect((await roomsOf(startInProcess().api(login))).map(({ id }) => id)).toEqual(expected);
});

test("an observer reads the system rooms and is nobody's addressee", async () => {
  const server = startInProcess();
  const observer = server.api("observer");
  const rooms = await roomsOf(observer);
  // Keeps the rooms that break a rule: not a system room, open for writing, or with something
  // unread. Comparing with an empty list makes a failure print the offending rooms.
  expect(rooms.filter(({ system, canWrite, unreadCount }) => !system || canWrite || unreadCount)).toEqual([]);
  expect((await feedOf(observer)).some(({ canEdit, canDelete }) => canEdit || canDelete)).toBe(false);
  const { body } = await server.api("owner").get<{ items: { name: string }[] }>(`${API}/people`);
  expect(body.items.map(({ name }) => name)).toContain("Ольга Громова");
  expect(body.items.map(({ name }) => name)).not.toContain("Павел Демидов");
});

test("who loses a city loses its rooms, their events, files and search at once", async () => {
  const server = startInProcess();
  const [regional, manager] = [server.api("regional"), server.api("manager")];
  // The cursor is older than the message, so the message's event is what the first check counts as
  // 1.
  const after = await cursorOf(regional);
  const { body: sent } = await say(manager, "только для Северогорска");
  // Gathers three separate ways to learn of the room: search hits, events after the cursor, and
  // the list of room ids sent with the events. If roomIds were absent the last value would be
  // undefined, not false, so the second check also requires the list to be there.
  const known = async () => {
    const found = await regional.get<ChatSearchReply>(`${API}/search?q=только для`);
    const { items, roomIds } = await eventsOf(regional, after);
    return [found.body.items.length, items.length, roomIds?.includes("team:severogorsk")];
  };
  expect(await known()).toEqual([1, 1, true]);

  // The regional client is the same one as before, with no new sign-in, so the rights have to be
  // worked out anew on each call.
  server.switches.takeCity("regional", "severogorsk");
  expect(await known()).toEqual([0, 0, false]);
  // The file's address is taken from the manager, who still has the room. What is tested is that
  // knowing the address does not help somebody who lost it.
  const photo = (await feedOf(manager)).flatMap(({ attachments }) => attachments)[0]?.url ?? "";
  const paths = ["", "/messages", "/pins", "/draft", "/library", "/thread?messageId=300", "/tasks?messageIds=1"];
  // The empty ending stands for the room's own address. The path is passed to expect as its
  // message, so a failure tells which address still answered.
  for (const path of [...paths.map((end) => TEAM + end), photo]) {
    expect((await regional.get(path)).status, path).toBe(403);
  }
  // One body serves all four actions. The answer has to be 403 although the message exists, in
  // line with ofMessage, which finds the message in whatever room it is and then lets ownRoom
  // refuse.
  for (const action of ["edit", "delete", "react", "pin"]) {
    expect((await regional.post(`${API}/messages/${sent.message.id}/${action}`, { emoji: "👍" })).status).toBe(403);
  }
  expect((await say(regional, "чужая комната")).status).toBe(403);
  // Here the target room is still theirs and only the forwarded message is out of reach. A 403
  // would make the client drop the staff room, hence 409.
  expect((await say(regional, "", { forwardId: sent.message.id }, `${API}/rooms/staff`)).status).toBe(409);
});

test("a message is there once, however often and from wherever its key arrives", async () => {
  const server = startInProcess();
  // The first two are separate clients of one login, like two devices of the same person; the
  // third is somebody else.
  const [one, two, other] = [server.api("manager"), server.api("manager"), server.api("photographer")];
  const after = await cursorOf(other);
  const message = { clientKey: newKey(), body: " Встречаемся в шесть ", expectedActorId: "t:3" };
  // The three posts start together, so a repeat may arrive before the first has been answered. All
  // must get the same message id, and the stored text has lost its outer spaces.
  const replies = await Promise.all([one, two, one].map((api) => api.post<ChatSentReply>(`${TEAM}/messages`, message)));
  expect(new Set(replies.map(({ body }) => body.message.id)).size).toBe(1);
  expect(replies[0]?.body.message).toMatchObject({
    body: "Встречаемся в шесть",
    revision: 1,
    clientKey: message.clientKey,
  });

  // An array pattern also fixes the length: three posts may leave one event for the other person.
  // The key is missing from that event, though the sender got it in the reply.
  const { items } = await eventsOf(other, after);
  expect(items).toMatchObject([{ kind: "message", message: { notification: { eligible: true } } }]);
  expect(items[0]?.message).not.toHaveProperty("clientKey");
  // A known key with another text is a conflict. Returning the first message instead would make
  // the client believe that the new text was sent.
  expect(await one.post(`${TEAM}/messages`, { ...message, body: "другое" })).toMatchObject({
    status: 409,
    body: { code: "client_key_conflict" },
  });
  // The same key of somebody else is another message.
  expect((await other.post(`${TEAM}/messages`, { ...message, expectedActorId: undefined })).status).toBe(200);
  // A new key rules out the key conflict, so the 409 can only come from expectedActorId, which
  // names the manager while the photographer is signed in.
  expect(await other.post(`${TEAM}/messages`, { ...message, clientKey: newKey() })).toMatchObject({
    status: 409,
    body: { code: "actor_changed" },
  });
});

test("a message that has waited on its device for days says when it was written", async () => {
  const manager = startInProcess().api("manager");
  // Returns how old the server says the message is in milliseconds, or undefined when the reply
  // carries no writtenAt.
  const written = async (agoMs: number) => {
    const writtenAt = new Date(TEST_NOW - agoMs).toISOString();
    const { message } = (await say(manager, "Завтра без меня", { writtenAt })).body;
    return message.writtenAt && TEST_NOW - Date.parse(message.writtenAt);
  };
  const threeDays = 3 * 86_400_000;
  // Five seconds is an ordinary delay and leaves the field out; three days, 259,200,000 ms, comes
  // back exactly. The limit lies somewhere between and is not pinned down here.
  expect([await written(5000), await written(threeDays)]).toEqual([undefined, threeDays]);
});

async function upload(api: ApiClient, name: string, data: string, more: object = {}) {
  return api.post<ChatUploadReply>(`${TEAM}/attachments`, { clientKey: newKey(), name, data, ...more });
}

/** The command as a device's outbox sends it. */
async function ownCommand(api: ApiClient, action: "edit" | "delete", message: ChatMessage, more: object = {}) {
  // The profile is read from the server because actorOf has to describe the account as the server
  // sees it. The fixed expectedActorId is the manager's, so a command for anybody else needs it
  // replaced through the extra fields. expectedCurrent is the state of the message as this device
  // last saw it, and a conflict is judged against it.
  const { user } = (await api.get<{ user: SignedInProfile }>("/api/me")).body;
  return {
    offlineProtocol: 3,
    offlineOperation: `chat.message.${action}`,
    expectedActor: actorOf(user),
    expectedActorId: "t:3",
    expectedCity: "personal",
    expectedCurrent: message._offlineCurrent,
    entityKey: `chat-message:${message.id}`,
    clientKey: `op:${newKey()}`,
    ...more,
  };
}

test("deleting leaves neither text nor file on the server, and no repeat brings them back", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  // The secret word is in the file name as well as in the text, so the search through the answers
  // below catches either of them.
  const { attachment } = (await upload(manager, "тайна.png", PNG)).body;
  const sending = { clientKey: newKey(), body: "тайна", attachmentIds: [attachment.id], mentionActorIds: ["e:101"] };
  const { message } = (await manager.post<ChatSentReply>(`${TEAM}/messages`, sending)).body;
  // The quotation is a second place where the text shows up. It is checked while the message still
  // exists, so its absence later means something.
  const { message: quoting } = (await say(reader, "Поняла", { replyToId: message.id })).body;
  expect(quoting.reply?.body).toBe("тайна");
  // Both the old and the new text contain the same word, and the edit command is kept so that it
  // can be repeated after the deletion.
  const edit = await ownCommand(manager, "edit", message, { body: "большая тайна" });
  const edited = await manager.post<ChatSentReply>(`${API}/messages/${message.id}/edit`, edit);
  expect(edited.body.message.body).toBe("большая тайна");
  const { status } = await manager.post(`${API}/messages/${message.id}/delete`, { expectedActorId: "t:3" });
  expect(status).toBe(200);

  // Repeats the edit and the sending after the deletion and reads every place where the text might
  // linger. Starting one event before the message makes the events reply cover its creation too.
  const answers = await Promise.all([
    manager.post(`${API}/messages/${message.id}/edit`, edit),
    manager.post(`${TEAM}/messages`, sending),
    manager.get(`${API}/search?q=тайна`),
    manager.get(`${TEAM}/library`),
    manager.get(`${TEAM}/context?messageId=${message.id}`),
    reader.get(`${API}/events?afterId=${message.eventId - 1}`),
    reader.get(`${API}/rooms`),
    reader.get(`${API}/attention`),
  ]);
  // Repeats are answered with 200, since a device that gets an error for a command already carried
  // out could not tell that it is done.
  expect(answers.map((answer) => answer.status)).toEqual(answers.map(() => 200));
  expect(answers[1]?.body).toMatchObject({ message: { id: message.id, body: "", attachments: [] } });
  // Searches the whole answers as text, so a leak in an unexpected field is found as well. It also
  // means that the search reply may not echo its query.
  expect(JSON.stringify(answers.map(({ body }) => body))).not.toContain("тайна");
  expect((await reader.get(attachment.url)).status).toBe(404);
});

test("a queued edit gives way to another text, but not to a reaction, a reader or its own chain", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  const { message } = (await say(manager, "первый")).body;
  const path = `${API}/messages/${message.id}`;
  // The reaction and the read mark come after the manager's copy of the message was taken, so the
  // edit below is sent with a state that is older than both.
  await reader.post(`${path}/react`, { emoji: "👍", on: true });
  await reader.post(`${TEAM}/read`, { messageIds: [message.id], eventId: message.eventId });

  const first = await ownCommand(manager, "edit", message, { body: "второй", expectedRevision: 1 });
  // The edit goes through and keeps what others added: one reaction and one reader.
  expect(await manager.post(`${path}/edit`, first)).toMatchObject({
    status: 200,
    body: { message: { body: "второй", reactions: [{ emoji: "👍", count: 1 }], readByCount: 1 } },
  });
  // The command still carries the state with the first text, while the server now holds the
  // second. previousClientKey names the edit that made the difference, so the change counts as the
  // device's own and not as a conflict.
  const chained = { body: "третий", previousClientKey: first.clientKey };
  expect((await manager.post(`${path}/edit`, await ownCommand(manager, "edit", message, chained))).status).toBe(200);
  // The same outdated state without previousClientKey. The deletion is refused, and the last line
  // shows that the refusal left the third text in place.
  const stale = await ownCommand(manager, "delete", message);
  expect(await manager.post(`${path}/delete`, stale)).toMatchObject({ status: 409, body: { conflict: true } });
  expect((await feedOf(reader)).at(-1)?.body).toBe("третий");
});

test("everybody who is counted as having confirmed a message is named", async () => {
  const api = startInProcess().api("manager");
  // Picks a seeded message that asks for confirmation. The readers' list also holds people who
  // have not confirmed, so it is filtered before its length is compared with the count.
  const asked = (await feedOf(api)).find(({ acknowledgement }) => acknowledgement);
  const { items } = (await api.get<ChatReadersReply>(`${API}/messages/${asked?.id}/readers`)).body;
  expect(asked?.acknowledgement?.count).toBe(3);
  expect(items.filter(({ acknowledged }) => acknowledged)).toHaveLength(3);
});

test("unread counts follow the read mark, and the author hears who read", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  const unread = async () => (await roomsOf(reader)).find(({ id }) => id === "team:severogorsk");
  // Seeded messages may already be unread, so the test measures a difference and not a fixed
  // number.
  const before = (await unread())?.unreadCount ?? 0;
  const { message } = (await say(manager, "раз")).body;
  const { message: deleted } = (await say(manager, "два")).body;
  await say(manager, "ответ в обсуждении", { threadRootId: message.id });
  await manager.post(`${API}/messages/${deleted.id}/delete`);
  await say(reader, "своё");
  // Of the five messages sent only the first counts. The second was deleted, the third is an
  // answer in a thread where the reader has no part, and the last is the reader's own.
  expect((await unread())?.unreadCount).toBe(before + 1);

  const after = await cursorOf(manager);
  // The mark names a single message, yet the count drops to 0 together with whatever was unread
  // before. Sending it twice must give the author one read event, not two.
  const mark = { messageIds: [message.id], eventId: message.eventId };
  await reader.post(`${TEAM}/read`, mark);
  await reader.post(`${TEAM}/read`, mark);
  expect(await unread()).toMatchObject({ unreadCount: 0, firstUnreadId: 0 });
  expect((await eventsOf(manager, after)).items).toMatchObject([
    { kind: "read", actorId: "e:101", payload: { messageIds: [message.id] } },
  ]);
});

test("an unread answer counts for whoever asked, has written there or is named, until they have read it or a later one", async () => {
  const server = startInProcess();
  const [manager, reader, other] = [server.api("manager"), server.api("photographer"), server.api("photographer2")];
  const { message: question } = (await say(reader, "Кто завтра на Причале?")).body;
  // Returns the room's unread count, the thread that the unread answers belong to, and the kinds
  // of attention items in this question's thread. Items of other threads are dropped, because
  // flatMap adds nothing for an empty array.
  const waitsFor = async (api: typeof reader) => {
    const { unreadCount = 0, unreadThreadId } = (await roomsOf(api)).find(({ id }) => id === "team:severogorsk") ?? {};
    const { items } = (await api.get<ChatAttentionReply>(`${API}/attention`)).body;
    return [
      unreadCount,
      unreadThreadId,
      items.flatMap(({ kind, message }) => (message.threadRootId === question.id ? kind : [])),
    ];
  };
  const readAll = async (api: typeof reader) =>
    api.post(`${TEAM}/read`, { messageIds: (await feedOf(api)).map(({ id }) => id) });
  // Clears the seeded unread messages for all three, so the numbers below come from the answers
  // alone.
  for (const api of [manager, reader, other]) await readAll(api);

  await say(manager, "Тимур", { threadRootId: question.id });
  const { message: last } = (await say(manager, "Или Глеб", { threadRootId: question.id })).body;
  // The reader asked the question, so both answers count. The other photographer has neither
  // asked, written nor been named and sees nothing.
  expect(await waitsFor(reader)).toEqual([2, question.id, ["answer", "answer"]]);
  expect(await waitsFor(other)).toEqual([0, undefined, []]);
  // Names only the later answer, and the earlier one stops counting as well.
  await reader.post(`${TEAM}/read`, { messageIds: [last.id] });
  expect(await waitsFor(reader)).toEqual([0, undefined, []]);

  // One message reaches two people for different reasons: the manager because they have written in
  // the thread, the other photographer because they are named.
  await say(reader, "Спасибо", { threadRootId: question.id, mentionActorIds: ["e:102"] });
  expect(await waitsFor(manager)).toEqual([1, question.id, ["answer"]]);
  expect(await waitsFor(other)).toEqual([1, question.id, ["mention"]]);
});

test("the feed is read page by page without gaps, from either end and around a message", async () => {
  const api = startInProcess().api("manager");
  const read = async (path: string) => (await api.get<ChatMessagesReply>(`${TEAM}/${path}`)).body;
  const ids: number[] = [];
  // Walks from the newest page to the oldest. Each page goes in front of those already read, so
  // ids[0] is the oldest known and becomes the next bound. With 300 messages that is four pages of
  // 70 and one of 20.
  for (let before = ""; ; ) {
    const { items, hasMore } = await read(`messages?limit=70${before}`);
    ids.unshift(...items.map(({ id }) => id));
    if (!hasMore) break;
    before = `&beforeId=${ids[0]}`;
  }
  // 300 ids of which 300 are different: no message was skipped or repeated where two pages meet.
  // The next check adds that they rise in number across the pages.
  expect([ids.length, new Set(ids).size]).toEqual([300, 300]);
  expect(ids).toEqual([...ids].sort((a, b) => a - b));

  const around = await read(`context?messageId=${ids[100]}&limit=20`);
  expect(around).toMatchObject({ hasMore: true, hasNewer: true });
  // Twenty messages around index 100 are indexes 90 to 109: ten before it, the message itself and
  // nine after.
  expect(around.items.map(({ id }) => id)).toEqual(ids.slice(90, 110));
  const next = await read(`messages?limit=50&afterId=${ids[280]}`);
  // After index 280 the messages 281 to 299 are left, 19 of them. The page is shorter than its
  // limit of 50, and hasNewer says that the end is reached.
  expect([next.items[0]?.id, next.items.length, next.hasNewer]).toEqual([ids[281], 19, false]);
});

test("a file is its sender's until it is sent, and nothing that could run is shown in place", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  const page = toBase64(new TextEncoder().encode("<script>alert(1)</script>"));
  // The file claims to be a web page with a script, and its name holds a tag and quotes that have
  // to get through the response header.
  const { attachment } = (await upload(manager, '<b>"a".html', page, { mime: "text/html" })).body;
  // Until it is sent the file lies among the room's uploads, where fileOf finds it for its owner
  // alone. Others in the room get the same 404 as for a file that does not exist.
  expect((await reader.get(attachment.url)).status).toBe(404);
  await say(manager, "", { attachmentIds: [attachment.id] });
  // An upload belongs to one message; a second message with the same attachment is refused.
  expect((await say(manager, "ещё раз", { attachmentIds: [attachment.id] })).status).toBe(409);

  // Uses the raw connection because the headers matter here. The declared text/html has no effect:
  // the type is a neutral one, and the file is offered for download.
  const response = await server.connect("photographer")(attachment.url);
  expect(response.headers.get("Content-Disposition")).toMatch(/^attachment/);
  expect(response.headers.get("Content-Type")).toBe("application/octet-stream");
  const recording = (await feedOf(reader)).flatMap(({ attachments }) => attachments).find(({ duration }) => duration);
  // Both ends of a byte range are included, so 0-9 is ten bytes.
  const piece = await server.connect("photographer")(recording?.url ?? "", { headers: { Range: "bytes=0-9" } });
  expect([piece.status, piece.headers.get("Content-Type"), (await piece.bytes()).length]).toEqual([
    206,
    "audio/wav",
    10,
  ]);
  // 28 MiB of base64 text decode to 21 MiB, a little over the limit of 20.
  const large = await upload(manager, "большой.bin", "A".repeat(28 * 1024 * 1024));
  expect(large).toMatchObject({ status: 413, body: { code: "attachment_too_large" } });
});

test("two people have one direct room, and the other sees it with its first message", async () => {
  const server = startInProcess();
  const [owner, reader] = [server.api("owner"), server.api("photographer")];
  const open = async (api: ApiClient, peerId: string) =>
    (await api.post<ChatRoomReply>(`${API}/direct`, { peerId })).body.roomId;
  const room = await open(owner, "e:101");
  // An opened room without messages stays hidden from the other person, so opening a chat does not
  // disturb anybody.
  expect((await roomsOf(reader)).map(({ id }) => id)).not.toContain(room);
  await say(owner, "Здравствуй", {}, `${API}/rooms/${encodeURIComponent(room)}`);
  expect((await roomsOf(reader)).find(({ id }) => id === room)).toMatchObject({
    title: "Виктор Лерант",
    unreadCount: 1,
  });
  // Opening from the other side finds the existing room. Were the pair stored by who asked first,
  // this would make a second one.
  expect(await open(reader, "t:1")).toBe(room);
  // A person out of reach is answered with 404, for a direct room as for a group, since 403 would
  // tell the client to drop a room.
  expect((await reader.post(`${API}/direct`, { peerId: "t:9" })).status).toBe(404);
  expect((await reader.post(`${API}/groups`, { title: "Чужие", memberIds: ["t:9"] })).status).toBe(404);
});

test("a card opens only for who may see its record", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  // The first card points to an existing record, the second to one that does not exist.
  const cardRefs = ["employee:severogorsk:102", "employee:severogorsk:9999"];
  await say(manager, "", { cardRefs });
  const cards = async (api: ApiClient) => (await feedOf(api)).at(-1)?.cards.map((card) => [card.title, card.available]);
  expect(await cards(manager)).toEqual([
    ["Тимур Садыков", true],
    ["", false],
  ]);
  // For the photographer both cards look alike, with an empty title, so a forbidden record cannot
  // be told from a missing one.
  expect(await cards(reader)).toEqual([
    ["", false],
    ["", false],
  ]);
});

test("a regional manager's payout opens for them and for who sees every region, not for the city's own manager", async () => {
  const server = startInProcess();
  const ref = "payout:severogorsk:2026-07-15:regional";
  const [holder, owner, manager] = [server.api("regional"), server.api("owner"), server.api("manager")];
  await say(holder, "", { cardRefs: [ref] });
  const card = async (api: ApiClient) => (await feedOf(api)).at(-1)?.cards[0];
  // The navigation carries the account's id as text, hence the conversion.
  const regionalUid = String(server.account("regional").id);
  const place = { city: "severogorsk", month: "2026-07", date: "2026-07-15" };
  for (const api of [holder, owner])
    expect((await card(api))?.navigation).toEqual({ type: "payout", payoutKind: "regional", ...place, regionalUid });
  // The manager works in the same city and sees the message, but the card shows neither title nor
  // link target.
  expect(await card(manager)).toMatchObject({ title: "", available: false });
});

test("a draft of two devices is never overwritten, and a repeated write counts once", async () => {
  const api = startInProcess().api("manager");
  const first = { clientKey: newKey(), expectedRevision: 0, body: "с телефона" };
  await api.post(`${TEAM}/draft`, first);
  // The repeat still expects revision 0 while the draft is at 1. It is accepted because its key is
  // known, and the revision stays 1.
  expect(await api.post(`${TEAM}/draft`, first)).toMatchObject({ status: 200, body: { draft: { revision: 1 } } });
  // The second device also starts from revision 0 but has its own key, so it is a real conflict,
  // and the phone's text stays.
  expect(await api.post(`${TEAM}/draft`, { ...first, clientKey: newKey(), body: "с ноутбука" })).toMatchObject({
    status: 409,
    body: { code: "state_conflict" },
  });
  expect((await api.get(`${TEAM}/draft`)).body).toMatchObject({
    roomId: "team:severogorsk",
    draft: { body: "с телефона" },
  });
  // A thread has its own draft. One that was never written reads as revision 0 with an empty body,
  // which is the revision that a first write has to expect.
  expect((await api.get(`${TEAM}/draft?threadRootId=300`)).body).toMatchObject({ draft: { revision: 0, body: "" } });
});

test("a scheduled text and a reminder come once, at their time, and only while the room is still theirs", async () => {
  const server = startInProcess();
  const [manager, reader] = [server.api("manager"), server.api("photographer")];
  const sendAt = new Date(TEST_NOW + 3_600_000).toISOString();
  const text = { clientKey: newKey(), body: "Пора сдавать карты", sendAt };
  await manager.post(`${TEAM}/scheduled`, text);
  await manager.post(`${TEAM}/scheduled`, text);
  const cancelled = await manager.post<{ items: { id: string; body: string }[] }>(`${TEAM}/scheduled`, {
    ...text,
    clientKey: newKey(),
    body: "передумала",
  });
  // The reply lists everything scheduled in the room, so the text to cancel is looked up by its
  // body.
  const { id = "" } = cancelled.body.items.find(({ body }) => body === "передумала") ?? {};
  // One item left proves two things: the cancelled text is gone, and the repeated post did not
  // schedule the first text twice.
  expect((await manager.post(`${TEAM}/scheduled/${id}/cancel`)).body).toMatchObject({ items: [{ body: text.body }] });
  const reminders = [{ id: "r1", roomId: "team:severogorsk", messageId: 300, dueAt: sendAt, status: "pending" }];
  await reader.post(`${API}/workspace`, { clientKey: newKey(), expectedRevision: 0, workspace: { reminders } });
  const after = await cursorOf(reader);

  // Moves the clock to 100 seconds past the due time of both the text and the reminder.
  server.switches.setClock(TEST_NOW + 3_700_000);
  // The same key once more, after the text is due. It must not lead to a second message.
  await manager.post(`${TEAM}/scheduled`, text);
  const kinds = (await eventsOf(reader, after)).items.map(({ kind, message }) => [kind, message?.body]);
  expect(kinds).toEqual([
    ["message", text.body],
    ["reminder", expect.any(String)],
  ]);
  // The reminder belongs to the reader, so the manager sees the message alone.
  expect((await eventsOf(manager, after)).items.map(({ kind }) => kind)).toEqual(["message"]);
});

test("when two cards become one, so do their messages, rooms and read marks", async () => {
  const server = startInProcess();
  const [manager, anna, timur] = [server.api("manager"), server.api("photographer"), server.api("photographer2")];
  const open = async (peerId: string) => (await manager.post<ChatRoomReply>(`${API}/direct`, { peerId })).body.roomId;
  // The manager has a direct room with each card, so the merge has to join two rooms of the same
  // pair.
  const [kept, joined] = [await open("e:101"), await open("e:102")];
  await say(manager, "второй карточке", {}, `${API}/rooms/${encodeURIComponent(joined)}`);
  const { message } = (await say(timur, "от второй карточки")).body;

  // Called on the server's data directly and not through a route. The first id is the card that
  // disappears, the second the one that stays.
  moveChatPerson(server.world, "102", "101");
  expect(await open("e:101")).toBe(kept);
  expect((await feedOf(anna, `${API}/rooms/${encodeURIComponent(kept)}`)).at(-1)?.body).toBe("второй карточке");
  // A message written under the old card now carries the remaining card's id, and its owner may
  // edit it.
  expect((await feedOf(anna)).find(({ id }) => id === message.id)).toMatchObject({ actorId: "e:101", canEdit: true });
  expect((await roomsOf(manager)).map(({ id }) => id)).not.toContain(joined);
});

test("a group that waited on the device is made once, for the people that its maker knows", async () => {
  const server = startInProcess();
  const manager = server.api("manager");
  const { user } = (await manager.get<{ user: SignedInProfile }>("/api/me")).body;
  // expectedCurrent is null because the room does not exist yet when the device queues the
  // command.
  const command = {
    offlineProtocol: 3,
    offlineOperation: "chat.room.create",
    expectedActor: actorOf(user),
    expectedActorId: "t:3",
    expectedCity: "personal",
    expectedCurrent: null,
    entityKey: "chat-groups:t:3",
    clientKey: `op:${newKey()}`,
    title: "Съёмка в парке",
    memberIds: ["e:101", "e:102"],
  };
  // The awaits inside the array run one after the other, so the second call is a true repeat of a
  // finished command and has to return the same room.
  const [first, again] = [await manager.post(`${API}/groups`, command), await manager.post(`${API}/groups`, command)];
  expect([first.status, again.body.id]).toEqual([200, first.body.id]);
  const rooms = await roomsOf(server.api("photographer2"));
  // Three members are the two invited and the maker, who is not in memberIds.
  expect(rooms.filter(({ title }) => title === command.title)).toMatchObject([{ id: first.body.id, memberCount: 3 }]);
  expect((await manager.post(`${API}/groups`, { ...command, expectedActorId: "t:2" })).status).toBe(409);
});

test("a new message reaches the latest device of those who have the room and did not mute it", async () => {
  const service = createPushService();
  const server = startInProcess({ push: service.transport });
  // Registers one more device for a login, the way a browser does: fetch the public key, subscribe
  // with it, then hand the subscription to the chat.
  const devices = async (login: string) => {
    const api = server.api(login);
    const { publicKey } = (await api.post<ChatPushKeyReply>(`${API}/push/prepare-key`)).body;
    const subscription = await service.subscribe(publicKey);
    expect((await api.post(`${API}/push/subscribe`, { subscription })).status).toBe(200);
    return { api, subscription };
  };
  const [anna, timur, outsider] = [
    await devices("photographer"),
    await devices("photographer2"),
    await devices("manager2"),
  ];
  // A subscription already held by one person cannot be taken over by another who is signed in.
  expect(await outsider.api.post(`${API}/push/subscribe`, { subscription: anna.subscription })).toMatchObject({
    status: 409,
    body: { code: "push_actor_changed" },
  });
  const mute = { muted: true, clientKey: newKey(), expectedRevision: 0 };
  await timur.api.post(`${TEAM}/preferences`, mute);
  // A minute passes before the photographer's second device subscribes, so it is clearly the later
  // one.
  server.switches.setClock(TEST_NOW + 60_000);
  const latest = await devices("photographer");

  const manager = server.api("manager");
  const { message } = (await say(manager, "Все на Набережную")).body;
  // The push goes out apart from the reply to the sender, so the test waits for it. A single
  // delivery means that the muted person, the one from another city and the older device got
  // nothing.
  await vi.waitFor(() => expect(service.received).toHaveLength(1));
  expect(service.received[0]).toMatchObject({
    endpoint: latest.subscription.endpoint,
    message: { kind: "team_chat", actorId: "e:101", messageId: message.id, body: "Все на Набережную" },
  });
  server.switches.revokeSessions("photographer");
  await say(manager, "Ещё раз");
  // That nothing arrives cannot be waited for, so the test allows 50 ms of real time, which the
  // server's switched clock does not affect.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(service.received).toHaveLength(1);
});
