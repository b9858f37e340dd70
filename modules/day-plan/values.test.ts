/*
 * Pins how typed sums and times are read, and how amounts and following dates are written.
 * Unreadable sums and times must come out as null, not as a guess.
 */
import { expect, it } from "vitest";
import { parseTimeInput } from "../../lib/domain/typed-time";
import { defaultPlanEnd, major, money, nextDate, parseMoneyInput } from "./values";

// "1 50" fails because a group after a space needs three digits; thirty nines fit the pattern but
// exceed the safe integers.
it.each([
  ["0", 0],
  [" 1 500 ", 150_000],
  ["1\u202f500,5", 150_050],
  ["+12.34", 1234],
  ["19,99", 1999],
  ["12\u00a0345,50\u00a0₽", 1_234_550],
  ...["", "-1", "1,234", "1.234", "1 50", "12 345 6", "5к", "9".repeat(30)].map((text): [string, null] => [text, null]),
])("reads the sum «%s» as %s", (typed, minor) => expect(parseMoneyInput(typed)).toBe(minor));

it.each([
  ["", "", ""],
  ["0", "00:00", "05:00"],
  ["930", "09:30", "14:30"],
  ["7 30", "07:30", "12:30"],
  ["20 . 30", "20:30", "01:30"],
  ...["24", "2460", "7:5", "25:00", "утро"].map((text): [string, null, string] => [text, null, ""]),
])("reads the start «%s» as %s and ends it at %s", (typed, time, end) => {
  // The end is five hours on, modulo 24: "20 . 30" gives 25, so 01:30. An empty start stays "", an
  // unreadable one is null, and neither has an end.
  expect([parseTimeInput(typed), defaultPlanEnd(typed)]).toEqual([time, end]);
});

it("shows kopecks only where there are some, in the plan's own currency", () => {
  const shown = [money(1_250_000, {}), money(1_250_050, {}), money(150, { currencyCode: "KZT" }), money(null, {})];
  // Whitespace is levelled first, so the kind of space used by the formatter doesn't matter.
  expect(shown.map((text) => text.replace(/\s/g, " "))).toEqual(["12 500 ₽", "12 500,50 ₽", "1,50 ₸", "—"]);
  expect([major(150_000), major(1250), major(null)]).toEqual(["1500", "12,5", ""]);
});

it("knows the next day only of a real date", () => {
  expect(["2028-02-28", "2026-12-31", "today", "2026-13-40"].map(nextDate)).toEqual([
    "2028-02-29",
    "2027-01-01",
    "",
    "",
  ]);
});
