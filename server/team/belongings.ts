// Everything that names a person. A merge counts and moves exactly this list, so a domain that stores an employee's
// id adds a line here.
import { sumOf } from "../../lib/domain/money";
import { moveLearner } from "../academy/academy";
import { preferredStakes } from "../arena/cabinet";
import { isLive } from "../arena/duel";
import { duelsOf, practicesOf } from "../arena/records";
import { bonusesOf, moveBonuses } from "../bonuses/records";
import { broadcastsOf } from "../broadcasts/records";
import { moveChatPerson } from "../chat/merge";
import { activeRows, knownPlans } from "../day-plan/records";
import { driveOf } from "../documents/records";
import { galleriesOf } from "../galleries/store";
import { tiersOf } from "../gamification/league";
import { type Aim, bonusRulesOf, isSameAim, targetsOf } from "../goals/records";
import { removeWhere } from "../ground/records";
import type { City, Employee, World } from "../ground/world";
import { interviewsOf, leadsOf } from "../hiring/records";
import { unitsOf } from "../inventory/records";
import { moveProgress, progressOf } from "../onboarding/records";
import { personNamed } from "../pay/day-people";
import { duelPostingsOf } from "../pay/postings";
import { knownPayouts, payoutsOf } from "../payroll/records";
import { goalsOf, powerbanksOf } from "../portal/today/records";
import { moveSnapshots } from "../rating/snapshots";
import { registrationsOf } from "../registrations/records";
import { moveAvailability } from "../shifts/availability";
import { moveSlots } from "../shifts/bookings";
import { everySlot } from "../shifts/records";
import { crewRoles } from "../tasks/crew";
import { rulesOf, tasksOf } from "../tasks/records";
import { guardedChecksOf } from "../workday/check-guard";
import { dayOf } from "../workday/days";
import { deliveriesOf } from "../workday/delivery-inbox";
import type { Day, Shift } from "../workday/records";
import { signDay } from "./names";
import { daysNaming, isShiftOf } from "./person-days";
import { seasonalAnswersOf } from "./seasonal";

/** One card's way into another. */
export interface Handover {
  world: World;
  from: Employee;
  to: Employee;
  /** Those that name `from`. */
  days: readonly Day[];
}

interface Belonging {
  /** What the preview calls it. */
  table: string;
  /** Without it the records move along uncounted. */
  count?(handover: Handover): number;
  /** Records that cannot belong to one person. Any of them stops the merge. */
  clashes?(handover: Handover): number;
  /** Without it the records go with another line's. */
  move?(handover: Handover): void;
}

export function handoverOf(world: World, from: Employee, to: Employee): Handover {
  const days = daysNaming(world, from.id);
  // Seeded payouts are made when their month is first asked for, and must exist before they can move.
  for (const { city, date } of days) payoutsOf(city, date.slice(0, 7));
  return { world, from, to, days };
}

/** Records with an `employeeId`. `nameField` is where they repeat the card's name. */
function listed(
  table: string,
  recordsOf: (world: World) => readonly { employeeId?: string }[],
  nameField?: string,
): Belonging {
  const own = ({ world, from }: Handover) => recordsOf(world).filter(({ employeeId }) => employeeId === from.id);
  return {
    table,
    count: (handover) => own(handover).length,
    move(handover) {
      const { id, fullName } = handover.to;
      for (const record of own(handover))
        Object.assign(record, { employeeId: id }, nameField && { [nameField]: fullName });
    },
  };
}

function inCities<Item>(recordsOf: (city: City) => readonly Item[]): (world: World) => Item[] {
  return ({ cities }) => cities.flatMap((city) => recordsOf(city));
}

/** One record for a person: the main card's own stays. */
function keyed<Value>(table: string, mapsOf: (world: World) => Map<string, Value>[]): Belonging {
  return {
    table,
    count: ({ world, from }) => mapsOf(world).filter((map) => map.has(from.id)).length,
    move({ world, from, to }) {
      for (const map of mapsOf(world)) {
        const value = map.get(to.id) ?? map.get(from.id);
        if (value !== undefined) map.set(to.id, value);
        map.delete(from.id);
      }
    },
  };
}

/** One record for a month and a metric: the main card's own stays, so no plan is rewarded twice. */
function aimed(table: string, aimsOf: (city: City) => Aim[]): Belonging {
  const all = listed(table, inCities(aimsOf));
  return {
    ...all,
    move(handover) {
      const { world, from, to } = handover;
      for (const aims of world.cities.map(aimsOf)) {
        const isTaken = (aim: Aim) => aims.some((known) => isSameAim(known, { ...aim, employeeId: to.id }));
        removeWhere(aims, (aim) => aim.employeeId === from.id && isTaken(aim));
      }
      all.move?.(handover);
    },
  };
}

const shifts: Belonging = {
  table: "work_shifts",
  count: ({ days, from }) => sumOf(days, (day) => day.shifts.filter((shift) => isShiftOf(day, shift, from.id)).length),
  // Nobody is paid for referring themselves, so such a day's sums would change.
  clashes: ({ days, from, to }) =>
    sumOf(days, (day) => {
      const referred = day.shifts.filter(({ fields }) => [from.id, to.id].includes(fields.referrer_employee_id ?? ""));
      const byOtherCard = (shift: Shift) => (shift.fields.referrer_employee_id === to.id ? from : to);
      return referred.filter((shift) => !shift.cancelled && isShiftOf(day, shift, byOtherCard(shift).id)).length;
    }),
  move({ days, from, to }) {
    // A day that is opened is no longer read from any kept total.
    for (const { city, date } of days)
      signDay(dayOf(city, date), to, (id, name) => personNamed(city, id, name).employeeId === from.id);
  },
};

