// The saved plan as the workday shows it, and the button that stands for it on the other surfaces.
import type { DayPlan, DayPlanOptions, DayPlanRosterRow } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { asFigure, asNumber } from "../../../lib/parse";
import { pluralize } from "../../../lib/text";
import { approvalOf } from "../approval";
import { dateText, money, personLabel } from "../values";
import type { HeldPlan } from "./held-plans";

/** The dates are those of the last plan shown, so the tabs stay usable while another is read. */
export interface CardState {
  selected: "today" | "tomorrow";
  expanded: boolean;
  /**
   * Both dates are empty until a plan has been shown. An empty one disables its tab and, for the
   * chosen tab with no plan at hand, turns the heading into the plain "План дня".
   */
  todayDate: string;
  tomorrowDate: string;
}

const TITLES = { today: "План на сегодня", tomorrow: "План на завтра" };

function rowHtml(row: DayPlanRosterRow, plan: DayPlan): Html {
  // Either end may be missing: 14:00 and 19:00 give "14:00–19:00", a lone start gives "14:00", and
  // neither gives an empty string, which the row replaces with words.
  const hours = [row.plannedStartLocal, row.plannedEndLocal].filter(Boolean).join("–");
  const target = row.targets.minimumMinor;
  return html`<li data-record data-key="${row.id}">
    <p><b>${typed(personLabel(row))}</b><small>${row.automaticStatus.label || "Ожидается"}${row.roleKind === "pd" && " · Первый день"}</small>
      <small>${hours || "Время не указано"} · ${row.locationName ? typed(row.locationName) : "Точка не указана"}</small></p>
    <p class="dp-widget-personal"><small>Личный план</small><b class="amount">${target > 0 ? money(target, plan) : "—"}</b></p>
  </li>`;
}

/**
 * Cancelled and replaced rows are left out here for both the roster and the fallback head count,
 * so the two cannot disagree about whom they cover.
 */
function rowsOf({ roster }: DayPlan): DayPlanRosterRow[] {
  return roster.filter(({ outcome }) => outcome !== "cancelled" && outcome !== "replaced");
}

/** The server need not count them. */
function peopleIn(plan: DayPlan): number {
  // A total from the server wins, and `??` lets a 0 stand. The rows are counted when there is no
  // figure.
  return asFigure(plan.totals?.people) ?? rowsOf(plan).length;
}

/**
 * No plan and a plan without people are different news: the first asks the reader to wait, the
 * second states what was saved.
 */
function rosterHtml(plan: DayPlan | undefined): Html {
  if (!plan) return html`<p class="note">Состав появится после загрузки сохранённого плана.</p>`;
  const rows = rowsOf(plan);
  const { summaryNote } = plan.header;
  const people = rows.length
    ? html`<ul>${rows.map((row) => rowHtml(row, plan))}</ul>`
    : html`<p class="note">В сохранённом плане пока нет сотрудников.</p>`;
  return html`${people}${summaryNote && html`<p class="dp-widget-comment"><small>Комментарий к плану</small>${typed(summaryNote)}</p>`}`;
}

/**
 * After a failed read the plan on view may be out of date, so approvalOf is told and the chip no
 * longer vouches for the approval. The warning tone is kept for a plan that was changed after its
 * approval.
 */
function approvalHtml(plan: DayPlan, isStale: boolean): Html {
  const { approved, label, attribution } = approvalOf(plan, { isStale });
  if (approved)
    return html`<span class="chip tone-good" title="${attribution}">${icon("badge-check")}Одобрен регионалом</span>`;
  const needsLook = plan.header.regionalApproval?.state === "changed";
  return html`<span class="chip ${needsLook && "tone-warn"}">${icon("clock-3")}${label}</span>`;
}

/**
 * The pressed state is turned into a string because a bare false is used in these templates to
 * print nothing, and aria-pressed needs the word.
 */
function tabHtml(key: CardState["selected"], label: string, date: string, card: CardState): Html {
  return html`<button type="button" data-key="${key}" data-dp-widget-date="${key}" aria-pressed="${String(card.selected === key)}"
    ${!date && html`disabled`}>${label}</button>`;
}

/**
 * With a plan still on view the line says that it is the last confirmed one; with none, the reason
 * for the failure is all there is to tell.
 */
