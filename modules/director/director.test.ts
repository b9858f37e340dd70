/*
 * Mounts the director's screen in a browser against an in-process server, and compares what is
 * drawn with figures that the same server gives through its API. A test usually opens a view,
 * waits by polling until its text has arrived, and only then acts or reads. The server's switches
 * move its clock, hold or refuse single requests and deliver new checks, so that loading and
 * failure can be watched. The fixed dates belong together: the summary is watched on 16 July, and
 * the day examined is the finished one before it.
 */
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DirectorSummary } from "../../contracts/director";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { sumOf } from "../../lib/domain/money";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";
import { startClock } from "../../tests/support/running-clock";
import { DIR_BLOCKS } from "./overview/rail";

const YESTERDAY = "2026-07-15";
const ROW = `#dirbList tr[data-date="${YESTERDAY}"]`;
/**
 * The drawer is matched only as the very next sibling of the day's row, so a drawer of another day
 * cannot answer for it.
 */
const DRAWER = `${ROW} + .ledger-drawer`;
const TURNOVER = '[data-dirb-value-key="hero.turnover"]';

/**
 * Every run of white space, no-break spaces included, becomes one plain space. A missing element
 * reads as an empty text, so a poll can wait for it to appear.
 */
function textOf(selector: string): string {
  return (document.querySelector(selector)?.textContent ?? "").replace(/\s+/g, " ").trim();
}

/**
 * Takes the first number of the text: «12 345 ₽» gives 12345. A minus before it is dropped, and a
 * text without digits gives NaN, which fails a comparison with a real amount.
 */
function amountIn(selector: string): number {
  return Number(/\d[\d ]*/.exec(textOf(selector))?.[0].replaceAll(" ", ""));
}

async function showView(view: string): Promise<void> {
  find(`[role=tab][data-ddbt-view=${view}]`).click();
  await expect.poll(() => textOf("#dirbSyncState")).toMatch(/^Обновлено/);
}

/**
 * Returns only when the month's comparison and the table's tools are drawn. Tests that compare the
 * board's text before and after an action would otherwise see these late arrivals as changes.
 */
async function openSummary(login = "owner") {
  const screen = await mountScreen("dir", login);
  // A whole minute lies ahead, so only the test itself moves the observation.
  screen.server.switches.setClock("2026-07-16T18:43:00+03:00");
  await showView("summary");
  await expect.poll(() => textOf("#dirbHero .dhc-delta")).toMatch(/%/);
  // The table's tools come with a file of their own.
  await expect.poll(() => textOf(".tk-board[data-tk-board=dir]")).toContain("Колонки");
  return screen;
}

async function openYesterday(): Promise<void> {
  find(ROW).click();
  await expect.poll(() => textOf(DRAWER)).toContain("День сети");
}

/**
 * Reads as the owner whoever is signed in on the screen, so the expected figures do not depend on
 * the login under test.
 */
async function monthOn(server: InProcessServer): Promise<DirectorSummary> {
  return (await server.api("owner").get<DirectorSummary>("/api/dir-summary?month=2026-07")).body;
}

test("the board begins on «Планы» without a read of the month, and after a reload on the view that was open last", async () => {
  const { server } = await mountScreen("dir", "owner");
  await expect.poll(() => textOf("#dirNetworkHost")).toContain("Собрано сейчас");
  // This must be checked before another view is opened, as that is what brings the month's read.
  expect(server.switches.requests({ path: /dir-/ })).toEqual([]);
  await showView("cities");

  // Mounting again on the same server plays the reload. The sections of the closed views are still
  // found in the page, so it is their visibility that tells the views apart.
  await mountScreen("dir", "owner", { server });
  const sections = ["#dirNetworkHost", "#dirbHero", "#dirbExpenseSplit", "#dirbRace", "#dirbCitySum"];
  expect(sections.filter((section) => find(section).checkVisibility())).toEqual(["#dirbRace", "#dirbCitySum"]);
});

