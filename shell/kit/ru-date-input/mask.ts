import { isCalendarDate } from "../../../lib/domain/dates";

/** The eight digits of "дд.мм.гггг" as one text, with "_" for a digit that is missing. A field with a time has four more. */
export type Slots = string;

export const DATE_SLOTS = 8;
export const DATE_TIME_SLOTS = 12;

export interface Edit {
  inputType: string;
  data: string;
  start: number;
  end: number;
}

/** Where each slot stands in the field's text. */
const POSITIONS = [0, 1, 3, 4, 6, 7, 8, 9, 11, 12, 14, 15];
/** Of a day, a month and an hour: a separator that is typed after the first digit says that it is the whole number. */
const UNITS = [1, 3, 9];
const ISO_DATE = /^(\d{4})-(\d{2})-(\d{2})$/;
const TIME = /^([01]\d|2[0-3]):[0-5]\d$/;

export function lengthOf(slots: number): number {
  return slots === DATE_SLOTS ? 10 : 16;
}

function ruDateFormat(iso: unknown): string {
  return typeof iso === "string" && ISO_DATE.test(iso) ? iso.replace(ISO_DATE, "$3.$2.$1") : "";
}

/** The text of a native field's value, which may have a time. */
export function shownText(value: string): string {
  const [date, time = ""] = value.split(/[T ]/);
  const day = ruDateFormat(date);
  return day && `${day} ${time.slice(0, 5)}`.trim();
}

/** Null unless the text is a whole date that exists, from `firstYear` to 2100. */
export function ruDateToIso(text: unknown, firstYear = 2000): string | null {
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(String(text).trim()) ?? [];
  const iso = `${year}-${month}-${day}`;
  return Number(year) >= firstYear && Number(year) <= 2100 && isCalendarDate(iso) ? iso : null;
}

/** A native field's whole value of its text. Whoever types another date alone keeps the time that the field has had. */
export function readValue(text: string, slots: number, firstYear: number, before: string): string | null {
  const [day, typed = ""] = text.split(" ");
  const date = ruDateToIso(day, firstYear);
  if (slots === DATE_SLOTS) return date;
  const time = typed === "__:__" ? before.slice(11, 16) : typed;
  return date && TIME.test(time) ? `${date}T${time}` : null;
}

export function maskText(slots: Slots): string {
  if (/^_*$/.test(slots)) return "";
  const [date, time] = [slots.slice(0, DATE_SLOTS), slots.slice(DATE_SLOTS)];
  const day = `${date.slice(0, 2)}.${date.slice(2, 4)}.${date.slice(4)}`;
  return time ? `${day} ${time.slice(0, 2)}:${time.slice(2)}` : day;
}

/** The compatibility form turns the full-width digits of some keyboards into plain ones. Others write «31.12.2026, 09:30». */
function plain(text: string): string {
  const trimmed = text
    .normalize("NFKC")
    .trim()
    .replace(/,?\s+(в\s+)?/g, " ");
  return shownText(trimmed) || trimmed;
}

/** Null when the text is no mask, as after a paste of words. */
export function readSlots(fieldText: string, length = DATE_SLOTS): Slots | null {
  const text = plain(fieldText);
  const [whole, day = "", month = "", year = "", hour = "", minute = ""] =
    /^([\d_]{0,2})[./]([\d_]{0,2})[./]([\d_]{0,4})(?: ([\d_]{0,2}):([\d_]{0,2}))?$/.exec(text) ?? [];
  const groups = [day.padEnd(2, "_"), month.padEnd(2, "_"), year.padEnd(4, "_"), hour.padEnd(2, "_"), minute];
  if (whole) return groups.join("").padEnd(length, "_").slice(0, length);
  return /^\d*$/.test(text) && text.length <= length ? text.padEnd(length, "_") : null;
}

function slotAt(caret: number): number {
  return POSITIONS.filter((position) => position < caret).length;
}

/** «5.12.2026», «5/1/1999» and «5.12.2026 9:30» with both digits of day, month and hour. */
function wholeDate(text: string): Slots | null {
  const [, day = "", month = "", year, hour = "", minute = ""] =
    /^(\d{1,2})[./-](\d{1,2})[./-](\d{4})(?: (\d{1,2}):(\d{2}))?$/.exec(text) ?? [];
  const time = hour && hour.padStart(2, "0") + minute;
  return year ? day.padStart(2, "0") + month.padStart(2, "0") + year + time : null;
}

/** The slot of the one digit that a day, month or hour has before the caret. */
function loneDigitBefore(slots: Slots, caretSlot: number): number | null {
  const isLone = UNITS.includes(caretSlot) && slots[caretSlot] === "_" && slots[caretSlot - 1] !== "_";
  return isLone ? caretSlot - 1 : null;
}

function overwrite(slots: Slots, from: number, digits: string): Slots {
  return (slots.slice(0, from) + digits + slots.slice(from + digits.length)).slice(0, slots.length);
}

/** Digits are written over the slots, never inserted between them. Null for an edit that the mask cannot take. */
export function applyEdit(slots: Slots, { inputType, data, start, end }: Edit): { slots: Slots; caret: number } | null {
  const caretAt = (slot: number) => (slot < slots.length ? POSITIONS[slot] : undefined) ?? lengthOf(slots.length);
  const first = slotAt(start);
  const withoutSelection = overwrite(slots, first, "_".repeat(slotAt(end) - first));

  if (inputType.startsWith("delete")) {
    if (end > start) return { slots: withoutSelection, caret: start };
    const slot = inputType.endsWith("Forward") ? first : first - 1;
    return slots[slot] === undefined
      ? { slots, caret: start }
      : { slots: overwrite(slots, slot, "_"), caret: caretAt(slot) };
  }

  const text = plain(data);
  if (/[^\d./: -]/.test(text)) return null;
  const whole = wholeDate(text);
  if (whole) return { slots: overwrite(slots, 0, whole), caret: caretAt(whole.length) };
  const digits = text.replace(/\D/g, "");
  const lone = data && !digits ? loneDigitBefore(slots, first) : null;
  if (lone !== null) return { slots: overwrite(slots, lone, `0${slots[lone]}`), caret: caretAt(lone + 2) };
  return {
    slots: digits ? overwrite(withoutSelection, first, digits) : slots,
    caret: caretAt(first + digits.length),
  };
}
