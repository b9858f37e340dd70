/*
 * Drives the offline dialog in a real browser against a server that runs in the same process. Most
 * scenarios read data while online, cut the network, work in the dialog and then compare the
 * device's queue or the server with what was done. The order matters: whatever the dialog is to
 * show offline has to be read before setOnline(false). Colleagues act through server.api, past the
 * dialog, and the device learns of their changes when it next reads. One test calls
 * composeChecklist directly, without a screen.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DocumentFolder, DocumentsLevelReply } from "../../../contracts/documents";
import type { DocumentFolderManifest } from "../../../contracts/offline-resources";
import type { TaskListReply } from "../../../contracts/tasks";
import { startInProcess } from "../../../server/in-process";
import { initRuDates } from "../../../shell/kit/ru-date-input";
import { mountScreen } from "../../../tests/support/mount-screen";
import { fillDevice, present, pwa } from "../resources/resources.fixture";
import { composeChecklist } from "./checklist";

/**
 * For waits that last until the queue has been sent and the server's answer is back on the screen.
 */
const SOON = { timeout: 20_000 };
const STAND = "Оформить стенд у фонтана";
const PICTURE = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

const dialog = page.getByRole("dialog", { name: /без связи/ });
const press = (name: string) => dialog.getByRole("button", { name }).click();
const boxOf = (name: string) => dialog.getByRole("checkbox", { name });
const says = (text: string) => expect.element(dialog.getByRole("status")).toHaveTextContent(text);
const open = (kind: "tasks" | "documents") => present(globalThis.TarkelOfflineResources).open(kind);

/** Somebody who has read their tasks, and opens them without a network. */
async function openTasks(login: string, server = startInProcess()) {
  // A test may call this again after its screen went offline, so the connection is put back before
  // the tasks are read.
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(true);
  const screen = await mountScreen("offline.resources-dialog", login, { server });
  // A photographer reads their own tasks, the others the common list. This read is what the dialog
  // has to show once the network is gone.
  await pwa().readTasks(login === "photographer" ? "/api/my/tasks" : "/api/tasks");
  screen.setOnline(false);
  expect(await open("tasks")).toBe(true);
  // News of the device may have begun another painting, and what still waits to be sent has the same name.
  const cards = () => [...document.querySelectorAll<HTMLDetailsElement>("[data-saved-task]")];
  const card = await vi.waitFor(() => present(cards().find(({ textContent }) => textContent.includes(STAND))));
  // A click on the summary of a card that is open already would fold it.
  if (!card.open) await userEvent.click(present(card.querySelector("summary")));
  // Asks as the manager whoever is logged in, so that the checks see the server's state and not
  // the device's copy.
  const onServer = async () => {
    const { body } = await server.api("manager").get<TaskListReply>("/api/tasks");
    // Some tests rename the task from "у фонтана" to "у входа"; the common beginning finds it
    // under both titles.
    return present(body.tasks.find(({ title }) => title.startsWith("Оформить стенд")));
  };
  return { ...screen, server, onServer };
}

/**
 * A file input takes a FileList and no array, hence the DataTransfer. Setting files by script
 * fires no event, so the change is sent by hand, and it has to bubble to reach the drafts'
 * listener on the dialog's content. Each call replaces the earlier choice.
 */
