/*
 * Reads the director's board through an in-process server and checks its figures mainly against
 * other reads: the cities' own summaries, the money sheet, the dashboard and the settlement of the
 * month before. `openBoard` gives a test its server, its world and short ways to read. Where a
 * test needs records of its own it pushes them straight into the world and reads the board again,
 * so the difference between two reads is what it checks. The last tests cover who may read and
 * whether separate replies belong to one observation.
 */
import { describe, expect, test } from "vitest";
import type {
  DashboardReply,
  DirectorAdRoiReport,
  DirectorExpenses,
  DirectorMoneyGrid,
  DirectorSummary,
  ObservedRead,
  SettlementHistory,
} from "../../contracts/director";
import type { SummaryMonthPayload, SummaryTargetRecord } from "../../contracts/summary";
import { addMonthsIso } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { confirmedReadBoundary, sameReadObservation } from "../../lib/net/read-boundary";
import { archiveCity } from "../cities/archive.fixture";
import { expensesOf } from "../expenses/records";
import { startInProcess, TEST_DATE } from "../in-process";
import { expense } from "../summary/summary.fixture";
import { dayOf } from "../workday/days";
import { networkCities } from "./city-month";
import { closuresOf, directorExpensesOf, payInsOf } from "./records";
import { snapshotOf } from "./settlement";
import { sharesOf, splitOf } from "./split";

/**
 * One month is still running on the test date and the other is over, so what runs for both covers
 * a month cut short and a full one.
 */
const [MONTH, LAST_MONTH] = ["2026-07", "2026-06"];

/**
 * Starts a new server each time, so records pushed by one test do not reach the next. It stops at
 * once if the network has no city, since the tests write to `home`.
 */
function openBoard() {
  const server = startInProcess();
  const owner = server.api("owner");
  const get = async <Body>(path: string) => (await owner.get<Body>(path)).body;
  const [home] = networkCities(server.world);
  if (!home) throw new Error("the world has no city");
  const summary = (month = MONTH) => get<DirectorSummary>(`/api/dir-summary?month=${month}`);
  return { server, world: server.world, home, get, summary };
}

test("a city that was archived stays in its past days, and in the list of what each city brought", async () => {
  const { server, get, summary } = openBoard();
  const city = "primorsk";
  // Asserted because the check for the city below would also hold if it had never been archived.
  expect((await archiveCity(server, city)).status).toBe(200);

  const day = (await summary()).days.find(({ date }) => date === "2026-07-15");
  const { cities } = await get<DashboardReply>("/api/dashboard?date=2026-07-15&fin=1");
  // A day's `oborot` adds up the rouble cities, so the tenge city has to be left out before the
  // two are compared.
  const inRoubles = cities.filter(({ currencyCode }) => currencyCode === "RUB");
  expect(inRoubles.map((row) => row.city)).toContain(city);
  expect(sumOf(inRoubles, ({ fin }) => fin?.sum ?? 0)).toBe(day?.oborot);
  // Without `fin=1` the dashboard leaves the archived city out altogether, so its code must not
  // appear anywhere in the reply.
  expect(JSON.stringify(await get("/api/dashboard?date=2026-07-15"))).not.toContain(city);
});

test("what was spent on a city that never opened is still the network's money once it is archived", async () => {
  const { world, summary } = openBoard();
  // The world comes with an archived city that never worked. It is in no month until money is
  // spent on it, and the expense pushed below is what brings it in.
  const unopened = world.cities.find(({ isArchived }) => isArchived);
  if (!unopened) throw new Error("the world has no archived city");
  // Read before the expense is pushed. The full 5000 must then be missing from the transfer.
  const { transfer } = (await summary()).totals;
  expensesOf(unopened).push(expense("2026-07-02", 5000, { kind: "ad" }));
  expect((await summary()).totals.transfer).toBe(transfer - 5000);
});

