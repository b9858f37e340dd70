/*
 * Checks which late answers are still welcome after something has changed. Each case takes its
 * marks first, then makes the change, then compares: `screenOfRead` must give the same value for a
 * read, and the function from `captureStay` must still say yes for a save. A read is bound to the
 * choice within the screen, a save is not.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { globals } from "../lib/globals";
import { beginRoute, captureStay, screenOfRead } from "./on-screen";
import "./routing/shipment-reads";
import { visits } from "./routing/visits";
import { state } from "./state";

const choice = { month: "2026-07", tab: "days", city: "a" };

beforeEach(() => {
  // Cases change both objects in place, so both are filled anew.
  Object.assign(state, {
    profile: { role: "admin", accountId: "ab" },
    route: "dir",
    summaryCity: "a",
    date: "2026-07-16",
  });
  Object.assign(choice, { month: "2026-07", tab: "days", city: "a" });
  // These functions read `choice` when called, so a case changes the selection without opening the
  // screen again.
  const screen = { liveCity: () => choice.city, selection: () => [choice.month, choice.tab] };
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, ...screen });
});

// Whoever has only chosen something else on the same screen still has to hear how their save has ended.
test.each<[string, () => unknown, { read: boolean; save: boolean }]>([
  ["nothing", () => {}, { read: true, save: true }],
  ["what a reply has set", () => Object.assign(state, { dayId: 7, rows: [] }), { read: true, save: true }],
  ["another month", () => Object.assign(choice, { month: "2026-06" }), { read: false, save: true }],
  ["another tab", () => Object.assign(choice, { tab: "hiring" }), { read: false, save: true }],
  ["another city of the screen's own", () => Object.assign(choice, { city: "b" }), { read: false, save: true }],
  ["another route", () => Object.assign(state, { route: "summary" }), { read: false, save: false }],
  ["the same route, opened anew", beginRoute, { read: false, save: false }],
  ["another city", () => Object.assign(state, { summaryCity: "b" }), { read: false, save: false }],
  ["another date", () => Object.assign(state, { date: "2026-07-17" }), { read: false, save: false }],
  [
    "another account",
    () => Object.assign(state, { profile: { role: "admin", accountId: "cd" } }),
    { read: false, save: false },
  ],
  [
    "other rights",
    () => Object.assign(state, { profile: { ...state.profile, can_approve: true } }),
    { read: false, save: false },
  ],
])("a late answer meets %s", (_name, meanwhile, expected) => {
  const [asked, isSameStay, mayStoreMarks] = [screenOfRead(), captureStay(), globals.beginShipmentRead("a")];
  meanwhile();
  expect({ read: screenOfRead() === asked, save: isSameStay() }).toEqual(expected);
  // The marks follow the rule of reads: when June is chosen after July, the read and the marks are
  // refused but the save is not.
  expect(mayStoreMarks()).toBe(expected.read);
});
