// A held interview becomes an employee's card, and its first day a row of the day plan.
import { asText } from "../../lib/parse";
import type { Offer } from "../day-plan/sources";
import { Refusal } from "../ground/http";
import type { Author, City } from "../ground/world";
import { calendarDateOf, type InCity, type Interview, interviewsOf } from "./records";
import { changeInterview } from "./workflow";

/** Asked before the card is made: one candidate is never hired twice. */
export function interviewToHire(city: City, interviewId: unknown): InCity<Interview> {
  const record = interviewsOf(city).find(({ id }) => id === asText(interviewId));
  if (!record) throw new Refusal(404, "Собеседование не найдено");
  if (record.employeeId) throw new Refusal(409, "Сотрудник уже оформлен");
  return { city, record };
}

export function linkHire(author: Author, found: InCity<Interview>, employeeId: string, hiredAt?: string) {
  const firstExitDate = found.record.firstExitDate || hiredAt || calendarDateOf(found.city);
  changeInterview(author, found, { employeeId, status: "completed", firstExitDate }, { action: "interview.hire" });
  return { ok: true, interviewId: found.record.id, employeeId };
}

export function firstDaysOn(city: City, date: string): Offer[] {
  return interviewsOf(city)
    .filter(({ firstExitDate, firstExitAttendance }) => firstExitDate === date && firstExitAttendance !== "no_show")
    .map(({ id, name, employeeId }) => ({
      kind: "hiring",
      candidateId: id,
      employeeId,
      name,
      start: "",
      end: "",
      locationName: "",
    }));
}
