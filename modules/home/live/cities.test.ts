/*
 * Checks the merging and the order of `tnSortedCities` on one mixed board, where the cities are
 * chosen to differ in plan, risk, currency or gap.
 */
import { expect, it } from "vitest";
import type { LiveBoardCity } from "../../../contracts/live-board";
import { tnSortedCities } from "./cities";

function city(
  key: string,
  risk_level: string | null,
  gap_to_plan: number,
  rest: Partial<LiveBoardCity> = {},
): LiveBoardCity {
  return { key, title: key, currencyCode: "RUB", plan: 100, fact: 0, percent: 0, risk_level, gap_to_plan, ...rest };
}

// "fine" comes twice, and the first entry has to win: with the second one's "risk" it would stand
// among the worst.
it("puts the worst first, compares gaps within a currency, and lists every known city in use once", () => {
  const cities = [
    city("planless", "risk", 0, { plan: 0 }),
    city("fine", "ok", 90),
    city("unjudged", null, 10),
    city("tenge", "watch", 9000, { currencyCode: "KZT" }),
    city("near", "watch", 10),
    city("far", "WATCH", 50),
    city("worst", "behind", 1),
    city("fine", "risk", 99),
  ];
  // "absent" is in use but not in the reply, so it joins without a plan at the end; "archived" is
  // not active and stays out.
  const known = ["near", "absent", "archived"].map((code) => {
    return { id: code, code, title: code, timezone: "Europe/Moscow", is_active: code !== "archived" };
  });
  const sorted = tnSortedCities({ cities, currencyCode: "RUB" }, known).map(({ key }) => key);
  expect(sorted).toEqual(["worst", "far", "near", "tenge", "unjudged", "fine", "planless", "absent"]);
});
