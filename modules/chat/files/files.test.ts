import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ChatAttachment, ChatCardsReply, ChatSentReply } from "../../../contracts/chat";
import { globals } from "../../../lib/globals";
import { find, messagesOf, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";
import { photoDimensions } from "./photo-size";
import { fileNameOf } from "./recordings";
import { inOrder, withUpload } from "./uploads";

const UPLOAD = { method: "POST", path: /\/attachments$/ };
const rows = () => [...document.querySelectorAll(".tq-uploads > li")].map((row) => row.querySelector("b")?.textContent);
const notice = () => find("[data-chat-place=status]").textContent?.trim();
const toasts = () => document.querySelector(".toast, #toast")?.textContent ?? "";
const text = (name: string, content = name) => new File([content], name, { type: "text/plain" });

afterEach(() => vi.restoreAllMocks());

/** What is dropped on the conversation. */
function drop(...files: File[]): void {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  find("[data-chat-place=feed]").dispatchEvent(
    new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }),
  );
}

/** Ends the person's chat and starts it anew, as a reload does. */
async function restart() {
  const surface = await globals.teamChat();
  const before = surface?.service.chat;
  surface?.service.stop();
  surface?.service.sync();
  return vi.waitFor(() => {
    const chat = surface?.service.chat;
    if (!chat || chat === before) throw new Error("The chat has not started again");
    return chat;
  }, 5000);
}

const isReady = () => vi.waitFor(() => expect(find<HTMLButtonElement>("[data-act=send]").disabled).toBe(false));

test.each(["cut", "dropReply", "garbleReply"] as const)(
  "a file whose upload met %s is tried again and arrives once, in its place, with its name as text",
  async (fault) => {
    const { server, chat } = await openTeamRoom();
    const struck = server.switches[fault]({ ...UPLOAD, times: 1 });
    drop(text("<img src=x>.txt"), text("второй.txt"));
    await struck.hit;
    // A press on one that is being tried again by itself would stop it.
    await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toMatchObject([{ attempts: 1, isBusy: false }]));
    find("[data-act^=upload-toggle]").click();
    await isReady();
    expect(rows()).toEqual(["<img src=x>.txt", "второй.txt"]);
    find("[data-act=send]").click();
    await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
    const names = (await messagesOf(server)).at(-1)?.attachments.map(({ name }) => name);
    expect([names, rows()]).toEqual([["<img src=x>.txt", "второй.txt"], []]);
  },
);

test("an upload that the end of the page has interrupted goes on at the next start", async () => {
  const { server } = await openTeamRoom();
  const held = server.switches.hold(UPLOAD);
  drop(text("отчёт.txt"));
  await held.hit;
  const chat = await restart();
  held.off();
  await vi.waitFor(() => expect(chat.drafts.of({ roomId: TEAM }).uploads).toMatchObject([{ name: "отчёт.txt" }]));
  await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toEqual([]));
});

test("a file that is too large and an eleventh one are named and left out; a dropped upload leaves nothing", async () => {
  const { server, chat } = await openTeamRoom();
  const held = server.switches.hold(UPLOAD);
  const many = Array.from({ length: 11 }, (_, index) => text(`${index}.txt`));
  drop(new File([new Uint8Array(25 * 1024 * 1024)], "film.mp4"), ...many);
  expect(toasts()).toContain("Файл превышает разрешённый размер. · К сообщению можно прикрепить не больше 10 файлов");
  expect(rows()).toHaveLength(10);
  for (const { id } of chat.uploads.of({ roomId: TEAM })) chat.uploads.drop(id);
  await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toEqual([]));
  held.off();
  const next = await restart();
  expect([next.uploads.of({ roomId: TEAM }), next.drafts.of({ roomId: TEAM }).uploads]).toEqual([[], []]);
});

