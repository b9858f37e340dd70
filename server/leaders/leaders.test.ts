/*
 * Checks how city leaders are paid: what the payroll shows for each day, what a payment accepts or
 * refuses, how a surplus is set off or returned, and who earns a day after a handover. openPayroll
 * opens a city and wraps the requests, and overpay builds on it to leave a leader with too much
 * money. The steps within a test change the same server one after another, so their order matters.
 * Fields ending in Minor hold hundredths, while shares and expenses are in whole units.
 */
import { expect, test } from "vitest";
import type { AppointmentDue, DirectorPayrollReply } from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import { holdingsIn, regionalHolders } from "../cities/regionals";
import { lockMonth } from "../closure/closure.fixture";
import { cityDays } from "../director/city-month";
import { TEST_DATE } from "../in-process";
import { MONTH, openCity } from "../summary/summary.fixture";
import { knownDates, runningDay } from "../workday/days";
import { leaderDay } from "./salary";

/**
 * Lies before TEST_DATE: the tests pay it as a closed day, while TEST_DATE is the running day
 * until a test commits it.
 */
const YESTERDAY = "2026-07-15";

/**
 * The readers ask the server anew on every call, so a value read before a write can be compared
 * with one read after it.
 */
function openPayroll(code: string) {
  const opened = openCity(code);
  const { server, owner, post } = opened;
  const payroll = async () => (await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`)).body;
  const row = async () => (await payroll()).byCity.find(({ city }) => city === code);
  const salaryDay = async (date: string) => (await row())?.leaderSalaryDays.find((day) => day.date === date);
  return {
    ...opened,
    payroll,
    row,
    salaryDay,
    // The id goes out as text, the form in which the route compares it with the administrators'
    // ids.
    name: (login: string) => post("/api/director/city-leader", { tgId: String(server.account(login).id) }),
    // The default amount of 1 serves the calls that are refused for the day or its leader, as
    // these checks come before the one of the amount. A clientKey is needed only to try a repeated
    // request.
    pay: (date: string, expectedAmountMinor = 1, clientKey?: string) =>
      post("/api/director/city-leader-salary/mark", { date, paid: true, expectedAmountMinor, clientKey }),
    // A negative amount takes expenses back and so raises the day's share.
    spend: (date: string, amount: number) =>
      post("/api/expenses", { kind: "expense", date, amount, category: "Прочее", comment: "бумага" }),
  };
}

test("the cards are sums of the cities' own shares, each in its currency", async () => {
  const { payroll, summary, server } = openPayroll("severogorsk");
  const { byCity, regionalPayroll, summaryProjection } = await payroll();
  const home = byCity.find(({ city }) => city === "severogorsk");
  // Shares come in whole units, and the payroll answers in hundredths.
  const base = sumOf((await summary()).days, ({ adminShare }) => adminShare * 100);
  expect(home).toMatchObject({
    leaderSalaryBaseMinor: base,
    leaderSalaryMinor: base + (home?.cityDuelAdjustmentMinor ?? 0),
  });
  // As long as nothing was changed after a payment, no day may show a difference.
  expect(byCity.flatMap((row) => row.leaderSalaryDays).filter((day) => day.reconciliationDeltaMinor)).toEqual([]);
  expect(home?.leaderSalaryPaidMinor).toBeGreaterThan(0);

  const buckets = regionalPayroll.groups.flatMap(({ currencyBuckets }) => currencyBuckets);
  for (const currency of ["RUB", "KZT"]) {
    // Each currency is summed by itself, because a total of roubles and tenge would say nothing.
    const isOwn = ({ currencyCode }: { currencyCode: string }) => currencyCode === currency;
    expect(sumOf(buckets.filter(isOwn), ({ salary }) => salary)).toBe(
      sumOf(summaryProjection.byCity.filter(isOwn), (city) => city.regionalShare + city.regionalDirectorShare),
    );
  }
  // The second holder has posts in three cities, one as director and two as regional. In each of
  // them a part is paid and a part is still owed.
  const [, second] = regionalHolders(server.world, MONTH);
  expect(second?.holdings.map(({ city, role, paid, salary }) => [city.code, role, paid > 0, salary > paid])).toEqual([
    ["primorsk", "director", true, true],
    ["kedrovsk", "regional", true, true],
    ["aksai", "regional", true, true],
  ]);
});

test("a city that was given up before it ever worked has no card, also after its running day was read", async () => {
  const { payroll, server } = openPayroll("severogorsk");
  // Called for its effect on the world alone: reading the running day must not be enough to give
  // the city a card.
  for (const city of server.world.cities) runningDay(server.world, city);
  expect((await payroll()).byCity.map(({ city }) => city)).not.toContain("lesogorsk");
});

test("each leader has a share of their own days, and the shares are the city's month", async () => {
  const { row, name, server } = openPayroll("severogorsk");
  const before = await row();
  await name("admin");
  const after = await row();
  // The present leader comes first in the shares, also with no day earned yet, and former earners
  // follow. Anything in others would mean that a third person got a part.
  const [present, former, ...others] = after?.leaderShares ?? [];
  const people = [present, former].map((share) => share?.leader?.tgId);
  expect([people, others]).toEqual([["admin", "manager"].map((login) => server.account(login).id), []]);
  expect(after?.leaderSalaryMinor).toBe(before?.leaderSalaryMinor);
  const sum = (key: "leaderSalaryMinor" | "leaderSalaryPaidMinor") => (present?.[key] ?? 0) + (former?.[key] ?? 0);
  // What was paid before the handover stays with the former leader in full, and the two salaries
  // still add up to the month's.
  expect([sum("leaderSalaryMinor"), former?.leaderSalaryPaidMinor]).toEqual([
    before?.leaderSalaryMinor,
    before?.leaderSalaryPaidMinor,
  ]);
});

test("a day is paid once, for the confirmed amount, also in a closed month; a later change shows as a difference", async () => {
  const { salaryDay, pay, spend, server } = openPayroll("severogorsk");
  const shown = await salaryDay(YESTERDAY);
  // A day that has not been paid carries no difference at all, not even a zero.
  expect(shown).not.toHaveProperty("reconciliationDeltaMinor");
  await spend(YESTERDAY, 1000);
  // The expense came after the amount was read, so the confirmed sum is no longer the one that is
  // due.
  expect((await pay(YESTERDAY, shown?.salaryMinor)).body.code).toBe("salary_changed");

  // The leader bears 30 % of the 1000 spent: 300, or 30 000 in hundredths.
  const due = (shown?.salaryMinor ?? 0) - 30_000;
  expect((await pay(YESTERDAY, due, "one")).body).toMatchObject({ ok: true, idempotentReplay: false });
  // The same key gets the first answer again and pays nothing. A new key, as in the next step, is
  // a new request and finds the day settled.
  expect((await pay(YESTERDAY, due, "one")).body).toMatchObject({ ok: true, idempotentReplay: true });
  expect((await pay(YESTERDAY, due, "two")).body.code).toBe("already_paid");
  expect((await pay(TEST_DATE)).body.code).toBe("day_open");

  await spend(YESTERDAY, -2000);
  // Taking back 2000 raises the share by 600, so 60 000 hundredths are owed again on a day that
  // already has a payment.
  expect(await salaryDay(YESTERDAY)).toMatchObject({ paidAmountMinor: due, reconciliationDeltaMinor: 60_000 });
  await spend("2026-07-10", 1000);
  // This day was paid before, so the expense leaves 300 too much on it. Its leader still leads the
  // city, hence nothing can be returned as money.
  expect(await salaryDay("2026-07-10")).toMatchObject({ reconciliationDeltaMinor: -30_000, canMarkPaid: false });
  lockMonth(server.world, MONTH);
  // The 60 000 owed for yesterday less the 30 000 too much for the 10th leaves 30 000, the only
  // amount accepted. The locked month does not stop the payment.
  expect((await pay(YESTERDAY, 60_000)).body.code).toBe("salary_changed");
  expect((await pay(YESTERDAY, 30_000)).status).toBe(200);
  // The payment for yesterday also moved the surplus off the 10th, which is now even.
  expect(await salaryDay("2026-07-10")).toMatchObject({ reconciliationDeltaMinor: 0 });
});

test("what a leader got too much last month is taken off the next payments, however many days it takes", async () => {
  const { owner, city, salaryDay, pay, spend, name, post } = openPayroll("severogorsk");
  // Gives what is due in June and in July, in this order, with 0 for a month in which the city has
  // no row.
  const monthsDue = async () => {
    const months = await Promise.all(
      ["2026-06", MONTH].map((month) => owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${month}`)),
    );
    return months.map(({ body }) => body.byCity.find((row) => row.city === city.code)?.leaderSalaryDueMinor ?? 0);
  };
  const [newest = 0, older = 0] = [await salaryDay(YESTERDAY), await salaryDay("2026-07-14")].map(
    (day) => day?.salaryMinor,
  );
  const [, due = 0] = await monthsDue();
  // A leader's share is 30 %. It takes the whole of yesterday's pay, and a part of the day before.
  const spent = Math.ceil(newest / 300) * 10 + 1000;
  // 30 % of spent, in hundredths, is spent * 30. If newest were 450 000, spent would be 1500 * 10
  // + 1000 = 16 000, the surplus 480 000 and the rest 30 000: yesterday is used up and a little is
  // left for the 14th.
  const [surplus, rest] = [spent * 30, spent * 30 - newest];
  await spend("2026-06-10", spent);
  // June does not go below zero, since its surplus is already taken off what July owes.
  expect(await monthsDue()).toEqual([0, due - surplus]);
  // No money was handed over for yesterday, yet the surplus covers it whole, so nothing is left to
  // pay.
  expect((await pay(YESTERDAY, newest)).body.code).toBe("already_paid");
  expect(await salaryDay("2026-07-14")).toMatchObject({ credits: [{ date: "2026-06-10", amountMinor: rest }] });
  expect((await pay("2026-07-14", older - rest)).status).toBe(200);
  // The surplus fell from July's sum first and the payment of older - rest fell after it. As
  // surplus - rest is newest, the sum is lower by newest + older.
  expect(await monthsDue()).toEqual([0, due - newest - older]);

  // The next leader owes nothing for the last one.
  await spend("2026-07-13", 1000);
  await name("admin");
  await post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  // The former leader has 300 too much for the 13th, and still the new leader's day carries no
  // credit.
  const ofNext = await salaryDay(TEST_DATE);
  expect(ofNext).toMatchObject({ leaderName: "Оксана Селезнёва", credits: [] });
  // July's due is the new leader's day alone: a surplus of somebody else does not lower it.
  expect(await monthsDue()).toEqual([0, ofNext?.salaryMinor]);
});

