// Two weeks over a month's end, in a rouble and in a tenge city: all that has ever made two screens tell two sums.
import type { DirectorPayrollReply } from "../../contracts/director";
import type { PayrollReport } from "../../contracts/payroll";
import type { WorkDayReply, WorkShiftSaveReply } from "../../contracts/workday-api";
import { payrollRange } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { outstandingMinor } from "../../lib/domain/leader-salary";
import { leftToPay } from "../../lib/domain/payouts";
import { cityByCode } from "../ground/rights";
import type { City, Employee } from "../ground/world";
import { startInProcess, TEST_DATE } from "../in-process";
import { FIRST_RULE } from "../penalties/rule";

const FIRST_DAY = "2026-07-25";
const LAST_DAY = "2026-08-07";
/**
 * Fourteen dates with both ends, 25 July to 7 August, seven in each month. The length has to fit
 * LAST_DAY, which is the day that stays open.
 */
export const DATES = Array.from({ length: 14 }, (_unused, place) => addDaysIso(FIRST_DAY, place));
export const CITIES = ["severogorsk", "aksai"] as const;

export const LAST_EVENING = `${LAST_DAY}T20:00:00+03:00`;

/**
 * Left open on its own evening and closed on 3 August, which makes it the one late day.
 */
const CLOSED_LATE = "2026-08-02";
/**
 * Closed on time and paid with July, then reopened on 4 August and given smaller takings.
 */
const CORRECTED = "2026-07-28";

type Server = ReturnType<typeof startInProcess>;

/**
 * Any status but 200 stops the story at once with the reply's body, so that a refused step does
 * not show up later as a wrong sum.
 */
async function demand<Body>(reply: Promise<{ status: number; body: Body }>): Promise<Body> {
  const { status, body } = await reply;
  if (status !== 200) throw new Error(`${status}: ${JSON.stringify(body)}`);
  return body;
}

