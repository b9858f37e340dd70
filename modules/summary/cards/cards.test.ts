/*
 * Drives the card form of the summary screen in a browser against an in-process server, and checks
 * the day rows, their drawers, the cell sums, the forecast and the race between cities. Most tests
 * start with mountCards; those about the first sight of today mount the screen themselves. Tests
 * change the server's data directly or make its answers fail or wait, then compare the page before
 * and after. A refusal or a hold has to be set before the action that reads, and lifted before the
 * recovery is checked.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SummaryMonthPayload } from "../../../contracts/summary";
import { sleep } from "../../../lib/async";
import { sumOf } from "../../../lib/domain/money";
import { expensesOf } from "../../../server/expenses/records";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { amountIn, find, findAll, MONTH_READ, textOf } from "../summary.fixture";

const rowOf = (date: string) => find(`#sumbList tr[data-date="${date}"]`);
const drawerOf = (date: string) => find(`#sumbList [data-key="${date} drawer"]`);
const cellOf = (date: string, figure: string) => find(`[data-cell="${date} ${figure}"]`);
/**
 * Opens a closed day and closes an open one, so two calls on an open day close it and open it
 * anew.
 */
const toggle = (date: string) => userEvent.click(find("[data-sumb-toggle]", rowOf(date)));
/**
 * Looks only for the absence of the loading text, so it says something only after a click that
 * opens a day.
 */
const hasLoaded = () => !textOf("#sumbList").includes("Загружаю");

/** Everybody's place and currency. */
const race = () =>
  findAll("[data-sumb-race-city]").map((row) => textOf(".ranked-place", row) + textOf(".ranked-value", row).at(-1));

/**
 * The screen opens as a table unless the board is stored as the chosen form, hence the click.
 */
async function mountCards(login = "manager", city = "severogorsk") {
  const mounted = await mountScreen("summary", login, { city });
  await userEvent.click(find('[data-presentation="board"]'));
  return mounted;
}

/**
 * Returns the server's own object, not a copy, so whatever a test changes on it shows in later
 * answers.
 */
function cityOf({ world }: InProcessServer) {
  const city = [...world.cities.values()].find(({ code }) => code === "severogorsk");
  if (!city) throw new Error("The seed has no severogorsk");
  return city;
}

/**
 * Writes into the server's records past its API, so the page hears nothing and sees the cost only
 * at its next read. The record is approved and counts in the day's expense. Its id is fixed, so
 * one test should call this only once.
 */
function spend(server: InProcessServer, date: string, amount: number): void {
  const record = {
    id: "late",
    kind: "expense",
    date,
    amount,
    category: "Такси",
    comment: "",
    approval: "approved",
  } as const;
  expensesOf(cityOf(server)).push({
    ...record,
    hiringSourceCode: "",
    hiringCampaign: "",
    files: [],
    createdAt: 0,
    createdBy: "",
  });
}

test("a running month is toned by where its pace leads, as on the target's card", async () => {
  await mountCards();
  const hero = find("#sumbStrip .tile-hero");
  await expect.poll(() => textOf(".change", hero)).toBe("52%");
  // Read after the percentage has appeared, so that the chip and the tone belong to the finished
  // card.
  expect([textOf(".chip", hero), find(".change", hero).className]).toEqual([
    expect.stringContaining("опережаем"),
    "change tone-good",
  ]);
});