describe.each([MONTH, LAST_MONTH])("the figures of %s", (month) => {
  // Opened once for the month and shared by the tests inside, which is sound as long as they only
  // read.
  const { world, get, summary } = openBoard();
  const ofCity = (city: string) => get<SummaryMonthPayload>(`/api/summary?city=${city}&month=${month}`);
  // The archived city was given up before it ever worked, so it is in no month.
  const inRoubles = world.cities.filter(({ currencyCode, isArchived }) => currencyCode === "RUB" && !isArchived);
  const roubleCodes = inRoubles.map(({ code }) => code);

  test("days, totals and key figures are the sums of the rouble cities' own summaries", async () => {
    const [board, cities] = [await summary(month), await Promise.all(roubleCodes.map(ofCity))];
    const same = [
      "adExpense",
      "expense",
      "bonus",
      "referralBonus",
      "regionalDirectorShare",
      "transfer",
      "net",
    ] as const;
    // The board calls turnover `oborot` and a city's summary calls it `sum`; the other figures
    // have the same name on both sides.
    for (const [ours, theirs] of [["oborot", "sum"] as const, ...same.map((name) => [name, name] as const)]) {
      // Days are matched by their place, so both replies must list the same dates in the same
      // order.
      const expected = board.days.map((_day, place) => sumOf(cities, ({ days }) => days[place]?.[theirs] ?? 0));
      expect(board.days.map((day) => day[ours])).toEqual(expected);
      expect(board.totals[ours]).toBe(sumOf(cities, ({ totals }) => totals.total[theirs]));
    }
    const { totals, kpis, averages, days } = board;
    const { total } = await get<DirectorExpenses>(`/api/dir-expenses?month=${month}`);
    const worked = days.filter(({ oborot }) => oborot > 0).length;
    // With no add-on sales, `baseOborot` would equal the turnover and the subtraction below would
    // prove nothing.
    expect(kpis.addonSales).toBeGreaterThan(0);
    expect(kpis).toMatchObject({
      oborot: totals.oborot,
      baseOborot: totals.oborot - kpis.addonSales,
      chistaya: totals.net,
      dirExpense: total,
      daysWithRevenue: worked,
      totalExpense: totals.adExpense + totals.expense + totals.bonus + totals.referralBonus + total,
      ratios: { chistayaAfterDir: totals.net - total },
    });
    // The average transfer takes finished days only, so the running day does not pull it down. The
    // sum covers all of them, but the divisor counts just those with takings: 900 sent over 10
    // finished days, 9 of them with takings, gives 100.
    const finished = days.filter(({ date }) => date < TEST_DATE);
    const sent = sumOf(finished, ({ transfer }) => transfer);
    expect(averages.transfer).toBe(Math.round(sent / finished.filter(({ oborot }) => oborot > 0).length));
  });

  test("every city's row is its own summary, and the tenge city stands apart", async () => {
    const { byCity, cities, mixedCurrency, currencies } = await summary(month);
    for (const row of byCity) {
      const { totals, days, activeDayCount } = await ofCity(row.city);
      const { sum, net, transfer, adminShare, regionalShare } = totals.total;
      expect(row).toMatchObject({ oborot: sum, net, transfer, adminShare, regionalShare, days: activeDayCount });
      // The daily records may lack a date, and a missing one has to mean 0 in the city's own
      // summary.
      expect(days.map(({ date }) => [row.daily[date] ?? 0, row.dailyTransfer[date] ?? 0])).toEqual(
        days.map((day) => [day.sum, day.transfer]),
      );
    }
    // The last row is left out of the ordering check: the tenge city stands at the end whatever
    // its turnover, since its amounts cannot be ranked with roubles.
    const turnovers = byCity.slice(0, -1).map(({ oborot }) => oborot);
    expect(turnovers).toEqual([...turnovers].sort((a, b) => b - a));
    expect([byCity.at(-1)?.currencyCode, cities, mixedCurrency]).toEqual(["KZT", roubleCodes, true]);
    expect(currencies).toEqual(["RUB", "KZT"]);
  });

  test("plan and forecast add up the cities' own, and a city without a plan does not fulfil that of the others", async () => {
    const targets = await Promise.all(
      roubleCodes.map((city) => get<SummaryTargetRecord>(`/api/targets?city=${city}&month=${month}`)),
    );
    // Plan and fact take only cities that have a plan, while the forecast below takes them all. If
    // one city made 800 of 1000 and an unplanned one made 500, the plan is 80 percent done, not
    // 130.
    const planned = targets.filter(({ target }) => target > 0);
    const [plan, fact] = [sumOf(planned, ({ target }) => target), sumOf(planned, ({ mtdActual }) => mtdActual)];
    expect((await summary(month)).kpis.forecast).toMatchObject({
      monthPlan: plan,
      monthForecast: sumOf(targets, ({ projected }) => projected),
      plannedOborot: fact,
      unplannedCities: 1,
      forecastDonePct: Math.round((fact * 100) / plan),
    });
  });

  test("the money sheet and a day's drawer agree with the days", async () => {
    const [{ days, totals }, { grid }] = [
      await summary(month),
      await get<DirectorMoneyGrid>(`/api/dir-money?month=${month}`),
    ];
    // Picks the day rows by their date, written as 15.07.2026, and so skips the heads, the empty
    // rows and the totals.
    const dayRows = grid.filter(([first]) => /^\d\d\.\d\d\.\d{4}$/.test(String(first)));
    // Two things are checked for each day: the cities' cells add up to the turnover, and so does
    // the total cell at the end.
    expect(dayRows.map((row) => [sumOf(row.slice(1, -1), Number), row.at(-1)])).toEqual(
      days.map(({ oborot }) => [oborot, oborot]),
    );
    expect(grid.find(([first]) => first === "Общая сумма")?.at(-1)).toBe(totals.oborot);
    const fulfilled = grid.find(([first]) => first === "Выполнение")?.at(-1);
    const { forecastDonePct = 0 } = (await summary(month)).kpis.forecast;
    // Below 100 percent the cell is a share, so 0.456 is multiplied back and rounds to 46. From
    // 100 on it is text, and "112,3%" is read up to the comma as 112.
    expect(Math.round(typeof fulfilled === "number" ? fulfilled * 100 : Number.parseFloat(String(fulfilled)))).toBe(
      forecastDonePct,
    );
    const { cities } = await get<DashboardReply>(`/api/dashboard?date=${month}-15&fin=1`);
    const roubles = cities.filter(({ currencyCode }) => currencyCode === "RUB");
    // Place 14 is the 15th, the date that the dashboard was asked for.
    expect(sumOf(roubles, ({ fin }) => fin?.sum ?? 0)).toBe(days[14]?.oborot);
  });

  test("the owners share each day to the rouble, and the books carry over", async () => {
    const [{ days, totals, settlement }, before] = [await summary(month), await summary(addMonthsIso(month, -1))];
    // The two shares must add up to exactly what is left of the day's transfer after the
    // director's expense, with no rouble lost or gained by rounding.
    expect(days.map((day) => (day.shareOwner ?? 0) + (day.shareZorvik ?? 0))).toEqual(
      days.map(({ transfer, dirExpense }) => transfer - dirExpense),
    );
    const { items } = await get<SettlementHistory>(`/api/dir-settlement/history?month=${month}`);
    // The history holds payments to both partners, and only this one's count towards the balance
    // checked here.
    const paid = sumOf(items, (item) => (item.partner === "zorvik" ? item.amount : 0));
    // What is carried in has to be the balance with which the month before ended.
    const [accrued, carryover] = [totals.shareZorvik ?? 0, before.settlement.zorvik?.balance ?? 0];
    const available = accrued + carryover;
    // Guards the check below: with nothing carried over, a settlement that ignored the earlier
    // month would pass too.
    expect(carryover).not.toBe(0);
    const balance = available - paid;
    const paidEver = expect.any(Number);
    // Compares the whole object, so an additional field fails as well. The available sum is what
    // was accrued plus what was carried over, and payments come off it to give the balance.
    expect(settlement.zorvik).toEqual({ accrued, carryover, available, paid, balance, paidLater: 0, paidEver });
  });
});

