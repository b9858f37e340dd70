/*
 * Checks what is still owed for July once August has begun, as seen by the director and by the
 * regional manager. The rests are read before and after one day is marked as sent and paid, then
 * after another day is reopened, and again a month later. Each step is compared with the one
 * before, so the order of the marks and readings matters.
 */
import { expect, test } from "vitest";
import type { DirectorPayrollReply, MonthClosureStatus } from "../../contracts/director";
import type { RegionalSummary } from "../../contracts/regional";
import { addMonthsIso } from "../../lib/domain/calendar";
import { openCity } from "../summary/summary.fixture";

test("from the 1st the director and the regional manager are told what last month owes, until it is sent and paid", async () => {
  const { server, owner, post, day } = openCity("severogorsk", { now: "2026-08-01T12:00:00+03:00" });
  const [date, open] = ["2026-07-31", "2026-07-30"];
  const inRoubles = (rests: MonthClosureStatus["rest"]) =>
    rests?.find(({ month, currencyCode }) => month === "2026-07" && currencyCode === "RUB");
  async function rests(month = "2026-08") {
    // The two replies count differently: the closure status is asked for the month that owes, the
    // regional summary for the month after it.
    const before = addMonthsIso(month, -1);
    const { rest } = (await server.api("owner").get<MonthClosureStatus>(`/api/dir/month-closure?month=${before}`)).body;
    const region = await server
      .api("regional")
      .get<RegionalSummary>(`/api/reg-summary?month=${month}&detail=transfers`);
    const [network, own] = [inRoubles(rest), inRoubles(region.body.regional.earlierRest)];
    return { network, own };
  }
  const { byCity } = (await owner.get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
  const salaries = byCity.find(({ city }) => city === "severogorsk")?.leaderSalaryDays ?? [];
  const expectedAmountMinor = salaries.find((each) => each.date === date)?.salaryMinor ?? 0;
  // The first reading must precede the marks. The check that follows makes sure that there is
  // something to subtract, or the comparison would prove nothing.
  const [{ transfer = 0, regionalShare = 0 } = {}, before] = [await day(date), await rests()];
  expect([transfer, regionalShare, expectedAmountMinor].every((amount) => amount > 0)).toBe(true);

  await post("/api/shipment-marks", { date, sent: true });
  await post("/api/regional-salary-marks", { date, paid: true });
  await post("/api/director/city-leader-salary/mark", { date, paid: true, expectedAmountMinor });
  const { network, own } = await rests();
  // The company's rest falls by the same transfer in both views, but the leaders' rest by
  // different salaries. The leader's amount is in minor units: 150000 there is 1500 here.
  expect([network?.company, network?.leaders, own?.company, own?.leaders]).toEqual([
    (before.network?.company ?? 0) - transfer,
    (before.network?.leaders ?? 0) - expectedAmountMinor / 100,
    (before.own?.company ?? 0) - transfer,
    (before.own?.leaders ?? 0) - regionalShare,
  ]);

  // An open day is no debt yet: it is asked for by itself.
  const { transfer: ofOpen = 0 } = (await day(open)) ?? {};
  await post("/api/work-day/reopen", { date: open, reason: "проверка" });
  const left = await rests();
  // The reopened day takes its whole transfer out of the debt, though nothing was sent for it.
  expect(left.network?.company).toBe((network?.company ?? 0) - ofOpen);

  // A month later it is still owed.
  server.switches.setClock("2026-09-01T12:00:00+03:00");
  expect(await rests("2026-09")).toEqual(left);
});
