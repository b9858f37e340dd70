/*
 * Checks the pure functions behind the hiring report without a page or server: date ranges,
 * relevance of change signals, completeness of manual marks, and the city list.
 */
import { expect, test } from "vitest";
import { concernsReport, datesOf, hasMarks, parseReport } from "./report";

test("a month is read whole, and thirty days end with today", () => {
  expect(datesOf("month", "2026-02", "2026-03-05")).toEqual({ from: "2026-02-01", to: "2026-02-28" });
  // Today counts as one of the thirty, so the start is 29 days back, across the end of a 28-day
  // February.
  expect(datesOf("30", "2026-02", "2026-03-05")).toEqual({ from: "2026-02-04", to: "2026-03-05" });
});

test.each([
  [{ resources: ["leads"] }, "all", false],
  [{ resources: ["leads", "candidates"] }, "all", true],
  [{ resources: "first_exits", city: " Primorsk " }, "primorsk", true],
  [{ resources: ["First-Exits"], city: "primorsk" }, "aksay", false],
  [{ resources: ["plans"] }, "aksay", true],
])("%o with the filter on %s: %s", (signal, city, isRelevant) => {
  // Names match regardless of case, hyphens and underscores, and a signal without a city concerns
  // every filter.
  expect(concernsReport(signal, city)).toBe(isRelevant);
});

test.each([
  [3, true],
  ["3", true],
  ["3.5", false],
  [-1, false],
  [" ", false],
  [undefined, false],
])("with %o for one of the marks they are ready: %s", (manualFirstExitAttended, isReady) => {
  const others = { manualFirstExitMarked: 4, manualFirstExitNoShow: 1, manualFirstExitUnknown: 0 };
  expect(hasMarks({ ...others, manualFirstExitAttended })).toBe(isReady);
});

test("a city that the report repeats is offered once", () => {
  const [aksay, primorsk] = [
    { city: "aksay", title: "Аксай" },
    { code: "primorsk", cityTitle: "Приморск" },
  ];
  // The first title wins, and the entry without a code is dropped.
  const { cities } = parseReport({ availableCities: [aksay, primorsk, { city: "aksay", title: "Ещё раз" }, {}] });
  expect(cities).toEqual([
    { code: "aksay", title: "Аксай" },
    { code: "primorsk", title: "Приморск" },
  ]);
});
