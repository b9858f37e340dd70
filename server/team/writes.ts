// Creating, correcting, moving and deleting a card.
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { asText } from "../../lib/parse";
import { bonusesOf, carryPendingBonuses, demandBonusesCanFollow, statusOf } from "../bonuses/records";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import type { Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import type { Operation } from "../ground/offline/operation";
import { newId } from "../ground/records";
import { demandInUse, isManagement, namedCity, ownCity } from "../ground/rights";
import { write } from "../ground/route";
import type { Author, City, Employee } from "../ground/world";
import { interviewToHire, linkHire, unlinkHire } from "../hiring/hire";
import { heldUnits } from "../inventory/records";
import { awardsOf } from "../pay/awards";
import { peopleOn } from "../pay/people";
import { knownPayouts } from "../payroll/records";
import { seededPeople } from "../seed/history";
import { adoptBookings, followPerson } from "../shifts/bookings";
import { daysOpened, runningDay } from "../workday/days";
import { formerLevelOn } from "../workday/first-shift";
import { accountsOf, isAtWork, setAccess } from "./access";
import { readCardFields } from "./card-fields";
import { baselineOf, type Card, demandCard, employeeTrail, namedCard, rosterEntry } from "./cards";
import { cityAtWork, followCard } from "./moves";
import { bindTypedName, changePhone, rename } from "./names";
import { photoOf, readCardPhoto } from "./photos";

/** Without an employee while one is being created. */
type Target = { city: City; employee?: Employee };

/**
 * Shared by both offline operations and the guard, so a client meets the same code whether a
 * conflict arises at once or on a later delivery.
 */
const CONFLICT = "EMPLOYEE_CONFLICT";

const baselineOfTarget = ({ city, employee }: Target) => (employee ? baselineOf({ city, employee }) : null);

const lastChangeOf = ({ employee }: Target, call: Call) =>
  employee ? employeeTrail.lastChange(call, employee.id) : {};

const OFFLINE: Operation<Target>[] = [
  {
    name: "employee.edit",
    // The two conditions are opposites, so a command to this address is either an edit or a
    // creation, depending on whether it brings an id.
    when: ({ id }) => Boolean(id),
    entityKey: ({ employee }) => employee?.id ?? "",
    baseline: baselineOfTarget,
    lastChange: lastChangeOf,
    conflictCode: CONFLICT,
  },
  {
    name: "employee.create",
    when: ({ id }) => !id,
    // It stands on the roster that was open, which need not be that of the new card's city.
    city: (_target, { input }) => asText(input.expectedCity),
    // A new card has no id to be queued under, so the roster it was added on stands in for one.
    entityKey: (_target, { input }) => `employees:${asText(input.expectedCity)}`,
    baseline: null,
    // The reply's id leads to the card just created, whose baseline later edits can build on.
    created: ({ id }, { world }) => baselineOf(demandCard(world, id)),
    conflictCode: CONFLICT,
  },
];

export function addEmployee(
  author: Author,
  city: City,
  fields: ReturnType<typeof readCardFields>,
  picture?: Upload,
): Card {
  const photo = picture && photoOf(author.world, picture);
  const employee = { ...fields, id: newId(author.world), camera: "", photo };
  // Done while the newcomer is not yet on the roster. move keeps the same order and binds the name
  // in both cities before the card changes lists.
  bindTypedName(city, employee.fullName);
  city.employees.push(employee);
  adoptBookings(city, employee);
  employeeTrail.created(author, { city, employee }, { action: "employee.create" });
  return { city, employee };
}

function leave({ city, employee }: Card): void {
  // The employee must be on this city's list: for one who is not, indexOf gives -1 and splice
  // would take off the last person instead.
  city.employees.splice(city.employees.indexOf(employee), 1);
  raiseCursor(city.world, city);
}

/** Past shifts stay in the city where they were worked. */
function move(card: Card, to: City): void {
  for (const city of [card.city, to]) bindTypedName(city, card.employee.fullName);
  // Needs the card still pointing at the old city, so it runs before card.city is replaced below.
  carryPendingBonuses(card, to);
  leave(card);
  to.employees.push(card.employee);
  const from = card.city;
  // Changes the card that the caller holds, so the reply built from it afterwards shows the new
  // city. The old one was kept in "from" for followCard.
  card.city = to;
  followCard(card, from);
}

function updateEmployee(call: Call, card: Card, picture: Upload | undefined): Card {
  const { employee } = card;
  // A page from before a release does not send the fields that are younger.
  const next = readCardFields({ ...baselineOf(card).rows, ...call.input }, employee);
  // An edit that names no city stays where the card is.
  const city = ownCity(call, call.input.city ?? card.city.code);
  // Whoever is still in an archived city can be moved on or let go, and nothing else.
  if (city !== card.city || next.status === "active") demandInUse(city);
  // Stands before the first change, so a move that the pending bonuses cannot follow is refused
  // with the card untouched.
  demandBonusesCanFollow(card, city);
  const isDismissed = next.status === "fired";
  // Needed only when the city changes or somebody is dismissed or taken back. A dismissed person
  // is followed to no city at all, hence undefined.
  if (city !== card.city || isDismissed !== (employee.status === "fired"))
    followPerson(call, employee.id, isDismissed ? undefined : city);
  // The action is worked out before the callback runs. Inside it, move replaces card.city and the
  // comparison would no longer tell a move from an update.
  employeeTrail.changed(call, card, { action: city === card.city ? "employee.update" : "employee.move" }, () => {
    rename(card, next.fullName);
    changePhone(card, next.phone);
    if (city !== card.city) move(card, city);
    // An edit of somebody who stays active does not give back an access that was closed by hand.
    if (next.status !== "active") setAccess(card, "closed");
    else if (employee.status !== "active") setAccess(card, "open");
    // Comes last because the access check above still needs the former status. Without a picture
    // the last argument is undefined, which Object.assign skips.
    Object.assign(employee, next, picture && { photo: photoOf(call.world, picture) });
  });
  return card;
}

/** In any city: the person may have been moved. */
function hasWorkOrMoney({ city: { world }, employee }: Card): boolean {
  const isTheirs = ({ employeeId }: { employeeId: string }) => employeeId === employee.id;
  // One hit in one city is enough: an active seeded record, a payout or award, a bonus still
  // waiting, or presence on an opened day. A bonus that was turned down does not count by itself.
  return world.cities.some(
    (city) =>
      seededPeople(city).some(({ id, status }) => id === employee.id && status === "active") ||
      [...knownPayouts(city), ...awardsOf(city)].some(isTheirs) ||
      bonusesOf(city).some((bonus) => isTheirs(bonus) && statusOf(bonus) === "pending") ||
      daysOpened(city).some(({ date }) => peopleOn(city, date).some(isTheirs)),
  );
}

export const cardWrites = [
  write("POST /api/employees", {
    who: isManagement,
    // With an id the target is an existing card, without one just the city. The later steps tell
    // edit from creation by whether employee is there.
    find: (call): Target => (call.input.id ? namedCard(call) : namedCity(call)),
    offline: OFFLINE,
    settlesDebts: true,
    // Compares the card as the sender last saw it with its present state. A creation, or an edit
    // that sends no expectedCurrent, goes through without this check.
    guard(call, target) {
      const { expectedCurrent } = call.input;
      if (!target.employee || !expectedCurrent || isCanonicallyEqual(expectedCurrent, baselineOfTarget(target))) return;
      throw conflict("Запись изменена на сервере. Сверь данные и повтори", {
        code: CONFLICT,
        ...lastChangeOf(target, call),
      });
    },
    prepare: ({ input: { photos } }) => readCardPhoto(photos),
    apply(call, { city, employee }, picture) {
      // Only for a new card. updateEmployee has its own, milder rule, because somebody in an
      // archived city may still be moved or dismissed.
      if (!employee) demandInUse(city);
      // Looked up before any card is touched, so a candidate who cannot be hired leaves no new
      // card behind.
      const interview = call.input.interviewId ? interviewToHire(call, call.input.interviewId) : undefined;
      // Remembered now because updateEmployee changes this same object. After a change from SSH to
      // PRO the old value could not be read from it any more.
      const level = employee?.level;
      const card = employee
        ? updateEmployee(call, { city, employee }, picture)
        : addEmployee(call, city, readCardFields(call.input), picture);
      const hiringLink = interview && linkHire(call, interview, card.employee);
      // Right after a move this may still be another city than the card's. The reply then names it
      // in finishesIn, and levelToday is read from that city's running day.
      const atWork = cityAtWork(card);
      return {
        ok: true,
        id: card.employee.id,
        employee: rosterEntry(card),
        hiringLink,
        ...(atWork !== card.city && { finishesIn: atWork.title }),
        levelToday:
          employee && employee.level !== level ? formerLevelOn(runningDay(call.world, atWork), employee) : undefined,
      };
    },
  }),
  write("DELETE /api/employees/:id", {
    who: isManagement,
    find: namedCard,
    apply(call, card) {
      // Work and money are checked first, so somebody with both shifts and equipment is told to
      // use the dismissed status, not to return the unit.
      if (hasWorkOrMoney(card))
        throw new Refusal(422, "У сотрудника есть выходы или выплаты. Вместо удаления поставь статус «Уволен»");
      // Nobody would know any more who has it.
      if (heldUnits(call.world, card.employee.id).length)
        throw new Refusal(422, "Техника числится за сотрудником. Сначала прими возврат");
      employeeTrail.removed(call, card, { action: "employee.delete" });
      // Access and the hiring link are settled while the card is still on its roster. Undoing the
      // link lets the candidate be hired again.
      setAccess(card, "closed");
      unlinkHire(call, card.employee);
      leave(card);
      return { ok: true };
    },
  }),
  write("POST /api/employees/:id/revoke-access", {
    who: isManagement,
    find: namedCard,
    settlesDebts: true,
    apply(call, card) {
      employeeTrail.changed(call, card, { action: "employee.revoke_access" }, () => setAccess(card, "closed"));
      return { ok: true };
    },
  }),
  write("POST /api/employees/:id/open-access", {
    who: isManagement,
    find: namedCard,
    apply(call, card) {
      // Opening needs an existing login and a person who is at work. Each case has its own
      // refusal, since a different step helps in each.
      if (!accountsOf(card).length) throw new Refusal(422, "Входа ещё нет: сначала нужен логин");
      if (!isAtWork(card)) throw new Refusal(422, "Этот человек сейчас не работает: сначала верни его в команду");
      employeeTrail.changed(call, card, { action: "employee.open_access" }, () => setAccess(card, "open"));
      return { ok: true };
    },
  }),
];
