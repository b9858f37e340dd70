// What a city's managers are told of its day.
import { dottedDate } from "../../lib/domain/dates";
import { planReached } from "../../lib/domain/verdicts";
import { type Notice, notify } from "../ground/notifications";
import { isManagement } from "../ground/rights";
import type { Author, City } from "../ground/world";
import { businessDate, money, nameOf } from "./days";
import { financeOf } from "./finance";
import type { Check, Day, Delivery, Shift } from "./records";

const about = (city: City) => ({ city, route: "today", audience: isManagement });
/**
 * Deliveries use `about` alone and put their date into the text of the notice.
 */
const aboutDay = ({ city, date }: Day) => ({ ...about(city), businessDate: date });

/**
 * The sum here is the base takings without add-ons, while `announceClosing` measures the plan
 * against both. With 40 000 of base and 5 000 of add-ons, this notice says 40 000 and the other 45
 * 000.
 */
export function dayClosed(day: Day): Notice {
  const { baseSum, exits } = financeOf(day);
  const values = { date: dottedDate(day.date), sum: money(day, baseSum), exits };
  return { ...aboutDay(day), kind: "shift_closed", entityId: day.date, values };
}

export function announceClosing(author: Author, day: Day): void {
  notify(author, dayClosed(day));
  const { sum } = financeOf(day);
  // Where `planReached` has no answer, 100 stands in for it and no second notice goes out.
  if ((planReached(sum, day.plan) ?? 100) >= 100) return;
  // For `percent`, 37 500 against a plan of 50 000 gives 25; 49 900 would be rounded down to 0 and
  // is raised to 1.
  const values = {
    date: dottedDate(day.date),
    sum: money(day, sum),
    plan: money(day, day.plan),
    // «Ниже плана на 0%» would say nothing.
    percent: Math.max(1, Math.floor((1 - sum / day.plan) * 100)),
  };
  notify(author, { ...aboutDay(day), kind: "plan_below", entityId: day.date, values });
}

export function announceReopening(author: Author, day: Day, reason: string): void {
  const values = { date: dottedDate(day.date), reason };
  // The kind stays that of a closing; the template tells the two apart.
  notify(author, { ...aboutDay(day), kind: "shift_closed", template: "shift_reopened", entityId: day.date, values });
}

export function shiftStarted(day: Day, shift: Shift): Notice {
  const values = { name: nameOf(shift), time: shift.fields.start_time };
  // The key holds the shift's id and not its time, so a corrected start time gives the same key.
  // The finish has a key of its own.
  return { ...aboutDay(day), kind: "shift_started", entityId: shift.id, values, key: `shift ${shift.id} started` };
}

export function shiftFinished(day: Day, shift: Shift): Notice {
  const { end_time: time, revenue } = shift.fields;
  const values = { name: nameOf(shift), time, sum: money(day, revenue) };
  return { ...aboutDay(day), kind: "shift_finished", entityId: shift.id, values, key: `shift ${shift.id} finished` };
}

/** Of the running day only: whoever tidies up an old one starts no shift. Each is told once, however often it is retyped. */
export function announceShift(author: Author, day: Day, shift: Shift): void {
  // A row without a name is passed over, or `nameOf` would announce "без имени". Once the name is
  // there, a later call can still announce it.
  if (day.date !== businessDate(day.city) || !shift.fields.employee_name.trim()) return;
  if (shift.fields.start_time) notify(author, shiftStarted(day, shift));
  if (shift.fields.end_time) notify(author, shiftFinished(day, shift));
}

export function checkTaken(day: Day, { id, employeeName: name, amount, time }: Check): Notice {
  return { ...aboutDay(day), kind: "check", entityId: id, values: { name, time, sum: money(day, amount) } };
}

/**
 * Reads the name and amount from the check itself, so it needs the record after the deletion.
 */
export function announceDeletedCheck(author: Author, day: Day, check: Check, reason: string): void {
  const values = { name: check.employeeName, sum: money(day, check.amount), reason };
  notify(author, { ...aboutDay(day), kind: "check", template: "check_deleted", entityId: check.id, values });
}

/**
 * Shared with the inbox, which settles the notice by this key. The city's code is needed because
 * ids are counted in each city separately: two cities can both have a delivery 1.
 */
export const deliveryKey = ({ code }: City, { id }: Delivery) => `delivery ${code} ${id}`;

/** The page takes this text apart and writes readable instructions from it. It names no sum. */
export function deliveryFailed(city: City, delivery: Delivery): Notice {
  const { id, source, attempts, eventAt, lastError, businessDate: date } = delivery;
  // In whole seconds: 90 400 ms give 90. An event time ahead of the city's clock gives 0, not a
  // negative age.
  const age = Math.max(0, Math.round((city.world.now() - Date.parse(eventAt)) / 1000));
  // The labels and their order become the lines of the body, so renaming one changes what the page
  // has to read.
  const lines = {
    Тип: `check_delivery:kerno_${source === "vk" ? "vk" : "tg"}`,
    Город: city.code,
    Попыток: attempts,
    Возраст: age,
    Ошибка: lastError,
    Событие: id,
    "Рабочая дата": date,
  };
  const body = Object.entries(lines).map(([label, value]) => `${label}: ${value}`);
  return {
    ...about(city),
    kind: "system_observability",
    entityId: `check-delivery:${id}`,
    values: { title: "Критично: чек не доставлен", body: body.join("\n") },
    key: deliveryKey(city, delivery),
  };
}
