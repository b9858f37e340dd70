/*
 * Compares the screens, files and payslips that show the same money, over the two weeks which the
 * fixture lives through. One server is shared by all the tests: a hook fills it once, and the
 * earlier groups read it on the evening of 7 August, with that day still open. The last group
 * moves the clock on and pays people, so it has to stay at the end. Figures are compared with one
 * another and hardly ever with fixed numbers, so the fixture's amounts can change as long as its
 * events remain.
 */
import { beforeAll, describe, expect, test } from "vitest";
import type { UnclosedPenaltyJournal } from "../../contracts/approvals";
import type { CityManagementAudit } from "../../contracts/city-audit";
import type { DirectorPayrollReply, DirectorSummary, MonthClosureStatus } from "../../contracts/director";
import type { HomeDashboardReply } from "../../contracts/home";
import type { PayrollReport, PayrollRow, PayslipReport } from "../../contracts/payroll";
import type { PortalStatsReply, PortalWeekStats } from "../../contracts/portal-today";
import type { EmployeeMonthAnalytics } from "../../contracts/rating";
import type { RegionalSummary } from "../../contracts/regional";
import type { RegionalSalaryMarksRecord, SummaryMonthPayload } from "../../contracts/summary";
import type { HistoryPageReply } from "../../contracts/work-history";
import type { WorkDayReply } from "../../contracts/workday-api";
import { payrollRange } from "../../lib/domain/calendar";
import { outstandingMinor } from "../../lib/domain/leader-salary";
import { sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf } from "../../lib/domain/payouts";
import { cityByCode } from "../ground/rights";
import type { Employee } from "../ground/world";
import type { startInProcess } from "../in-process";
import { CITIES, DATES, liveTwoWeeks, payNextDecade } from "./two-weeks.fixture";

type Row = Record<string, unknown>;

/**
 * Set by the hook below, so it may be used inside tests and hooks, but not while the groups are
 * being declared.
 */
let server: ReturnType<typeof startInProcess>;

beforeAll(async () => {
  server = await liveTwoWeeks();
}, 60_000);

/**
 * The status is not looked at. A refused request shows up as missing figures in the comparison
 * that follows.
 */
const read = async <Body>(path: string, login = "owner") => (await server.api(login).get<Body>(path)).body;

/** A file's rows by their first cell. */
async function fileRows(path: string): Promise<Map<string, Row>> {
  // Expects a header line, semicolons between cells and CRLF between lines, with no separator
  // inside a cell. The byte order mark is taken off first, as it would otherwise stick to the
  // first column's name.
  const text = await (await server.connect("owner")(path)).text();
  const [head = [], ...rows] = text
    .replace("\uFEFF", "")
    .trim()
    .split("\r\n")
    .map((line) => line.split(";"));
  // Values stay text, and the callers turn them into numbers. Of two rows with the same first cell
  // the later one wins.
  return new Map(rows.map((cells) => [cells[0] ?? "", Object.fromEntries(head.map((name, i) => [name, cells[i]]))]));
}

/** Each place's figures, as far as it shows that one. All must be those of the first. */
function expectAgreement(places: Record<string, Row[]>, names: Record<string, string | undefined>): void {
  // A place without a name in the table is left out. One that is named but absent from `places`
  // stays in with no list, and so fails the comparison.
  const shown = Object.entries(names).flatMap(([place, name]) =>
    name ? [[place, places[place]?.map((row) => Number(row[name]))] as const] : [],
  );
  const [, first = []] = shown[0] ?? [];
  // Columns of nothing but zeros would agree with each other whatever the code did, so at least
  // one day must have an amount.
  expect(first.some((amount) => amount !== 0)).toBe(true);
  // The lists are compared under their places' names, so a failure tells which screen differs and
  // on which day.
  expect(Object.fromEntries(shown)).toEqual(Object.fromEntries(shown.map(([place]) => [place, first])));
}

/** The one of the region's managers who holds the city. */
const REGIONAL = { severogorsk: "regional", aksai: "regional2" };

