/*
 * Turns the list of cities into the strip of four summary tiles: takings, plan, people, and cities
 * that need action. The two money tiles share one path, in which the cities are grouped by
 * currency and each group goes through a summing function that returns an amount and a caption on
 * how complete it is. Unknown values travel as null all the way to the formatters, so a partial
 * sum can be told from a real zero.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { hasCode, sumOf } from "../../../lib/domain/money";
import { stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { type City, hasPlan, isFuturePlan, reasonsFor } from "../cities";
import { formatCount, money } from "../format";

interface Sum {
  currency: string;
  amount: number | null;
  caption: Html | false;
  /** The caption says only that nothing is missing. */
  isWhole?: boolean;
}

/** Nothing known is no sum, and never 0. */
function total(values: readonly (number | null | undefined)[]): number | null {
  // A zero is a known value and stays in: [0, null] gives 0, while [null] gives null.
  const known = values.filter((value) => typeof value === "number");
  return known.length > 0 ? sumOf(known, Number) : null;
}

function takingsOf(cities: readonly City[]): Omit<Sum, "currency"> {
  const known = cities.filter(({ takings }) => takings !== null).length;
  // With takings of 500, null and 700 the amount is 1200 and the caption reads 2/3. When all are
  // known the caption is false, and the tile shows the bare sum.
  const caption =
    known < cities.length && html`<span>Получен сбор ${known}/${cities.length}</span> · <span>сумма неполная</span>`;
  return { amount: total(cities.map(({ takings }) => takings)), caption };
}

function plansOf(cities: readonly City[]): Omit<Sum, "currency"> {
  const amounts = cities.map(({ plan }) => plan?.amount ?? null);
  const [goals, count] = [cities.filter(hasPlan).length, cities.length];
  // Both tests are needed: a city can count as having a plan by hasPlan, whose rule lives
  // elsewhere, while its amount is null, and then the sum is still partial.
  const isWhole = goals === count && !amounts.includes(null);
  const caption = html`<span>Задан в ${goals}/${count}</span> · <span>${isWhole ? "все города" : "сумма неполная"}</span>`;
  return { amount: total(amounts), caption, isWhole };
}

/** No rate joins two currencies: each has a figure of its own. */
function sums(
  cities: readonly City[],
  kind: "actual" | "plan",
  sumUp: (cities: readonly City[]) => Omit<Sum, "currency">,
): Pick<Tile, "figure" | "note" | "body"> {
  if (cities.length === 0) return { figure: "—", note: "Нет доступных городов" };
  // A Set keeps the order of first appearance, so the figures follow the order of the cities.
  const currencies = [...new Set(cities.map(({ currency }) => currency))];
  return {
    body: html`<div class="network-totals">${currencies.map((currency) => {
      const { amount, caption, isWhole } = sumUp(cities.filter((city) => city.currency === currency));
      const sum = money(amount, currency);
      const marks = { "data-network-money": kind, "data-currency": currency, "data-amount-minor": amount ?? "" };
      return html`<div class="network-total" data-key="${currency}"><strong class="${classes("figure", hasCode(sum) && "has-code")}"${marksHtml(marks)}>${sum}</strong>${caption && html`<span class="${classes("note", isWhole && "folds")}">${caption}</span>`}</div>`;
    })}</div>`,
  };
}

/** Over the cities themselves: one that stands under two managers counts once. */
export function kpisHtml(cities: readonly City[]): Html {
  const isFuture = cities.some(isFuturePlan);
  const worked = cities.map(({ staff }) => staff.worked);
  // A city without a plan and a plan without a headcount both become null here, so either one
  // marks the people tile as incomplete.
  const planned = cities.map(({ plan }) => plan?.people ?? null);
  const lacksPeople = worked.includes(null) || planned.includes(null);
  const people = formatCount(total(planned));
  // In the takings tile the spread comes after the note on purpose: for an empty city list the
  // note from sums must replace the usual one.
  const tiles: Tile[] = [
    {
      caption: isFuture ? "Сбор текущего рабочего дня" : "Собрано сейчас",
      icon: "wallet",
      tone: "good",
      note: "Сбор за рабочую дату",
      noteFolds: true,
      ...sums(cities, "actual", takingsOf),
    },
    {
      caption: isFuture ? "План на завтра" : "План городов",
      icon: "target",
      tone: "info",
      ...sums(cities, "plan", plansOf),
    },
    {
      caption: isFuture ? "Людей в плане" : "В выходах / план",
      icon: "users",
      tone: "violet",
      figure: isFuture ? people : `${formatCount(total(worked))} / ${people}`,
      note: lacksPeople ? "Часть данных недоступна" : isFuture ? "Состав выбранного дня" : "Людей за рабочий день",
      noteFolds: !lacksPeople,
    },
    {
      caption: "Нужно действие",
      icon: "circle-alert",
      tone: "warn",
      figure: `${cities.filter((city) => reasonsFor(city).length > 0).length} / ${cities.length}`,
      note: "Городов требуют проверки",
      noteFolds: true,
    },
  ];
  return stripHtml(tiles, { isCompact: true });
}
