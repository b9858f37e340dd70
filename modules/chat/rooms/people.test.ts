/*
 * Draws 3000 invented people through `foundPeopleHtml` and checks the number of rows and the note
 * below them.
 */
import { expect, test } from "vitest";
import { html } from "../../../lib/dom/html";
import { foundPeopleHtml } from "./people";

const CITIES = ["Северогорск", "Приморск", "Аксай"];
const NETWORK = Array.from({ length: 3000 }, (_unused, place) => ({
  id: `e:${place}`,
  name: `Анна Ёлкина ${place}`,
  cityTitle: CITIES[place % CITIES.length],
}));

// 3000 less the 60 drawn leaves 2940. Person 2998 lives in Приморск, as 2998 % 3 is 1, so the
// search with Аксай finds nobody.
test.each([
  ["", 60, "Ещё 2\u00a0940: набери имя или город"],
  ["елкина 2999", 1, ""],
  ["приморск 2998 анна", 1, ""],
  ["аксай 2998", 0, "Ничего не найдено"],
])("of a whole network, «%s» draws %i people", (query, count, words) => {
  const list = document.createElement("div");
  list.innerHTML = String(foundPeopleHtml(NETWORK, query, ({ name }) => html`<button>${name}</button>`));
  expect([list.querySelectorAll("button").length, list.querySelector("p")?.textContent ?? ""]).toEqual([count, words]);
});
