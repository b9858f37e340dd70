/*
 * Pins how names are shortened, told apart and read for a greeting, including doubled spaces,
 * logins and missing names.
 */
import { expect, test } from "vitest";
import { firstNameOf, initialsOf, shortNamesAmong } from "./people";

test.each([
  [" марья  ёлкина петровна", "МЁ", "марья Ё.П."],
  ["@vetrova", "VE", "@vetrova"],
  ["   ", "", ""],
  [undefined, "", ""],
])("%s", (name, initials, short) => {
  expect([initialsOf(name), shortNamesAmong([name])(name)]).toEqual([initials, short]);
});

// «Глеб» is whole at four letters, but «Глеб.» differs from it only by the dot, which the
// comparison ignores. A fifth letter is needed, hence «Глеба.». The repeated «Алина Мухина» is no
// rival to herself.
test("two people of one short name get as many letters as tell them apart", () => {
  const names = ["Алина Мухина", "Алина Мунина", "Алина Белова", "Юдин Глеб", "Юдин Глебан", "Алина Мухина"];
  expect(names.map(shortNamesAmong(names))).toEqual([
    "Алина Мух.",
    "Алина Мун.",
    "Алина Б.",
    "Юдин Глеб",
    "Юдин Глеба.",
    "Алина Мух.",
  ]);
});

// «Яков» is too short for the surname pattern, and «Константин» and «Марина» are listed exceptions
// to it.
test.each([
  ["Ветрова Анна Сергеевна", "Анна"],
  ["Анна Ветрова", "Анна"],
  ["Тимур Садыков", "Тимур"],
  ["Шевченко Полина", "Полина"],
  ["Ким Яков", "Яков"],
  ["Артём Тишин", "Артём"],
  ["Тишин Артём", "Артём"],
  ["Марина Фомина", "Марина"],
  ["Дудин Константин", "Константин"],
  ["Яна Черных", "Яна"],
  [" Анна ", "Анна"],
  ["", ""],
])("«%s» is greeted as «%s»", (name, first) => {
  expect(firstNameOf(name)).toBe(first);
});
