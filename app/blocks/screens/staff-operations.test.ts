/*
 * Checks the published `cityDateIso` at a moment when two calendars disagree: a date taken from
 * UTC would end in `16` and fail.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { expose, globals } from "../../../lib/globals";
import { startStaffOperations } from "./staff-operations";

beforeAll(() => {
  // 07:05 on 17 July in the city; still the 16th in UTC.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-16T21:05:00Z") });
  expose({ currentCityTz: () => "Asia/Vladivostok" });
  startStaffOperations();
});

afterAll(() => void vi.useRealTimers());

test("today is the current city's", () => {
  expect(globals.cityDateIso()).toBe("2026-07-17");
});
