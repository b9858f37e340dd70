/*
 * Checks the helpers through the shared `globals`, where importing "./helpers" for its effect
 * alone puts them, with `state` set by hand.
 */
import "./helpers";
import { expect, it, vi } from "vitest";
import { globals } from "../lib/globals";
import { state } from "./state";

// With nobody previewed the address stays as it is; the "&" inside "5 &7" becomes %26, so it
// cannot start another parameter.
it.each([
  ["", "/api/my/checks", "/api/my/checks"],
  ["57", "/api/my/checks", "/api/my/checks?as=57"],
  ["5 &7", "/api/my/arena?limit=20", "/api/my/arena?limit=20&as=5%20%267"],
])("previewing %j, %s is asked as %s", (employee, url, asked) => {
  state.portalAs = employee;
  expect(globals.withPortalAs(url)).toBe(asked);
});

it("today is the current city's", () => {
  // 07:05 on 17 July in the city; still the 16th in UTC.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-16T21:05:00Z") });
  state.cities = [{ code: "east", timezone: "Asia/Vladivostok" }];
  expect(globals.cityDateIso()).toBe("2026-07-17");
  vi.useRealTimers();
});