test("«Развернуть все» shows shifts and expense lines that add up to every row", async () => {
  const { server } = await mountCards();
  // Closed days keep the rates of their time, today takes the new ones, and the page knows only the old.
  const city = cityOf(server);
  // Set after the mount, because the page must already hold the old rates when the server starts
  // to use the new one.
  city.salaryRates = { ...city.salaryRates, tiers: { ...city.salaryRates.tiers, Ш: [0.2] } };
  await userEvent.click(find("[data-sumb-expand-all]"));
  await expect.poll(hasLoaded).toBe(true);
  const { days } = (await server.api("manager").get<SummaryMonthPayload>("/api/summary?city=severogorsk")).body;
  // The first 16 days run to 16 July, the last day that has a row while the days to come are
  // folded.
  const worked = days.slice(0, 16);

  const shown = worked.map(({ date }) => {
    // Adds up the lines inside one drawer, so a line that is missing or stands twice breaks the
    // match with its row.
    const total = (selector: string) => sumOf(findAll(selector, drawerOf(date)), amountIn);
    return [total(".sumb-shift .sumb-amount"), total(".sumb-pay .muted"), total(".sumb-expense .sumb-amount")];
  });
  // Advertising is listed among the expense lines, while the payload keeps it apart, so the two
  // are added for the comparison.
  expect(shown).toEqual(worked.map((day) => [day.baseSum, day.basePhotoSalary, day.expense + day.adExpense]));
  expect(textOf(".is-pending", drawerOf("2026-07-14"))).toContain("на одобрении");
  expect(textOf(".sumb-expense", drawerOf("2026-07-14"))).toMatch(/^Расход Ад/);

  expect(textOf("[data-sumb-expand-all]")).toBe("Свернуть все");
  await userEvent.click(find("[data-sumb-expand-all]"));
  // Folding must remove the drawers from the page, not merely hide them.
  expect(findAll(".ledger-drawer")).toEqual([]);
});

test.each([
  [390, 844],
  [1280, 720],
])("at %i×%i today is in sight at opening, and its day opens there, under its own row", async (width, height) => {
  await page.viewport(width, height);
  // Restores the size even when an expectation fails, so later tests do not inherit a small
  // window.
  onTestFinished(() => page.viewport(1440, 900));
  const { server } = await mountScreen("summary", "owner", { city: "severogorsk" });
  // With the board stored as the chosen form, the second mount on the same server opens straight
  // into it. That tests the opening itself, not a switch from the table.
  localStorage.setItem("tk:presentation:summary", "board");
  await mountScreen("summary", "owner", { city: "severogorsk", server });
  const boxOf = (element: HTMLElement) => element.getBoundingClientRect();
  const scroller = () => boxOf(find("#sumbList .table-wrap"));
  // The row must end above the lower edge of the list and that of the window, whichever is higher.
  expect(boxOf(rowOf(TEST_DATE)).bottom).toBeLessThanOrEqual(Math.min(scroller().bottom, height));
  // A plain click() does not scroll its target into view, so the positions measured afterwards are
  // the page's own doing.
  find("[data-sumb-toggle]", rowOf(TEST_DATE)).click();
  await expect.poll(hasLoaded).toBe(true);
  // The visible height of the drawer is the highest of three lower edges minus the drawer's top. A
  // drawer from 400 to 900 in a list that ends at 700 and a window of 720 shows 300, more than the
  // quarter of 180.
  const seen = Math.min(boxOf(drawerOf(TEST_DATE)).bottom, scroller().bottom, height) - boxOf(drawerOf(TEST_DATE)).top;
  expect([boxOf(rowOf(TEST_DATE)).top >= 0, seen > height / 4]).toEqual([true, true]);
});

test("the cards that take the table's place show today in their list, and leave the page where it is", async () => {
  await page.viewport(1280, 600);
  onTestFinished(() => page.viewport(1440, 900));
  await mountScreen("summary", "owner", { city: "severogorsk" });
  // The table form has no such list, so the cards are first drawn by the switch below.
  expect(findAll("#sumbList .table-wrap")).toEqual([]);
  await userEvent.click(find('[data-presentation="board"]'));
  const list = find("#sumbList .table-wrap").getBoundingClientRect();
  expect(rowOf(TEST_DATE).getBoundingClientRect().bottom).toBeLessThanOrEqual(list.bottom);
  // Today has to be reached by scrolling the list alone; the window stays at its top.
  expect(scrollY).toBe(0);
});

