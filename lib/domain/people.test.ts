import { expect, test } from "vitest";
import { initialsOf, shortFio } from "./people";

test.each([
  [" марья  ёлкина петровна", "МЁ", "марья Ё.П."],
  ["@vetrova", "VE", "@vetrova"],
  ["   ", "", ""],
  [undefined, "", ""],
])("%s", (name, initials, short) => {
  expect([initialsOf(name), shortFio(name)]).toEqual([initials, short]);
});
