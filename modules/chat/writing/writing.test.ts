/*
 * Drives the composer, the queue, drafts and edits in a browser against an in-process server,
 * whose switches cut, hold, delay or refuse chosen requests so that a fault falls at an exact
 * moment. Tests that open a room type into its field and compare what the page shows with what the
 * server has stored. Opening a room again on the same server stands for a reload or for the next
 * person on the device. Since sending and saving go on after a key press, such results are polled
 * for. Three tables call `afterFailure`, `mergeIntoDraft` and `isUnsettled` directly, without a
 * page.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type {
  ChatAttachment,
  ChatDraftReply,
  ChatMessage,
  ChatScheduledReply,
  ChatUploadReply,
} from "../../../contracts/chat";
import { sleep } from "../../../lib/async";
import { writeDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { find, messagesOf, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";
import { ChatFailure } from "../service/requests";
import { EMPTY_DRAFT } from "./draft";
import { isUnsettled, newEntry, OUTBOX_PREFIX, type QueuedMessage } from "./entries";
import { afterFailure } from "./queue";
import { mergeIntoDraft } from "./recovery";

const SEND = { method: "POST", path: `${TEAM_API}/messages` };
const EVENTS = { path: /\/api\/team-chat\/events/ };

const field = () => find<HTMLTextAreaElement>("[data-compose-text]");
const notice = () => find("[data-chat-place=status]").textContent?.trim();
const waiting = () => [...document.querySelectorAll<HTMLElement>(".tq-waiting")];

/**
 * Returns once Enter is pressed, not once the message is sent. Callers wait for a notice, a
 * waiting line or the server's list.
 */
async function write(text: string): Promise<void> {
  await userEvent.fill(field(), text);
  await userEvent.keyboard("{Enter}");
}

const shown = (text: string) => vi.waitFor(() => expect(notice()).toBe(text));

test.each(["cut", "garble", "dropReply", "garbleReply", "refuse"] as const)(
  "after a first attempt that met %s, three messages arrive once and in order",
  async (fault) => {
    const { server } = await openTeamRoom();
    const before = (await messagesOf(server)).length;
    // Nothing but the repeat itself may prove that the message has arrived.
    const held = server.switches.hold(EVENTS);
    // Strikes the first request alone. The two messages written after it must wait behind the
    // first and not overtake it, whatever became of that attempt.
    const struck = server.switches[fault]({ ...SEND, times: 1 });
    await write("Раз");
    await struck.hit;
    await write("Два");
    await write("Три");
    await vi.waitFor(() => expect(waiting()).toHaveLength(3));
    expect(field().value).toBe("");
    // The first attempt has to be over before the click on repeat, or the click would fall into a
    // send that is still running.
    await vi.waitFor(() => expect(waiting()[0]?.textContent).not.toContain("Отправляется"));

    find("[data-chat-resend]").click();
    await vi.waitFor(() => expect(waiting()).toHaveLength(0));
    held.off();
    const texts = (await messagesOf(server)).slice(-3).map(({ body }) => body);
    // The last three texts prove the order, the total that nothing was stored twice. The list is
    // expected to end at 50 messages: 10 before give 13 after, but 49 before give 50.
    expect([texts, (await messagesOf(server)).length]).toEqual([["Раз", "Два", "Три"], Math.min(50, before + 3)]);
  },
);

// With 0 and 502 nobody knows whether the message arrived, so it becomes ambiguous and may be
// tried again. 429 decides nothing and keeps the earlier mark, false or true. 400 blocks the
// message and clears the mark, while 403 blocks it but leaves an earlier doubt standing.
test.each<[status: number, before: boolean, after: Pick<QueuedMessage, "blocked" | "ambiguous">]>([
  [0, false, { blocked: false, ambiguous: true }],
  [502, false, { blocked: false, ambiguous: true }],
  [429, false, { blocked: false, ambiguous: false }],
  [429, true, { blocked: false, ambiguous: true }],
  [400, true, { blocked: true, ambiguous: false }],
  [403, false, { blocked: true, ambiguous: false }],
  [403, true, { blocked: true, ambiguous: true }],
])("an answer of %i to a message that may have arrived before (%s) leaves it %o", (status, ambiguous, after) => {
  expect(afterFailure({ ...entry("Раз"), ambiguous }, new ChatFailure("Ошибка", status))).toMatchObject(after);
});