describe.each(CITIES)("a day in %s", (code) => {
  // Filled once by the hook and only read by the tests. Each place has one row per date, in the
  // order of DATES.
  let places: Record<string, Row[]>;

  beforeAll(async () => {
    // Replies that cover a month are fetched once for each of the two months, and the days below
    // pick their part out of them.
    const months = await Promise.all(
      ["2026-07", "2026-08"].map(async (month) => ({
        summary: await read<SummaryMonthPayload>(`/api/summary?city=${code}&month=${month}`),
        file: await fileRows(`/api/export/summary.csv?city=${code}&month=${month}`),
        region: await read<RegionalSummary>(`/api/reg-summary?month=${month}&date=${month}-01`, REGIONAL[code]),
        director: await read<DirectorSummary>(`/api/dir-summary?month=${month}`),
        leaders: await read<DirectorPayrollReply>(`/api/dir-payroll?month=${month}`),
        marks: await read<RegionalSalaryMarksRecord>(`/api/regional-salary-marks?city=${code}&month=${month}`),
      })),
    );
    const monthOf = (date: string) => months[date.startsWith("2026-07") ? 0 : 1];
    // The default covers a reply without a list of cities: the result is then undefined, and the
    // figure goes missing instead of the hook failing.
    const cityOf = <City extends { city: string }>(cities: City[] = []) => cities.find(({ city }) => city === code);
    const days = await Promise.all(
      DATES.map(async (date) => {
        const month = monthOf(date);
        const director = cityOf(month?.director.byCity);
        const home = await read<HomeDashboardReply>(`/api/dashboard?date=${date}&fin=1`);
        const leaderDay = cityOf(month?.leaders.byCity)?.leaderSalaryDays.find((day) => day.date === date);
        // A date without such a transfer counts as 0, so it agrees only with a day on which
        // nothing was due.
        const payoutOf = (kind: string) =>
          month?.region.regional.salaryTransfers?.find(
            (payout) => payout.city === code && payout.date === date && payout.kind === kind,
          )?.amount ?? 0;
        // One object per date, keyed by place. The leader's salary comes in minor units and is
        // divided by 100 to stand beside the others, so 125000 becomes 1250.
        return {
          workday: (await read<WorkDayReply>(`/api/work-day?city=${code}&date=${date}`)).finance,
          summary: month?.summary.days.find((day) => day.date === date),
          file: month?.file.get(date),
          region: cityOf(month?.region.regional.summary?.byCity)?.dailyFinance[date],
          home: cityOf(home.cities)?.fin,
          director: { turnover: director?.daily[date], transfer: director?.dailyTransfer[date] },
          leaders: { salary: (leaderDay?.salaryMinor ?? 0) / 100 },
          payouts: { regional: payoutOf("regional"), director: payoutOf("director") },
          marks: { amount: month?.marks.amounts[date] },
        };
      }),
    );
    const names = ["workday", "summary", "file", "region", "home", "director", "leaders", "payouts", "marks"] as const;
    // Turns the days' objects into lists by place. A day that a place does not have becomes an
    // empty row, whose figures read as NaN, so the gap fails the comparison and is not skipped.
    places = Object.fromEntries(names.map((name) => [name, days.map((day) => ({ ...day[name] }))]));
  });

  // Where a place is missing, it does not show that figure.
  // biome-ignore format: a table
  test.each([
    { workday: "oborot", summary: "sum", file: "Оборот", region: "oborot", home: "sum", director: "turnover" },
    { workday: "sum", summary: "baseSum", region: "baseOborot" },
    { workday: "photoSalary", summary: "photoSalary", file: "ЗП фото", region: "photoSalary", home: "photoSalary" },
    { workday: "traineeSalary", summary: "traineeSalary", file: "ЗП стаж", region: "traineeSalary", home: "traineeSalary" },
    { workday: "referralBonus", summary: "referralBonus", file: "Агронабор", region: "referralBonus", home: "referralBonus" },
    { workday: "bonus", summary: "bonus", file: "Бонус", region: "bonus", home: "bonus" },
    { workday: "expense", summary: "expense", file: "Расход", region: "expense", home: "expense" },
    { workday: "adExpense", summary: "adExpense", file: "Расход Ад", region: "adExpense", home: "adExpense" },
    { workday: "net", summary: "net", file: "Чистая", region: "net", home: "net" },
    { workday: "adminShare", summary: "adminShare", file: "Админ Состав", region: "adminShare", home: "admin" },
    { workday: "regionalShare", summary: "regionalShare", file: "Регионал", region: "regionalShare", home: "regional" },
    { workday: "regionalDirectorShare", summary: "regionalDirectorShare", file: "Рег дир", region: "regionalDirectorShare", home: "regionalDirectorShare" },
    { workday: "penalty", summary: "penalty", file: "Штраф", region: "penalty" },
    { workday: "transfer", summary: "transfer", file: "Отправка", region: "transfer", home: "transfer", director: "transfer" },
  ])("$workday", (names) => expectAgreement(places, names));

  // These places tell what is owed to the leaders, so they are held against the shares which the
  // work day shows.
  test.each([
    { workday: "adminShare", leaders: "salary" },
    { workday: "regionalShare", payouts: "regional", marks: "amount" },
    { workday: "regionalDirectorShare", payouts: "director" },
  ])("$workday is what a leader is paid for a closed day", (names) => {
    // Drops 7 August, the last of the fourteen and still open, for which no leader is paid yet.
    // Thirteen days remain.
    const ofClosedDays = Object.entries(places).map(([place, days]) => [place, days.slice(0, -1)]);
    expectAgreement(Object.fromEntries(ofClosedDays), names);
  });
});