test.each(["owner", "observer"])(
  "for %s a day is the sum of the rouble cities' own summaries everywhere",
  async (login) => {
    const { server } = await openSummary(login);
    // The expected sum is built from each city's own summary and not from the director's one, so
    // that the two ways of counting check each other. A city without that date adds 0.
    const own = await Promise.all(
      (await monthOn(server)).cities.map(async (city) => {
        const address = `/api/summary?city=${city}&month=2026-07`;
        const { days } = (await server.api("owner").get<{ days: { date: string; sum: number }[] }>(address)).body;
        return days.find(({ date }) => date === YESTERDAY)?.sum ?? 0;
      }),
    );
    await openYesterday();
    // The same turnover is read in three places: the day's row, the second tile of its drawer and,
    // after the change of view, the cities' table.
    const shown = [amountIn(`${ROW} [data-col=oborot]`), amountIn(`${DRAWER} .tile:nth-child(2) .figure`)];
    await showView("cities");
    shown.push(amountIn(`#dirbCitySum tr[data-date="${YESTERDAY}"] [data-col=day]`));

    expect(shown).toEqual(Array(3).fill(sumOf(own, Number)));
    // Without this the comparison above would also pass if every figure were 0.
    expect(shown[0]).toBeGreaterThan(0);
    expect(amountIn(".dirb-race-total")).toBe(amountIn(TURNOVER));
    expect(["#dirbRace", "#dirbCitySum", DRAWER].map(textOf).join()).not.toContain("Аксай");
    expect(textOf("#dirFlags")).toBe("Валюта городов разная: RUB, KZT. Суммы не складываются без курса.");
  },
);

test("beside the cities' different currencies the board names the days without takings", async () => {
  const server = startInProcess();
  // The day is emptied before the screen is mounted, so the first read already finds it without
  // takings. Both the entered revenue and the sales are cleared.
  for (const shift of dayOf(cityByCode(server.world, "severogorsk"), YESTERDAY).shifts) {
    shift.fields.revenue = 0;
    shift.sales = [];
  }
  await mountScreen("dir", "owner", { server });
  find("[role=tab][data-ddbt-view=summary]").click();
  await expect.poll(() => textOf("#dirFlags")).toMatch(/^Валюта городов разная: .+ Нет данных по: Северогорск/);
});

test("the rail's lines of the expense add up to its headline", async () => {
  const summary = await monthOn(startInProcess());
  const block = DIR_BLOCKS.find(({ key }) => key === "expenses");
  // The block is drawn into a detached element from the month's data alone, so no screen has to be
  // mounted.
  const place = document.createElement("div");
  patch(place, block?.render({ summary, previous: undefined, today: "2026-07-16", compares: false }) ?? html``);
  // Everything except digits is removed, so «1 200 ₽» becomes 1200. A minus would be lost as well,
  // which limits this to amounts that are not negative.
  const amounts = [...place.querySelectorAll("b")].map(({ textContent }) => Number(textContent?.replace(/\D/g, "")));
  // Makes sure that the referral bonus takes part in the sum. At 0, a missing line for it would go
  // unnoticed.
  expect(summary.kpis.referralBonus).toBeGreaterThan(0);
  expect(sumOf(amounts, Number)).toBe(summary.kpis.totalExpense);
});

test("the hero compares the owner's running month with the same finished days of the month before", async () => {
  const { server } = await openSummary();
  const [now = 0, before = 1] = await Promise.all(
    ["2026-07", "2026-06"].map(async (month) => {
      const { days } = (await server.api("owner").get<DirectorSummary>(`/api/dir-summary?month=${month}`)).body;
      // Days 01 to 15 count in both months, because the 16th is still running. The day has two
      // digits, so comparing it as text keeps the order.
      return sumOf(days, ({ date, shareOwner = 0 }) => (date.slice(8) <= "15" ? shareOwner : 0));
    }),
  );
  const change = Math.round(((now - before) / before) * 100);
  const changes = [...document.querySelectorAll("#dirbHero .change")].map(({ textContent }) => textContent);
  // With 110 now and 100 before, the change is 10 and the text «▲10%». A change that rounds to 0
  // has no arrow.
  const arrow = change ? (change < 0 ? "▼" : "▲") : "";
  expect(changes[2]?.replace(/\s/g, "")).toBe(`${arrow}${Math.abs(change)}%кпрошломумесяцу`);
});

test("the tenge city as the current one changes no figure", async () => {
  const { server, selectCity } = await openSummary();
  await openYesterday();
  const figures = () => textOf(".tk-board[data-tk-board=dir]");
  const before = figures();
  const abroad = (await monthOn(server)).byCity.find(({ currencyCode }) => currencyCode === "KZT");
  // The sync line already says «Обновлено» before the city changes, so waiting for it alone would
  // pass at once. The growing number of reads shows that the new city's data was really asked for.
  const reads = server.switches.requests({ path: "/api/dashboard" }).length;
  await selectCity(abroad?.city ?? "");
  await expect.poll(() => server.switches.requests({ path: "/api/dashboard" }).length).toBeGreaterThan(reads);
  await expect.poll(() => textOf("#dirbSyncState")).toMatch(/^Обновлено/);
  expect(figures()).toBe(before);
  expect(before).not.toContain("₸");
});

