/*
 * Drives an in-process server through its API under different logins and checks what a region's
 * managers, its directors and the owner see of the running day and of the month. Most expectations
 * are not fixed numbers: the same money is read from a second place, such as a city's summary, the
 * director's payroll or the list of payouts, and the two must agree. Tests about change read the
 * state, alter the server and read again, so the order of their steps matters. Logins that must
 * see one another's changes are opened on one shared server.
 */
import { expect, test } from "vitest";
import type { RegionAnalysis } from "../../contracts/analysis";
import type { DayPlanReply } from "../../contracts/day-plan";
import type { DirectorPayrollReply } from "../../contracts/director";
import type { NetworkCityRow, NetworkToday, RegionalDirectory } from "../../contracts/network-today";
import type { RegionalAuditsOverview, RegionalSummary } from "../../contracts/regional";
import type { SummaryMonthPayload, SummaryTargetRecord } from "../../contracts/summary";
import { sumOf } from "../../lib/domain/money";
import { archiveCity, settleCity } from "../cities/archive.fixture";
import { profileOf } from "../ground/profile";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { workOn } from "../summary/periods";
import { dayOf } from "../workday/days";
import { financeOf } from "../workday/finance";
import { liveShifts } from "../workday/records";

/**
 * Holds TEST_DATE, 16 July, so the month read here is still running: it has finished days whose
 * payouts are settled on someone and one day that can still change hands.
 */
const MONTH = "2026-07";
/**
 * The content is nothing but the opening signature of a PDF, which is enough for the receipt
 * upload to be accepted.
 */
const RECEIPT = { name: "чек.pdf", dataBase64: btoa("%PDF-1.7") };

/**
 * The default is evaluated at each call, so a region opened without a server starts one of its
 * own. Pass the server along to look at the same world through a second login.
 */
function openRegion(login: string, server = startInProcess()) {
  const api = server.api(login);
  return {
    server,
    api,
    today: async (query = "") =>
      (await api.get<NetworkToday>(`/api/regional/network/today?projection=plans&${query}`)).body,
    month: async (query = "") => (await api.get<RegionalSummary>(`/api/reg-summary?month=${MONTH}&${query}`)).body,
    // Read as the owner whatever the login under test, so that the comparison does not depend on
    // that login's own access to the city.
    summary: async (city: string) =>
      (await server.api("owner").get<SummaryMonthPayload>(`/api/summary?city=${city}&month=${MONTH}`)).body,
  };
}

const codesOf = (rows: readonly { city: string }[]) => rows.map(({ city }) => city);

/**
 * The order matters: the three statuses in each row of the table below answer these paths one by
 * one.
 */
const READS = ["/api/regional/network/today", "/api/reg-directory", `/api/reg-summary?month=${MONTH}`];

// A manager may name their own uid, here 4, but another's uid or "all" is refused by the two reads
// of figures. The directory still answers, as it does for every login here that has a region
// screen at all.
test.each([
  ["manager", "", [403, 403, 403]],
  ["admin", "", [403, 403, 403]],
  ["recruiter", "", [403, 403, 403]],
  ["photographer", "", [403, 403, 403]],
  ["regional", "", [200, 200, 200]],
  ["regional", "4", [200, 200, 200]],
  ["regional", "9", [403, 200, 403]],
  ["regional", "all", [403, 200, 403]],
  ["observer", "9", [200, 200, 200]],
  ["owner", "all", [200, 200, 404]],
  // Neither may erase what the device has saved: the first has only to choose, and the second was given no city.
  ["owner", "", [409, 200, 200]],
  ["owner", "3", [409, 200, 409]],
])("%s looking at «%s»", async (login, uid, expected) => {
  const { api } = openRegion(login);
  // The month's path already has a query and the others have none, hence the choice of separator.
  // The reads run side by side, but Promise.all keeps their order, so the statuses line up with
  // the table.
  const answers = READS.map((path) => api.get(`${path}${path.includes("?") ? "&" : "?"}view_uid=${uid}`));
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual(expected);
});