test("a message whose fate is unknown stays in the queue; one that was refused returns to the draft", async () => {
  const { server, chat } = await openTeamRoom();
  const held = server.switches.hold(EVENTS);
  // The server stores the message and only its answer is lost. With the events held as well, the
  // page can learn of the arrival from nothing but a repeat.
  server.switches.dropReply({ ...SEND, times: 1 });
  await write("Дошло ли?");
  await vi.waitFor(() => expect(waiting()[0]?.textContent).toContain("Не удалось связаться"));
  find("[data-chat-take-back]").click();
  await shown("Результат отправки ещё не подтверждён. Нажми «Повторить» для проверки тем же ключом.");
  find("[data-chat-resend]").click();
  await shown("Сообщение отправлено");
  held.off();
  // The text was posted twice but is stored once, because the repeat carried the same client key.
  expect((await messagesOf(server)).filter(({ body }) => body === "Дошло ли?")).toHaveLength(1);

  // A 400 settles the matter: the message is surely not on the server, so this time taking it back
  // is allowed. The text typed meanwhile stays first and the returned one follows after an empty
  // line.
  server.switches.refuse({ ...SEND, times: 1 }, 400, { ok: false, error: "Не принято" });
  await write("Второе");
  await shown("Не принято");
  expect(find(".tq-room-waits").ariaLabel).toBe("Не отправлено");
  await userEvent.fill(field(), "Уже пишу дальше");
  // As after every poll. Nothing is due, so it holds nobody up.
  void chat.queue.flush();
  find("[data-chat-take-back]").click();
  await vi.waitFor(() => expect(field().value).toBe("Уже пишу дальше\n\nВторое"));
  expect(waiting()).toHaveLength(0);
});

test("a text for later whose reply was lost shows; once cancelled, the same words can be planned anew", async () => {
  const { server } = await openTeamRoom();
  const planned = async () =>
    (await server.api("manager").get<ChatScheduledReply>(`${TEAM_API}/scheduled`)).body.items.length;
  await userEvent.fill(field(), "Сбор в девять");
  function openLater(): void {
    find("[data-act=attach]").click();
    const items = [...document.querySelectorAll<HTMLElement>("[data-chat-menu-item]")];
    items.find(({ textContent }) => textContent === "Отправить позже")?.click();
  }
  openLater();
  // The text is planned on the server, but the page gets no answer to its request. It still has to
  // show the planned text, or the person would plan it twice.
  server.switches.dropReply({ method: "POST", path: `${TEAM_API}/scheduled`, times: 1 });
  find("[data-later-save]").click();
  const offered = () => document.querySelector<HTMLElement>("[data-later-cancel]");
  await expect.poll(offered).not.toBeNull();
  offered()?.click();
  await expect.poll(offered).toBeNull();
  expect(await planned()).toBe(0);
  // The same words are saved again after the cancellation. They must count as a new request and
  // not as a repeat of the cancelled one, so the server has one planned text again.
  find("[data-later-save]").click();
  await expect.poll(notice).toContain("Сообщение уйдёт");
  expect(await planned()).toBe(1);

  openLater();
  await expect.poll(offered).not.toBeNull();
  // Puts the server's clock 3,700 seconds ahead, a little over an hour and past the planned time,
  // while the dialog still offers to cancel. The cancellation then comes too late, and the page
  // has to say so and drop the line.
  server.switches.setClock(server.world.now() + 3_700_000);
  offered()?.click();
  await expect.poll(() => find("[data-chat-dialog], dialog[open]").textContent).toContain("Сообщение уже отправлено");
  await expect.poll(offered).toBeNull();
});

