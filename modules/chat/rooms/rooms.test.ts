/*
 * Drives the room list, its dialogs, preferences, folders and search in a real browser page
 * against a server in the same process. Each test opens the team room, and many then use the
 * server's switches to hold, drop, cut or refuse chosen requests, so that races and failures come
 * in a fixed order. Results are read from the page and, where the stored state matters, from the
 * server itself.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { ChatPreferencesReply, ChatRoomsReply, ChatWorkspaceReply } from "../../../contracts/chat";
import { cityByCode } from "../../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { find, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";
import { ANNA, message } from "../service/messages.fixture";

const API = "/api/team-chat";
const heading = () => document.querySelector(".tq-title h2")?.textContent;
const rows = () => [...document.querySelectorAll<HTMLElement>("[data-chat-room]")];
const clickText = (text: string) => page.getByText(text, { exact: true }).first().click();

/**
 * Asks the server directly, so it shows what was stored and not what the page believes. It gives
 * undefined while the server lists nothing for the room.
 */
async function preferenceOf(server: InProcessServer) {
  const { items } = (await server.api("manager").get<ChatPreferencesReply>(`${API}/preferences`)).body;
  return items.find(({ roomId }) => roomId === TEAM);
}

test("a late answer calls nobody away from the room opened since, and a dialog ends with its room", async () => {
  const { server, chat } = await openTeamRoom();
  // Both rooms differ from the open one and have a last message; the popup will lead to the first,
  // the person's own click to the second.
  const [called, chosen] = chat.rooms.all.filter(({ id, lastMessage }) => id !== TEAM && lastMessage);
  if (!called?.lastMessage || !chosen) throw new Error("The seed has no other rooms");
  const news = message(called.lastMessage.id, { roomId: called.id });
  const dialog = find<HTMLDialogElement>(".tq-dialog");
  const notify = (id: number) =>
    chat.news.tell("event", { id, kind: "message", roomId: called.id, actorId: ANNA.id, message: news, payload: {} });

  notify(900_001);
  await chat.refreshRooms();
  // The hold is set after the refresh, so it catches the request that follows the click on the
  // popup and not the one before.
  const held = server.switches.hold({ path: `${API}/rooms` });
  find(".tq-popup-open").click();
  await held.hit;
  // This room is opened while the popup's request still waits, which makes the popup's choice the
  // older one.
  find(`[data-chat-room="${chosen.id}"]`).click();
  held.off();
  // The heading is checked only after one more refresh has come back, to give a wrong late switch
  // time to show.
  await chat.refreshRooms();
  expect(heading()).toBe(chosen.title);

  // A sticker would go to whichever room is open by then.
  find("[data-act=stickers]").click();
  notify(900_002);
  find("dialog .tq-popup-open").click();
  await vi.waitFor(() => expect([heading(), dialog.open]).toEqual([called.title, false]));

  // The second half of a double click asks anew, and until its answer the room before is still open.
  find("[data-act=directory]").click();
  await vi.waitFor(() => find(".tq-dialog [data-dm='e:101']"));
  // Only the second POST is held. The first may be answered, yet the dialog has to stay open until
  // the answer to the later press arrives.
  const second = server.switches.hold({ method: "POST", path: `${API}/direct`, nth: 2 });
  for (let press = 0; press < 2; press++) find(".tq-dialog [data-dm='e:101']").click();
  await second.hit;
  expect(dialog.open).toBe(true);
  second.off();
  await vi.waitFor(() => expect(dialog.open).toBe(false));
});

test("whoever aims at a room finds it under the hand, though somebody writes in another one meanwhile", async () => {
  const { server, chat } = await openTeamRoom();
  const order = () => rows().map(({ dataset }) => dataset.chatRoom);
  const before = order();
  // The lower of the two rooms is written to, so that its rise would push other rows down. With
  // the order [x, TEAM, y, staff] it is "staff" at index 3, and the pointer rests on index 2. If
  // no row stands above, the index matches nothing and the first row is taken.
  const written = before.findLast((id) => id === TEAM || id === "staff") ?? "";
  const aimed = rows()[before.indexOf(written) - 1] ?? find("[data-chat-room]");
  await userEvent.hover(aimed);
  const sent = { body: "Кто сегодня на набережной?", clientKey: "from-a-colleague" };
  await server.api("owner").post(`${API}/rooms/${encodeURIComponent(written)}/messages`, sent);
  await chat.refreshRooms();
  // The new text in the row proves that the message has reached the list, so the unchanged order
  // below is not merely a late update.
  await vi.waitFor(() => expect(find(`[data-chat-room="${written}"]`).textContent).toContain(sent.body));
  expect(order()).toEqual(before);
  // Once the pointer has left the rows, the held-back order takes effect and the written room
  // comes first.
  await userEvent.hover(find("[data-room-query]"));
  expect(order()[0]).toBe(written);
});