function choose(files: File[]): void {
  const field = present(document.querySelector<HTMLInputElement>("#offlineResourceContent details[open] [name=files]"));
  const chosen = new DataTransfer();
  for (const file of files) chosen.items.add(file);
  field.files = chosen.files;
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

// Follows one task through the whole chain: take, two ticks, a photo and the hand-in are all
// queued offline and have to arrive in an order that the server accepts.
test("a photographer takes a task, ticks two items and hands it in with a photo; the server has it all once", async () => {
  const { server, setOnline, onServer } = await openTasks("photographer");
  await press("Взять в работу · в очередь");
  await says("Сохранено на устройстве");
  // One after the other, faster than the device stores them.
  for (const box of document.querySelectorAll<HTMLInputElement>("[data-task-check='0'], [data-task-check='1']"))
    box.click();
  // The second box has index 1, and its waiting card counts from one.
  await expect.element(dialog.getByText("Пункт 2")).toBeVisible();
  // atob returns a character for each byte, so the character codes are the bytes of the picture.
  choose([
    new File([Uint8Array.from(atob(PICTURE), (sign) => sign.charCodeAt(0))], "стенд.png", { type: "image/png" }),
  ]);
  await press("Сдать на проверку · в очередь");
  await expect.element(dialog.getByText("Сдан · ожидает подтверждения").first()).toBeVisible();

  // The reply to the first photo upload gets lost, so the device cannot know that it arrived. One
  // photo on the server in the end shows that sending it again adds no second.
  server.switches.dropReply({ method: "POST", path: "/api/tasks/photo", times: 1 });
  setOnline(true);
  await vi.waitFor(async () => {
    // The three facts are compared together, so the wait ends when all of them hold at once. The
    // third item was never ticked and stays 0.
    const { status, checklist, photos } = await onServer();
    expect([status, checklist.map(({ done }) => done), photos.length]).toEqual(["review", [1, 1, 0], 1]);
  }, SOON);
  await expect.element(dialog.getByText("На проверке").first()).toBeVisible();
});

// Has two halves on one task: first the person's own tick and edit wait together, then a
// colleague's title meets an edit that is still being typed.
test("an edit keeps the ticks that wait, locks them until it is confirmed, and never hides a colleague's change", async () => {
  const { server, setOnline, onServer } = await openTasks("manager");
  await boxOf("Повесить свет").click();
  await says("Сохранено на устройстве");
  await dialog.getByText("Изменить задачу").first().click();
  const list = dialog.getByLabelText(/Состав чек-листа/);
  // The ticked item moves to the second line under a new one. A tick kept by place would now land
  // on "Вызвать такси".
  await userEvent.fill(list, "Вызвать такси\nПовесить свет");
  await press("Сохранить изменения · в очередь");
  // The waiting edit changes the list, so the places of the boxes are not settled until the server
  // has confirmed it.
  await expect.element(boxOf("Повесить свет")).toBeDisabled();
  setOnline(true);
  await expect.element(boxOf("Вызвать такси"), SOON).toBeEnabled();
  expect((await onServer()).checklist).toEqual([
    { text: "Вызвать такси", done: 0 },
    { text: "Повесить свет", done: 1 },
  ]);

  const { id } = await onServer();
  // Typed before the colleague's change is read, so this edit begins from the old title.
  await userEvent.fill(dialog.getByLabelText("Название"), "Моё название");
  await server.api("owner").send("PATCH", `/api/tasks/${id}`, { title: "Оформить стенд у входа" });
  await pwa().readTasks("/api/tasks");
  await press("Сохранить изменения · в очередь");
  await says("Задача обновилась. Сверьте изменения перед сохранением");
  expect((await onServer()).title).toBe("Оформить стенд у входа");
  // The refused press also brings the colleague's title into the field, where the person can see
  // it.
  await expect.element(dialog.getByLabelText("Название")).toHaveValue("Оформить стенд у входа");
});

// The edit begins before the colleague's change and is queued after it, at the second try. It has
// to carry the state from its beginning: on the newer state the server would take it and lose the
// colleague's title.
test("an edit that the device had no room for still stands on the task as it was seen", async () => {
  const { server, setOnline, onServer } = await openTasks("manager");
  await dialog.getByText("Изменить задачу").first().click();
  await userEvent.fill(dialog.getByLabelText("Название"), "Моё название");
  await boxOf("Повесить свет").click();
  await says("Сохранено на устройстве");
  setOnline(true);
  // An empty queue means that the tick has been sent, so the colleague's change surely comes after
  // it.
  await vi.waitFor(async () => expect(await pwa().queuedEntries()).toEqual([]), SOON);
  await server.api("owner").send("PATCH", `/api/tasks/${(await onServer()).id}`, { title: "Оформить стенд у входа" });
  await pwa().readTasks("/api/tasks");
  // fillDevice hands back the function that frees the room again.
  const makeRoom = fillDevice();
  await press("Сохранить изменения · в очередь");
  await says("Память устройства заполнена");
  makeRoom();
  await press("Сохранить изменения · в очередь");
  // The entry was stored this time, and it is the server that turned it down.
  await vi.waitFor(async () => expect(await pwa().queuedEntries()).toMatchObject([{ status: "failed" }]), SOON);
  expect((await onServer()).title).toBe("Оформить стенд у входа");
});

// Covers the browser's own time input and the date field of initRuDates, which have different
// messages.
test.each([
  ["[name=due_time]", "Заполни поле до конца или очисти его"],
  [".rudate-edit", "Введите дату полностью: дд.мм.гггг"],
])("%s half typed is named, not queued as none", async (selector, problem) => {
  await openTasks("manager");
  // The card draws a plain date input and no .rudate-edit, which the second case looks for.
  initRuDates();
  await dialog.getByText("Изменить задачу").click();
  // The form may be drawn anew while it unfolds, so the field is looked up and focused again until
  // the focus stays.
  await vi.waitFor(() => {
    const field = present(document.querySelector<HTMLInputElement>(`[data-task-form=edit] ${selector}`));
    field.focus();
    expect(document.activeElement).toBe(field);
  });
  // Clears the first part and leaves the rest. A time input that is filled in part reports an
  // empty value, the same as one that was emptied on purpose.
  await userEvent.keyboard("{Home}{Delete}");
  await press("Сохранить изменения · в очередь");
  await says(problem);
});

// Opens the dialog four times over one server: as the manager, the owner, and twice more as the
// manager. Drafts are kept under the personal scope, a row for each field, so they come back to
// their author and go one by one.
test("what is typed survives a reload for its author alone, hides no colleague's change, and goes once it is queued", async () => {
  const { server, onServer } = await openTasks("manager");
  const comment = dialog.getByLabelText("Комментарий");
  const title = dialog.getByLabelText("Название");
  const files = () => [
    ...(present(document.querySelector<HTMLInputElement>("details[open] [name=files]")).files ?? []),
  ];
  await userEvent.fill(comment, "Нет скотча");
  choose([new File(["смета"], "смета.txt")]);
  await dialog.getByText("Изменить задачу").click();
  await userEvent.fill(title, "Моё название");
  await press("Закрыть");
  await expect.element(dialog).not.toBeInTheDocument();
  // The manager touches only the title and the owner only the description, yet the edit has to be
  // stopped: its basis is the whole task as it stood when the edit was begun.
  await server.api("owner").send("PATCH", `/api/tasks/${(await onServer()).id}`, { descr: "Ключ у охраны" });

  await openTasks("owner", server);
  await expect.element(comment).toHaveValue("");
  expect(files()).toEqual([]);

  await openTasks("manager", server);
  await expect.element(comment).toHaveValue("Нет скотча");
  await expect.element(title).toHaveValue("Моё название");
  // Reading the text shows that the draft holds the file's content and not just its name.
  expect([files()[0]?.name, await files()[0]?.text()]).toEqual(["смета.txt", "смета"]);
  await press("Сохранить изменения · в очередь");
  await says("Задача обновилась. Сверьте изменения перед сохранением");
  // A comment overwrites nothing of the task, so it is queued although the edit was stopped.
  await press("Сохранить комментарий");
  await expect.element(comment).toHaveValue("");

  // The edit was never queued, so its title is still a draft, while the comment's row went when
  // its field was emptied.
  await openTasks("manager", server);
  await expect.element(title).toHaveValue("Моё название");
  await expect.element(comment).toHaveValue("");
});

test("a line of an edited checklist keeps the tick of its own item", () => {
  const checklist = [
    { text: "Фото", done: 1 },
    { text: "Свет", done: 0 },
    { text: "Фото", done: 0 },
  ] as const;
  // Lines are trimmed and blank ones dropped. Equal texts are matched in order: the first "Фото"
  // takes the tick of the first, the second takes the 0 of the second, and the third finds no item
  // left and starts at 0. "Свет" is gone from the text and so from the list.
  expect(composeChecklist(" Фото\n\nКасса\nФото\nФото", [...checklist])).toEqual([
    { text: "Фото", done: 1 },
    { text: "Касса", done: 0 },
    { text: "Фото", done: 0 },
    { text: "Фото", done: 0 },
  ]);
});

// Reads a whole folder to the device, downloads it as an archive offline, then queues three files
// of which the second is empty and is refused.
test("offline a saved folder is downloaded whole, and of three new files each arrives once though the second fails", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("offline.resources-dialog", "manager", { server });
  const ask = async <Reply>(path: string): Promise<Reply> => (await pwa().readDocuments(path)).json();
  const { folders } = await ask<DocumentsLevelReply>("/api/documents/browse");
  const { id }: DocumentFolder = present(folders.find(({ name }) => name === "Инструкции"));
  const manifest = await ask<DocumentFolderManifest>(`/api/document-folders/${id}/offline-manifest`);
  for (const file of manifest.files) await pwa().keepDocumentFile(file.id);
  await pwa().keepDocumentFolder(manifest);
  // The form needs a saved reply about this folder to have a place to send to.
  await ask(`/api/documents/offline-capabilities?city=&folder=${id}&employee=`);
  setOnline(false);
  expect(await open("documents")).toBe(true);
  const saved: Blob[] = [];
  // Taken before the spy is set: the mock still has to make real addresses, and would call itself
  // through URL.createObjectURL.
  const makeAddress = URL.createObjectURL;
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    if (file instanceof Blob) saved.push(file);
    return makeAddress(file);
  });
  expect(document.querySelectorAll("[data-document-open]").length).toBe(manifest.files.length);
  expect(document.querySelectorAll("[data-document-keep]").length).toBeGreaterThan(manifest.files.length);
  await press("Скачать сохранённую папку ZIP");
  await says("Архив полной папки создан на устройстве");
  // A ZIP keeps file names uncompressed, so the path can be found in its bytes read as text. It
  // includes the subfolder.
  expect(await saved[0]?.text()).toContain("Приёмы съёмки/Свет у воды.pdf");

  await dialog.getByText("Новый документ").click();
  await userEvent.fill(dialog.getByLabelText("Название"), "Акт");
  // Gives 1.txt, 2.txt and 3.txt, with nothing in the second.
  choose(["первый", "", "третий"].map((text, index) => new File([text], `${index + 1}.txt`)));
  await press("Сохранить выбранные файлы для отправки");
  await says("размер файла не подтверждены");
  // Opened again, the form holds what has not been queued.
  expect(await open("documents")).toBe(true);
  await expect.element(dialog.getByLabelText("Название")).toHaveValue("Акт");
  const left = document.querySelector<HTMLInputElement>("#offlineResourceContent [name=files]")?.files ?? [];
  // The first file is in the outbox already and leaves the field; the refused one and the one
  // after it stay. Were 1.txt still here, the next press would send it twice.
  expect([...left].map(({ name }) => name)).toEqual(["2.txt", "3.txt"]);
  choose([new File(["второй"], "2.txt"), new File(["третий"], "3.txt")]);
  await press("Сохранить выбранные файлы для отправки");
  await says("Сохранено на устройстве");
  setOnline(true);
  const names = async () =>
    (await server.api("manager").get<DocumentsLevelReply>(`/api/documents/browse?folder=${id}`)).body.documents
      .map(({ name }) => name)
      .filter((name) => name.endsWith(".txt"))
      .sort();
  // Sorted because the order of arrival is not what is tested; a file that came twice would show
  // as a repeated name.
  await vi.waitFor(async () => expect(await names()).toEqual(["1.txt", "2.txt", "3.txt"]), SOON);
});

