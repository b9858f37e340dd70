/*
 * Runs the summary screen in a real browser page against a server in the same process, and checks
 * what a person would read from it. Most tests mount the screen, then use the server's switches to
 * hold, refuse or alter an answer and look at rows, warnings and toasts. A held request is awaited
 * through `hit` before the next step, which fixes the order of events. Tests about time limits
 * replace the timers, and those about remembered choices mount a second time on the same server.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SummaryMonthPayload } from "../../contracts/summary";
import { sleep } from "../../lib/async";
import { startInProcess, TEST_DATE, TEST_NOW } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { startClock } from "../../tests/support/running-clock";
import { amountIn, dayCell, find, MONTH_READ, shownDates, textOf } from "./summary.fixture";

/**
 * Matches June whatever the city, and leaves the reads of other months alone.
 */
const JUNE_READ = { path: /^\/api\/summary\?.*month=2026-06/ };
/**
 * Looked up anew on each call, so a repaint that replaces the element does no harm.
 */
const scroller = () => find("#summaryTable .table-wrap");
const headings = () => [...find("#summaryTable thead tr").children].map((cell) => cell.getAttribute("data-col"));
const stepTo = (month: string) => find(`[data-month="${month}"]`).click();
/**
 * As the tests use the rows: 1 is the total, 2 to 4 are the decades and 5 is the average day.
 */
const footCell = (row: number, column: string) => `#summaryTable tfoot tr:nth-child(${row}) [data-col="${column}"]`;

// The width decides how many columns are shown, so each test starts from the same one.
beforeEach(() => page.viewport(1440, 900));

it("shows the server's month, and its decades add up to the total in every column", async () => {
  const { server } = await mountScreen("summary", "manager");
  const { days, totals } = (await server.api("manager").get<SummaryMonthPayload>("/api/summary?city=severogorsk")).body;
  // Net, shares and transfer are read from the cells and compared with the server's own figures
  // day by day.
  const shown = days.map(({ date }) =>
    ["net", "admin", "regional", "transfer"].map((key) => amountIn(dayCell(date, key))),
  );
  expect(shown).toEqual(days.map((day) => [day.net, day.adminShare, day.regionalShare, day.transfer]));
  expect(textOf(footCell(5, "regional")).replace(/\s/g, "")).toBe(String(totals.average.regionalShare));

  // Leaves out the date in front and the last two columns, shipment and comment, which hold no
  // amounts to add.
  for (const key of headings().slice(1, -2).map(String)) {
    const decades = amountIn(footCell(2, key)) + amountIn(footCell(3, key)) + amountIn(footCell(4, key));
    const overDays = days.reduce((sum, { date }) => sum + amountIn(dayCell(date, key)), 0);
    // The key stands in both lists so that a failure names its column.
    expect([key, decades, overDays]).toEqual([key, amountIn(footCell(1, key)), amountIn(footCell(1, key))]);
  }
});

it("asks together with the month for all that stands beside it", async () => {
  const server = startInProcess();
  // Held before the mount, so the reads beside the month have to leave without its answer.
  // `settled: false` keeps the mount from waiting for an answer that is held.
  const held = server.switches.hold(MONTH_READ);
  await mountScreen("summary", "manager", { server, settled: false });
  const beside = ["regional-salary-marks", "shipment-marks", "targets", "decade-targets", "summary-notes"];
  // Lists the reads not yet asked for, so a failing poll shows their names. The pattern is
  // anchored at the start: "targets" is not satisfied by a request for "decade-targets".
  const unasked = () =>
    beside.filter((read) => !server.switches.requests({ path: new RegExp(`^/api/${read}\\b`) }).length);
  await expect.poll(unasked).toEqual([]);
  held.off();
  await expect.poll(() => shownDates().length).toBeGreaterThan(0);
});

// The month does not turn at midnight: at 07:30 on 1 August the screen still opens July, at 08:00
// it opens August.
it.each([
  ["07:30", "2026-07-31"],
  ["08:00", "2026-08-31"],
])("at %s on the first it opens the month that ends on %s", async (time, lastDay) => {
  // The page's clock and the server get the same moment, or they could disagree about the month.
  const now = Date.parse(`2026-08-01T${time}:00+03:00`);
  startClock(now);
  await mountScreen("summary", "manager", { server: startInProcess({ now }) });
  expect(shownDates().at(-1)).toBe(lastDay);
});

it("on the 1st, while its first day runs, a month has no average day yet", async () => {
  const now = Date.parse("2026-08-01T20:00:00+03:00");
  startClock(now);
  await mountScreen("summary", "manager", { server: startInProcess({ now }) });
  // Shows that the day already has takings, so the missing average is not just the sign of an
  // empty month.
  expect(amountIn(footCell(1, "sum"))).toBeGreaterThan(0);
  expect(textOf("#summaryTable tfoot")).not.toContain("Среднее");
});

