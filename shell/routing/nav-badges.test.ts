/*
 * Checks that the menu's counts change only for a well-formed reply about the current city and its
 * calendar date. Replies are queued on a mocked `fetch`, the clock is fixed, and `badges` reads
 * both counts in page order, with null for a hidden one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { state } from "../state";
import { refreshNavBadges } from "./nav-badges";

const COUNTS = { ok: true, city: "a", date: "2026-07-17", leadsNew: 120, interviewsToday: 2 };
const badges = () =>
  [...document.querySelectorAll<HTMLElement>("span")].map((badge) => (badge.hidden ? null : badge.textContent));

beforeEach(() => {
  // Just after midnight in the city, while the business date is still the 16th.
  vi.setSystemTime("2026-07-17T00:10:00+03:00");
  Object.assign(state, { profile: { role: "admin", accountId: "ab" }, summaryCity: "a" });
  document.body.innerHTML = `<span id="leadsNavBadge" hidden></span><span id="interviewsNavBadge" hidden></span>`;
});
afterEach(() => vi.useRealTimers());

// Each row spoils one field of an otherwise valid reply. The first reply's 120 leads show as "99+"
// and must survive.
test.each([{ leadsNew: 3.5 }, { leadsNew: "3" }, { interviewsToday: -1 }, { city: "b" }, { date: "2026-07-16" }])(
  "a reply with %j leaves the counts as they were",
  async (fault) => {
    const request = vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(Response.json(COUNTS));
    await refreshNavBadges();
    request.mockResolvedValueOnce(Response.json({ ...COUNTS, leadsNew: 1, ...fault }));
    await refreshNavBadges();
    expect(badges()).toEqual(["99+", "2"]);
  },
);

test("a late answer for the city that was left is dropped", async () => {
  let answer = (_response: Response) => {};
  vi.spyOn(globalThis, "fetch")
    .mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    )
    .mockResolvedValueOnce(Response.json({ ...COUNTS, city: "b", leadsNew: 0 }));
  // Not awaited, since its answer comes later. It runs synchronously as far as `fetch`, so it asks
  // for city "a" before the state moves to "b".
  const forA = refreshNavBadges();
  state.summaryCity = "b";
  await refreshNavBadges();
  answer(Response.json(COUNTS));
  await forA;
  expect(badges()).toEqual([null, "2"]);
});