/** The city's leader, whom somebody else may follow first, is paid all that is left, then 300 ₽ of a paid day too much. */
async function overpay(code: string, next?: string) {
  const opened = openPayroll(code);
  const { row, name, pay, spend, salaryDay } = opened;
  // Read before anybody else is named, because afterwards the row shows the next leader.
  const former = (await row())?.leaderSalaryLeader?.name;
  if (next) expect((await name(next)).status).toBe(200);
  // Every open amount is paid first, so that the expense below leaves a pure surplus with no
  // unpaid day to set it off against.
  for (const { date, salaryMinor, paid } of (await row())?.leaderSalaryDays ?? [])
    if (!paid) expect((await pay(date, salaryMinor)).status).toBe(200);
  const share = (await opened.day(YESTERDAY))?.adminShare ?? 0;
  await spend(YESTERDAY, 1000);
  // Measured as the drop in the day's share and not written as a constant, so the tests work with
  // whatever the expense really took.
  const surplus = share - ((await opened.day(YESTERDAY))?.adminShare ?? 0);
  // The day still belongs to the leader who earned it, also when another one has been named since.
  expect(await salaryDay(YESTERDAY)).toMatchObject({ leaderName: former, reconciliationDeltaMinor: -surplus * 100 });
  return { ...opened, surplus };
}

