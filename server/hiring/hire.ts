// A held interview becomes an employee's card.
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { findInCities } from "../ground/records";
import { demandCity } from "../ground/rights";
import { type Author, calendarDateOf, type Employee } from "../ground/world";
import { type InCity, type Interview, interviewsOf } from "./records";
import { changeInterview } from "./workflow";

/** Asked before the card is made: one candidate is never hired twice. */
export function interviewToHire({ world, account }: Call, interviewId: unknown): InCity<Interview> {
  const found = findInCities(world, interviewsOf, ({ id }) => id === asText(interviewId), "Собеседование не найдено");
  demandCity(account, found.city);
  if (found.record.employeeId) throw new Refusal(409, "Сотрудник уже оформлен");
  return found;
}

/** They are expected from the day of their card on. A mark from before it says nothing of that, unless they were out already. */
export function linkHire(author: Author, found: InCity<Interview>, { id: employeeId, hiredAt }: Employee) {
  const { id: interviewId, scheduledDate, firstExitDate, firstExitAttendance } = found.record;
  // The card of somebody who comes back may still say when they came for the first time.
  const hiredOn = hiredAt >= scheduledDate ? hiredAt : calendarDateOf(found.city);
  const hasBeenOut = firstExitAttendance === "attended" && firstExitDate >= hiredOn;
  const expected = hasBeenOut ? {} : ({ firstExitDate: hiredOn, firstExitAttendance: "" } as const);
  changeInterview(author, found, { employeeId, status: "completed", ...expected }, { action: "interview.hire" });
  return { ok: true, interviewId, employeeId };
}

/** When the card is deleted: otherwise the candidate could never be hired again. */
export function unlinkHire(call: Call, { id }: Employee): void {
  for (const city of call.world.cities) {
    for (const record of interviewsOf(city).filter(({ employeeId }) => employeeId === id))
      changeInterview(call, { city, record }, { employeeId: "" }, { action: "interview.workflow" });
  }
}