// Where the fractions make a whole, the parts add up to the amount: 60.6 and 40.4 become 61 and
// 40, and -500.5 twice becomes -501 and -500. In the last row they make 0.7, and nobody takes up
// the difference: 31.5 is rounded to 32 twice, though 0.7 of 90 is 63.
test.each([
  [101, [0.6, 0.4], [61, 40]],
  [-1001, [0.5, 0.5], [-501, -500]],
  [100, [0.3333, 0.3334, 0.3333], [33, 34, 33]],
  [90, [0.35, 0.35], [32, 32]],
])("%i shared by %j is %j", (amount, fractions, expected) => {
  const split = splitOf(fractions.map((pct, place) => ({ key: String(place), label: "", pct })));
  expect([...sharesOf(amount, split).values()]).toEqual(expected);
});

test("a director's expense lowers only the owners' shares, and a voided record counts nowhere", async () => {
  const { world, summary } = openBoard();
  const before = await summary();
  const made = { comment: "", by: "", at: 0 };
  const voided = { by: "", at: 0, reason: "ошибка" };
  // The 10,000 is split 6000 to 4000 between the owners. The voided 777 is there to show up in the
  // differences if it were counted.
  directorExpensesOf(world).push(
    { ...made, id: "a", date: "2026-07-10", amount: 10_000, files: [] },
    { ...made, id: "b", date: "2026-07-10", amount: 777, files: [], voided },
  );
  // Dated in the month before, so the 500 lowers what is carried into this month and leaves this
  // month's accrual alone. The voided 333 must leave no trace.
  payInsOf(world).push(
    { ...made, id: 901, partner: "owner", month: LAST_MONTH, amount: 500, changes: [] },
    { ...made, id: 902, partner: "owner", month: LAST_MONTH, amount: 333, changes: [], voided },
  );
  const after = await summary();
  // The difference between the two reads, so the test does not depend on what the world held at
  // the start.
  const moved = (figure: (board: DirectorSummary) => number | undefined) =>
    (figure(after) ?? 0) - (figure(before) ?? 0);
  expect({
    owner: moved(({ settlement }) => settlement.owner?.accrued),
    zorvik: moved(({ settlement }) => settlement.zorvik?.accrued),
    carried: moved(({ settlement }) => settlement.owner?.carryover),
    transfer: moved(({ totals }) => totals.transfer),
    net: moved(({ kpis }) => kpis.chistaya),
  }).toEqual({ owner: -6000, zorvik: -4000, carried: -500, transfer: 0, net: 0 });
});

