/*
 * Posts single field values to real routes and checks only the status, so each row shows where a
 * reader draws its line.
 */
import { expect, test } from "vitest";
import { startInProcess, TEST_DATE } from "../in-process";

const day = { city: "severogorsk", date: TEST_DATE };

// The shares of a city may add up to exactly 1, as 0.56 + 0.34 + 0.1 do; 0.35 + 0.7 make 1.05 and
// are refused.
test.each<[request: string, body: object, status: number]>([
  ["POST /api/work-day/shift", { ...day, revenue: "0x10" }, 400],
  ["POST /api/work-day/shift", { ...day, revenue: "1e3" }, 400],
  ["POST /api/work-day/shift", { ...day, revenue: "1000" }, 200],
  ["POST /api/work-day/shift", { ...day, date: "0202-07-16" }, 400],
  ["POST /api/work-day/plan", { day_id: "d1-9999-07-16", plan: 1 }, 400],
  ["POST /api/work-day/commit", { ...day, date: "2026-07-17", shifts: [null] }, 400],
  ["PATCH /api/cities/1", { title: "я".repeat(81) }, 400],
  ["PATCH /api/cities/1", { admin_pct: 0.96 }, 400],
  // An administrator's share of 0 means the usual 35%.
  ["PATCH /api/cities/1", { admin_pct: 0, regional_pct: 0.7 }, 400],
  ["PATCH /api/cities/1", { admin_pct: 0.56, regional_pct: 0.34, regional_director_pct: 0.1 }, 200],
])("%s with %j is answered %i", async (request, body, status) => {
  const [method = "", path = ""] = request.split(" ");
  // A new server for each row keeps an accepted write from affecting the next.
  expect((await startInProcess().api("owner").send(method, path, body)).status).toBe(status);
});
