import type { PhoneCheck } from "../../contracts/globals/staff";
import { MAX_LINK_HOST } from "../settings";

function digitsOf(phone: unknown): string {
  return String(phone ?? "").replace(/\D/g, "");
}

/** Written with another country's code than +7: the domestic rules about ten digits and a leading 8 do not apply. */
function isForeign(phone: unknown): boolean {
  return /^\+[^7]/.test(phoneHref(phone));
}

/** The digits and plus signs; the caller puts "tel:" in front. */
function phoneHref(phone: unknown): string {
  return String(phone ?? "").replace(/[^\d+]/g, "");
}

/** A phone is optional wherever it is asked for, so an empty one passes. */
export function validatePhone(phone: unknown): PhoneCheck {
  const value = String(phone ?? "").trim();
  const ok = !value || (isForeign(value) ? /^\d{8,15}$/ : /^[78]?\d{10}$/).test(digitsOf(value));
  return { ok, value, error: ok ? "" : "Некорректный номер телефона: нужно 10 или 11 цифр" };
}

const WRITTEN_AS_PHONE = /^[+\d][\d\s().-]+$/;
/** With fewer it is a date, a sum or a serial number. */
const LEAST_DIGITS = 10;

/** Whether the phone is this one, or has this part, however either of them is written. */
export function hasPhonePart(phone: unknown, part: string): boolean {
  if (![String(phone ?? "").trim(), part.trim()].every((text) => WRITTEN_AS_PHONE.test(text))) return false;
  const [digits, wanted] = [waPhone(phone), waPhone(part)];
  if (digits.length < LEAST_DIGITS) return false;
  // Somebody who is still typing a domestic number has begun with its 8.
  return digits.includes(wanted) || digits.startsWith(wanted.replace(/^8/, "7"));
}

/** The digits with their country code, as messengers want them. */
export function waPhone(phone: unknown): string {
  const digits = digitsOf(phone);
  return !isForeign(phone) && /^8?\d{10}$/.test(digits) ? `7${digits.slice(-10)}` : digits;
}

export function telHref(phone: unknown): string {
  const digits = waPhone(phone);
  return digits && `tel:+${digits}`;
}

/** Unlike a call link, it reads a domestic leading 8 as 7 at any length. */
export function maxHref(phone: unknown): string {
  const digits = isForeign(phone) ? digitsOf(phone) : waPhone(phone).replace(/^8/, "7");
  return digits && `https://${MAX_LINK_HOST}/${digits}`;
}