/** The same for both cities; the sums are in the city's own money. */
function managerOf(server: Server, city: City) {
  const owner = server.api("owner");
  const { code } = city;
  // Amounts are written once for both cities and multiplied by this before they are sent.
  const scale = city.seed.moneyScale;
  const post = <Body>(path: string, body: object) => demand(owner.post<Body>(path, { city: code, ...body }));
  // Only `revenue` is scaled here. Money passed in `more` must be scaled by the caller, and `more`
  // comes last, so it can replace the fields above it.
  const shift = (date: string, { id, fullName }: Employee, level: string, revenue: number, more: object = {}) =>
    post<WorkShiftSaveReply>("/api/work-day/shift", {
      date,
      employee_id: id,
      employee_name: fullName,
      level_code: level,
      start_time: "10:00",
      end_time: "18:00",
      revenue: revenue * scale,
      ...more,
    });
  return {
    scale,
    post,
    shift,
    day: (date: string) => demand(owner.get<WorkDayReply>(`/api/work-day?city=${code}&date=${date}`)),
    close: (date: string) => post("/api/work-day/commit", { date, status: "closed", plan: 12_000 * scale }),
    spend: (date: string, amount: number, kind = "expense") =>
      post("/api/expenses", { kind, date, amount: amount * scale, category: "Прочее", comment: "возврат" }),
    patch: (body: object) => demand(owner.send("PATCH", `/api/cities/${city.id}`, body)),
    /** Whatever can be paid for the month's days, newest first, as the director's button offers it. */
    async payLeader(month: string) {
      const { byCity } = await demand(owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${month}`));
      const days = byCity.find((row) => row.city === code)?.leaderSalaryDays ?? [];
      // `filter` makes a new array, so `reverse` leaves the reply as it was. The marks are sent
      // one after another to keep that order.
      for (const day of days.filter(({ canMarkPaid }) => canMarkPaid).reverse()) {
        const body = { date: day.date, paid: true, expectedAmountMinor: outstandingMinor(day) };
        await post("/api/director/city-leader-salary/mark", body);
      }
    },
    async payDecade(from: string, decade: string) {
      // Any date of the month will do for `from`, as only its year and month are used:
      // "2026-07-01" gives "2026-07".
      const period = payrollRange(from.slice(0, 7), decade);
      const query = new URLSearchParams({ city: code, ...period });
      const { rows } = await demand(owner.get<PayrollReport>(`/api/payroll?${query}`));
      // Rows without a name and people with nothing left are passed over, so somebody who got too
      // much is not paid again.
      for (const row of rows.filter((each) => each.employee && leftToPay(each) > 0))
        await post("/api/payroll/payout", {
          ...period,
          employee_name: row.employee,
          amount: leftToPay(row),
        });
    },
  };
}

/**
 * One evening in one city: first the usual shifts, then whatever is special to the date, and last
 * the closing, so that the day is closed with all of it.
 */
async function liveIn(server: Server, city: City, date: string): Promise<void> {
  const { scale, post, shift, day, close, spend, patch, payDecade, payLeader } = managerOf(server, city);
  const [one, other, newcomer] = city.employees;
  if (!one || !other || !newcomer) throw new Error("nobody works here");
  const place = DATES.indexOf(date);
  // Takings differ from day to day, so a figure put on the wrong date is noticed: 5300 on 25 July,
  // 5300 + 13 * 410 = 10630 on 7 August.
  await shift(date, one, "SH", 5300 + place * 410);
  // The second one rises a level in the middle of the first week.
  await shift(date, other, place < 3 ? "N" : "SH", 4100 + place * 170, place % 5 === 0 ? { bonus: 300 * scale } : {});

  // Sales are made under the photographer's own login, so this happens only in the city whose
  // first employee has that account.
  if (date === "2026-07-26" && one.id === server.account("photographer").employeeId) {
    const own = server.api("photographer");
    const shifts = (await day(date)).shifts;
    // Three pieces are issued to cover both sales below, two that stay and one that is taken back.
    await post("/api/addon-issues", { date, shift_id: shifts[0]?.id, product_id: "1", quantity: 3 });
    const sell = (client_key: string, quantity: number) => {
      const items = [{ product_id: "1", quantity, line_total_minor: quantity * 40_000 }];
      return demand(own.post<{ sale: { id: string } }>("/api/my/addon-sales", { client_key, items }));
    };
    await sell("kept", 2);
    const { sale } = await sell("taken back", 1);
    await demand(server.api("owner").send("DELETE", `/api/addon-sales/${sale.id}`, { reason: "возврат" }));
  }
  // One such day in each month. Trainer and referrer have shifts of their own on it, so their
  // extra pay comes on top of a salary.
  if (["2026-07-27", "2026-08-06"].includes(date)) {
    const helpers = { trainee_employee_id: one.id, trainee_name: one.fullName };
    const referral = { referral_enabled: true, referrer_employee_id: other.id };
    await shift(date, newcomer, "P", 3010, { ...helpers, ...referral });
  }
  // The days up to 28 July are closed by now and 29 July is not, so the old and the new terms both
  // occur within July.
  if (date === "2026-07-29") {
    await post("/api/rates", { tiers: { Ш: [36, 41.5, 45] } });
    await patch({ admin_pct: 0.31, regional_pct: 0.07, regional_director_pct: 0.02 });
  }
  if (date === "2026-07-30") await spend(date, 1500);
  if (date === "2026-07-31") await spend(date, -700);
  // July is paid in full here, before the correction of 4 August, and that order is what leaves
  // somebody overpaid.
  if (date === "2026-08-01") {
    for (const decade of ["1", "2", "3"]) await payDecade("2026-07-01", decade);
    await payLeader("2026-07");
  }
  if (date === "2026-08-03") {
    await close(CLOSED_LATE);
    await spend(date, 900, "ad");
  }
  if (date === "2026-08-04") {
    await post("/api/work-day/reopen", { date: CORRECTED, reason: "сверка" });
    const wrong = (await day(CORRECTED)).shifts.find(({ employee_id }) => employee_id === one.id);
    // This goes through `post`, so the takings are scaled by hand. 28 July is place 3, which had
    // 5300 + 3 * 410 = 6530 and now has 2000.
    await post("/api/work-day/shift", { date: CORRECTED, id: wrong?.id, revenue: 2000 * scale, reason: "сверка" });
    await close(CORRECTED);
  }
  if (date === "2026-08-05") {
    const proposal = { employee: other.id, amount: 1000 * scale, reason: "Рекорд" };
    // Proposed by one account and approved by another. In Aksai the first needs the grant made in
    // `liveTwoWeeks`.
    const proposed = await demand(server.api("admin").post("/api/employee-bonuses", { city: city.code, ...proposal }));
    const { item } = proposed as unknown as { item: { id: string } };
    await post(`/api/employee-bonuses/${item.id}/decide`, { status: "approved" });
  }
  if (date !== CLOSED_LATE && date !== LAST_DAY) await close(date);
}

/** It is the evening of the last day, which is still open. */
export async function liveTwoWeeks() {
  const server = startInProcess();
  const cities = CITIES.map((code) => cityByCode(server.world, code));
  server.switches.grantCity("admin", "aksai");
  // The server's starting day is open, so it is closed before the clock moves past it.
  for (const city of cities) await managerOf(server, city).close(TEST_DATE);
  server.switches.setClock(`${FIRST_DAY}T12:00:00+03:00`);
  // The rule has to be on before the first evening, as the penalty for the late day depends on it.
  await demand(
    server.api("owner").send("PUT", "/api/system/unclosed-penalty-config", { ...FIRST_RULE, enabled: true }),
  );
  for (const date of DATES) {
    // In both cities this is the same business date.
    server.switches.setClock(`${date}T20:00:00+03:00`);
    for (const city of cities) await liveIn(server, city, date);
  }
  return server;
}

/** Four days later everybody is paid for August's first decade, with whatever they got too much for July. */
export async function payNextDecade(server: Server): Promise<void> {
  for (const date of [LAST_DAY, "2026-08-08", "2026-08-09", "2026-08-10"]) {
    server.switches.setClock(`${date}T21:00:00+03:00`);
    for (const code of CITIES) {
      const city = cityByCode(server.world, code);
      const { shift, close } = managerOf(server, city);
      // The last day of the two weeks has its shifts already and only needs closing; the three
      // days after it get new ones.
      for (const employee of date === LAST_DAY ? [] : city.employees.slice(0, 3))
        await shift(date, employee, "SH", 5000);
      await close(date);
    }
  }
  server.switches.setClock("2026-08-11T12:00:00+03:00");
  for (const code of CITIES) {
    const { payDecade, payLeader } = managerOf(server, cityByCode(server.world, code));
    // The corrected day was closed anew, by the later rates: to somebody else it now owes more.
    await payDecade("2026-07-01", "3");
    // July's third part is settled before August's first, so that what is still open there is not
    // mixed up with the new payout.
    await payDecade("2026-08-01", "1");
    await payLeader("2026-08");
  }
}
