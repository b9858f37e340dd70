import { Hono } from "hono";
import type { CheckItem, PhotographerChecksTotal } from "../../contracts/checks";
import type { DayChecksReply } from "../../contracts/workday-api";
import { nameKey } from "../../lib/domain/checks";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { readWhole } from "../ground/fields";
import { type Call, Refusal, readBody, type Scope } from "../ground/http";
import { writeOnce } from "../ground/idempotency";
import { demand, ownCity } from "../ground/rights";
import {
  type Author,
  cityTime,
  dayOf,
  demandOpen,
  liveShift,
  money,
  nameOf,
  recordChange,
  requestedDay,
  runningDay,
} from "./days";
import {
  activeChecks,
  addCheck,
  addShift,
  blankShiftFields,
  type Check,
  type Day,
  fieldsOfEmployee,
  liveShifts,
  type Shift,
} from "./records";
import { storeShiftFields } from "./shift-fields";

const MAX_CHECK = 1_000_000;
const LONGEST_STREAK = 60;

/** Somebody who takes money. Without an employee card they are known by name only. */
export interface Photographer {
  employeeId?: string;
  fullName: string;
}

function shiftsOf(day: Day, { employeeId, fullName }: Photographer): Shift[] {
  return liveShifts(day).filter(({ fields }) =>
    fields.employee_id ? fields.employee_id === employeeId : nameKey(fields.employee_name) === nameKey(fullName),
  );
}

function recordOnShift(author: Author, day: Day, shift: Shift, amount: number, source: string): Check {
  recordChange(author, day, "check.create", `чек ${money(day, amount)} — ${nameOf(shift)}`);
  storeShiftFields(day, shift, { ...shift.fields, revenue: shift.fields.revenue + amount });
  return addCheck(day, shift, { amount, source, time: cityTime(author.world, day.city) });
}

/** Goes to the photographer's first unfinished shift, else to their last one; a first check opens the shift. */
export function recordCheck(author: Author, day: Day, person: Photographer, amount: number, source: string): Check {
  demandOpen(day);
  const own = shiftsOf(day, person);
  let shift = own.find(({ fields }) => !fields.end_time) ?? own.at(-1);
  if (!shift) {
    const employee = day.city.employees.find(({ id }) => id === person.employeeId);
    const fields = employee ? fieldsOfEmployee(employee) : { ...blankShiftFields(), employee_name: person.fullName };
    shift = addShift(day, { ...fields, start_time: cityTime(author.world, day.city) });
  }
  return recordOnShift(author, day, shift, amount, source);
}

function checkItem({ voided, ...check }: Check): CheckItem {
  const deletion = { voided: Boolean(voided), deletedBy: voided?.by ?? "", deletionReason: voided?.reason ?? "" };
  return { ...check, sourceLabel: "", ...deletion };
}

function totalsByPhotographer(day: Day): PhotographerChecksTotal[] {
  const totals = new Map<string, PhotographerChecksTotal>();
  for (const { employeeId, employeeName: name, amount } of activeChecks(day)) {
    const key = employeeId || nameKey(name);
    const card = day.city.employees.find(({ id }) => id === employeeId);
    const person = { name, employeeId, tgNick: card?.telegram.toLowerCase() ?? "", cardName: card?.fullName ?? "" };
    const before = totals.get(key) ?? { count: 0, amount: 0 };
    totals.set(key, { ...person, count: before.count + 1, amount: before.amount + amount });
  }
  return [...totals.values()].sort((a, b) => b.amount - a.amount);
}

function checksReply(day: Day): DayChecksReply {
  const active = activeChecks(day);
  return {
    ok: true,
    city: day.city.code,
    date: day.date,
    items: day.checks.map(checkItem).reverse(),
    total: sumOf(active, ({ amount }) => amount),
    count: active.length,
    voidedCount: day.checks.length - active.length,
    byPhotographer: totalsByPhotographer(day),
    events: day.events.toReversed(),
  };
}

function ownRunningDay(call: Call, code: unknown): Day {
  demand(!call.var.account.rights.hiring_only);
  return runningDay(call.var.world, ownCity(call, code));
}

function streakDays({ city, date }: Day, person: Photographer): number {
  const earned = (back: number) =>
    shiftsOf(dayOf(city, addDaysIso(date, -back)), person).some(({ fields }) => fields.revenue > 0);
  let days = 0;
  while (days < LONGEST_STREAK && earned(days)) days += 1;
  return days;
}

function ownShiftSummary(day: Day, person: Photographer) {
  const shiftIds = shiftsOf(day, person).map(({ id }) => id);
  const checks = day.checks.filter(({ shiftId }) => shiftIds.includes(shiftId));
  const active = checks.filter(({ voided }) => !voided);
  return {
    shiftTotal: sumOf(active, ({ amount }) => amount),
    count: active.length,
    game: { streakDays: streakDays(day, person) },
    checks: checks.map((check) => ({ ...checkItem(check), at: check.time })).reverse(),
  };
}

function readCheckAmount(value: unknown): number {
  return readWhole(value, "Сумма чека", 1, MAX_CHECK);
}

export const checkRoutes = new Hono<Scope>()
  .get("/checks", (call) => call.json(checksReply(requestedDay(call))))
  .post("/checks/manual", async (call) => {
    const body = await readBody(call);
    const day = requestedDay(call, body);
    return writeOnce(call, body, () => {
      demandOpen(day);
      const shift = liveShift(day, body.shift_id);
      if (shift.fields.employee_id !== asText(body.employee_id)) {
        throw new Refusal(409, "На этом выходе уже другой сотрудник. Обнови рабочий день.");
      }
      return {
        ok: true,
        check: checkItem(recordOnShift(call.var, day, shift, readCheckAmount(body.amount), "manual")),
      };
    });
  })
  .get("/photographer/shift", (call) => {
    const day = ownRunningDay(call, call.req.query("city"));
    return call.json({ ok: true, date: day.date, ...ownShiftSummary(day, call.var.account) });
  })
  // The session says whose check it is, never the body's `full_name`.
  .post("/photographer/check", async (call) => {
    const { account } = call.var;
    const body = await readBody(call);
    const day = ownRunningDay(call, body.city);
    return writeOnce(call, body, () => {
      const check = recordCheck(call.var, day, account, readCheckAmount(body.amount), "cabinet");
      const { shiftTotal, game } = ownShiftSummary(day, account);
      return { ok: true, date: day.date, shiftTotal, game, check: { ...checkItem(check), at: check.time } };
    });
  });
