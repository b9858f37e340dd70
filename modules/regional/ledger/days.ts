import type {
  RegionalDayFinance,
  RegionalFinance,
  RegionalMonthSummary,
  RegionalRecord,
} from "../../../contracts/regional";

function hasFigures(finance: Partial<RegionalFinance> | undefined): boolean {
  return Object.values(finance ?? {}).some((figure) => typeof figure === "number" && figure !== 0);
}

/** With the days on which only cities of another currency worked: their figures stand in the drawer. */
export function activeDays(summary: RegionalMonthSummary | undefined): RegionalDayFinance[] {
  if (!summary) return [];
  const { days, byCity } = summary;
  return days.filter((day) => hasFigures(day) || byCity.some(({ dailyFinance }) => hasFigures(dailyFinance[day.date])));
}

/** The cities that the day's drawer lists. */
export function citiesOfDay({ summary, transfers, workdays, workdaysLoadedDate }: RegionalRecord, date: string) {
  return (summary?.byCity ?? []).filter(({ city, dailyFinance }) => {
    const mark = transfers?.find((transfer) => transfer.city === city && transfer.date === date);
    const workday = workdaysLoadedDate === date && workdays?.find((day) => day.city === city);
    return hasFigures(dailyFinance[date]) || mark?.sent || mark?.receipt || (workday && workday.shifts.length > 0);
  });
}

/** Of the date whose workdays are read. */
export function workdayOf({ workdays }: RegionalRecord, code: string) {
  return workdays?.find(({ city }) => city === code);
}

/** The one currency of the ledger's rows and totals. */
export function ledgerCurrency({ summary, currencyBuckets }: RegionalRecord): string {
  return Object.keys(summary?.currencyBuckets ?? {})[0] ?? currencyBuckets?.[0]?.currencyCode ?? "RUB";
}
