/*
 * Checks that hydrateSalaryRates keeps the answer of the newest read, whatever order the answers
 * arrive in, and that a failed read leaves the rates alone.
 */
import { afterEach, expect, test, vi } from "vitest";
import { expose, globals } from "../lib/globals";
import { state } from "./state";
import "./salary-previews";

expose({ repaintWorkday() {} });

afterEach(() => {
  vi.unstubAllGlobals();
  state.salaryRates = undefined;
});

test("rates that come late for a city that was left are dropped, and a failure changes nothing", async () => {
  const answers: ((response: Response | Promise<Response>) => void)[] = [];
  vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
  const read = (city: string) => {
    state.summaryCity = city;
    return globals.hydrateSalaryRates();
  };
  const reads = [read("left"), read("current")];
  // The second read is answered first. Its 20 yields the 200 expected below for takings of 1000,
  // and the 90 that comes later is dropped.
  answers[1]?.(Response.json({ ok: true, tiers: { Ш: [20] } }));
  await reads[1];
  answers[0]?.(Response.json({ ok: true, tiers: { Ш: [90] } }));
  reads.push(read("current"));
  answers[2]?.(Promise.reject(new TypeError("Failed to fetch")));
  await Promise.all(reads);
  expect([state.salaryRatesCity, globals.calculateSalary("Ш", 1000)]).toEqual(["current", 200]);
});