test("of two forwarded messages that were stopped, each goes out when it is resumed", async () => {
  const { server, chat } = await openTeamRoom();
  // Deleted messages and those without a text are passed over, since the texts are what is
  // compared at the end.
  const [one, other] = (await messagesOf(server)).filter(({ body, deletedAt }) => body && !deletedAt).slice(-2);
  server.switches.refuse({ ...SEND, times: 1 }, 400, { ok: false, error: "Не принято" });
  chat.queue.sendAll([one, other].map((message) => ({ roomId: TEAM, forwardId: message?.id ?? 0 })));
  await shown("Не принято");
  const { recovery, queue } = chat;
  // The whole step is repeated until both are set aside. `takeBack` only gives a notice while a
  // send is running or its outcome is open, so one round may not be enough.
  await vi.waitFor(async () => {
    for (const { storageKey } of queue.waiting(TEAM)) await recovery.takeBack(storageKey);
    expect([recovery.stopped().length, waiting().length]).toEqual([2, 0]);
  }, 5000);
  // Repeated for the same reason: `resume` declines while the queue is busy, and a resumed message
  // still has to be sent before its waiting line goes.
  await vi.waitFor(async () => {
    for (const entry of recovery.stopped()) await recovery.resume(entry);
    expect([recovery.stopped().length, waiting().length]).toEqual([0, 0]);
  }, 8000);
  const sent = (await messagesOf(server)).slice(-2).map(({ body }) => body);
  // Sorted on both sides, because the order in which the two go out after being resumed is not
  // fixed.
  expect(sent.toSorted()).toEqual([one?.body, other?.body].toSorted());
});

/**
 * The common start of the edit tests: one message is sent, "Черновик" is left as the draft, and
 * the sent message is opened for editing. The field then shows the message's text while the draft
 * is kept aside. `stored` asks the server for the message by its id, so it does not depend on what
 * the page believes.
 */
async function editLast() {
  const mounted = await openTeamRoom();
  const { server, chat } = mounted;
  await write("Сбор в девять");
  await shown("Сообщение отправлено");
  await userEvent.fill(field(), "Черновик");
  const message = chat.feeds.of(TEAM)?.messages.at(-1);
  if (!message) throw new Error("The feed is empty");
  chat.edits.begin({ roomId: TEAM }, message);
  expect(field().value).toBe("Сбор в девять");
  const stored = async (): Promise<ChatMessage | undefined> =>
    (await messagesOf(server)).find(({ id }) => id === message.id);
  return { ...mounted, message, stored };
}

test("an edit ends with the server's receipt, and the draft comes back", async () => {
  const { stored } = await editLast();
  await write("Сбор в десять");
  await shown("Сообщение изменено");
  expect([(await stored())?.body, field().value]).toEqual(["Сбор в десять", "Черновик"]);
});

test("what is typed after a corrected message is the next one, and the correction can be corrected meanwhile", async () => {
  const { server, chat, message, stored } = await editLast();
  // The edit reaches the server while its answer is kept back, which leaves the correction under
  // way for as long as the test needs.
  const held = server.switches.holdReply({ path: /\/edit$/ });
  await write("Сбор в десять");
  await held.hit;
  expect(field().value).toBe("Черновик");
  await write("Все слышали?");
  await vi.waitFor(async () => expect((await messagesOf(server)).at(-1)?.body).toBe("Все слышали?"));
  // `message` still carries "Сбор в девять". The field must show the correction that is under way
  // instead, or a second correction would start from the outdated text.
  chat.edits.begin({ roomId: TEAM }, message);
  expect(field().value).toBe("Сбор в десять");
  await write("Сбор в одиннадцать");
  held.off();
  await vi.waitFor(async () => expect((await stored())?.body).toBe("Сбор в одиннадцать"));
  await vi.waitFor(() => expect(chat.edits.underWay(message.id)).toBeUndefined());
  // From a menu that was opened before.
  chat.edits.begin({ roomId: TEAM }, message);
  expect(field().value).toBe("Сбор в одиннадцать");
});

