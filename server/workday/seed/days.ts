import { BUSINESS_DAY_START_HOUR, cityWallClockToMs } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { HOUR_MS } from "../../../lib/durations";
import { DEFAULT_CITY } from "../../../lib/settings";
import { twoDigits } from "../../../lib/text";
import { seededProducts } from "../../addon-products/records";
import { recordOnSecondCard } from "../../duplicates/seed";
import type { City, Employee } from "../../ground/world";
import { daysBack, firstDayOf, isIdle } from "../../seed/history";
import { type Random, randomFor } from "../../seed/random";
import { addCheck, addShift, type Day, emptyDay, fieldsOfEmployee, nextId, type Shift, saleLine } from "../records";
import { addPay, closeSeededDay } from "./past";
import { at, FIRST_START, homeEvening, randomShift, SCRIPTED_NOW, type ShiftScript } from "./scripts";
import { leaveTraces, letOneRise } from "./traces";

const DAY_MINUTES = 24 * 60;
const DAY_START = BUSINESS_DAY_START_HOUR * 60;
/** Nobody shoots later, also where the day is not closed yet. */
const LAST_CHECK = at("22:00");
/** The default city's people up to this place are left as its script has them, with or without a shift. */
const SCRIPTED_TEAM = 14;
const CITY_WITH_DELETED_SHIFT = 1;
const TOMORROW_PER_SHIFT = 7000;
const SOURCES = ["telegram", "telegram", "telegram", "telegram", "telegram", "vk", "vk", "manual"];

/** The minute of the business date at which a clock stands. */
function minuteAt(time: string): number {
  return at(time) + (at(time) < DAY_START ? DAY_MINUTES : 0);
}

function clock(minute: number): string {
  return `${twoDigits(Math.floor(minute / 60) % 24)}:${twoDigits(minute % 60)}`;
}

/** Uneven amounts in steps of 50 that add up to the total. */
function splitAmount(random: Random, total: number, count: number): number[] {
  let left = total;
  return Array.from({ length: count }, (_unused, index) => {
    const even = left / (count - index);
    const amount = index === count - 1 ? left : Math.round((even * random.between(65, 135)) / 100 / 50) * 50;
    left -= amount;
    return amount;
  });
}

function playAddons(day: Day, shift: Shift, script: ShiftScript, part: number): void {
  for (const [place, issued, scriptedSold] of script.addons ?? []) {
    const product = seededProducts(day.city)[place];
    if (!product) continue;
    shift.issued.set(product.id, issued);
    const sold = Math.round(scriptedSold * part);
    const lines = [saleLine(product, sold, product.recommended_price_minor * sold)];
    if (sold) shift.sales.push({ id: nextId(day), lines, corrections: [] });
  }
}

/**
 * Adds the shift as it is by now, and answers its checks: they are added later, in the order of their times. What is
 * scripted for a later minute has not happened yet, and somebody who is still out has gone on since the script.
 */
function playShift(random: Random, day: Day, script: ShiftScript, now: number) {
  const { moneyScale } = day.city.seed;
  const { start, end = Number.POSITIVE_INFINITY, checkCount, shortfall = 0, movesTo, doubleCheck } = script;
  const goesOn = Math.max(0, Math.min(now, LAST_CHECK) - SCRIPTED_NOW);
  const lastCheck = script.lastCheck + (script.end || !checkCount ? 0 : goesOn);
  const amounts = splitAmount(random, script.takings + shortfall, checkCount);
  const gap = (lastCheck - start) / checkCount;
  const all = amounts.map((amount, later) => {
    const earlier = later && gap * (later + random.between(-40, 40) / 100);
    return { amount, at: Math.round(lastCheck - earlier), isDouble: false };
  });
  const checks = all.filter((check) => check.at <= now);
  const isWhole = checks.length === all.length;
  const shift = addShift(day, fieldsOfEmployee(script.employee));
  Object.assign(shift.fields, {
    location_name: script.point,
    start_time: clock(start),
    end_time: end <= now ? clock(end) : "",
    plan: script.plan * moneyScale,
    obzvon: Math.round((script.plan * 1.1) / 500) * 500 * moneyScale,
    revenue: (sumOf(checks, ({ amount }) => amount) - (isWhole ? shortfall : 0)) * moneyScale,
    route_points: movesTo ? [{ location_name: movesTo.point, starts_at: clock(movesTo.at) }] : [],
  });
  const trainer = day.city.seed.team[script.trainer ?? -1];
  if (trainer) Object.assign(shift.fields, { trainee_name: trainer.fullName, trainee_employee_id: trainer.id });
  if (start <= now) playAddons(day, shift, script, isWhole ? 1 : checks.length / checkCount);
  if (doubleCheck && doubleCheck.at <= now) checks.push({ ...doubleCheck, isDouble: true });
  return checks.map(({ amount, at: minute, isDouble }) => ({
    shift,
    isDouble,
    amount: amount * moneyScale,
    at: minute,
  }));
}

