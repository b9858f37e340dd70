/*
 * Tests the two main reads of Home, the dashboard and My day, against the workday and against each
 * other. Most tests fetch both with the same query through `homeOf`, change a record or the clock,
 * and fetch again to see which figures moved. The last two skip the requests and call the usual
 * takings and the verdict directly. Expected values are mostly worked out from the server's own
 * records, so they do not depend on the seeded amounts.
 */
import { expect, test } from "vitest";
import type { HomeDashboardReply, MyDayReply } from "../../contracts/home";
import type { LiveBoardReply } from "../../contracts/live-board";
import type { WorkDayReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { cityByCode } from "../ground/rights";
import { leadsOf } from "../hiring/records";
import { startInProcess, TEST_DATE } from "../in-process";
import { turnoverOn } from "../summary/periods";
import { businessMinute, dayOf, peekDay } from "../workday/days";
import { openWorkday } from "../workday/workday.fixture";
import { cityDayOf, statusOf } from "./city-day";
import { usualTakings } from "./usual";

/**
 * Both reads get the same query, so a difference between them cannot come from the date.
 */
async function homeOf(server: ReturnType<typeof startInProcess>, login: string, query = `date=${TEST_DATE}`) {
  const api = server.api(login);
  const dashboard = (await api.get<HomeDashboardReply>(`/api/dashboard?${query}`)).body;
  return { dashboard, myDay: (await api.get<MyDayReply>(`/api/my-day?${query}`)).body };
}

// Run for the running day and for a past one, as `cityDayOf` gets their records in different ways.
test.each([TEST_DATE, "2026-07-10"])("the figures of %s are the workday's", async (date) => {
  const { server, read } = openWorkday({ date });
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  const { finance, day } = await read();
  // The amount marked as sent is missing on a day that was not shipped, and then counts as 0
  // below. On the 10th it was fixed before the extra 700, so what is left to ship is the
  // difference, not zero.
  const sent = dayOf(cityByCode(server.world, "severogorsk"), date).payments.shipment.markedAmount;
  const { dashboard, myDay } = await homeOf(server, "manager", `date=${date}&fin=1`);

  expect(myDay).toMatchObject({
    date,
    view: "city_lead",
    scope: ["severogorsk"],
    snapshot: {
      collectedToday: finance.oborot,
      netToday: finance.net,
      // The 10th was sent before that check came.
      toShipTotal: finance.transfer - (sent ?? 0),
      planToday: day.plan,
    },
  });
  // One expected row also means that the manager sees one city.
  expect(dashboard.cities).toMatchObject([{ date, revenue: finance.oborot, fin: { transfer: finance.transfer } }]);
  // The ranking adds up to `sum`, the takings of the shifts, and not to the turnover compared
  // above.
  expect(sumOf(myDay.team.ranked, ({ revenue }) => revenue)).toBe(finance.sum);
});

test("tenge are in no rouble total or ranking, and an unchanged network answers the same", async () => {
  const server = startInProcess();
  const { dashboard, myDay } = await homeOf(server, "owner");
  // The expected total is built from the rows, so it would differ if a city in tenge slipped into
  // the network's sum.
  const roubles = dashboard.cities.filter(({ currencyCode }) => currencyCode === "RUB");
  const total = sumOf(roubles, ({ revenue }) => revenue);

  expect(roubles).toHaveLength(4);
  expect(dashboard).toMatchObject({ mixedCurrency: true, totals: { revenue: total } });
  expect(dashboard.currencyBuckets).toMatchObject({ RUB: { revenue: total }, KZT: { cities: ["aksai"] } });
  expect(myDay).toMatchObject({ view: "head_admin", currencyCode: "RUB", snapshot: { collectedToday: total } });
  // The first letters of the currencies, joined, must read as R's and then K's: nobody paid in
  // tenge is ranked among those paid in roubles.
  expect(myDay.team.ranked.map(({ currencyCode }) => currencyCode[0]).join("")).toMatch(/^R+K+$/);
  expect(myDay.leaderboard.cities.map(({ city }) => city)).not.toContain("aksai");
  expect(myDay.approvals.count).toBe(dashboard.attention.pendingApprovals);
  expect(dashboard).not.toHaveProperty("readBoundary");
  // A second read has to equal the first in full, which would show any read that changes the
  // records or depends on chance.
  expect(await homeOf(server, "owner")).toEqual({ dashboard, myDay });
});

test("a city without a plan does not fulfil that of the others, here or on the live board", async () => {
  const server = startInProcess();
  const percents = async () => {
    const { dashboard, myDay } = await homeOf(server, "owner");
    const board = (await server.api("owner").get<LiveBoardReply>("/api/live-board")).body;
    return [dashboard.totals.percentToPlan, myDay.snapshot.percentToPlan, board.total_percent];
  };
  const [first, ...others] = server.world.cities.map((city) => dayOf(city, TEST_DATE));
  // Now one city has a plan. The takings of the others must not count towards it, so the network's
  // percentage has to equal that city's own.
  for (const day of others) day.plan = 0;
  const { cities } = (await homeOf(server, "owner")).dashboard;
  const own = cities.find(({ city }) => city === first?.city.code)?.percentToPlan;
  expect(await percents()).toEqual([own, own, own]);
  if (first) first.plan = 0;
  // With no plan left anywhere the dashboard and My day fall back to 0, while the live board says
  // null.
  expect(await percents()).toEqual([0, 0, null]);
});

// At 06:30 on the 17th by Moscow time, the day of the 16th still runs in the first city, while
// Aksai is already on the 17th. The shift is posted there so that its new day has takings to
// recognise it by.
test("before 08:00 every city shows its own running day, unless a date was picked; what is sent waits no more", async () => {
  const server = startInProcess();
  server.switches.setClock("2026-07-17T06:30:00+03:00");
  const owner = server.api("owner");
  const aksai = { city: "aksai", date: "2026-07-17", level_code: "SH", employee_name: "Алия", revenue: 90_000 };
  await owner.post("/api/work-day/shift", aksai);
  const rowsOf = async (query: string) => {
    const { dashboard, myDay } = await homeOf(server, "owner", query);
    const row = dashboard.cities.find(({ city }) => city === "aksai");
    return [dashboard.date, row?.date, row?.revenue, myDay.cities.find(({ city }) => city === "aksai")?.revenue];
  };
  // With `ago` each city counts back from its own running day, and the date asked for is merely
  // repeated in the reply. So Aksai shows the 17th for 0 and the 16th for 1, though the second
  // query names the 15th. Without `ago` the picked date holds for every city.
  expect(await rowsOf(`date=${TEST_DATE}&ago=0`)).toEqual([TEST_DATE, "2026-07-17", 90_000, 90_000]);
  expect(await rowsOf("date=2026-07-15&ago=1")).toMatchObject({ 0: "2026-07-15", 1: TEST_DATE });
  expect(await rowsOf(`date=${TEST_DATE}`)).toMatchObject({ 0: TEST_DATE, 1: TEST_DATE });

  const waiting = async () => (await homeOf(server, "owner")).myDay.snapshot;
  // Both reads have to finish before the shipment is marked: the first is the state to compare
  // with, the second tells how much is about to be sent.
  const [before, { body }] = [
    await waiting(),
    await owner.get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TEST_DATE}`),
  ];
  await owner.post("/api/shipment-marks", { city: "severogorsk", date: TEST_DATE, sent: true });
  const { toShipTotal, toShipCities } = await waiting();
  // What waits must shrink by exactly that day's transfer, and by one city.
  expect([before.toShipTotal - toShipTotal, before.toShipCities - toShipCities]).toEqual([body.finance.transfer, 1]);
});

test("a regional manager is told nothing of other cities", async () => {
  const { dashboard, myDay } = await homeOf(startInProcess(), "regional2");
  expect(myDay).toMatchObject({ view: "regional", split: null });
  expect(dashboard.cities).toHaveLength(3);
  // The whole of both replies is searched, for the code and the title alike, so a leak in any
  // field is caught, not just in the rows.
  expect(JSON.stringify([dashboard, myDay])).not.toMatch(/severogorsk|Северогорск/);
});

test("a lead that is to be called back leaves the new ones for the checklist", async () => {
  const server = startInProcess();
  async function counts(): Promise<number[]> {
    const { dashboard, myDay } = await homeOf(server, "manager");
    // Callbacks are summed over the checklist's entries, as each has a count of its own.
    return [dashboard.attention.newLeads, sumOf(myDay.checklist.leadsCallback, ({ count }) => count)];
  }
  const [fresh = 0, waiting = 0] = await counts();
  const lead = leadsOf(cityByCode(server.world, "severogorsk")).find(({ status }) => status === "new");
  // The lead is changed in the server's own records, so the next read sees it. One leaves the new
  // leads and one joins the callbacks, and none is counted twice or lost.
  if (lead) lead.status = "callback";
  expect(await counts()).toEqual([fresh - 1, waiting + 1]);
});

test("an unclosed day is listed until it is closed, and the running one from the next morning", async () => {
  const { server, post } = openWorkday({ city: "aksai", date: "2026-07-12", login: "owner" });
  async function unclosed(): Promise<Record<string, unknown>> {
    const { alerts } = (await homeOf(server, "owner")).myDay;
    // Keyed by city, which suits these alerts because a city has at most one of this kind.
    return Object.fromEntries(alerts.filter(({ kind }) => kind === "unclosed").map(({ city, dates }) => [city, dates]));
  }
  // The running day is absent from both lists, although nobody has closed it either.
  expect(Object.values(await unclosed())).toEqual([["2026-06-24"], ["2026-07-12", "2026-07-13"]]);

  expect((await post("/api/work-day/commit", { status: "closed" })).body).toMatchObject({ ok: true });
  expect((await unclosed()).aksai).toEqual(["2026-07-13"]);
  // Half past eight is after the turn of the day, so the 16th is now yesterday and counts as
  // unclosed.
  server.switches.setClock("2026-07-17T08:30:00+03:00");
  expect((await unclosed()).severogorsk).toEqual([TEST_DATE]);
});

test("usual takings are the mean of comparable closed days by that time, and follow a reopened day", () => {
  const city = cityByCode(startInProcess().world, "severogorsk");
  const usual = usualTakings(city, TEST_DATE);
  // Works out a day's takings by 16:00 independently: the share its checks had reached, applied to
  // the turnover. With 4000 of 10000 in checks by then and a turnover of 12000, that is 4800.
  // Times are compared as text, and "24:00" lets in the whole day.
  const byFour = (date: string) => {
    const taken = (until: string) =>
      sumOf(peekDay(city, date).checks, ({ time, amount }) => (time <= until ? amount : 0));
    return (taken("16:00") / taken("24:00")) * turnoverOn(city, date);
  };

  expect(usual.sampleDates).toHaveLength(8);
  // 9 and 2 July lie 7 and 14 days before the 16th: the sample is of the same weekday, latest
  // first.
  expect(usual.sampleDates.slice(0, 2)).toEqual(["2026-07-09", "2026-07-02"]);
  expect(usual.by(businessMinute("16:00"))).toBeCloseTo(sumOf(usual.sampleDates, byFour) / 8);
  // 01:30 belongs to the end of the business day, not to its start, so the usual takings are
  // complete by then.
  expect(usual.by(businessMinute("01:30"))).toBe(usual.final);

  // Reopening the 9th must remove it from the sample, even though usual takings were already
  // worked out for this date. Within the month that leaves the 2nd.
  dayOf(city, "2026-07-09").closedWith = undefined;
  expect(usualTakings(city, TEST_DATE, { mode: "weekday", period: "month" }).sampleDates).toEqual(["2026-07-02"]);
});

test("the verdict goes by the forecast, and there is none early in the day or without a plan", () => {
  // Against a plan of 1000 these are 100, 99, 70 and 69 percent, so both limits are tried from
  // each side: 100 is still on track and 70 is still just behind. A plan of 0 gives no percentage,
  // hence null.
  const verdicts = [1000, 990, 700, 690].map((forecast) => statusOf(forecast, 1000));
  expect([...verdicts, statusOf(500, 0)]).toEqual(["ontrack", "behind", "behind", "atrisk", null]);

  // Starts a new server for each moment, so the day is read with nothing carried over from an
  // earlier hour.
  const at = (now: string) => cityDayOf(cityByCode(startInProcess({ now }).world, "severogorsk"), TEST_DATE);
  expect(at("2026-07-16T09:00:00+03:00")).toMatchObject({ forecast: null, status: null });
  const { forecast, revenue, usual, minute } = at("2026-07-16T16:00:00+03:00");
  // The forecast divides the takings by the part of a usual day that is in: 3000 at 40 percent
  // gives 7500. By 16:00 that part is below the whole, so the forecast must exceed the revenue.
  expect(forecast).toBe(Math.round(revenue / (usual.by(minute) / usual.final)));
  expect(forecast).toBeGreaterThan(revenue);
});