test("the settings' names alone say whose a city is; without access to it, it is nobody's to open", async () => {
  const { server, api, today, month } = openRegion("regional");
  // Collects the region's cities from four independent places: the running day, the month, the
  // profile and the audits overview. They must list the same codes in the same order.
  const held = async () => {
    const audits = await api.get<RegionalAuditsOverview>(`/api/regional/inventory/audits-overview?month=${MONTH}`);
    const { regional_cities } = profileOf(server.world, server.account("regional"));
    const { regional } = await month("detail=team-only");
    return [codesOf((await today()).cities), regional.cityCodes, regional_cities, codesOf(audits.body.cities)];
  };
  const everywhere = (...codes: string[]) => [codes, codes, codes, codes];
  expect(await held()).toEqual(everywhere("severogorsk", "primorsk", "zarechye"));

  // The new holder is written with an at sign and a capital letter and is still enough to take the
  // city from the present one.
  await server.api("owner").send("PATCH", "/api/cities/1", { regional_tg: "@Regional2" });
  // Here the settings still name this manager and only the access is gone, the reverse of the
  // change just above. Either one alone removes the city from the region.
  server.switches.takeCity("regional", "zarechye");
  expect(await held()).toEqual(everywhere("primorsk"));
  // Access to the city that was handed over remains, so its day plan can still be edited, but
  // approving it belongs to whoever holds the city.
  const plan = (await api.get<DayPlanReply>("/api/operations/day-plan?city=severogorsk&date=today")).body;
  expect(plan.capabilities).toMatchObject({ canEdit: true, canApprove: false });

  server.switches.takeCity("regional", "primorsk");
  // An empty region is an error for the running day, while the directory answers normally with no
  // options.
  expect((await api.get("/api/regional/network/today")).body).toMatchObject({ code: "REGIONAL_NOT_ASSIGNED" });
  expect((await api.get("/api/reg-directory")).body).toEqual({
    ok: true,
    canSelectRegional: false,
    regionalOptions: [],
  });

  // Nor does whoever has left with the last city lose sight of what is still owed.
  server.switches.takeCity("regional", "severogorsk");
  expect((await month()).regional.currencyBuckets?.[0]?.salary).toBeGreaterThan(0);
});

test("every manager is offered with the cities of each role, and a city without one has no owner", async () => {
  const { api, today } = openRegion("owner");
  const { regionalOptions } = (await api.get<RegionalDirectory>("/api/reg-directory")).body;
  expect(regionalOptions).toMatchObject([
    { uid: 4, regionalCityCodes: ["severogorsk", "primorsk", "zarechye"], hasRegionalDirectorAssignment: false },
    { uid: 9, regionalCityCodes: ["kedrovsk", "aksai"], regionalDirectorCityCodes: ["primorsk"] },
  ]);
  // Gives the owners' uids row by row in the order of the cities. The second city is the only one
  // with a director, so the other four rows must be empty lists and not fall back to the regional
  // manager.
  const owners = async (role: string) => {
    const { cities, scope } = await today(`view_uid=all&role=${role}`);
    expect(scope).toMatchObject({ role, selection: "all", subjectUid: null });
    return cities.map(({ regionalOwners }) => regionalOwners.map(({ uid }) => uid));
  };
  expect(await owners("regional")).toEqual([[4], [4], [4], [9], [9]]);
  expect(await owners("director")).toEqual([[], [9], [], [], []]);
});