/**
 * One person's pay in one city. `part` is "1", "2" or "3" for a third of the month, or "month" for
 * the whole of it.
 */
interface Asked {
  code: string;
  employee: Employee;
  month: string;
  part: string;
}

const periodOf = ({ month, part }: Asked) => new URLSearchParams({ ...payrollRange(month, part) });

async function payrollRow(asked: Asked): Promise<PayrollRow> {
  const { rows } = await read<PayrollReport>(`/api/payroll?city=${asked.code}&${periodOf(asked)}`);
  const row = rows.find(({ employee }) => employee === asked.employee.fullName);
  // Somebody without a row has earned and received nothing. Only these two fields are filled, so
  // other fields of such a row are undefined.
  return row ?? ({ payout: 0, paid: 0 } as PayrollRow);
}

async function inFile(asked: Asked, column: string): Promise<number> {
  const rows = await fileRows(`/api/payroll.csv?city=${asked.code}&${periodOf(asked)}`);
  // The file is searched by full name, as its first column holds no id. A missing row or column
  // reads as 0.
  return Number(rows.get(asked.employee.fullName)?.[column] ?? 0);
}

/**
 * Read with the owner's login on behalf of the employee. It knows months only, so `part` plays no
 * role.
 */
const ownSlip = ({ employee, month }: Asked) =>
  read<{ gross: { total: number }; left: number; overpaid: number }>(
    `/api/my/payslip?as=${employee.id}&month=${month}`,
  );

/** Of the pay the phone says what was paid, what was taken off, and what is left: together they are all of it. */
async function expectSettled({ employee, ...asked }: Asked, left: number): Promise<void> {
  const address = `/api/my/stats?as=${employee.id}&${periodOf({ employee, ...asked })}`;
  const { totals, settlement } = await read<PortalStatsReply>(address);
  // Without a settlement the test fails right here, before any sum is made.
  const { paid, takenOff, advance } = settlement ?? expect.unreachable();
  // An advance was paid but is not part of this pay, so it is subtracted: 1000 paid, nothing taken
  // off, an advance of 100 and nothing left must give a payout of 900.
  expect([paid + takenOff - advance + left, settlement?.left]).toEqual([totals.payout, left]);
}

