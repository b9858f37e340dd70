// What the audit needs of a day. A day that nobody has opened never changes, so its digest is kept.
import { shiftHours } from "../../lib/domain/salary";
import { oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { personKey, personNamed } from "../pay/day-people";
import { openedDay, peekDay } from "../workday/days";
import { activeChecks, type Day, liveShifts } from "../workday/records";

export interface AuditedShift {
  date: string;
  /** Empty for a row that has no name yet. */
  person: string;
  name: string;
  point: string;
  takings: number;
  /** 0 while it runs. */
  hours: number;
  isFirstDay: boolean;
}

interface AuditedDay {
  shifts: AuditedShift[];
  /** The sum of the checks by the hour of the day. */
  byHour: Map<number, number>;
}

const keptDays = oncePerRecord((_city: City) => new Map<string, AuditedDay>());

function digestOf(day: Day): AuditedDay {
  const shifts = liveShifts(day).map(({ fields }) => {
    const person = personNamed(day.city, fields.employee_id, fields.employee_name);
    return {
      date: day.date,
      person: person.employeeId || person.name ? personKey(person) : "",
      name: person.name,
      point: fields.location_name.trim(),
      takings: fields.revenue,
      hours: shiftHours(fields.start_time, fields.end_time),
      isFirstDay: fields.level_code === "P",
    };
  });
  const byHour = new Map<number, number>();
  for (const { time, amount } of activeChecks(day)) {
    const hour = Number.parseInt(time, 10);
    byHour.set(hour, (byHour.get(hour) ?? 0) + amount);
  }
  return { shifts, byHour };
}

export function auditedDay(city: City, date: string): AuditedDay {
  const opened = openedDay(city, date);
  if (opened) return digestOf(opened);
  const digest = keptDays(city).get(date) ?? digestOf(peekDay(city, date));
  keptDays(city).set(date, digest);
  return digest;
}
