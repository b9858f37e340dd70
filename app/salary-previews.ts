/*
 * Keeps the salary rates in the shared state and works out previews of pay and of the day's
 * totals. `hydrateSalaryRates` fetches, `applySalaryRates` stores, and the calculations read the
 * rates at each call, so new rates show with the repaint that follows.
 */
import type { DayMetrics } from "../contracts/salary";
import { parseMoney } from "../lib/domain/money";
import { referralBonus, SALARY_RATES_FALLBACK, shiftHours, shiftSalary, trainerShare } from "../lib/domain/salary";
import { parseSalaryRates } from "../lib/domain/salary-rates";
import { takingsOf } from "../lib/domain/workday-row";
import { expose, globals } from "../lib/globals";
import { state } from "./state";

let newestRead = 0;

function applySalaryRates(reply: unknown): void {
  // A reply that cannot be parsed leaves the current rates in place.
  state.salaryRates = parseSalaryRates(reply) ?? state.salaryRates;
}

/** A failure shows nothing: the rates in use stay, and the server counts what is paid. */
async function hydrateSalaryRates(): Promise<void> {
  const city = globals.currentCity();
  const read = ++newestRead;
  const query = city && `?city=${encodeURIComponent(city)}`;
  const response = await fetch(`/api/salary-rates${query}`, { cache: "no-store" }).catch(() => undefined);
  const reply = response?.ok ? await globals.readJsonSafe(response) : undefined;
  // The number drops an answer that a newer read has overtaken; the city check also covers a
  // switch that has not started a read yet. Both come after the last wait.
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
    // Payroll already contains the referral, so it is not taken off again; the bonus is outside
    // payroll and comes off here.
    day.net += takings - payroll - parseMoney(row.bonus);
  }
  // The rate is total revenue over total hours, not an average of the rows. A day without hours
  // gives 0 and avoids a division by zero.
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
