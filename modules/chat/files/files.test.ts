/*
 * Plays through what a person does with files in the team chat, in a real browser: dropping them,
 * recording voice notes and forwarding messages. Tests of the whole chat open a room and act on
 * the page or on the chat's own services, then compare the page with what the server has kept. The
 * server's switches hold, cut or refuse the upload request, so that a test can act while a file is
 * on its way. `restart` puts a new chat in the place of the old one, which shows what outlives it
 * on the device. The tests at the end give hand-made bytes and lists straight to the helper
 * functions.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ChatAttachment, ChatSentReply } from "../../../contracts/chat";
import { globals } from "../../../lib/globals";
import { find, messagesOf, openTeamRoom, TEAM, TEAM_API } from "../chat.fixture";
import { photoDimensions } from "./photo-size";
import { fileNameOf } from "./recordings";
import { fileStore } from "./store";
import { inOrder, withUpload } from "./uploads";

/**
 * Matches the request that brings a file to the server. Spread with `times: 1` it strikes a single
 * request; a test that gives no `times` ends the fault itself with `off()`.
 */
const UPLOAD = { method: "POST", path: /\/attachments$/ };
/**
 * The names as the person sees them, in page order, so that comparing the list checks the order as
 * well.
 */
const rows = () => [...document.querySelectorAll(".tq-uploads > li")].map((row) => row.querySelector("b")?.textContent);
const notice = () => find("[data-chat-place=status]").textContent?.trim();
const toasts = () => document.querySelector(".toast, #toast")?.textContent ?? "";
/**
 * The content is the name unless given, so that the file isn't empty.
 */
const text = (name: string, content = name) => new File([content], name, { type: "text/plain" });

// The microphone tests spy on the browser's own objects, which all tests of this page share: left
// in place, the spies would reach into the next test.
afterEach(() => vi.restoreAllMocks());

/** What is dropped on the conversation. */
function drop(...files: File[]): void {
  // The order of adding is the order in which the page receives the files, and later tests rely on
  // it.
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  find("[data-chat-place=feed]").dispatchEvent(
    new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }),
  );
}

/** Ends the person's chat and starts it anew, as a reload does. */
async function restart() {
  // The old chat is remembered before it stops, so that the wait below can't settle for it.
  // Callers have to go on with the chat returned here, since the one from `openTeamRoom` has
  // ended.
  const surface = await globals.teamChat();
  const before = surface?.service.chat;
  surface?.service.stop();
  surface?.service.sync();
  // Throwing is how the wait is told to try again; it gives up after five seconds.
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
    // The fault is set before the drop, or the first request could slip past it. Striking once, it
    // lets the other file and the second attempt through.
    const { server, chat } = await openTeamRoom();
    const struck = server.switches[fault]({ ...UPLOAD, times: 1 });
    // The first name is markup on purpose: put into the page as HTML it would become an image, and
    // the row would no longer read as this text.
    drop(text("<img src=x>.txt"), text("второй.txt"));
    await struck.hit;
    // A press on one that is being tried again by itself would stop it.
    await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toMatchObject([{ attempts: 1, isBusy: false }]));
    // The match above wants a list of exactly one, so the other file has already arrived and this
    // button belongs to the one that failed.
    find("[data-act^=upload-toggle]").click();
    await isReady();
    // The failed file arrived last and still stands first: the order of the drop counts, not that
    // of arrival.
    expect(rows()).toEqual(["<img src=x>.txt", "второй.txt"]);
    find("[data-act=send]").click();
    await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
    // The newest message as the server gives it, so that a file stored twice or out of order would
    // show here.
    const names = (await messagesOf(server)).at(-1)?.attachments.map(({ name }) => name);
    expect([names, rows()]).toEqual([["<img src=x>.txt", "второй.txt"], []]);
  },
);

