import { isCalendarDate } from "../../../lib/domain/dates";

/** The eight digits of "дд.мм.гггг" as one text, with "_" for a digit that is missing. */
export type Slots = string;

export interface Edit {
  inputType: string;
  data: string;
  start: number;
  end: number;
}

/** Where each slot stands in the field's text. */
const POSITIONS = [0, 1, 3, 4, 6, 7, 8, 9];
const NO_DIGITS = "________";
const ISO_DATE = /^(\d{4})-(\d{2})-(\d{2})$/;

export const MASK_LENGTH = 10;

export function ruDateFormat(iso: unknown): string {
  return typeof iso === "string" && ISO_DATE.test(iso) ? iso.replace(ISO_DATE, "$3.$2.$1") : "";
}

/** Null unless the text is a whole date that exists, from `firstYear` to 2100. */
export function ruDateToIso(text: unknown, firstYear = 2000): string | null {
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(String(text).trim()) ?? [];
  const iso = `${year}-${month}-${day}`;
  return Number(year) >= firstYear && Number(year) <= 2100 && isCalendarDate(iso) ? iso : null;
}

export function maskText(slots: Slots): string {
  return slots === NO_DIGITS ? "" : `${slots.slice(0, 2)}.${slots.slice(2, 4)}.${slots.slice(4)}`;
}

/** The compatibility form turns the full-width digits of some keyboards into plain ones. */
function plain(text: string): string {
  const trimmed = text.normalize("NFKC").trim();
  return ruDateFormat(trimmed) || trimmed;
}

/** Null when the text is no mask, as after a paste of words. */
export function readSlots(fieldText: string): Slots | null {
  const text = plain(fieldText);
  const [whole, day = "", month = "", year = ""] = /^([\d_]{0,2})[./]([\d_]{0,2})[./]([\d_]{0,4})$/.exec(text) ?? [];
  if (whole) return day.padEnd(2, "_") + month.padEnd(2, "_") + year.padEnd(4, "_");
  return /^\d{0,8}$/.test(text) ? text.padEnd(8, "_") : null;
}

function slotAt(caret: number): number {
  return POSITIONS.filter((position) => position < caret).length;
}

/** «5.12.2026» and «5/1/1999» with both digits of day and month. */
function wholeDate(text: string): Slots | null {
  const [, day = "", month = "", year] = /^(\d{1,2})[./-](\d{1,2})[./-](\d{4})$/.exec(text) ?? [];
  return year ? day.padStart(2, "0") + month.padStart(2, "0") + year : null;
}

/** The slot of the one digit that a day or month has before the caret; a dot typed there says that it is the whole number. */
function loneDigitBefore(slots: Slots, caretSlot: number): number | null {
  const isUnits = caretSlot === 1 || caretSlot === 3;
  return isUnits && slots[caretSlot] === "_" && slots[caretSlot - 1] !== "_" ? caretSlot - 1 : null;
}

function overwrite(slots: Slots, from: number, digits: string): Slots {
  return (slots.slice(0, from) + digits + slots.slice(from + digits.length)).slice(0, 8);
}

/** Digits are written over the slots, never inserted between them. Null for an edit that the mask cannot take. */
export function applyEdit(slots: Slots, { inputType, data, start, end }: Edit): { slots: Slots; caret: number } | null {
  const first = slotAt(start);
  const withoutSelection = overwrite(slots, first, "_".repeat(slotAt(end) - first));

  if (inputType.startsWith("delete")) {
    if (end > start) return { slots: withoutSelection, caret: start };
    const slot = inputType.endsWith("Forward") ? first : first - 1;
    const caret = POSITIONS[slot];
    return caret === undefined ? { slots, caret: start } : { slots: overwrite(slots, slot, "_"), caret };
  }

  const text = plain(data);
  if (/[^\d./-]/.test(text)) return null;
  const whole = wholeDate(text);
  if (whole) return { slots: whole, caret: MASK_LENGTH };
  const digits = text.replace(/\D/g, "");
  const lone = text && !digits ? loneDigitBefore(slots, first) : null;
  if (lone !== null)
    return { slots: overwrite(slots, lone, `0${slots[lone]}`), caret: POSITIONS[lone + 2] ?? MASK_LENGTH };
  return {
    slots: digits ? overwrite(withoutSelection, first, digits) : slots,
    caret: POSITIONS[first + digits.length] ?? MASK_LENGTH,
  };
}
