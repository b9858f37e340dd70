// One photographer's part of a day. Every read of the cabinet takes these figures from here.
import type { GameResult } from "../../contracts/game";
import type { ReceiptAudio } from "../../contracts/portal-checks";
import { sumOf } from "../../lib/domain/money";
import { gameSoFar } from "../gamification/results";
import { type Employee, timestamp } from "../ground/world";
import { inOrder, shiftAt } from "../workday/checks";
import { hasEnded, momentOn } from "../workday/days";
import type { Check, Day, Shift } from "../workday/records";
import { type Photographer, shiftsOf } from "../workday/shifts-of";
import { isSession } from "../workday/takings";

export function asPhotographer({ id, fullName }: Employee): Photographer {
  return { employeeId: id, fullName };
}

export function ownShifts(day: Day, employee: Employee): Shift[] {
  return shiftsOf(day, asPhotographer(employee));
}

/** The one to which their check goes. Where that has ended in the street, they read of what is still to come. */
export function presentShift(day: Day, shifts: readonly Shift[]): Shift | undefined {
  const present = shiftAt(day, shifts);
  if (present && (isSession(present) || !hasEnded(day, present))) return present;
  const ordered = inOrder(day, shifts);
  const now = day.city.world.now();
  const next = ordered.find(({ fields }) => fields.start_time && momentOn(day.city, day.date, fields.start_time) > now);
  return next ?? present ?? ordered.at(-1);
}

/** In the order of their arrival, deleted ones too: whoever finds theirs gone without a word enters them anew. */
export function ownChecks(day: Day, employee: Employee): Check[] {
  const shiftIds = new Set(shiftsOf(day, asPhotographer(employee), day.shifts).map(({ id }) => id));
  return day.checks.filter(({ shiftId }) => shiftIds.has(shiftId));
}

export function ownLiveChecks(day: Day, employee: Employee): Check[] {
  return ownChecks(day, employee).filter(({ voided }) => !voided);
}

export function shiftTotal(day: Day, employee: Employee): number {
  return sumOf(ownLiveChecks(day, employee), ({ amount }) => amount);
}

export function momentOfCheck({ city, date }: Day, { time }: Check): number {
  return momentOn(city, date, time);
}

export function shiftGame(day: Day, { id, fullName }: Employee): GameResult {
  return gameSoFar(day, { employeeId: id, name: fullName });
}

export function receiptAudio(day: Day, employee: Employee, most = Number.POSITIVE_INFINITY): ReceiptAudio {
  const checks = ownLiveChecks(day, employee).reverse().slice(0, most);
  return {
    available: true,
    date: day.date,
    employeeId: employee.id,
    cityCode: day.city.code,
    checks: checks.map((check) => ({
      id: check.id,
      amountMinor: check.amount * 100,
      status: "confirmed",
      createdAt: timestamp(check.entry?.receivedAt ?? momentOfCheck(day, check))
        .slice(0, 19)
        .replace("T", " "),
    })),
  };
}