test("an upload that the end of the page has interrupted goes on at the next start", async () => {
  const { server } = await openTeamRoom();
  const held = server.switches.hold(UPLOAD);
  drop(text("отчёт.txt"));
  // The request has to be under way before the chat ends; otherwise the test would cover an upload
  // that had never begun.
  await held.hit;
  const chat = await restart();
  held.off();
  // The list must match in length too, so a file that arrived twice would fail here.
  await vi.waitFor(() => expect(chat.drafts.of({ roomId: TEAM }).uploads).toMatchObject([{ name: "отчёт.txt" }]));
  await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toEqual([]));
});

test("a file that is too large and an eleventh one are named and left out; a dropped upload leaves nothing", async () => {
  const { server, chat } = await openTeamRoom();
  const held = server.switches.hold(UPLOAD);
  const many = Array.from({ length: 11 }, (_, index) => text(`${index}.txt`));
  // Twelve files are dropped. The film falls out for its size and takes up none of the ten places:
  // of the eleven small ones ten stay and one is over the count.
  drop(new File([new Uint8Array(25 * 1024 * 1024)], "film.mp4"), ...many);
  // Both reasons stand in a single message, and at once, without waiting for the server.
  expect(toasts()).toContain("Файл превышает разрешённый размер. · К сообщению можно прикрепить не больше 10 файлов");
  expect(rows()).toHaveLength(10);
  // Dropped while their requests are still held, so that replies can come in for uploads that are
  // gone.
  for (const { id } of chat.uploads.of({ roomId: TEAM })) chat.uploads.drop(id);
  await vi.waitFor(() => expect(chat.uploads.of({ roomId: TEAM })).toEqual([]));
  held.off();
  const next = await restart();
  // The new chat starts from what the device and the draft have kept: an upload left in either
  // would turn up here again.
  expect([next.uploads.of({ roomId: TEAM }), next.drafts.of({ roomId: TEAM }).uploads]).toEqual([[], []]);
});

const field = () => find<HTMLTextAreaElement>("[data-compose-text]");
/**
 * The whole text of each card of a waiting message: its words, its files and its state.
 */
const waiting = () => [...document.querySelectorAll<HTMLElement>(".tq-waiting")].map((card) => card.textContent);

/**
 * Filling replaces what stood in the field, and Enter sends it.
 */
async function write(words: string): Promise<void> {
  await userEvent.fill(field(), words);
  await userEvent.keyboard("{Enter}");
}

test("a message whose file is on its way leaves the field at once, waits in the conversation and outlives the page", async () => {
  const { server } = await openTeamRoom();
  const held = server.switches.hold(UPLOAD);
  drop(text("акт.txt"));
  // Whoever sends it wants it to go on, also after a reload.
  find("[data-act^=upload-toggle]").click();
  await write("Вот акт");
  // Checked without a wait: the field and the upload list have to be empty as soon as the message
  // is sent, though the file is still held.
  expect([field().value, rows()]).toEqual(["", []]);
  // Words, file name and state in this order; the `s` flag lets the dots run across line breaks.
  // The last word also shows that sending has lifted the pause.
  expect(waiting()).toEqual([expect.stringMatching(/Вот акт.*акт\.txt.*Загружается/s)]);
  // A later message without a file must not queue up behind the one that waits for its upload.
  await write("Следом");
  await vi.waitFor(async () => expect((await messagesOf(server)).at(-1)).toMatchObject({ body: "Следом" }));
  const chat = await restart();
  // The restored upload belongs to the waiting message, so the composer must not list it as its
  // own.
  expect(chat.uploads.of({ roomId: TEAM })).toEqual([]);
  held.off();
  await vi.waitFor(async () =>
    expect((await messagesOf(server)).at(-1)).toMatchObject({ body: "Вот акт", attachments: [{ name: "акт.txt" }] }),
  );
  await vi.waitFor(() => expect(chat.queue.waiting(TEAM)).toEqual([]));
  // The file has gone out with its message and must not stand in the draft as well.
  expect(chat.drafts.of({ roomId: TEAM }).uploads).toEqual([]);
});