test("the running day's facts are the summary's and its plans the day plan's, each for the city's own date", async () => {
  const { api, server, today, summary } = openRegion("regional2");
  // Half an hour before midnight in UTC+3, so the calendar date has already changed in cities
  // further east. The clock has to be set before the read.
  server.switches.setClock("2026-07-16T23:30:00+03:00");
  const { cities, planProjection, planDetails, readBoundary } = await today("plan_day=tomorrow&detail_city=kedrovsk");
  // In Kedrovsk it is past three at night, which still belongs to the day before.
  expect(cities.map(({ businessDate, planDate }) => [businessDate, planDate])).toEqual([
    [TEST_DATE, "2026-07-17"],
    [TEST_DATE, "2026-07-17"],
  ]);
  for (const { city, revenue, planning } of cities) {
    const day = (await summary(city)).days.find(({ date }) => date === TEST_DATE);
    // The summary counts whole currency units and the row hundredths, hence the factor. A day
    // missing from the summary counts as zero.
    expect(revenue.amountMinor).toBe((day?.sum ?? 0) * 100);
    // The day plan is asked for 17 July outright, not for "tomorrow", so a wrongly derived date in
    // the row would show up as a difference.
    const plan = await api.get<DayPlanReply>(`/api/operations/day-plan?city=${city}&date=2026-07-17`);
    const { header, totals, cityPlan } = plan.body;
    expect(planning).toMatchObject({ state: "available", businessDate: "2026-07-17", header, totals, cityPlan });
  }
  expect(planProjection).toEqual({
    version: 1,
    day: "tomorrow",
    state: "available",
    complete: true,
    detailCity: "kedrovsk",
  });
  expect(planDetails).toMatchObject({ kedrovsk: { plan: { businessDate: "2026-07-17" } } });
  expect(readBoundary.state).toBe("confirmed");

  // A city of somebody else's region is no error here; the reply just carries no details.
  const foreign = await today("detail_city=severogorsk");
  expect([foreign.planDetails, foreign.planProjection.detailCity]).toEqual([{}, null]);
  const past = (await today("date=2026-05-05&plan_day=tomorrow")).cities;
  // The set folds the fact and plan dates of all cities into one value, which proves that
  // plan_day=tomorrow moved nothing once a date was chosen.
  expect(new Set(past.flatMap((row) => [row.businessDate, row.planDate]))).toEqual(new Set(["2026-05-05"]));
});

test("a city asks for attention once people are missing, and is critical when nobody has come at all", async () => {
  const { server, today } = openRegion("regional");
  // Puts the level first and the reason codes after it, so an expectation also fails on an extra
  // reason or a different order of them.
  const decision = async (code: string) => {
    const row = (await today()).cities.find(({ city }) => city === code) as NetworkCityRow;
    return [row.decision.level, ...row.decision.reasons.map((reason) => reason.code)];
  };
  expect(await decision("severogorsk")).toEqual(["healthy"]);
  expect(await decision("zarechye")).toEqual(["attention", "staffing_gap", "day_left_open"]);
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  // Changes the live records in the server's world, so the next read sees people at work and no
  // takings. This has to come before the shifts are emptied, as afterwards there would be nothing
  // left to change.
  for (const { fields } of liveShifts(day)) Object.assign(fields, { revenue: 0 });
  expect(await decision("severogorsk")).toEqual(["attention", "no_takings"]);
  // With no shifts at all the missing takings are no longer a reason of their own; the staffing
  // gap alone raises the level to critical.
  day.shifts = [];
  expect(await decision("severogorsk")).toEqual(["critical", "staffing_gap"]);
});

