/*
 * Drives the bonus rules over the server's API against a freshly opened city and checks what is
 * owed, offered, listed and announced. A proposal made by hand goes through propose and decide,
 * and shows up in the pay reports once approved. Offers by the network's rules appear when a day
 * is closed, so those tests set the rule, then reopen, change and close a day, and read the bonus
 * records directly. The order of these calls matters, because reopening takes undecided offers
 * back and closing judges the month again under the settings of that moment.
 */
import { expect, test } from "vitest";
import type { CityRecord } from "../../contracts/city";
import type { NotificationsReply } from "../../contracts/notifications";
import type { PayrollReport, PayslipReport } from "../../contracts/payroll";
import type { EmployeeBonuses, EmployeeMonthAnalytics, WaitingBonus } from "../../contracts/rating";
import { cityByCode } from "../ground/rights";
import { awardsOf } from "../pay/awards";
import { MONTH, openCity } from "../summary/summary.fixture";
import { dayOf } from "../workday/days";
import { bonusesOf } from "./records";

/**
 * Each call opens its own city, so settings and records changed in one test don't reach another.
 * The helpers speak about the city's first employee unless told otherwise.
 */
function openBonuses() {
  const opened = openCity();
  const { server, owner, city, query, summary } = opened;
  const { id = "", fullName = "" } = city.employees[0] ?? {};
  const range = `from=${MONTH}-01&to=${MONTH}-31`;
  const proposal = { city: city.code, employee: id, amount: "1000", reason: "За рекорд" };

  // Reads the same person's bonus and payout from payroll, payslip and analytics. Adding one sum
  // to all six figures is then enough to prove that the three reports agree and none counts it
  // twice.
  async function owed() {
    const { rows } = (await owner.get<PayrollReport>(`/api/payroll?city=${city.code}&${range}`)).body;
    const { gross } = (await owner.get<PayslipReport>(`/api/payroll/payslip/${id}?${query()}`)).body;
    const { totals } = (await owner.get<EmployeeMonthAnalytics>(`/api/analytics/employee/${id}?${query()}`)).body;
    // Payroll rows are matched by full name, the other two reports by id. Without a matching row
    // both payroll figures count as 0.
    const row = rows.find(({ employee }) => employee === fullName);
    return [row?.bonus ?? 0, row?.payout ?? 0, gross.bonus, gross.total, totals.bonus, totals.payout];
  }

  return {
    ...opened,
    id,
    owed,
    days: async () => (await summary()).days,
    // Fields in the change replace those of the default proposal, so a test can spoil a single
    // value, as the one on refused amounts does.
    propose: (change = {}) =>
      server.api("admin").post<{ item: { id: string } }>("/api/employee-bonuses", { ...proposal, ...change }),
    decide: async (login: string, bonusId: string, status = "approved") =>
      (await server.api(login).post(`/api/employee-bonuses/${bonusId}/decide`, { status })).status,
  };
}

test("a bonus is owed once, from its approval by somebody else, and changes no day", async () => {
  const { owed, days, propose, decide } = openBonuses();
  // Awaits inside an array literal run from left to right, one after another. The tests rely on
  // this wherever a later request needs the effect of an earlier one.
  const [before, daysBefore] = [await owed(), await days()];
  const [{ id }, rejected] = [(await propose()).body.item, (await propose()).body.item];
  // The administrator made this proposal and gets 422 for deciding it, while the observer gets
  // 403. Neither attempt may settle it, or the approval further down would be answered with 409.
  expect([await decide("admin", id), await decide("observer", id)]).toEqual([422, 403]);
  expect([await decide("owner", rejected.id, "rejected"), await decide("owner", rejected.id)]).toEqual([200, 409]);
  // One proposal is still pending and the other rejected, and neither may move any of the six
  // figures.
  expect(await owed()).toEqual(before);

  expect([await decide("regional", id), await decide("director", id)]).toEqual([200, 409]);
  // Two people tried to approve, yet each figure grows by 1000 and not by 2000. The summary's days
  // stay as they were, since a bonus belongs to the person's pay and not to a day's result.
  expect([await owed(), await days()]).toEqual([before.map((sum) => sum + 1000), daysBefore]);
});