test("a message that is sent while its file is on its way goes with it, and once more asked for after a change", async () => {
  const { server, chat } = await openTeamRoom();
  const lastOf = async () => (await messagesOf(server)).at(-1);
  let held = server.switches.hold(UPLOAD);
  drop(text("акт.txt"));
  await vi.waitFor(() => expect(rows()).toEqual(["акт.txt"]));
  find("[data-act=send]").click();
  await vi.waitFor(() =>
    expect(find(".tq-compose-strips").textContent).toContain("Уйдёт, как только загрузится вложение"),
  );
  // The person goes elsewhere meanwhile.
  find("[data-chat-room=staff]").click();
  held.off();
  await vi.waitFor(async () => expect((await lastOf())?.attachments.map(({ name }) => name)).toEqual(["акт.txt"]));

  find(`[data-chat-room="${TEAM}"]`).click();
  await vi.waitFor(() => expect(rows()).toEqual([]));
  held = server.switches.hold(UPLOAD);
  drop(text("смета.txt"));
  await vi.waitFor(() => find("[data-act=send]").click());
  await userEvent.type(find("[data-compose-text]"), "И ещё");
  held.off();
  await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toEqual([]));
  expect(chat.drafts.of({ roomId: TEAM })).toMatchObject({ body: "И ещё", uploads: [{ name: "смета.txt" }] });
  find("[data-act=send]").click();
  await vi.waitFor(async () =>
    expect(await lastOf()).toMatchObject({ body: "И ещё", attachments: [{ name: "смета.txt" }] }),
  );
});

test("a message whose file was refused no longer says that it will leave", async () => {
  const { server } = await openTeamRoom();
  const strips = () => find(".tq-compose-strips").textContent;
  const held = server.switches.hold(UPLOAD);
  const refusal = server.switches.refuse(UPLOAD, 422, { error: "Такой файл не принимается" });
  drop(text("акт.txt"));
  await vi.waitFor(() => find("[data-act=send]").click());
  await vi.waitFor(() => expect(strips()).toContain("Уйдёт, как только загрузится вложение"));
  held.off();
  await vi.waitFor(() => expect(strips()).toContain("Такой файл не принимается"));
  expect(strips()).toContain("Не уйдёт, пока вложение не загружено или не убрано");
  expect(strips()).not.toContain("Уйдёт, как только");
  refusal.off();
});

/** Ends once some sound has been recorded. */
let heard: Promise<unknown> = Promise.resolve();

/** A microphone that hums. */
async function plugMicrophone() {
  // No page may make a sound before it has been touched.
  await userEvent.click(find("[data-compose-text]"));
  const sound = new AudioContext();
  const hum = sound.createOscillator();
  hum.start();
  const { start } = MediaRecorder.prototype;
  vi.spyOn(MediaRecorder.prototype, "start").mockImplementation(function (this: MediaRecorder, slice) {
    heard = new Promise((resolve) => {
      this.addEventListener("dataavailable", ({ data }) => data.size && resolve(data));
    });
    start.call(this, slice);
  });
  return vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async () => {
    const output = sound.createMediaStreamDestination();
    hum.connect(output);
    return output.stream;
  });
}

const voiceButton = () => find("[data-act=voice]");

async function record(): Promise<void> {
  voiceButton().click();
  await vi.waitFor(() => expect(voiceButton().getAttribute("aria-label")).toBe("Остановить запись"));
  await heard;
  voiceButton().click();
  await vi.waitFor(() => expect(notice()).toBe("Прослушай запись перед отправкой"));
}

test("two quick presses ask for the microphone once, and the third ends that recording", async () => {
  const { chat } = await openTeamRoom();
  const ask = await plugMicrophone();
  const place = { roomId: TEAM };
  await Promise.all([chat.recordings.toggle(place, () => true), chat.recordings.toggle(place, () => true)]);
  expect([ask.mock.calls.length, chat.recordings.runningFor(place)]).toEqual([1, expect.any(Number)]);
  await heard;
  await chat.recordings.toggle(place, () => true);
  await vi.waitFor(() => expect(chat.recordings.of(place)).toBeDefined());
  const stream = await ask.mock.results[0]?.value;
  expect(stream.getTracks().map((track: MediaStreamTrack) => track.readyState)).toEqual(["ended"]);
  chat.recordings.discard(place);
});

