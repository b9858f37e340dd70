/*
 * Checks the short form of titles from the fixed table and of cities in the state, then that the
 * heading's attributes follow a change of its text.
 */
import { expect, test, vi } from "vitest";
import { state } from "../state";
import { topbarCityShortTitle, watchTopbarTitle } from "./topbar-title";

test.each([
  ["ЦЕНТР   расхождений", "Расхождения"],
  ["северогорск", "СВГ"],
  ["Верхний Лог", "ВЛ"],
  ["Усть-Каменный Брод", "УКБ"],
  ["Зеленокаменск", "ЗЛНК"],
  ["Озерокаменск", "ОРКМ"],
  ["Луга", "Луга"],
  ["Инвентаризация", ""],
])("%s is shortened to %j", (title, short) => {
  state.cities = ["Верхний Лог", "Усть-Каменный Брод", "Зеленокаменск", "Озерокаменск", "Луга"].map((name) => ({
    code: name,
    title: name,
  }));
  expect(topbarCityShortTitle(title)).toBe(short);
});

test("the title's attributes follow its text", async () => {
  document.body.innerHTML = `<h1 id="routeTitle">История изменений</h1>`;
  watchTopbarTitle();
  const title = document.querySelector("h1");
  expect([title?.dataset.mobileTitle, title?.ariaLabel]).toEqual(["История", "История изменений"]);
  title?.replaceChildren("Задачи");
  // The observer reports asynchronously, so the result is awaited. "Задачи" has no short form,
  // which removes the attributes and leaves the id.
  await vi.waitFor(() => expect(title?.getAttributeNames()).toEqual(["id"]));
});
