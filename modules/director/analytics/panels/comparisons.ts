// This month against the one before, both cut at the last finished day.
import type { DirectorDay } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { comparedMonths } from "../../../../lib/domain/compared";
import { formatNumber } from "../../../../lib/domain/money";
import { placeholderHtml } from "../../../../lib/screen/charts/frame";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { meterHtml } from "../../../../lib/screen/look/figures";
import { roubles } from "../../format";
import { dayOfMonth, sumIn } from "../../overview/figures";
import { type DayField, LONGEST_MONTH, sumOfDays } from "../day-figures";
import { type Analytics, isRunning, previousOf } from "../model";
import { analyticsPanelHtml, NOTHING_FINISHED, percentChangeHtml } from "./frame";

/**
 * The rows in their order on screen. The last member decides the tone: more turnover is good news,
 * more spending is bad.
 */
const COMPARED: readonly (readonly [label: string, field: DayField, isRiseGood: boolean])[] = [
  ["Оборот", "oborot", true],
  ["Чистая", "net", true],
  ["Отправка", "transfer", true],
  ["Реклама (АД)", "adExpense", false],
  ["Расход", "expense", false],
  ["Бонусы", "bonus", false],
  ["Дир-расход", "dirExpense", false],
];

/**
 * The last decade runs to the longest possible month, so one set of bounds serves February and
 * July alike.
 */
const DECADES = [
  { label: "1–10", from: 1, to: 10 },
  { label: "11–20", from: 11, to: 20 },
  { label: "21–конец", from: 21, to: LONGEST_MONTH },
];

/**
 * A dash means that there is no amount to show yet. A zero is an amount and is written as one.
 */
function amountText(amount: number | undefined): string {
  return amount === undefined ? "—" : roubles(amount);
}

export function monthCompareHtml(model: Analytics): Html | undefined {
  const { summary } = model;
  if (!summary) return undefined;
  // Both periods come from one call, which keeps them equally long while the month runs. On 15
  // June each holds 14 days; on 1 July the whole of June stands against the whole of May, 30 days
  // against 31.
  const [previous, periods] = [previousOf(model), comparedMonths(model.month, model.today)];
  const head = {
    title: "Месяц к месяцу",
    icon: "git-compare-arrows",
    help: "Честное сравнение: незавершённый месяц режем «к той же дате» — обе колонки считаются к одному и тому же дню месяца. Прошлый месяц подгружается автоматически.",
  };
  // On the first day of a running month no day has finished, so there are no periods and a table
  // would have nothing to add up.
  if (!periods) return analyticsPanelHtml({ ...head, body: placeholderHtml({ empty: NOTHING_FINISHED }, false) });
  const rows = COMPARED.map(([label, field, isRiseGood]) => {
    const amountOf = (day: Pick<DirectorDay, DayField>) => day[field];
    const now = sumIn(summary.days, periods.current, amountOf);
    // Stays without a number until the month before has been read. The cell then shows a dash and
    // the change stays blank, where a zero would claim that nothing was taken.
    const before = previous && sumIn(previous.days, periods.previous, amountOf);
    return html`<tr>
      <th scope="row">${label}</th><td class="muted">${before === undefined ? "—" : formatNumber(before)}</td><td><b>${formatNumber(now)}</b></td>
      <td>${percentChangeHtml(now, before, isRiseGood)}</td>
    </tr>`;
  });
  return analyticsPanelHtml({
    ...head,
    note: isRunning(model) ? `к ${dayOfMonth(periods.current.to)}-му дню обоих месяцев` : "оба месяца целиком",
    body: html`<table class="dirb-an-table">
      <thead><tr><td></td><th>Прошлый</th><th>Этот</th><td></td></tr></thead>
      <tbody>${rows}</tbody>
    </table>`,
    foot: !previous && html`<span class="note">Прошлый месяц ещё грузится…</span>`,
  });
}

export function decadesHtml(model: Analytics): Html | undefined {
  const { summary } = model;
  if (!summary) return undefined;
  const previous = previousOf(model);
  // For a month that is not running, today is put one day past the longest month. Every decade
  // then counts as finished and none as live, with no separate branch below.
  const today = isRunning(model) ? dayOfMonth(model.today) : LONGEST_MONTH + 1;
  const decades = DECADES.map(({ label, from, to }) => {
    const isLive = from <= today && today <= to;
    // Strictly later than the first day: on the 11th the second decade is live but has no finished
    // day, so its own amount stays a dash.
    const hasFinished = today > from;
    // The same end cuts both months. On 15 June the live decade is summed over 11–14 in June and
    // in May; a decade with no finished day keeps its full past to show what is ahead.
    const until = isLive && hasFinished ? today - 1 : to;
    const now = hasFinished ? sumOfDays(summary.days, "oborot", from, until) : undefined;
    const badge = isLive ? chipHtml("идёт", "info") : !hasFinished && chipHtml("впереди");
    return { label, badge, now, before: previous && sumOfDays(previous.days, "oborot", from, until) };
  });
  // One scale for all the bars, so that decades can be compared with each other as well as with
  // their past. The floor of 1 keeps the scale above zero when nothing has been taken.
  const of = Math.max(1, ...decades.flatMap(({ now = 0, before = 0 }) => [now, before]));
  const rows = decades.map(
    ({ label, badge, now, before }) => html`<div class="dirb-an-decade">
      <h4><span>${label}</span>${badge}</h4>
      ${meterHtml({ value: before ?? 0, of, tone: "muted" })}<span class="muted">${amountText(before)}</span><span></span>
      ${meterHtml({ value: now ?? 0, of })}<b>${amountText(now)}</b>${now !== undefined && percentChangeHtml(now, before)}
    </div>`,
  );
  return analyticsPanelHtml({
    title: "Декады: этот vs прошлый",
    icon: "calendar-range",
    help: "Месяц по декадам: 1–10, 11–20, 21–конец. Синяя полоса — этот месяц, серая — прошлый. Незавершённую декаду сравниваем честно — прошлый месяц режем к тому же дню декады.",
    note: `${isRunning(model) ? "завершённые дни · " : ""}оборот по декадам`,
    body: html`<div class="dirb-an-decades">${rows}</div>`,
  });
}