/** Whatever tells what somebody has earned in a period. */
const PAY: Record<string, (asked: Asked) => Promise<number>> = {
  "the payroll's file": (asked) => inFile(asked, "Начислено"),
  "«Статистика» on the phone": async (asked) =>
    (await read<PortalStatsReply>(`/api/my/stats?as=${asked.employee.id}&${periodOf(asked)}`)).totals.payout,
  "the closed days of the card's history": async (asked) => {
    const { days } = await read<HistoryPageReply>(`/api/my/work-history?as=${asked.employee.id}&${periodOf(asked)}`);
    // The history lists open days too, while the payroll counts closed ones, so the open ones add
    // 0.
    return sumOf(days, ({ status, money }) => (status === "closed" ? money.payout : 0));
  },
  "the person's analytics": async (asked) => {
    const address = `/api/analytics/employee/${asked.employee.id}?city=${asked.code}&${periodOf(asked)}`;
    return (await read<EmployeeMonthAnalytics>(address)).totals.payout;
  },
};
/**
 * Kept apart from PAY because these two ignore `part` and would give the whole month where a third
 * was asked for.
 */
const PAY_OF_MONTHS: typeof PAY = {
  "the payslip": async ({ code, employee, month }) =>
    (await read<PayslipReport>(`/api/payroll/payslip/${employee.id}?city=${code}&month=${month}`)).gross.total,
  "«За месяц» on the phone": async (asked) => (await ownSlip(asked)).gross.total,
};

describe.each(CITIES)("a person's pay in %s", (code) => {
  // The corrected 28 July lies in the third part, so a surplus is expected there and in July as a
  // whole, but nowhere in August.
  test.each([
    { month: "2026-07", part: "3", overpaid: true },
    { month: "2026-07", part: "month", overpaid: true },
    { month: "2026-08", part: "1", overpaid: false },
    { month: "2026-08", part: "month", overpaid: false },
  ])("for $month, part $part", async ({ month, part, overpaid }) => {
    const isMonth = part === "month";
    const surpluses: number[] = [];
    // The first three employees are the ones to whom the fixture gives shifts.
    for (const employee of cityByCode(server.world, code).employees.slice(0, 3)) {
      const asked = { code, employee, month, part };
      const row = await payrollRow(asked);
      // Spreading `false` adds nothing, so the month's places join in only for a whole month. The
      // place stands beside its amount to be named in a failure.
      for (const [place, payOf] of Object.entries({ ...PAY, ...(isMonth && PAY_OF_MONTHS) }))
        expect([place, await payOf(asked)]).toEqual([place, row.payout]);

      const surplus = overpaidOf(row);
      surpluses.push(surplus);
      // Surplus and remainder are worked out from the payroll's row by the shared functions, and
      // the file must show the same two numbers.
      expect(await inFile(asked, "Переплата")).toBe(surplus);
      expect(await inFile(asked, "К выплате")).toBe(leftToPay(row));
      await expectSettled(asked, leftToPay(row));
      // The phone's slip has no thirds, so it can be compared for the whole month only.
      if (isMonth) expect(await ownSlip(asked)).toMatchObject({ left: leftToPay(row), overpaid: surplus });
    }
    // One day of July was corrected downwards after the month had been paid.
    expect(surpluses.some(Boolean)).toBe(overpaid);
  });

  test("the running month on the phone names the part that is not closed yet", async () => {
    const [employee] = cityByCode(server.world, code).employees;
    if (!employee) throw new Error("nobody works here");
    const { month } = await read<PortalWeekStats>(`/api/my/week-stats?as=${employee.id}`);
    const { payout } = await payrollRow({ code, employee, month: "2026-08", part: "month" });
    // 7 August has shifts but is not closed, so its pay must appear as the open part. At zero the
    // next check would not tell the two kinds of day apart.
    expect(month?.open?.earned).toBeGreaterThan(0);
    // The phone counts the open day and the payroll does not, so the difference between them is
    // exactly that part.
    expect((month?.earned ?? 0) - (month?.open?.earned ?? 0)).toBe(payout);
  });
});

