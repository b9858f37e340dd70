/*
 * Takes receipts through upload, waiting, listing and deletion, using the global functions and the
 * dialog while the network or the server's replies are disturbed. Most checks compare two sides:
 * what the person is told in toasts and in the dialog, and what the server's expense records hold
 * afterwards. Tests that upload start from expenses without files, so the final counts come from
 * the test alone.
 */
import { expect, test } from "vitest";
import { globals } from "../../../lib/globals";
import { expensesOf } from "../../../server/expenses/records";
import { answer, drop, find, mountDialogs, pdf, pdfs, UPLOAD } from "../form/dialogs.fixture";

const listText = () => find("#finbFilesBody").textContent;

/**
 * Throws when the seed lacks two such expenses, so a changed seed shows up here and not as an odd
 * count later.
 */
async function mountWithBareExpenses(login?: string) {
  const mounted = await mountDialogs(login);
  const [one, other] = expensesOf(mounted.city).filter(({ files }) => !files.length);
  if (!one || !other) throw new Error("The seed has no expenses without files");
  return { ...mounted, one, other };
}

test("of twelve files ten go, all to the expense that they began with, and the rest is named", async () => {
  const { one, other, switches, toasts } = await mountWithBareExpenses();
  // Holding the reply to the second upload stops the run midway, which leaves time to open another
  // expense and try a second upload.
  const held = switches.holdReply({ ...UPLOAD, nth: 2 });
  const uploading = globals.finbUploadFiles(one.id, pdfs(12));
  await held.hit;
  await globals.finbOpenFiles(other.id);
  // The dialog shows the other expense, yet the progress is that of the first one's run: twelve
  // files cut to ten, the second under way.
  expect(listText()).toContain("Загружаю 2/10…");
  // Turned away because a run is under way: nothing is sent, the answer is 0, and the first of the
  // two toasts says why.
  expect(await globals.finbUploadFiles(other.id, [pdf("лишний.pdf")])).toBe(0);
  held.off();
  expect([await uploading, one.files.length, other.files.length]).toEqual([10, 10, 0]);
  expect(toasts).toEqual(["Дождись окончания загрузки файла", "Файлы прикреплены: 10 · Максимум 10 файлов за раз"]);
});

// The second column names the switch that spoils the first reply; in all three cases the page
// cannot tell whether the file was stored.
test.each([
  ["lost", "dropReply"],
  ["a gateway's error", "refuse"],
  ["a café's sign-in page", "garble"],
] as const)("a file whose reply is %s waits on the device, and is attached once", async (_reply, fault) => {
  const { one, switches, toasts } = await mountWithBareExpenses();
  switches[fault]({ ...UPLOAD, times: 1 });
  await globals.finbUploadFiles(one.id, [pdf("чек.pdf")]);
  expect(toasts[0]).toBe("Чек сохранён и ждёт сеть");
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  // Two requests but one file: the outbox repeats the upload under the same key, so a file that
  // had already arrived is not attached twice.
  expect([one.files.length, switches.requests(UPLOAD).length]).toEqual([1, 2]);
});

test("without a network the dialog takes a file, lists it once it has arrived, and deletes it", async () => {
  const { one, setOnline, toasts } = await mountWithBareExpenses();
  setOnline(false);
  await globals.finbOpenFiles(one.id);
  // The list cannot be read offline, but the add button has to be there all the same.
  expect(listText()).toContain("Добавить фото/PDF");
  drop([pdf("чек.pdf")], "finbFilesDialog");
  await expect.poll(listText).toContain("Чек сохранён на устройстве");
  setOnline(true);
  await expect.poll(listText).toContain("чек.pdf");
  // Polled apart from the name, because the list and the waiting count are read separately and may
  // change at different moments.
  await expect.poll(listText).not.toContain("на устройстве");
  find("[data-finb-file-del]").click();
  await answer("Удалить файл чека «чек.pdf»?");
  await expect.poll(listText).toContain("Файлов пока нет");
  expect([one.files, toasts.at(-1)]).toEqual([[], "Файл удалён"]);
});

test("a file that is refused once the network is back no longer passes for one that will be sent", async () => {
  const { one, setOnline } = await mountWithBareExpenses();
  setOnline(false);
  await globals.finbOpenFiles(one.id);
  // The content is no PDF, but offline only the claimed type is judged, so it is stored first and
  // refused when it is sent.
  drop([new File(["<script>"], "вирус.pdf", { type: "application/pdf" })], "finbFilesDialog");
  await expect.poll(listText).toContain("Чек сохранён на устройстве");
  setOnline(true);
  await expect.poll(listText).toContain("Файлов пока нет");
  await expect.poll(listText).not.toContain("на устройстве");
});

test("a file that only claims to be a PDF fails alone, with the server's reason", async () => {
  const { one, toasts } = await mountWithBareExpenses();
  const fake = new File(["<script>"], "вирус.pdf", { type: "application/pdf" });
  // False because one of the two failed, although the other was attached. The toast tells of both.
  expect(await globals.uploadExpenseReceiptFile(one.id, [fake, pdf("чек.pdf")])).toBe(false);
  expect(toasts).toEqual(["Квитанции: 1 прикреплено · «вирус.pdf»: Только PNG, JPG, WebP или PDF"]);
});

test("an observer sees the files and no way to change them", async () => {
  const { city } = await mountDialogs("observer");
  await globals.finbOpenFiles(expensesOf(city).find(({ files }) => files.length)?.id ?? "");
  // The file's name stays a link, while the delete and add buttons are absent.
  expect([...find("#finbFilesBody").querySelectorAll("a, button")].map(({ localName }) => localName)).toEqual(["a"]);
});
