// The plain columns, and the table of times by days that the tiles view uses too.

import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { WEEKDAYS_SHORT } from "../../../lib/domain/calendar";
import { datesOfWeek, SHIFT_TIMES } from "../../../lib/domain/shift-board";
import type { WeekView } from "../context";
import { dayDotMonth, dayEntries, slotsAt } from "../week";
import { addButtonHtml, classicChipHtml } from "./chips";

/**
 * The weekday is the date's position in its week, starting from 0, so callers pass the index of
 * their map over datesOfWeek.
 */
export function dayNameHtml(date: string, weekday: number): Html {
  return html`<h2><b>${WEEKDAYS_SHORT[weekday]}</b> <span>${dayDotMonth(date)}</span></h2>`;
}

/**
 * Passes no time, so the button offers the default one. While people are being selected it renders
 * nothing.
 */
export function addToDayHtml({ selected }: WeekView, date: string, weekday: number): Html {
  return html`${!selected && addButtonHtml(`Добавить человека · ${WEEKDAYS_SHORT[weekday]} ${dayDotMonth(date)}`, date)}`;
}

export function shiftColsInnerHtml(view: WeekView): Html {
  const columns = datesOfWeek(view.monday).map((date, weekday) => {
    // The full list of the day feeds the number in the head; view.shown decides only which chips
    // are drawn. The number therefore does not change with what shown leaves out.
    const entries = dayEntries(view.slots, date);
    const chips = view.shown(entries).map((slot) => classicChipHtml(view, slot, { withTime: true }));
    return html`<section class="${classes("shift-day", date === view.today && "is-today")}" data-key="${date}">
      <header class="shift-day-head"><div class="shift-day-title">
        ${dayNameHtml(date, weekday)}${entries.length > 0 && html`<b>${entries.length}</b>`}${addToDayHtml(view, date, weekday)}
      </div></header>
      <div class="shift-day-body">${chips.length ? chips : html`<p class="note">—</p>`}</div>
    </section>`;
  });
  return html`<div class="panel shift-days" data-key="columns">${columns}</div>`;
}

/**
 * Heads and rows are both mapped from the same dates array, which keeps each cell under its own
 * day. Unlike the columns, the cells draw their slots without asking view.shown.
 */
export function shiftTableInnerHtml(view: WeekView): Html {
  const dates = datesOfWeek(view.monday);
  const heads = dates.map(
    (date, weekday) =>
      html`<th class="${classes(date === view.today && "is-today")}" scope="col"><span>${WEEKDAYS_SHORT[weekday]}</span> <small>${dayDotMonth(date)}</small></th>`,
  );
  // The cell hands its own date and time to the add button, so a new person starts in the row
  // where the button was pressed.
  const cellHtml = (date: string, time: string) => {
    // The match on time is exact and the rows come from SHIFT_TIMES, so a slot at another time has
    // no cell here, just as dayEntries leaves it out of the columns.
    const chips = slotsAt(view.slots, date, time).map((slot) => classicChipHtml(view, slot));
    return html`<td class="${chips.length ? "is-filled" : "is-empty"}">${chips}${!view.selected && addButtonHtml("Добавить человека", date, time)}</td>`;
  };
  const rows = SHIFT_TIMES.map(
    (time) => html`<tr><th scope="row">${time}</th>${dates.map((date) => cellHtml(date, time))}</tr>`,
  );
  return html`<div class="panel shift-table" data-key="table">
    <table><thead><tr><th scope="col">Время</th>${heads}</tr></thead><tbody>${rows}</tbody></table>
  </div>`;
}