test("an edit that another device has overtaken comes back beside what is being typed, and goes through when saved again", async () => {
  const { server, message, stored } = await editLast();
  // The other device changes the message after this page has opened it for editing, so the page's
  // own edit rests on an outdated version.
  await server.api("manager").post(`/api/team-chat/messages/${message.id}/edit`, { body: "С телефона" });
  await write("С ноутбука");
  await vi.waitFor(() => expect(find(".tq-compose-conflict").textContent).toContain("С ноутбука"));
  // Neither side is overwritten: the draft is back in the field, the other device's text stands on
  // the server, and the rejected edit is shown beside the field.
  expect([field().value, (await stored())?.body]).toEqual(["Черновик", "С телефона"]);
  find("[data-act=edit-again]").click();
  expect(field().value).toBe("С ноутбука");
  await userEvent.click(field());
  await userEvent.keyboard("{Enter}");
  await shown("Сообщение изменено");
  expect((await stored())?.body).toBe("С ноутбука");
  // The edit that was overtaken must not stay behind in the outbox, where it could be sent again.
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a corrected text that the device takes late or not at all never comes into what is typed next", async () => {
  const { stored } = await editLast();
  // Stands in for a device that takes 200 ms and then fails to accept the edit. That leaves time
  // to type the next message before the failure is known.
  const lacksSource = vi.fn(() => sleep(200).then(() => Promise.reject(new Error("Нет исходных данных"))));
  vi.stubGlobal("TarkelOfflineOperations", { ...globalThis.TarkelOfflineOperations, request: lacksSource });
  await write("Сбор в десять");
  await userEvent.fill(field(), "Все слы");
  await vi.waitFor(() => expect(find(".tq-compose-conflict").textContent).toContain("Сбор в десять"));
  expect(field().value).toBe("Все слы");
  // Brings the real operations back, so that the second attempt at the same edit can go through.
  vi.unstubAllGlobals();
  find("[data-act=edit-again]").click();
  await userEvent.click(field());
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(async () => expect((await stored())?.body).toBe("Сбор в десять"));
  expect(field().value).toBe("Все слы");
});