it("a quiet reload brings a new check in and leaves the scroll alone; an unchanged one touches nothing", async () => {
  const { server, reload } = await mountScreen("summary", "manager");
  const before = amountIn(dayCell(TEST_DATE, "sum"));
  // Today's row is brought to the middle with the next frame.
  await expect.poll(() => scroller().scrollTop).toBeGreaterThan(0);
  // A place that no automatic scroll would choose, so finding 7 again proves that the reload left
  // it alone.
  scroller().scrollTop = 7;
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(await reload()).toBe(true);
  expect([amountIn(dayCell(TEST_DATE, "sum")), scroller().scrollTop]).toEqual([before + 500, 7]);

  const changes: MutationRecord[] = [];
  const watch = new MutationObserver((records) => changes.push(...records));
  // Watches nodes, attributes and text below the table, so even a rewrite with equal content would
  // be recorded.
  watch.observe(find("#summaryTable"), { subtree: true, childList: true, attributes: true, characterData: true });
  // The items of the list are evaluated in order: the reload is finished before `changes` is
  // compared.
  expect([await reload(), changes]).toEqual([true, []]);
});

it("a month that is held for 20 seconds fails, and the retry brings it", async () => {
  // Date and timeouts are replaced, but `shouldAdvanceTime` lets them run on with real time, so
  // the mount and the polls still come to an end.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: TEST_NOW, shouldAdvanceTime: true });
  const { server } = await mountScreen("summary", "manager");
  const held = server.switches.hold(JUNE_READ);
  stepTo("2026-06");
  await held.hit;
  // July's rows are gone as soon as June is asked for, before any answer.
  expect([shownDates(), textOf("#summarySyncState")]).toEqual([[], "Обновляю данные…"]);
  await vi.advanceTimersByTimeAsync(20_000);
  await expect.poll(() => textOf("#summaryEmpty")).toContain("Месяц не ответил за 20 секунд. Повтори загрузку.");
  held.off();
  // The hold is off by now, so this second request is answered.
  find("#summaryEmpty [data-error-retry]").click();
  await expect.poll(() => shownDates()[0]).toBe("2026-06-01");
});

it("payouts that never answer do not keep the month away", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: TEST_NOW, shouldAdvanceTime: true });
  const { server } = await mountScreen("summary", "manager");
  const held = server.switches.hold({ method: "GET", path: "/api/regional-salary-marks" });
  // Counts the June reads that have a status, which means answered ones, not just those sent.
  const answered = () => server.switches.requests(JUNE_READ).filter(({ status }) => status).length;
  stepTo("2026-06");
  await held.hit;
  // Makes sure that the month itself has arrived and the payouts alone are outstanding before time
  // is moved on.
  await expect.poll(answered).toBe(1);
  await vi.advanceTimersByTimeAsync(8000);
  await expect.poll(() => shownDates()[0]).toBe("2026-06-01");
  // In place of the payouts the screen shows the share worked out from the month, and says so.
  expect(textOf("#summaryWarning")).toContain("Показана доля по расчёту месяца");
  held.off();
});

it("a late reply for the month that was left changes nothing", async () => {
  const { server } = await mountScreen("summary", "manager");
  // The reply for June is kept back until May is on the screen, so the answers come in the reverse
  // order of the questions.
  const late = server.switches.holdReply(JUNE_READ);
  stepTo("2026-06");
  await late.hit;
  stepTo("2026-05");
  await expect.poll(() => shownDates()[0]).toBe("2026-05-01");
  late.off();
  // Gives the late reply time to do its damage; without the pause the check could pass before it
  // arrived.
  await sleep(50);
  expect([shownDates()[0], find<HTMLSelectElement>("#summaryMonthSelect").value]).toEqual(["2026-05-01", "2026-05"]);
});

it("after a failed read, rows stay only for the same city and month", async () => {
  const { server, reload, selectCity, host } = await mountScreen("summary", "owner");
  stepTo("2026-06");
  await expect.poll(() => shownDates()[0]).toBe("2026-06-01");
  server.switches.refuse(MONTH_READ, 500, { ok: false, error: "База занята" });

  expect(await reload()).toBe(false);
  // June's 30 rows stay, because the failed read was for the same city and month.
  expect(shownDates()).toHaveLength(30);
  expect(textOf("#summaryWarning")).toContain("Обновление не подтверждено — показаны предыдущие данные");

  // The refusal still holds for the next city, and June's rows of the first one must not stand in
  // for it.
  await selectCity(host.state.cities[1]?.code ?? "");
  const told = "Не удалось загрузить Не удалось получить сводную таблицу города. База занята Повторить";
  await expect.poll(() => textOf("#summaryEmpty")).toBe(told);
  // With no rows left, the error takes the place of the table and the warning about older data is
  // hidden.
  expect([shownDates(), find("#summaryWarning").hidden]).toEqual([[], true]);
});

