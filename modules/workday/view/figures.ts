import type { AddonTotals } from "../../../contracts/addons";
import type { WorkdayRow } from "../../../contracts/workday";
import { BUSINESS_DAY_START_HOUR, cityWallClock } from "../../../lib/domain/dates";
import { groupedDigits, isMoneyText, parseMoney, sumOf } from "../../../lib/domain/money";
import { referralBonus, shiftHours, shiftSalary, trainerShare } from "../../../lib/domain/salary";
import { takingsOf } from "../../../lib/domain/workday-row";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../lib/durations";
import { serverNow } from "../../../lib/net/server-clock";
import { host, state } from "../page";

/** «12 000», where the currency is clear from the neighbours. */
export function digits(amount: number): string {
  return groupedDigits(amount);
}

export function wholeUnits(minor: number | undefined): number {
  return Math.round((minor ?? 0) / 100);
}

/** For a plan or a bonus, whose saved amount is not at hand: a text that is no number counts as nothing typed. */
export function typedAmount(text: string): number {
  return isMoneyText(text) ? parseMoney(text) : 0;
}

/** What the shifts and their add-on sales bring and cost. Each shift's amounts are rounded by themselves, as on the server. */
export function moneyOf(rows: readonly WorkdayRow[], { gross_minor, commission_minor }: AddonTotals) {
  const rates = state.dayRates ?? state.salaryRates;
  const shifts = rows.map((row) => ({ row, takings: takingsOf(row) }));
  const total = (amountOf: (row: WorkdayRow, takings: number) => number) =>
    sumOf(shifts, ({ row, takings }) => Math.round(amountOf(row, takings)));
  return {
    sum: total((_row, takings) => takings) + wholeUnits(gross_minor),
    photoSalary: total((row, takings) => shiftSalary(row.status, takings, rates)) + wholeUnits(commission_minor),
    traineeSalary: total(({ status, trainee: trainer }, takings) => trainerShare({ status, trainer }, takings, rates)),
    referralBonus: total(referralBonus),
    bonus: total((row) => typedAmount(row.bonus)),
  };
}

export function minuteOf(moment = new Date(serverNow())): number {
  return Math.floor(moment.getTime() / MINUTE_MS);
}

// Reading a zone's clock is slow, and every running shift asks for the same minute.
let clock = { key: "", ms: 0 };

/** The city's wall clock, counted as if it were UTC. */
function cityNowMs(now: Date): number {
  const zone = host.city.timezone();
  const key = `${zone} ${minuteOf(now)}`;
  if (clock.key !== key) {
    const { date, time } = cityWallClock(zone, now);
    clock = { key, ms: Date.parse(`${date}T${time}Z`) };
  }
  return clock.ms;
}

/** By the city's clock: negative before the start, nothing without one. */
export function hoursSinceStart(row: WorkdayRow, now = new Date(serverNow())): number | undefined {
  const [, hour] = /^([01]\d|2[0-3]):[0-5]\d$/.exec(row.startedAt) ?? [];
  if (!hour) return undefined;
  const afterMidnight = Number(hour) < BUSINESS_DAY_START_HOUR;
  const start = Date.parse(`${state.date}T${row.startedAt}Z`) + (afterMidnight ? DAY_MS : 0);
  const hours = (cityNowMs(now) - start) / HOUR_MS;
  return Number.isFinite(hours) ? hours : undefined;
}

/** Nothing for a shift that does not run: it has ended, or was forgotten on a day that is over. */
export function runningHours(row: WorkdayRow, now = new Date(serverNow())): number | undefined {
  const dayEnd = Date.parse(`${state.date}T00:00Z`) + DAY_MS + BUSINESS_DAY_START_HOUR * HOUR_MS;
  if (row.endedAt || state.dayStatus !== "open" || cityNowMs(now) >= dayEnd) return undefined;
  return hoursSinceStart(row, now);
}

/** Entered ahead of its start. Somebody who came early and has sold is at work, whatever the plan says. */
export function isYetToStart(row: WorkdayRow): boolean {
  return (hoursSinceStart(row) ?? 0) < 0 && takingsOf(row) === 0;
}

export function displayHours(row: WorkdayRow, now = new Date(serverNow())): number {
  return Math.max(0, runningHours(row, now) ?? shiftHours(row.startedAt, row.endedAt));
}