test("a month is the sum of the cities' summaries, and no sum mixes currencies", async () => {
  const { month, summary } = openRegion("regional2");
  const { regional, month: shown } = await month("detail=summary");
  expect([shown, regional.selectedDate, regional.mixedCurrency]).toEqual([MONTH, TEST_DATE, true]);
  const [primorsk, kedrovsk, aksai] = await Promise.all(["primorsk", "kedrovsk", "aksai"].map(summary));
  // The third city trades in tenge. The region's headline totals must equal the sum of these two
  // alone, while the tenge city appears only in its own bucket.
  const roubles = [primorsk, kedrovsk];
  const sum = sumOf(roubles, (city) => city?.totals.total.sum ?? 0);
  const transfer = sumOf(roubles, (city) => city?.totals.total.transfer ?? 0);
  expect(regional.summary).toMatchObject({
    totals: { oborot: sum, transfer },
    kpis: { oborot: sum },
    currencyBuckets: {
      RUB: { currencyCode: "RUB", oborot: sum },
      KZT: { currencyCode: "KZT", oborot: aksai?.totals.total.sum, net: aksai?.totals.total.net },
    },
  });
  expect(sumOf(regional.summary?.days ?? [], ({ oborot }) => oborot)).toBe(sum);
  // The index relies on byCity keeping the order primorsk, kedrovsk, aksai.
  const drawer = regional.summary?.byCity[2]?.dailyFinance[TEST_DATE];
  const { date: _date, ...day } = aksai?.days.find(({ date }) => date === TEST_DATE) ?? { date: "" };
  // The drawer is laid over the summary's day, so every field the two share must agree, while a
  // field the drawer lacks passes by itself. Index 15 is the 16th, since the days start at the
  // 1st.
  expect({ ...day, ...drawer }).toMatchObject({ ...day, oborot: aksai?.days[15]?.sum });
});

