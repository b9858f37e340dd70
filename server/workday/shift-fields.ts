/*
 * Reads a request body into the full set of a shift's fields, stores that set on the shift, and
 * builds the record that is sent back. A save goes through readShiftFields, which refuses bad
 * input before anything is stored, and then through one of the store functions. Takings and the
 * remaining fields carry separate revisions, so that a change of one can be told from a change of
 * the other. Both are copied from day.revision, which therefore has to be raised before anything
 * is stored. Changes of checks go through withTakings, which recalculates the total and stores it
 * in the same way.
 */
import type { RoutePoint } from "../../contracts/workday";
import type { WorkShift, WorkShiftFields } from "../../contracts/workday-api";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { MAX_ROUTE_MOVES } from "../../lib/domain/workday-row";
import { asRecords, asText } from "../../lib/parse";
import { readRounded, readText, readTime } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { type City, cardOfPerson } from "../ground/world";
import { mainCardOf, mainIdOf } from "../team/aliases";
import { cityTime, latestFirst } from "./days";
import { shiftPay } from "./finance";
import { firstShiftOf } from "./first-shift";
import { activeChecks, type Day, type Shift } from "./records";
import { checksInQuestion, isSession, noteTypedTakings, takingsAfterChecks } from "./takings";

/** The words by which the colleagues' feed names a change. */
const FIELD_LABELS: Readonly<Record<keyof WorkShiftFields, string>> = {
  employee_name: "фотограф",
  employee_id: "фотограф",
  camera: "камера",
  category: "оборудование",
  location_name: "точка",
  trainee_name: "стажировщик",
  trainee_employee_id: "стажировщик",
  level_code: "уровень",
  start_time: "начало",
  end_time: "окончание",
  phone: "телефон",
  telegram: "Telegram",
  revenue: "сбор",
  bonus: "бонус",
  plan: "план",
  obzvon: "обзвон",
  referral_enabled: "реферал",
  referrer_employee_id: "реферал",
  route_points: "маршрут",
};

/**
 * Empty text is returned as it is and not parsed, so a time can be cleared by sending an empty
 * one.
 */
const readTimeIfGiven = (value: unknown) => asText(value) && readTime(value);

/** No level counts as a first day, which is what the client shows for it. */
function readLevel(value: unknown): string {
  const code = asText(value) || "P";
  // Own keys only: with a plain lookup an inherited name such as "toString" would pass for a
  // level.
  if (!Object.hasOwn(CODE_TO_LEVEL, code)) throw new Refusal(400, "Неизвестный уровень");
  return code;
}

function readRoute(value: unknown): RoutePoint[] {
  const points = asRecords(value).map((point) => ({
    location_name: readText(point.location_name, "Точка"),
    starts_at: readTimeIfGiven(point.starts_at),
  }));
  // One bad point refuses the whole route, as a partly stored one would mislead. An empty list
  // passes, and so clears the route.
  if (points.length > MAX_ROUTE_MOVES || points.some((point) => !point.location_name || !point.starts_at)) {
    throw new Refusal(400, "В маршруте — не больше двух новых точек, каждая со временем начала");
  }
  return points;
}

/** The stored fields with the body's laid over them. */
export function readShiftFields(city: City, body: Body, stored: WorkShiftFields): WorkShiftFields {
  function field<Name extends keyof WorkShiftFields>(name: Name, read: (value: unknown) => WorkShiftFields[Name]) {
    // Only an absent name keeps the stored value. An empty string or null is handed to the reader,
    // so sending phone as "" clears it, while leaving phone out does not.
    return body[name] === undefined ? stored[name] : read(body[name]);
  }
  function employeeId(value: unknown): string {
    // Resolved to the main id first, so that the comparisons below, and what is stored, use one id
    // for a person.
    const id = mainIdOf(city.world, asText(value).trim());
    // Somebody who has moved to another city stays on the shifts that they worked here.
    const isOnShift = [stored.employee_id, stored.trainee_employee_id, stored.referrer_employee_id].includes(id);
    // An empty id passes and means that nobody is chosen. Any other must belong to this city's
    // employees or already stand on the shift in one of its three roles.
    if (id && !isOnShift && !city.employees.some((employee) => employee.id === id))
      throw new Refusal(422, "Сотрудник не найден");
    return id;
  }
  const text = (label: string) => (value: unknown) => readText(value, label);
  // Empty text and null become 0 here, so clearing an amount stores a number.
  const amount = (label: string) => (value: unknown) => readRounded(value || 0, label);

  const level = field("level_code", readLevel);
  // Read whatever the level is, so an unknown referrer is refused even on a shift that cannot have
  // a referral.
  const referrer = field("referrer_employee_id", employeeId);
  // A referral needs all three: level P, the flag, and a referrer. If a shift with a referral is
  // saved with level "SH", the flag becomes false and the referrer null, though the body mentions
  // neither.
  const referred = level === "P" && field("referral_enabled", (value) => value === true) && Boolean(referrer);
  // Where a card is found for the id in the body, its full name wins over a name typed beside it.
  // The typed or stored name is the fallback.
  return {
    employee_name: mainCardOf(city, body.employee_id)?.fullName ?? field("employee_name", text("Фотограф")),
    employee_id: field("employee_id", employeeId),
    camera: field("camera", text("Камера")),
    category: field("category", text("Оборудование")),
    location_name: field("location_name", text("Точка")),
    trainee_name: mainCardOf(city, body.trainee_employee_id)?.fullName ?? field("trainee_name", text("Стажировщик")),
    trainee_employee_id: field("trainee_employee_id", employeeId),
    level_code: level,
    start_time: field("start_time", readTimeIfGiven),
    end_time: field("end_time", readTimeIfGiven),
    phone: field("phone", text("Телефон")),
    telegram: field("telegram", text("Telegram")),
    revenue: field("revenue", amount("Сбор")),
    bonus: field("bonus", amount("Бонус")),
    plan: field("plan", amount("План")),
    obzvon: field("obzvon", amount("Обзвон")),
    referral_enabled: referred,
    referrer_employee_id: referred ? referrer : null,
    route_points: field("route_points", readRoute),
  };
}

