/*
 * Checks the monthly summary table against the other places that hold the same data: the CSV file,
 * the workday screen, the tiles and the server's log of requests. Figures are read from the page
 * as numbers and compared with each other, so few sums are written out here. The later tests cut
 * the network, to see that the saved month is shown and that notes wait in a queue, and check that
 * column widths last and that scripts load only when needed.
 */
import { readFile } from "node:fs/promises";
import type { Locator, Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";

const NOTE_WRITE = { method: "POST", path: "/api/summary-notes" };
const SAVED = "Сохранённые данные · требуется связь для денежных действий";

const row = (page: Page, date: string) => page.locator(`#summaryTable tr[data-date="${date}"]`);
const note = (page: Page, date: string) => row(page, date).getByLabel("Комментарий");
const scroller = (page: Page) => page.locator("#summaryTable .table-wrap");

/**
 * Takes the first number in the text, with its minus in either form, and drops the spaces: "−1 250
 * ₽" gives -1250. Reading stops at a comma, so kopecks are left out. Text without a digit gives
 * NaN.
 */
function firstAmount(text: string): number {
  return Number(/[−-]?\d[\d\s]*/.exec(text)?.[0].replace("−", "-").replace(/\s/g, ""));
}

async function amount(place: Locator): Promise<number> {
  return firstAmount(await place.innerText());
}

/**
 * The numbers come back in the order of the columns asked for, which the comparisons below rely
 * on.
 */
function amounts(line: Locator, columns: string[]): Promise<number[]> {
  return Promise.all(columns.map((column) => amount(line.locator(`[data-col="${column}"]`))));
}

test("the month opens on today, and its figures are the workday's and the file's", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  const today = row(page, TEST_DATE);
  await expect(today).toBeInViewport();
  // The distance between the middle of today's row and the middle of the space between header and
  // footer, in row heights. With that space from 100 to 500 and a row 40 high at 310, it is 30 /
  // 40 = 0.75.
  const rowsFromTheMiddle = async () => {
    const [head, foot, own] = await Promise.all(
      [scroller(page).locator("thead"), scroller(page).locator("tfoot"), today].map((part) => part.boundingBox()),
    );
    if (!head || !foot || !own) throw new Error("The table is not laid out");
    return Math.abs(own.y + own.height / 2 - (head.y + head.height + foot.y) / 2) / own.height;
  };
  // Polled, because the table may still be scrolling to its place.
  await expect.poll(rowsFromTheMiddle).toBeLessThan(1);
  await expect(scroller(page).locator("tfoot")).toBeInViewport({ ratio: 0.7 });

  const columns = ["net", "admin", "regional", "transfer"];
  const [day, total] = [
    await amounts(today, columns),
    await amounts(page.locator("#summaryTable .ledger-total"), columns),
  ];

  const downloading = page.waitForEvent("download");
  await page.getByRole("button", { name: "CSV" }).click();
  const download = await downloading;
  expect(download.suggestedFilename()).toBe("Сводные_Северогорск_2026-07.csv");
  const [headings = [], ...lines] = (await readFile(await download.path(), "utf8"))
    .split("\r\n")
    .map((line) => line.split(";"));
  // Finds the line by its first cell and each figure by its heading, so the order of columns in
  // the file does not matter. A missing line gives NaN and fails the comparison.
  const inFile = (label: string) =>
    ["Чистая", "Админ Состав", "Регионал", "Отправка"].map((heading) =>
      Number(lines.find(([first]) => first === label)?.[headings.indexOf(heading)]),
    );
  expect([inFile(TEST_DATE), inFile("Итого")]).toEqual([day, total]);

  await page.locator('.nav-item[data-route="today"]').click();
  await expect(page.locator(".beta-row").first()).toBeVisible();
  const onWorkday = () =>
    Promise.all(["Net", "Admin", "Regional", "Transfer"].map((name) => amount(page.locator(`#metric${name}`))));
  // The four metrics are listed in the same order as the columns above, and are polled until the
  // workday has counted them.
  await expect.poll(onWorkday).toEqual(day);
});

test("a check that arrives while a note is typed waits; then row, tile and the month's fact rise together", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "summary" });
  const fact = page.getByText("факт с начала месяца").locator("..");
  // One check must move three figures: the day's row, the tile and the month's fact.
  const figures = async () => [
    await amount(row(page, TEST_DATE).locator('[data-col="sum"]')),
    await amount(page.locator('[data-kpi="sum"]')),
    await amount(fact),
  ];
  await expect(fact).toBeVisible();
  const before = await figures();

  const field = note(page, "2026-07-15");
  await field.fill("Дождь с утра");
  // Caret at the start and the table scrolled by 20, so a redraw that resets either would show.
  await field.press("Home");
  await scroller(page).evaluate((box) => box.scrollBy(0, 20));
  // What a person typing would notice: focus, text, caret, and the two scroll positions, which
  // come last so that they can be compared alone.
  const hands = () =>
    field.evaluate((input: HTMLInputElement) => {
      const { scrollTop, scrollLeft } = input.closest(".table-wrap") ?? input;
      return [input === document.activeElement, input.value, input.selectionStart, scrollTop, scrollLeft];
    });
  const typing = await hands();

  app.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  // Eight seconds of the app's time, in steps, give a refresh the chance to come while the field
  // is in use.
  for (let tick = 0; tick < 4; tick++) await app.fastForward(2000);
  expect([await hands(), await figures()]).toEqual([typing, before]);

  await field.blur();
  await expect.poll(figures).toEqual(before.map((figure) => figure + 500));
  // Focus is gone after the blur, so only the scroll positions are compared.
  expect((await hands()).slice(3)).toEqual(typing.slice(3));
  await expect.poll(() => app.switches.requests(NOTE_WRITE).map(({ body }) => body.note)).toEqual(["Дождь с утра"]);
});

