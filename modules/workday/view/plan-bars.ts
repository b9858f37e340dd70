/*
 * Draws how far takings have come against a plan, for a single shift as HTML and for the whole day
 * by painting elements already in the page. A shift's figures go through one helper, so its bar,
 * percentage and hint agree. The day's bar adds up the same floored takings and resolved plans as
 * the cards.
 */
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import type { PlanProgress } from "../../../contracts/workday-view";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { isMoneyText, sumOf } from "../../../lib/domain/money";
import { planProgress } from "../../../lib/domain/shift-figures";
import { usualShiftPlan } from "../../../lib/domain/usual-money";
import { showsOneDay, takingsOf } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { elements, state } from "../page";
import { digits, typedAmount } from "./figures";

/**
 * A function and not a constant, because the current city can change while the page is open.
 */
const currency = () => globals.cityMoneyMeta(globals.currentCity()).currency;

function progressOf(row: WorkdayRow): PlanProgress & { takings: number; hint: string } {
  // Negative takings count as 0, so the hint and the bar start from nothing.
  const takings = Math.max(0, takingsOf(row));
  const progress = planProgress(takings, typedAmount(row.plan), currency());
  const hint = `Сбор ${digits(takings)} из плана ${globals.formatMoney(progress.plan)} (${progress.pct}%)`;
  return { ...progress, takings, hint };
}

function trackHtml({ tone, width }: PlanProgress): Html {
  return html`<span class="plan-track"><span class="plan-track-fill plan-tone-${tone}" style="width:${width}%"></span></span>`;
}

/** For the card's line. */
export function planProgressHtml(row: WorkdayRow): Html {
  const progress = progressOf(row);
  // The line breaks stand inside the closing tags, which keeps white space from appearing between
  // the inline elements.
  return html`<div class="beta-progress" title="${progress.hint}"><b class="plan-pct-${progress.tone}">${progress.pct}%</b
    ><small><span>из ${digits(progress.plan)}</span><span class="workday-progress-unit">&nbsp;${globals.cityCurrencySymbol()}</span></small
    >${trackHtml(progress)}</div>`;
}

export function planColumnHtml(row: WorkdayRow): Html {
  // The usual plan is just a placeholder: the field's value stays what was typed, and text that is
  // not money is marked invalid but kept.
  return html`<input class="input money-input plan-input" type="text" data-field="plan" inputmode="decimal"
    autocomplete="off" value="${row.plan}" placeholder="${usualShiftPlan(currency())}" aria-label="План на выход"
    ${!isMoneyText(row.plan) && html`aria-invalid="true"`}>`;
}

export function planBarHtml(row: WorkdayRow): Html {
  const progress = progressOf(row);
  return html`<div class="plan-row" title="${progress.hint}">${trackHtml(progress)}${planColumnHtml(row)}</div>`;
}

/** The day's takings against the sum of the shifts' own plans. */
export function renderDayPlanBar(): void {
  const { dayPlanBar, dayPlanCur, dayPlanTarget, dayPlanPct, dayPlanFill } = elements;
  const shown = state.rows.length > 0 && showsOneDay(state);
  // The bar must be toggled before the early return, or it would stay visible after the last row
  // is gone.
  dayPlanBar?.toggleAttribute("hidden", !shown);
  if (!shown) return;
  // Floored row by row, not on the sum: rows of 3000 and -500 give 3000, where flooring the sum
  // would give 2500.
  const takings = sumOf(state.rows, (row) => Math.max(0, takingsOf(row)));
  // Takes the plan that each card shows, not the raw typed amount; the takings of 0 do not matter
  // here, as just the plan is read.
  const target = sumOf(state.rows, (row) => planProgress(0, typedAmount(row.plan), currency()).plan);
  const { pct, width, tone } = planProgress(takings, target);
  paintText(dayPlanCur, globals.formatMoney(takings));
  paintText(dayPlanTarget, globals.formatMoney(target));
  // When the percentage paint returns a falsy result, the fill keeps its present tone and width.
  if (!paintText(dayPlanPct, `${pct}%`) || !dayPlanFill) return;
  dayPlanFill.className = `day-plan-fill plan-tone-${tone}`;
  dayPlanFill.style.width = `${width}%`;
}