test("a pin holds at once, survives a reload without network, and leaves what another device has changed", async () => {
  const { server, chat } = await openTeamRoom();
  const write = { method: "POST", path: `${TEAM_API}/preferences` };
  const cut = server.switches.cut(write);
  chat.preferences.change(TEAM, { pinned: true });
  // Checked without any wait: the choice is applied and told to the page before the request is
  // answered.
  expect(rows()[0]?.dataset.chatRoom).toBe(TEAM);
  await vi.waitFor(() =>
    expect(find("[data-chat-place=status]").textContent).toContain("Настройки на этом устройстве"),
  );
  // Its next attempt would otherwise race the other device. One that was on its way may still arrive at any moment.
  chat.end();
  cut.off();
  const other = { pinned: false, muted: true, clientKey: "another-device-key" };
  await vi.waitFor(async () => {
    // The revision is read anew at each try, because a write of the first page that still lands
    // would raise it and make an earlier number a conflict.
    const expectedRevision = (await preferenceOf(server))?.revision ?? 0;
    const reply = await server.api("manager").post(`${TEAM_API}/preferences`, { ...other, expectedRevision });
    expect(reply.status).toBe(200);
  });

  const again = await openTeamRoom("manager", { server });
  expect(again.chat.preferences.isPinned(TEAM)).toBe(true);
  // The pin comes from browser storage, the mute from the server. When the restored write meets a
  // conflict, the preferences are read again and the next body lays the wanted pinned: true over
  // the server's pinned: false, muted: true.
  await vi.waitFor(async () => expect(await preferenceOf(server)).toMatchObject({ pinned: true, muted: true }));
  await vi.waitFor(() => expect(again.chat.preferences.isMuted(TEAM)).toBe(true));
});

test("a choice that changes while it is being saved ends as the last one", async () => {
  const { server, chat } = await openTeamRoom();
  // The request gets through and only its answer is held, so the server already has muted: true
  // when the person changes their mind.
  const held = server.switches.holdReply({ method: "POST", path: `${TEAM_API}/preferences`, times: 1 });
  chat.preferences.change(TEAM, { muted: true });
  await held.hit;
  chat.preferences.change(TEAM, { muted: false });
  held.off();
  // The second change finds a save running and only records its wish. When the first answer
  // arrives, the wanted false differs from the true that was sent, so it is kept and the same loop
  // sends it, which brings revision 2.
  await vi.waitFor(async () => expect(await preferenceOf(server)).toMatchObject({ revision: 2, muted: false }));
  expect(chat.preferences.isMuted(TEAM)).toBe(false);
});

test("two devices that change folders at once lose neither, and a lost answer makes no second folder", async () => {
  const { server, chat } = await openTeamRoom();
  const { workspace } = chat;
  await workspace.load(true);
  const folder = (id: string) => ({ id, name: id, roomIds: [TEAM] });
  const body = { workspace: { ...workspace.data, folders: [folder("дом")] }, expectedRevision: 0 };
  // The page has read the document before this write, so its own change starts from a document
  // without this folder.
  await server.api("manager").post(`${API}/workspace`, { ...body, clientKey: "the-home-device-key" });
  server.switches.dropReply({ method: "POST", path: `${API}/workspace`, times: 1 });
  // The first answer is lost, so the same body goes out again under the same key. A conflict then
  // makes the page read the newer document and apply the edit to that, which is why the edit
  // appends to the folders it is given.
  await workspace.change((data) => ({ ...data, folders: [...data.folders, folder("работа")] }));
  const stored = (await server.api("manager").get<ChatWorkspaceReply>(`${API}/workspace`)).body.workspace;
  expect(stored.folders.map(({ name }) => name)).toEqual(["дом", "работа"]);
});

test("the archive says how much is unread in it, for the menu's number counts it too", async () => {
  const { chat } = await openTeamRoom();
  const room = chat.rooms.all.find(({ id, unreadCount }) => id !== TEAM && unreadCount > 0);
  if (!room) throw new Error("The seed has nothing unread");
  await chat.workspace.change((data) => ({ ...data, archivedRoomIds: [room.id] }));
  expect(rows().map(({ dataset }) => dataset.chatRoom)).not.toContain(room.id);
  // The archive holds just this one room, so its number has to equal the room's own.
  expect(find("[data-room-folder=archive] .count").textContent).toBe(String(room.unreadCount));
});

/**
 * Leaves the dialog filled in but not sent, so that a caller can set its switches before pressing
 * the button.
 */
async function fillGroup(title: string): Promise<void> {
  find("[data-act=directory]").click();
  find("[data-new-group]").click();
  await userEvent.fill(find("[data-group-title]"), title);
  // People arrive after the dialog has opened. The click stands inside the wait, which repeats
  // until the row exists.
  await vi.waitFor(() => find("[data-group-member='e:101']").click());
}

