// The week of open places: its reply and its markup. The server's lists are shown unfiltered.

import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import type { OpenSlot, ShiftSlot } from "../../../contracts/shifts";
import { html } from "../../../lib/dom/html";
import { rowName } from "../../../lib/dom/row-name";
import { CALL_IS_OPEN, hasOpenCall, isUnanswered } from "../../../lib/domain/shift-board";
import { parseSlots } from "../../../lib/domain/shift-replies";
import { asRecords, asText } from "../../../lib/parse";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { stepperHtml } from "../../../lib/screen/look/view-bar";
import { portalDayLabel, portalWeekLabel } from "../periods";

/**
 * One person's week as the rest of the tab uses it. `open` is already in order of time; `mine` and
 * `calledOff` are merged and sorted when they are drawn.
 */
export interface OwnWeek {
  city: string;
  employeeId: string;
  /** The server takes requests and withdrawals from the outbox. */
  takesQueued: boolean;
  open: OpenSlot[];
  mine: ShiftSlot[];
  /** Deleted by a manager: without a word, the person would come. */
  calledOff: ShiftSlot[];
}

/**
 * Serves both the failed read of the week and the parsing of its shift lists, so the person sees
 * one wording.
 */
export const WEEK_FAILURE = "Не удалось загрузить слоты";

/**
 * With the ISO date in front and times of equal width, the order of the text is the order of time:
 * "2026-07-1817:00" stands before "2026-07-1909:00".
 */
const momentOf = ({ slot_date, slot_time }: ShiftSlot) => slot_date + slot_time;

/**
 * A reply without `calledOff` counts as one with no cancelled shifts; `mine` has no such default.
 * The sort works on the new array made by `map`, so the reply itself, which may be a kept one that
 * is parsed again, stays as it was.
 */
export function parseOwnWeek(reply: Reply): OwnWeek {
  const open = asRecords(reply.openSlots).map((slot) => ({
    slotDate: asText(slot.slotDate),
    slotTime: asText(slot.slotTime),
  }));
  // `takesQueued` needs the number 1 exactly. A missing field, another number or the text "1"
  // leaves it false.
  return {
    city: asText(reply.city),
    employeeId: asText(reply.employeeId),
    takesQueued: reply.offlineWriteProtocol === 1,
    open: open.sort((one, other) => (one.slotDate + one.slotTime).localeCompare(other.slotDate + other.slotTime)),
    mine: parseSlots(reply.mine, WEEK_FAILURE),
    calledOff: parseSlots(reply.calledOff ?? [], WEEK_FAILURE),
  };
}

/** Both arrows carry their weeks as `data-week-jump`. The ids begin with `name`. */
export function weekStepperHtml(monday: string, name: string): Html {
  // With the name "portalWeek" the ids are `portalWeekLabel`, `portalWeekPrev` and
  // `portalWeekNext`.
  return stepperHtml({
    label: html`<span id="${name}Label">${portalWeekLabel(monday)}</span>`,
    previous: { label: "Предыдущая неделя", marks: { id: `${name}Prev`, "data-week-jump": "-1" } },
    next: { label: "Следующая неделя", marks: { id: `${name}Next`, "data-week-jump": "1" } },
  });
}

/**
 * An unanswered request can be withdrawn, so it carries a button with its id; an answered one has
 * no button.
 */
function standingHtml({ id, status, slot_date }: ShiftSlot, today: string) {
  if (!isUnanswered(status)) {
    // ISO dates compare as text. With today at 2026-07-18, a shift of the 17th gets no note even
    // if its call is still open, while one of the 18th does.
    const isOpen = slot_date >= today && hasOpenCall(status);
    return [chipHtml("подтверждено", "good"), isOpen && html`<span class="note">${CALL_IS_OPEN}</span>`];
  }
  return [
    chipHtml("на подтверждении", "warn"),
    buttonHtml({ label: "Отменить", isSmall: true, marks: { "data-withdraw-id": id } }),
  ];
}

/**
 * For a cancelled entry the status is not looked at, so it shows neither a confirmation nor a
 * button to withdraw.
 */
function entryHtml(slot: ShiftSlot, isCalledOff: boolean, today: string): Html {
  const { id, slot_date, slot_time } = slot;
  const standing = isCalledOff ? chipHtml("отменено управляющим", "bad") : standingHtml(slot, today);
  return html`<div class="my-entry" data-key="${id}"${rowName(`${portalDayLabel(slot_date)}, ${slot_time.slice(0, 5)}`)}><b>${portalDayLabel(slot_date)}</b><time>${slot_time.slice(0, 5)}</time><span class="my-standing">${standing}</span></div>`;
}

export function mineHtml({ mine, calledOff }: OwnWeek, today: string): Html {
  // Merged into a new array, so sorting leaves both lists of the week in their own order.
  const entries = [...mine, ...calledOff].sort((one, other) => momentOf(one).localeCompare(momentOf(other)));
  if (!entries.length) return html`<p class="portal-caption">Записи на эту неделю пока нет.</p>`;
  // `includes` compares the objects themselves. That works because the merge above moves the same
  // objects and does not copy them.
  return html`<h2 class="portal-caption">Мои записи</h2><div class="panel list my-entries">${entries.map((slot) => entryHtml(slot, calledOff.includes(slot), today))}</div>`;
}

/**
 * An empty week offers a step to the next one. The button bears the same mark as the stepper's
 * arrow, so one handler serves both.
 */
export function openSlotsHtml({ open }: OwnWeek): Html {
  if (!open.length) {
    const action = buttonHtml({ label: "Показать следующую неделю →", marks: { "data-week-jump": "1" } });
    return html`<div class="panel">${emptyHtml({ icon: "calendar-days", title: "Свободных слотов на этой неделе нет.", action })}</div>`;
  }
  // The label is cut to hours and minutes, but the marks carry the time in full: the request is
  // made with the value from the list.
  const timeHtml = ({ slotDate, slotTime }: OpenSlot) =>
    buttonHtml({
      label: slotTime.slice(0, 5),
      icon: "plus",
      marks: { "data-record": true, "data-key": slotTime, "data-enroll-date": slotDate, "data-enroll-time": slotTime },
    });
  // A set keeps the order of first sight, and `open` is sorted, so the days come out ascending.
  // Places on the 18th at 10:00 and 17:00 and on the 19th at 17:00 give two days, the first with
  // two buttons.
  const days = [...new Set(open.map(({ slotDate }) => slotDate))].map(
    (date) =>
      html`<div class="my-open-day" data-key="${date}"${rowName(portalDayLabel(date))}><b>${portalDayLabel(date)}</b>${open.filter(({ slotDate }) => slotDate === date).map(timeHtml)}</div>`,
  );
  return html`<h2 class="portal-caption">Свободное время</h2><div class="panel list">${days}</div>`;
}