test("a half-written edit outlives the page, which may go without a question; one that waits in the outbox does not come back", async () => {
  const { server, setOnline } = await editLast();
  await userEvent.fill(field(), "Сбор в де");
  // `dispatchEvent` gives false when a listener cancels a cancelable event. True means that no
  // listener asked to keep the page open.
  expect(dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(true);
  const next = await openTeamRoom("manager", { server });
  await vi.waitFor(() => expect(field().value).toBe("Сбор в де"));
  setOnline(false);
  await write("Сбор в десять");
  await shown("Изменение сохранено на устройстве и ожидает подтверждения.");
  expect(next.chat.edits.of({ roomId: TEAM })).toBeUndefined();
  // The stored half-written edit is cleared some time after the notice. Opening the page again
  // before that could bring the edit back into the field.
  await vi.waitFor(() => expect(Object.keys(localStorage).join(" ")).not.toContain("team-chat:edit"));
  setOnline(true);
  await openTeamRoom("manager", { server });
  await vi.waitFor(() => expect(field().value).toBe("Черновик"));
});

test("what was typed for a message that is deleted elsewhere stays in the field, after the draft", async () => {
  const { server, message } = await editLast();
  await userEvent.fill(field(), "Сбор в десять");
  await server.api("manager").post(`/api/team-chat/messages/${message.id}/delete`, {});
  await shown("Сообщение удалено. Набранный текст остаётся в поле.");
  // The edit has lost its message, but the typed words are not thrown away: they follow the draft
  // after an empty line, as a returned message would.
  expect(field().value).toBe("Черновик\n\nСбор в десять");
});

test("an edit of a message that is deleted elsewhere gives way to the draft", async () => {
  const { server, chat, message } = await editLast();
  // Nothing was typed into this edit, so unlike in the test above there are no words to rescue,
  // and the field goes back to the draft alone.
  await chat.edits.remove(message);
  await vi.waitFor(() => expect(field().value).toBe("Черновик"));
  expect((await messagesOf(server)).find(({ id }) => id === message.id)?.deletedAt).toBeTruthy();
  expect(chat.drafts.of({ roomId: TEAM }).body).toBe("Черновик");
});

test("a draft follows its person, and of two versions neither is lost", async () => {
  const prepared = startInProcess();
  const api = prepared.api("manager");
  const remote = async () => (await api.get<ChatDraftReply>(`${TEAM_API}/draft`)).body.draft;
  await api.post(`${TEAM_API}/draft`, { body: "Начато дома", expectedRevision: 0, clientKey: "the-home-device-key" });
  const { server, chat } = await openTeamRoom("manager", { server: prepared });
  await vi.waitFor(() => expect(field().value).toBe("Начато дома"));
  await userEvent.fill(field(), "С ноутбука");
  await vi.waitFor(async () => expect((await remote()).body).toBe("С ноутбука"));

  // From here the page's saves fail, so the revision it last agreed on with the server falls
  // behind as soon as another device writes.
  const cut = server.switches.cut({ method: "POST", path: `${TEAM_API}/draft` });
  await userEvent.fill(field(), "С ноутбука, дальше");
  await cut.hit;
  // Takes the resolved reply, files, people and cards out of the answer and turns its `revision`
  // into the expected one. The other device thus writes on top of the current version and is
  // accepted.
  const { reply: _, attachments: _files, mentions: _people, cards: _cards, revision, ...fields } = await remote();
  const other = { ...fields, body: "С телефона", expectedRevision: revision, clientKey: "another-device-key" };
  cut.off();
  expect((await api.post(`${TEAM_API}/draft`, other)).status).toBe(200);

  await userEvent.fill(field(), "С ноутбука, ещё дальше");
  // Moves the date 13 seconds on instead of sitting out the pause after the failed save. The next
  // attempt then meets the version of the other device.
  vi.setSystemTime(Date.now() + 13_000);
  await vi.waitFor(() => expect(find(".tq-compose-conflict").textContent).toContain("С телефона"));
  // While the conflict is open, each side keeps its own text. Only the choice of the own version
  // below replaces the one on the server.
  expect([field().value, (await remote()).body]).toEqual(["С ноутбука, ещё дальше", "С телефона"]);
  find("[data-act=draft-own]").click();
  await vi.waitFor(async () => expect((await remote()).body).toBe("С ноутбука, ещё дальше"));
  expect(chat.drafts.conflictOf({ roomId: TEAM })).toBeUndefined();
});

test("what is typed on a new device before the server's sent draft is known raises no question", async () => {
  const server = startInProcess();
  const api = server.api("manager");
  await api.post(`${TEAM_API}/draft`, { body: "Давно", expectedRevision: 0, clientKey: "the-home-device-key" });
  // This is the state that sending leaves on the server: a text, and after it an empty draft as a
  // later revision. The new device knows of neither.
  await api.post(`${TEAM_API}/draft`, { body: "", expectedRevision: 1, clientKey: "the-home-device-sent" });
  const held = server.switches.hold({ method: "GET", path: `${TEAM_API}/draft` });
  await openTeamRoom("manager", { server });
  await userEvent.fill(field(), "Сразу");
  held.off();
  const remote = async () => (await api.get<ChatDraftReply>(`${TEAM_API}/draft`)).body.draft;
  await vi.waitFor(async () => expect((await remote()).body).toBe("Сразу"));
  // The server's draft is empty, so the typed text displaces nothing and there are no two versions
  // to choose between.
  expect(document.querySelector(".tq-compose-conflict")).toBeNull();
});

test("a draft that an older version has left, which kept its agreement in it, goes on without a question", async () => {
  const server = startInProcess();
  const api = server.api("manager");
  await api.post(`${TEAM_API}/draft`, { body: "Начато", expectedRevision: 0, clientKey: "the-older-version-key" });
  const { chat } = await openTeamRoom("manager", { server });
  await vi.waitFor(() => expect(field().value).toBe("Начато"));
  // The first page has to end before its records are rewritten, or it could save its own state
  // over them.
  chat.end();
  const [key = ""] = Object.keys(localStorage).filter((each) => /^tarkel:team-chat:draft:.*:context:v1$/.test(each));
  // Rebuilds the older layout from the current one: the agreement moves from its own record into
  // the draft's `sync` field, and the separate record is deleted. Without an agreement that is
  // understood, the longer text would look like a second version beside the server's.
  const agreedKey = key.replace(":context:", ":agreed:");
  const sync = JSON.parse(localStorage.getItem(agreedKey) ?? "");
  await writeDurable(key, JSON.stringify({ ...EMPTY_DRAFT, body: "Начато и дописано", sync })).kept;
  await writeDurable(agreedKey, null).kept;

  await openTeamRoom("manager", { server });
  const remote = async () => (await api.get<ChatDraftReply>(`${TEAM_API}/draft`)).body.draft;
  await vi.waitFor(async () => expect((await remote()).body).toBe("Начато и дописано"));
  expect([field().value, document.querySelector(".tq-compose-conflict")]).toEqual(["Начато и дописано", null]);
});

test("a message that is taken back leaves the conversation at once, though the pointer rests where it stood", async () => {
  const { setOnline } = await openTeamRoom();
  setOnline(false);
  await write("Обратно");
  // `userEvent.click` leaves the pointer resting on the button, which a plain `click()` would not
  // do. The line has to go in spite of that.
  await userEvent.click(find("[data-chat-take-back]"));
  await shown("Сообщение возвращено в черновик.");
  await sleep(1000);
  expect([waiting(), field().value]).toEqual([[], "Обратно"]);
});

/** Others wait for the device's database until the returned function is called. */
async function holdDatabase(): Promise<() => void> {
  const opening = indexedDB.open("tarkel-durable-records-v1");
  await new Promise((resolve) => opening.addEventListener("success", resolve));
  // Overlapping `readwrite` transactions on one store run one after the other, so all later access
  // to these records waits for this one.
  const store = opening.result.transaction("records", "readwrite").objectStore("records");
  let isHeld = true;
  // An IndexedDB transaction commits by itself once it has no request left. Each answered `count`
  // therefore places the next one, which keeps the transaction open until `isHeld` turns false.
  const hold = () => isHeld && store.count().addEventListener("success", hold);
  hold();
  return () => {
    isHeld = false;
    opening.result.close();
  };
}

test("a text that a killed browser has left in the database alone comes back, also after the server's empty draft", async () => {
  const { server, chat } = await openTeamRoom();
  server.switches.cut({ method: "POST", path: `${TEAM_API}/draft` });
  await userEvent.fill(field(), "Не дописано");
  // A later write that is waited for, so that the draft typed before it has had its turn in the
  // database too. Without it, clearing `localStorage` below could remove the only copy.
  await writeDurable("tarkel:later", "").kept;
  chat.end();
  for (const key of Object.keys(localStorage)) if (key.includes("team-chat")) localStorage.removeItem(key);
  const release = await holdDatabase();
  // A delay of 0 changes nothing in the answer. It is there for `hit`, which tells when the page
  // has asked for the server's draft.
  const read = server.switches.delayReply({ method: "GET", path: `${TEAM_API}/draft` }, 0);
  const next = openTeamRoom("manager", { server });
  await read.hit;
  // The database opens up 300 ms after that request, so the server's empty draft is known before
  // the local text can be read. The text must win all the same.
  setTimeout(release, 300);
  await next;
  await vi.waitFor(() => expect(field().value).toBe("Не дописано"), 4000);
});

test("a sent text does not come back into the composer when its draft's answer was lost with the page", async () => {
  const { server } = await openTeamRoom();
  const api = server.api("manager");
  const remote = async () => (await api.get<ChatDraftReply>(`${TEAM_API}/draft`)).body.draft.body;
  const lost = server.switches.dropReply({ method: "POST", path: `${TEAM_API}/draft` });
  await userEvent.fill(field(), "Уже еду");
  await lost.hit;
  await userEvent.keyboard("{Enter}");
  await shown("Сообщение отправлено");
  // The message has gone, but the server still holds its text as the draft, and the page never
  // learned that this draft was saved. That is the trap for the page opened next.
  expect(await remote()).toBe("Уже еду");

  const again = openTeamRoom("manager", { server });
  lost.off();
  await again;
  // The new page has to recognise the draft as words already sent and empty it on the server,
  // instead of putting them into the field.
  await vi.waitFor(async () => expect(await remote()).toBe(""));
  expect(field().value).toBe("");
});

test("files sent apart go as messages of their own, all of them or none", async () => {
  const { server, chat } = await openTeamRoom();
  const api = server.api("manager");
  const uploads: ChatAttachment[] = [];
  for (const name of ["один.txt", "два.txt", "три.txt"]) {
    const body = { clientKey: `a-file-of-this-test-${uploads.length}`, name, mime: "text/plain", data: btoa("text") };
    uploads.push((await api.post<ChatUploadReply>(`${TEAM_API}/attachments`, body)).body.attachment);
  }
  chat.drafts.change({ roomId: TEAM }, { uploads, sendMode: "separate" });

  // The original is kept because the spy below replaces it on the prototype and still has to store
  // what it lets through.
  const { setItem } = Storage.prototype;
  let stored = 0;
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, value) {
    // Counts writes to the outbox alone: the first succeeds, the second and later ones fail as on
    // a full device. Of three messages one is thus already stored when the failure comes, and it
    // has to be taken out again.
    if (key.startsWith(OUTBOX_PREFIX) && ++stored > 1) throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, value);
  });
  await write("Отчёты");
  full.mockRestore();
  expect(notice()).toBe("Не хватает места для очереди. Весь черновик сохранён, отправка не началась.");
  expect([waiting().length, field().value, chat.drafts.of({ roomId: TEAM }).uploads.length]).toEqual([0, "Отчёты", 3]);

  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect([field().value, waiting().length]).toEqual(["", 0]));
  // The text goes with the first file and the others go without one, in the order in which the
  // files stood in the draft.
  const sent = (await messagesOf(server)).slice(-3).map(({ body, attachments }) => [body, attachments[0]?.name]);
  expect(sent).toEqual([
    ["Отчёты", "один.txt"],
    ["", "два.txt"],
    ["", "три.txt"],
  ]);
});

