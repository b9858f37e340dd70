// The first day of whoever was hired from an interview: a row of the day plan, and later a question.
import { addDaysIso } from "../../lib/domain/dates";
import { knownPlans } from "../day-plan/records";
import type { Offer } from "../day-plan/sources";
import type { City } from "../ground/world";
import { employeeIdOf } from "../pay/day-people";
import { DAYS_TO_BOOK, firstBooking } from "../shifts/places";
import { businessDate, peekDay } from "../workday/days";
import { firstShiftDate, firstShiftSince } from "../workday/first-shift";
import { liveShifts } from "../workday/records";
import { type Interview, interviewsOf } from "./records";

/** Somebody who has been moved to another city since has their first day there, unless they had it before that. */
function isExpectedIn(city: City, date: string, hiredIn: City, employeeId: string): boolean {
  if (!employeeId) return city === hiredIn;
  const isEmployed = city.employees.some(({ id, status }) => id === employeeId && status !== "fired");
  // Asked last: a day that nobody has opened is made for it.
  const hasCome = () =>
    liveShifts(peekDay(hiredIn, date)).some(({ fields }) => employeeIdOf(hiredIn, fields) === employeeId);
  return city === hiredIn ? isEmployed || hasCome() : isEmployed && !hasCome();
}

/** Somebody has given them hours in the plan of the day that their card names: a later place is that of their second day. */
function isPlannedByHand(city: City, { employeeId, firstExitDate }: Interview): boolean {
  const plan = knownPlans(city).find(({ date }) => date === firstExitDate);
  return (plan?.rows ?? []).some(
    (row) => row.employeeId === employeeId && row.start !== "" && !row.source?.start && !row.outcome,
  );
}

/**
 * Since the interview, for whoever comes back has had many before it. Until somebody is booked there is only the day of their
 * card, which says no more than that they are hired. Whoever has missed it is expected again once they are booked anew.
 */
export function firstOuting(city: City, interview: Interview): { date: string; start: string } {
  const { employeeId, scheduledDate, firstExitDate, missedOn = "" } = interview;
  if (!employeeId) return { date: firstExitDate, start: "" };
  const wentOut = firstShiftSince(city.world, employeeId, scheduledDate);
  const isStillAhead = firstExitDate > missedOn;
  const from = wentOut || (isStillAhead ? firstExitDate : addDaysIso(missedOn, 1));
  const booked = firstBooking(city, employeeId, from);
  const isSettled = !wentOut && isStillAhead && isPlannedByHand(city, interview);
  const date = wentOut || (!isSettled && booked?.date) || (isStillAhead ? firstExitDate : "");
  return { date, start: booked?.date === date ? booked.time : "" };
}

/** No candidate any more, who would need a mentor. */
function hasWorkedBefore({ world }: City, { employeeId, scheduledDate }: Interview): boolean {
  const first = employeeId && firstShiftDate(world, employeeId);
  return first !== "" && first < scheduledDate;
}

export function firstDaysOn(city: City, date: string): Offer[] {
  // Whoever was hired earlier has been out, or is not coming.
  const isRecent = (hiredAt: string) => hiredAt <= date && hiredAt > addDaysIso(date, -DAYS_TO_BOOK);
  return city.world.cities.flatMap((hiredIn) => {
    // A past day of the new city would wait for somebody who came there only later.
    const isTooLate = city !== hiredIn && date < businessDate(city);
    return interviewsOf(hiredIn)
      .filter(({ status, firstExitDate }) => status === "completed" && isRecent(firstExitDate))
      .map((interview) => ({ interview, outing: firstOuting(city, interview) }))
      .filter(({ outing }) => outing.date === date)
      .filter(({ interview }) => isExpectedIn(city, date, hiredIn, interview.employeeId))
      .map(({ interview, outing }) => ({
        kind: "hiring",
        candidateId: hasWorkedBefore(city, interview) ? "" : interview.id,
        employeeId: interview.employeeId,
        name: interview.name,
        start: outing.start,
        end: "",
        locationName: "",
        isTooLate,
      }));
  });
}
