/*
 * Reads a month of shifts for the host's city and turns the reply into a map from date to that
 * day's shifts. The address and the parser each ask for the month when they run, so a reply is
 * checked against the month chosen at that moment. A reply is taken whole or refused whole with an
 * error. New data and status changes both end in the same `onChange`.
 */
import type { Reply } from "../../../contracts/reply";
import { payrollRange } from "../../../lib/domain/calendar";
import { levelOfCode } from "../../../lib/domain/levels";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import type { Summary } from "../context";
import { UNAVAILABLE } from "../month/model";
import { MONTH_LIMIT_MS } from "../month/read";

export interface DayShift {
  name: string;
  point: string;
  level: string;
  takings: number;
  plan: number;
  bonus: number;
  salary: number;
  /** «10:00–17:30», or the start alone. */
  hours: string;
}

type ShiftsByDate = ReadonlyMap<string, readonly DayShift[]>;

function parseShift(shift: Record<string, unknown>): DayShift {
  // Both are read ahead of the object because the salary falls back on a figure worked out from
  // them.
  const [level, takings] = [levelOfCode(asText(shift.level_code)), asNumber(shift.revenue)];
  return {
    name: asText(shift.employee_name).trim(),
    point: asText(shift.location_name),
    level,
    takings,
    plan: asNumber(shift.plan),
    bonus: asNumber(shift.bonus),
    // A closed day keeps the rates of its time, which only the server knows.
    salary: Math.round(asNumber(shift.salary, globals.calculateSalary(level, takings))),
    hours: [asText(shift.start_time), asText(shift.end_time)].filter(Boolean).join("–"),
  };
}

function parseRange(reply: Reply, month: string): ShiftsByDate {
  const days = asRecords(reply.days);
  // The lengths differ when `asRecords` has left out an entry, so one malformed day refuses the
  // reply instead of passing for a day without shifts.
  const isWhole = Array.isArray(reply.days) && reply.days.length === days.length;
  if (!isWhole || !days.every(({ date, shifts }) => asText(date).startsWith(month) && Array.isArray(shifts))) {
    throw new Error(UNAVAILABLE);
  }
  // An empty list of days passes the check and gives an empty map.
  return new Map(days.map(({ date, shifts }) => [asText(date), asRecords(shifts).map(parseShift)]));
}

export function createMonthShifts({ host, month }: Summary, onChange: () => void): Read<ShiftsByDate> {
  return createRead(host, {
    url: () => withQuery("/api/work-day/range", { city: host.city.code(), ...payrollRange(month(), "month") }),
    parse: (reply) => parseRange(reply, month()),
    paint: onChange,
    onStatus: onChange,
    failure: UNAVAILABLE,
    limitMs: MONTH_LIMIT_MS,
  });
}
