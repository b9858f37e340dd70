// Last, this and next week. Who has confirmed is who the seeded day plans hold, so that opening a plan adds nobody.
import type { ShiftTemplateCell } from "../../contracts/shifts";
import { mondayOf, weekdayIndex } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { datesOfWeek, REQUESTED, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { twoDigits } from "../../lib/text";
import { seedPlan } from "../day-plan/seed";
import type { City, Employee } from "../ground/world";
import { type Random, randomFor } from "../seed/random";
import type { Slot, Template } from "./records";

/**
 * What a day's generator decides by itself. seedSlots adds the id, date and revision at the end.
 */
type Booking = Pick<Slot, "time" | "name" | "phone" | "status" | "employeeId">;

/**
 * Repeating a value in these lists makes it a likelier pick: 11:00 fills two of the seven entries
 * here.
 */
const USUAL_TIMES = ["11:00", "11:00", "12:00", "12:30", "14:00", "16:00", "18:00"];
const CAME = ["confirmed", "confirmed", "confirmed", "confirmed", "confirmed", "early", "promo"];
const STILL_CALLED = ["no_answer1", "confirmed", "confirmed", "callback", "confirmed", "confirmed"];
const NOT_CALLED_YET = ["prearrange", "prearrange", "prearrange", "callback", "no_answer1"];
/**
 * Weekdays count from Monday as 0.
 */
const [TUESDAY, FRIDAY, SATURDAY, SUNDAY] = [1, 4, 5, 6];

/**
 * Every time is combined with every weekday: three days and three times give nine cells, each with
 * the same capacity.
 */
function cells(weekdays: number[], times: string[], capacity: number): ShiftTemplateCell[] {
  return times.flatMap((slotTime) => weekdays.map((weekday) => ({ weekday, slotTime, capacity })));
}

/**
 * Ten cells with 17 places: two people at 13:00 on seven days, and one more at 17:00 from Friday
 * to Sunday. It is a function so that the template and each week's norm get arrays of their own.
 */
const usualWeek = () => [...cells([0, 1, 2, 3, 4, 5, 6], ["13:00"], 2), ...cells([4, 5, 6], ["17:00"], 1)];
const nextMonday = ({ seed }: City) => addDaysIso(mondayOf(seed.today), 7);

export function seedTemplates({ id, seed }: City): Template[] {
  if (!seed.points.length) return [];
  const holidays = cells([FRIDAY, SATURDAY, SUNDAY], ["11:30", "15:00", "19:00"], 3);
  return [
    {
      id: `t${id}-1`,
      name: "Обычная неделя",
      note: "Днём двое, в выходные ещё один вечером",
      cells: usualWeek(),
      revision: 1,
    },
    { id: `t${id}-2`, name: "Праздничные выходные", note: "", cells: holidays, revision: 1 },
  ];
}

/**
 * Last week has seeded slots but no norm, and so has no open cells. A city without points has
 * neither.
 */
export function seedNorm(city: City, monday: string): ShiftTemplateCell[] {
  const isPlanned = city.seed.points.length > 0 && [mondayOf(city.seed.today), nextMonday(city)].includes(monday);
  return isPlanned ? usualWeek() : [];
}

function booking({ id, fullName, phone }: Employee, time: string, status: string): Booking {
  return { employeeId: id, name: fullName, phone, time, status };
}

/** The last three of a team are never booked, so that somebody is without shifts. */
function bookable({ seed }: City): Employee[] {
  // With three active people or fewer the list is empty, and callers have to cope with that.
  return seed.team.filter(({ status }) => status === "active").slice(0, -3);
}

/**
 * For days up to tomorrow: whoever has a row in the seeded plan is booked at a time that fits its
 * start, and one person who is not in the plan may be added with a status that does not confirm.
 */
function plannedDay(city: City, date: string, random: Random): Booking[] {
  const { team, today } = city.seed;
  const { rows } = seedPlan(city, date);
  const planned = team.flatMap((person) => {
    const start = rows.find(({ employeeId }) => employeeId === person.id)?.start;
    if (start === undefined) return [];
    // Takes the latest shift time that is not after the start, which relies on SHIFT_TIMES being
    // in ascending order and on HH:MM comparing correctly as text. A start before the first of
    // them falls back to 11:00.
    const time = SHIFT_TIMES.findLast((each) => each <= start) ?? "11:00";
    return booking(person, time, random.pick(date > today ? STILL_CALLED : CAME));
  });
  const absent = bookable(city).find(({ id }) => !planned.some(({ employeeId }) => employeeId === id));
  // Past days get an absentee only where the weekday index divides by 3: Monday, Thursday and
  // Sunday. Today and tomorrow get one whenever somebody is left over.
  if (!absent || (date < today && weekdayIndex(date) % 3)) return planned;
  return [...planned, booking(absent, "15:00", date < today ? random.pick(["no_show", "rescheduled"]) : "no_answer")];
}

function laterDay(city: City, date: string, random: Random): Booking[] {
  const weekday = weekdayIndex(date);
  const usual = weekday === SATURDAY ? 2 : city.seed.shiftsPerDay[0];
  // Cutting a shuffled list, instead of drawing a person for each shift, keeps anybody from being
  // booked twice on one day. Sundays stay empty.
  return random
    .shuffled(bookable(city))
    .slice(0, weekday === SUNDAY ? 0 : usual)
    .map((person) => booking(person, random.pick(USUAL_TIMES), random.pick(NOT_CALLED_YET)));
}

/**
 * Today gets a booking without an employeeId. Next Tuesday gets an unanswered request, in the city
 * whose team has the photographer account's employee. 13:00 is not among USUAL_TIMES, so it cannot
 * clash with a booking that laterDay gives the same person.
 */
function specialCases(city: City, date: string): Booking[] {
  const { today, team } = city.seed;
  if (date === today) return [{ employeeId: "", name: "Марат Исаев", phone: "", time: "19:00", status: "prearrange" }];
  const photographer = city.world.accounts.find(({ login }) => login === "photographer");
  const asker = team.find(({ id }) => id === photographer?.employeeId);
  return asker && date === addDaysIso(nextMonday(city), TUESDAY) ? [booking(asker, "13:00", REQUESTED)] : [];
}

/**
 * Three whole weeks, 21 dates. everySlot walks them to fill in the days that nobody has opened.
 */
export function seededDates({ seed }: City): string[] {
  if (!seed.points.length) return [];
  return [-7, 0, 7].flatMap((days) => datesOfWeek(addDaysIso(mondayOf(seed.today), days)));
}

export function seedSlots(city: City, date: string): Slot[] {
  const { today } = city.seed;
  if (!seededDates(city).includes(date)) return [];
  // Seeded by city and date, so a day comes out the same in whatever order the days are first
  // read.
  const random = randomFor(`${city.code} ${date} slots`);
  const usual = date <= addDaysIso(today, 1) ? plannedDay(city, date, random) : laterDay(city, date, random);
  // The number in the id is the position in the list, so special cases come last and do not shift
  // the ids of the usual bookings.
  return [...usual, ...specialCases(city, date)].map((each, index) => ({
    ...each,
    id: `s${city.id}-${date.replaceAll("-", "")}-${twoDigits(index + 1)}`,
    date,
    revision: 1,
  }));
}