test("a message that waits without a network does not stand beside the word that the one before was sent", async () => {
  const { setOnline } = await openTeamRoom();
  await write("Раз");
  await shown("Сообщение отправлено");
  setOnline(false);
  await write("Два");
  // Checked without waiting: as soon as the second message stands in the queue, the notice about
  // the first must be gone, since it would seem to speak of the second.
  expect([waiting().length, notice()]).toEqual([1, ""]);
});

test("whoever signs in next on the device neither sees nor sends what waits there, and its writer finds it again", async () => {
  const first = await openTeamRoom();
  first.setOnline(false);
  await write("Только от менеджера");
  await userEvent.fill(field(), "Черновик менеджера");
  const { server } = first;
  vi.restoreAllMocks();

  await openTeamRoom("photographer", { server });
  // The manager's draft and waiting message are still on the device at this point, but they belong
  // to another actor and must not show.
  expect([field().value, waiting().length]).toEqual(["", 0]);
  await write("От фотографа");
  await shown("Сообщение отправлено");
  await openTeamRoom("manager", { server });
  await vi.waitFor(async () => {
    const own = (await messagesOf(server)).slice(-2).map(({ body, author }) => [author.name, body]);
    // The order is the proof: the manager's message was written first, yet it stands after the
    // photographer's, so it went out only when its writer was back.
    expect(own).toEqual([
      ["Анна Ветрова", "От фотографа"],
      ["Ольга Громова", "Только от менеджера"],
    ]);
  }, 8000);
  expect(field().value).toBe("Черновик менеджера");
});

