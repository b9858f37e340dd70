/*
 * Tests the group search on its own and the dialog in a browser against an in-process server. The
 * search cases feed parseGroups one made-up pair of name and phone. The dialog tests follow one
 * path, opening, checking, confirming and merging, and vary what stands in the way: a lost reply,
 * namesakes with different phones, or cards from two cities.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { parseGroups } from "./replies";
import { dupGroupMatches } from "./search";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const listText = () => document.getElementById("dupMergeList")?.textContent;

// With «Петров Семён» and 8 (912) 345-67-89, «семен» passes without its ё, «сем пет» by the starts
// of two words in the other order, and a blank query passes any group. «913» fails because the
// phone has 912.
test.each([
  ["семен", true],
  ["  ", true],
  ["сем пет", true],
  ["912 345 67", true],
  ["семён 912", true],
  ["иван", false],
  ["913", false],
])("the search «%s» finds the group: %s", (query, found) => {
  const groups = parseGroups({ groups: [{ members: [{ name: "Петров Семён", phone: "8 (912) 345-67-89" }] }] });
  expect(groups.some((group) => dupGroupMatches(group, query))).toBe(found);
});

test("a pair is checked, agreed to and merged, once, though the first answer is lost", async () => {
  const { server, toasts } = await mountScreen("team", "admin");
  await button("Объединить дубли").click();
  await button("Проверить перенос").first().click();
  // The plan for merging progress has to be agreed to first, so the button waits for the checkbox.
  await expect.element(button("Объединить 2 карточки")).toBeDisabled();
  await page.getByRole("checkbox", { name: /Подтверждаю/ }).click();
  // The merge's reply is dropped, so the screen reports a failure and offers the same button
  // again.
  server.switches.dropReply({ method: "POST", path: "/api/employees/merge" });
  await button("Объединить 2 карточки").click();
  await expect.poll(listText).toContain("Не объединено:");

  server.switches.heal();
  await button("Объединить 2 карточки").click();
  await expect.poll(listText).toContain("Объединение завершено");
  // The retried merge reports one duplicate, as a single merge would.
  expect(toasts.at(-1)).toMatch(/^Объединено: 1 дубль/);
  expect(document.querySelectorAll(".dup-group")).toHaveLength(2);
});

test("namesakes with two phones are merged once somebody has confirmed that they are one person", async () => {
  // Started here rather than by mountScreen, so that the data can be changed before the screen
  // reads it.
  const server = startInProcess();
  const city = server.world.cities[1];
  // The pair that shares a phone in the demo.
  Object.assign(city?.employees.find(({ id }) => id === "291") ?? {}, { phone: "+7 900 111-22-33" });
  await mountScreen("team", "admin", { server });
  await button("Объединить дубли").click();
  await button("Проверить перенос").first().click();
  await expect.poll(listText).toContain("Разберите 1 конфликт.");
  await button("Это один сотрудник").click();
  await page.getByRole("checkbox", { name: /Подтверждаю/ }).click();
  await button("Объединить 2 карточки").click();
  await expect.poll(listText).toContain("Объединение завершено");
  expect(city?.employees.some(({ id }) => id === "291")).toBe(false);
});

test("cards of two cities show their conflict and no way to merge", async () => {
  await mountScreen("team", "admin");
  await button("Объединить дубли").click();
  await page.getByRole("combobox", { name: "Город для поиска дублей" }).selectOptions("Межгородские конфликты · 1");
  await button("Проверить перенос").click();
  await expect.poll(listText).toContain("Разберите 1 конфликт.");
  // The preview does not allow this merge, so the panel leaves the submit button out altogether
  // instead of disabling it.
  expect(document.querySelector("[data-dup-confirm]")).toBeNull();
});
