import { Hono } from "hono";
import { sumOf } from "../../lib/domain/money";
import { readDate, readText, readWhole } from "../ground/fields";
import { type Call, Refusal, readBody, type Scope } from "../ground/http";
import { demand, managedCity } from "../ground/rights";
import { dayById, daysBetween, money, recordChange } from "./days";
import { liveShifts } from "./records";

function requestedPeriod(call: Call) {
  const city = managedCity(call, call.req.query("city"));
  const from = readDate(call.req.query("from"));
  const to = readDate(call.req.query("to"));
  if (from > to) throw new Refusal(400, "Начало периода позже конца");
  return { period: { city: city.code, from, to }, days: daysBetween(city, from, to) };
}

export const reportRoutes = new Hono<Scope>()
  .get("/work-day/range", (call) => {
    const { period, days: stored } = requestedPeriod(call);
    const days = stored
      .map((day) => ({ date: day.date, shifts: liveShifts(day).map(({ id, fields }) => ({ id, ...fields })) }))
      .filter(({ shifts }) => shifts.length)
      .map((day) => ({ ...day, exits: day.shifts.length, revenue: sumOf(day.shifts, ({ revenue }) => revenue) }));
    const totals = {
      totalExits: sumOf(days, ({ exits }) => exits),
      totalRevenue: sumOf(days, ({ revenue }) => revenue),
    };
    return call.json({ ok: true, ...period, ...totals, days });
  })
  .get("/work-day/report", (call) => {
    const { id, report } = dayById(call, call.req.query("day_id"));
    return call.json({ ok: true, report: report ? { business_day_id: id, ...report } : null });
  })
  // The report is often written after the close, so a closed day takes it.
  .post("/work-day/report", async (call) => {
    const body = await readBody(call);
    const day = dayById(call, body.business_day_id);
    day.report = {
      cash: readWhole(body.cash ?? 0, "Касса"),
      shots_count: readWhole(body.shots_count ?? 0, "Съёмки"),
      photos_count: readWhole(body.photos_count ?? 0, "Фото"),
      issues: readText(body.issues, "Проблемы дня", 4000),
    };
    recordChange(call.var, day, "work_day.report", `отчёт смены — касса ${money(day, day.report.cash)}`);
    return call.json({ ok: true });
  })
  .get("/reports/summary", (call) => {
    const { rights } = call.var.account;
    demand(rights.is_admin || rights.can_view_all);
    const { period, days } = requestedPeriod(call);
    const reports = days.flatMap(({ date, report }) => (report ? { date, ...report } : [])).reverse();
    const totals = {
      count: reports.length,
      cash: sumOf(reports, ({ cash }) => cash),
      shots_count: sumOf(reports, ({ shots_count }) => shots_count),
      photos_count: sumOf(reports, ({ photos_count }) => photos_count),
    };
    return call.json({ ok: true, ...period, totals, reports });
  });