test("a regional manager finds what waits in all their cities; a lent second city makes no manager one", async () => {
  const { server, city, propose, decide } = openBonuses();
  const [{ id }, { accountId }] = [(await propose()).body.item, server.account("manager")];
  // The manager gets a second city through a delegation. Having several cities this way must not
  // give them the regional manager's right to decide.
  const grant = { targetRef: `a:${accountId}`, city: "primorsk", expiresOn: "2026-07-20" };
  expect((await server.api("owner").post("/api/access-delegations", grant)).status).toBe(200);
  const waiting = async (login: string) => {
    const { items } = (await server.api(login).get<{ items: WaitingBonus[] }>("/api/employee-bonuses/waiting")).body;
    return items.map(({ reason }) => reason);
  };
  // The first reason isn't proposed here: it was already waiting when the city was opened. The
  // second is the proposal from above, so the list runs from oldest to newest.
  expect(await waiting("regional")).toEqual(["Рекорд точки за месяц", "За рекорд"]);
  expect([await waiting("admin"), await waiting("manager"), await decide("manager", id)]).toEqual([[], [], 422]);
  // Counts notices by kind and by the reason at the end of the text, which leaves out the bonus
  // that was waiting before.
  const told = async (login: string) =>
    (await server.api(login).get<NotificationsReply>("/api/notifications?limit=50")).body.items.filter(
      ({ body, kind }) => kind === "bonus" && body.endsWith("За рекорд"),
    ).length;
  expect([await told("regional"), await told("manager")]).toEqual([1, 0]);

  // Nobody works there any more, and the bonuses are still theirs.
  Object.assign(city, { isArchived: true, employees: [] });
  expect(await waiting("regional")).toEqual(["Рекорд точки за месяц", "За рекорд"]);
  const { cities } = (await server.api("regional").get<{ cities: CityRecord[] }>("/api/cities")).body;
  expect(cities.map(({ code }) => code)).toContain(city.code);
});

test.each(["03", "31"])("an award dated the %s counts in its month, on a day worked or still to come", async (day) => {
  const { city, id, owed } = openBonuses();
  const before = await owed();
  // The award is put straight into the records, without a proposal or a decision, so what is
  // tested is how the reports pick awards by date.
  awardsOf(city).push({ employeeId: id, name: "", date: `${MONTH}-${day}`, amount: 700, source: "test" });
  expect(await owed()).toEqual(before.map((sum) => sum + 700));
});

test("takings that were corrected after the closing leave no offer behind", async () => {
  const { owner, city, post } = openBonuses();
  // The rule has to be set before the day is closed, because the closing reads the settings to
  // work out its offers.
  await owner.post("/api/ops-settings", { sborBonusRub: 1_000_000, sborBonusAmount: 900 });
  const date = `${MONTH}-15`;
  const [shift] = dayOf(city, date).shifts;
  // Reopening withdraws the undecided offer, and the closing makes it again if the corrected month
  // still reaches the threshold.
  async function offeredAfter(revenue: number): Promise<number[]> {
    await post("/api/work-day/reopen", { date, reason: "проверка" });
    await post("/api/work-day/shift", { date, id: shift?.id, revenue, reason: "опечатка" });
    expect((await post("/api/work-day/commit", { date, status: "closed" })).status).toBe(200);
    // Bonuses without offeredFor were not made by a rule and are left out.
    return bonusesOf(city).flatMap(({ offeredFor, amount }) => (offeredFor ? amount : []));
  }
  // 1,500,000 passes the threshold of 1,000,000 on its own and brings 900. With 15,000 in its
  // place the month falls short, so the offer withdrawn on reopening isn't made again.
  expect([await offeredAfter(1_500_000), await offeredAfter(15_000)]).toEqual([[900], []]);
});