test("in a large network those chosen for a group stay in sight when the search is over, and no row moves at a press", async () => {
  const server = startInProcess();
  const { employees } = cityByCode(server.world, "severogorsk");
  // The people are added before the page opens, so its first read already has them. Each is a
  // separate copy with its own id, "many-0" to "many-89".
  for (let place = 0; place < 90; place++)
    employees.push({
      ...structuredClone(employees[0] ?? expect.unreachable()),
      id: `many-${place}`,
      fullName: `Яна ${place}`,
    });
  await openTeamRoom("manager", { server });
  await fillGroup("Парк");
  const shown = () => [...document.querySelectorAll<HTMLElement>("[data-group-member]")];
  const marked = () =>
    shown().flatMap(({ dataset, ariaPressed }) => (ariaPressed === "true" ? dataset.groupMember : []));
  const before = shown().map(({ dataset }) => dataset.groupMember);
  shown()[5]?.click();
  // A press marks the row where it stands; moving it would put another person under the pointer.
  expect(shown().map(({ dataset }) => dataset.groupMember)).toEqual(before);
  await userEvent.fill(find("[data-group-query]"), "яна 89");
  find("[data-group-member='e:many-89']").click();
  await userEvent.fill(find("[data-group-query]"), "");
  // The three come from the helper, the search and the sixth row. Both sides are sorted, since
  // only who is marked matters here and not the order.
  expect(marked().sort()).toEqual(["e:101", "e:many-89", before[5]].sort());
});

test("a new group opens once the server has confirmed it, and markup in its title is text", async () => {
  const { server } = await openTeamRoom();
  await fillGroup("<b>Парк</b>");
  const held = server.switches.hold({ method: "POST", path: `${API}/groups` });
  find("[data-group-create]").click();
  await held.hit;
  expect(find(".tq-dialog").textContent).toContain("откроется, когда её подтвердит сервер");
  held.off();
  // Had the title been parsed as markup, the text of the heading would be without its tags.
  await vi.waitFor(() => expect(heading()).toBe("<b>Парк</b>"));
  expect(find<HTMLDialogElement>(".tq-dialog").open).toBe(false);
  // Nothing is clicked first, so the keys reach the message field only if opening the group has
  // moved the focus there.
  await userEvent.keyboard("Привет");
  expect(find<HTMLTextAreaElement>("[data-chat-place=composer] textarea").value).toBe("Привет");
  const { items } = (await server.api("manager").get<ChatRoomsReply>(`${API}/rooms`)).body;
  expect(items.filter(({ title }) => title === "<b>Парк</b>")).toHaveLength(1);
});

test("a refused group shows why, keeps what was typed also after a reload, and goes through when sent again", async () => {
  const { server } = await openTeamRoom();
  await fillGroup("Парк");
  const refusal = { ok: false, error: "Группы сейчас закрыты" };
  // Refuses a single request, so the second sending goes through with no further setup.
  server.switches.refuse({ method: "POST", path: `${API}/groups`, times: 1 }, 400, refusal);
  find("[data-group-create]").click();
  await vi.waitFor(() => expect(find(".tq-dialog .field-error").textContent).toBe(refusal.error));
  expect(find<HTMLInputElement>("[data-group-title]").value).toBe("Парк");

  // Opening the room again on the same server stands for a reload; the typed group must come back
  // from what was kept.
  await openTeamRoom("manager", { server });
  await vi.waitFor(() => find("[data-waiting-group]").click());
  expect(find<HTMLInputElement>("[data-group-title]").value).toBe("Парк");
  find("[data-group-create]").click();
  await vi.waitFor(() => expect(heading()).toBe("Парк"));
  expect(document.querySelector("[data-waiting-group]")).toBeNull();
});

test("the search finds people without a room; a tap begins the conversation, and members read late do not end it", async () => {
  const { server } = await openTeamRoom();
  const members = { path: /rooms\?includeMembers=1/ };
  const held = server.switches.holdReply(members);
  await userEvent.fill(find("[data-room-query]"), "Вера Зим");
  await held.hit;
  // The person can be found and tapped while the answer with the members is still held.
  await vi.waitFor(() => find("[data-chat-place=rooms] [data-dm]").click());
  await vi.waitFor(() => expect(heading()).toBe("Вера Зимина"));
  held.off();
  await vi.waitFor(() => expect(rows().map(({ dataset }) => dataset.chatRoom)).toContain(TEAM));
  // The late answer replaces the rooms but leaves the new conversation open, and one search has
  // cost one request for members.
  expect([heading(), server.switches.requests(members).length]).toEqual(["Вера Зимина", 1]);
});

