// The editor's sections in their order. Whatever follows the keys is only a slot here.
import type { DayPlanRosterRow } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { editable, rosterOf, rowOf, runningDay } from "../state";
import { dateText, isActiveRow, nextDate } from "../values";
import { calculationPreviewHtml } from "./city-plan";
import { afterCloseHtml, noticesHtml } from "./notices";
import { crossHtml, type LoadedEditor, personNameHtml, slotHtml } from "./parts";
import { addPanelHtml, replacementHtml } from "./people";

/**
 * The date of the loaded plan comes first, and the requested one stands in when the plan has none.
 * The title, the date buttons and the date field all use it, so they cannot disagree.
 */
function shownDate({ plan, options }: LoadedEditor): string {
  return plan.businessDate || options.date;
}

function placeAndDateHtml(state: LoadedEditor): Html {
  return html`<p class="note">${state.options.cityTitle} · ${dateText(shownDate(state))}</p>`;
}

/**
 * Names the day by comparing the shown date with the running day and the one after it, so a plan
 * for the running day reads «План на сегодня» and one two days ahead «План на день».
 */
function headerHtml(state: LoadedEditor): Html {
  const date = shownDate(state);
  // The running day comes from the state and not from the browser's clock here. If it is empty,
  // the pair of date buttons is left out and the date picker remains.
  const today = runningDay(state);
  const tomorrow = nextDate(today);
  const title = date === today ? "План на сегодня" : date === tomorrow ? "План на завтра" : "План на день";
  // Tells apart two reasons for a locked plan; it is shown only when the day is not editable.
  const readOnly = state.workdayBlocked ? "Сохранённая версия · только просмотр" : "История дня · только просмотр";
  const choices = [
    { value: today, label: "Сегодня", count: dateText(today) },
    { value: tomorrow, label: "Завтра", count: dateText(tomorrow) },
  ];
  // The heading's id is fixed, so it must stay unique in the page and keep its spelling for
  // anything that refers to it. The date field itself is not written here: the label just holds an
  // empty span for it.
  return html`<header class="dp-header dp-overview">
    <div class="dp-heading">
      ${placeAndDateHtml(state)}
      <h2 class="title" id="dayPlanDialogTitle">${title}</h2>
      ${!editable(state) && html`<p class="dp-read-only note">${icon("lock")}${readOnly}</p>`}
    </div>
    ${crossHtml("Закрыть план", { "data-dp-close": true })}
    <div class="dp-dates">
      ${today && segmentsHtml({ label: "Дата плана", mark: "data-dp-date", chosen: date, choices })}
      <label class="dp-other-date btn btn-quiet" title="Выбрать другую дату" data-dp-date-picker>${icon("calendar-days")}<span>Другая дата</span><span class="dp-slot" data-dp-date-field></span></label>
    </div>
  </header>`;
}

/** `data-rudate` keeps the page from wrapping it into a typed field: only its native picker is wanted. */
export function dateFieldHtml(state: LoadedEditor): Html {
  // A date input takes its value as year-month-day and shows an empty field for other formats, so
  // shownDate has to supply that form and not the readable one from dateText.
  return html`<input type="date" name="planDate" value="${shownDate(state)}" aria-label="Выбрать другую дату" data-rudate="native">`;
}

/**
 * Heads a single employee's view with a way back to the roster. The position counts the whole
 * roster, including people who are not coming: the third of seven rows reads «Сотрудник 3 из 7»
 * even if the second is absent.
 */
function rowHeaderHtml(state: LoadedEditor, row: DayPlanRosterRow): Html {
  const roster = rosterOf(state);
  const back = { "data-dp-roster-back": true, "aria-label": "Вернуться к составу" };
  return html`<header class="dp-row-header">
    ${buttonHtml({ label: "Состав", icon: "chevron-left", kind: "quiet", marks: back })}
    <span class="caption">Сотрудник ${roster.findIndex(({ id }) => id === row.id) + 1} из ${roster.length}</span>
    ${crossHtml("Закрыть план", { "data-dp-close": true })}
    <div class="dp-heading title">${personNameHtml(row)}${placeAndDateHtml(state)}</div>
  </header>`;
}