// Chooses one folder, fails to store, then chooses another: the entry has to take the place and
// title from the form as it is at the second press.
test("a document goes where the form says at the press, after a failure too, and nowhere once that place is gone", async () => {
  const { setOnline } = await mountScreen("offline.resources-dialog", "manager");
  const ask = async <Reply>(path: string): Promise<Reply> => (await pwa().readDocuments(path)).json();
  const { folders } = await ask<DocumentsLevelReply>("/api/documents/browse");
  const wanted: DocumentFolder = present(folders.find(({ name }) => name === "Акты за сезон"));
  const other: DocumentFolder = present(folders.find(({ name }) => name === "Договоры"));
  // Each place has a reply of its own, and both have to be saved for both to be offered offline.
  for (const { city, id } of [wanted, other])
    await ask(`/api/documents/offline-capabilities?city=${city}&folder=${id}&employee=`);
  setOnline(false);
  await open("documents");
  await dialog.getByText("Новый документ").click();
  const place = dialog.getByLabelText("Исходное назначение");
  await userEvent.selectOptions(place, "Северогорск · Договоры");
  choose([new File(["акт"], "акт.txt")]);
  // The draft has to be stored before the device is filled, or the message awaited below could
  // come from the draft instead of the press.
  await says("Черновик сохранён");
  const makeRoom = fillDevice();
  await press("Сохранить выбранные файлы для отправки");
  await says("Память устройства заполнена");
  makeRoom();
  await userEvent.selectOptions(place, "Северогорск · Акты за сезон");
  await userEvent.fill(dialog.getByLabelText("Название"), "Акт за июль");
  await press("Сохранить выбранные файлы для отправки");
  await says("Сохранено на устройстве");
  const queued = { body: { title: "Акт за июль", folder: wanted.id } };
  // The array has to match in length too, so the press that failed left no entry behind.
  expect(await pwa().queuedEntries()).toMatchObject([queued]);

  const scope = present(globalThis.TarkelOfflineResources).scope();
  // The row's key has the names of the query in alphabetical order, city, employee, folder,
  // although the request above was made with folder second.
  const gone = `resource-read|${scope}|documents|/api/documents/offline-capabilities?city=${wanted.city}&employee=&folder=${wanted.id}`;
  await pwa().snapshotRow(gone, null);
  // Writing the row does not redraw the dialog by itself here; the event tells it that the saved
  // documents have changed.
  dispatchEvent(new CustomEvent("tarkel:offline-resource-updated", { detail: { kind: "documents" } }));
  await expect.element(place).toHaveDisplayValue("Назначение недоступно");
  choose([new File(["второй"], "второй.txt")]);
  await press("Сохранить выбранные файлы для отправки");
  await says("Назначение недоступно");
  // The new file is not sent to the other folder in place of the lost one, and the entry queued
  // earlier is left as it was.
  expect(await pwa().queuedEntries()).toMatchObject([queued]);
});

test("a change of the account closes the dialog, and nobody opens it without access", async () => {
  await openTasks("manager");
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  await expect.element(dialog).not.toBeInTheDocument();
  expect(await open("tasks")).toBe(false);
  // Access is given back first, so that the refusal below is due to the recruiter's account and
  // not to the switch.
  globalThis.TarkelOfflineAccess?.setEnabled(true);
  await mountScreen("offline.resources-dialog", "recruiter");
  expect(await open("tasks")).toBe(false);
});
