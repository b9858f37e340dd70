/*
 * Drives the mounted screens as a user would, by clicks and handed-over files, and checks uploads,
 * copies on the device, selection and deletion against toasts, cards and a test server. Each test
 * mounts a device in some role, bends the server or the network through its switches, acts, and
 * then polls, since most results arrive later. The helpers above the tests find elements, make
 * files, ask the server for what it stored and catch downloads.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { DocumentRecord, DocumentsSearchReply } from "../../../contracts/documents";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { textOf } from "../../../tests/support/on-page";
import { savedReads } from "../../offline/resources/rows";

type Device = Awaited<ReturnType<typeof mountScreen>>;

/**
 * The pattern is closed at both ends, so requests such as /api/documents/bulk or
 * /api/documents/search are neither counted nor disturbed.
 */
const UPLOAD = { method: "POST", path: /^\/api\/documents$/ };
/**
 * A missing element throws with its selector, which tells more than a failed click on null.
 */
const at = (selector: string, root: ParentNode = document) => {
  const found = root.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`Nothing is at ${selector}`);
  return found;
};
const act = (action: string) => at(`[data-docs-drive=${action}]`).click();
const cards = () => [...document.querySelectorAll("#docbList .docb-title")].map(({ textContent }) => textContent);
/**
 * The text defaults to the name. An empty string is not replaced by the default and gives a file
 * of zero bytes.
 */
const textFile = (name: string, text = name) => new File([text], name, { type: "text/plain" });
const folderCard = (name: string) => {
  const card = at(`[aria-label="Открыть папку ${name}"]`).closest("[data-folder-id]");
  if (!card) throw new Error(`No card of ${name}`);
  return card;
};

/**
 * Asks the server itself as the owner, so the answer does not depend on what the page shows or on
 * the role under test.
 */
async function stored({ server }: Device, name: string): Promise<DocumentRecord[]> {
  const path = `/api/documents/search?q=${encodeURIComponent(name)}`;
  return (await server.api("owner").get<DocumentsSearchReply>(path)).body.results;
}

/** What the page hands to the browser as downloads. */
function watchDownloads() {
  const saved: { name: string; file: Blob }[] = [];
  const files = new Map<string, Blob>();
  // The real function is kept before the spy takes its place. The spy calls it, so addresses stay
  // genuine while the files behind them are remembered.
  const { createObjectURL } = URL;
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    const address = createObjectURL(file);
    if (file instanceof Blob) files.set(address, file);
    return address;
  });
  // A plain function is needed, because the link arrives as "this". A link to a remembered file is
  // recorded instead of followed. Any other link gets a click event, so the handlers of the page
  // still run.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    const file = files.get(this.href);
    if (file) saved.push({ name: this.download, file });
    else this.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
  });
  onTestFinished(() => void vi.restoreAllMocks());
  return saved;
}

test("three files arrive once each, byte for byte, though a reply was lost", async () => {
  const device = await mountScreen("documents", "manager");
  const { server, toasts } = device;
  // The server handles the first upload but its answer is lost, so the page has to send again
  // without knowing that the file arrived.
  server.switches.dropReply({ ...UPLOAD, times: 1 });
  const files = ["Первый.txt", "Второй.txt", "Третий.txt"].map((name) => textFile(name, `Текст: ${name}`));
  await globals.docsUploadFiles(files);
  await expect
    .poll(() => toasts.at(-1), { timeout: 10_000 })
    .toBe("Сохранено для отправки: 3. Загрузка продолжится автоматически при связи.");
  await expect.poll(() => server.switches.requests(UPLOAD).length).toBeGreaterThan(0);
  await expect
    .poll(async () => {
      // Each round moves the clock ten seconds on before flushing, so that a repeat put off until
      // later can come due without real waiting.
      vi.setSystemTime(Date.now() + 10_000);
      await globalThis.TarkelPWA?.flushQueue();
      // Cards are counted, not distinct names: a file stored twice would make four.
      return cards().filter((name) => files.some((file) => file.name === name)).length;
    })
    .toBe(3);
  // The search must find one record only. Its content is then read back through the download route
  // and compared with what was sent.
  const [first, ...others] = await stored(device, "Первый.txt");
  const copy = await server.connect("manager")(`/api/documents/${first?.id}/download`);
  expect([await copy.text(), others]).toEqual(["Текст: Первый.txt", []]);
});

