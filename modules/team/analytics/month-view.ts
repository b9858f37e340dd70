// The month's figures and its takings by day.
import type { Html } from "../../../contracts/html";
import type { EmployeeMonthAnalytics } from "../../../contracts/rating";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { isMonthIso, monthLabelRu } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber } from "../../../lib/domain/money";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { emptyHtml, panelHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import type { Currency } from "./context";

type Rate = EmployeeMonthAnalytics["rubPerHour"];

/**
 * In percent, and compared strictly: a gap of -25 gets no tone, -26 warns.
 */
const WORRYING_GAP = -25;
/**
 * A date such as 2026-07-01 is parsed as midnight UTC. Formatted in a zone west of Greenwich it
 * would fall on 30 June and show the wrong month.
 */
const SHORT_MONTH = new Intl.DateTimeFormat("ru-RU", { month: "short", timeZone: "UTC" });

/**
 * Too little data is told apart from a low rate by null, so a rate of 0 is still compared. A
 * missing, zero or negative average yields neither tone nor note, which also keeps the division
 * below from a zero divisor.
 */
export function compareRate({ value, cityAvg }: Omit<Rate, "months">): Pick<Tile, "tone" | "note"> {
  if (value === null) return { note: "мало данных — нужны смены с полными часами" };
  if (!cityAvg || cityAvg < 0) return {};
  // The gap is rounded before it is judged: 74.6 against 100 is -25.4, becomes -25 and does not
  // warn. Likewise 99.8 rounds to zero and counts as level with the city.
  const [gap, average] = [Math.round(((value - cityAvg) * 100) / cityAvg), formatNumber(cityAvg)];
  if (gap >= 0) return { tone: "good", note: `город в среднем ${average} — выше на ${Math.abs(gap)}%` };
  return { tone: gap < WORRYING_GAP ? "warn" : undefined, note: `город в среднем ${average} — ниже на ${-gap}%` };
}

function recentMonthsHtml({ months }: Rate): Html | undefined {
  // Gives nothing when no month has a rate, and also for an empty list, since every holds for one.
  if (months.every(({ value }) => value === null)) return undefined;
  const cells = months.map(({ month, value }) => {
    // A month that is not in ISO form is shown as it came. The dot that Russian short names may
    // carry is removed.
    const name = isMonthIso(month) ? SHORT_MONTH.format(new Date(`${month}-01`)).replace(".", "") : month;
    return html`<span class="${classes(value === null && "is-dim")}"><span class="note">${name}</span> ${value === null ? "—" : formatNumber(value)}</span>`;
  });
  return html`<span class="emp-an-months">${cells}</span>`;
}

function tilesOf(
  { totals, efficiency, rubPerHour, activeDays }: EmployeeMonthAnalytics,
  { money, sign }: Currency,
): Tile[] {
  const { revenue, payout, exits, hours, salary, trainee, bonus } = totals;
  const paid = `Выплата ${money(payout)} · ${activeDays} ${pluralize(activeDays, "активный день", "активных дня", "активных дней")}`;
  const trained = trainee !== 0 && `+ стажёр ${money(trainee)}`;
  // The hourly tile spreads the comparison last, so its tone and note come from there; an empty
  // comparison leaves the figure plain. A trainee sum of 0 leaves the salary tile without a note.
  return [
    { caption: "Сбор", icon: "banknote", tone: "info", size: "hero", figure: money(revenue), note: paid },
    { caption: "Выходы", icon: "calendar-check", figure: exits, note: `${hours.toLocaleString("ru-RU")} ч всего` },
    { caption: "ЗП", icon: "wallet", tone: "good", figure: money(salary), note: trained },
    { caption: "Бонус", icon: "gift", figure: money(bonus) },
    { caption: "Сбор / выход", icon: "gauge", figure: money(efficiency.perExit) },
    {
      caption: `${sign}/час`,
      icon: "clock-3",
      figure: rubPerHour.value === null ? "—" : formatNumber(rubPerHour.value),
      body: recentMonthsHtml(rubPerHour),
      ...compareRate(rubPerHour),
    },
  ];
}

function chartHtml({ totals, series }: EmployeeMonthAnalytics, month: string, { money }: Currency): Html {
  if (totals.exits === 0) return emptyHtml({ icon: "calendar-x", title: "Нет закрытых выходов за месяц" });
  // Points and values come from the same series in the same order, so each bar keeps its own
  // title. The label is the day cut from the date: 2026-07-05 gives "05", then 5.
  const body = barChartHtml({
    label: "Тренд по дням",
    points: series.map(({ period, exits }) => ({
      label: String(Number(period.slice(8))),
      title: `${formatDayShort(period)} · ${exits} вых.`,
    })),
    series: [{ label: "Сбор", tone: "info", values: series.map(({ revenue }) => revenue) }],
    format: money,
  });
  return panelHtml({ title: "Сбор по дням", note: monthLabelRu(month), body });
}

/**
 * The tiles are drawn for an empty month as well; just the chart gives way to a message.
 */
export function monthHtml(analytics: EmployeeMonthAnalytics, month: string, currency: Currency): Html {
  return html`<div class="stack" data-key="month">
    <div class="panel emp-an-figures">${tilesOf(analytics, currency).map(tileHtml)}</div>
    ${chartHtml(analytics, month, currency)}
  </div>`;
}
