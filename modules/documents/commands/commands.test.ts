/*
 * Drives the mounted documents screen through its own buttons, fields and dialogs, then checks the
 * outcome on the page, in the device's queue of unsent writes, or on the server. A second login,
 * the owner, plays the colleague and writes straight to the server, so a test can put a change
 * between the moment the screen read a record and the moment its own write arrives. Going offline
 * makes a write wait in the queue, and going online again lets it be sent, so the order of those
 * calls decides which conflict a test produces. Results that arrive later are polled for.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DocumentRecord, DocumentsSearchReply, NoteReply } from "../../../contracts/documents";
import { mountScreen } from "../../../tests/support/mount-screen";
import { docsBuildFolderTree } from "./places";

type Device = Awaited<ReturnType<typeof mountScreen>>;

const HOME = "severogorsk";
const WAITS = "Сохранено на устройстве — ждёт подтверждения сервера.";

/**
 * Throws where querySelector would give null, so a plain step fails with the selector in its
 * message. Inside expect.poll the throw only counts as a failed attempt, so an element that is
 * painted later is still found.
 */
const at = <Found extends HTMLElement>(selector: string, root: ParentNode = document) => {
  const found = root.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing is at ${selector}`);
  return found;
};
const textOf = (selector: string) => at(selector).textContent;
const isOpen = (selector: string) => at<HTMLDialogElement>(selector).open;
const submit = (dialog: string) => at("[type=submit]", at(dialog)).click();
const fill = (selector: string, text: string) => userEvent.fill(at(selector), text);
/**
 * Matches any part of the card's text, not just its name, and returns the first hit in document
 * order. With no hit it gives undefined, not null, which is what the toBeDefined and toBeUndefined
 * checks rely on. Pass another selector to look among folders or move destinations.
 */
const cardNamed = (name: string, kind = "[data-id]") =>
  [...document.querySelectorAll<HTMLElement>(kind)].find(({ textContent }) => textContent?.includes(name));

/**
 * Looks among documents before folders, so where a file and a folder share a name the file's
 * button is pressed. It throws when the card lacks the action, which a test can use to show that
 * something is not permitted.
 */
function act(name: string, action: string): void {
  const card = cardNamed(name) ?? cardNamed(name, "[data-folder-id]");
  if (!card) throw new Error(`No card of ${name}`);
  at(`[data-docs-do=${action}], [data-docs-folder-do=${action}]`, card).click();
}

/**
 * Returns right after the press, without waiting for the save. The caller has to poll for what it
 * expects: a closed dialog, a waiting line or an alert.
 */
async function rename(name: string, next: string): Promise<void> {
  act(name, "rename");
  await fill("#docsMetadataName input", next);
  submit("#docsMetadataDialog");
}

/**
 * Asks the server as the owner, outside the mounted screen, so it shows what has really arrived
 * even while the device is offline. The search is limited to one city.
 */
async function stored({ server }: Device, search: string): Promise<DocumentRecord[]> {
  const path = `/api/documents/search?city=${HOME}&q=${encodeURIComponent(search)}`;
  return (await server.api("owner").get<DocumentsSearchReply>(path)).body.results;
}

test("a new folder is made once, and shows with the server's confirmation", async () => {
  await mountScreen("documents", "manager");
  at('[data-docs-drive="newFolder"]').click();
  await fill("#docsMetadataName input", "  ");
  submit("#docsMetadataDialog");
  // Two spaces count as an empty name: the dialog refuses them in its alert and stays open for the
  // next attempt.
  expect(textOf("#docsMetadataDialog [role=alert]")).toBe("Название не может быть пустым");

  await fill("#docsMetadataName input", "Лето");
  submit("#docsMetadataDialog");
  await expect.poll(() => isOpen("#docsMetadataDialog")).toBe(false);
  await expect.poll(() => cardNamed("Лето", "[data-folder-id]")).toBeDefined();
  // Five folders were there before, so six means that one was added; a creation sent twice would
  // show seven.
  expect(document.querySelectorAll("[data-folder-id]")).toHaveLength(6);
});

test("each note and folder that is made without a network is there with the next one", async () => {
  const device = await mountScreen("documents", "manager");
  // The network goes only after the screen is mounted, so the screen has had its first data.
  device.setOnline(false);
  // A note and a folder get the same name, and two rounds are queued, to show that a second
  // creation does not replace the first one of its kind.
  for (const name of ["План съёмки", "План монтажа"]) {
    at('[data-docs-drive="newNote"]').click();
    await fill("#noteEditorName", name);
    submit("#noteEditorDialog");
    await expect.poll(() => isOpen("#noteEditorDialog")).toBe(false);
    at('[data-docs-drive="newFolder"]').click();
    await fill("#docsMetadataName input", name);
    submit("#docsMetadataDialog");
    await expect.poll(() => isOpen("#docsMetadataDialog")).toBe(false);
  }
  device.setOnline(true);
  for (const name of ["План съёмки", "План монтажа"]) {
    // Without a second argument cardNamed looks at documents alone, so the note and the folder of
    // one name are checked separately.
    await expect.poll(() => cardNamed(name)).toBeDefined();
    await expect.poll(() => cardNamed(name, "[data-folder-id]")).toBeDefined();
  }
});

test("a new note closes once it is stored, so that the next one does not take its place", async () => {
  const device = await mountScreen("documents", "manager");
  at('[data-docs-drive="newNote"]').click();
  await fill("#noteEditorName", "План съёмки");
  submit("#noteEditorDialog");
  await expect.poll(() => isOpen("#noteEditorDialog")).toBe(false);
  expect(device.toasts).toContain("Заметка создана");
});

test("a note that a colleague has changed meanwhile is replaced only once its text has been shown", async () => {
  const device = await mountScreen("documents", "manager");
  const owner = device.server.api("owner");
  const [phones] = await stored(device, "Телефоны охраны");
  const path = `/api/documents/${phones?.id}/note`;
  act("Телефоны охраны", "note");
  // The text field is disabled at first; typing has to wait until it is enabled.
  await expect.poll(() => at<HTMLTextAreaElement>("#noteEditorBody").disabled).toBe(false);
  await fill("#noteEditorBody", "Мой список");
  // This write falls between the editor's reading and its saving, so the text about to be
  // submitted rests on an outdated note.
  await owner.post(path, { title: "Телефоны охраны", body: "Список коллеги", clientKey: "colleague" });
  submit("#noteEditorDialog");
  // COLLEAGUES is declared further down as a const. That works because test bodies run after the
  // whole module has been evaluated.
  await expect.poll(() => textOf(COLLEAGUES)).toMatch(/^Виктор Лерант, .*: Список коллеги/);
  expect((await owner.get<NoteReply>(path)).body.text).toBe("Список коллеги");
  // The same press again, now that the colleague's text has been on show, replaces it.
  submit("#noteEditorDialog");
  await expect.poll(() => textOf("#noteEditorHint")).toBe("Заметка сохранена");
  expect((await owner.get<NoteReply>(path)).body.text).toBe("Мой список");
});

/** The line under the note's text. */
const COLLEAGUES = "#noteEditorDialog [data-theirs=body]";
/**
 * Only asks the editor to close. If a refused text would be lost, a confirmation opens and the
 * editor stays until that is answered.
 */
const closeNote = () => at("[data-dialog-dismiss]", at("#noteEditorDialog")).click();

/** Saves the note's text without closing the editor. */
async function editNote(shown: string, next: string): Promise<void> {
  act("Телефоны охраны", "note");
  // The value proves that the editor shows the expected starting text, for instance a first edit
  // that is still waiting, before it is overwritten.
  await expect.poll(() => at<HTMLTextAreaElement>("#noteEditorBody").value).toBe(shown);
  await expect.poll(() => at<HTMLTextAreaElement>("#noteEditorBody").disabled).toBe(false);
  await fill("#noteEditorBody", next);
  submit("#noteEditorDialog");
  // Looks at the newest queue entry: the outer body is the request's, the inner one the note's
  // text. The network must therefore be off when this helper is called.
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.at(-1)?.body.body).toBe(next);
  // The entry may be in the queue before the dialog has finished with the press. Waiting for the
  // busy mark to go keeps the caller's next step from falling into a running save.
  await expect.poll(() => at("#noteEditorSave").ariaBusy).toBeNull();
}

/** The device has read the note, and then loses the network. */
async function takeNoteOffline() {
  const device = await mountScreen("documents", "manager");
  const owner = device.server.api("owner");
  const [phones] = await stored(device, "Телефоны охраны");
  const path = `/api/documents/${phones?.id}/note`;
  const read = async () => (await owner.get<NoteReply>(path)).body;
  const { text } = await read();
  act("Телефоны охраны", "note");
  // The editor is closed only once the server's text has shown in it; the tests that follow open
  // the note offline and expect this very text.
  await expect.poll(() => at<HTMLTextAreaElement>("#noteEditorBody").value).toBe(text);
  closeNote();
  device.setOnline(false);
  return { device, owner, path, read, text };
}

/** Two edits without a network, the second in an editor that was opened anew. Then the network is back, and a colleague was faster. */
async function editTwiceOffline(whenSaved: () => unknown) {
  // The callback runs after the second save and before the network returns, so it decides whether
  // the refusal meets an open editor or a closed one.
  const { device, owner, path, read, text } = await takeNoteOffline();
  await editNote(text, "Первая правка");
  closeNote();
  await expect.poll(() => isOpen("#noteEditorDialog")).toBe(false);
  await editNote("Первая правка", "Вторая правка");
  whenSaved();
  // The owner's write must reach the server before the device is online again; the queued edits
  // then arrive second and conflict with it.
  await owner.post(path, { title: "Телефоны охраны", body: "Список коллеги", clientKey: "colleague" });
  device.setOnline(true);
  return { device, read };
}

test("a note renamed without a network keeps that name when its text is changed next", async () => {
  const { device, read, text } = await takeNoteOffline();
  await rename("Телефоны охраны", "Охрана");
  await expect.poll(() => textOf("#docsMetadataStatus")).toBe(WAITS);
  // A queued rename leaves its dialog open, so it has to be dismissed before the note can be
  // opened.
  at("[data-dialog-dismiss]", at("#docsMetadataDialog")).click();
  // editNote still finds the card by its old name, because a waiting name is not put in the list.
  await editNote(text, "Новый текст");
  device.setOnline(true);
  // Both fields are checked together: a text save that carried the old title along would undo the
  // rename.
  await expect.poll(read).toMatchObject({ title: "Охрана", text: "Новый текст" });
});

test("a text that is corrected while its save waits arrives as it was last", async () => {
  const { device, read, text } = await takeNoteOffline();
  await editNote(text, "Первая правка");
  await fill("#noteEditorBody", "Вторая правка");
  submit("#noteEditorDialog");
  // The correction is queued beside the first save and does not replace it, so the order of
  // sending decides which text stands.
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(2);
  device.setOnline(true);
  await expect.poll(() => textOf("#noteEditorHint")).toBe("Заметка сохранена");
  expect((await read()).text).toBe("Вторая правка");
});

test("a text that is refused under the open editor is saved with what was written after it", async () => {
  // The callback does nothing, so the editor is still open when the refusal comes.
  const { read } = await editTwiceOffline(() => undefined);
  await expect.poll(() => textOf(COLLEAGUES)).toContain("Список коллеги");
  expect(at<HTMLTextAreaElement>("#noteEditorBody").value).toBe("Вторая правка");
  submit("#noteEditorDialog");
  await expect.poll(async () => (await read()).text).toBe("Вторая правка");
  // An empty queue shows that the refused entries went as well, not just that the new text
  // arrived.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a note's refused text comes back when it is opened, and no other change of the note throws it away", async () => {
  // Closing the editor first means that the refusal arrives with no editor to show it.
  const { device, read } = await editTwiceOffline(closeNote);
  await expect
    .poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.some(({ status }) => status === "failed"))
    .toBe(true);
  // The failed entry has to outlive the page, since the text is to be offered again after a
  // reload.
  await device.reload();
  // A rename is another write to the same document; it must go through while the refused text is
  // still kept.
  await rename("Телефоны охраны", "Охрана");
  await expect.poll(() => isOpen("#docsMetadataDialog")).toBe(false);
  await expect.poll(() => cardNamed("Охрана")).toBeDefined();
  act("Охрана", "note");
  await expect.poll(() => textOf(COLLEAGUES)).toContain("Список коллеги");
  expect(at<HTMLTextAreaElement>("#noteEditorBody").value).toBe("Вторая правка");

  // Whoever closes it over that gives it up, and the note is free again.
  closeNote();
  await expect.poll(() => isOpen("#confirmDialog")).toBe(true);
  at("#confirmOkBtn").click();
  await expect.poll(() => isOpen("#noteEditorDialog")).toBe(false);
  await device.reload();
  // A further rename after giving up the text shows that nothing holds the note back, and the
  // server still has the colleague's text.
  await rename("Охрана", "Посты охраны");
  await expect.poll(() => isOpen("#docsMetadataDialog")).toBe(false);
  expect(await read()).toMatchObject({ title: "Посты охраны", text: "Список коллеги" });
});

test("closing a note asks before a refused text goes, with what was saved after it", async () => {
  const { device, text } = await takeNoteOffline();
  await editNote(text, "Первая правка");
  closeNote();
  await expect.poll(() => isOpen("#noteEditorDialog")).toBe(false);
  await editNote("Первая правка", "Вторая правка");
  // Refuses any POST whose path ends in /note, so the first queued edit fails while a second one
  // is behind it.
  device.server.switches.refuse({ method: "POST", path: /\/note$/ }, 422, { ok: false, error: "Заметки закрыты" });
  device.setOnline(true);
  await expect.poll(() => textOf("#noteEditorDialog [role=alert]")).toBe("Заметки закрыты");
  closeNote();
  await expect.poll(() => isOpen("#confirmDialog")).toBe(true);
  // Cancelling must leave the editor and its text as they were; only the second round confirms the
  // loss.
  at("#confirmCancelBtn").click();
  expect(at<HTMLTextAreaElement>("#noteEditorBody").value).toBe("Вторая правка");
  closeNote();
  await expect.poll(() => isOpen("#confirmDialog")).toBe(true);
  at("#confirmOkBtn").click();
  // Both entries must go: the refused one and the edit saved after it.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a file renamed and moved without a network arrives after a reload", async () => {
  const device = await mountScreen("documents", "manager");
  device.setOnline(false);
  await rename("Схема точек", "Точки лета");
  await expect.poll(() => textOf("#docsMetadataStatus")).toBe(WAITS);
  at("[data-dialog-dismiss]", at("#docsMetadataDialog")).click();
  // While the rename waits, the list keeps the server's name and adds a chip; the new name appears
  // only in the rename field.
  await expect.poll(() => cardNamed("Схема точек")?.textContent).toContain("Ждёт отправки");
  act("Схема точек", "rename");
  expect(at<HTMLInputElement>("#docsMetadataName input").value).toBe("Точки лета");
  at("[data-dialog-dismiss]", at("#docsMetadataDialog")).click();
  act("Схема точек", "move");
  // Six destinations are the five folders of the city and the root of the drive. They are offered
  // offline because the tree was read with the screen.
  await expect.poll(() => document.querySelectorAll(".docs-destination").length).toBe(6);
  cardNamed("На подпись", ".docs-destination")?.click();
  submit("#docsMoveDialog");
  await expect
    .poll(() => textOf("#docsMoveHint"))
    .toBe("Перемещение сохранено на устройстве — ждёт подтверждения сервера.");

  // A second mount on the same server stands for the reload, so the two writes can only come from
  // what the device had stored.
  (await mountScreen("documents", "manager", { server: device.server })).setOnline(true);
  // Finding the file by its new name proves the rename, and its path proves the move.
  await expect
    .poll(async () => (await stored(device, "Точки лета")).map(({ pathText }) => pathText))
    .toEqual(["Договоры / На подпись"]);
});

test("a colleague's earlier name stands, the person is told, and the next try goes through", async () => {
  const device = await mountScreen("documents", "manager");
  const [plan] = await stored(device, "Схема точек");
  device.setOnline(false);
  await rename("Схема точек", "Моё имя");
  await expect.poll(() => textOf("#docsMetadataStatus")).toBe(WAITS);
  // The colleague renames the same document while the device's own rename waits, so the queued one
  // comes too late.
  await device.server.api("owner").post(`/api/documents/${plan?.id}`, { title: "Имя коллеги", clientKey: "colleague" });
  device.setOnline(true);
  await expect.poll(() => textOf("#docsMetadataDialog [role=alert]")).toMatch(/^Запись изменена на сервере/);
  expect(await stored(device, "Имя коллеги")).toHaveLength(1);

  await expect.poll(() => textOf("#docsMetadataDialog")).toContain("Имя коллеги");
  // Nothing is retyped: the dialog now asks about the record as the colleague left it, and the
  // same name is accepted.
  submit("#docsMetadataDialog");
  await expect.poll(() => isOpen("#docsMetadataDialog")).toBe(false);
  expect(await stored(device, "Моё имя")).toHaveLength(1);
});

test("a file that a colleague has renamed meanwhile is moved by the second press", async () => {
  const device = await mountScreen("documents", "manager");
  const [plan] = await stored(device, "Схема точек");
  act("Схема точек", "move");
  await expect.poll(() => cardNamed("Разрешения", ".docs-destination")).toBeDefined();
  cardNamed("Разрешения", ".docs-destination")?.click();
  // The dialog was opened before this rename, so its first press still speaks of the old record.
  await device.server.api("owner").post(`/api/documents/${plan?.id}`, { title: "Точки лета", clientKey: "colleague" });
  submit("#docsMoveDialog");
  await expect.poll(() => textOf("#docsMoveDialog [role=alert]")).toMatch(/^Запись изменена на сервере/);
  await expect.poll(() => cardNamed("Точки лета")).toBeDefined();
  submit("#docsMoveDialog");
  await expect.poll(() => isOpen("#docsMoveDialog")).toBe(false);
  expect((await stored(device, "Точки лета")).map(({ pathText }) => pathText)).toEqual(["Разрешения"]);
});

test("selected files move together and are selected no longer", async () => {
  const device = await mountScreen("documents", "manager");
  for (const name of ["Телефоны охраны", "Схема точек"]) at("[data-docb-select]", cardNamed(name)).click();
  at('[data-docs-drive="movePicked"]').click();
  expect(textOf("#docsMoveTitle")).toBe("Переместить 2 документа");
  await expect.poll(() => cardNamed("Разрешения", ".docs-destination")).toBeDefined();
  cardNamed("Разрешения", ".docs-destination")?.click();
  submit("#docsMoveDialog");
  await expect.poll(() => isOpen("#docsMoveDialog")).toBe(false);
  // The value is null only when the card has left the list and no element is marked as picked;
  // either one left over keeps the poll going.
  await expect.poll(() => cardNamed("Телефоны охраны") ?? document.querySelector(".docs-picked")).toBeNull();
  // Comparing the whole list of toasts shows that two files give one message, not two.
  expect(device.toasts).toEqual(["Перемещено: 2 из 2"]);
  const places = [...(await stored(device, "Телефоны")), ...(await stored(device, "Схема"))];
  expect(places.map(({ pathText }) => pathText)).toEqual(["Разрешения", "Разрешения"]);
});

test("a manager's new folder takes her own files, and she alone of her equals renames it and deletes it once it is empty", async () => {
  const device = await mountScreen("documents", "manager");
  at('[data-docs-drive="newFolder"]').click();
  // The name is misspelt on purpose, so that the rename below has something to correct.
  await fill("#docsMetadataName input", "Лтео");
  submit("#docsMetadataDialog");
  await expect.poll(() => cardNamed("Лтео", "[data-folder-id]")).toBeDefined();
  await rename("Лтео", "Лето");
  await expect.poll(() => cardNamed("Лето", "[data-folder-id]")).toBeDefined();

  async function moveTo(place: string): Promise<void> {
    act("Схема точек", "move");
    await expect.poll(() => cardNamed(place, ".docs-destination")).toBeDefined();
    cardNamed(place, ".docs-destination")?.click();
    submit("#docsMoveDialog");
    await expect.poll(() => isOpen("#docsMoveDialog")).toBe(false);
  }
  await moveTo("Лето");
  expect((await stored(device, "Схема точек")).map(({ pathText }) => pathText)).toEqual(["Лето"]);
  const id = cardNamed("Лето", "[data-folder-id]")?.dataset.folderId;
  const remove = (login: string) => device.server.api(login).post(`/api/document-folders/${id}/delete`, {});
  // The requests run in this order. The other manager gets 403 since the folder is not hers, while
  // its maker gets 422 because a file still lies in it.
  expect([(await remove("regional")).status, (await remove("manager")).status]).toEqual([403, 422]);

  cardNamed("Лето", "[data-folder-id]")?.querySelector<HTMLElement>("[data-docs-go]")?.click();
  await expect.poll(() => cardNamed("Схема точек")).toBeDefined();
  await moveTo("В корень диска");
  // An empty data-docs-go leads back to the root of the drive, where the folder's card is shown.
  at('[data-docs-go=""]').click();
  await expect.poll(() => cardNamed("Лето", "[data-folder-id]")).toBeDefined();
  act("Лето", "remove");
  await expect.poll(() => isOpen("#confirmDialog")).toBe(true);
  at("#confirmOkBtn").click();
  await expect.poll(() => cardNamed("Лето", "[data-folder-id]")).toBeUndefined();
  // at throws when the card has no remove button, which is how a folder she did not make shows
  // here.
  expect(() => act("Разрешения", "remove")).toThrow();
});

test("only an empty folder can be deleted, and a file goes after a question", async () => {
  const device = await mountScreen("documents", "owner");
  await userEvent.selectOptions(at("#docsFilterCity"), HOME);
  // The owner's list is first narrowed to one city; its five folders show that the filter has
  // taken effect before anything is pressed.
  await expect.poll(() => document.querySelectorAll("[data-folder-id]").length).toBe(5);
  const confirm = async () => {
    await expect.poll(() => isOpen("#confirmDialog")).toBe(true);
    at("#confirmOkBtn").click();
  };
  act("Договоры", "remove");
  await confirm();
  // The question comes before the server's refusal, so the folder is confirmed first and then
  // reported as not empty.
  await expect.poll(() => device.toasts.at(-1)).toBe("Договоры:\nУдалить можно только пустую папку.");
  act("Схема точек", "remove");
  await confirm();
  await expect.poll(() => device.toasts.at(-1)).toBe("Документ удалён");
  await expect.poll(() => cardNamed("Схема точек")).toBeUndefined();
});

test("the tree lists each folder under its parent, and leaves out lost ones and rings", () => {
  const row = (id: string, parentId: string) => ({ id, name: id, parentId, city: "", docCount: 0 });
  const chain = Array.from({ length: 15 }, (_, index) => row(`я${index}`, index ? `я${index - 1}` : ""));
  // "в" stands before its parent "а", "г" names a parent that is not in the list, and "д" and "е"
  // are each other's parent. What is left is sorted by name, with "в" right under "а".
  const rows = [row("б", ""), row("в", "а"), row("а", ""), row("г", "нет"), row("д", "е"), row("е", "д")];
  expect(docsBuildFolderTree(rows).map(({ id, depth }) => `${id}${depth}`)).toEqual(["а0", "в1", "б0"]);
  // Fifteen nested folders would reach depth 14 when counted from 0, but the last row is expected
  // at 12.
  expect(docsBuildFolderTree(chain).at(-1)?.depth).toBe(12);
});