test("beside a laptop's wide sidebar a day's row fits, with its note", async () => {
  await page.viewport(1280, 720);
  onTestFinished(() => page.viewport(1440, 900));
  await mountCards("owner");
  const { scrollWidth, clientWidth } = find("#sumbList .table-wrap");
  // Equal widths mean that nothing scrolls sideways. The exact number also fixes the room left
  // beside the sidebar, so a change of either shows here.
  expect([scrollWidth, clientWidth]).toEqual([1008, 1008]);
});

test("three Ctrl-clicked cells show their sum, open no day, and the sum follows a new check", async () => {
  const { server, reload } = await mountCards();
  // Three different figures on three different days, so the sum is not tied to one row or one
  // column.
  const cells = [cellOf("2026-07-07", "net"), cellOf("2026-07-15", "transfer"), cellOf("2026-07-16", "photoSalary")];
  for (const cell of cells) await userEvent.click(cell, { modifiers: ["Control"] });
  const sum = sumOf(cells, amountIn);
  // The empty list proves that a Ctrl-click on a row does not also open its drawer.
  expect([amountIn(find("#sumbSumBar b")), findAll(".ledger-drawer")]).toEqual([sum, []]);
  expect(textOf("#sumbSumBar")).toMatch(/^Σ.* 3 ячейки · среднее/);

  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  // The cells were found before the reload and are still read here, so the repaint has to update
  // these elements and not replace them.
  expect(sumOf(cells, amountIn)).toBeGreaterThan(sum);
  expect(amountIn(find("#sumbSumBar b"))).toBe(sumOf(cells, amountIn));

  // After this press a plain click works as a Ctrl-click did: it takes the chosen cell out, and 3
  // become 2.
  await userEvent.click(find("[data-sumb-sum]"));
  await userEvent.click(cellOf("2026-07-07", "net"));
  expect(textOf("#sumbSumBar")).toContain("2 ячейки");
  // Sooner it would be the second half of a double click.
  await sleep(400);
  // The second press ends the choosing and clears the bar.
  await userEvent.click(find("[data-sumb-sum]"));
  expect(textOf("#sumbSumBar")).toBe("");
});

test("an open day keeps its lines until those of a quiet reload arrive", async () => {
  const { server, reload } = await mountCards();
  await toggle("2026-07-14");
  await expect.poll(hasLoaded).toBe(true);
  const before = textOf(drawerOf("2026-07-14"));

  spend(server, "2026-07-14", 777);
  // Holds the reads that bring the lines, so the reload stops halfway. Waiting for the hit makes
  // sure the request is out before the old text is compared; the reload itself can be awaited only
  // after the hold is lifted.
  const held = server.switches.hold({ path: /^\/api\/(expenses|work-day\/range)/ });
  const tick = reload();
  await held.hit;
  expect(textOf(drawerOf("2026-07-14"))).toBe(before);
  held.off();
  await tick;
  expect(textOf(drawerOf("2026-07-14"))).toMatch(/Такси.*777/);

  // The city's whole book is not fetched for every check.
  const bookReads = () => server.switches.requests({ path: "/api/expenses" }).length;
  const readBefore = bookReads();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  expect(bookReads()).toBe(readBefore);
});

// The last pattern matches the query, so only reads with kind=ad fail, and the message then speaks
// of an incomplete list, not of a failed one.
test.each([
  [/work-day\/range/, "Не удалось загрузить выходы."],
  [/api\/expenses/, "Не удалось загрузить строки расходов."],
  [/kind=ad/, "Не все расходы загружены."],
])("a failed read of %s is said in the drawer, and opening the day again repeats it", async (path, text) => {
  const { server } = await mountCards();
  const fault = server.switches.refuse({ path }, 400);
  await toggle("2026-07-14");
  await expect.poll(() => textOf(drawerOf("2026-07-14"))).toContain(text);
  fault.off();
  // The first toggle closes the failed day, the second opens it and so reads again, now without
  // the fault.
  await toggle("2026-07-14");
  await toggle("2026-07-14");
  await expect.poll(() => textOf(drawerOf("2026-07-14"))).toMatch(/Расход Ад.*на одобрении/);
  expect(textOf(drawerOf("2026-07-14"))).not.toContain(text);
});

