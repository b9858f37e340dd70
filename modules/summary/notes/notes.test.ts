/*
 * Mounts the summary screen in a browser against an in-process server, types into note fields and
 * checks what reaches the server, the field and the waiting list. Saving runs on after the key
 * press or blur that started it, so results are polled, while a plain expect marks something that
 * must already hold at that moment. Where the order matters, a test holds a request or a reply,
 * waits for its hit, acts or checks meanwhile, and lets go with off(). The field's title serves as
 * the progress signal: it goes from the draft's hint to the outbox row's and then to nothing.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { InProcessServer } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { colleagueWrites, find, noteField, noteOnServer } from "../summary.fixture";

const DATE = "2026-07-15";
const NOTES_READ = { method: "GET", path: "/api/summary-notes" };
const NOTE_WRITE = { method: "POST", path: "/api/summary-notes" };
/**
 * Has to equal the text that hintOf() in index.ts gives for a row with a conflict.
 */
const CONFLICT = "Конфликт заметки: обе версии сохранены в очереди";
const WAITING = "Сохранено на телефоне · ожидает отправки";

/**
 * Looks the input up at each call, so a poll reads the one that is in the page at that moment.
 */
const field = () => noteField(DATE);
/** What is told of the note. With nothing to tell, the title holds the note itself. */
const title = () => (field().title === field().value.trim() ? "" : field().title);
/**
 * Pairs of what the writer expected and what they wrote. In a chain, each expected value is the
 * note before it, so a lost, doubled or reordered write shows up in the list.
 */
const sentBy = (server: InProcessServer) =>
  server.switches.requests({ ...NOTE_WRITE, login: "manager" }).map(({ body }) => [body.expectedNote, body.note]);

/**
 * The input event reaches edits.type() and Enter reaches edits.save(). Nothing here waits for the
 * save, so the caller has to poll for its outcome.
 */
async function write(text: string): Promise<void> {
  await userEvent.fill(field(), text);
  await userEvent.keyboard("{Enter}");
}

beforeEach(() => page.viewport(1440, 900));

it("Enter and then leaving the field send a note once; the next one goes on from it, and an empty one removes it", async () => {
  const { server } = await mountScreen("summary", "manager");
  await write(" Дождь ");
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Дождь");
  await expect.poll(title).toBe("");
  await write("Ливень");
  // Enter has already cleared isTouched, so this blur starts no second save.
  field().blur();
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Ливень");
  await expect.poll(title).toBe("");
  // An empty text becomes null in asNote(). That differs from the expected "Ливень", so it is sent
  // as a change and not skipped.
  await userEvent.clear(field());
  field().blur();
  await expect.poll(() => noteOnServer(server, DATE)).toBe(undefined);
  // The note travels as typed, spaces included, while the next expected value is trimmed: " Дождь
  // " is followed by "Дождь".
  expect(sentBy(server)).toEqual([
    [null, " Дождь "],
    ["Дождь", "Ливень"],
    ["Ливень", ""],
  ]);
});

it("the month's file has the note that was typed just before it", async () => {
  const { server } = await mountScreen("summary", "manager");
  const asked = server.switches.hold({ path: "/api/export/summary.csv" });
  await userEvent.fill(field(), "Дождь");
  await userEvent.click(find("[data-sumb-csv]"));
  // The export is stopped as it is requested. The note must be on the server by then, which is why
  // the next check does not poll.
  await asked.hit;
  expect(await noteOnServer(server, DATE)).toBe("Дождь");
  asked.off();
});

it("whoever is back in the field before its note is saved goes on from that note", async () => {
  const { server } = await mountScreen("summary", "manager");
  await userEvent.fill(field(), "Дождь");
  field().blur();
  // Focus returns while the first edit is still being saved, so onFocus() takes "Дождь" from that
  // edit and not the older painted note.
  field().focus();
  await userEvent.fill(field(), "Ливень");
  field().blur();
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Ливень");
  await expect.poll(title).toBe("");
});

it("whoever types on after Enter loses no key while the note is being saved", async () => {
  const { server } = await mountScreen("summary", "manager");
  await userEvent.fill(field(), "Дождь");
  // One call leaves no pause after Enter. The comma begins a second edit with its own key, and the
  // letters after it join that edit, which waits for the first to finish.
  await userEvent.keyboard("{Enter}, ветер");
  expect(field().value).toBe("Дождь, ветер");
  field().blur();
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Дождь, ветер");
  await expect.poll(title).toBe("");
  expect(sentBy(server)).toEqual([
    [null, "Дождь"],
    ["Дождь", "Дождь, ветер"],
  ]);
});