test("an opened day hides none of its figures", async () => {
  // Registered before the size changes, so the viewport is restored even if the test fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(1150, 800);
  await openSummary();
  await openYesterday();
  const { scrollWidth, clientWidth } = find(`${DRAWER} .strip`);
  // A strip whose content is wider than itself would have a larger scroll width, so equal widths
  // mean that nothing is pushed out sideways.
  expect(scrollWidth).toBe(clientWidth);
});

test("an unchanged minute touches no figure, and a check marks those that it changed", async () => {
  const { server, reload } = await openSummary();
  const { switches } = server;
  await openYesterday();
  const touched: MutationRecord[] = [];
  // The observer starts after the drawer has opened, so it records only what the reload does to
  // the page.
  const observer = new MutationObserver((records) => touched.push(...records));
  observer.observe(find(".dirb-month"), { subtree: true, childList: true, characterData: true });
  switches.setClock("2026-07-16T18:44:00+03:00");
  expect(await reload()).toBe(true);
  // `takeRecords` adds the changes that are queued but not yet handed to the callback. Without
  // them a late change could be missed.
  expect([...touched, ...observer.takeRecords()]).toEqual([]);
  observer.disconnect();

  const before = amountIn(TURNOVER);
  const drawer = textOf(DRAWER);
  // With the finance read held back, the new check can reach the month's turnover but not the
  // drawer, which has to keep its earlier text meanwhile.
  switches.hold({ path: "/api/dashboard" });
  switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  expect(amountIn(TURNOVER)).toBe(before + 500);
  expect(textOf(DRAWER)).toBe(drawer);
  expect(find(TURNOVER).className).toBe("is-value-changed");
  // A figure that the check did not touch must stay without the mark.
  expect(find('[data-dirb-value-key="strip.addons"]').className).toBe("");
});

test("a day whose finance fails shows the sheet's turnover, and is read again when it is reopened", async () => {
  const { server } = await openSummary();
  const refusal = server.switches.refuse({ path: "/api/dashboard" }, 500);
  find(ROW).click();
  await expect.poll(() => textOf(DRAWER)).toMatch(/Финансовая разбивка не загрузилась.*Северогорск/);
  refusal.off();
  // This click folds the failed day. The one inside `openYesterday` opens it again, now that the
  // refusal is off, and so brings the second read.
  find(ROW).click();
  await openYesterday();

  await userEvent.click(find(`${DRAWER} [data-dirb-metric=transfer]`));
  expect(textOf(`${DRAWER} .dirb-day-leader`)).toContain("Лидер · Отправка");
  expect(document.activeElement).toBe(find(`${DRAWER} [data-dirb-metric=transfer]`));
  expect(localStorage.getItem("tq:dirb:drillmetric")).toBe("transfer");
});

test("another month shows none of this one's figures while it loads, and has a note of its own", async () => {
  const { server } = await openSummary();
  await userEvent.fill(find("#dirRail .dash-note"), "Купить бумагу");
  expect(find("[data-dirb-next]").matches(":disabled")).toBe(true);
  // Holding the read keeps the page in its loading state long enough to look at it. The hero and
  // the list must be empty by then, not filled with July's figures.
  const held = server.switches.hold({ path: /dir-summary\?month=2026-06/ });
  await userEvent.click(find("[data-dirb-prev]"));
  expect([textOf("#dirbLoadingTitle"), textOf("#dirbHero"), textOf("#dirbList")]).toEqual([
    "Загружаю Июнь 2026",
    "",
    "",
  ]);
  held.off();
  await expect.poll(() => textOf("#dirbStrip")).toMatch(/итог|выполнено/);
  // June shows an empty note, and the return to July brings back the text typed there, so the two
  // months do not share one.
  expect(textOf("#dirRail .dash-note")).toBe("");

  await userEvent.click(find("[data-dirb-next]"));
  await expect.poll(() => textOf("#dirRail .dash-note")).toBe("Купить бумагу");
});

