// An employee's card: where it is found, what the client is told of it, and the trail of its changes.
import type { EmployeeBaseline, EmployeeFields, RosterEmployee } from "../../contracts/team";
import { EMPLOYEE_CONTRACT } from "../../lib/domain/employees";
import { isLevelUndecided } from "../../lib/domain/levels";
import { formatPhone } from "../../lib/domain/phone";
import { asText } from "../../lib/parse";
import { learningOf } from "../academy/academy";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { Refusal } from "../ground/http";
import { isManagement, type Right, seesCity } from "../ground/rights";
import type { City, Employee, World } from "../ground/world";
import { heldUnits } from "../inventory/records";
import { firstShiftDate } from "../workday/first-shift";
import { signInOf } from "./access";
import { mainIdOf } from "./aliases";

/**
 * The city comes along because the card is found through that city's list and its code is part of
 * the fields. After a move, a `Card` taken earlier still points to the old city.
 */
export interface Card {
  city: City;
  employee: Employee;
}

/**
 * Management alone is not enough: one of the three rights is needed too. `Boolean` turns a right
 * that is not set into a plain false.
 */
export const seesAnalytics: Right = (account) => {
  const { can_view_all, can_approve, is_admin } = account.rights;
  return isManagement(account) && Boolean(can_view_all || can_approve || is_admin);
};

/** In whichever city the person is now: their past shifts stay where they were worked. */
export function cardOf(world: World, employeeId: string): Card | undefined {
  // The first match wins, so an id must stand in one city's list at a time.
  for (const city of world.cities) {
    const employee = city.employees.find(({ id }) => id === employeeId);
    if (employee) return { city, employee };
  }
  return undefined;
}

export function demandCard(world: World, id: unknown): Card {
  const card = cardOf(world, asText(id));
  if (!card) throw new Refusal(404, "Сотрудник не найден");
  return card;
}

/** A route's `find` where the call names its employee by `id`. Whoever leads the city hears what a card was merged into. */
export function namedCard({ world, account, input }: Call): Card {
  // `mainIdOf` follows a chain to its end: if A was merged into B and B into C, naming A finds C.
  const id = asText(input.id);
  const main = cardOf(world, mainIdOf(world, id));
  // An id that is no alias comes back unchanged and is looked up as usual. Callers who are not
  // management, or who do not see the main card's city, take the same path, so the answer tells
  // them nothing of the merge.
  if (!main || main.employee.id === id || !isManagement(account) || !seesCity(account, main.city))
    return demandCard(world, id);
  const { fullName, phone } = main.employee;
  // An empty part is dropped, so a card without a phone leaves no trailing comma.
  const named = [fullName, formatPhone(phone)].filter(Boolean).join(", ");
  throw conflict(`Эту карточку объединили с другой: теперь это «${named}»`, { code: "EMPLOYEE_MERGED" });
}

/**
 * The baseline, the roster entry and the audit trail all build on this, so a field added here
 * reaches all three and changes every card's baseline. A missing VK id becomes null, because JSON
 * would drop an undefined key.
 */
function fieldsOf({ city, employee }: Card): EmployeeFields {
  return {
    city: city.code,
    full_name: employee.fullName,
    level_code: employee.level,
    status: employee.status,
    phone: employee.phone,
    telegram: employee.telegram,
    vk_user_id: employee.vkUserId ?? null,
    hired_at: employee.hiredAt,
    birth_date: employee.birthDate,
    doc_expiry: employee.docExpiry,
  };
}

/**
 * Holds the values themselves, not a digest. The city is among them, so moving a card changes its
 * baseline as well.
 */
export function baselineOf(card: Card): EmployeeBaseline {
  return { employeeContract: EMPLOYEE_CONTRACT, rows: { id: card.employee.id, ...fieldsOf(card) } };
}

export function rosterEntry(card: Card): RosterEmployee {
  const { id, camera, photo } = card.employee;
  // Version 0 stands for no photo.
  const picture = { has_avatar: Boolean(photo), avatar_version: photo?.version ?? 0 };
  const equipment = heldUnits(card.city.world, id).map(({ kind, name, serial }) => ({ kind, name, serial }));
  const academy = learningOf(card.city, id);
  // The first shift is looked up only while the level is undecided. Otherwise this is false, and
  // spreading it adds no key.
  const first = isLevelUndecided(card.employee.level) && { first_shift_date: firstShiftDate(card.city.world, id) };
  const more = { camera, equipment, ...picture, academy, sign_in: signInOf(card) };
  return { id, ...fieldsOf(card), ...first, ...more, _offlineCurrent: baselineOf(card) };
}

export const employeeTrail = auditTrail<Card>({
  entity: "employee",
  right: isManagement,
  describe(card) {
    const { id, fullName, photo, vkUserId } = card.employee;
    // The closed state lives on the account, not on the employee. It is looked up here so that
    // closing a sign-in shows among the described fields although the card itself stays as it was.
    const accessClosed = card.city.world.accounts.some((account) => account.employeeId === id && account.isClosed);
    return {
      id,
      city: card.city,
      fields: {
        ...fieldsOf(card),
        vk: vkUserId ?? "",
        homeCity: card.city.title,
        avatar_version: photo?.version ?? 0,
        accessClosed,
      },
      target: { route: "team", employeeId: id, employeeName: fullName },
    };
  },
});
