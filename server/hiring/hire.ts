// A held interview becomes an employee's card, and its first day a row of the day plan.
import { addDaysIso } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import type { Offer } from "../day-plan/sources";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { findInCities } from "../ground/records";
import { demandCity } from "../ground/rights";
import { type Author, type City, calendarDateOf, type Employee } from "../ground/world";
import { employeeIdOf } from "../pay/day-people";
import { DAYS_TO_BOOK, firstBooking } from "../shifts/places";
import { businessDate, peekDay } from "../workday/days";
import { firstShiftDate } from "../workday/first-shift";
import { liveShifts } from "../workday/records";
import { type InCity, type Interview, interviewsOf } from "./records";
import { changeInterview } from "./workflow";

/** Asked before the card is made: one candidate is never hired twice. */
export function interviewToHire({ world, account }: Call, interviewId: unknown): InCity<Interview> {
  const found = findInCities(world, interviewsOf, ({ id }) => id === asText(interviewId), "Собеседование не найдено");
  demandCity(account, found.city);
  if (found.record.employeeId) throw new Refusal(409, "Сотрудник уже оформлен");
  return found;
}

export function linkHire(author: Author, found: InCity<Interview>, { id: employeeId, hiredAt }: Employee) {
  const firstExitDate = found.record.firstExitDate || hiredAt || calendarDateOf(found.city);
  changeInterview(author, found, { employeeId, status: "completed", firstExitDate }, { action: "interview.hire" });
  return { ok: true, interviewId: found.record.id, employeeId };
}

/** When the card is deleted: otherwise the candidate could never be hired again. */
export function unlinkHire(call: Call, { id }: Employee): void {
  for (const city of call.world.cities) {
    for (const record of interviewsOf(city).filter(({ employeeId }) => employeeId === id))
      changeInterview(call, { city, record }, { employeeId: "" }, { action: "interview.workflow" });
  }
}

/** Somebody who has been moved to another city since has their first day there, unless they had it before that. */
function isExpectedIn(city: City, date: string, hiredIn: City, employeeId: string): boolean {
  if (!employeeId) return city === hiredIn;
  const isEmployed = city.employees.some(({ id, status }) => id === employeeId && status !== "fired");
  // Asked last: a day that nobody has opened is made for it.
  const hasCome = () =>
    liveShifts(peekDay(hiredIn, date)).some(({ fields }) => employeeIdOf(hiredIn, fields) === employeeId);
  return city === hiredIn ? isEmployed || hasCome() : isEmployed && !hasCome();
}

/** Before somebody is booked there is only the day of their card, which says no more than that they are hired. */
function firstOuting(city: City, { employeeId, firstExitDate, firstExitAttendance }: Interview) {
  const isKnown = !employeeId || firstExitAttendance !== "";
  const wentOut = isKnown ? firstExitDate : firstShiftDate(city.world, employeeId);
  const booked = employeeId ? firstBooking(city, employeeId, wentOut || firstExitDate) : undefined;
  const date = wentOut || booked?.date || firstExitDate;
  return { date, start: booked?.date === date ? booked.time : "" };
}

export function firstDaysOn(city: City, date: string): Offer[] {
  // Whoever was hired earlier has been out, or is not coming.
  const isRecent = (hiredAt: string) => hiredAt <= date && hiredAt > addDaysIso(date, -DAYS_TO_BOOK);
  return city.world.cities.flatMap((hiredIn) => {
    // A past day of the new city would wait for somebody who came there only later.
    const isTooLate = city !== hiredIn && date < businessDate(city);
    return interviewsOf(hiredIn)
      .filter(({ status, firstExitDate }) => status === "completed" && isRecent(firstExitDate))
      .filter(({ firstExitAttendance }) => firstExitAttendance !== "no_show")
      .map((interview) => ({ ...interview, outing: firstOuting(city, interview) }))
      .filter(({ outing }) => outing.date === date)
      .filter(({ employeeId }) => isExpectedIn(city, date, hiredIn, employeeId))
      .map(({ id, name, employeeId, outing }) => ({
        kind: "hiring",
        candidateId: id,
        employeeId,
        name,
        start: outing.start,
        end: "",
        locationName: "",
        isTooLate,
      }));
  });
}