test("a burst of expense notices causes one read, and no lines stand beside the month until it is confirmed", async () => {
  const { server, reload } = await mountCards();
  await toggle("2026-07-14");
  await expect.poll(hasLoaded).toBe(true);
  const before = amountIn(cellOf("2026-07-14", "expense"));
  const notice = (eventId: string, month = "2026-07") => ({
    type: "expense-mutated",
    eventId,
    scopes: [{ city: "severogorsk", month }],
  });
  const announce = (detail: object) => dispatchEvent(new CustomEvent("tarkel:expense-mutated", { detail }));

  // A notice about another month must leave the open July day as it stands.
  announce(notice("june", "2026-06"));
  expect(textOf(drawerOf("2026-07-14"))).toContain("на одобрении");

  spend(server, "2026-07-14", 777);
  // With the summary refused the new total cannot be confirmed, which keeps the drawer in its
  // waiting state long enough to be seen.
  const fault = server.switches.refuse({ path: "/api/summary" }, 400);
  announce(notice("one"));
  announce(notice("two"));
  // Checked without waiting: the old lines must go at the notice itself, not when the read ends.
  expect(textOf(drawerOf("2026-07-14"))).toContain("Подтверждаю обновлённые расходы…");
  await expect.poll(() => textOf(drawerOf("2026-07-14"))).toContain("Не удалось подтвердить итог месяца.");
  // Two notices came in a row, yet the server was asked once.
  expect(fault.hits).toBe(1);

  fault.off();
  await reload();
  // This event id was already announced, so its repeat must not withdraw the lines that the reload
  // has just confirmed.
  announce(notice("two"));
  expect(textOf(drawerOf("2026-07-14"))).toMatch(/Такси.*777/);
  expect(amountIn(cellOf("2026-07-14", "expense"))).toBe(before + 777);
});

test("no day is called unsent until the marks are read", async () => {
  const { server } = await mountCards();
  const transfer = () => textOf('[data-rblock="transfer"] .note');
  expect(transfer()).toMatch(/^⚠ не отмечено \d+ д/);
  expect(find(".is-unsent", rowOf("2026-07-15")).title).toBe("Отправка не отмечена");

  // While the marks are held the page cannot know what was sent, so it must show a dash and mark
  // no row, instead of counting every day as unsent.
  const held = server.switches.hold({ path: "/api/shipment-marks" });
  await userEvent.click(find('[data-month="2026-06"]'));
  await held.hit;
  await expect.poll(transfer).toBe("—");
  expect(findAll("#sumbList .is-unsent")).toEqual([]);
  held.off();
  await expect.poll(transfer).not.toBe("—");
});

test("days to come are folded, unless money is booked on them", async () => {
  const { server, reload } = await mountCards();
  // The booked day lies beyond today, so its row must follow that of 16 July directly, with 17 to
  // 24 July still folded.
  spend(server, "2026-07-25", 300);
  await reload();
  expect(
    findAll(".sumb-trow")
      .map(({ dataset }) => dataset.date)
      .slice(-2),
  ).toEqual(["2026-07-16", "2026-07-25"]);
  await userEvent.click(find("[data-sumb-future]"));
  // Unfolded, the list has a row for each of July's 31 days.
  expect(findAll(".sumb-trow")).toHaveLength(31);
});

test("only the running decade is forecast, by the server as the month is", async () => {
  const { server } = await mountCards();
  // The running decade is recognised by its chip; 16 July falls into the second one, from the 11th
  // to the 20th.
  const [running] = findAll(".sumb-decade:has(.chip)");
  const { body } = await server.api("manager").get("/api/targets?city=severogorsk&month=2026-07");
  expect(running?.dataset.key).toBe("decade2");
  // The comparison with a list of one also proves that no other decade carries a forecast.
  await expect.poll(() => findAll(".sumb-decade > .note").map(amountIn)).toEqual([body.projectedDecade]);
});

