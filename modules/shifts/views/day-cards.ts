// The tiles view's seven day cards, and today and tomorrow above them.
import type { Html } from "../../../contracts/html";
import type { ShiftSlot } from "../../../contracts/shifts";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { addDaysIso } from "../../../lib/domain/dates";
import { levelOfCode } from "../../../lib/domain/levels";
import { datesOfWeek } from "../../../lib/domain/shift-board";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import type { WeekView } from "../context";
import { dayCondition, isAtRisk, isConfirmed } from "../summary";
import { dayDotMonth, dayEntries } from "../week";
import { faceHtml, levelCodeOf, sfbChipHtml } from "./chips";
import { addToDayHtml, dayNameHtml } from "./classic";

/**
 * The order here is the order on the card. A code outside the list is left out of the line of
 * levels, though its person still counts in the day's total.
 */
const COUNTED_LEVELS = ["P", "SP", "N", "SH", "SSH", "PRO", "IF"];
const FACES_SHOWN = 6;

/**
 * Two separate filters over the same people, so the numbers need not add up to the day's total. A
 * count of zero shows no badge.
 */
function badgesHtml(entries: readonly ShiftSlot[]): Html {
  const [confirmed, risk] = [entries.filter(isConfirmed).length, entries.filter(isAtRisk).length];
  return html`${confirmed > 0 && html`<span class="chip tone-good" title="Подтвердили">${confirmed} подтв.</span>`}${
    risk > 0 && html`<span class="chip tone-bad" title="Под риском">${risk} риск</span>`
  }`;
}

function focusCardHtml(view: WeekView, caption: string, date: string): Html {
  const entries = dayEntries(view.slots, date);
  const faces = entries.slice(0, FACES_SHOWN).map(({ name }) => faceHtml(view, name));
  // With 9 people booked, 6 faces are drawn and the note says +3; with 6 or fewer the difference
  // is 0 and no note appears.
  const more = entries.length - faces.length;
  // The button's data-sfb-jump carries the same date string as data-sfb-day on the card of that
  // day in sfbColsInnerHtml. Change the two together.
  return html`<div class="${classes("panel sfb-focus-card", !entries.length && "is-empty")}" data-key="${date}"${rowName(caption, dayDotMonth(date))}>
    <b><span>${caption}</span> · ${dayDotMonth(date)}</b>
    <span class="sfb-faces">${faces}${more > 0 && html`<span class="note">+${more}</span>`}${!faces.length && html`<span class="note">никто не записан</span>`}</span>
    <b>${entries.length}</b>${badgesHtml(entries)}
    ${buttonHtml({ label: "К дню", kind: "quiet", isSmall: true, marks: { "data-sfb-jump": date } })}
  </div>`;
}

export function sfbFocusHtml(view: WeekView): Html {
  const days = Object.entries({ Сегодня: view.today, Завтра: addDaysIso(view.today, 1) });
  // Only days of the week on screen stay. If today is Sunday, its own week shows just today, and
  // the next week shows just tomorrow; a week further off shows neither, and the block is left
  // out.
  const shown = days.filter(([, date]) => datesOfWeek(view.monday).includes(date));
  const cards = shown.map(([caption, date]) => focusCardHtml(view, caption, date));
  return html`${cards.length > 0 && html`<div class="sfb-focus folds">${cards}</div>`}`;
}

function levelsHtml(view: WeekView, entries: readonly ShiftSlot[]): Html {
  // One code for each booking, not for each person: somebody booked at two times of the day is
  // counted twice.
  const codes = entries.map(({ name }) => levelCodeOf(view, name));
  // Codes P, N, P give P with 2 and N with 1. Levels that nobody has are filtered out first, so no
  // zeros appear.
  const counts = COUNTED_LEVELS.filter((level) => codes.includes(level)).map(
    (level) =>
      html`<span><span>${levelOfCode(level)}</span> <b>${codes.filter((code) => code === level).length}</b></span>`,
  );
  // Also before the levels are known: their line would push down the people of all days.
  return html`${entries.length > 0 && html`<p class="sfb-levels" title="Сколько кого выходит по уровню">${counts}</p>`}`;
}

function bodyHtml(view: WeekView, date: string, entries: readonly ShiftSlot[]): Html {
  // Without the observer global the optional call gives undefined, which counts as not read-only,
  // so adding stays allowed.
  const mayAdd = !view.selected && !globalThis.TarkelObserverMode?.isReadOnly();
  // Either false or one set of marks, put on both the day's body and the button of an empty day,
  // so a handler looking for data-add finds the same date and time on either.
  const add = mayAdd && { "data-add": true, "data-date": date, "data-time": "11:00" };
  const empty = !add
    ? html`<p class="note">—</p>`
    : buttonHtml({ label: "Записать", icon: "plus", isSmall: true, marks: add });
  // The choice rests on entries, not on what view.shown returns, so a day with bookings does not
  // offer the empty day's button even when none of them is drawn.
  return html`<div class="shift-day-body"${marksHtml(add || {})}>${entries.length ? view.shown(entries).map((slot) => sfbChipHtml(view, slot)) : empty}</div>`;
}

export function sfbColsInnerHtml(view: WeekView): Html {
  const { today } = view;
  // All days are gathered before any card is drawn, because each card is measured against the
  // fullest day of the week.
  const days = datesOfWeek(view.monday).map((date) => ({ date, entries: dayEntries(view.slots, date) }));
  const weekMax = Math.max(...days.map(({ entries }) => entries.length));
  // In a week without today findIndex gives -1, and the lower bound turns it into 0, so the order
  // starts from Monday.
  const todayIndex = Math.max(
    0,
    days.findIndex(({ date }) => date === today),
  );

  const cards = days.map(({ date, entries }, weekday) => {
    const condition = dayCondition(entries.length, weekMax, date < today);
    // A week without bookings has a maximum of 0; it shows a plain 0 instead of a fraction, and
    // the meter below is left out as well.
    const count = weekMax
      ? html`<span title="Записано за день / максимум недели"><b>${entries.length}</b><small>/${weekMax}</small></span>`
      : html`<b>0</b>`;
    // ISO dates compare correctly as strings. The past is tested first, so a day gone by is muted
    // whatever its condition.
    const tone = date < today ? "muted" : condition === "warn" ? "warn" : "info";
    // The order puts today first and wraps the days before it to the end. With today on Wednesday,
    // index 2, Wednesday gets 0, Sunday 4, Monday 5 and Tuesday 6. Adding 7 matters because %
    // keeps the minus sign in JavaScript.
    return html`<section class="${classes("shift-day", `is-${condition}`, date === today && "is-today")}"
      style="--order:${(weekday - todayIndex + 7) % 7}" data-key="${date}" data-sfb-day="${date}">
      <header class="shift-day-head">
        <div class="shift-day-title">${dayNameHtml(date, weekday)}${count}${addToDayHtml(view, date, weekday)}</div>
        <div class="sfb-flags">
          ${date === today && html`<span class="sfb-today">сегодня</span>`}
          ${condition === "alert" && chipHtml("нет людей", "bad", "triangle-alert")}
          ${condition === "warn" && chipHtml("недобор", "warn", "circle-alert")}${badgesHtml(entries)}
        </div>
        ${weekMax > 0 && meterHtml({ value: entries.length, of: weekMax, tone, size: "thin" })}${levelsHtml(view, entries)}
      </header>
      ${bodyHtml(view, date, entries)}
    </section>`;
  });
  return html`<div class="panel shift-days sfb-days" data-key="cards">${cards}</div>`;
}