function scriptsFor(random: Random, city: City, date: string): ShiftScript[] {
  const { today, shiftsPerDay } = city.seed;
  const isHomeEvening = city.code === DEFAULT_CITY.code && date === today;
  const scripted = isHomeEvening ? homeEvening(city) : [];
  const free = city.seed.team.slice(isHomeEvening ? SCRIPTED_TEAM : 0).filter(({ status }) => status === "active");
  const working = random.shuffled(free).slice(0, Math.max(0, random.between(...shiftsPerDay) - scripted.length));
  const scripts = [...scripted, ...working.map((employee) => randomShift(random, city, employee, date))];
  if (date < today) {
    letOneRise(city, date, scripts);
    leaveOutNewcomers(city, date, scripts);
  }
  return scripts;
}

/** Nobody works before their first day, and on that day they do. A colleague has the shift instead, or gives theirs. */
function leaveOutNewcomers({ seed }: City, date: string, scripts: ShiftScript[]): void {
  const isOut = (person: Employee) => scripts.some(({ employee }) => employee === person);
  const colleagues = seed.team.filter((person) => person.status === "active" && !firstDayOf(seed, person));
  for (const person of seed.team) {
    const firstDay = firstDayOf(seed, person);
    if (!firstDay || date > firstDay || isOut(person) === (date === firstDay)) continue;
    const script = scripts.find(({ employee }) =>
      isOut(person) ? employee === person : colleagues.includes(employee),
    );
    const instead = date === firstDay ? person : colleagues.find((each) => !isOut(each));
    if (script && instead) script.employee = instead;
    else if (script) scripts.splice(scripts.indexOf(script), 1);
  }
}

/** Entered in the wrong city and deleted within the hour. */
function addDeletedShift(day: Day, now: number): void {
  const { city, shifts } = day;
  const isFree = ({ id, status }: Employee) =>
    status === "active" && !shifts.some(({ fields }) => fields.employee_id === id);
  const employee = city.seed.team.find(isFree);
  if (!employee) return;
  const deleted = addShift(day, fieldsOfEmployee(employee));
  Object.assign(deleted.fields, {
    location_name: city.seed.points[0] ?? "",
    start_time: clock(FIRST_START),
    revenue: now > FIRST_START + 60 ? 1500 : 0,
  });
  deleted.cancelled = { by: "Оксана Селезнёва", reason: "Выход другого города", at: city.world.startedAt - HOUR_MS };
}

function setInDayPlan(day: Day, target: number): void {
  day.plan = target;
  day.managedPlanMinor = target * 100;
}

/** History is closed, the day on which the server started is running, the next has its target, and the rest are empty. */
export function seedDay(city: City, date: string): Day {
  const day = emptyDay(city, date);
  const { today, time, historyDays, moneyScale, shiftsPerDay, points } = city.seed;
  // A plan of nothing, kept by the day plan, would leave a new city's manager no field to type one.
  if (!points.length) return day;
  if (daysBack(city, date) === -1) setInDayPlan(day, shiftsPerDay[0] * TOMORROW_PER_SHIFT * moneyScale);
  if (date > today || daysBack(city, date) > historyDays || isIdle(city, date)) return day;

  const random = randomFor(`${city.code} ${date}`);
  const now = date === today ? minuteAt(time) : DAY_START + DAY_MINUTES;
  const scripts = scriptsFor(random, city, date);
  day.revision = 1;
  day.plan = Math.round((sumOf(scripts, ({ plan }) => plan) * 0.95) / 1000) * 1000 * moneyScale;
  if (date === today) setInDayPlan(day, day.plan);
  const checks = scripts.flatMap((script) => playShift(random, day, script, now));
  for (const { shift, amount, at: minute, isDouble } of checks.sort((a, b) => a.at - b.at)) {
    const check = addCheck(day, shift, { amount, time: clock(minute), source: random.pick(SOURCES) });
    if (!isDouble) continue;
    const actor = "Ольга Громова";
    check.voided = { by: actor, reason: "двойной чек", at: cityWallClockToMs(date, check.time, city.timezone) };
    const employee = check.employeeName;
    day.events.push({ kind: "check_deleted", actor, employee, amount: 0, prev: amount, time: check.time });
  }
  if (date === today && city.seed.index === CITY_WITH_DELETED_SHIFT) addDeletedShift(day, now);
  if (date < today) {
    addPay(day);
    leaveTraces(day);
    recordOnSecondCard(day);
    closeSeededDay(day);
  }
  return day;
}