test("a month's totals are the days' for the summary, the region, the director and the closure", async () => {
  for (const month of ["2026-07", "2026-08"]) {
    const director = await read<DirectorSummary>(`/api/dir-summary?month=${month}`);
    const ofCity = async (code: string) =>
      (await read<SummaryMonthPayload>(`/api/summary?city=${code}&month=${month}`)).totals.total;
    // Goes through the cities which the director's reply lists, not just the two of the fixture.
    // The summary's `sum` is what the director calls `oborot`.
    for (const { city, oborot, net, transfer } of director.byCity) {
      const { sum, ...total } = await ofCity(city);
      expect([city, sum, total.net, total.transfer]).toEqual([city, oborot, net, transfer]);
    }
    const { preview } = await read<MonthClosureStatus>(`/api/dir/month-closure?month=${month}&preview=1`);
    if (!preview) throw new Error("no preview");
    const { oborot, expenses, salary, net } = preview;
    // Two checks in one: the closure's preview has the director's totals, and its own net is its
    // turnover less expenses and accrued salaries.
    expect([oborot, net, oborot - expenses.total - salary.accrued]).toEqual([
      director.kpis.oborot,
      director.kpis.chistaya,
      net,
    ]);
  }
});

test("the day that was closed late is one in the penalties' journal and in the city audit", async () => {
  const { ledger } = await read<UnclosedPenaltyJournal>(
    "/api/system/unclosed-penalties?city=severogorsk&month=2026-08",
  );
  const { cities } = await read<CityManagementAudit>("/api/dir/city-audit");
  const metrics = cities?.find(({ city }) => city === "severogorsk")?.metrics;
  // 2 August was closed on the evening of the 3rd. Both places must have it once, and the journal
  // must name the late date and not the one of the closing.
  expect([ledger.map(({ sourceDate }) => sourceDate), metrics?.lateClosures]).toEqual([["2026-08-02"], 1]);
});

describe.each(CITIES)("after August's first payouts, in %s", (code) => {
  beforeAll(async () => {
    // `payNextDecade` pays both cities in one go, so it runs for the first of them only. The
    // second group relies on the first having run, and running it twice would add the shifts
    // again.
    if (code === CITIES[0]) await payNextDecade(server);
  }, 60_000);

  test("every photographer has got what they earned, over both months and in each", async () => {
    for (const month of ["2026-07", "2026-08"]) {
      for (const employee of cityByCode(server.world, code).employees.slice(0, 3)) {
        const row = await payrollRow({ code, employee, month, part: "month" });
        const slip = await read<PayslipReport>(`/api/payroll/payslip/${employee.id}?city=${code}&month=${month}`);
        const own = { left: 0, overpaid: 0 };
        // The payroll splits what was received into two fields and the payslip has one sum. Both
        // must come to the payout, including July, where the surplus has been settled by now.
        expect([row.paid + row.paidOverlapping, slip.paid, slip.paidStatus]).toEqual([row.payout, row.payout, "paid"]);
        expect(await ownSlip({ code, employee, month, part: "month" })).toMatchObject(own);
        // Each third is looked at as well, since a surplus in one and a debt in another could
        // cancel out over the month.
        for (const part of ["1", "2", "3", "month"])
          expect(await inFile({ code, employee, month, part }, "Переплата")).toBe(0);
      }
    }
  });

  test("the city's leader has, too, for every day that is closed", async () => {
    for (const month of ["2026-07", "2026-08"]) {
      const { byCity } = await read<DirectorPayrollReply>(`/api/dir-payroll?month=${month}`);
      const days = byCity.find(({ city }) => city === code)?.leaderSalaryDays ?? [];
      // An empty list would pass the next check without a single day having been paid.
      expect(days.length).toBeGreaterThan(0);
      // Keeps the days whose payment differs from the salary or which still have something
      // outstanding, so a failure shows those very days.
      expect(days.filter((day) => day.salaryMinor !== day.paidAmountMinor || outstandingMinor(day))).toEqual([]);
    }
  });
});
