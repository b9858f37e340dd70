/*
 * Pins down the calendar and clock rules of the dates module with fixed moments, so that the zone
 * and clock of the machine do not matter. The cases cover the business day's border at 08:00, the
 * server's clock overruling the device's, both ways of reading a zone's clock, and the changes to
 * summer time. Where a test replaces a global, it puts it back at its end.
 */
import { expect, test, vi } from "vitest";
import { hearServerClock } from "../net/server-clock";
import {
  addDaysIso,
  cityHour,
  cityOperationalDateIso,
  cityWallClock,
  cityWallClockToMs,
  fmtLeadDate,
  formatBusinessDate,
  formatShortDate,
} from "./dates";

// Moscow is three hours ahead of UTC: 04:59:59Z is 07:59:59 there, still the day before, and one
// second later the new day begins.
test.each([
  ["Europe/Moscow", "2024-03-01T04:59:59Z", "2024-02-29", 7],
  ["Europe/Moscow", "2024-03-01T05:00:00Z", "2024-03-01", 8],
  ["Europe/Moscow", "2023-12-31T21:30:00Z", "2023-12-31", 0],
  ["Asia/Novosibirsk", "2024-03-01T04:59:59Z", "2024-03-01", 11],
  ["America/Los_Angeles", "2024-03-01T05:00:00Z", "2024-02-29", 21],
])("in %s the moment %s belongs to the business day %s", (zone, moment, date, hour) => {
  expect([cityOperationalDateIso(zone, new Date(moment)), cityHour(zone, new Date(moment))]).toEqual([date, hour]);
});

test("a device whose clock is a day behind knows the city's day once it has heard the server", () => {
  // Only Date is faked, so timers keep running for real.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2024-07-13T09:00:00Z") });
  expect(cityOperationalDateIso("Europe/Moscow")).toBe("2024-07-13");
  hearServerClock(new Response(null, { headers: { Date: "Sun, 14 Jul 2024 09:00:00 GMT" } }));
  expect([cityOperationalDateIso("Europe/Moscow"), cityWallClock("Europe/Moscow").time]).toEqual([
    "2024-07-14",
    "12:00",
  ]);
  vi.useRealTimers();
});

test("a browser without the quick clock shows the same time, and no browser knows a made-up zone", () => {
  const moment = new Date("2024-03-31T22:05:00Z");
  const read = () => ["Asia/Almaty", "Europe/Berlin", "Etc/GMT-7"].map((zone) => cityWallClock(zone, moment));
  const quick = read();
  // Without Temporal the clock has to come from the Intl formatter, which must agree to the
  // minute.
  vi.stubGlobal("Temporal", undefined);
  expect(read()).toEqual(quick);
  vi.unstubAllGlobals();
  expect(quick[1]).toEqual({ date: "2024-04-01", time: "00:05" });
  expect(() => cityWallClock("Europe/Nowhere", moment)).toThrow();
});

test("days roll over months, years and 29 February, and a text that is no date is refused", () => {
  expect([addDaysIso("2024-02-28", 1), addDaysIso("2024-12-31", 1), addDaysIso("2024-03-01", -1)]).toEqual([
    "2024-02-29",
    "2025-01-01",
    "2024-02-29",
  ]);
  expect(() => addDaysIso("вчера", 1)).toThrow();
});

test("calendar dates are written in Russian", () => {
  expect([formatShortDate("2024-05-05"), formatShortDate("2024-01-01"), formatShortDate("")]).toEqual([
    "05 мая",
    "01 янв.",
    "—",
  ]);
  // `\s` accepts whichever kind of space the formatter puts before «г.».
  expect(formatBusinessDate("2024-05-05")).toMatch(/^5 мая 2024\sг\.$/);
});

// A stamp without a zone is UTC, so 20:00 becomes 03:00 of the 11th; the one with +07:00 is
// already local and stays on the 10th.
test.each([
  ["2024-05-10", "10.05.24"],
  ["2024-05-10 20:00:00", "11.05.24"],
  ["2024-05-10T20:00:00+07:00", "10.05.24"],
  ["скоро", ""],
  [null, ""],
])("seven hours ahead of UTC the stamp %s reads %s", (stamp, text) => {
  expect(fmtLeadDate(stamp, "Asia/Novosibirsk")).toBe(text);
});

// For 01:30 in Berlin the first guess uses the summer offset of two hours; the second look, at
// 23:30Z, finds one hour and gives 00:30Z.
test.each([
  ["2024-05-11", "01:40", "Europe/Moscow", "2024-05-10T22:40:00Z"],
  ["2024-03-31", "01:30", "Europe/Berlin", "2024-03-31T00:30:00Z"],
  ["2024-03-31", "03:30", "Europe/Berlin", "2024-03-31T01:30:00Z"],
  ["2024-05-11", "25:00", "Europe/Moscow", "no moment"],
])("%s %s in %s is %s", (date, time, zone, moment) => {
  // An unreadable time gives NaN on both sides, which toBe treats as equal.
  expect(cityWallClockToMs(date, time, zone)).toBe(Date.parse(moment));
});