test("the race keeps tenge apart from roubles, and a row leads through its card to its city", async () => {
  const { host } = await mountCards("owner");
  // The only city in tenge has nobody to be compared with from here, so it gets a dash and stands
  // last.
  await expect.poll(race).toEqual(["1₽", "2₽", "3₽", "4₽", "—₸"]);
  // The first four rows are the rouble cities, the only ones with places, so only their amounts
  // must descend.
  const amounts = findAll("#sumbRace .ranked-value").slice(0, 4).map(amountIn);
  expect(amounts).toEqual(amounts.toSorted((one, other) => other - one));
  expect(textOf('[data-sumb-race-city="severogorsk"] small')).toMatch(/^(лидер · \+|−).*₽/);

  await userEvent.click(find('[data-sumb-race-city="aksai"]'));
  await expect.poll(() => findAll("#homebCityDrill[open]").length).toBe(1);
  await userEvent.click(find('[data-homeb-drill-go="#summary-beta"]'));
  // From the tenge city the picture turns round: it alone has a place, the four rouble cities get
  // dashes, and with no rival no row states a lead or a gap.
  await expect.poll(race).toEqual(["1₸", "—₽", "—₽", "—₽", "—₽"]);
  expect([host.city.code(), findAll("#sumbRace small"), textOf("#sumbDecades .plan-field")]).toEqual([
    "aksai",
    [],
    "План ₸",
  ]);
});

test("whoever comes back soon has the own city read again, and none of the others", async () => {
  const { server, host, open, reload } = await mountCards("owner");
  const monthsRead = () => server.switches.requests(MONTH_READ).length;
  await expect.poll(race).toContain("4₽");
  const before = monthsRead();
  await open("summary");
  await reload();
  // The two new reads are one for the visit and one for the reload, both for the own city. The
  // race still shows four ranked rouble cities from the figures it kept.
  expect([monthsRead(), race()]).toEqual([before + 2, expect.arrayContaining(["4₽"])]);

  // Whatever was written since, and for whichever city, may show in their figures.
  const target = { city: host.state.cities[1]?.code, month: "2026-07", target: 900_000 };
  const headers = { "Content-Type": "application/json" };
  await host.transport.request("/api/targets", { method: "PUT", headers, body: JSON.stringify(target) });
  await open("summary");
  // After a write the visit reads each city once, hence one read for every row of the race.
  await expect.poll(monthsRead).toBe(before + 2 + race().length);

  // Whoever stays compares no figures of the morning, either.
  vi.setSystemTime(Date.now() + 6 * 60_000);
  await reload();
  await expect.poll(monthsRead).toBe(before + 2 + 2 * race().length);
});

test("in a past month the race reads the city that is pressed, and then compares it", async () => {
  const { host } = await mountCards("owner");
  await userEvent.click(find('[data-month="2026-06"]'));
  const unread = () => findAll("#sumbRace .ranked-value").filter((value) => textOf(value) === "Не загружено").length;
  // For a past month only the own city is read by itself, so all the others are still without
  // figures.
  await expect.poll(unread).toBe(host.state.cities.length - 1);
  const other = findAll("[data-sumb-race-city]").find((row) => textOf(row).includes("Не загружено"));
  await userEvent.click(other as HTMLElement);
  // Pressing a city reads that one alone, which leaves one fewer unread.
  await expect.poll(unread).toBe(host.state.cities.length - 2);
  // The press must change the city and keep June, not fall back to the running month.
  expect([host.city.code(), find<HTMLSelectElement>("#summaryMonthSelect").value]).toEqual([
    other?.dataset.sumbRaceCity,
    "2026-06",
  ]);
});
