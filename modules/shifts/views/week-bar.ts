/*
 * Draws the bar for moving between weeks and choosing a layout. Everything is derived from the
 * Monday on screen and from today, so no slots are needed. The controls carry their step, week or
 * layout in data marks and do nothing by themselves.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { mondayOf, monthLabelRu } from "../../../lib/domain/calendar";
import { addDaysIso, formatShortDate } from "../../../lib/domain/dates";
import { buttonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { stepperHtml, viewBarHtml } from "../../../lib/screen/look/view-bar";
import { monthOfWeek, weeksOfMonth } from "../week";

export type Layout = "cols" | "grid";

interface WeekBar {
  monday: string;
  today: string;
  isTiles: boolean;
  layout: Layout;
}

const shortDay = (date: string) => formatShortDate(date).replace(/^0/, "");

/** One week switcher for both presentations. It stands also while its week is loading or has failed. */
export function weekBarHtml({ monday, today, isTiles, layout }: WeekBar): Html {
  // The Thursday decides the month: a Monday on the 29th of a 30-day month has its Thursday on the
  // 2nd, so the bar names the next month.
  const monthLabel = monthLabelRu(monthOfWeek(monday));
  const monthName = monthLabel.replace(/\s.*/, "").toLowerCase();
  const stepper = stepperHtml({
    label: isTiles
      ? html`<span>${shortDay(monday)}</span> — <span>${shortDay(addDaysIso(monday, 6))}</span>`
      : monthLabel,
    previous: { label: "Предыдущая неделя", marks: { id: "shiftPrevWeek", "data-week-step": "-7" } },
    next: { label: "Следующая неделя", marks: { id: "shiftNextWeek", "data-week-step": "7" } },
  });
  // Each value is the Monday of a week and each label its place in the month, from 1. The list
  // uses the same month rule as the label, so the week on screen is among the choices as long as
  // monday really is a Monday.
  const weeks = segmentsHtml({
    label: `Недели: ${monthName}`,
    mark: "data-week",
    chosen: monday,
    choices: weeksOfMonth(monthOfWeek(monday)).map((value, index) => ({
      value,
      label: index + 1,
      marks: { "aria-label": `Неделя ${index + 1}, ${monthName}` },
    })),
  });
  // False in the current week, where there is nothing to go back to.
  const back =
    monday !== mondayOf(today) && buttonHtml({ label: "к текущей", kind: "quiet", marks: { "data-week-now": true } });
  const layouts = segmentsHtml({
    label: "Вид смен",
    mark: "data-shiftview",
    chosen: layout,
    choices: [
      { value: "cols", label: "Колонки", icon: "columns-3" },
      { value: "grid", label: "Сетка", icon: "grid-3x3" },
    ],
  });
  const folds = (choice: Html) => html`<div class="shift-choice folds">${choice}</div>`;
  return viewBarHtml({ start: [stepper, folds(weeks), back], end: folds(layouts) });
}
