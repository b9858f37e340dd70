import { sumOf } from "../../lib/domain/money";
import { demandUnmoved, readDate, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { dayById, knownDates, money, peekDay } from "./days";
import { shiftPay } from "./finance";
import { type Day, liveShifts } from "./records";
import { reportTrail } from "./trails";

function readPeriod(city: City, input: Body) {
  const [from, to] = [readDate(input.from), readDate(input.to)];
  if (from > to) throw new Refusal(400, "Начало периода позже конца");
  return { period: { city: city.code, from, to }, dates: knownDates(city, { from, to }) };
}

/** With the salary that the day's money counts: a closed day keeps the rates of its time. */
function paidShifts(day: Day) {
  return liveShifts(day).map((shift) => ({ id: shift.id, ...shift.fields, salary: shiftPay(day, shift).salary }));
}

export const reportRoutes = [
  read("GET /api/work-day/range", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const { period, dates } = readPeriod(city, input);
      const days = dates
        .map((date) => ({ date, shifts: paidShifts(peekDay(city, date)) }))
        .filter(({ shifts }) => shifts.length)
        .map((day) => ({ ...day, exits: day.shifts.length, revenue: sumOf(day.shifts, ({ revenue }) => revenue) }));
      const totals = {
        totalExits: sumOf(days, ({ exits }) => exits),
        totalRevenue: sumOf(days, ({ revenue }) => revenue),
      };
      return { ok: true, ...period, ...totals, days };
    },
  }),
  read("GET /api/work-day/report", {
    who: isManagement,
    find: ({ world, input }) => dayById(world, input.day_id),
    reply(call, { id, report }) {
      const { changedBy, changedAt } = reportTrail.lastChange(call, id);
      return { ok: true, report: report ? { business_day_id: id, ...report } : null, changedBy, changedAt };
    },
  }),
  // The report is often written after the close, so a closed day takes it.
  write("POST /api/work-day/report", {
    who: isManagement,
    find: ({ world, input }) => dayById(world, input.business_day_id),
    apply(call, day) {
      const { input } = call;
      const report = {
        cash: readWhole(input.cash ?? 0, "Касса"),
        shots_count: readWhole(input.shots_count ?? 0, "Съёмки"),
        photos_count: readWhole(input.photos_count ?? 0, "Фото"),
        issues: readText(input.issues, "Проблемы дня", 4000),
      };
      const present = day.report ?? { cash: 0, shots_count: 0, photos_count: 0, issues: "" };
      demandUnmoved(input, present, report, present, reportTrail.lastChange(call, day.id));
      const note = { action: "work_day.report", summary: `отчёт смены — касса ${money(day, report.cash)}` } as const;
      reportTrail.changed(call, { day }, note, () => Object.assign(day, { report }));
      return { ok: true };
    },
  }),
  read("GET /api/reports/summary", {
    who: (account) => isManagement(account) && Boolean(account.rights.is_admin || account.rights.can_view_all),
    find: namedCity,
    reply({ input }, { city }) {
      const { period, dates } = readPeriod(city, input);
      const reports = dates.toReversed().flatMap((date) => {
        const { report } = peekDay(city, date);
        return report ? { date, ...report } : [];
      });
      const totals = {
        count: reports.length,
        cash: sumOf(reports, ({ cash }) => cash),
        shots_count: sumOf(reports, ({ shots_count }) => shots_count),
        photos_count: sumOf(reports, ({ photos_count }) => photos_count),
      };
      return { ok: true, ...period, totals, reports };
    },
  }),
];