test("a manager keeps what an archived city had brought them, as on the director's card", async () => {
  const { server, month } = openRegion("regional");
  const owner = server.api("owner");
  // Reads the same earnings twice, from the manager's own month and from their card in the
  // director's payroll, along with the signs that the region has shrunk.
  const earned = async () => {
    const { currencyBuckets = [], payrollScope, cityCodes } = (await month()).regional;
    const { body } = await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`);
    const card = body.regionalPayroll.groups.find(({ displayName }) => displayName === "Роман Юрьев");
    const [own, told] = [currencyBuckets, card?.currencyBuckets ?? []].map((all) => sumOf(all, ({ salary }) => salary));
    return { own, told, history: payrollScope?.includesHistoricalCities, cities: cityCodes.length };
  };
  const before = await earned();
  expect(before).toMatchObject({ told: before.own, history: false, cities: 3 });
  expect((await archiveCity(server, "primorsk")).status).toBe(200);
  // Spreading the earlier state keeps both salaries as they were: only the history flag and the
  // number of cities may change.
  expect(await earned()).toEqual({ ...before, history: true, cities: 2 });
});

test("whoever holds no city any more still sees what theirs have brought, and is found by whoever pays it", async () => {
  const { server, month, api } = openRegion("regional2");
  const owner = openRegion("owner", server);
  // All three cities are settled before the first reading, so that archiving is the only thing
  // that happens between the two states compared.
  for (const code of ["primorsk", "kedrovsk", "aksai"]) await settleCity(server, code);
  const earned = async (read: typeof month, query = "") => {
    const { currencyBuckets = [], salaryTransfers = [] } = (await read(`detail=transfers&${query}`)).regional;
    return currencyBuckets.map(({ currencyCode, salary }) => {
      // A row without a recipient is the viewed manager's own payout; one that goes to somebody
      // else carries that person's name.
      const own = salaryTransfers.filter((row) => row.recipient === undefined && row.currencyCode === currencyCode);
      return [currencyCode, salary, sumOf(own, ({ amount }) => amount)];
    });
  };
  const before = await earned(month);
  // Two currencies are expected, and in each the salary must equal the listed payouts. The check
  // for more than zero keeps two empty sums from passing as equal.
  expect(before.map(([, salary, listed]) => salary === listed && Number(salary) > 0)).toEqual([true, true]);
  for (const code of ["primorsk", "kedrovsk", "aksai"]) expect((await archiveCity(server, code)).status).toBe(200);

  expect((await month()).regional).toMatchObject({ cityCodes: [], selectedDate: TEST_DATE });
  // The manager's own screen and the owner's view of uid 9 must both repeat the earlier result,
  // payout sums included.
  expect([await earned(month), await earned(owner.month, "view_uid=9")]).toEqual([before, before]);
  expect((await owner.month()).regionalOptions.map(({ uid }) => uid)).toEqual([4, 9]);
  expect((await api.get(`/api/reg-summary?month=${MONTH}&detail=analysis`)).status).toBe(200);

  // Takes the regional manager off every city still open, so nobody holds any. Both must still be
  // offered to the owner, now on the strength of their earnings alone.
  for (const { id, isArchived } of server.world.cities)
    if (!isArchived) await owner.api.send("PATCH", `/api/cities/${id}`, { regional_tg: "" });
  expect((await owner.month()).regionalOptions.map(({ uid }) => uid)).toEqual([4, 9]);
});

test("a city that changes hands takes no earnings along, and names whose each payout is", async () => {
  const { server, month, api } = openRegion("regional");
  const successor = openRegion("regional2", server);
  const owner = server.api("owner");
  // Besides returning the rouble salary it checks at each call that the manager's screen and the
  // director's card agree, so both() tests that before and after the handover.
  const earned = async (read: typeof month, name: string) => {
    const { currencyBuckets = [] } = (await read()).regional;
    const { body } = await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`);
    const card = body.regionalPayroll.groups.find(({ displayName }) => displayName === name)?.currencyBuckets ?? [];
    const inRoubles = [currencyBuckets, card].map((all) => all.find(({ currencyCode }) => currencyCode === "RUB"));
    expect(inRoubles[0]?.salary).toBe(inRoubles[1]?.salary);
    return inRoubles[0]?.salary ?? 0;
  };
  const both = async () => [await earned(month, "Роман Юрьев"), await earned(successor.month, "Айгуль Сарсенова")];
  // What the forecast adds to the salary already earned, in roubles. Measuring the difference
  // keeps the share that leaves with the running day from being mistaken for a smaller forecast.
  const stillToCome = async () => {
    const { regional } = (await api.get<RegionAnalysis>("/api/reg-summary?detail=analysis")).body;
    const { salaryForecast } = regional.monthly;
    return salaryForecast - (regional.currencyBuckets.find(({ currencyCode }) => currencyCode === "RUB")?.salary ?? 0);
  };
  const [own = 0, theirs = 0] = await both();
  const toCome = await stillToCome();
  const [city, today] = [
    cityByCode(server.world, "severogorsk"),
    workOn(cityByCode(server.world, "severogorsk"), TEST_DATE),
  ];
  // Taken before the handover, and required to be above zero, since a zero share would let the
  // comparison below pass without anything having moved.
  const running = financeOf(today).regionalShare;
  expect(running).toBeGreaterThan(0);
  expect((await owner.send("PATCH", `/api/cities/${city.id}`, { regional_tg: "regional2" })).status).toBe(200);

  // Only the day that still runs goes to whoever holds the city by now.
  expect(await both()).toEqual([own - running, theirs + running]);
  // The flag is not only for archived cities; one that has passed to another manager sets it too.
  expect((await month()).regional.payrollScope).toEqual({ includesHistoricalCities: true });
  // It brings nothing more.
  expect(await stillToCome()).toBeLessThan(toCome);
  const seen = await openRegion("owner", server).month("detail=transfers&view_uid=9");
  const { salaryTransfers = [] } = seen.regional;
  const recipients = salaryTransfers
    .filter((row) => row.city === city.code)
    .map(({ date, recipient }) => [date, recipient]);
  // Seen from the successor's side, the running day has no recipient because it is theirs.
  expect(recipients.filter(([date]) => date === TEST_DATE)).toEqual([[TEST_DATE, undefined]]);
  // The slice drops the last row, the running day, and so relies on the payouts being in order of
  // date. Every earlier one must name the manager who held the city then.
  expect(new Set(recipients.slice(0, -1).map(([, recipient]) => recipient))).toEqual(new Set(["Роман Юрьев"]));
});