test("a pending advertising expense of a closed day moves the carry-over, but not the payback", async () => {
  const { home, get, summary } = openBoard();
  // Adds up the partners' carry-overs, so the check does not depend on how the amount is shared
  // between them.
  const read = async () => ({
    carried: sumOf(Object.values((await summary()).settlement), ({ carryover }) => carryover),
    ad: (await get<DirectorAdRoiReport>(`/api/dir/ad-roi?month=${MONTH}`)).totals.ad,
  });
  const before = await read();
  // June is the month whose advertising is set against July's growth, so this expense would count
  // in the payback if approval did not matter.
  const late = expense("2026-06-05", 3000, { kind: "ad", approval: "pending" });
  expensesOf(home).push(late);
  expect(await read()).toEqual({ carried: before.carried - 3000, ad: before.ad });
  // Changes the very object that was pushed above. The books held it as pending and already took
  // it from the carry-over; approval adds it to the payback.
  late.approval = "approved";
  expect((await read()).ad).toBe(before.ad + 3000);
});

test("the payback cuts both months at the last finished day", async () => {
  const { get, summary } = openBoard();
  const { toDay, rows } = await get<DirectorAdRoiReport>(`/api/dir/ad-roi?month=${MONTH}`);
  // Takes the daily figures of the city that the payback lists first, from the board of the month
  // before.
  const daily = (await summary(LAST_MONTH)).byCity.find(({ city }) => city === rows[0]?.city)?.daily ?? {};
  // ISO dates compare correctly as text. July is counted up to the 15th, so June is cut at its
  // 15th too, although it is long over.
  const takings = sumOf(Object.entries(daily), ([date, sum]) => (date <= "2026-06-15" ? sum : 0));
  expect([toDay, rows[0]?.revPrev]).toEqual([15, takings]);
});

test("new shares leave a closed month alone, and make of the balances what was announced", async () => {
  const { server, world, get, summary } = openBoard();
  // Both are read before the shares change, as there is no way to read the old state afterwards.
  // May has a closure in the books, while June is still open to the new shares.
  const [closed, open] = [await summary("2026-05"), await summary("2026-06")];
  const partners = [
    { key: "owner", label: "Лерант", pct: 0.5 },
    { key: "zorvik", label: "Зорвика", pct: 0.3 },
    { key: "ivan", label: "Иван", pct: 0.2 },
  ];
  // Written as "owner:0.5,zorvik:0.3,ivan:0.2", which lets the balances be asked for before
  // anything is saved.
  const shares = partners.map(({ key, pct }) => `${key}:${pct}`).join();
  type Balances = Record<"before" | "after", { key: string; balance: number }[]>;
  const announced = await get<Balances>(`/api/dir-config/balances?shares=${shares}`);
  const balances = async () =>
    Object.entries((await summary()).settlement).map(([key, { balance }]) => ({ key, balance }));
  // Has to come before the PUT: the announced "before" is compared with the balances as they still
  // stand, and "after" with those that the saved shares really produce.
  expect(announced.before).toMatchObject(await balances());
  await server.api("owner").send("PUT", "/api/dir-config", { partners });
  expect(announced.after).toMatchObject(await balances());

  const [after, openAfter] = [await summary("2026-05"), await summary("2026-06")];
  expect([after.split, after.totals]).toEqual([closed.split, closed.totals]);
  // A new partner appears in the closed month's settlement too, but with nothing available.
  expect(after.settlement).toMatchObject({ ...closed.settlement, ivan: { available: 0 } });
  const closure = closuresOf(world).get("2026-05");
  const { accrued = 0, paid = 0 } = after.settlement.owner ?? {};
  // The snapshot's remainder covers the month by itself: what was accrued less what was paid,
  // without the carry-over.
  expect(closure && snapshotOf(world, "2026-05", closure).partners[0]?.rest).toBe(accrued - paid);
  // June is counted again with the owner's smaller share, and the new partner brings nothing into
  // it from the closed month.
  expect(openAfter.settlement.owner?.accrued).toBeLessThan(open.settlement.owner?.accrued ?? 0);
  expect(openAfter.settlement.ivan?.carryover).toBe(0);
});