it("a repaint with new figures leaves the field, its text and its caret alone", async () => {
  const { server, reload } = await mountScreen("summary", "manager");
  const typedIn = noteField("2026-07-16");
  await userEvent.fill(typedIn, "Дождь с утра");
  typedIn.setSelectionRange(3, 3);
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(await reload()).toBe(true);
  // Compares the element that was found before the reload, so an input that had been replaced
  // would fail even with the same text.
  expect([document.activeElement === typedIn, typedIn.value, typedIn.selectionStart]).toEqual([
    true,
    "Дождь с утра",
    3,
  ]);
});

it("a colleague's note comes with the live refresh, and is not overwritten by whoever is in the field by then", async () => {
  const { server, reload } = await mountScreen("summary", "manager");
  await colleagueWrites(server, DATE, "Дождь");
  await reload();
  await expect.poll(() => field().value).toBe("Дождь");
  field().focus();
  await colleagueWrites(server, DATE, "Ливень");
  await reload();
  // The focus recorded "Дождь", and the reload behind it does not change that. The note is sent as
  // written over "Дождь", and the server, which holds "Ливень", refuses it.
  await write("Солнце");
  await expect.poll(title).toBe(CONFLICT);
  expect(await noteOnServer(server, DATE)).toBe("Ливень");
});

it("a note that could not be read again after its saving does not hide a colleague's later one", async () => {
  const { server, reload } = await mountScreen("summary", "manager");
  const saved = server.switches.holdReply(NOTE_WRITE);
  await write("Дождь");
  await saved.hit;
  // Set before the reply is let go, so that the read that follows the saving fails and the
  // confirmation stays among the local rows.
  const unread = server.switches.refuse({ ...NOTES_READ, login: "manager" }, 500);
  saved.off();
  await expect.poll(title).toBe("Сохранено локально · ожидаем подтверждения раздела");
  unread.off();
  await colleagueWrites(server, DATE, "Ливень");
  await reload();
  // The field still has the focus and keeps its typed value. defaultValue shows what the markup
  // has drawn behind it.
  await expect.poll(() => field().defaultValue).toBe("Ливень");
});

it("notes written without the network wait, and arrive once and in their order", async () => {
  const { server, setOnline } = await mountScreen("summary", "manager");
  setOnline(false);
  await write("Дождь");
  await expect.poll(title).toBe(WAITING);
  await write("Дождь и ветер");
  await expect.poll(() => find("#summaryNoteQueue").textContent).toContain("Дождь и ветер");
  setOnline(true);
  await expect.poll(title).toBe("");
  expect(sentBy(server)).toEqual([
    [null, "Дождь"],
    ["Дождь", "Дождь и ветер"],
  ]);
});

it("a note that waits behind one that is taken back is refused for no colleague", async () => {
  const { server, setOnline } = await mountScreen("summary", "manager");
  const queue = () => find("#summaryNoteQueue").textContent;
  setOnline(false);
  for (const text of ["Дождь", "Ливень", "Солнце"]) {
    await write(text);
    // The title already says WAITING from the second round on, so only the list tells that this
    // text has been queued.
    await expect.poll(queue).toContain(text);
    await expect.poll(title).toBe(WAITING);
  }
  // "Солнце" was written over "Ливень", which now never arrives. It must still be accepted by a
  // server that has no note for the day.
  for (const text of ["Ливень", "Дождь"]) {
    const entry = (await globalThis.TarkelPWA?.queuedEntries())?.find(({ body }) => body.note === text);
    expect(entry && (await globalThis.TarkelPWA?.discardRejected(entry))).toBe(true);
  }
  setOnline(true);
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Солнце");
});

it("a colleague's note of the meantime is not overwritten, and both versions are shown", async () => {
  const { server, setOnline } = await mountScreen("summary", "manager");
  setOnline(false);
  await write("Моя версия");
  await expect.poll(title).toBe(WAITING);
  await colleagueWrites(server, DATE, "Версия коллеги");
  setOnline(true);
  await expect.poll(title).toBe(CONFLICT);
  await expect.poll(() => find("#summaryNoteQueue").textContent).toContain("Версия коллеги");
  // The field shows the local row before the server's note, so the refused text stays in view.
  expect([field().value, await noteOnServer(server, DATE)]).toEqual(["Моя версия", "Версия коллеги"]);
});

