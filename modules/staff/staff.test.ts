/*
 * Runs the staff screen in a browser against a test server and checks the board, the table, the
 * side blocks, the stored view and a failed load. Most tests mount the screen under one role, act
 * through clicks and typing, and read the text back through the small helpers below. The last test
 * needs no page and calls the pure functions with a sheet made by hand. Expected takings come from
 * the summary or from a figure read before the action, so they follow the seed data.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SummaryMonthPayload } from "../../contracts/summary";
import { mountScreen } from "../../tests/support/mount-screen";
import { lookIn } from "../../tests/support/on-page";
import { ratingOf } from "./rating";
import { filteredAndSorted, readStaffView } from "./table";

const { find } = lookIn("#staffPage");

const SHEET_READ = { path: /^\/api\/staff-analysis\?/ };

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(`#staffPage ${selector}`)];
const textOf = (selector: string) => all(selector)[0]?.textContent?.trim() ?? "";
/**
 * Keeps digits only: "12 500 ₽" becomes 12500, and text without digits becomes 0. A minus or a
 * decimal comma would be lost too, so it suits whole amounts from zero up.
 */
const numberIn = (text = "") => Number(text.replace(/\D/g, ""));
const names = () => all("#staffRating .staff-name").map(({ textContent }) => textContent);
/**
 * Reads only the last node of a cell, so anything that stands before the value is left out.
 */
const column = (index: number) =>
  all(`#staffTable td[data-col="${index}"]`).map((cell) => cell.lastChild?.textContent ?? "");
/**
 * checkVisibility also notices a hidden ancestor, which the element's own hidden property would
 * not tell.
 */
const isShown = (selector: string) => all(selector).some((element) => element.checkVisibility());

beforeEach(() => page.viewport(1440, 900));

it("the board, its cards and the table add up to the month's takings", async () => {
  const { server } = await mountScreen("staff", "manager");
  const { totals } = (await server.api("manager").get<SummaryMonthPayload>("/api/summary?city=severogorsk")).body;
  const cards = all("#staffRating .record-card .figure").map(({ textContent }) => numberIn(textContent ?? ""));
  // One sum is looked for in four places: the first tile, the cards together, the takings column
  // and the first rail block. It comes from another endpoint than the sheet does.
  expect(numberIn(textOf("#sbStrip strong"))).toBe(totals.total.baseSum);
  expect(cards.reduce((sum, takings) => sum + takings, 0)).toBe(totals.total.baseSum);
  find("[data-presentation=classic]").click();
  expect(column(4).reduce((sum, text) => sum + numberIn(text), 0)).toBe(totals.total.baseSum);
  expect(numberIn(textOf("#staffRail .dash-head strong"))).toBe(totals.total.baseSum);
});

it("the board is searched and sorted, also while new figures arrive", async () => {
  const { server, reload } = await mountScreen("staff", "manager");
  const search = find("[data-sb-search]");
  await userEvent.fill(search, "зимина");
  expect(names()).toEqual(["Вера Зимина"]);
  const takings = () => numberIn(textOf("#staffRating .figure"));
  const before = takings();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(await reload()).toBe(true);
  // The search field must be the same element after the reload and still have focus. A repaint
  // that replaced it would fail here even with the right figure.
  expect([takings(), document.activeElement === search]).toEqual([before + 500, true]);
  await userEvent.fill(search, "щщщ");
  expect(textOf("#staffRating .empty")).toBe("Ничего не найдено");
  await userEvent.fill(search, "");
  await userEvent.selectOptions(find("[data-sb-sort]"), "ex");
  // The first fact on a card is its number of exits.
  const exits = all("#staffRating .record-card .msum-row:first-child b").map((cell) => Number(cell.textContent));
  // The copy matters: sort works in place, so without it the list would be compared with itself.
  expect(exits).toEqual([...exits].sort((one, other) => other - one));
});

it("the table keeps its order, its limits, a hidden block and a city's note", async () => {
  const { open, selectCity } = await mountScreen("staff", "owner");
  find("[data-presentation=classic]").click();
  // Key, direction, fewest exits and row limit all leave their defaults, so that losing them on
  // the way back would show.
  await userEvent.selectOptions(find("[data-staff-sort]"), "exits");
  find("[data-staff-dir=asc]").click();
  find("[data-staff-min='2']").click();
  find("[data-staff-top='5']").click();
  const shown = () => [
    column(1).length,
    all("#staffTable th[data-col='0']")
      .slice(1)
      .map((cell) => cell.lastChild?.textContent),
  ];
  expect(shown()).toEqual([5, ["1", "2", "3", "4", "5"]]);
  const exits = column(2).map(numberIn);
  expect(exits).toEqual([...exits].sort((one, other) => one - other));
  // The column ascends, so its first value is the smallest and speaks for every row.
  expect(exits[0]).toBeGreaterThan(1);
  await userEvent.fill(find("[data-note-key]"), "Проверить графики");
  find("#staffBlocksBtn").click();
  find("[data-block-hide=top]").click();

  // Leaving and coming back counts as a visit, on which the screen reads its view from storage
  // again.
  await open("summary");
  await open("staff");
  expect(shown()[0]).toBe(5);
  expect(find<HTMLTextAreaElement>("[data-note-key]").value).toBe("Проверить графики");
  expect(all("#staffRail [data-rblock=top]")).toEqual([]);
  await selectCity("primorsk");
  await expect.poll(() => isShown("#staffClassic")).toBe(true);
  // The note's key holds the city code, so the other city starts with an empty one.
  expect(find<HTMLTextAreaElement>("[data-note-key]").value).toBe("");
});

it("another month's people never stand under the new one, and the picker leads back", async () => {
  const { server } = await mountScreen("staff", "manager");
  const current = names();
  const refused = server.switches.refuse(SHEET_READ, 500);
  find('[data-month="2026-06"]').click();
  // Checked without waiting: the old board has to be gone as soon as the month is pressed, before
  // the refused read comes back.
  expect(isShown("#staffBoard")).toBe(false);
  await expect.poll(() => textOf("#staffNotice")).toContain("Не удалось загрузить лист «Анализ фотографов».");
  refused.off();
  find('[data-month="2026-07"]').click();
  await expect.poll(() => isShown("#staffBoard")).toBe(true);
  expect(names()).toEqual(current);
});

it("an older sheet without hours has no rates, and is sorted by what it has", () => {
  const headers = ["№", "ФИО", "Выходы", "Общий сбор"];
  const rows = [
    [1, "Первая", 1, 500],
    [2, "Вторая", 3, 900],
    [3, "Третья", 2, 900],
  ];
  // The sheet has no rate column, so perHour must be null and not 0. Two people tie at 900 and
  // keep the order of their rows.
  const ranking = { month: "2025-01", headers, rows };
  expect(ratingOf(ranking).people.map(({ name, perHour }) => [name, perHour])).toEqual([
    ["Вторая", null],
    ["Третья", null],
    ["Первая", null],
  ]);
  const view = { ...readStaffView(), minExits: 2 };
  // No column answers to rubHour, so the rows stay in sheet order, while the limit of 2 still
  // drops the first person with 1 exit.
  expect(filteredAndSorted(ranking, { ...view, sortBy: "rubHour" }).rows).toEqual(rows.slice(1));
});