test("what did not get through is sent again to the place that it was meant for", async () => {
  const device = await mountScreen("documents", "regional");
  const { server, toasts, selectCity } = device;
  const [first, second] = globals.state.cities.map(({ code }) => code);
  await selectCity(first ?? "");
  // With this read failing, neither file gets through, and both stay in the list of uploads.
  server.switches.refuse({ path: /offline-capabilities/ }, 500);
  await globals.docsUploadFiles([textFile("Договор.txt"), textFile("Пустой.txt", "")]);
  expect(document.querySelectorAll("#docsUploads li")).toHaveLength(2);
  server.switches.heal();
  // The city is changed before the retry. An upload that took its place from the screen at that
  // moment would land in the second city, and the check below expects the first.
  await selectCity(second ?? "");
  at("[data-docs-retry]").click();
  await expect.poll(async () => (await stored(device, "Договор.txt")).map(({ city }) => city)).toEqual([first]);
  // The retry takes both files, but the empty one is skipped and remains in the list until it is
  // dropped by hand.
  await expect.poll(() => toasts.at(-1)).toMatch(/^Сохранено для отправки: 1\..*«Пустой.txt» пуст — пропущен$/);
  at("[data-upload-drop]").click();
  expect(textOf("#docsUploads")).toBe("");
});

test("files handed over from another screen go to the city at hand", async () => {
  const device = await mountScreen("summary", "regional");
  const [, second] = globals.state.cities.map(({ code }) => code);
  await device.selectCity(second ?? "");
  // This screen is not the documents one, yet the same global function accepts the file and gives
  // back one entry for it.
  expect(await globals.docsUploadFiles([textFile("Из чата.txt")])).toHaveLength(1);
  await expect.poll(async () => (await stored(device, "Из чата.txt")).map(({ city }) => city)).toEqual([second]);
});

test("an upload without a network waits in sight and arrives after a reload; a place that was never opened is refused", async () => {
  const { toasts, setOnline, server } = await mountScreen("documents", "manager");
  const keptReads = async () => (await savedReads("documents")).map(({ path }) => path);
  // The saved read has to be there before the network is cut, since without it the place would
  // count as never opened.
  await expect.poll(keptReads).toContainEqual(expect.stringContaining("offline-capabilities"));
  setOnline(false);
  await globals.docsUploadFiles([textFile("Акт.txt")]);
  await expect.poll(() => textOf("#docsUploads")).toBe("Ждут отправки: 1Акт.txt");
  // This folder is entered only after the network is gone, so nothing about it was saved and the
  // upload is refused.
  at("[data-docs-go]", folderCard("Договоры")).click();
  await globals.docsUploadFiles([textFile("Другой.txt")]);
  expect(toasts.at(-1)).toMatch(/^Сюда без связи загрузить нельзя/);

  // The same server is passed on, so the second mount acts as a reload of the page: the waiting
  // file has to come from the device.
  const reopened = await mountScreen("documents", "manager", { server });
  reopened.setOnline(true);
  await expect.poll(cards).toContain("Акт.txt");
  await expect.poll(() => textOf("#docsUploads")).toBe("");
});

test("a file whose folder was deleted meanwhile can be put somewhere else", async () => {
  const { server } = await mountScreen("documents", "owner");
  // Only the first upload is refused. The one sent by "upload here" meets a working server.
  server.switches.refuse({ ...UPLOAD, times: 1 }, 404, { ok: false, error: "Папка не найдена" });
  await globals.docsUploadFiles([textFile("Чек.txt", "сумма")]);
  await expect.poll(() => textOf("#docsUploads li span")).toBe("Чек.txt · Папка не найдена");
  at("[data-docs-upload-here]").click();
  await expect.poll(cards).toContain("Чек.txt");
  await expect.poll(() => textOf("#docsUploads")).toBe("");
});

test("what the server has refused is not counted among the uploaded files", async () => {
  const { server, toasts } = await mountScreen("documents", "owner");
  // One refusal for two files: the first is turned away and the second goes through, so the
  // outcome is mixed.
  server.switches.refuse({ ...UPLOAD, times: 1 }, 404, { ok: false, error: "Папка не найдена" });
  await globals.docsUploadFiles([textFile("Первый.txt"), textFile("Второй.txt")]);
  await expect.poll(cards).toContain("Второй.txt");
  await expect.poll(() => textOf("#docsUploads li span")).toBe("Первый.txt · Папка не найдена");
  await expect.poll(() => toasts.at(-1)).toMatch(/^Часть записей не отправлена/);
  // Checked last, when both files have ended, because a wrong total could appear only by then.
  expect(toasts).not.toContain("Загружено файлов: 2");
});

test("a folder that was kept is packed without a network, and other files say that they are not there", async () => {
  const { toasts, setOnline, screen } = await mountScreen("documents", "manager");
  const saved = watchDownloads();
  at("[data-docs-folder-do=keep]", folderCard("Инструкции")).dispatchEvent(new MouseEvent("click", { bubbles: true }));
  // The screen counts as being edited while the copying runs, and stops doing so once it is over.
  expect(screen()?.isEditing?.()).toBe(true);
  await expect.poll(() => toasts.at(-1)).toBe("Полная папка с подпапками сохранена на устройстве на срок до 24 часов");
  expect(screen()?.isEditing?.()).toBe(false);

  setOnline(false);
  // This click passes through the replaced method of links. The address is no remembered file, so
  // a click event is sent and the page packs the saved folder.
  at("[data-docs-file=folder]", folderCard("Инструкции")).click();
  await expect.poll(() => saved.map(({ name }) => name)).toEqual(["Инструкции.zip"]);
  const archive = await saved[0]?.file.text();
  // Names stand uncompressed in a zip, so the path can be found in its raw text. It also shows
  // that a subfolder was packed.
  expect(archive).toContain("Приёмы съёмки/Свет у воды.pdf");
  // The first download link on the page belongs to a file that was not kept, so there is nothing
  // to open.
  at("[data-docs-file=download]").click();
  await expect.poll(() => toasts.at(-1)).toBe("Файл не сохранён или истёк срок оффлайн-доступа");
});