test("a voice note goes out once with the text, however often it is pressed and after a first failure", async () => {
  const { server } = await openTeamRoom();
  await plugMicrophone();
  await record();
  await userEvent.fill(find("[data-compose-text]"), "Послушай");
  server.switches.refuse({ ...UPLOAD, times: 1 }, 503, { ok: false, error: "Занято" });
  find("[data-act=send]").click();
  await vi.waitFor(() => expect(notice()).toBe("Занято"));
  const before = await messagesOf(server);
  const held = server.switches.hold(UPLOAD);
  find("[data-act=send]").click();
  await held.hit;
  expect(find<HTMLButtonElement>("[data-act=send]").disabled).toBe(true);
  await userEvent.click(find("[data-compose-text]"));
  await userEvent.keyboard("{Enter}");
  held.off();
  await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
  const added = (await messagesOf(server)).filter(({ id }) => id > (before.at(-1)?.id ?? 0));
  expect(added).toMatchObject([
    {
      body: "Послушай",
      attachments: [{ mime: expect.stringMatching(/^audio\//), name: expect.stringMatching(/^Голосовое-\d+\.webm$/) }],
    },
  ]);
  expect(find<HTMLTextAreaElement>("[data-compose-text]").value).toBe("");
});

test.each([
  ["Завтра в десять", "", "Завтра в десять"],
  ["Завтра в де", "Завтра в де", ""],
])(
  "while a voice note is uploaded, a file and a card can be taken out; the text «%s» goes as «%s»",
  async (typed, sent, left) => {
    const { server, chat } = await openTeamRoom();
    await plugMicrophone();
    await record();
    drop(text("чужой чек.txt"));
    await isReady();
    const [card] = (await server.api("manager").get<ChatCardsReply>("/api/team-chat/cards?city=severogorsk&q=")).body
      .items;
    chat.drafts.change({ roomId: TEAM }, { cards: card ? [card] : [] });
    await userEvent.fill(find("[data-compose-text]"), "Завтра в де");
    const before = await messagesOf(server);
    const held = server.switches.hold(UPLOAD);
    find("[data-act=send]").click();
    await held.hit;
    await userEvent.fill(find("[data-compose-text]"), typed);
    find("[data-act^=upload-drop]").click();
    find("[data-act^='card ']").click();
    held.off();
    await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
    const added = (await messagesOf(server)).filter(({ id }) => id > (before.at(-1)?.id ?? 0));
    expect(added).toMatchObject([{ body: sent, attachments: [{}], cards: [] }]);
    expect(find<HTMLTextAreaElement>("[data-compose-text]").value).toBe(left);
  },
);

test("an edit is saved beside a voice note, which waits on", async () => {
  const { server, chat } = await openTeamRoom();
  const { body } = await server.api("manager").post<ChatSentReply>(`${TEAM_API}/messages`, {
    body: "Аванс 5000",
    clientKey: "the-message-with-the-sum",
  });
  await plugMicrophone();
  await record();
  chat.edits.begin({ roomId: TEAM }, body.message);
  await userEvent.fill(find("[data-compose-text]"), "Аванс 7000");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(notice()).toBe("Сообщение изменено"));
  expect((await messagesOf(server)).at(-1)).toMatchObject({ body: "Аванс 7000", attachments: [] });
  expect(chat.recordings.of({ roomId: TEAM })).toBeDefined();
  chat.recordings.discard({ roomId: TEAM });
});

test("a recording that the end of the chat cuts off waits for its speaker", async () => {
  const { chat } = await openTeamRoom();
  await plugMicrophone();
  const place = { roomId: TEAM };
  await chat.recordings.toggle(place, () => true);
  await heard;
  const next = await restart();
  await vi.waitFor(() => expect(next.recordings.of(place)).toBeDefined());
  next.recordings.discard(place);
  expect(next.recordings.of(place)).toBeUndefined();
});

test("ticked messages are forwarded together, in their order", async () => {
  const { server, chat } = await openTeamRoom();
  const [one, other] = (await messagesOf(server)).filter(({ body, deletedAt }) => body && !deletedAt).slice(-2);
  const target = chat.rooms.all.find(({ kind }) => kind === "dm");
  if (!one || !other || !target) throw new Error("The seed has no such messages");
  const item = (label: string) =>
    [...document.querySelectorAll<HTMLElement>("[data-chat-menu-item]")].find((entry) => entry.textContent === label);
  find(`[data-message-id="${other.id}"] .tq-more`).click();
  item("Выбрать")?.click();
  find(`[data-select-message="${one.id}"]`).click();
  find("[data-selection=forward]").click();
  find(`[data-forward-to="${TEAM}"]`).click();
  await userEvent.fill(find("[data-forward-query]"), target.title);
  // Whom the search has hidden nobody means any more.
  expect(find<HTMLButtonElement>("[data-forward-send]").disabled).toBe(true);
  find(`[data-forward-to="${target.id}"]`).click();
  find("[data-forward-send]").click();
  await vi.waitFor(() => expect(chat.queue.waiting(target.id)).toEqual([]));
  const path = `/api/team-chat/rooms/${encodeURIComponent(target.id)}/messages?limit=50`;
  const { body } = await server.api("manager").get<{ items: { body: string }[] }>(path);
  expect(body.items.slice(-2).map((message) => message.body)).toEqual([one.body, other.body]);
  expect(document.querySelector(".tq-selecting")).toBeNull();
});

const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    parts.flatMap((part) => (typeof part === "string" ? [...part].map((sign) => sign.charCodeAt(0)) : part)),
  );
const PNG = [0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10];
const HEADER = bytes([0, 0, 0, 13], "IHDR", [0, 0, 1, 0x90, 0, 0, 1, 0x2c, 8, 2, 0, 0, 0, 0, 0, 0, 0]);
const FRAME = [0xff, 0xc2, 0, 11, 8, 1, 0x2c, 1, 0x90, 1, 0, 0, 0];
/** Held upright: orientation 6. */
const TURNED = bytes(
  [0xff, 0xe1, 0, 30],
  "Exif",
  [0, 0],
  "MM",
  [0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6],
);

test.each<[string, string, Uint8Array<ArrayBuffer>, [number, number] | undefined]>([
  ["a PNG", "image/png", bytes(PNG, [...HEADER], [0, 0, 0, 9], "IDAT"), [400, 300]],
  [
    "an animated PNG",
    "image/png",
    bytes(PNG, [...HEADER], [0, 0, 0, 0], "acTL", [0, 0, 0, 0, 0, 0, 0, 9], "IDAT"),
    undefined,
  ],
  ["a progressive JPEG", "image/jpeg", bytes([0xff, 0xd8, 0xff], FRAME), [400, 300]],
  ["a JPEG of an upright phone", "image/jpeg", bytes([0xff, 0xd8], [...TURNED, 0, 0], FRAME), [300, 400]],
  ["a JPEG cut short", "image/jpeg", bytes([0xff, 0xd8, 0xff, 0xc0, 0, 17, 8]), undefined],
  ["a text that claims to be a photo", "image/jpeg", bytes("Привет"), undefined],
])("the size of %s", async (_, type, content, size) => {
  const found = await photoDimensions(new Blob([content], { type }));
  expect(found).toEqual(size && { width: size[0], height: size[1] });
});

test("files stand in the person's order, and an upload leaves its place to its file", () => {
  const file = (id: string): ChatAttachment => ({ id, name: id, mime: "text/plain", size: 1, url: "" });
  expect(inOrder([file("a"), file("b"), file("c")], ["b", "a"]).map(({ id }) => id)).toEqual(["b", "a", "c"]);
  const draft = withUpload({ uploads: [file("a")], uploadOrder: ["job", "a"] }, "job", file("new"));
  expect([draft.uploads.map(({ id }) => id), draft.uploadOrder]).toEqual([
    ["new", "a"],
    ["new", "a"],
  ]);
  expect(["audio/mp4", "audio/ogg;codecs=opus", "audio/webm"].map((type) => fileNameOf(type, 5))).toEqual([
    "Голосовое-5.m4a",
    "Голосовое-5.ogg",
    "Голосовое-5.webm",
  ]);
});
