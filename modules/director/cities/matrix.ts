/** Every city's takings by day. */
import type { DirectorCityRow, DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { cityDot } from "../../../lib/domain/city";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { panelHtml } from "../../../lib/screen/look/panels";
import { dayOfMonth } from "../overview/figures";
import { cityLinkMarks } from "./race";

/** So many cities stand beside a phone's days. */
const FIT_ON_PHONE = 2;

/**
 * Each field is read both from a city row and from summary.totals, so a new line here needs a
 * field that exists in both. The last cell of a foot line comes from those totals and is not added
 * up from the columns.
 */
const FOOT = [
  { label: "Общая сумма", field: "oborot", tone: "" },
  { label: "Рег дир", field: "regionalDirectorShare", tone: "tone-violet" },
  { label: "Отправка", field: "transfer", tone: "tone-teal" },
] as const;

/**
 * Undefined and 0 both become a dash, while a negative amount is truthy and is printed.
 */
function amountHtml(amount: number | undefined, tone = ""): Html {
  return amount ? html`<span class="${tone}">${formatNumber(amount)}</span>` : html`<span class="is-nil">—</span>`;
}

/**
 * The key has to match the one built for the totals below, or the foot cell loses its column. The
 * prefix keeps a city code apart from the "date" and "day" columns.
 */
function cityColumn(city: DirectorCityRow): LedgerColumn<string> {
  const title = city.title || city.city;
  return {
    key: `city:${city.city}`,
    label: title,
    head: html`<button class="dirb-csm-city" type="button"${marksHtml(cityLinkMarks(city))}>${cityDot(city.city)}${title}</button>`,
    cell: (date) => amountHtml(city.daily[date]),
  };
}

export function cityMatrixHtml(summary: DirectorMonth, networkCities: readonly DirectorCityRow[], today: string): Html {
  // A city without turnover stays if it has a transfer, as the foot has a line for it.
  const cities = networkCities.filter(({ oborot, transfer }) => oborot !== 0 || transfer !== 0);
  // The caller looks at the markup and puts its "no data" panel in place of an empty result.
  if (cities.length === 0) return html``;
  const dayTotal = (date: string) => sumOf(cities, ({ daily }) => daily[date] ?? 0);
  // ISO dates sort as text, so plain string comparison cuts the current month at today: on the
  // 10th the rows end with the 10th. Another month keeps all its days.
  const dates = summary.days.map(({ date }) => date);
  const body = ledgerHtml({
    label: "Сводка по городам",
    isMatrix: true,
    isDense: true,
    columns: [
      { key: "date", label: "Дата", cell: (date) => `${dayOfMonth(date)}.${date.slice(5, 7)}` },
      ...cities.map(cityColumn),
      { key: "day", label: "За день", isStrong: true, cell: (date) => amountHtml(dayTotal(date)) },
    ],
    rows: today.startsWith(summary.month) ? dates.filter((date) => date <= today) : dates,
    // A day is dimmed when its sum is zero, which includes takings of 500 and -500 that cancel
    // out.
    row: (date) => ({ key: date, isToday: date === today, isDim: dayTotal(date) === 0, marks: { "data-date": date } }),
    totals: FOOT.map(({ label, field, tone }) => ({
      ...Object.fromEntries(cities.map((city) => [`city:${city.city}`, amountHtml(city[field], tone)])),
      date: label,
      day: amountHtml(summary.totals[field], tone),
    })),
  });
  return panelHtml({
    title: `Сводка по городам · ${monthLabelRu(summary.month)}`,
    icon: "table-2",
    note: html`оборот по дням, ₽ · тап по городу — Сводные${
      cities.length > FIT_ON_PHONE && html`<span class="dirb-csm-swipe">Листай вбок — там ещё города</span>`
    }`,
    body,
    isFlush: true,
  });
}