test("what a former regional director is still owed stays in sight of whoever pays it", async () => {
  const { server, month } = openRegion("regional2");
  const owner = openRegion("owner", server);
  // Keeps only the director's payouts of this one city, and only while the city is also among the
  // region's cities. A payout whose city is not listed would be dropped and fail the comparison.
  const payoutsIn = async (read: typeof month, query = "") => {
    const { salaryTransfers = [], cities } = (await read(`detail=transfers&${query}`)).regional;
    const isListed = ({ city }: { city: string }) => cities.some(({ code }) => code === city);
    return salaryTransfers.filter((row) => row.city === "primorsk" && row.kind === "director" && isListed(row));
  };
  const before = await payoutsIn(month);
  const { id } = cityByCode(server.world, "primorsk");
  await owner.api.send("PATCH", `/api/cities/${id}`, { regional_director_tg: "" });

  // The day that still runs is nobody's by now.
  const left = before.filter(({ date }) => date !== TEST_DATE);
  // Guards the equality below, which two empty lists would also satisfy.
  expect(left.length).toBeGreaterThan(5);
  expect(await payoutsIn(month)).toEqual(left);
  // The owner looks at the city's regional manager, who is still in place. The former director's
  // payouts show up there under the director's name, so they can be found and paid.
  const seenByRoman = await payoutsIn(owner.month, "view_uid=4");
  expect(seenByRoman.filter(({ date }) => date !== TEST_DATE)).toEqual(
    left.map((row) => ({ ...row, recipient: "Айгуль Сарсенова" })),
  );
  const payout = { city: "primorsk", date: "2026-07-15", kind: "director" };
  // The receipt has to go first, as a payout without one cannot be marked.
  await owner.api.post("/api/regional-salary-receipt", { ...payout, ...RECEIPT });
  expect((await owner.api.post("/api/regional-salary-marks", { ...payout, paid: true })).status).toBe(200);
  // The mark set by the owner must reach the former director's own screen, although they no longer
  // hold that role in the city.
  expect((await payoutsIn(month)).find(({ date }) => date === payout.date)).toMatchObject({ paid: true });
});

test("who turns from a city's director into its regional manager still sees every payout that their salary holds", async () => {
  const { server, month } = openRegion("regional2");
  const { id } = cityByCode(server.world, "primorsk");
  // The two managers swap roles in one request, so for this city the finished days stay director's
  // payouts while the running day becomes a regional one.
  const change = { regional_tg: "regional2", regional_director_tg: "regional" };
  expect((await server.api("owner").send("PATCH", `/api/cities/${id}`, change)).status).toBe(200);
  const { salaryTransfers = [], cities } = (await month("detail=transfers")).regional;
  const own = salaryTransfers.filter((row) => row.city === "primorsk" && row.recipient === undefined);
  expect(new Set(own.map(({ kind }) => kind))).toEqual(new Set(["regional", "director"]));
  // The payouts of both kinds together must make up the city's salary; leaving out either kind
  // would show the manager less than they are owed.
  expect(sumOf(own, ({ amount }) => amount)).toBe(cities.find(({ code }) => code === "primorsk")?.salary);
});

test("a manager who changes their login keeps the region and what it has brought", async () => {
  const { server, month, api } = openRegion("regional");
  // The plan is compared as well, because regionPlans finds its manager by account id and must not
  // lose them with the login.
  const shown = async () => {
    const { cityCodes, currencyBuckets, plans } = (await month()).regional;
    return { cityCodes, currencyBuckets, plans };
  };
  const before = await shown();
  const change = { login: "roman.yuryev", currentPassword: "demo" };
  expect((await api.post("/api/me/login", change)).status).toBe(200);
  expect(server.account("roman.yuryev").fullName).toBe("Роман Юрьев");
  expect(await shown()).toEqual(before);
});