test("a day is open only with shifts, and a past one without takings is a gap", async () => {
  const { home, summary } = openBoard();
  const open = (await summary(LAST_MONTH)).days.filter(({ openCities }) => openCities.length);
  // Of the whole month one date is still open, in a single city. The other days have no open city
  // and are filtered out.
  expect(open.map(({ date, openCities }) => [date, openCities.length])).toEqual([["2026-06-24", 1]]);
  for (const date of ["2026-07-15", "2026-07-16"])
    for (const shift of dayOf(home, date).shifts) {
      // Takings are cleared in both places while the shifts themselves stay, so the days count as
      // worked but brought nothing.
      shift.fields.revenue = 0;
      shift.sales = [];
    }
  // Both days were emptied, yet only the 15th is a gap. The 16th is still running and may have
  // takings before it ends.
  expect((await summary()).dataFlags).toEqual([{ city: home.code, date: "2026-07-15" }]);
});

test("a month outside the books has no plan, no ratios and nothing carried in", async () => {
  const { kpis, settlement } = await openBoard().summary("2020-01");
  // The three are empty in different ways: no plan gives undefined, a ratio without takings is
  // null, and the balance is a real 0.
  expect([kpis.forecast.forecastDonePct, kpis.ratios.marginAfterDir, settlement.owner?.balance]).toEqual([
    undefined,
    null,
    0,
  ]);
});

/**
 * The audits overview is added before the mapping, so it gets the month in its address like the
 * others.
 */
const READS = ["dir-summary", "dir-money", "dir-expenses", "dir-config", "dir-settlement/history", "dir/ad-roi"]
  .concat("inventory/audits-overview")
  .map((name) => `/api/${name}?month=${MONTH}`);

test.each([
  ["director", 200],
  ["observer", 200],
  ["admin", 403],
  ["regional", 403],
  ["photographer", 403],
])("the board answers %s with %i", async (login, status) => {
  const api = startInProcess().api(login);
  // The path stands on both sides so that a failure names the route that answered differently.
  for (const path of READS) expect([path, (await api.get(path)).status]).toEqual([path, status]);
});

test("the dashboard names only the caller's cities", async () => {
  const { body } = await startInProcess().api("manager").get<DashboardReply>("/api/dashboard?date=2026-07-15&fin=1");
  // Asking for the finances as well must not widen the list: the manager still gets a single city.
  expect(body.cities).toHaveLength(1);
});

test("all reads are of one observation until something is written, each under a scope of its own", async () => {
  const { server, home, get, summary } = openBoard();
  await summary();
  server.switches.setClock("2026-07-16T18:43:00+03:00");
  // The same route for another month is among them, so the scope has to tell months apart and not
  // just routes.
  const more = [
    `/api/dir-summary?month=${LAST_MONTH}`,
    "/api/dashboard?date=2026-07-15&fin=1",
    `/api/shipment-marks?city=${home.code}&month=${MONTH}`,
  ];
  const replies = await Promise.all([...READS, ...more].map((path) => get<ObservedRead>(path)));
  // Keeps the replies that do not belong with the first, so a failure shows which ones they are.
  expect(replies.filter((reply) => !sameReadObservation(reply, replies[0]))).toEqual([]);
  // As many different scopes as replies means that no two share one.
  expect(new Set(replies.map((reply) => confirmedReadBoundary(reply)?.scope)).size).toBe(replies.length);
  // The delivered check is a write, so a summary read after it must no longer pass as the same
  // observation.
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(sameReadObservation(await summary(), replies[0])).toBe(false);
});
