/*
 * Checks when the shown business date follows the running day and when it stays. Each test starts
 * late on New Year's Eve in the western city, with a fresh touch, and then moves the clock by
 * hand.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { expose } from "../lib/globals";
import { hearServerClock } from "../lib/net/server-clock";
import { followRunningDay, openBusinessDate, setInitialDate } from "./business-date";
import { visits } from "./routing/visits";
import { state } from "./state";

/**
 * The moment is Moscow time: 23:30 here is already 03:30 of the next day in Krasnoyarsk.
 */
const at = (moment: string) => vi.setSystemTime(Date.parse(`${moment}+03:00`));
const touch = () => document.dispatchEvent(new Event("pointerdown"));
const unsent = new Set<string>();

expose({
  hasPendingWorkdayWrites: () => unsent.size > 0,
});

vi.mock("./toast/toast");
state.cities = [
  { code: "west", timezone: "Europe/Moscow" },
  { code: "east", timezone: "Asia/Krasnoyarsk" },
];

beforeEach(() => {
  unsent.clear();
  // The presence of `dateChanged` is what marks the open screen as one that shows the date.
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, dateChanged() {} });
  // Only `Date` is faked, so real timers still run while the tests await.
  vi.useFakeTimers({ toFake: ["Date"] });
  at("2026-12-31T23:30:00");
  state.summaryCity = "west";
  // Needs the clock and the city set above, as the date is derived from both.
  setInitialDate();
  touch();
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

// From 23:30 to 09:00 is over two hours without a touch, so the person counts as away; from 07:50
// it is only 70 minutes.
test.each<[string, () => unknown, string]>([
  ["is left for the night", () => {}, "2027-01-01"],
  ["is worked on since before the turn", () => [at("2027-01-01T07:50:00"), touch()], "2026-12-31"],
  ["shows a chosen date", () => openBusinessDate("2026-12-30"), "2026-12-30"],
  ["holds what is not sent yet", () => unsent.add("a sum"), "2026-12-31"],
])("a workday that %s", async (_case, spendNight, date) => {
  await spendNight();
  at("2027-01-01T09:00:00");
  await followRunningDay();
  expect(state.date).toBe(date);
});

test("another city opens on its own running day, unless a date was chosen", async () => {
  const enter = (city: string) => {
    state.summaryCity = city;
    dispatchEvent(new CustomEvent("tarkel:city-changed", { detail: { city } }));
    return state.date;
  };
  at("2027-01-01T05:00:00");
  // The order matters: east moves on to the new day first, then west has to go back.
  expect([enter("east"), enter("west")]).toEqual(["2027-01-01", "2026-12-31"]);
  await openBusinessDate("2026-12-25");
  expect(enter("east")).toBe("2026-12-25");
});

test("a laptop whose clock is a day behind opens the day that really runs", () => {
  at("2026-12-31T12:00:00");
  // A day of 86,400,000 ms is added, so the server says noon on 1 January.
  hearServerClock(new Response(null, { headers: { Date: new Date(Date.now() + 86_400_000).toUTCString() } }));
  setInitialDate();
  expect(state.date).toBe("2027-01-01");
  // Lets the server agree with the device again, so the day's difference doesn't reach later
  // tests.
  hearServerClock(new Response(null, { headers: { Date: new Date().toUTCString() } }));
});