test("what a name had earned before it had an account stays with its person, and not with the name's next owner", async () => {
  const { server } = openRegion("regional");
  const owner = server.api("owner");
  const { id } = cityByCode(server.world, "kedrovsk");
  // The city is given to a name that no account has yet, and is settled under it. The account made
  // afterwards with that login has to pick up those earnings.
  await owner.send("PATCH", `/api/cities/${id}`, { regional_tg: "newcomer" });
  await settleCity(server, "kedrovsk");
  const person = { fullName: "Нина Рудина", role: "regional", cities: ["kedrovsk"] };
  const signIn = { login: "newcomer", password: "закат-над-рекой-7" };
  expect((await owner.post("/api/admin/accounts", { ...person, ...signIn })).status).toBe(200);
  const earned = async () => {
    const { groups } = (await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`)).body.regionalPayroll;
    // Finds the card by the person's full name and not by login, since the login is about to
    // change hands.
    return groups.find(({ displayName }) => displayName === person.fullName)?.currencyBuckets;
  };
  const before = await earned();
  expect(before?.[0]?.salary).toBeGreaterThan(0);

  const path = `/api/admin/staff-credentials/${server.account("newcomer").id}/set`;
  // The rename frees the old login, so it must come before the other manager can take it. Only
  // then can the earnings be tested against a new owner of the same name.
  expect((await owner.post(path, { ...signIn, login: "nina" })).status).toBe(200);
  const taken = { login: "newcomer", currentPassword: "demo" };
  expect((await server.api("regional2").post("/api/me/login", taken)).status).toBe(200);
  expect(await earned()).toEqual(before);
});

test("what a manager has earned is theirs alone, and the same on the director's card", async () => {
  const { server, month } = openRegion("regional2");
  const { cities, currencyBuckets = [], salaryTransfers = [] } = (await month("detail=transfers")).regional;
  const primorsk = cities.find(({ code }) => code === "primorsk");
  expect(primorsk).toMatchObject({ regionalAssigned: false, regionalDirectorAssigned: true });
  // Being only the director there, the manager gets the director's salary and no part of the
  // regional one.
  expect(primorsk?.salary).toBe(primorsk?.regionalDirectorSalary);

  const { regionalPayroll } = (await server.api("owner").get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`))
    .body;
  const card = regionalPayroll.groups.find(({ displayName }) => displayName === "Айгуль Сарсенова");
  for (const { currencyCode, salary, paid, balance } of currencyBuckets) {
    expect(card?.currencyBuckets).toContainEqual({ currencyCode, salary });
    // In this city the regional payouts belong to someone else though they are listed here too, so
    // only the director's kind counts. In the other cities every row is the manager's own.
    const own = salaryTransfers.filter(
      (row) => row.currencyCode === currencyCode && (row.city !== "primorsk" || row.kind === "director"),
    );
    // Two checks in one: the listed payouts add up to the salary, and what is paid and what is
    // still owed split it without a remainder.
    expect([sumOf(own, ({ amount }) => amount), paid + balance]).toEqual([salary, salary]);
  }
  // Roman sees what he gets there himself, and nothing of the director's payouts.
  const others = (await openRegion("regional", server).month("detail=transfers")).regional.salaryTransfers ?? [];
  expect(new Set(others.map(({ kind }) => kind))).toEqual(new Set(["regional"]));
  // The match also fixes the length, so exactly one payout in the whole region may be invalidated.
  expect(others.filter(({ invalidated }) => invalidated)).toMatchObject([{ city: "primorsk", date: "2026-07-11" }]);
});

