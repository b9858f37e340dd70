/*
 * Checks the order, the filter and the counts of the shift list on one day of five rows: one
 * ended, two started, two without a start. Rows are compared by their place in the day.
 */
import { expect, test } from "vitest";
import { blankRow } from "../../../lib/domain/workday-row";
import { betaShiftListView } from "./list-view";

/**
 * The last row counts as empty, so five rows give four exits.
 */
const ROWS = [
  { startedAt: "10:00", endedAt: "17:00", revenue: "9 000" },
  { startedAt: "01:30", revenue: "3 000" },
  { revenue: "5000" },
  { startedAt: "12:00", revenue: "400" },
  { category: "" },
].map((content, index) => ({ ...blankRow(`row-${index}`, ""), ...content }));

test.each([
  { sort: "", filter: "all", grouped: true, folded: false, numbers: [2, 4, 3, 5, 1] },
  { sort: "", filter: "all", grouped: true, folded: true, numbers: [2, 4, 3, 5] },
  { sort: "", filter: "closed", grouped: true, folded: true, numbers: [1] },
  { sort: "time", filter: "active", grouped: true, folded: false, numbers: [4, 2] },
  { sort: "time", filter: "all", grouped: false, folded: false, numbers: [4, 2, 3, 5, 1] },
  { sort: "rev", filter: "active", grouped: false, folded: true, numbers: [3, 2, 4, 5, 1] },
])("the list for %j", ({ sort, filter, grouped, folded, numbers }) => {
  const { view, ...counts } = betaShiftListView(ROWS, sort, filter, grouped, folded);
  expect(view.map(({ n }) => n)).toEqual(numbers);
  // Folding and filtering leave the counts alone, and without groups the filter comes back as
  // "all".
  expect(counts).toEqual({
    activeCount: 2,
    pendingCount: 2,
    closedCount: 1,
    exits: 4,
    filter: grouped ? filter : "all",
  });
});
