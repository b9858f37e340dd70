// Shifts, checks and payouts carry a person's name beside the id, and some only the name; who is to be called has a phone there.
// They follow the card.
import type { WorkShiftFields } from "../../contracts/workday-api";
import { nameKey } from "../../lib/domain/checks";
import { waPhone } from "../../lib/domain/phone";
import { raiseCursor } from "../ground/live-cursor";
import type { City, Employee } from "../ground/world";
import { employeeIdOf, personNamed } from "../pay/day-people";
import { placesBeside } from "../pay/people";
import { divideSharedPayouts } from "../payroll/namesakes";
import { knownPayouts } from "../payroll/records";
import { seededPeople } from "../seed/history";
import { adoptBookings } from "../shifts/bookings";
import { bookedEmployee, knownSlots } from "../shifts/records";
import { daysOpened } from "../workday/days";
import type { Day } from "../workday/records";
import { storeShiftFields } from "../workday/shift-fields";
import { accountsOf } from "./access";
import { mainIdOf } from "./aliases";
import type { Card } from "./cards";

type IsTheirs = (employeeId: string, name: string) => boolean;

export function signDay(day: Day, { id, fullName }: Pick<Employee, "id" | "fullName">, isTheirs: IsTheirs): void {
  for (const shift of day.shifts) {
    const { fields } = shift;
    const next: WorkShiftFields = {
      ...fields,
      ...(isTheirs(fields.employee_id, fields.employee_name) && { employee_id: id, employee_name: fullName }),
      ...(isTheirs(fields.trainee_employee_id, fields.trainee_name) && {
        trainee_employee_id: id,
        trainee_name: fullName,
      }),
      ...(isTheirs(fields.referrer_employee_id ?? "", "") && { referrer_employee_id: id }),
    };
    if (JSON.stringify(next) === JSON.stringify(fields)) continue;
    // A new revision, so that a window which still shows the old name does not write it back.
    day.revision += 1;
    storeShiftFields(day, shift, next);
    raiseCursor(day.city.world, day.city);
  }
  for (const check of day.checks) {
    if (isTheirs(check.employeeId, check.employeeName))
      Object.assign(check, { employeeId: id, employeeName: fullName });
  }
}

/** Writes the card's id and that name on all that counts as this person's in the city. No sum changes. */
function signRecords(city: City, id: string, fullName: string): void {
  const isTheirs: IsTheirs = (employeeId, name) => personNamed(city, employeeId, name).employeeId === id;
  for (const day of daysOpened(city)) signDay(day, { id, fullName }, isTheirs);
  for (const payout of knownPayouts(city)) {
    if (isTheirs(payout.employeeId, payout.name)) Object.assign(payout, { employeeId: id, name: fullName });
  }
  for (const slot of knownSlots(city)) {
    // Not for a card that was left: the booking is for whoever comes back on a new one.
    if (bookedEmployee(city, slot) === id) Object.assign(slot, { employeeId: id, name: fullName });
  }
  // The days that nobody has opened are made from these.
  for (const person of seededPeople(city)) if (person.id === id) person.fullName = fullName;
}

/** Before a name leaves a city or gets a namesake there: what was only typed would then be nobody's. */
export function bindTypedName(city: City, name: string): void {
  const card = city.employees.find(({ fullName }) => nameKey(fullName) === nameKey(name));
  if (card) signRecords(city, card.id, card.fullName);
}

/**
 * Whether somebody else is known by that name where this person works or has worked. Whoever took it would have what stands there
 * without a card: shifts, payouts, bookings.
 */
export function isOthersName({ city, employee }: Card, fullName: string): boolean {
  const { world } = city;
  const isOthers = (id: string, name: string) =>
    nameKey(name) === nameKey(fullName) && mainIdOf(world, id) !== employee.id;
  const home = world.cities.filter(({ employees }) => employees.includes(employee));
  return [city, ...home, ...placesBeside(city, employee.id)].some(
    (place) =>
      [...place.employees, ...seededPeople(place)].some((other) => isOthers(other.id, other.fullName)) ||
      [...knownPayouts(place), ...knownSlots(place)].some((known) => isOthers(known.employeeId, known.name)) ||
      daysOpened(place).some(({ shifts }) =>
        shifts.some(
          ({ fields }) =>
            isOthers(fields.employee_id, fields.employee_name) ||
            isOthers(fields.trainee_employee_id, fields.trainee_name),
        ),
      ),
  );
}

export function rename(card: Card, fullName: string): void {
  const { city, employee } = card;
  if (fullName === employee.fullName) return;
  bindTypedName(city, fullName);
  for (const anywhere of city.world.cities) {
    divideSharedPayouts(anywhere, employee.fullName);
    signRecords(anywhere, employee.id, fullName);
  }
  employee.fullName = fullName;
  adoptBookings(city, employee);
  for (const account of accountsOf(card)) account.fullName = fullName;
}

/** Whoever calls takes the phone from the booking or the shift. One that somebody has typed there instead of the card's stays. */
export function changePhone({ city, employee }: Card, phone: string): void {
  if (!phone || phone === employee.phone) return;
  const isFromCard = (known: string) => waPhone(known) === waPhone(employee.phone);
  for (const anywhere of city.world.cities) {
    for (const slot of knownSlots(anywhere)) {
      if (isFromCard(slot.phone) && bookedEmployee(anywhere, slot) === employee.id)
        Object.assign(slot, { employeeId: employee.id, phone });
    }
    for (const day of daysOpened(anywhere).filter(({ closedWith }) => !closedWith)) {
      for (const shift of day.shifts) {
        if (!isFromCard(shift.fields.phone) || employeeIdOf(anywhere, shift.fields) !== employee.id) continue;
        day.revision += 1;
        storeShiftFields(day, shift, { ...shift.fields, phone });
        raiseCursor(city.world, anywhere);
      }
    }
    // The days that nobody has opened are made from these.
    for (const person of seededPeople(anywhere)) if (person.id === employee.id) person.phone = phone;
  }
}