test("all files of a filter are selected across pages, and unselected by the same press", async () => {
  const { setOnline, toasts } = await mountScreen("documents", "manager");
  at("[data-docs-go]", folderCard("Акты за сезон")).click();
  await expect.poll(() => cards().length).toBe(60);
  act("pickAll");
  // The page shows 60 cards and the selection holds 64, so it reaches past what is loaded.
  await expect.poll(() => textOf(".bulk-sum")).toBe("64 документа");
  // A manager is not offered the deletion of the selected files.
  expect(document.querySelector("[data-docs-drive=removePicked]")).toBeNull();
  setOnline(false);
  act("downloadPicked");
  await expect.poll(() => toasts.at(-1)).toMatch(/^Один из выбранных файлов недоступен оффлайн/);
  setOnline(true);
  act("pickAll");
  await expect.poll(() => document.querySelector(".bulk-sum")).toBeNull();
});

test("the selected files are deleted together, and nothing stays selected", async () => {
  const { toasts } = await mountScreen("documents", "owner");
  const count = cards().length;
  act("pickAll");
  await expect.poll(() => textOf(".bulk-sum")).toMatch(/^\d+ документ/);
  // Reads the leading digits only: "12 документов" gives 12. The later texts are built from this
  // number.
  const picked = Number.parseInt(textOf(".bulk-sum") ?? "", 10);
  act("removePicked");
  await expect.poll(() => textOf("#confirmDialog")).toContain(`Удалить ${picked} документ`);
  at("#confirmOkBtn").click();
  // Each file is a write of its own.
  const patience = { timeout: 50_000 };
  await expect.poll(() => toasts.at(-1), patience).toBe(`Удалено: ${picked} из ${picked}`);
  await expect.poll(() => cards().length).toBe(0);
  // More than five cards at the start make sure that the test did not pass on a nearly empty list.
  expect([count > 5, document.querySelector(".bulk-sum")]).toEqual([true, null]);
});

test("what waits for its deletion is not deleted twice", async () => {
  const { setOnline, toasts } = await mountScreen("documents", "owner");
  const card = at("#docbList .docb-card");
  setOnline(false);
  at("[data-docb-select]", card).click();
  async function remove(): Promise<void> {
    // Both rounds end in the same text, so the old toasts are cleared. Otherwise the second round
    // would pass on the toast of the first.
    toasts.length = 0;
    act("removePicked");
    await expect.poll(() => textOf("#confirmDialog")).toContain("Удалить 1 документ");
    at("#confirmOkBtn").click();
    // The count is 1 of 1 in the second round as well, because the deletion already waiting is
    // counted by its key.
    await expect.poll(() => toasts.at(-1)).toBe("Подтверждено удалений: 0; ожидают сервера: 1 из 1");
  }
  await remove();
  // A rename is queued between the two removals, so the waiting deletion must be found even when
  // it is not the latest entry for the document.
  at("[data-docs-do=rename]", card).click();
  at("#docsMetadataDialog [type=submit]").click();
  await expect.poll(() => textOf("#docsMetadataStatus")).toMatch(/^Сохранено на устройстве/);
  await remove();
  const queued = await globalThis.TarkelPWA?.queuedEntries();
  // The whole queue is compared, in order: a second deletion would stand as a third entry.
  expect(queued?.map(({ body }) => body.offlineOperation)).toEqual(["document.delete", "document.rename"]);
});

test("with offline access switched off a file goes to the server directly", async () => {
  const { server, toasts } = await mountScreen("documents", "manager");
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  // Registered at once, so the setting is restored even if a later check fails and does not leak
  // into other tests.
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  // The file reaches the server, but the page sees a failure and keeps it for a retry. The single
  // card at the end shows that sending it twice stored it once.
  server.switches.dropReply({ ...UPLOAD, times: 1 });
  await globals.docsUploadFiles([textFile("Прямо.txt")]);
  expect(document.querySelectorAll("#docsUploads li")).toHaveLength(1);
  at("[data-docs-retry]").click();
  await expect.poll(() => cards().filter((name) => name === "Прямо.txt")).toHaveLength(1);
  expect(toasts.at(-1)).toBe("Файл загружен");
});