it("what is written after a conflict takes the place of the refused notes", async () => {
  const { server, setOnline } = await mountScreen("summary", "manager");
  setOnline(false);
  await write("Дождь");
  await expect.poll(title).toBe(WAITING);
  await write("Дождь и ветер");
  await expect.poll(() => find("#summaryNoteQueue").textContent).toContain("Дождь и ветер");
  await colleagueWrites(server, DATE, "Солнце");
  setOnline(true);
  await expect.poll(title).toBe(CONFLICT);
  // With a refused row present, the expected value is the conflict's "Солнце" and not what the
  // field showed. Once this note is queued, replaceRefused() removes the refused one and the one
  // behind it.
  await write("Солнце, потом дождь");
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Солнце, потом дождь");
  await expect.poll(title).toBe("");
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

it("whoever is in a field when the screen opens sees a colleague's note there before they can type", async () => {
  const { server, open } = await mountScreen("summary", "manager");
  await colleagueWrites(server, DATE, "Версия коллеги");
  const late = server.switches.hold(NOTES_READ);
  const opened = open("summary");
  await late.hit;
  await userEvent.click(field());
  await userEvent.keyboard("Моя");
  // The field takes the focus but is read-only until the opening read ends, so these keys are
  // dropped.
  expect(field().value).toBe("");
  late.off();
  await opened;
  await expect.poll(() => field().value).toBe("Версия коллеги");
  await write("Моя версия");
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Моя версия");
  await expect.poll(title).toBe("");
});

it("a note that arrives behind a focused field is not overwritten unseen", async () => {
  const { server } = await mountScreen("summary", "manager");
  await userEvent.click(field());
  await colleagueWrites(server, DATE, "Версия коллеги");
  // The note of another day is confirmed.
  const read = server.switches.holdReply(NOTES_READ);
  const confirmed = { kind: "summary-note", city: "severogorsk", records: [] };
  // Makes the screen read the notes again while the field keeps its focus. The listener looks only
  // at the kind, so the empty records do not matter.
  dispatchEvent(new CustomEvent("tarkel:offline-actions-confirmed", { detail: confirmed }));
  await read.hit;
  read.off();
  await expect.poll(() => field().defaultValue).toBe("Версия коллеги");
  await write("Моя версия");
  await expect.poll(title).toBe(CONFLICT);
});

it("what was typed comes back after a reload, and Enter sends it", async () => {
  const { server } = await mountScreen("summary", "manager");
  await userEvent.fill(field(), "Недописанное");
  // The draft is written asynchronously. Mounting again before this could find nothing to restore.
  await expect.poll(title).toBe("Черновик заметки сохранён на телефоне");
  await mountScreen("summary", "manager", { server });
  expect([field().value, title(), sentBy(server)]).toEqual([
    "Недописанное",
    "Восстановлен локальный черновик заметки",
    [],
  ]);
  // Adds no text. A restored edit is not marked as touched, so leaving the field would not send
  // it, but Enter saves any edit.
  await userEvent.type(field(), "{Enter}");
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Недописанное");
  await expect.poll(title).toBe("");
  await mountScreen("summary", "manager", { server });
  expect(title()).toBe("");
});

it("a note that is being typed when the city changes goes to its own city", async () => {
  const { server, selectCity, host } = await mountScreen("summary", "owner");
  await userEvent.fill(field(), "Дождь");
  await selectCity(host.state.cities[1]?.code ?? "");
  // enqueue() refuses a note whose city is no longer the selected one, so this one must have been
  // queued before the switch.
  await expect.poll(() => noteOnServer(server, DATE)).toBe("Дождь");
  await expect.poll(() => field().value).toBe("");
});

it("301 characters are refused and stay in the field; 300 are saved", async () => {
  const { server, toasts } = await mountScreen("summary", "manager");
  // The limit counts UTF-16 units, and this letter is one: 301 exceeds 300 and is refused, while
  // exactly 300 passes.
  await write("я".repeat(301));
  await expect.poll(() => toasts.at(-1)).toBe("В заметке допускается до 300 символов. Текст оставлен в форме");
  expect(field().value).toHaveLength(301);
  await write("я".repeat(300));
  await expect.poll(() => noteOnServer(server, DATE)).toHaveLength(300);
});

it("nothing is queued while the city's notes are unknown", async () => {
  const { server, toasts, selectCity, host } = await mountScreen("summary", "owner");
  // Stays in force to the end, so the second read that enqueue() tries fails as well. Without a
  // read, a null expected value would wrongly claim that the day has no note.
  server.switches.refuse(NOTES_READ, 500);
  await selectCity(host.state.cities[1]?.code ?? "");
  await expect.poll(() => document.querySelector("#summaryTable [data-note]")).not.toBe(null);
  await write("Дождь");
  await expect
    .poll(() => toasts.at(-1))
    .toBe("Для заметки сначала загрузите исходные записи этого города с интернетом");
  expect([field().value, await globalThis.TarkelPWA?.queuedEntries()]).toEqual(["Дождь", []]);
});

it("an observer reads the notes and cannot type", async () => {
  await mountScreen("summary", "observer");
  const { value, readOnly } = noteField("2026-07-13");
  // Read-only comes from the markup here. lockWhileOpening() leaves the fields of those who may
  // not write alone, or the end of the opening would unlock them.
  expect([value, readOnly]).toEqual([expect.stringContaining("Фестиваль"), true]);
});
