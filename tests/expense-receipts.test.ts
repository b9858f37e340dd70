/*
 * Follows a receipt from the picture or file to the expense it belongs to, through recognition, a
 * lost network and a killed browser. `bookOf` reads the server's records directly, so each stage
 * can be checked for what has been booked and which files hang on it. The order matters: faults
 * are set before the step they are to hit and lifted before the recovery is expected.
 */
import type { Page } from "@playwright/test";
import { expensesOf } from "../server/expenses/records";
import { cityByCode } from "../server/ground/rights";
import { type App, expect, test } from "./support/app";
import { button } from "./support/business-day";
import { kill, startOnDisk } from "./support/killed-browser";
import { saw } from "./support/messages";

const bookOf = (app: App) => expensesOf(cityByCode(app.world, "severogorsk"));

/**
 * Draws a receipt in a page of its own and photographs it, so that the recognition has real
 * letters to read. The page is closed again before the test begins to note origins.
 */
async function printedReceipt(page: Page): Promise<Buffer> {
  const paper = await page.context().newPage();
  await paper.setContent(`<pre style="font: 32px/1.5 sans-serif; width: 560px; padding: 40px">КАССОВЫЙ ЧЕК
14.07.2026 18:02
Бумага для принтера
ИТОГО 1 234,50
НАЛИЧНЫМИ 2 000,00</pre>`);
  const picture = await paper.locator("pre").screenshot();
  await paper.close();
  return picture;
}

test("a shared photo is read on request, from this origin alone, and saved only by the person", async ({ app }) => {
  test.slow();
  const page = await app.device("manager");
  const files = { name: "чек.png", mimeType: "image/png", buffer: await printedReceipt(page) };
  // As the share sheet posts it: from no page at all.
  const headers = { Origin: "null", "Sec-Fetch-Site": "none" };
  // The redirect is not followed here, because its address has to be opened in the visible page.
  const shared = await page.request.post("/share-receiver", { multipart: { files }, headers, maxRedirects: 0 });
  const origins = new Set<string>();
  page.context().on("request", (request) => origins.add(new URL(request.url()).origin));
  await page.goto(shared.headers().location ?? "");
  await page.locator("#shareStagedDialog").getByRole("button", { name: "Расход", exact: true }).click();
  expect(page.url()).not.toContain("shared");
  const seeded = bookOf(app).length;
  await expect(button(page, "Распознать чек")).toBeEnabled();
  // Nothing of the recognition may be loaded before somebody asks for it.
  expect(app.switches.requests({ path: /vendor/ })).toEqual([]);

  const broken = app.switches.refuse({ path: /traineddata/ });
  await button(page, "Распознать чек").click();
  await saw(page, expect.stringContaining("OCR не сработал: Не удалось загрузить OCR-модуль"));
  broken.off();
  await button(page, "Распознать чек").click();
  await expect(page.locator("#confirmDialog")).toContainText(/Сумма: 1234,50 ₽\s*Дата: 14\.07\.2026/, {
    timeout: 30_000,
  });
  await expect(page.locator("#confirmTitle")).toHaveText("Подставить эти значения?");
  await button(page, "Подставить").click();
  await expect(page.locator("#expenseForm [name=amount]")).toHaveValue("1234,50");
  // Accepting the values fills in the form only; the book grows after «Сохранить».
  expect(bookOf(app)).toHaveLength(seeded);

  await button(page, "Сохранить").click();
  await saw(page, "Расход добавлен на 14.07.2026 · 1 файл");
  // The 1234,50 in the form is booked as a whole 1235.
  expect(bookOf(app).slice(seeded)).toMatchObject([{ amount: 1235, category: "Канцелярия", files: [{}] }]);
  expect([...origins]).toEqual([app.url]);
});

test("a file added to a card without a network arrives after a reload", async ({ app }) => {
  const page = await app.open("manager", { route: "finance" });
  const paperclip = page.locator("[data-finb-files]").first();
  const id = await paperclip.getAttribute("data-finb-files");
  const received = () => bookOf(app).flatMap((expense) => expense.files.map(({ name }) => `${expense.id} ${name}`));
  // The dialog has to be in the page before the network goes, as it could not be fetched
  // afterwards.
  await page.locator("#finbFilesDialog").waitFor({ state: "attached" });
  await page.context().setOffline(true);
  await paperclip.click();
  const choosing = page.waitForEvent("filechooser");
  await button(page, "Добавить фото/PDF").click();
  await (await choosing).setFiles({ name: "такси.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") });
  await saw(page, "Чек сохранён и ждёт сеть");

  // Leaving the page drops all it held in memory, so the file can only arrive from what was stored
  // on the device.
  await page.goto("about:blank");
  await page.context().setOffline(false);
  await page.goto("/#finance");
  await expect.poll(() => received().filter((file) => file.includes("такси"))).toEqual([`${id} такси.pdf`]);
});

test("a receipt whose expense got no answer outlives a browser killed over the open form, and waits for its person", async ({
  app,
}, info) => {
  test.slow();
  const profile = info.outputPath("profile");
  const book = () => bookOf(app).filter(({ amount }) => amount === 7777);
  const creation = { method: "POST", path: "/api/expenses" };
  // The expense is booked but the page never hears of it, so the receipt has no confirmed expense
  // to go to.
  const unanswered = app.switches.dropReply(creation);
  const killed = await startOnDisk(app, profile, "finance");
  await killed.locator("#financeAdd").click();
  await killed.locator("#expenseForm [name=amount]").fill("7777");
  const choosing = killed.waitForEvent("filechooser");
  await killed.locator("#expenseAttachBtn").click();
  await (await choosing).setFiles({ name: "такси.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") });
  await button(killed, "Сохранить").click();
  // The page must have noticed the missing answer before the browser is killed.
  await expect(killed.locator("#expenseForm [data-form-problem]")).not.toBeEmpty();
  await kill(killed.context());
  unanswered.off();
  expect(book()).toMatchObject([{ files: [] }]);

  // The names of the files still queued, as the person signed in on this page sees them.
  const waiting = (page: Page) =>
    page.evaluate(async () => (await TarkelPWA?.queuedEntries())?.map(({ meta }) => meta.fileName));
  // The same profile on disk, but another person. Even a flush on request must neither show nor
  // send the manager's file, and the expense stays without one.
  const other = await startOnDisk(app, profile, "finance", "owner");
  // The lost page had a head start of half a minute.
  await other.clock.fastForward("01:00");
  await other.evaluate(() => TarkelPWA?.flushQueue());
  expect(await waiting(other)).toEqual([]);
  await other.context().close();
  expect(book()).toMatchObject([{ files: [] }]);

  // The manager is back on the same profile. The file joins the one expense already booked, no
  // second 7777 appears, and the queue empties.
  const page = await startOnDisk(app, profile, "finance");
  try {
    await page.clock.fastForward("01:00");
    await expect.poll(book).toMatchObject([{ files: [{ name: "такси.pdf" }] }]);
    await expect.poll(() => waiting(page)).toEqual([]);
  } finally {
    // Closed even when an assertion fails, so that no browser goes on holding the profile.
    await page.context().close();
  }
});