test("a message whose tab was closed during the upload goes from the one that is left", async () => {
  const { server, chat } = await openTeamRoom();
  const file = text("акт.txt");
  const id = "a-file-of-another-tab";
  // Written straight to the store, past `chat.uploads`, so this chat has not started the upload
  // itself and has to find it by its key.
  const record = {
    key: `upload:${chat.actor.id}:${id}`,
    id,
    place: { roomId: TEAM },
    file,
    createdAt: "",
    isPaused: false,
  };
  await fileStore.put(record);
  const uploads = [{ id, name: file.name, mime: file.type, size: file.size, url: "" }];
  // `awaits` ties the message to the upload by its id. The message may go only when that file has
  // arrived.
  chat.queue.send({ roomId: TEAM, body: "Вот акт", uploads, awaits: [id] });
  await vi.waitFor(
    async () =>
      expect((await messagesOf(server)).at(-1)).toMatchObject({ body: "Вот акт", attachments: [{ name: "акт.txt" }] }),
    5000,
  );
});

test("a message whose file is refused says what to do, and comes back into the field with it", async () => {
  const { server, chat } = await openTeamRoom();
  // Each of the two switches strikes once. In the end the first file is refused and the second one
  // taken, which the checks below depend on.
  const held = server.switches.hold({ ...UPLOAD, times: 1 });
  server.switches.refuse({ ...UPLOAD, times: 1 }, 422, { error: "Такой файл не принимается" });
  drop(text("акт.txt"), text("смета.txt"));
  await write("Вот акт");
  held.off();
  // The second one is taken, which says nothing of the first.
  await vi.waitFor(() => expect(chat.queue.waiting(TEAM)[0]?.awaits).toHaveLength(1));
  // The server's own words come first, then the advice on what to do with the message.
  expect(waiting()[0]).toContain("Такой файл не принимается. Сообщение не ушло: верни его в черновик и убери файл.");
  find("[data-chat-take-back]").click();
  // Both files return in their old order, the one already taken as well as the refused one.
  await vi.waitFor(() => expect([field().value, rows()]).toEqual(["Вот акт", ["акт.txt", "смета.txt"]]));
  // The first row is the refused file. With it gone, the message can leave with the other one.
  find("[data-act^=upload-drop]").click();
  find("[data-act=send]").click();
  await vi.waitFor(async () =>
    expect((await messagesOf(server)).at(-1)).toMatchObject({ body: "Вот акт", attachments: [{ name: "смета.txt" }] }),
  );
});

/** Ends once some sound has been recorded. */
let heard: Promise<unknown> = Promise.resolve();

/** A microphone that hums. */
async function plugMicrophone() {
  // No page may make a sound before it has been touched.
  await userEvent.click(find("[data-compose-text]"));
  // One oscillator hums for the whole test; each request for the microphone gets an output of its
  // own below.
  const sound = new AudioContext();
  const hum = sound.createOscillator();
  hum.start();
  // Kept before the spy takes its place, since the spy has to call the real method.
  const { start } = MediaRecorder.prototype;
  // A `function` and not an arrow, because `this` is the recorder. Each start sets `heard` anew,
  // and it settles at the first piece that holds any data.
  vi.spyOn(MediaRecorder.prototype, "start").mockImplementation(function (this: MediaRecorder, slice) {
    heard = new Promise((resolve) => {
      this.addEventListener("dataavailable", ({ data }) => data.size && resolve(data));
    });
    start.call(this, slice);
  });
  // A fresh stream for each request: the recorder stops the tracks of the stream it was given, and
  // a second recording needs live ones.
  return vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async () => {
    const output = sound.createMediaStreamDestination();
    hum.connect(output);
    return output.stream;
  });
}

const voiceButton = () => find("[data-act=voice]");

async function record(): Promise<void> {
  voiceButton().click();
  // The label changes after the recorder has started, so from here on `heard` belongs to this
  // recording and not to an earlier one.
  await vi.waitFor(() => expect(voiceButton().getAttribute("aria-label")).toBe("Остановить запись"));
  // Stopped any sooner, the recording could be empty, and an empty one is turned away instead of
  // kept.
  await heard;
  voiceButton().click();
  await vi.waitFor(() => expect(notice()).toBe("Прослушай запись перед отправкой"));
}

