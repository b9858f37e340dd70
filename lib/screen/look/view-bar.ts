import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { addMonthsIso, monthLabelRu } from "../../domain/calendar";
import { iconButtonHtml } from "./controls";

/**
 * The first row of a screen.
 *
 *   viewBarHtml({ start: monthStepperHtml({ month }), status: "Обновлено · 18:41", end: [presentation.html(), add] })
 */

interface ViewBar {
  /** Tabs or the period. */
  start?: HtmlValue;
  /** Keeps its room also while it is "", so a text that comes and goes moves nothing. */
  status?: HtmlValue;
  /** It says nothing that the list doesn't: on phones the «…» brings it out. */
  statusFolds?: boolean;
  /** Quiet buttons, then the main one. */
  end?: HtmlValue;
  /** Has the «…» of `viewMoreHtml`. */
  hasMore?: boolean;
}

export function viewBarHtml({ start, status, statusFolds, end, hasMore }: ViewBar): Html {
  return html`<div class="view-bar">
    <div class="view-bar-start">${start}</div>${hasMore && viewMoreHtml()}
    ${status !== undefined && html`<div class="${classes("view-bar-status", statusFolds && "folds")}" role="status">${status}</div>`}
    <div class="view-bar-end">${end}</div>
  </div>`;
}

/**
 * Stands right behind `.view-bar-start`. On phones and upright tablets it brings out and puts away whatever its page marks with the class
 * `folds`, wherever that stands. A filter that is set is not marked, so it stays in sight. A page whose tabs have one each
 * calls `closeViewMore` when another tab is chosen.
 */
export function viewMoreHtml(): Html {
  return html`<details class="view-more"><summary class="btn btn-icon" title="Вид и действия" aria-label="Вид и действия">${icon("ellipsis")}</summary></details>`;
}

export function closeViewMore(page: Element): void {
  for (const more of page.querySelectorAll(".view-more[open]")) more.removeAttribute("open");
}

interface Stepper {
  label: HtmlValue;
  previous: { label: string; marks: Marks };
  next: { label: string; marks: Marks };
}

/** For a week or a day; a month has its own below. */
export function stepperHtml({ label, previous, next }: Stepper): Html {
  return html`<div class="stepper">
    ${iconButtonHtml({ ...previous, icon: "chevron-left", kind: "quiet" })}
    <strong aria-live="polite">${label}</strong>
    ${iconButtonHtml({ ...next, icon: "chevron-right", kind: "quiet" })}
  </div>`;
}

interface MonthStepper {
  /** "YYYY-MM", as `latest`. */
  month: string;
  latest?: string;
  /** In place of the month's name, such as a select. */
  label?: HtmlValue;
  previous?: Marks;
  next?: Marks;
}

/** Each arrow carries the month it leads to as `data-month`; at `latest` the next one is disabled. */
export function monthStepperHtml({ month, latest, label, previous, next }: MonthStepper): Html {
  const [before, after] = [addMonthsIso(month, -1), addMonthsIso(month, 1)];
  return stepperHtml({
    label: label ?? monthLabelRu(month),
    previous: { label: "Предыдущий месяц", marks: { "data-month": before, ...previous } },
    next: { label: "Следующий месяц", marks: { "data-month": after, disabled: after > (latest ?? after), ...next } },
  });
}

const MONTHS_OFFERED = 12;

/** A select (`data-month-select`) of the last twelve months, and the chosen one where the arrows have led beyond them. */
export function monthSelectHtml(chosen: string, current: string, marks?: Marks): Html {
  const recent = Array.from({ length: MONTHS_OFFERED }, (_, back) => addMonthsIso(current, -back));
  const options = [...new Set([chosen, ...recent])]
    .sort()
    .reverse()
    .map(
      (month) =>
        html`<option value="${month}" data-key="${month}" ${month === chosen && "selected"}>${monthLabelRu(month)}</option>`,
    );
  return html`<select aria-label="Месяц и год" data-month-select${marksHtml(marks)}>${options}</select>`;
}

/** The stepper with the months to choose from, up to the current one. */
export function monthChoiceHtml(chosen: string, current: string): Html {
  return monthStepperHtml({ month: chosen, latest: current, label: monthSelectHtml(chosen, current) });
}