test("after a denial no figure is left, in the hidden views either", async () => {
  const { server, reload } = await openSummary();
  await showView("cities");
  server.switches.refuse({ path: "/api/dir-summary" }, 403, { ok: false, error: "Недостаточно прав" });
  await reload();
  // «Планы» reads for itself, under a right of its own.
  document.querySelector("#dirPage .network")?.remove();
  // Matches any rouble amount left in the page's text. The text of hidden views is included, as
  // `textContent` does not depend on visibility.
  expect(textOf("#dirPage")).not.toMatch(/\d\s₽/);
  expect(textOf("#dirbLoadingTitle")).toBe("Не удалось загрузить Июль 2026");
});

test("on the 1st, while its first day runs, a month has no average day yet", async () => {
  // The browser's clock and the server's get the same moment. At 20:00 on the 1st there are
  // takings already, but no finished day to average.
  const now = Date.parse("2026-08-01T20:00:00+03:00");
  startClock(now);
  await mountScreen("dir", "owner", { server: startInProcess({ now }) });
  await showView("summary");
  // The fact has to begin with a digit other than 0, so the dash for the average cannot come from
  // an empty month.
  await expect.poll(() => textOf("#dirRail [data-rblock=forecast]")).toMatch(/Факт ?[1-9].*Средний день ?—/);
  expect(textOf("#dirPage")).not.toMatch(/средний день ?0/i);
});

test("the switch beside the rail compares with the previous month and is remembered", async () => {
  await openSummary();
  expect(textOf("[data-rblock=compare]")).toContain("Включи «± прошлый месяц»");
  find("#dirCompare").click();
  expect(textOf("[data-rblock=compare]")).toMatch(/Сравнение · Июнь 2026.*Оборот.*₽ −\d+%/);
  expect(localStorage.getItem("tq:dir:compare")).toBe("1");
});

test("on a phone no city's column is cut by those that stay, wherever the finger leaves them", async () => {
  await page.viewport(360, 740);
  onTestFinished(() => page.viewport(1440, 900));
  await mountScreen("dir", "owner");
  find("[role=tab][data-ddbt-view=cities]").click();
  await expect.poll(() => textOf("#dirbCitySum")).toContain("Общая сумма");
  const scroller = find("#dirbCitySum .table-wrap");
  // The column is matched by the beginning of its name, so "city:" gives the header cells of all
  // the cities at once.
  const edges = (column: string) =>
    [...scroller.querySelectorAll(`.ledger-head > [data-col^="${column}"]`)].map((head) =>
      head.getBoundingClientRect(),
    );
  // Gives the share of each city's column seen between the date column and the day column. If
  // these leave 80 to 280 free, a column from 40 to 140 shows (140 - 80) / 100 = 0.6. A column
  // wholly outside would come out negative and is set to 0.
  const shown = () => {
    const [from, to] = [edges("date")[0]?.right ?? 0, edges("day")[0]?.left ?? 0];
    return edges("city:").map(({ left, right }) => {
      const part = (Math.min(right, to) - Math.max(left, from)) / (right - left);
      return Math.round(Math.max(0, part) * 10) / 10;
    });
  };
  const seen: number[][] = [];
  // The last offset lies beyond the end, so the browser stops at the furthest position. Wherever
  // the scrolling begins, exactly two cities must be left whole and the others fully hidden.
  for (const left of [0, 60, 130, 999]) {
    scroller.scrollTo({ left });
    await expect.poll(() => shown().filter((part) => part > 0)).toEqual([1, 1]);
    seen.push(shown());
  }
  expect(seen[3]).toEqual([0, 0, 1, 1]);
  // A city's name is neither torn nor cut.
  const names = [...scroller.querySelectorAll<HTMLElement>(".dirb-csm-city")];
  // A range over text yields a rectangle for each line it occupies, so more than one means that
  // the name was broken.
  const linesOf = (name: HTMLElement) => {
    const range = document.createRange();
    range.selectNodeContents(name.lastChild ?? name);
    return range.getClientRects().length;
  };
  expect(names.filter((name) => linesOf(name) > 1 || name.scrollWidth > name.clientWidth)).toEqual([]);
});

test.each([
  ["expense", "#dirExpenseAmount"],
  ["settle", "[data-dirb-settle-input]"],
])("the add menu's «%s» leads from «Планы» to its field", async (choice, field) => {
  await mountScreen("dir", "owner");
  find("#dirbAddBtn").click();
  await userEvent.click(find(`[data-add-choice=${choice}]`));
  // Polled, because the field gets the focus only after the view has changed from «Планы».
  await expect.poll(() => document.activeElement?.matches(field)).toBe(true);
});
