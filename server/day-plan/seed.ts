/*
 * Makes the first plan of a city for a date, which `planOf` then keeps. The day's live shifts are
 * mirrored first; the absentee and tomorrow's rows are added after them, because those steps look
 * at the rows already there. Revision, first-day share and approval come last, as they are worked
 * out from the finished roster. A date that ends up with no rows stays an empty plan at revision
 * 0.
 */
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { HOUR_MS } from "../../lib/durations";
import { twoDigits } from "../../lib/text";
import type { City } from "../ground/world";
import { randomFor } from "../seed/random";
import { type Day, liveShifts } from "../workday/records";
import { seedDay } from "../workday/seed/days";
import { USUAL_PLANS } from "../workday/seed/scripts";
import { contentHash } from "./approval";
import { activeRows, addRow, emptyPlan, isFirstDay, type Plan } from "./records";

/** By the city's place in the network. Its today cannot be closed until the absentee is taken out. */
const CITY_WITH_ABSENTEE = 2;
const HOURS = [
  ["11:30", "16:30"],
  ["11:00", "16:00"],
  ["12:00", "17:00"],
  ["14:00", "19:00"],
  ["16:00", "21:00"],
] as const;

/**
 * Roubles to minor units at the city's scale: 4000 becomes 400000 at scale 1 and 800000 at scale
 * 2.
 */
const inMinor = ({ seed }: City, roubles: number) => roubles * seed.moneyScale * 100;
const activeTeam = ({ seed }: City) => seed.team.filter(({ status }) => status === "active");

function usualEnd(start: string): string {
  // `parseInt` stops at the colon, and the minutes are kept as they are. A start before 15 gets
  // eight hours, a later one four: "11:30" ends at "19:30", "16:00" at "20:00", and "20:00" wraps
  // past midnight to "00:00".
  const hour = Number.parseInt(start, 10);
  return twoDigits((hour + (hour < 15 ? 8 : 4)) % 24) + start.slice(2);
}

/**
 * A shift still without an end gets the usual one. Its plan is in whole units and the row's target
 * in minor ones, hence the factor of 100.
 */
function mirrorShifts(plan: Plan, day: Day): void {
  for (const { fields } of liveShifts(day)) {
    addRow(plan, {
      employeeId: fields.employee_id,
      roleKind: fields.level_code === "P" ? "pd" : "employee",
      start: fields.start_time,
      end: fields.end_time || usualEnd(fields.start_time),
      locationName: fields.location_name,
      targetMinor: fields.plan * 100,
      mentorId: fields.trainee_employee_id,
    });
  }
}

function addAbsentee(plan: Plan): void {
  const { city, rows } = plan;
  // The first active member without a row. This relies on the shifts having been mirrored already;
  // if everybody has one, nobody is added.
  const absent = activeTeam(city).find(({ id }) => !rows.some(({ employeeId }) => employeeId === id));
  if (!absent) return;
  const [start, end] = HOURS[0];
  const locationName = city.seed.points[0] ?? "";
  addRow(plan, { employeeId: absent.id, start, end, locationName, targetMinor: inMinor(city, 4000) });
}

function planTomorrow(plan: Plan): void {
  const { city, date } = plan;
  // Keyed by city and date, so the picks do not depend on which other plans were made before.
  const random = randomFor(`${city.code} ${date} plan`);
  const team = activeTeam(city).filter(({ level }) => level !== "P");
  // One fewer than the first number of `shiftsPerDay`: with 4 there, at most three people are
  // planned.
  for (const { id, level } of team.slice(0, city.seed.shiftsPerDay[0] - 1)) {
    const [start, end] = random.pick(HOURS);
    const targetMinor = inMinor(city, USUAL_PLANS[level] ?? 4000);
    addRow(plan, { employeeId: id, start, end, locationName: random.pick(city.seed.points), targetMinor });
  }
}

/** A first day with a mentor, a name without a card, and a first day that hiring has moved. */
function addHomeCases(plan: Plan): void {
  const { city, date, rows } = plan;
  // Taken before anything is added, so the mentors are the first two people already planned. With
  // fewer rows the mentor stays empty.
  const [mentor, secondMentor] = rows;
  const firstDay = { roleKind: "pd", start: "14:00", end: "19:00", targetMinor: inMinor(city, 2500) } as const;
  addRow(plan, {
    ...firstDay,
    candidateId: "seed-1",
    name: "Лев Карпов",
    locationName: mentor?.locationName ?? "",
    mentorId: mentor?.employeeId ?? "",
  });
  addRow(plan, { name: "Кирилл с набережной", start: "16:00", end: "21:00", note: "Уточнить фамилию" });
  addRow(plan, {
    ...firstDay,
    candidateId: "seed-2",
    name: "Ника Фролова",
    mentorId: secondMentor?.employeeId ?? "",
    review: { label: "Выход изменился в Найме", targetDate: addDaysIso(date, 1) },
  });
}

/** Days that were worked mirror their shifts, tomorrow is planned, and every later day is empty. */
export function seedPlan(city: City, date: string): Plan {
  const { today, index } = city.seed;
  const plan = emptyPlan(city, date);
  const day = seedDay(city, date);
  const isHome = index === 0;
  mirrorShifts(plan, day);
  if (date === today && index === CITY_WITH_ABSENTEE) addAbsentee(plan);
  if (date === addDaysIso(today, 1)) {
    planTomorrow(plan);
    if (isHome) addHomeCases(plan);
  }
  // Nothing to count or approve, so the plan keeps revision 0 and has no first-day share.
  if (!plan.rows.length) return plan;

  plan.revision = 1;
  const firstDays = activeRows(plan).filter(isFirstDay);
  // At scale 1 the two first days of `addHomeCases` give a count of 2 and 2 × 250000 = 500000. The
  // row that is only a name is not among them.
  plan.firstDay = { count: firstDays.length, amountMinor: sumOf(firstDays, ({ targetMinor }) => targetMinor) };
  const regional = city.world.accounts.find(({ login }) => login === "regional");
  if (date === today && isHome && regional) {
    // Hashed only after the rows, the revision and the first-day share are set, so that the
    // approval is of the plan as it is returned.
    const contentSha256 = contentHash({ city, plan, day });
    plan.approval = { contentSha256, byUid: regional.id, at: city.world.startedAt - HOUR_MS };
  }
  return plan;
}
