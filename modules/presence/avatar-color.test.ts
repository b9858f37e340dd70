/*
 * Pins the colour of an empty, a Latin, a numeric and a Cyrillic seed.
 */
import { expect, test } from "vitest";
import { avatarColor } from "./avatar-color";

test.each([
  [null, "#db493f"],
  ["ab", "#4f7fd0"],
  [42, "#caa23b"],
  ["Анна", "#caa23b"],
])("the avatar of %s has the colour that every other client gives it", (seed, colour) => {
  expect(avatarColor(seed)).toBe(colour);
});