// The mistaken and the real shift bring 600,000 each. Once the mistaken one is cancelled, the real
// one alone still passes 500,000, but the month no longer reaches 1,000,000.
test.each([
  { threshold: 500_000, stillOffered: 1 },
  { threshold: 1_000_000, stillOffered: 0 },
])("a month of $threshold is judged anew without a shift that was somebody else's", async (expected) => {
  const { owner, city, post } = openBonuses();
  const [early, late] = [`${MONTH}-14`, `${MONTH}-15`];
  const namesOn = (date: string) => dayOf(city, date).shifts.map(({ fields }) => fields.employee_name);
  // Somebody who works on the later day and not on the earlier one, so that the mistaken shift is
  // their sole tie to the earlier day.
  const own = dayOf(city, late).shifts.find(({ fields }) => !namesOn(early).includes(fields.employee_name));
  const { employee_id, employee_name } = own?.fields ?? {};
  const offers = () => bonusesOf(city).filter(({ offeredFor }) => offeredFor === `takings:${MONTH}:${employee_id}`);
  // Returns the shift's id, which the later cancellation needs. An empty path writes a shift, new
  // or existing depending on whether the body has an id.
  async function correct(date: string, path: string, body: object): Promise<string> {
    await post("/api/work-day/reopen", { date, reason: "проверка" });
    const { shift } = (await post(`/api/work-day/shift${path}`, { date, ...body })).body as { shift?: { id: string } };
    expect((await post("/api/work-day/commit", { date, status: "closed" })).status).toBe(200);
    return shift?.id ?? "";
  }

  await owner.post("/api/ops-settings", { sborBonusRub: expected.threshold, sborBonusAmount: 900 });
  const mistake = await correct(early, "", { employee_id, employee_name, client_key: "mistake", revenue: 600_000 });
  await correct(late, "", { id: own?.id, revenue: 600_000 });
  expect(offers()).toHaveLength(1);
  // After this the person is no longer among the day's people. Their month is judged all the same,
  // because the closing also goes through everybody who has a withdrawn offer.
  await correct(early, `/${mistake}/cancel`, { reason: "не тот человек" });
  expect(offers()).toHaveLength(expected.stillOffered);
});

test("a newcomer who got their card after their name was typed into the day is offered the first shift's bonus", async () => {
  const { owner, city, post } = openBonuses();
  await owner.post("/api/ops-settings", { traineeBonus: 700 });
  const [date, name] = [`${MONTH}-16`, "Новичок Первый"];
  // No employee_id is sent, so the name is all that can tie this shift to the card made next.
  // Level P marks the shift as a first day, whatever level the card has.
  await post("/api/work-day/shift", { date, employee_name: name, level_code: "P", revenue: 4000, client_key: "first" });
  const { id } = (await post("/api/employees", { full_name: name, level_code: "N", status: "intern" })).body;
  expect((await post("/api/work-day/commit", { date, plan: 50_000, status: "closed" })).status).toBe(200);
  expect(bonusesOf(city).map(({ offeredFor }) => offeredFor)).toContain(`first-shift:${id}`);
  // Also whoever has closed the day hears that it waits.
  const { items } = (await owner.get<NotificationsReply>("/api/notifications")).body;
  expect(items.map(({ title }) => title)).toContain(`Предложен бонус: ${name}`);
});