/** The labels of the fields that differ, the takings aside. */
export function typedDifferences(stored: WorkShiftFields, next: WorkShiftFields): string[] {
  const before: Body = { ...stored };
  const after: Body = { ...next };
  // Compared as JSON because route_points is an array: a route read anew from the body is another
  // object even when its points are equal.
  const differing = Object.entries(FIELD_LABELS).filter(
    ([name]) => name !== "revenue" && JSON.stringify(before[name]) !== JSON.stringify(after[name]),
  );
  // Some fields share a label. Choosing another photographer changes both the name and the id, yet
  // is named once.
  return [...new Set(differing.map(([, label]) => label))];
}

/** Call it after the day's revision was raised. */
export function storeShiftFields(day: Day, shift: Shift, fields: WorkShiftFields): void {
  // Both comparisons need the old fields, so the assignment stays last. A save that changes
  // nothing raises neither revision, and so does not get in the way of a colleague who is still
  // editing.
  if (fields.revenue !== shift.fields.revenue) shift.revisions.takings = day.revision;
  if (typedDifferences(shift.fields, fields).length) shift.revisions.typed = day.revision;
  shift.fields = fields;
}

/** As a person has typed them, at that moment. */
export function storeTypedFields(day: Day, shift: Shift, fields: WorkShiftFields, at: number): void {
  // Worked out before storing, which replaces shift.fields; afterwards the two totals would be
  // equal each time.
  const isNewTotal = fields.revenue !== shift.fields.revenue;
  storeShiftFields(day, shift, fields);
  if (isNewTotal) noteTypedTakings(day, shift, at);
}

/** Runs a change of the shift's checks, and has its takings follow. */
export function withTakings<Result>(day: Day, shift: Shift, change: () => Result): Result {
  const checksNow = () => sumOf(activeChecks(day, shift), ({ amount }) => amount);
  // The sum has to be taken before the change runs, since takingsAfterChecks needs the old one
  // beside the new state. If the change throws, the takings and revisions are not touched here.
  const before = checksNow();
  const result = change();
  storeShiftFields(day, shift, { ...shift.fields, revenue: takingsAfterChecks(day, shift, before) });
  // Also where they stay as they were: whoever is typing a total has not seen this change of the checks.
  shift.revisions.takings = day.revision;
  return result;
}

/** The takings follow the checks by rules of their own. */
function filledByCheck({ fields, openedWith }: Shift): (keyof WorkShiftFields)[] {
  const names = Object.keys(FIELD_LABELS) as (keyof WorkShiftFields)[];
  // A field is listed while it still holds the non-empty value that the shift was opened with, and
  // drops out once somebody types another.
  return names.filter((name) => name !== "revenue" && openedWith?.[name] && openedWith[name] === fields[name]);
}

export function revisionOf({ revisions }: Shift): number {
  // The later of the two marks: takings at 7 and typed at 5 give 7.
  return Math.max(revisions.takings, revisions.typed);
}

/** Whoever enters them on a later day says nothing of when the shift has ended. */
function takingsTypedAt({ city, date }: Day, shift: Shift): string {
  const { typedTakings: typed } = shift;
  // The moment is turned into the city's operational date, which has to be this day's; otherwise,
  // as for a session, the time stays empty.
  const isTold = typed && !isSession(shift) && cityOperationalDateIso(city.timezone, new Date(typed.at)) === date;
  return isTold ? cityTime(city.world, city, typed.at) : "";
}

export function shiftRecord(day: Day, shift: Shift): WorkShift {
  const checks = activeChecks(day, shift);
  // Looked up for level P alone. It is sent further down only if it is earlier than this day, so a
  // real first day gets an empty string.
  const first = shift.fields.level_code === "P" ? firstShiftOf(day.city, shift) : "";
  return {
    id: shift.id,
    client_key: shift.clientKey,
    revision: revisionOf(shift),
    ...shift.fields,
    referrer_name: cardOfPerson(day.city, shift.fields.referrer_employee_id ?? "")?.fullName ?? "",
    referral_bonus_minor: shiftPay(day, shift).referral * 100,
    check_count: checks.length,
    check_total: sumOf(checks, ({ amount }) => amount),
    last_check_time: latestFirst(day, checks)[0]?.time ?? "",
    takings_typed_at: takingsTypedAt(day, shift),
    checks_in_question: checksInQuestion(day, shift),
    first_shift_date: first < day.date ? first : "",
    ...(shift.openedWith && { filled_by_check: filledByCheck(shift) }),
  };
}
