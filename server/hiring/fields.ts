// Readers of a candidate's fields. What a body leaves out stays as it is.
import type { HiringEntity } from "../../contracts/hiring";
import { isCalendarDate } from "../../lib/domain/dates";
import { AGES, safeLeadChatUrl, storedCallback, storedText } from "../../lib/domain/hiring-fields";
import { validatePhone } from "../../lib/domain/phone";
import { asText } from "../../lib/parse";
import { isClockTime, readDate, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import type { Candidate } from "./records";

/**
 * The four text fields that readContacts reads and returns together.
 */
type Contacts = Pick<Candidate, "name" | "phone" | "telegram" | "comment">;

const NOBODY: Contacts = { name: "", phone: "", telegram: "", comment: "" };

/**
 * A field missing from the body keeps its value from before, or an empty text for somebody new.
 */
export function readContacts(entity: HiringEntity, input: Body, before: Contacts = NOBODY): Contacts {
  const text = (field: keyof Contacts) =>
    input[field] === undefined ? before[field] : storedText(entity, field, asText(input[field]));
  // A phone that fails the check is refused only if it differs from the one before. An old card
  // with a bad number can therefore still have its comment edited, and a new one may leave the
  // phone empty.
  const phone = validatePhone(text("phone"));
  if (!phone.ok && text("phone") !== before.phone) throw new Refusal(422, phone.error);
  return { name: text("name"), phone: text("phone"), telegram: text("telegram"), comment: text("comment") };
}

/**
 * Null and undefined both keep the link from before. A text that safeLeadChatUrl would alter is
 * refused, not stored in its altered form.
 */
export function readChatUrl(value: unknown, before = ""): string {
  const text = asText(value ?? before).trim();
  if (text !== safeLeadChatUrl(text)) throw new Refusal(422, "Укажите ссылку http:// или https://");
  return text;
}

/**
 * Undefined keeps the age, a blank text clears it to null.
 */
export function readAge(value: unknown, before: number | null = null): number | null {
  if (value === undefined) return before;
  return asText(value).trim() === "" ? null : readWhole(value, "Возраст", AGES.least, AGES.most);
}

export function readMeeting(input: Body): { scheduledDate: string; time: string } {
  const time = asText(input.time);
  if (!isClockTime(time)) throw new Refusal(400, "Укажи время собеседования");
  return { scheduledDate: readDate(input.scheduledDate), time };
}

/**
 * An empty moment passes as it is. Otherwise "2026-07-20 11:00" is cut into ten characters of
 * date, one space at index 10 and the time from index 11.
 */
export function readCallback(value: unknown): string | null {
  const moment = storedCallback(asText(value));
  if (!moment || (isCalendarDate(moment.slice(0, 10)) && moment[10] === " " && isClockTime(moment.slice(11))))
    return moment;
  throw new Refusal(400, "Укажи дату и время звонка");
}