test.each(["Новичок Первый", "Новичок Перваков"])(
  "a newcomer who got their card after their first day was closed, and is now %s, is offered its bonus with the next closing",
  async (full_name) => {
    const { owner, city, post } = openBonuses();
    await owner.post("/api/ops-settings", { traineeBonus: 700 });
    // The next closing is of an earlier date: what counts is the order of closing, not the
    // calendar.
    const [first, next] = [`${MONTH}-16`, `${MONTH}-15`];
    const name = "Новичок Первый";
    const shift = { date: first, employee_name: name, level_code: "P", revenue: 4000, client_key: "first" };
    await post("/api/work-day/shift", shift);
    // There is no card yet, so no offer can be made, but the closing remembers 700 for this day.
    expect((await post("/api/work-day/commit", { date: first, plan: 50_000, status: "closed" })).status).toBe(200);
    const { id } = (await post("/api/employees", { full_name: name, level_code: "N", status: "active" })).body;
    expect((await post("/api/employees", { id, full_name, level_code: "N", status: "active" })).status).toBe(200);
    await post("/api/work-day/reopen", { date: next, reason: "проверка" });
    // Each closing looks again at all closed days with a remembered sum, so closing the 15th
    // brings the offer for the 16th.
    expect((await post("/api/work-day/commit", { date: next, status: "closed" })).status).toBe(200);
    expect(bonusesOf(city).filter(({ offeredFor }) => offeredFor === `first-shift:${id}`)).toHaveLength(1);
  },
);

test("the first shift's bonus is for no day that was closed before its rule was switched on", async () => {
  const { owner, city, post } = openBonuses();
  const [date, mistaken] = [`${MONTH}-16`, `${MONTH}-15`];
  const [named, veteran] = ["Новичок Первый", "Новичок Второй"];
  for (const full_name of [named, veteran]) {
    expect((await post("/api/employees", { full_name, level_code: "N", status: "active" })).status).toBe(200);
  }
  const employee_id = city.employees.find(({ fullName }) => fullName === veteran)?.id;
  const first = { date, level_code: "P", revenue: 4000 };
  // One shift carries a name alone and the other an id as well, so both ways of finding the person
  // are covered.
  await post("/api/work-day/shift", { ...first, employee_name: named, client_key: "named" });
  await post("/api/work-day/shift", { ...first, employee_id, employee_name: veteran, client_key: "bound" });
  expect((await post("/api/work-day/commit", { date, plan: 50_000, status: "closed" })).status).toBe(200);
  // The 16th was closed without a remembered sum, and switching the rule on now doesn't give it
  // one.
  await owner.post("/api/ops-settings", { traineeBonus: 700 });

  const offered = () => bonusesOf(city).flatMap(({ offeredFor, employeeId }) => (offeredFor ? employeeId : []));
  async function correct(path: string, change: object): Promise<string> {
    await post("/api/work-day/reopen", { date: mistaken, reason: "проверка" });
    const { shift } = (await post(`/api/work-day/shift${path}`, { date: mistaken, ...change })).body as {
      shift?: { id: string };
    };
    expect((await post("/api/work-day/commit", { date: mistaken, status: "closed" })).status).toBe(200);
    return shift?.id ?? "";
  }
  const mistake = { employee_id, employee_name: veteran, level_code: "P", revenue: 4000, client_key: "mistake" };
  const id = await correct("", mistake);
  // Closing the 15th remembers 700 for that day alone. The veteran is offered it for the mistaken
  // shift, and the one named on the 16th gets nothing.
  expect(offered()).toEqual([employee_id]);
  await correct(`/${id}/cancel`, { reason: "не тот человек" });
  // With the mistake gone, the veteran's real first shift on the 16th must not bring the offer
  // back.
  expect(offered()).toEqual([]);
});

