/*
 * Checks the blocks beside the journal in two ways. The first test renders blocks straight from
 * small made-up months and compares their words, so the figures can be worked out by hand. The
 * others mount the analysis screen and press its real buttons to see the order, the focus, the
 * notes and the leaving of edit mode.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { closeBlockEditors } from "../../../shell/layout-editor/block-rail";
import { mountScreen } from "../../../tests/support/mount-screen";
import { lookIn } from "../../../tests/support/on-page";
import { dayOfCells, type MonthSheet } from "../month/sheet";
import { ANALYSIS_BLOCKS, railMonthOf } from "./rail";

const { find, textOf } = lookIn("#analysisPage");

function monthOf(takings: readonly number[], todayDate: string): MonthSheet {
  const days = takings.map((sum, index) => {
    const date = `2026-07-${String(index + 1).padStart(2, "0")}`;
    // A day with takings gets 2 exits and 10 hours, and a day with 0 gets neither, so a zero in
    // the list also means an idle day.
    const cells = [date, sum ? 2 : 0, 0, 0, 0, 0, 0, 0, sum ? 10 : 0, sum];
    return dayOfCells(cells, { date, isClosed: true });
  });
  const rest = { headers: [], total: undefined, shifts: undefined, pointShifts: undefined, addonCompany: 0 };
  return { month: "2026-07", cityTitle: "", todayDate, days, forecast: 3_100, ...rest };
}

test("the blocks tell the month by its days with takings", async () => {
  await mountScreen("analysis", "manager");
  const words = (key: string, sheet: MonthSheet) => {
    const block = ANALYSIS_BLOCKS.find((each) => each.key === key);
    const place = document.createElement("div");
    place.innerHTML = String(block?.render(railMonthOf(sheet)));
    return place.textContent?.replace(/\s+/g, " ");
  };
  const uneven = monthOf([100, 200, 0, 600], "2026-07-05");
  // Sorted takings are 100, 200 and 600: median 200, mean 300. The squared deviations add up to
  // 140 000, a third of that has a root of about 216, and 216 of 300 is 72 %.
  expect(words("median", uneven)).toMatch(/200 ₽.*300 ₽.*216 ₽.*72 %/);
  expect(words("trend", uneven)).toContain("Мало дней");
  expect(words("idle", uneven)).toContain("03.07");
  // The first three days make 30 of 100, so half is reached only on the 4th. The last three days
  // hold 90 of 100.
  expect(words("cumulative", monthOf([10, 10, 10, 70], "2026-07-04"))).toMatch(/Половина к04\.07.*90 %/);
  // The sheet also holds the days to come: they are neither idle nor over.
  const running = monthOf([...Array(10).fill(100), ...Array(21).fill(0)], "2026-07-10");
  // Ten days of 100 make 1 000, and the forecast of 3 100 leaves 2 100 to be earned in 21 days.
  expect(words("forecast", running)).toMatch(/Осталось дней21.*2 100 ₽.*3 100 ₽/);
  expect(words("forecast", { ...running, forecast: null })).toContain("Мало дней");
  expect(words("idle", running)).toContain("Простоя нет");
  // The running day is neither the weakest nor a fall.
  const morning = monthOf([100, 100, 100, 100, 5], "2026-07-05");
  expect(words("best", morning)).toMatch(/Слабый · 01\.07\D*100 ₽/);
  expect(words("trend", morning)).toContain("Изменение0 %");
  // The first of July 2026 is a Wednesday.
  expect(words("weekday", morning)).toContain("Выходные к будням0 %");
  // Only the 1st and 2nd are over, both working days, so there is no weekend to compare with.
  expect(words("weekday", monthOf([100, 100, 5], "2026-07-03"))).toContain("Выходные к будням—");
});

test("blocks change places by a press, and each city has a note of its own", async () => {
  const { host } = await mountScreen("analysis", "manager");
  localStorage.removeItem("tq:rail:analysis");
  const shown = () =>
    [...document.querySelectorAll<HTMLElement>("#analysisRail [data-rblock]")].map((each) => each.dataset.rblock);
  // These are the blocks not marked as off, in the order in which they are declared.
  expect(shown()).toEqual(["period", "perday", "perhour", "best", "trend"]);
  find("#analysisBlocksBtn").click();
  const down = () => find('[data-bk="period"] [data-block-move="1"]');
  down().focus();
  // The second Enter goes to whatever has the focus, so the block moves two places only if the
  // focus follows its button after the first move.
  await userEvent.keyboard("{Enter}{Enter}");
  expect(shown().slice(0, 3)).toEqual(["perday", "perhour", "period"]);
  expect(document.activeElement).toBe(down());
  find('[data-rblock-key="note"]').click();
  await userEvent.fill(find("#analysisRail textarea"), "Смотреть выходные");
  expect(localStorage.getItem(`tq:annote:${host.city.code()}`)).toBe("Смотреть выходные");
  expect(textOf("#analysisDayTable")).toContain("Журнал");
});

test("blocks that are being edited when the screen is left stand as usual at once", async () => {
  await mountScreen("analysis", "manager");
  find("#analysisBlocksBtn").click();
  expect(document.querySelector("#analysisRail .is-editing")).not.toBeNull();
  closeBlockEditors();
  // Nothing is awaited after closing, so the editing mark has to be gone synchronously.
  expect(document.querySelector("#analysisRail .is-editing")).toBeNull();
});
