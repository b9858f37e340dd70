import { expect, test } from "vitest";
import { MAX_LINK_HOST } from "../settings";
import { maxHref, telHref, validatePhone } from "./phone";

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