const checks: Belonging = {
  table: "photo_checks",
  count: ({ days, from }) => sumOf(days, (day) => day.checks.filter(({ employeeId }) => employeeId === from.id).length),
};

const duels: Belonging = {
  table: "duels",
  count: ({ world, from }) => duelsOf(world).filter(({ sides }) => sides.some(({ key }) => key === from.id)).length,
  /** A duel between the two cards, or a live one of each on one day. */
  clashes({ world, from, to }) {
    const played = duelsOf(world).filter(({ status }) => status !== "cancelled");
    const sides = (id: string) =>
      played.flatMap((duel) => duel.sides.filter(({ key }) => key === id).map(({ date }) => ({ duel, date })));
    return sides(from.id).filter((one) =>
      sides(to.id).some(
        ({ duel, date }) => duel === one.duel || (date === one.date && isLive(duel) && isLive(one.duel)),
      ),
    ).length;
  },
  move({ world, from, to }) {
    for (const duel of duelsOf(world)) {
      if (duel.winnerKey === from.id) duel.winnerKey = to.id;
      for (const side of duel.sides) if (side.key === from.id) Object.assign(side, { key: to.id, name: to.fullName });
    }
  },
};

const plans = inCities(knownPlans);
const planRows = inCities((city) => knownPlans(city).flatMap(({ rows }) => rows));
const plannedPeople = listed("day_plan_rows", planRows, "name");

const dayPlans: Belonging = {
  ...plannedPeople,
  clashes: ({ world, from, to }) =>
    plans(world).filter((plan) => [from, to].every(({ id }) => activeRows(plan).some((row) => row.employeeId === id)))
      .length,
  move(handover) {
    plannedPeople.move?.(handover);
    for (const row of planRows(handover.world)) if (row.mentorId === handover.from.id) row.mentorId = handover.to.id;
  },
};

const candidates = inCities((city) => [...leadsOf(city), ...interviewsOf(city)]);

function recruitedBy({ world, from }: Handover) {
  return candidates(world).filter(({ attribution }) => attribution.recruiterEmployeeId === from.id);
}

/** Recruiters are paid by the candidates that they brought. */
const recruits: Belonging = {
  table: "recruited_candidates",
  count: (handover) => recruitedBy(handover).length,
  move(handover) {
    for (const candidate of recruitedBy(handover)) {
      const { attribution } = candidate;
      // A new revision, so that a form which still shows the old card does not write it back.
      candidate.attribution = {
        ...attribution,
        recruiterEmployeeId: handover.to.id,
        revision: attribution.revision + 1,
      };
    }
  },
};

const powerbanks: Belonging = {
  table: "powerbanks",
  move({ world, from, to }) {
    if (powerbanksOf(world).delete(from.id)) powerbanksOf(world).add(to.id);
  },
};

export const BELONGINGS: readonly Belonging[] = [
  // First: the seeded ones are made from the shifts as they were.
  { table: "rating_snapshots", move: ({ world, from, to }) => moveSnapshots(world, from.id, to.id) },
  shifts,
  checks,
  listed("web_check_outbox", inCities(deliveriesOf)),
  listed("check_guard_events", inCities(guardedChecksOf)),
  listed("payouts", inCities(knownPayouts), "name"),
  { ...listed("bonuses", inCities(bonusesOf)), move: ({ world, from, to }) => moveBonuses(world, from.id, to.id) },
  duels,
  listed("duel_postings", inCities(duelPostingsOf), "name"),
  listed("practices", (world) => practicesOf(world).flatMap(({ players }) => players), "name"),
  listed("galleries", inCities(galleriesOf)),
  listed("broadcast_recipients", (world) => broadcastsOf(world).sent.flatMap(({ recipients }) => recipients), "name"),
  listed("documents", (world) => driveOf(world).documents),
  listed("interviews", inCities(interviewsOf)),
  { ...listed("registrations", inCities(registrationsOf)), count: undefined },
  recruits,
  dayPlans,
  {
    ...listed("shift_slots", inCities(everySlot)),
    move({ world, from, to }) {
      for (const city of world.cities) moveSlots(city, from, to);
    },
  },
  { table: "availability", move: ({ world, from, to }) => moveAvailability(world, from.id, to.id) },
  { ...listed("onboarding", progressOf), move: ({ world, from, to }) => moveProgress(world, from.id, to.id) },
  { table: "academy", move: ({ world, from, to }) => moveLearner(world, from.id, to.id) },
  aimed("goals", targetsOf),
  aimed("goal_rules", bonusRulesOf),
  keyed("own_goals", ({ cities }) => cities.map(goalsOf)),
  // Uncounted: a tier is worked out only when the league is read, which must not outdate a preview.
  { ...keyed("league_tiers", ({ cities }) => cities.map(tiersOf)), count: undefined },
  keyed("preferred_stakes", ({ cities }) => cities.map(preferredStakes)),
  powerbanks,
  listed("equipment", inCities(unitsOf)),
  keyed("seasonal_answers", (world) => [seasonalAnswersOf(world)]),
  listed("tasks", tasksOf),
  listed("task_rules", rulesOf),
  keyed("task_crew", (world) => [crewRoles(world)]),
  { table: "chat", move: ({ world, from, to }) => moveChatPerson(world, from.id, to.id) },
  listed("accounts", ({ accounts }) => accounts, "fullName"),
];
