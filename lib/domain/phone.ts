import type { PhoneCheck } from "../../contracts/globals/staff";
import { MAX_LINK_HOST } from "../settings";
import { COUNTRY_CODES, cityCountryProfile } from "./countries";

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

interface Plan {
  code: string;
  /** How many digits follow the code. */
  length: number;
  /** «+998 __ ___-__-__» */
  shape: string;
}

function planOf(country: string): Plan {
  const { phone: shape } = cityCountryProfile(country);
  return { code: digitsOf(shape), length: shape.split("_").length - 1, shape };
}

const PLANS = COUNTRY_CODES.map(planOf);

/** What a typed number is kept as: with the country's code where it would be lost otherwise. Nothing when it is no phone. */
function understood(value: string, { code, length }: Plan): string | undefined {
  const digits = digitsOf(value);
  const fits = (isPhone: boolean) => (isPhone ? value : undefined);
  if (isForeign(value))
    return fits(digits.startsWith(code) ? digits.length === code.length + length : /^\d{8,15}$/.test(digits));
  if (code === "7") return fits(/^[78]?\d{10}$/.test(digits));
  // With or without the 0 that begins a call inside the country.
  const [, number] = new RegExp(`^(?:${code}|8?0)?(\\d{${length}})$`).exec(digits) ?? [];
  return number ? formatPhone(`+${code}${number}`) : fits(/^[78]\d{10}$/.test(digits));
}

/** A phone is optional wherever it is asked for, so an empty one passes. `country` is that of the record's city. */
export function validatePhone(phone: unknown, country = "RU"): PhoneCheck {
  const value = String(phone ?? "").trim();
  const { code, phoneExample } = cityCountryProfile(country);
  const kept = value && understood(value, planOf(code));
  if (kept !== undefined) return { ok: true, value: kept, error: "" };
  const error =
    code === "RU"
      ? "Некорректный номер телефона: нужно 10 или 11 цифр"
      : `Некорректный номер телефона. Пример: ${phoneExample}`;
  return { ok: false, value, error };
}

const WRITTEN_AS_PHONE = /^[+\d][\d\s().-]+$/;

/** As phones are shown, however somebody has typed them: «+7 900 123-45-67». Whatever is no known number stays as it is. */
export function formatPhone(phone: string): string {
  const digits = WRITTEN_AS_PHONE.test(phone.trim()) ? waPhone(phone) : "";
  const plan = PLANS.find(({ code, length }) => digits.startsWith(code) && digits.length === code.length + length);
  let place = plan?.code.length ?? 0;
  return plan ? plan.shape.replaceAll("_", () => digits[place++] ?? "") : phone;
}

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
