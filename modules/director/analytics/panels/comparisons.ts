// This month against the one before, both cut at the same day.
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { meterHtml } from "../../../../lib/screen/look/figures";
import { roubles } from "../../format";
import { type DayField, LONGEST_MONTH, sumOfDays } from "../day-figures";
import { type Analytics, isRunning, lastFactDay, previousOf } from "../model";
import { analyticsPanelHtml, percentChangeHtml } from "./frame";

const COMPARED: readonly (readonly [label: string, field: DayField, isRiseGood: boolean])[] = [
  ["Оборот", "oborot", true],
  ["Чистая", "net", true],
  ["Отправка", "transfer", true],
  ["Реклама (АД)", "adExpense", false],
  ["Расход", "expense", false],
  ["Бонусы", "bonus", false],
  ["Дир-расход", "dirExpense", false],
];

const DECADES = [
  { label: "1–10", from: 1, to: 10 },
  { label: "11–20", from: 11, to: 20 },
  { label: "21–конец", from: 21, to: LONGEST_MONTH },
];

function amountText(amount: number | undefined): string {
  return amount === undefined ? "—" : roubles(amount);
}

/** A finished month is taken whole, and so is the one before it, even if that is longer. */
function cutDayOf(model: Analytics): number {
  return isRunning(model) ? lastFactDay(model) : LONGEST_MONTH;
}

export function monthCompareHtml(model: Analytics): Html | undefined {
  const { summary } = model;
  if (!summary) return undefined;
  const [previous, cutDay] = [previousOf(model), cutDayOf(model)];
  const rows = COMPARED.map(([label, field, isRiseGood]) => {
    const now = sumOfDays(summary.days, field, 1, cutDay);
    const before = previous && sumOfDays(previous.days, field, 1, cutDay);
    return html`<tr>
      <th scope="row">${label}</th><td class="muted">${amountText(before)}</td><td><b>${roubles(now)}</b></td>
      <td>${percentChangeHtml(now, before, isRiseGood)}</td>
    </tr>`;
  });
  return analyticsPanelHtml({
    title: "Месяц к месяцу",
    icon: "git-compare-arrows",
    help: "Честное сравнение: незавершённый месяц режем «к той же дате» — обе колонки считаются к одному и тому же дню месяца. Прошлый месяц подгружается автоматически.",
    note: isRunning(model) ? `к ${cutDay}-му дню обоих месяцев` : "оба месяца целиком",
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
  const [previous, cutDay] = [previousOf(model), cutDayOf(model)];
  const decades = DECADES.map(({ label, from, to }) => {
    const isStarted = cutDay >= from;
    const isLive = isRunning(model) && isStarted && cutDay <= to;
    const until = isLive ? cutDay : to;
    const now = isStarted ? sumOfDays(summary.days, "oborot", from, until) : undefined;
    const badge = isLive ? chipHtml("идёт", "info") : !isStarted && chipHtml("впереди");
    return { label, badge, now, before: previous && sumOfDays(previous.days, "oborot", from, until) };
  });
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
    note: "оборот по декадам",
    body: html`<div class="dirb-an-decades">${rows}</div>`,
  });
}
