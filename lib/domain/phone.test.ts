/*
 * Covers the life of a typed phone: what validation accepts and keeps, how it is then shown, and
 * which links are made of it. The rules turn on a leading plus and on the country, so the tables
 * vary both.
 */
import { expect, test } from "vitest";
import { MAX_LINK_HOST } from "../settings";
import { formatPhone, maxHref, telHref, validatePhone } from "./phone";

// A foreign number needs 8 to 15 digits: +45123456 has 8 and passes, +4512345 has 7 and fails.
test.each([
  ["  ", true],
  ["(912) 345-67-89", true],
  ["8 912 345 67 89", true],
  ["+7 701 234 56 78", true],
  ["+375 29 123-45-67", true],
  ["+45123456", true],
  ["+4512345", false],
  ["+3751234567890123", false],
  ["+7 912 345 67 890", false],
  ["19123456789", false],
  ["912345678", false],
])("the phone %j passes: %s", (phone, ok) => {
  const error = ok ? "" : "Некорректный номер телефона: нужно 10 или 11 цифр";
  expect(validatePhone(phone)).toEqual({ ok, value: phone.trim(), error });
});

// Nine Uzbek digits gain +998 and the usual shape, while a number typed with its plus stays as
// typed. In «8 (029) 123-45-67» the 80 is dropped before +375 is added. Ten digits in UZ fit
// neither the nine of its plan nor the eleven of a number that begins with 7 or 8.
test.each([
  ["UZ", "905551122", "+998 90 555-11-22"],
  ["UZ", "998907771133", "+998 90 777-11-33"],
  ["UZ", "+998907771133", "+998907771133"],
  ["BY", "8 (029) 123-45-67", "+375 29 123-45-67"],
  ["UA", "050 123 45 67", "+380 50 123-45-67"],
  ["UZ", "8 912 345-67-89", "8 912 345-67-89"],
  ["UZ", "+7 912 345-67-89", "+7 912 345-67-89"],
  ["UZ", "+90 555 112 23 34", "+90 555 112 23 34"],
  ["KZ", "8 701 123 45 67", "8 701 123 45 67"],
  ["UZ", "9055511223", undefined],
  ["UZ", "+99890555112", undefined],
  ["KZ", "905551122", undefined],
])("in %s the phone %j is kept as %j", (country, typed, kept) => {
  // Only these two countries have refused rows, so no other example is needed.
  const examples = { KZ: "+7 701 123-45-67", UZ: "+998 90 123-45-67" } as Record<string, string>;
  const refusal = `Некорректный номер телефона. Пример: ${examples[country]}`;
  expect(validatePhone(typed, country)).toEqual({
    ok: Boolean(kept),
    value: kept ?? typed,
    error: kept ? "" : refusal,
  });
});

// The set folds the first three spellings into one, so six typed texts give four shown ones.
test("however a phone was typed, it is shown in one way", () => {
  const typed = ["89005550023", "+79005550023", "900 555 00 23", "998907771133", "+45 1234 5678", "см. Telegram"];
  const shown = ["+7 900 555-00-23", "+998 90 777-11-33", "+45 1234 5678", "см. Telegram"];
  expect([...new Set(typed.map(formatPhone))]).toEqual(shown);
});

// Twelve digits that begin with 8 are called unchanged, but written to with a 7. The plus in +84
// marks a foreign code, whose 8 must stay.
test.each([
  ["912 345-67-89", "79123456789", "79123456789"],
  ["8 (912) 345-67-89", "79123456789", "79123456789"],
  ["375291234567", "375291234567", "375291234567"],
  ["891234567890", "891234567890", "791234567890"],
  ["+45 1234 5678", "4512345678", "4512345678"],
  ["+84 912 345 678", "84912345678", "84912345678"],
])("%s is called as +%s and written to as %s", (phone, called, written) => {
  expect([telHref(phone), maxHref(phone)]).toEqual([`tel:+${called}`, `https://${MAX_LINK_HOST}/${written}`]);
});

test("a text without digits gives no link", () => {
  expect([telHref("нет"), maxHref(null)]).toEqual(["", ""]);
});