test("a director's payout is marked only once its receipt is there, and then lowers the balance", async () => {
  const { api, month } = openRegion("regional2");
  const payout = { city: "primorsk", date: "2026-07-15", kind: "director" };
  const state = async () => {
    const { currencyBuckets = [], salaryTransfers = [] } = (await month("detail=transfers")).regional;
    const row = salaryTransfers.find(
      ({ city, date, kind }) => `${city}${date}${kind}` === Object.values(payout).join(""),
    );
    return { balance: currencyBuckets[0]?.balance ?? 0, row };
  };
  const before = await state();
  expect(before.row).toMatchObject({ paid: false, receipt: null });
  const mark = () => api.post("/api/regional-salary-marks", { ...payout, paid: true });
  expect(await mark()).toMatchObject({ status: 422, body: { error: "Сначала прикрепи скрин перевода" } });
  // A refused mark must leave nothing behind: neither the row nor the balance may differ from
  // before.
  expect(await state()).toEqual(before);
  expect((await api.post("/api/regional-salary-receipt", { ...payout, ...RECEIPT })).status).toBe(200);
  expect((await mark()).status).toBe(200);
  const after = await state();
  expect(after.row).toMatchObject({ paid: true, receipt: { count: 1 } });
  // The balance falls by exactly the amount of this payout. The first bucket is the right one as
  // long as it is in this city's currency.
  expect(after.balance).toBe(before.balance - (before.row?.amount ?? 0));
});

test("the workday has the shifts as the workday's own read, with deleted ones in the city's time", async () => {
  const { api, month } = openRegion("regional");
  const { regional, loadedSections } = await month(`detail=workday&date=${TEST_DATE}`);
  expect([loadedSections.includes("workday"), regional.workdaysLoadedDate]).toEqual([true, TEST_DATE]);
  const [home, primorsk] = regional.workdays ?? [];
  // The workday's own read is the reference, so the region must give the same shifts with the same
  // fields, not a shortened form of them.
  const own = (await api.get<{ shifts: object[] }>(`/api/work-day?city=severogorsk&date=${TEST_DATE}`)).body;
  expect(home?.shifts).toEqual(own.shifts);
  expect(home?.finance.sum).toBe(regional.summary?.byCity[0]?.dailyFinance[TEST_DATE]?.oborot);
  // The time has no offset because it is already the city's local one.
  expect(primorsk?.deletedShifts).toMatchObject([
    { deleted_at: "2026-07-16T17:42", deletion_reason: expect.any(String) },
  ]);

  // A day that has not come yet, outside the month asked for as well, gives a workday with no day
  // record and an empty list of shifts instead of an error.
  const later = (await month("detail=workday&date=2026-08-03")).regional.workdays?.[0];
  expect([later?.day, later?.shifts]).toEqual([undefined, []]);
});

test("the analysis of a region shows the regional screen's own money, and adds no tenge to roubles", async () => {
  const { api, month, summary } = openRegion("regional2");
  const path = `/api/reg-summary?month=${MONTH}&date=${MONTH}-01&detail=analysis`;
  const { regional } = (await api.get<RegionAnalysis>(path)).body;
  // Asked for the same date as the analysis, so that both replies describe the same selection.
  const screen = (await month(`date=${MONTH}-01`)).regional;
  // The buckets are an array in one reply and an object keyed by currency in the other, and their
  // order has to agree too.
  expect(regional.currencyBuckets).toMatchObject(Object.values(screen.summary?.currencyBuckets ?? {}));
  expect(regional.currencyBuckets.map(({ salary }) => salary)).toEqual(
    screen.currencyBuckets?.map(({ salary }) => salary),
  );
  for (const { code, oborot, net, exits, monthGoal } of regional.cities) {
    const { total } = (await summary(code)).totals;
    // The goal is checked against the targets read and the rest against the city's summary, so
    // each figure has its own source.
    const { target } = (await api.get<SummaryTargetRecord>(`/api/targets?city=${code}&month=${MONTH}`)).body;
    expect([oborot, net, exits, monthGoal]).toEqual([total.sum, total.net, total.exits, target]);
  }
  const [first] = regional.currencyBuckets;
  // With mixed currencies the month's revenue is that of the first bucket alone. The daily figures
  // must add up to the same sum, so tenge slipping into any day would break it.
  expect([regional.mixedCurrency, regional.monthly.revenue]).toEqual([true, first?.oborot]);
  expect(sumOf(regional.daily, ({ oborot }) => oborot)).toBe(first?.oborot);
});