test("a text from a start without a network goes out only for its own login and list of rooms", async () => {
  const { server, chat } = await openTeamRoom();
  const sessionPrincipal = globalThis.TarkelPWA?.actingPrincipal() ?? "";
  const { profile } = chat.host.state;
  // The list of rooms is saved in the background.
  const catalog = await vi.waitUntil(() => profile && globalThis.TarkelOfflineReads?.getChatCatalog(profile));
  const text = { actorId: chat.actor.id, roomId: TEAM, clientKey: "a-text-of-a-cold-start", valid: () => true };
  const queue = (more: object) =>
    globals.queueOfflineText({ ...text, body: "Без сети", scope: catalog.scope, sessionPrincipal, ...more });

  // These two stand in storage before the valid text. One names another login and the other
  // another list of rooms, so neither may be sent nor keep the third from going.
  await queue({ clientKey: "a-text-of-another-login", sessionPrincipal: `a:${"0".repeat(32)}`, body: "Чужое" });
  await queue({ clientKey: "a-text-of-another-scope", scope: "another", body: "Прежнее" });
  // Keeps the entry in the queue while the same client key is used again: the same text gives back
  // the same entry, and a different text is refused.
  const held = server.switches.hold(SEND);
  const entry = await queue({});
  expect(await queue({})).toMatchObject({ storageKey: entry.storageKey });
  await expect(queue({ body: "Другой текст" })).rejects.toThrow("Ключ сообщения уже занят другим текстом");
  await expect(queue({ body: "я".repeat(12_001) })).rejects.toThrow("Локальный доступ к переписке изменился");
  held.off();
  await shown("Сообщение отправлено");
  const texts = (await messagesOf(server)).slice(-2).map(({ body }) => body);
  expect([texts.at(-1), texts.includes("Чужое"), texts.includes("Прежнее")]).toEqual(["Без сети", false, false]);
  // The text of the other login is not sent, but it is not deleted either. Its key differs from
  // that of the sent entry only in the client key, so it can be derived from it.
  expect(localStorage.getItem(entry.storageKey.replace(text.clientKey, "a-text-of-another-login"))).toContain("Чужое");
});

