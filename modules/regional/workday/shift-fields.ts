// A shift as the texts of its form, and back as what is written. Saving one field must leave the others as they are
// stored, the level above all: it decides the pay.
import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { RegionalShift } from "../../../contracts/regional";
import type { WorkShiftFields } from "../../../contracts/workday-api";
import { LEVEL_TO_CODE, levelOfCode } from "../../../lib/domain/levels";
import { employeeByIdentity } from "../../../lib/domain/roster";
import { readAmount } from "../commands/amount";
import { USUAL_CATEGORY } from "./shift-list";

/** A trainee of old records, who has a name and no employee card. */
export const WITHOUT_CARD = "legacy";

export type ShiftTexts = Record<
  | "employee_name"
  | "level_code"
  | "location_name"
  | "camera"
  | "start_time"
  | "end_time"
  | "plan"
  | "revenue"
  | "bonus"
  | "trainee_employee_id"
  | "phone"
  | "telegram"
  | "obzvon",
  string
>;

type Staff = readonly EmployeeRosterEntry[];

const NOBODY = "Такого сотрудника нет в списке города. Выбери его из списка или верни прежнее имя";

/** A name that names nobody would take it from them: their phone shows no shift then, and their next check opens another. */
export function isSomebodys({ id, employee_id, check_count }: RegionalShift): boolean {
  return id !== "" && (employee_id !== "" || check_count > 0);
}

type Stored = Pick<WorkShiftFields, keyof ShiftTexts | "trainee_name">;

/** The level's code as the server writes it today; one that is not known stays as it is. */
function levelCodeOf(stored: string): string {
  return LEVEL_TO_CODE[levelOfCode(stored)] ?? stored;
}

function amountText(amount: number): string {
  return amount ? String(amount) : "";
}

export function shiftTexts(shift: Stored): ShiftTexts {
  const { employee_name, location_name, camera, start_time, end_time, phone, telegram } = shift;
  return {
    employee_name,
    location_name,
    camera,
    start_time,
    end_time,
    phone,
    telegram,
    level_code: levelCodeOf(shift.level_code),
    plan: String(shift.plan),
    revenue: amountText(shift.revenue),
    bonus: amountText(shift.bonus),
    obzvon: amountText(shift.obzvon),
    trainee_employee_id: shift.trainee_employee_id || (shift.trainee_name && WITHOUT_CARD),
  };
}

function traineeOf(chosen: string, { trainee_employee_id, trainee_name }: Stored, people: Staff) {
  if (!chosen) return { trainee_name: "", trainee_employee_id: "" };
  if (chosen === WITHOUT_CARD) return { trainee_name, trainee_employee_id: "" };
  const name = people.find(({ id }) => id === chosen)?.full_name ?? (chosen === trainee_employee_id && trainee_name);
  if (!name) throw new Error("Выбери стажёра из списка сотрудников");
  return { trainee_name: name, trainee_employee_id: chosen };
}

/** Throws, naming the field, at the first that cannot be saved. */
export function readShift(texts: Readonly<Record<string, string>>, stored: RegionalShift, people: Staff) {
  const text = (name: keyof ShiftTexts) => (texts[name] ?? "").trim();
  const optional = { isOptional: true };
  const employee_name = text("employee_name");
  if (!employee_name) throw new Error("Укажи сотрудника");
  const revenue = readAmount(text("revenue"), "Сбор", optional);
  const plan = readAmount(text("plan"), "План");
  const bonus = readAmount(text("bonus"), "Бонус", optional);
  const obzvon = readAmount(text("obzvon"), "Обзвон", optional);
  const isRenamed = employee_name !== stored.employee_name.trim();
  const person = isRenamed ? employeeByIdentity(people, employee_name) : null;
  if (isRenamed && !person && isSomebodys(stored)) throw new Error(NOBODY);
  return {
    employee_name: person?.full_name ?? employee_name,
    employee_id: person?.id ?? (isRenamed ? "" : stored.employee_id),
    location_name: text("location_name"),
    camera: text("camera"),
    category: stored.category || USUAL_CATEGORY,
    ...traineeOf(text("trainee_employee_id"), stored, people),
    level_code: text("level_code"),
    start_time: text("start_time"),
    end_time: text("end_time"),
    phone: text("phone"),
    telegram: text("telegram"),
    obzvon,
    plan,
    revenue,
    bonus,
  };
}
