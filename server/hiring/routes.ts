import { Hono } from "hono";
import { readDate } from "../ground/fields";
import type { Scope } from "../ground/http";
import { demand, ownCity } from "../ground/rights";

export const hiringRoutes = new Hono<Scope>().get("/nav-counts", (call) => {
  demand(call.var.account.role !== "employee");
  const { code, hiring } = ownCity(call, call.req.query("city"));
  const date = readDate(call.req.query("date"));
  const interviewsToday = hiring.interviewDates.filter((planned) => planned === date).length;
  return call.json({ ok: true, city: code, date, leadsNew: hiring.newLeads, interviewsToday });
});
