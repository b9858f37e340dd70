// A person in a cell. Every view gives its chips the same marks, so one set of handlers serves them all.

import type { Html } from "../../../contracts/html";
import type { ShiftSlot } from "../../../contracts/shifts";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { formatDayShort } from "../../../lib/domain/dates";
import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { employeePhotoUrl } from "../../../lib/domain/people";
import { formatPhone, telHref } from "../../../lib/domain/phone";
import { isUnanswered, SHIFT_STATUS_MAP, shiftColor } from "../../../lib/domain/shift-board";
import { asText } from "../../../lib/parse";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { avatarHtml, levelHtml } from "../../../lib/screen/look/person";
import type { WeekView } from "../context";
import { isAtRisk } from "../summary";
import "./days.css";

/**
 * Narrowed to the one lookup these helpers use, so a face or a level can be drawn without a whole
 * WeekView.
 */
type People = Pick<WeekView, "employeeOf">;

/**
 * Words short enough for a tile, looked up by status code. The value type admits undefined, so a
 * reader must handle a code with no entry, as sfbChipHtml does with its fallback words.
 */
export const SFB_STATUS_SHORT: Readonly<Record<string, string | undefined>> = {
  confirmed: "подтв.",
  no_answer1: "нет отв.",
  no_answer: "не берёт",
  callback: "перезвон",
  early: "раньше",
  prearrange: "согласов.",
  no_show: "не пришёл",
  rescheduled: "перенос",
  quit: "уволился",
  promo: "промо",
};

export function faceHtml({ employeeOf }: People, name: string): Html {
  const employee = employeeOf(name);
  // An explicit has_avatar decides by itself, so false hides the photo even when there is an
  // avatar_version. The version is consulted only when has_avatar is null or undefined. A name
  // without an employee gets no photo either.
  const hasPhoto = employee && (employee.has_avatar ?? employee.avatar_version);
  return avatarHtml({ name, size: "sm", photo: hasPhoto ? employeePhotoUrl(employee) : undefined });
}

export function levelCodeOf({ employeeOf }: People, name: string): string {
  const employee = employeeOf(name);
  // With || an empty level_code also falls through to level, which ?? would not do. The result is
  // compared with exact codes in CODE_TO_LEVEL and in the day cards' counts, so surrounding spaces
  // must go.
  return (employee?.level_code || asText(employee?.level)).trim();
}

/**
 * A day column knows its date but no time, so it relies on the default of 11:00; a table cell
 * passes the time of its own row. The date and time travel in the marks, where a press on the
 * button can read them.
 */
export function addButtonHtml(label: string, date: string, time = "11:00"): Html {
  return iconButtonHtml({
    label,
    icon: "plus",
    kind: "quiet",
    isSmall: true,
    marks: { "data-add": true, "data-requires-write": true, "data-date": date, "data-time": time },
  });
}

/**
 * The two small controls at the end of a chip. The status caret disappears while people are being
 * selected, and the phone link stays.
 */
function controlsHtml({ selected }: WeekView, { id, phone, status }: ShiftSlot): Html {
  const label = SHIFT_STATUS_MAP[status]?.label;
  // Built even for a slot without a phone, but the return line puts it out only when phone is not
  // empty. The tabindex keeps it out of the tab order, so the keyboard goes from name to caret.
  const call = html`<a class="shift-chip-control" href="${telHref(phone)}" title="Позвонить ${formatPhone(phone)}" tabindex="-1" data-phone>${icon("phone")}</a>`;
  const caret = html`<button class="shift-chip-control" type="button" aria-haspopup="menu" aria-label="Сменить статус: ${label ?? "—"}"
    title="${label ?? "Статус"}" data-status-caret data-requires-write data-id="${id}">${icon("chevron-down")}</button>`;
  // An empty Set is still truthy, so the caret is hidden from the moment selection starts, before
  // anyone has been picked.
  return html`${phone && call}${!selected && caret}`;
}

/** For the keyboard and a screen reader; a press anywhere on the chip does the same. */
function nameHtml({ selected }: WeekView, { id }: ShiftSlot, name: string): Html {
  // String makes an unpicked chip say "false" as text. A bare false would be as falsy as the
  // undefined that stands for no selection at all.
  return html`<button class="card-open" type="button"${marksHtml({ "aria-pressed": selected && String(selected.has(id)) })} data-chip-open data-i18n-skip>${name}</button>`;
}

/**
 * The shell around both kinds of chip. Id, date, time, colours and state classes are set here
 * once, so a new kind of chip needs only its own class and content.
 */
function chipHtml({ selected, waiting }: WeekView, slot: ShiftSlot, kind: string, content: HtmlValue): Html {
  const { id, name, phone } = slot;
  const status = SHIFT_STATUS_MAP[slot.status];
  // Empty parts are filtered out before joining, so a slot whose status is not in the map gets no
  // dangling dot in its title.
  const marks = {
    title: [name, formatPhone(phone), status?.label].filter(Boolean).join(" · "),
    "data-key": id,
    "data-chip": id,
    "data-date": slot.slot_date,
    "data-time": slot.slot_time,
  };
  const marked = classes(kind, status?.cls, waiting.has(id) && "is-waiting", selected?.has(id) && "is-chosen");
  // One colour comes from the name and the other from the status. A status that the map lacks
  // takes the neutral line colour, so --status always has a value.
  return html`<div class="card-opens shift-chip ${marked}"
    style="--person:${shiftColor(name)};--status:${status?.color ?? "var(--line-2)"}"${rowName(name, `${formatDayShort(slot.slot_date)}, ${slot.slot_time}`)}${marksHtml(marks)}>${content}</div>`;
}

/** In the table the row gives the time. */
export function classicChipHtml(view: WeekView, slot: ShiftSlot, { withTime = false } = {}): Html {
  return chipHtml(
    view,
    slot,
    "is-classic",
    html`${withTime && html`<time>${slot.slot_time}</time>`}${faceHtml(view, slot.name)}${nameHtml(view, slot, slot.name)}
      <span class="shift-chip-end">${controlsHtml(view, slot)}</span>`,
  );
}

export function sfbChipHtml(view: WeekView, slot: ShiftSlot): Html {
  const { name, phone, status } = slot;
  // An empty or unmapped code gives undefined and shows no badge. The level "0" is a truthy
  // string, so the template has to exclude it by name.
  const level = CODE_TO_LEVEL[levelCodeOf(view, name)];
  // The short word wins whenever there is one; isUnanswered is asked only about the remaining
  // codes. So "callback" reads «перезвон», and a code without an entry reads «заявка» or «без
  // статуса».
  const word = SFB_STATUS_SHORT[status] ?? (isUnanswered(status) ? "заявка" : "без статуса");
  // The tile shows the short name, while chipHtml takes the full one from the slot for the title
  // and the row's name.
  return chipHtml(
    view,
    slot,
    "is-tile",
    html`<span class="shift-chip-line">${faceHtml(view, name)}${nameHtml(view, slot, view.shortName(name))}
        ${level && level !== "0" && html`<span title="Уровень фотографа: ${level}">${levelHtml(level)}</span>`}</span>
      <span class="shift-chip-line"><span class="${classes("shift-chip-status", isAtRisk(slot) && "is-risk")}">${word}</span>
        ${!phone && html`<span class="note" title="Телефон не указан">нет тел.</span>`}
        <span class="shift-chip-end"><time>${slot.slot_time}</time>${controlsHtml(view, slot)}</span></span>`,
  );
}
