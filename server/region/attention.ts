// Why a city needs somebody's look today. What its plan lacks is the client's to say.
import type { NetworkCityRow } from "../../contracts/network-today";
import { dottedDate } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { HOUR_MS } from "../../lib/durations";
import { shiftsOfRow } from "../day-plan/actual";
import { activeRows, type PlannedDay } from "../day-plan/records";
import { unclosedDays } from "../home/alerts";
import { hasStarted } from "../portal/today/shift";
import { businessDate, hasEnded, momentOn } from "../workday/days";
import { liveShifts } from "../workday/records";

/** So long may a shift go on before its takings are missed, and a city before its first one. */
const [FIRST_TAKINGS_DUE_MS, FIRST_SHIFT_DUE_MS] = [HOUR_MS, 2 * HOUR_MS];

/** Only of the running day: nobody can mend another one today. */
export function decisionOf({ city, plan, day }: PlannedDay): NetworkCityRow["decision"] {
  if (day.date !== businessDate(city)) return { level: "healthy", riskScore: 0, reasons: [] };
  const since = (time: string) => (time ? city.world.now() - momentOn(city, day.date, time) : -1);
  const shifts = day.closedWith ? [] : liveShifts(day);
  const planned = day.closedWith ? [] : activeRows(plan).filter(({ start }) => since(start) >= 0);

  // A newcomer without a card may be written down on the shift under another name than in the plan.
  const missing = planned.filter(
    (row) => row.employeeId && !shiftsOfRow(day, row).some((shift) => hasStarted(day, shift)),
  );
  const withoutTakings = shifts.filter(
    (shift) => !shift.fields.revenue && !hasEnded(day, shift) && since(shift.fields.start_time) >= FIRST_TAKINGS_DUE_MS,
  );
  const unclosed = unclosedDays(city).map(({ date }) => date);
  const findings = [
    { code: "staffing_gap", text: `Не вышли по плану: ${missing.length}`, count: missing.length, weight: 10 },
    { code: "no_takings", text: `Выходы без сбора: ${withoutTakings.length}`, count: withoutTakings.length, weight: 5 },
    {
      code: "day_left_open",
      text: `Незакрытые дни: ${unclosed.map(dottedDate).join(", ")}`,
      count: unclosed.length,
      weight: 1,
      openDate: unclosed[0],
    },
  ].filter(({ count }) => count > 0);

  const isDeserted =
    planned.some(({ start }) => since(start) >= FIRST_SHIFT_DUE_MS) && !shifts.some((shift) => hasStarted(day, shift));
  const level = findings.length ? "attention" : "healthy";
  return {
    level: isDeserted ? "critical" : level,
    riskScore: sumOf(findings, ({ count, weight }) => count * weight),
    reasons: findings.map(({ code, text, openDate }) => ({ code, text, openDate })),
  };
}