it("entering the route again returns to the current month", async () => {
  const { open } = await mountScreen("summary", "manager");
  stepTo("2026-06");
  await expect.poll(() => shownDates()[0]).toBe("2026-06-01");
  // The chosen June does not outlive the visit: opening starts from the running month, here July.
  await open("summary");
  expect(shownDates()[0]).toBe("2026-07-01");
});

it("a month without shifts is empty, not failed", async () => {
  await mountScreen("summary", "manager");
  stepTo("2026-08");
  await expect.poll(() => textOf("#summaryEmpty")).toBe("Месяц пуст За этот месяц ещё нет смен.");
  // The 31 days are still drawn as rows, but there is no footer.
  expect([shownDates().length, document.querySelector("#summaryTable tfoot")]).toEqual([31, null]);
});

it("a city that was read ahead shows at once, while it is read again", async () => {
  const { server, reload, selectCity, host } = await mountScreen("summary", "owner");
  const answered = () => server.switches.requests(MONTH_READ).filter(({ status }) => status).length;
  // One answered read for each city means that reading ahead is done.
  await expect.poll(answered).toBe(host.state.cities.length);
  // Its answer comes after theirs.
  await reload();
  const own = amountIn(footCell(1, "sum"));
  // With the new read held, whatever the next city shows can come from nowhere but the earlier
  // one.
  const again = server.switches.hold(MONTH_READ);
  server.switches.refuse({ path: "/api/regional-salary-marks" }, 500);
  await selectCity(host.state.cities[1]?.code ?? "");
  await again.hit;
  // Figures that differ from the first city's show that the change took place, not that the old
  // table was left standing.
  expect([amountIn(footCell(1, "sum")) !== own, find("#summaryWarning").hidden]).toEqual([true, true]);
  again.off();
  // Nor do the older figures stay because its payouts cannot be read.
  await expect.poll(() => textOf("#summaryWarning")).toContain("Показана доля по расчёту месяца");
});

it("a city that was changed while it was read is read again once another one is open", async () => {
  const { server, host, reload, selectCity } = await mountScreen("summary", "owner", { city: "severogorsk" });
  const own = { method: "GET", path: /^\/api\/summary\?.*city=severogorsk/ };
  const answered = () => server.switches.requests(MONTH_READ).filter(({ status }) => status).length;
  await expect.poll(answered).toBe(host.state.cities.length);
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  const late = server.switches.holdReply(own);
  // Not awaited yet, since its reply is held and waiting here would never end.
  const reloaded = reload();
  await late.hit;
  const spent = { city: "severogorsk", date: TEST_DATE, kind: "expense", amount: 700, category: "Прочее" };
  // The expense is entered while the reply is on its way, so that reply is older than the change
  // and cannot be kept as the city's figures.
  await host.transport.request("/api/expenses", { method: "POST", body: JSON.stringify(spent) });
  late.off();
  await reloaded;
  const before = server.switches.requests(own).length;
  await selectCity("primorsk");
  // Leaving the city brings one more read of it, counted from just before the switch.
  await expect.poll(() => server.switches.requests(own).length).toBe(before + 1);
});

it("without the network the saved month is shown as such and acknowledges no tick", async () => {
  const first = await mountScreen("summary", "manager");
  // The saved copy must exist before the network goes, or there would be nothing to show.
  await expect
    .poll(() => globalThis.TarkelOfflineReads?.getSaved("/api/summary?city=severogorsk&month=2026-07"))
    .toBeTruthy();
  const total = amountIn(footCell(1, "sum"));
  // A second mount on the same server starts at the settings, so the summary is first opened there
  // without a network.
  const { setOnline, open, reload } = await mountScreen("settings", "manager", { server: first.server });
  setOnline(false);
  await open("summary");
  expect(textOf("#summaryWarning")).toBe("Сохранённые данные · требуется связь для денежных действий");
  // The total is the same, yet the reload answers false: a saved copy does not count as a
  // confirmed read.
  expect([amountIn(footCell(1, "sum")), await reload()]).toEqual([total, false]);
  setOnline(true);
  expect([await reload(), find("#summaryWarning").hidden]).toEqual([true, true]);
});

