import { expect, test } from "vitest";
import { firstNameOf, initialsOf, shortFio } from "./people";

test.each([
  [" марья  ёлкина петровна", "МЁ", "марья Ё.П."],
  ["@vetrova", "VE", "@vetrova"],
  ["   ", "", ""],
  [undefined, "", ""],
])("%s", (name, initials, short) => {
  expect([initialsOf(name), shortFio(name)]).toEqual([initials, short]);
});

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