test("a first shift's bonus outlives the correction of its day after the rule was switched off", async () => {
  const { owner, city, post } = openBonuses();
  await owner.post("/api/ops-settings", { traineeBonus: 700 });
  const date = `${MONTH}-16`;
  const newcomer = { full_name: "Новичок Первый", level_code: "N", status: "active" };
  const { id } = (await post("/api/employees", newcomer)).body;
  const first = { employee_id: id, employee_name: newcomer.full_name, level_code: "P", revenue: 4000 };
  await post("/api/work-day/shift", { date, ...first, client_key: "first" });
  expect((await post("/api/work-day/commit", { date, plan: 50_000, status: "closed" })).status).toBe(200);
  // A sum of 0 stops new promises but doesn't erase the 700 kept for the day, from which the
  // second closing makes the offer again.
  await owner.post("/api/ops-settings", { traineeBonus: 0 });
  await post("/api/work-day/reopen", { date, reason: "проверка" });
  expect((await post("/api/work-day/commit", { date, status: "closed" })).status).toBe(200);
  expect(bonusesOf(city).filter(({ offeredFor }) => offeredFor === `first-shift:${id}`)).toMatchObject([
    { amount: 700 },
  ]);
});

test("what was earned in the new city stays offered when a mistaken shift in the old one is deleted", async () => {
  const { server, owner, post } = openBonuses();
  await owner.post("/api/ops-settings", { traineeBonus: 700, sborBonusRub: 1_000_000, sborBonusAmount: 900 });
  const newcomer = { full_name: "Новичок Первый", level_code: "N", status: "active" };
  const { id } = (await post("/api/employees", newcomer)).body;
  async function correct(day: { city?: string; date: string }, path: string, change: object): Promise<string> {
    await post("/api/work-day/reopen", { ...day, reason: "проверка" });
    const { shift } = (await post(`/api/work-day/shift${path}`, { ...day, ...change })).body as {
      shift?: { id: string };
    };
    expect((await post("/api/work-day/commit", { ...day, status: "closed" })).status).toBe(200);
    return shift?.id ?? "";
  }
  // The takings equal the threshold exactly, which is enough, so the shift in the new city earns
  // both bonuses by itself.
  const work = { employee_id: id, employee_name: newcomer.full_name, level_code: "P", revenue: 1_000_000 };
  const [wrong, right] = [{ date: `${MONTH}-14` }, { city: "primorsk", date: `${MONTH}-15` }];
  const mistake = await correct(wrong, "", { ...work, client_key: "mistake" });
  expect((await post("/api/employees", { ...newcomer, id, city: right.city })).status).toBe(200);
  await correct(right, "", { ...work, client_key: "work" });
  // Reopening withdraws both offers in whichever city they lie. The closing then counts the
  // person's days in other cities too, and puts the new offers where their card is now.
  await correct(wrong, `/${mistake}/cancel`, { reason: "не тот день" });
  const offers = bonusesOf(cityByCode(server.world, right.city)).map(({ offeredFor }) => offeredFor);
  expect(offers.sort()).toEqual([`first-shift:${id}`, `takings:${MONTH}:${id}`]);
});

test("the bonus of somebody who moved before their day was closed is decided by the new city's administrator", async () => {
  const { server, owner, city, id, post, decide } = openBonuses();
  await owner.post("/api/ops-settings", { shiftsBonusN: 1, shiftsBonusAmount: 900 });
  const date = `${MONTH}-15`;
  // The day has to be open while the card moves, so that its closing finds the person already in
  // the other city.
  await post("/api/work-day/reopen", { date, reason: "проверка" });
  const { fullName = "", level = "", status = "" } = city.employees[0] ?? {};
  const card = { id, full_name: fullName, level_code: level, status, city: "primorsk" };
  expect((await owner.post("/api/employees", card)).status).toBe(200);
  const offers = () => bonusesOf(cityByCode(server.world, "primorsk")).filter(({ employeeId }) => employeeId === id);
  expect((await post("/api/work-day/commit", { date, status: "closed" })).status).toBe(200);
  expect(offers()).toHaveLength(1);
  // The day that brought it is being corrected, though in another city.
  await post("/api/work-day/reopen", { date, reason: "проверка" });
  expect(offers()).toEqual([]);
  expect((await post("/api/work-day/commit", { date, status: "closed" })).status).toBe(200);

  // The administrator now has the new city alone. They may decide here, as the offer was proposed
  // by the rule and not by them.
  server.account("admin").cities = ["primorsk"];
  const listed = await server.api("admin").get<EmployeeBonuses>(`/api/employee-bonuses?city=primorsk&employee=${id}`);
  const [offer] = listed.body.items;
  expect(offer).toMatchObject({ amount: 900, status: "pending" });
  expect(await decide("admin", offer?.id ?? "")).toBe(200);
});