it.each([
  ["a saved copy from the future", { offlineSavedAt: TEST_NOW * 2 }, "Некорректная дата сохранённой сводной"],
  ["another month", { month: "2026-06" }, "Сводная недоступна"],
])("%s is not shown", async (_case, fields, message) => {
  const server = startInProcess();
  // The answer is a success by status and by `ok`, so it is the content alone that has to be
  // turned down.
  server.switches.refuse(MONTH_READ, 200, { ok: true, days: [{ date: TEST_DATE, sum: 1 }], ...fields });
  const { toasts } = await mountScreen("summary", "manager", { server });
  // The message stands in the page itself; no toast repeats it.
  expect([shownDates(), toasts]).toEqual([[], []]);
  await expect.element(page.getByText(message)).toBeVisible();
});

it("a sign-in page is not saved as the CSV", async () => {
  const { server, toasts } = await mountScreen("summary", "manager");
  // The export still answers, but with content that is not the promised file.
  server.switches.garble({ path: "/api/export/summary.csv" });
  find("[data-sumb-csv]").click();
  await expect.poll(() => toasts.at(-1)).toBe("Сервер не вернул файл заявленного формата");
});

it("a backup that the server packs for half a minute is waited for", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: TEST_NOW, shouldAdvanceTime: true });
  const saved: string[] = [];
  // The download link's click is replaced, so nothing is saved and the file name can be read.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  const { server } = await mountScreen("summary", "owner");
  const packing = server.switches.hold({ path: /^\/api\/export\/backup/ });
  find("#summaryBackup").click();
  await packing.hit;
  // Longer than the 20 seconds after which a month's read is given up, so the backup must have
  // more time than that.
  await vi.advanceTimersByTimeAsync(31_000);
  packing.off();
  await expect.poll(() => saved).toEqual(["tarkel-backup_2026-07.json.gz"]);
});

it("columns are hidden, moved and reset, and the choice outlives the page", async () => {
  const { server } = await mountScreen("summary", "manager");
  const usual = headings();
  const item = (key: string) => find(`.colcfg-item[data-col="${key}"]`);
  // The drag is made from two bare events, the start on one item and the drop on another.
  const drag = (key: string, onto: string) => {
    item(key).dispatchEvent(new DragEvent("dragstart", { bubbles: true }));
    item(onto).dispatchEvent(new DragEvent("drop", { bubbles: true }));
  };
  await userEvent.click(find("#summaryLayoutButton"));
  find('[data-column-shown="addons"]').click();
  drag("transfer", "sum");
  // Dropping onto the date must not push it from first place; the order below still begins with
  // it.
  drag("net", "date");

  // A new mount has to find the choice in what the browser stored.
  await mountScreen("summary", "manager", { server });
  expect(headings().slice(0, 4)).toEqual(["date", "transfer", "sum", "addonSalary"]);
  find("[data-colcfg-reset]").click();
  expect(headings()).toEqual(usual);
});

it("a column that was unticked where there is little room leaves the others to the width", async () => {
  await page.viewport(1900, 900);
  const { server } = await mountScreen("summary", "manager");
  const all = headings();
  await page.viewport(1010, 720);
  // Fewer columns at this width prove that some were left out for lack of room before one is
  // unticked.
  await expect.poll(() => headings().length).toBeLessThan(all.length);
  find('[data-column-shown="exits"]').click();
  await page.viewport(1900, 900);
  await mountScreen("summary", "manager", { server });
  // Just the unticked column is missing again, so those dropped for width were not stored as
  // hidden.
  await expect.poll(headings).toEqual(all.filter((key) => key !== "exits"));
});

it("stored columns that are unknown, or that hide the date, do no harm", async () => {
  const { server } = await mountScreen("summary", "manager");
  // An unknown key, the date out of its place and the date hidden, all in one stored value.
  localStorage.setItem("tk:sumcols", JSON.stringify({ order: ["gone", "net", "date"], hidden: ["date", "sum"] }));
  await mountScreen("summary", "manager", { server });
  // The date comes first in spite of both entries, "gone" is skipped, `net` follows as stored, and
  // `addons` is next because `sum` is hidden.
  expect(headings().slice(0, 3)).toEqual(["date", "net", "addons"]);
});

it.each([
  ["owner", "dir", '[data-ddbt-view="finance"]', "#dirbViews [aria-selected=true]"],
  ["regional", "regional", '[data-reg-view="transfers"]', "#regionalBar [aria-selected=true]"],
])("«Планы городов» leads the %s to the plans, whatever was open there last", async (login, place, other, chosen) => {
  const { open } = await mountScreen(place, login);
  // Another view is opened first, so a place that merely restored the last one would fail below.
  find(other).click();
  await expect.poll(() => find(chosen).textContent).not.toContain("Планы");
  await open("summary");
  // Follows the address of the link itself, which has to name the plans for either role.
  await open(find<HTMLAnchorElement>(".summary-plans").hash);
  expect(find(chosen).textContent).toContain("Планы");
});