test("what a former leader got too much comes back as money once they lead no city", async () => {
  const { surplus, row, salaryDay, pay } = await overpay("severogorsk", "admin");
  expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: true, credits: [] });
  // The sign is part of the confirmation: money that comes back has to be confirmed as a negative
  // amount.
  expect((await pay(YESTERDAY, surplus * 100)).body.code).toBe("salary_changed");
  expect((await pay(YESTERDAY, -surplus * 100, "one")).status).toBe(200);
  // After the return the day is even, so a second request under a new key has nothing left to
  // settle.
  expect((await pay(YESTERDAY, -surplus * 100, "two")).body.code).toBe("already_paid");
  expect((await row())?.leaderShares?.at(-1)).toMatchObject({
    leader: { username: "manager" },
    leaderSalaryDueMinor: 0,
  });
});

test("a leader returns what they got too much once their city is archived", async () => {
  // Nobody follows here, so the leader keeps the city and the surplus waits for later payments.
  const { city, salaryDay } = await overpay("primorsk");
  expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: false });
  // Set on the world itself, without a request. The next read already treats the leader as one who
  // leads no city.
  city.isArchived = true;
  expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: true });
});

test("who leads another city by now is paid less there, which settles both", async () => {
  const { surplus, server, owner, salaryDay, pay } = await overpay("primorsk", "manager2");
  // The helpers of openPayroll speak for primorsk, so requests for the other city go through the
  // owner with its code.
  const inNext = (path: string, body: object) => owner.post(path, { city: "severogorsk", ...body });
  await inNext("/api/director/city-leader", { tgId: String(server.account("admin").id) });
  // Nothing is earned there yet, and still no return is asked for.
  expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: false, credits: [] });
  // Closing the day gives the leader a first salary in the new city, from which the surplus can be
  // taken.
  await inNext("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  const next = async () => {
    const { byCity } = (await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${MONTH}`)).body;
    const days = byCity.find(({ city }) => city === "severogorsk")?.leaderSalaryDays;
    // A missing day fails the test here, instead of passing on an undefined value.
    return days?.find(({ date }) => date === TEST_DATE) ?? expect.unreachable();
  };
  const { credits, salaryMinor } = await next();
  expect(credits).toEqual([{ date: YESTERDAY, amountMinor: surplus * 100, city: "Приморск" }]);
  // Once the surplus is set off against the new city's day, returning it as money as well would
  // settle it twice.
  expect((await pay(YESTERDAY, -surplus * 100)).status).toBe(409);
  // The director confirms the salary less the surplus from the other city.
  const payment = { date: TEST_DATE, paid: true, expectedAmountMinor: salaryMinor - surplus * 100 };
  expect((await inNext("/api/director/city-leader-salary/mark", payment)).status).toBe(200);
  // One payment brings the days of both cities to zero, and neither shows a credit any more.
  expect([await next(), await salaryDay(YESTERDAY)]).toMatchObject([
    { reconciliationDeltaMinor: 0, credits: [] },
    { reconciliationDeltaMinor: 0, credits: [] },
  ]);
});

test("a day that somebody was given by mistake counts beside their others in both cities", async () => {
  const { surplus, server, owner, salaryDay } = await overpay("severogorsk", "admin");
  const inOther = (path: string, body: object) => owner.post(path, { city: "primorsk", ...body });
  const nameThere = (login: string) => inOther("/api/director/city-leader", { tgId: String(server.account(login).id) });
  // Only an administrator of the city can be named its leader, so the account gets the city first.
  server.account("manager").cities.push("primorsk");
  await nameThere("manager");
  // Reopening with the present terms gives the day to whoever leads now, and closing it again
  // makes it count as earned.
  await inOther("/api/work-day/reopen", { date: YESTERDAY, reason: "не тот руководитель", terms: "present" });
  await inOther("/api/work-day/commit", { date: YESTERDAY, status: "closed" });
  // With the next one named, the account leads neither city, and the surplus is still set off
  // against the day that it holds in the other.
  await nameThere("admin");
  // Seen from the overpaid day, the credit has a minus and names the city where it is set off.
  const credits = [{ date: YESTERDAY, amountMinor: -surplus * 100, city: "Приморск" }];
  expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: false, credits });
});

test("whoever only looks on or hires by now no longer leads the city, nor gets its administrator's share", async () => {
  const { row, server, owner } = openPayroll("severogorsk");
  const { accountId } = server.account("manager");
  const change = {
    action: "save",
    role: "recruiter",
    cities: ["severogorsk"],
    expectedRevision: 0,
    expectedActorId: 1,
  };
  expect(await row()).toMatchObject({ leaderSalaryLeader: { name: "Ольга Громова" } });
  const answer = await owner.post("/api/admin/account-access", { ...change, targetRef: `a:${accountId}` });
  // The change of role alone leaves the city without a leader, with no request to the leader
  // route.
  expect([answer.status, (await row())?.leaderSalaryResolved]).toEqual([200, false]);
});

test.each([
  ["lost the city", { action: "revoke_city", city: "severogorsk" }],
  ["got another role", { action: "save", role: "recruiter", cities: ["severogorsk"] }],
])(
  "a leader who has %s is still paid for the day before, also where it is closed by the next",
  async (_case, change) => {
    const { server, owner, post, name, salaryDay } = openPayroll("severogorsk");
    // The day is open while the leader loses the city, so the later closing must not hand it to
    // the next one.
    await post("/api/work-day/reopen", { date: YESTERDAY, reason: "проверка" });
    const account = { targetRef: `a:${server.account("manager").accountId}`, expectedRevision: 0, expectedActorId: 1 };
    expect((await owner.post("/api/admin/account-access", { ...account, ...change })).status).toBe(200);
    expect((await name("admin")).status).toBe(200);
    await post("/api/work-day/commit", { date: YESTERDAY, status: "closed" });
    // The day can be paid, and to the earlier leader, although that account may no longer
    // administer the city.
    expect(await salaryDay(YESTERDAY)).toMatchObject({ canMarkPaid: true, leaderName: "Ольга Громова" });
  },
);

test("a day is paid to who had the city then, also where it is closed later; one that nobody led waits for a leader", async () => {
  const home = openPayroll("severogorsk");
  // Lists who earned yesterday's regional shares and how much, leaving out holders with nothing
  // for that day.
  const regional = () => {
    const days = cityDays(home.city, MONTH).filter(({ date }) => date === YESTERDAY);
    const earners = holdingsIn(home.city, MONTH, days).filter(({ salary }) => salary);
    return earners.map(({ holder, salary }) => [holder.username, salary]);
  };
  // Taken before the regional manager is replaced, to compare with the result after yesterday is
  // closed again.
  const ofRegional = regional();
  await home.post("/api/work-day/reopen", { date: YESTERDAY, reason: "проверка" });
  await home.name("admin");
  await home.owner.send("PATCH", `/api/cities/${home.city.id}`, { regional_tg: "regional2" });
  expect((await home.row())?.leaderSalaryLeader?.name).toBe("Оксана Селезнёва");
  await home.post("/api/work-day/commit", { date: YESTERDAY, status: "closed" });
  expect(regional()).toEqual(ofRegional);
  // The running day is closed while "admin" leads, so it stays with that account when "manager" is
  // named again.
  await home.post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  await home.name("manager");
  const leaders = await Promise.all([YESTERDAY, TEST_DATE].map(home.salaryDay));
  expect(leaders.map((day) => day?.leaderName)).toEqual(["Ольга Громова", "Оксана Селезнёва"]);
  // Who was named by mistake is put right so.
  await home.post("/api/work-day/reopen", { date: TEST_DATE, reason: "проверка", terms: "present" });
  await home.post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  expect((await home.salaryDay(TEST_DATE))?.leaderName).toBe("Ольга Громова");

  // Two administrators and nobody chosen: the city has candidates but no leader, so a payment is
  // refused.
  const { row, salaryDay, name, pay, post } = openPayroll("kedrovsk");
  expect(await row()).toMatchObject({ leaderSalaryResolved: false, leaders: { length: 2 } });
  expect((await pay(YESTERDAY)).body.code).toBe("captain_missing");
  // The first login is no administrator of this city and is refused, and the second is one.
  expect([(await name("manager")).status, (await name("manager2")).status]).toEqual([422, 200]);
  const due = (await salaryDay(YESTERDAY))?.salaryMinor;
  // The amount is right, but the confirmed name is that of another person, which is enough to
  // refuse.
  const toAnother = { date: YESTERDAY, paid: true, expectedAmountMinor: due, expectedLeader: "Оксана Селезнёва" };
  expect((await post("/api/director/city-leader-salary/mark", toAnother)).status).toBe(409);
  await pay(YESTERDAY, due);
  // Naming somebody else later does not move a day that has been paid.
  await name("regional2");
  expect(await salaryDay(YESTERDAY)).toMatchObject({ paid: true, leaderName: "Инна Ракитина" });
});

type Office = ReturnType<typeof openPayroll>;
const CLOSING = { date: TEST_DATE, status: "closed" };

// Each row has the case's name, the city, the steps taken before the question is asked, and the
// login that is then named.
test.each<[string, string, (office: Office) => unknown, string]>([
  ["the running day", "severogorsk", () => undefined, "admin"],
  ["nothing of a closed one", "severogorsk", ({ post }) => post("/api/work-day/commit", CLOSING), "admin"],
  [
    "nor of one that was opened again and stays as it was",
    "severogorsk",
    async ({ post }) => {
      await post("/api/work-day/commit", CLOSING);
      // With the agreed terms the reopened day stays with its earner, so it does not come to the
      // next leader.
      await post("/api/work-day/reopen", { date: TEST_DATE, reason: "поздний чек", terms: "agreed" });
    },
    "admin",
  ],
  ["all days that nobody led", "kedrovsk", () => undefined, "regional2"],
  ["also where somebody else was named for them today", "kedrovsk", ({ name }) => name("manager2"), "regional2"],
  [
    "but not those that were paid meanwhile",
    "kedrovsk",
    async ({ name, salaryDay, pay }) => {
      // The first one named gets the waiting days but has not ended any day yet, so a second one
      // named on the same day takes them over, except for those paid in between.
      await name("manager2");
      await pay(YESTERDAY, (await salaryDay(YESTERDAY))?.salaryMinor);
    },
    "regional2",
  ],
])("the question before somebody is named tells what comes to them: %s", async (_what, code, before, login) => {
  const office = openPayroll(code);
  const { server, owner, city } = office;
  await before(office);
  const path = `/api/director/appointment?city=${code}&post=admin`;
  // The answer has to be read before the naming, as it foretells what the naming will bring.
  const { waiting, today } = (await owner.get<AppointmentDue>(path)).body;
  const { id } = server.account(login);
  // A function, because it is asked twice: the list must be empty before the naming and match the
  // answer after it. Paid days and days without a salary do not count.
  const owed = () =>
    knownDates(city, { from: "", to: TEST_DATE })
      .map((date) => leaderDay(city, date))
      .filter(({ recipient, mark, salary }) => recipient?.id === id && !mark && salary);
  expect(owed()).toEqual([]);
  expect((await office.name(login)).status).toBe(200);
  const [closed, open] = [true, false].map((isClosed) => owed().filter((day) => day.isClosed === isClosed));
  // With no closed day waiting, both sides give undefined for the date and 0 for the amount. The
  // open day is compared by date alone, since its sum can still change.
  expect([waiting?.from, waiting?.amountMinor ?? 0, today]).toEqual([
    closed?.[0]?.date,
    sumOf(closed ?? [], ({ salary }) => salary) * 100,
    open?.[0]?.date,
  ]);
});