test("without the network the saved month is shown; notes wait, and a colleague's is not overwritten", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "team" });
  await page.locator('.nav-item[data-route="summary"]').click();
  await expect(note(page, "2026-07-13")).toHaveValue(/Фестиваль/);
  // The saved copy must exist before the network is cut, or there would be nothing to show.
  await expect
    .poll(() => page.evaluate(() => TarkelOfflineReads?.getSaved("/api/summary?city=severogorsk&month=2026-07")))
    .toBeTruthy();
  await page.context().setOffline(true);
  // Going away and back makes the screen open anew without a network.
  await page.locator('.nav-item[data-route="team"]').click();
  await page.locator('.nav-item[data-route="summary"]').click();
  await expect(page.getByText(SAVED)).toBeVisible();

  for (const date of ["2026-07-14", "2026-07-15"]) {
    await note(page, date).fill("Моя заметка");
    await note(page, date).blur();
    await expect(note(page, date)).toHaveAttribute("title", "Сохранено на телефоне · ожидает отправки");
  }
  const colleague = await app.open("admin", { route: "summary" });
  await expect(note(colleague, "2026-07-13")).toHaveValue(/Фестиваль/);
  await note(colleague, "2026-07-15").fill("Заметка коллеги");
  await note(colleague, "2026-07-15").press("Enter");
  // One request in all: the colleague's. Both of the manager's notes are still on the device.
  await expect.poll(() => app.switches.requests(NOTE_WRITE).map(({ status }) => status)).toEqual([200]);

  // Announced before the network returns, because the queue is sent then and one note is refused.
  app.expectError(/409.*summary-notes/);
  await page.context().setOffline(false);
  await expect(note(page, "2026-07-15")).toHaveAttribute("title", "Конфликт заметки: обе версии сохранены в очереди");
  await expect(page.locator("#summaryNoteQueue")).toContainText("Заметка коллеги");
  await expect(page.getByText(SAVED)).toBeHidden();
  const own = app.switches.requests({ ...NOTE_WRITE, login: "manager" });
  // The note for the 14th met no other and is saved. The one for the 15th was begun before the
  // colleague's and is refused with 409.
  expect(own.map(({ body, status }) => [body.date, status])).toEqual([
    ["2026-07-14", 200],
    ["2026-07-15", 409],
  ]);
});

test("the open month tells at once that the network is gone, and takes marks again once it is back", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "summary" });
  const sent = row(page, "2026-07-15").getByRole("switch");
  // After its first reload, the live refresh has no reason for another within a minute.
  await expect.poll(() => app.switches.requests({ path: "/api/shipment-marks" }).length).toBeGreaterThan(1);
  await expect
    .poll(() => page.evaluate(() => TarkelOfflineReads?.getSaved("/api/summary?city=severogorsk&month=2026-07")))
    .toBeTruthy();
  await page.context().setOffline(true);
  // Nothing is pressed or reopened here: the open page has to notice the loss by itself.
  await expect(page.getByText(SAVED)).toBeVisible();
  await expect(sent).toHaveCount(0);
  await page.context().setOffline(false);
  await expect(sent).toHaveCount(1);
  await expect(page.getByText(SAVED)).toBeHidden();
});

test("a heading's right edge sets the column's width, which outlives the page", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  const heading = page.locator('#summaryTable thead [data-col="sum"]');
  const box = await heading.boundingBox();
  if (!box) throw new Error("The table is not laid out");
  // Grabs the heading 3 pixels inside its right edge and lets go 57 beyond it, a pull of 60.
  await page.mouse.move(box.x + box.width - 3, box.y + 10);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width + 57, box.y + 10, { steps: 3 });
  await page.mouse.up();
  await page.reload();
  // A precision of -0.5 allows a difference of about 1.6 pixels. Measured after the reload, so the
  // width must have been kept.
  await expect.poll(async () => (await heading.boundingBox())?.width).toBeCloseTo(box.width + 60, -0.5);
});

test("an open workday loads neither the summary nor the column editor", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  // The rows must be there first, or the list of scripts could be read before loading is done.
  await expect(page.locator(".beta-row").first()).toBeVisible();
  const scripts = app.switches.requests({ path: /\/js\/(workday|summary|table-columns)\.js/ });
  expect(scripts.map(({ path }) => path)).toEqual(["/assets/js/workday.js"]);
});
