import type { DayMetrics, SalaryRates } from "../contracts/salary";
import { parseMoney } from "../lib/domain/money";
import { referralBonus, SALARY_RATES_FALLBACK, shiftHours, shiftSalary, trainerShare } from "../lib/domain/salary";
import { takingsOf } from "../lib/domain/workday-row";
import { expose, globals } from "../lib/globals";
import { asNumber, asRecord, isRecord } from "../lib/parse";
import { state } from "./state";

let newestRead = 0;

function listsIn(record: unknown): [level: string, values: number[]][] {
  return Object.entries(asRecord(record)).flatMap(([level, list]) =>
    Array.isArray(list) ? [[level, list.map((value) => asNumber(value))]] : [],
  );
}

function parseBounds(record: unknown): SalaryRates["bounds"] {
  return Object.fromEntries(
    listsIn(record).flatMap(([level, [lower, upper]]) =>
      lower === undefined || upper === undefined ? [] : [[level, [lower, upper] as const]],
    ),
  );
}

function applySalaryRates(reply: unknown): void {
  const { tiers, bounds, trainee } = asRecord(reply);
  if (!isRecord(tiers)) return;
  state.salaryRates = {
    tiers: Object.fromEntries(listsIn(tiers).map(([level, percents]) => [level, percents.map((pct) => pct / 100)])),
    bounds: parseBounds(bounds),
    trainee: trainee === null ? 0 : asNumber(trainee, SALARY_RATES_FALLBACK.trainee * 100) / 100,
  };
}

/** A failure shows nothing: the rates in use stay, and the server counts what is paid. */
async function hydrateSalaryRates(): Promise<void> {
  const city = globals.currentCity();
  const read = ++newestRead;
  const query = city && `?city=${encodeURIComponent(city)}`;
  const response = await fetch(`/api/salary-rates${query}`, { cache: "no-store" }).catch(() => undefined);
  const reply = response?.ok ? await globals.readJsonSafe(response) : undefined;
  if (reply?.ok !== true || read !== newestRead || city !== globals.currentCity()) return;
  applySalaryRates(reply);
  state.salaryRatesCity = city;
  globals.repaintWorkday();
}

function calculateDayMetrics(): DayMetrics {
  const day = { revenue: 0, hours: 0, exits: state.rows.length, payroll: 0, referral: 0, net: 0 };
  for (const row of state.rows) {
    const takings = takingsOf(row);
    const referral = referralBonus(row, takings);
    const salary = shiftSalary(row.status, takings, state.salaryRates);
    const payroll = salary + trainerShare(row.status, takings, state.salaryRates) + referral;
    day.revenue += takings;
    day.hours += shiftHours(row.startedAt, row.endedAt);
    day.payroll += payroll;
    day.referral += referral;
    day.net += takings - payroll - parseMoney(row.bonus);
  }
  return { ...day, hourRate: day.hours > 0 ? day.revenue / day.hours : 0 };
}

expose({
  SALARY_RATES_FALLBACK,
  applySalaryRates,
  hydrateSalaryRates,
  calculateDayMetrics,
  calculateSalary: (level, takings) => shiftSalary(level, takings, state.salaryRates),
  calculateTraineeSalary: (row, takings) => trainerShare(row.status, takings, state.salaryRates),
  calculateReferralBonus: referralBonus,
  calculateHours: (row) => shiftHours(row.startedAt, row.endedAt),
});
