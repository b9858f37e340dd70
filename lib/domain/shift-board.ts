import { twoDigits } from "../text";
import { WEEKDAYS_SHORT } from "./calendar";
import { nameKey } from "./checks";
import { addDaysIso } from "./dates";
import { waPhone } from "./phone";

/** Every half hour from 11:00 to 20:00. The first is the default of a new slot. */
export const SHIFT_TIMES = Array.from({ length: 19 }, (_, step) => `${11 + (step >> 1)}:${twoDigits((step % 2) * 30)}`);

/** How the call to a booked photographer ended. */
export const SHIFT_STATUSES = (
  [
    ["confirmed", "Подтвердил по телефону", "#34c783"],
    ["no_answer1", "Не ответил на первый звонок", "#e2914f"],
    ["no_answer", "Не берёт трубку (>2ч)", "#db493f"],
    ["callback", "Перезвонить, не может говорить", "#d8c24a"],
    ["early", "Готов подойти пораньше", "#d96fb0"],
    ["prearrange", "Предварительно согласовать", "#4fb6c9"],
    ["no_show", "Не пришёл / не берёт трубку", "#8e2f2a"],
    ["rescheduled", "Перезаписался на другую дату", "#64a8e8"],
    ["quit", "Уволился", "#6f7882"],
    ["promo", "Вышел промить", "#8f7fd8"],
  ] as const
).map(([code, label, color]) => ({ code, label, cls: `st-${code}`, color }));

export const SHIFT_STATUS_MAP = Object.fromEntries(SHIFT_STATUSES.map((status) => [status.code, status]));

/** A photographer's own request, until a manager gives it a call status. */
export const REQUESTED = "requested";

/** The person has said that they come, or has come. */
export const COMING_STATUSES: readonly string[] = ["confirmed", "early", "promo"];

/** A booking stands whatever became of the call. Beside it its photographer reads that the call has not ended in a yes. */
export const CALL_IS_OPEN = "менеджер ещё уточнит";

export function hasOpenCall(status: string): boolean {
  return !COMING_STATUSES.includes(status) && !isUnanswered(status);
}

/** The most people that a template may ask for at one time. */
export const MAX_CAPACITY = 20;

export function isUnanswered(status: string): boolean {
  return [REQUESTED, "pending"].includes(status.toLowerCase());
}

export function datesOfWeek(monday: string): string[] {
  return WEEKDAYS_SHORT.map((_, day) => addDaysIso(monday, day));
}

const SHIFT_COLORS = "#34c783 #4f9ee2 #b07de2 #e2914f #e2c84f #4fd9c4 #e24f9e #86d24f #5f6fe2 #e2724f".split(" ");

/** One name has one colour everywhere. */
export function shiftColor(name: string | null | undefined): string {
  const hash = (name ?? "").split("").reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) >>> 0, 0);
  return SHIFT_COLORS[hash % SHIFT_COLORS.length] ?? "";
}

/** The id of the employee who is booked, or "". Of namesakes only the phone can tell who is meant. */
export function employeeBooked<Employee extends { id: string; phone: string; status: string }>(
  team: readonly Employee[],
  nameOf: (employee: Employee) => string,
  { name, phone }: { name: string; phone: string },
): string {
  const named = team.filter((each) => each.status !== "fired" && nameKey(nameOf(each)) === nameKey(name));
  const [only, second] =
    named.length > 1 ? named.filter((each) => phone && waPhone(each.phone) === waPhone(phone)) : named;
  return only && !second ? only.id : "";
}
