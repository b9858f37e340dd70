// A day's transfer to the company and its payouts. What was never marked has no row, and reads as not made yet.
import type { RegionalRole } from "../../../contracts/network-today";
import type { RegionalRecord, RegionalSalaryTransfer, RegionalShipmentMark } from "../../../contracts/regional";
import { type LeaderShares, leaderPay } from "../../../lib/domain/day-money";
import { sumOf } from "../../../lib/domain/money";

export function transferFor(
  { transfers }: RegionalRecord,
  city: string,
  date: string,
  amount = 0,
): RegionalShipmentMark {
  const known = transfers?.find((mark) => mark.city === city && mark.date === date);
  return known ?? { city, date, amount, sent: false, receipt: null };
}

interface Payout {
  city: string;
  date: string;
  amount: number;
  currencyCode: string;
  kind?: RegionalRole;
}

export function payoutFor({ salaryTransfers }: RegionalRecord, payout: Payout): RegionalSalaryTransfer {
  const { city, date, kind = "regional" } = payout;
  const known = salaryTransfers?.find((row) => row.city === city && row.date === date && kindOf(row) === kind);
  return known ?? { ...payout, kind, paid: false, receipt: null, invalidated: false };
}

export function kindOf({ kind }: { kind?: RegionalRole }): RegionalRole {
  return kind ?? "regional";
}

/** While a city is opening, its manager earns the administrator's share. */
export function regionalSalaryOf({ cities }: RegionalRecord, city: string, day: LeaderShares | undefined): number {
  const isOpening = cities.some(({ code, opening }) => code.toLowerCase() === city.toLowerCase() && opening);
  return day ? leaderPay(day, isOpening ? "admin" : "regional") : 0;
}

/** Over the cities of one currency: of a date, or of the whole month. */
export function regionalSalaryTotal(regional: RegionalRecord, currency: string, date?: string): number {
  const cities = regional.summary?.byCity.filter(({ currencyCode }) => currencyCode === currency) ?? [];
  return sumOf(cities, ({ city, dailyFinance }) => {
    const days = date === undefined ? Object.values(dailyFinance) : [dailyFinance[date]];
    return sumOf(days, (day) => regionalSalaryOf(regional, city, day));
  });
}