function failureHtml({ plan, error }: HeldPlan): Html {
  return html`<p class="dp-widget-error" role="status"><span>${plan ? "Не обновлён · показана последняя подтверждённая версия." : error}</span>
    <button class="btn btn-sm" type="button" data-dp-widget-retry>Повторить</button></p>`;
}

/**
 * Before the first answer the caller's own figure fills in, but only for today, the day it belongs
 * to. After an error without a plan it is withheld too, so a denied reader is left with no sum.
 */
function targetText({ plan, error }: HeldPlan, { selected }: CardState, options: DayPlanOptions): string {
  if (plan) return plan.cityPlan.defined ? money(plan.cityPlan.amountMinor, plan) : "Не задан";
  return money(selected === "today" && !error ? options.seedCityPlanMinor : null, options);
}

export function cardHtml(held: HeldPlan, options: DayPlanOptions, card: CardState): Html {
  const { plan, error } = held;
  const { selected, expanded, todayDate, tomorrowDate } = card;
  // The date of the plan itself comes first; the remembered date of the chosen tab bridges the
  // time until that plan is read.
  const date = plan?.businessDate ?? (selected === "today" ? todayDate : tomorrowDate);
  // Only an explicit false counts as read-only, so the label says "Изменить" while the plan is
  // unread. The button is disabled for that time anyway.
  const isForLooking = globalThis.TarkelObserverMode?.isReadOnly() || plan?.capabilities.canEdit === false;
  // On an error without a plan this stays blank, because the failure line below already speaks.
  const people = plan ? `Сотрудников в плане: ${peopleIn(plan)}` : !error && "Загружаю план…";
  return html`<section class="dp-widget" aria-label="План рабочего дня">
    <header>
      <h3>${icon("calendar-check-2")}${date ? TITLES[selected] : "План дня"}</h3>
      <button class="btn btn-quiet btn-sm" type="button" data-dp-open title="Открыть редактор плана"
        ${!plan && html`disabled`}>${isForLooking ? html`${icon("eye")}Открыть` : html`${icon("pencil")}Изменить`}</button>
      <small>${typed(options.cityTitle)} · ${dateText(date)}</small>
      <div class="segments" role="group" aria-label="Дата плана">${tabHtml("today", "Сегодня", todayDate, card)}${tabHtml("tomorrow", "Завтра", tomorrowDate, card)}</div>
    </header>
    <button class="dp-widget-summary" type="button" data-dp-widget-toggle aria-expanded="${String(expanded)}">
      <span class="dp-widget-target"><small>План города</small><strong class="amount">${targetText(held, card, options)}</strong></span>
      ${plan && approvalHtml(plan, Boolean(error))}
      <span class="dp-widget-people"><small>${people}</small><small>${expanded ? "Свернуть" : "Состав"}${icon("chevron-down")}</small></span>
    </button>
    ${expanded && html`<div class="dp-widget-roster">${rosterHtml(plan)}</div>`}
    ${error && failureHtml(held)}
  </section>`;
}

/**
 * The error is asked first: a plan kept from before would otherwise read as fresh. Its sum still
 * stands above this line.
 */
function buttonLine({ plan, error }: HeldPlan): string {
  if (error) return "Не удалось обновить";
  if (!plan) return "Загружаю план…";
  const count = asNumber(plan.interviews?.count);
  return `${peopleIn(plan)} в плане · ${count} ${pluralize(count, "собеседование", "собеседования", "собеседований")}`;
}

export function planButtonHtml(held: HeldPlan, options: DayPlanOptions): Html {
  const { plan } = held;
  // A plan that is read but has no target set falls back to the caller's figure. Null and 0 both
  // end as an amount of 0, and the button then invites the user to set a plan.
  const amount = (plan?.cityPlan.defined ? plan.cityPlan.amountMinor : options.seedCityPlanMinor) ?? 0;
  // The plan's own phase decides the title once it is read; until then the closed workday stands
  // in for it.
  const isTomorrow = plan ? plan.workflow.phase === "tomorrow" : options.workdayClosed;
  return html`<button class="card dp-kpi" type="button" data-dp-open>
    <small>${TITLES[isTomorrow ? "tomorrow" : "today"]}</small>
    <strong class="amount">${amount > 0 ? money(amount, plan ?? options) : "Указать план"}</strong>
    <small>${buttonLine(held)}</small>
  </button>`;
}