test("a city that counts in tenge is offered no bonus by the rules in roubles", async () => {
  const { server, owner, post } = openBonuses();
  // Thresholds of 1 let a single first-day shift of 4000 meet all three rules, so an empty result
  // can come from the currency alone.
  await owner.post("/api/ops-settings", {
    shiftsBonusN: 1,
    shiftsBonusAmount: 900,
    sborBonusRub: 1,
    sborBonusAmount: 900,
    traineeBonus: 700,
  });
  const date = `${MONTH}-15`;
  async function offeredIn(city: string): Promise<string[]> {
    const [worker] = cityByCode(server.world, city).employees;
    const newcomer = { employee_id: worker?.id, employee_name: worker?.fullName, level_code: "P", revenue: 4000 };
    await post("/api/work-day/reopen", { city, date, reason: "проверка" });
    await post("/api/work-day/shift", { city, date, ...newcomer, client_key: city });
    expect((await post("/api/work-day/commit", { city, date, status: "closed" })).status).toBe(200);
    // All cities are searched, so an offer put into some other city would be noticed too.
    const offers = server.world.cities.flatMap(bonusesOf).filter(({ employeeId }) => employeeId === worker?.id);
    return offers.map(({ offeredFor = "" }) => offeredFor.split(":")[0] ?? "").sort();
  }
  expect([await offeredIn("aksai"), await offeredIn("severogorsk")]).toEqual([
    [],
    ["first-shift", "shifts", "takings"],
  ]);
});

test("an offer in roubles outlives the correction of a day that its person has worked in a city with tenge", async () => {
  const { server, owner, city, id } = openBonuses();
  const offer = { id: "kept", employeeId: id, amount: 900, reason: "", proposedBy: { id: 0, fullName: "" } };
  bonusesOf(city).push({ ...offer, offeredFor: `shifts:${MONTH}:${id}` });
  const date = `${MONTH}-15`;
  const [shift] = dayOf(cityByCode(server.world, "aksai"), date).shifts;
  // The person now stands in the tenge city's day, and the offer's key matches that person and
  // month. Withdrawing it would lose it, since closing a day there offers nothing anew.
  Object.assign(shift?.fields ?? {}, { employee_id: id });
  const reopened = await owner.post("/api/work-day/reopen", { city: "aksai", date, reason: "проверка" });
  expect([reopened.status, bonusesOf(city).some((each) => each.id === offer.id)]).toEqual([200, true]);
});

test("of two offers for one occasion, as two merged cards bring them, one can be approved", async () => {
  const { city, id, decide } = openBonuses();
  const offer = { employeeId: id, amount: 500, reason: "", proposedBy: { id: 0, fullName: "" } };
  // Both are put in directly, because a closing skips an occasion that already has an offer. A
  // merge rewrites the person at the end of each key, which can make two keys equal.
  for (const name of ["first", "second"]) bonusesOf(city).push({ ...offer, id: name, offeredFor: `first-shift:${id}` });
  expect([await decide("owner", "first"), await decide("owner", "second")]).toEqual([200, 422]);
  // The refused approval leaves the second offer undecided, so it can still be rejected and
  // doesn't wait forever.
  expect(await decide("owner", "second", "rejected")).toBe(200);
});

// Amounts arrive as text and must be whole and positive. «1e3» is refused although JavaScript
// would read it as 1000.
test.each(["", "0", "-5", "10.5", "1e3"])("the amount «%s» is refused", async (amount) => {
  expect((await openBonuses().propose({ amount })).status).toBe(400);
});