test("a text from a start without a network that cannot be confirmed now holds back no other message", async () => {
  const { server, chat } = await openTeamRoom();
  const sessionPrincipal = globalThis.TarkelPWA?.actingPrincipal() ?? "";
  // The login cannot be confirmed, so the text from the cold start has to stay. It must not block
  // the ordinary message written after it in another room.
  const rememberActor = () => Promise.reject(new Error("Аккаунт изменился"));
  vi.stubGlobal("TarkelPWA", { ...globalThis.TarkelPWA, rememberActor });
  const text = { actorId: chat.actor.id, roomId: "group:1", clientKey: "a-text-of-a-cold-start", valid: () => true };
  await globals.queueOfflineText({ ...text, body: "Без сети", scope: "saved", sessionPrincipal });
  await write("Обычное");
  await chat.queue.flush();
  await vi.waitFor(async () => expect((await messagesOf(server)).at(-1)?.body).toBe("Обычное"), 8000);
});

test("a message whose next try was set by a clock since corrected does not wait for that time", async () => {
  const { server, chat } = await openTeamRoom();
  const message = newEntry(chat.actor.id, TEAM, entry("Вовремя").payload);
  // The next try lies 86,400,000 ms ahead, which is 24 hours, as a clock that ran a day fast would
  // have set it. The flush must not take that for a real pause.
  chat.queue.put({ ...message, nextTry: Date.now() + 86_400_000 });
  await chat.queue.flush();
  await expect.poll(async () => (await messagesOf(server)).at(-1)?.body).toBe("Вовремя");
});

/**
 * These helpers have to stand above the table that follows, which calls them while the module
 * loads. The tests further up use `entry` only inside their callbacks, which run later.
 */
const file = (id: string) => ({ id, name: id, mime: "image/png", size: 1, url: "" });
/**
 * `from` keeps the ids of two lists apart: `files(8)` gives f0 to f7 and `files(3, 8)` gives f8 to
 * f10. With ids in common, `mergeIntoDraft` would count those files once.
 */
const files = (count: number, from = 0) => Array.from({ length: count }, (_, place) => file(`f${from + place}`));
const entry = (body: string, uploads = files(0)) =>
  newEntry("e:1", TEAM, { body, clientKey: "a-key-of-sixteen", mentionActorIds: [], cardRefs: [] }, { uploads });

// The rows lie close to the limits: 8 and 3 files make 11 and are refused, 7 and 3 make 10 and
// pass. The text of 11,999 characters grows by the empty line and "Два" to 12,004.
test.each([
  ["joined by an empty line", { body: "Раз" }, entry("Два"), "Раз\n\nДва"],
  ["alone in an empty draft", {}, entry("Два"), "Два"],
  ["refused with too many files", { uploads: files(8) }, entry("", files(3, 8)), /слишком много файлов/],
  ["taken with ten files", { uploads: files(7) }, entry("Фото", files(3, 7)), "Фото"],
  ["refused when the text gets too long", { body: "я".repeat(11_999) }, entry("Два"), /превышают лимит/],
])("a returned message is %s", (_, draft, queued, expected) => {
  const merged = mergeIntoDraft({ ...EMPTY_DRAFT, ...draft }, queued);
  const result = typeof merged === "string" ? merged : merged.body;
  // A refusal is a string and so is a body, so the rows that expect a merge also check that an
  // object came back.
  if (expected instanceof RegExp) expect(result).toMatch(expected);
  else expect([typeof merged, result]).toEqual(["object", expected]);
});

// A send that has begun is enough to leave the matter open, and so is an attempt without a
// recorded outcome. The attempt that counts as settled says expressly that it is not ambiguous.
test.each<[Partial<QueuedMessage>, boolean]>([
  [{}, false],
  [{ sendingAt: 5 }, true],
  [{ attempts: 1, ambiguous: true }, true],
  [{ attempts: 1 }, true],
  [{ attempts: 1, ambiguous: false, blocked: true }, false],
])("%o may have reached the server: %s", (facts, expected) => {
  expect(isUnsettled({ ...entry("Раз"), ...facts })).toBe(expected);
});
