// How Home writes sums, days and names.
import type { CityRecord } from "../../contracts/city";
import type { HomeCity, MyDayTeamRow } from "../../contracts/home";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { cityFacts } from "../../lib/domain/city";
import { unplannedText } from "../../lib/domain/counts";
import { formatDayOfMonth, isIsoDate } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { photoUrlOf } from "../../lib/domain/people";
import { oncePerRecord } from "../../lib/once";
import { avatarHtml } from "../../lib/screen/look/person";

/** A sum never borrows the current city's sign: it names its currency. */
export type Money = (amount: number | null | undefined, currencyCode: string) => string;

/** By currency. Its first city decides. */
const localesIn = oncePerRecord((cities: readonly CityRecord[]) => {
  const facts = cities.map(({ code }) => cityFacts(cities, code)).reverse();
  return new Map(facts.map(({ currency, locale }) => [currency, locale]));
});

/** Written as the cities of that currency write it, once these are known; «—» for a figure that is not. */
export function moneyOf({ state }: Pick<Host, "state">): Money {
  return (amount, currencyCode) => {
    if (typeof amount !== "number" || !Number.isFinite(amount)) return "—";
    return formatAmount(amount, currencyCode, localesIn(state.cities).get(currencyCode) ?? "ru-RU");
  };
}

/** Why the takings and the plan of several cities don't make up the percentage beside them. */
export function withoutPlanText(
  cities: readonly Pick<HomeCity, "currencyCode" | "plan" | "revenue">[],
  currencyCode: string | undefined,
): string | false {
  return unplannedText(
    cities.filter((city) => city.currencyCode === currencyCode && city.revenue > 0 && !city.plan).length,
  );
}

/** «7 июля». */
export function dayLabel(date: string): string {
  return isIsoDate(date) ? formatDayOfMonth(date) : date;
}

/** A city further east has begun its next day, and one further west still has the one before. */
export function ownDayHtml({ date }: HomeCity, shown: string | undefined): Html | false {
  return date !== shown && html`<span class="note">за ${dayLabel(date)}</span>`;
}

export function teamAvatarHtml({ employee, employee_id, avatarVersion }: MyDayTeamRow): Html {
  const photo = employee_id && avatarVersion ? `${photoUrlOf(employee_id)}?v=${avatarVersion}` : undefined;
  return avatarHtml({ name: employee, photo });
}

/** Against the day before, in whole per cent. Nothing until both days have takings. */
export function changeAgainst(takings: number, before: number): number | undefined {
  return takings > 0 && before > 0 ? Math.round(((takings - before) / before) * 100) : undefined;
}
