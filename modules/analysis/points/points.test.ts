/*
 * Checks the monthly figures per point twice: first pointsOf alone, on shifts built by hand, then
 * the points tab mounted in a real browser as a manager. The screen tests compare what is painted
 * with what the test server answers, and press rows to see how they unfold.
 */
import { expect, it } from "vitest";
import { page } from "vitest/browser";
import type { AnalysisSheet, AnalysisShift } from "../../../contracts/analysis";
import { sumOf } from "../../../lib/domain/money";
import { mountScreen } from "../../../tests/support/mount-screen";
import { pointsOf } from "./standing";

function shift(revenue: number, exits: number, isCurrent = false): AnalysisShift {
  const time = { total: exits, eligible: 0, open: 0, missing: exits, invalid: 0, excluded: exits };
  return {
    date: "2026-07-01",
    employeeName: "Анна",
    employeeKey: "анна",
    pointName: "Парк",
    pointKey: "парк",
    revenue,
    exits,
    photoSalary: 0,
    internSalary: 0,
    level: "SH",
    dayStatus: "closed",
    isCurrent,
    plan: 0,
    startTime: "11:00",
    timeCoverage: { ...time, eligibleRevenue: 0, eligibleHours: 0, excludedRevenue: revenue, rate: null },
  };
}

// The first case counts two empty shifts holding 1 + 0.5 of 10 exits, so 15 per cent. The second
// has 6 exits, enough to judge, but its empty shift is still running. The third stops at 4 exits,
// below the least number of 5.
it.each([
  ["of ten exits 1.5 brought nothing", [shift(900, 8.5), shift(0, 1), shift(0, 0.5)], [2, 15]],
  ["an exit that has only begun is no empty one", [shift(900, 5), shift(0, 1, true)], [0, 0]],
  ["four exits are too few to tell", [shift(900, 2), shift(0, 2)], [0, 0]],
])("%s", (_, shifts, expected) => {
  const [point] = pointsOf(shifts);
  expect([point?.emptyShifts, point?.emptyPercent, point?.perHour]).toEqual([...expected, null]);
});

it("the points add up to the month, and a press unfolds one and takes the choice back", async () => {
  await page.viewport(1440, 900);
  const { server } = await mountScreen("analysis?tab=points", "manager");
  const { scopeShifts } = (
    await server.api("manager").get<AnalysisSheet>("/api/analysis?city=severogorsk&month=2026-07")
  ).body;
  // Only digits survive, so spaces and currency signs do not matter, but the amounts have to be
  // whole.
  const amounts = [...document.querySelectorAll("#analysisPage .board-row .amount")].map((each) =>
    Number((each.textContent ?? "").replace(/\D/g, "")),
  );
  expect(sumOf(amounts, (amount) => amount)).toBe(sumOf(scopeShifts, ({ revenue }) => revenue));

  const details = () => document.querySelectorAll("#analysisPage .board-details").length;
  // Looked up anew for each press, so a repaint between the two clicks does no harm.
  const row = () => document.querySelector<HTMLElement>("#analysisPage [data-league-point]");
  row()?.click();
  expect(details()).toBe(1);
  row()?.click();
  expect(details()).toBe(0);
});

it("a pressed point stays under the finger while the one above it folds", async () => {
  await page.viewport(390, 844);
  await mountScreen("analysis?tab=points", "manager");
  const [first, second] = document.querySelectorAll<HTMLElement>("#analysisPage [data-league-point]");
  const place = () => second?.getBoundingClientRect().top ?? 0;
  first?.click();
  second?.scrollIntoView({ block: "center" });
  // Measured after the scroll and before the press, so only the folding of the first point can
  // move the second.
  const before = place();
  second?.click();
  expect(second?.ariaExpanded).toBe("true");
  expect(place()).toBeCloseTo(before, 0);
});
