// The workday asks for duels and ratings beside its own data. This server holds none.
import { Hono } from "hono";
import type { Call, Scope } from "../ground/http";
import { managedCity } from "../ground/rights";

export const NO_CITY_DUELS = { items: [], eligibleCities: [], captainsByCity: {} };

function answer(call: Call, lists: object): Response {
  managedCity(call, call.req.query("city"));
  return call.json({ ok: true, date: call.req.query("date"), ...lists });
}

export const arenaRoutes = new Hono<Scope>()
  .get("/work-day/arena-practice", (call) => answer(call, { items: [] }))
  .get("/work-day/arena-metrics", (call) => answer(call, { items: [] }))
  .get("/work-day/city-duels", (call) => answer(call, NO_CITY_DUELS))
  .get("/work-day/duels", (call) => answer(call, { scope: call.req.query("scope"), photo: [], city: [] }))
  .get("/ratings/employees", (call) => answer(call, { rows: [] }));