/**
 * Used in the roster's head and in the empty roster. It carries the same data-dp-focus-add mark as
 * the footer's button, so one handler can serve them all.
 */
function addButtonHtml(): Html {
  return buttonHtml({
    label: "Добавить сотрудника",
    icon: "user-plus",
    isSmall: true,
    marks: { "data-key": "add", "data-dp-focus-add": true },
  });
}

/**
 * An editable day gets two ways to begin, adding a person or opening the city's plan; a read-only
 * day gets a plain statement, as neither could be carried out.
 */
function emptyRosterHtml(state: LoadedEditor): Html {
  const openPlan = buttonHtml({ label: "Открыть план города", isSmall: true, marks: { "data-dp-open-plan": true } });
  return html`<div class="empty">
    ${icon("users")}<strong>Выходов пока нет</strong>
    ${
      editable(state)
        ? html`<p>Добавьте первого сотрудника. План города настраивается выше на этом же экране.</p><div class="toolbar">${addButtonHtml()}${openPlan}</div>`
        : html`<p>На этот день состав не указан.</p>`
    }
  </div>`;
}

/**
 * Lays out the roster around empty row forms. The title counts people who are coming and the note
 * counts the rest: with eight rows of which six are active, it shows 6 and warns «Не выходят: 2».
 */
function rosterHtml(state: LoadedEditor): Html {
  const roster = rosterOf(state);
  const active = roster.filter(isActiveRow).length;
  const absent = roster.length - active;
  const manage = { "data-key": "points", "data-dp-manage-points": true };
  // The forms are left empty on purpose. The id serves as the key that identifies a row between
  // renders and as the data-dp-row value, which field-order.ts relies on to find row fields.
  const rows = roster.map(({ id }) => html`<form data-key="${id}" data-dp-row="${id}"></form>`);
  // Column titles are hidden from screen readers and left out for an empty roster. The link to the
  // points' directory waits for a loaded directory that grants the right to manage it, so it is
  // absent until the first successful read.
  return html`<section class="dp-roster panel">
    <div class="dp-roster-head dp-overview">
      <div class="dp-roster-title">
        <h3>Состав <span class="count">${active}</span></h3>
        <p class="note${absent > 0 && " tone-warn"}">${absent ? `Не выходят: ${absent} · проверьте строки` : "Время, точка и личный план"}</p>
      </div>
      ${slotHtml("points")}
      ${editable(state) && addButtonHtml()}
    </div>
    ${addPanelHtml(state)}
    ${roster.length > 0 && html`<div class="dp-columns note" aria-hidden="true"><span>Сотрудник</span><span>Время работы ±</span><span>Точка</span><span>Личный план</span><span>Комментарий</span><span></span></div>`}
    <div class="dp-rows">${roster.length ? rows : emptyRosterHtml(state)}</div>
    ${state.directory?.canManagePoints && html`<div class="dp-overview dp-roster-foot">${buttonHtml({ label: "Справочник точек · названия и архив", kind: "quiet", isSmall: true, marks: manage })}</div>`}
  </section>`;
}

/**
 * Fixes the order of sections. With an employee selected, the row header is added after the
 * general one and does not replace it, so both are in the markup along with the dp-overview parts.
 */
export function frameHtml(state: LoadedEditor): Html {
  const selected = rowOf(state, state.mobileRow);
  // The calculation prompt and the replacement panel are written straight into the frame and not
  // into slots, so a change to either shows up when the frame itself is rendered again, not when a
  // slot is filled.
  return html`${headerHtml(state)}${selected && rowHeaderHtml(state, selected)}
    <div class="dp-body" data-dp-body>
      ${afterCloseHtml(state)}${noticesHtml(state)}
      <div class="dp-top dp-overview">
        <div class="dp-target-panel panel">${slotHtml("city")}${slotHtml("comparison")}</div>
        <div class="dp-aside">${slotHtml("weather")}<div class="dp-remarks panel">${slotHtml("approval")}${slotHtml("comment")}</div></div>
      </div>
      ${calculationPreviewHtml(state)}${replacementHtml(state)}${slotHtml("guidance", "dp-overview")}${rosterHtml(state)}
    </div>
    <footer class="dp-footer" data-dp-slot="footer"></footer>`;
}