test("whoever may not write to somebody reads so beside the list, and keeps the chat", async () => {
  const { server, chat } = await openTeamRoom();
  const error = "Этому человеку написать нельзя";
  server.switches.refuse({ method: "POST", path: `${API}/direct` }, 403, { ok: false, error });
  find("[data-act=directory]").click();
  await vi.waitFor(() => find(".tq-dialog [data-dm]").click());
  await expect.poll(() => find(".tq-dialog[open] [role=alert]").textContent).toBe(error);
  // The refusal concerns only that one conversation: rooms can still be refreshed, and the former
  // one stays open.
  expect([await chat.refreshRooms(), heading()]).toEqual([true, chat.rooms.of(TEAM)?.title]);
});

test("a conversation that comes late leaves whoever has opened the next dialog there", async () => {
  const { server, chat } = await openTeamRoom();
  const held = server.switches.holdReply({ method: "POST", path: `${API}/direct` });
  find("[data-act=directory]").click();
  await vi.waitFor(() => find(".tq-dialog [data-dm='e:101']").click());
  await held.hit;
  // The next dialog is opened while the answer to the first one's press is on its way, so that
  // answer no longer has a dialog of its own to close.
  find("[data-new-group]").click();
  await userEvent.fill(find("[data-group-title]"), "Парк");
  held.off();
  await chat.refreshRooms();
  // The typing goes on after the late answer, so a redrawn or closed field would lose the first
  // word.
  await userEvent.type(find("[data-group-title]"), " отдыха");
  expect(find<HTMLInputElement>("[data-group-title]").value).toBe("Парк отдыха");
  expect(heading()).toBe(chat.rooms.of(TEAM)?.title);
});

test("whoever only reads gets no control that writes, and nothing is sent", async () => {
  const { server } = await openTeamRoom("observer");
  expect(document.querySelectorAll("[data-act=directory], [data-compose-text]")).toHaveLength(0);
  find("[data-room-menu]").click();
  expect([...document.querySelectorAll(".tq-menu [data-chat-menu-item]")].map((item) => item.textContent)).toEqual([
    "Упоминания",
    "Участники и настройки",
  ]);
  await clickText("Участники и настройки");
  // Waiting for more than three people makes sure that the page is filled; on an empty one the
  // missing control below would prove nothing.
  await vi.waitFor(() =>
    expect(document.querySelectorAll("[data-details-page=people] [data-profile]").length).toBeGreaterThan(3),
  );
  expect(document.querySelector("[data-room-choice]")).toBeNull();
  expect(server.switches.requests({ method: "WRITE", path: /team-chat/ })).toEqual([]);
});

test("whoever loses a city while writing in its room keeps the text, and types into no other room", async () => {
  const { server, chat } = await openTeamRoom("regional");
  const title = chat.rooms.of(TEAM)?.title;
  // The pin is awaited first, so that its absence later is a real removal and not a slow load.
  await vi.waitFor(() => find(".tq-pin"));
  await userEvent.type(find("[data-compose-text]"), "Завтра в десять");
  server.switches.takeCity("regional", "severogorsk");
  await vi.waitFor(() => expect(chat.rooms.of(TEAM)).toBeUndefined());
  // The room leaves the list, but its heading stays, so that the person sees where the unsent text
  // belongs.
  expect([heading(), rows().some(({ dataset }) => dataset.chatRoom === TEAM)]).toEqual([title, false]);
  expect(document.querySelector(".tq-pin")).toBe(null);
  await userEvent.keyboard(" на Причале{Enter}");
  // The focus is still in the same field, now read-only, so the further keys and Enter neither add
  // to the text nor reach another room.
  expect(document.activeElement).toMatchObject({ value: "Завтра в десять", readOnly: true });
  expect(find("[data-chat-place=feed]").textContent).not.toContain("На Причале пусто");
  find("[data-chat-room=staff]").click();
  await vi.waitFor(() => expect(heading()).toBe("Руководители"));
  expect((await server.api("regional").get(TEAM_API)).status).toBe(403);
});

test("nobody who has left seems to be there: the conversation says that they will not read it", async () => {
  const { server, chat } = await openTeamRoom();
  const room = chat.rooms.all.find(({ peer }) => peer?.name === "Анна Ветрова");
  find(`[data-chat-room="${room?.id}"]`).click();
  const about = () => find(".tq-title .note").textContent;
  await vi.waitFor(() => expect([heading(), about()]).toEqual(["Анна Ветрова", ""]));
  // The change is made on the server alone; the page learns of it with the next refresh.
  server.account("photographer").isClosed = true;
  await chat.refreshRooms();
  const told = "Не прочтёт: доступ закрыт";
  expect(about()).toBe(told);
  await userEvent.type(find("[data-compose-text]"), "Ты завтра будешь?{Enter}");
  // An attempt to write is answered with the same words as in the heading.
  await vi.waitFor(() => expect(find("[data-chat-place=status]").textContent).toBe(told));
});
