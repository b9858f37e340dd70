/*
 * Checks parseCount on typed text, including ambiguous forms that must give undefined rather than
 * a number.
 */
import { expect, test } from "vitest";
import { parseCount } from "./counts";

test.each([
  ["1 250", 1250],
  ["12.6", 13],
  ["12,6", 13],
  ["12 шт.", 12],
  ["-3", 0],
  ["много", 0],
  ["", 0],
  ["1.250", undefined],
  ["10-12", undefined],
  ["1о0", undefined],
])("the count «%s» is %s", (typed, count) => {
  expect(parseCount(typed)).toBe(count);
});