test("two quick presses ask for the microphone once, and the third ends that recording", async () => {
  const { chat } = await openTeamRoom();
  const ask = await plugMicrophone();
  const place = { roomId: TEAM };
  // Both calls run before the microphone is granted. The first marks that it is asking before it
  // waits, so the second finds that mark and does nothing.
  await Promise.all([chat.recordings.toggle(place, () => true), chat.recordings.toggle(place, () => true)]);
  expect([ask.mock.calls.length, chat.recordings.runningFor(place)]).toEqual([1, expect.any(Number)]);
  await heard;
  await chat.recordings.toggle(place, () => true);
  // Stopping only asks the recorder to end; the recording appears when its stop event has come.
  await vi.waitFor(() => expect(chat.recordings.of(place)).toBeDefined());
  const stream = await ask.mock.results[0]?.value;
  // An ended track is what makes the browser show the microphone as off.
  expect(stream.getTracks().map((track: MediaStreamTrack) => track.readyState)).toEqual(["ended"]);
  // Taken off the device too, or the person's next chat would restore it.
  chat.recordings.discard(place);
});

test("a voice note leaves the field at once with its text, and goes out once after a first failure", async () => {
  const { server } = await openTeamRoom();
  await plugMicrophone();
  await record();
  const before = await messagesOf(server);
  // Given no `times`, the refusal also meets attempts that the chat makes by itself, so the
  // message stays until the button is pressed.
  const refusal = server.switches.refuse(UPLOAD, 503, { ok: false, error: "Занято" });
  await write("Послушай");
  expect([field().value, document.querySelector(".tq-recorder")]).toEqual(["", null]);
  await vi.waitFor(() => expect(waiting()[0]).toContain("Занято"));
  refusal.off();
  find("[data-chat-resend]").click();
  await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
  // Ids grow, so these are the messages added since. The comparison wants exactly one, which shows
  // that the failed attempt left no second copy.
  const added = (await messagesOf(server)).filter(({ id }) => id > (before.at(-1)?.id ?? 0));
  expect(added).toMatchObject([
    {
      body: "Послушай",
      attachments: [{ mime: expect.stringMatching(/^audio\//), name: expect.stringMatching(/^Голосовое-\d+\.webm$/) }],
    },
  ]);
});

test("the second tap on «Отправить» starts no recording", async () => {
  await openTeamRoom();
  const ask = await plugMicrophone();
  await userEvent.fill(field(), "Еду");
  // The first click sends and empties the composer, and the second lands on the same spot. The
  // microphone is plugged in so that a recording begun by mistake would reach the spy.
  await userEvent.dblClick(find("[data-act=send]"));
  await vi.waitFor(() => expect(notice()).toBe("Сообщение отправлено"));
  expect(ask).not.toHaveBeenCalled();
});

test("an edit is saved beside a voice note, which waits on", async () => {
  const { server, chat } = await openTeamRoom();
  const { body } = await server.api("manager").post<ChatSentReply>(`${TEAM_API}/messages`, {
    body: "Аванс 5000",
    clientKey: "the-message-with-the-sum",
  });
  await plugMicrophone();
  // The recording is ready before the edit begins, so saving has the chance to take it along by
  // mistake.
  await record();
  chat.edits.begin({ roomId: TEAM }, body.message);
  await userEvent.fill(find("[data-compose-text]"), "Аванс 7000");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(notice()).toBe("Сообщение изменено"));
  // No attachment: the voice note did not slip into the edited message.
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
  // The chat ends while the recorder still runs. Its last piece comes after that, and the new chat
  // has to wait for it to be stored.
  const next = await restart();
  await vi.waitFor(() => expect(next.recordings.of(place)).toBeDefined());
  next.recordings.discard(place);
  expect(next.recordings.of(place)).toBeUndefined();
});

test("ticked messages are forwarded together, in their order", async () => {
  const { server, chat } = await openTeamRoom();
  // The last two messages that have words and are not deleted, the older one first.
  const [one, other] = (await messagesOf(server)).filter(({ body, deletedAt }) => body && !deletedAt).slice(-2);
  const target = chat.rooms.all.find(({ kind }) => kind === "dm");
  if (!one || !other || !target) throw new Error("The seed has no such messages");
  const item = (label: string) =>
    [...document.querySelectorAll<HTMLElement>("[data-chat-menu-item]")].find((entry) => entry.textContent === label);
  // The newer message is ticked first and the older one after it, against the order expected at
  // the end.
  find(`[data-message-id="${other.id}"] .tq-more`).click();
  item("Выбрать")?.click();
  find(`[data-select-message="${one.id}"]`).click();
  find("[data-selection=forward]").click();
  // A room is chosen first, then the search leaves it out of the list.
  find(`[data-forward-to="${TEAM}"]`).click();
  await userEvent.fill(find("[data-forward-query]"), target.title);
  // Whom the search has hidden nobody means any more.
  expect(find<HTMLButtonElement>("[data-forward-send]").disabled).toBe(true);
  find(`[data-forward-to="${target.id}"]`).click();
  find("[data-forward-send]").click();
  // Nothing waits for this room any more, so both messages have reached the server before it is
  // asked.
  await vi.waitFor(() => expect(chat.queue.waiting(target.id)).toEqual([]));
  const path = `/api/team-chat/rooms/${encodeURIComponent(target.id)}/messages?limit=50`;
  const { body } = await server.api("manager").get<{ items: { body: string }[] }>(path);
  expect(body.items.slice(-2).map((message) => message.body)).toEqual([one.body, other.body]);
  expect(document.querySelector(".tq-selecting")).toBeNull();
});

/**
 * Joins numbers and text into bytes. Each sign gives one byte, and a code above 255 wraps: the
 * first letter of «Привет», 1055, becomes 31.
 */
const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    parts.flatMap((part) => (typeof part === "string" ? [...part].map((sign) => sign.charCodeAt(0)) : part)),
  );
const PNG = [0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10];
/**
 * The first chunk: length 13, name, width 0x0190 = 400, height 0x012c = 300, five more bytes of
 * data and four for the checksum, 25 bytes in all.
 */
const HEADER = bytes([0, 0, 0, 13], "IHDR", [0, 0, 1, 0x90, 0, 0, 1, 0x2c, 8, 2, 0, 0, 0, 0, 0, 0, 0]);
/**
 * A frame segment whose length of 11 counts itself. The height, 0x012c = 300, stands before the
 * width, 0x0190 = 400.
 */
const FRAME = [0xff, 0xc2, 0, 11, 8, 1, 0x2c, 1, 0x90, 1, 0, 0, 0];
/** Held upright: orientation 6. */
const TURNED = bytes(
  [0xff, 0xe1, 0, 30],
  "Exif",
  [0, 0],
  "MM",
  [0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6],
);

// The two zeros after `TURNED` fill its segment up to the 30 bytes it declares; without them the
// entry would not fit. In the progressive JPEG the extra 0xff is padding before a marker.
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
  // A file that the order does not name, here "c", comes after those it names.
  expect(inOrder([file("a"), file("b"), file("c")], ["b", "a"]).map(({ id }) => id)).toEqual(["b", "a", "c"]);
  // The finished file takes over the place of "job" in the order, and the files are sorted by it:
  // it comes first though "a" was there before.
  const draft = withUpload({ uploads: [file("a")], uploadOrder: ["job", "a"] }, "job", file("new"));
  expect([draft.uploads.map(({ id }) => id), draft.uploadOrder]).toEqual([
    ["new", "a"],
    ["new", "a"],
  ]);
  // The codec after the semicolon must not matter, and the number stands in for the time.
  expect(["audio/mp4", "audio/ogg;codecs=opus", "audio/webm"].map((type) => fileNameOf(type, 5))).toEqual([
    "Голосовое-5.m4a",
    "Голосовое-5.ogg",
    "Голосовое-5.webm",
  ]);
});
