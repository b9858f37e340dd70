/*
 * Checks how takings become a tier, a tint and progress against the plan.
 */
import { expect, test } from "vitest";
import { planProgress, revTierInfo, tierTint } from "./shift-figures";

test("a tier begins at its own bound", () => {
  // Takings are rounded before the tier is chosen: 0.4 becomes 0 and has none, 2999.5 becomes
  // 3000.
  const tiers = [-1, 0.4, 2999, 2999.5, 5999, 6000, 9999, 10_000].map(revTierInfo);
  expect(tiers.map((tier) => tier?.cls.replace("rev-tier-", "") ?? "")).toEqual([
    "",
    "",
    "low",
    "mid",
    "mid",
    "good",
    "good",
    "epic",
  ]);
});

test("the tint grows within a tier, and gold has none", () => {
  // 4500 is halfway from 3000 to 6000, so the background is 0.3 + 0.5 × 0.38.
  expect(tierTint(revTierInfo(4500), 0.3, 0.38)).toEqual({
    background: "rgba(58, 146, 224, 0.490)",
    border: "rgba(58, 146, 224, 0.630)",
  });
  expect(tierTint(revTierInfo(12_000), 0.3, 0.38)).toBeNull();
});

// A plan of 0 means the usual 5000, while −5 is raised to 1.
test.each([
  [3000, 0, { pct: 60, width: 60, tone: "mid", plan: 5000 }],
  [7500, 5000, { pct: 150, width: 100, tone: "done", plan: 5000 }],
  [-100, 4000, { pct: 0, width: 0, tone: "low", plan: 4000 }],
  [2, -5, { pct: 200, width: 100, tone: "done", plan: 1 }],
])("takings %i against the plan %i", (takings, plan, progress) => {
  expect(planProgress(takings, plan)).toEqual(progress);
});
