/*
 * Draws one day of the month: its money, its efficiency and its shifts, and the card that frames
 * them with buttons to step, close or go to the journal. The date is looked up in the view's
 * calendar, and a day without exits gets a short note in place of figures. The buttons carry only
 * data marks; the tab's click handlers act on them and repaint.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { dayWithWeekday } from "../../../lib/domain/calendar";
import { STATUS_LABELS } from "../../../lib/domain/levels";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { LEVEL_COLUMNS } from "../month/sheet";
import { shiftsIn } from "./filter";
import type { DaysView } from "./view";
import { moneyText } from "./words";

/**
 * Zero and negative amounts are passed on as null, just like a missing one.
 */
const orDash = (amount: number | null) => moneyText(amount && amount > 0 ? amount : null);

/** A route's shift stands here once for each of its points, with its share of the takings. */
function shiftsHtml({ sheet, filter }: DaysView, date: string): Html | false {
  const { scope } = filter;
  // A person's shifts are also taken from the point records and narrowed by key below, because
  // shiftsIn would give a route once, without its split by point. A route over two points
  // therefore makes two rows here.
  const candidates = scope?.kind === "point" ? shiftsIn(sheet, scope) : (sheet.pointShifts ?? []);
  // The filter makes a new array, so sorting it leaves the sheet's own order alone.
  const shifts = candidates
    .filter((shift) => shift.date === date && (scope?.kind !== "person" || shift.employeeKey === scope.key))
    .sort((one, other) => other.revenue - one.revenue);
  if (shifts.length === 0) return false;
  const rows = shifts.map(
    ({ employeeName, pointName, revenue }) =>
      html`<li><span>${employeeName ? typed(employeeName) : "Без ФИО"} <small class="note">${pointName ? typed(pointName) : "Без точки"}</small></span><b>${moneyText(revenue)}</b></li>`,
  );
  return html`<section class="analysis-exits"><h4 class="caption">Выходы дня</h4><ul class="analysis-shifts">${rows}</ul></section>`;
}

/** Stands both under the chart and in the journal. */
export function dayFactsHtml(view: DaysView, date: string): Html {
  const { sheet, stats, calendar } = view;
  // A date outside the calendar leaves both undefined and ends in one of the notes below.
  const { day, state } = calendar.find((each) => each.date === date) ?? {};
  if (!day || day.exits === 0) {
    // ISO dates compare correctly as text. Today is not ahead: without exits it gets the note for
    // a past day.
    if (date > sheet.todayDate) return html`<p class="note">День ещё впереди</p>`;
    return html`<p class="note">${state === "unknown" ? "Нет данных" : "— без выходов"}</p>`;
  }
  // Pay of 3000 from takings of 12000 gives 25%. Without takings there is nothing to divide by.
  const share = day.takings > 0 ? `${Math.round((day.pay / day.takings) * 100)}%` : "—";
  const isOver = date < sheet.todayDate;
  // Today is not compared, as its takings may still grow, nor is a day without takings. Takings of
  // 12000 against a mean of 10000 give 20, and 9000 give -10; the sign is written apart from the
  // number.
  const change = isOver && stats.mean && day.takings > 0 ? Math.round((day.takings / stats.mean - 1) * 100) : undefined;
  const levels = LEVEL_COLUMNS.filter(([level]) => day.levels[level] > 0).map(
    ([level]) =>
      html`<span class="chip" title="${STATUS_LABELS[level]}">${level} <b>${formatNumber(day.levels[level])}</b></span>`,
  );
  // Takings, net and total pay skip orDash, so a zero or a negative net reaches moneyText as it
  // is.
  return html`<div class="analysis-day">
    <section><h4 class="caption">Деньги</h4>${factsHtml([
      ["Сбор", moneyText(day.takings)],
      ["В кассу", moneyText(day.net)],
      ["ЗП всего", moneyText(day.pay)],
      ["Стажировщикам", orDash(day.trainerPay)],
      ["Доля ЗП от сбора", share],
    ])}</section>
    <section><h4 class="caption">Эффективность</h4>${factsHtml([
      ["Сбор/час", orDash(day.perHour)],
      ["Сбор/выход", orDash(day.perExit)],
      ["ЗП/час", orDash(day.payPerHour)],
      ["Max сбор", orDash(day.mostTakings)],
      ["Макс ЗП", orDash(day.mostPay)],
    ])}</section>
    ${shiftsHtml(view, date)}
    <p class="analysis-day-foot">${levels}${
      change !== undefined &&
      html`<span class="${change >= 0 ? "tone-good" : "tone-warn"}">${change >= 0 ? "+" : "−"}${Math.abs(change)}% к среднему дню месяца</span>`
    }</p>
  </div>`;
}

export function dayCardHtml(view: DaysView, date: string): Html {
  // The ends of the calendar disable the step that would lead out of it.
  const [first, last] = [view.calendar[0]?.date, view.calendar.at(-1)?.date];
  const step = (label: string, name: string, way: string, disabled: boolean) =>
    iconButtonHtml({ label, icon: name, kind: "quiet", isSmall: true, marks: { "data-day-step": way, disabled } });
  // Only a worked day gets the button to the journal.
  const worked = view.calendar.find((each) => each.date === date)?.state === "worked";
  return html`<section class="panel analysis-daycard" data-day-card aria-label="${dayWithWeekday(date)}">
    <header>
      ${step("Предыдущий день", "chevron-left", "-1", date === first)}
      <strong>${dayWithWeekday(date)}</strong>
      ${step("Следующий день", "chevron-right", "1", date === last)}
      ${worked && buttonHtml({ label: "Показать в журнале", icon: "list", kind: "quiet", isSmall: true, marks: { "data-journal-day": date } })}
      ${iconButtonHtml({ label: "Закрыть карточку дня", icon: "x", kind: "quiet", isSmall: true, marks: { "data-day-close": true } })}
    </header>
    ${dayFactsHtml(view, date)}
  </section>`;
}
