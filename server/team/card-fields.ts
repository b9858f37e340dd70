/*
 * Reads the body of a request into the fields of an employee's card, cleaning each value on the
 * way. The first value that fails throws a `Refusal`, so the caller gets either a complete set of
 * fields or none. The id, the camera and the photo are not read here. The stored card serves only
 * the reading of the phone.
 */
import type { EmployeeStatus } from "../../contracts/team";
import { isCalendarDate } from "../../lib/domain/dates";
import { EMP_LEVEL_MAP } from "../../lib/domain/staff-tables";
import { asText } from "../../lib/parse";
import { readChoice, readPhone, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import type { Employee } from "../ground/world";

const STATUSES: readonly EmployeeStatus[] = ["active", "intern", "candidate", "paused", "fired"];

function readDay(value: unknown, label: string): string {
  const date = asText(value);
  // An empty date passes, as these dates are optional. The prefix limits years to 1900 through
  // 2099, so 2100-01-01 is refused although it exists.
  if (date && !(isCalendarDate(date) && /^(19|20)/.test(date)))
    throw new Refusal(400, `${label}: укажи существующую дату`);
  return date;
}

/** This server talks to no social network, so of a profile's addresses it understands only the one with the number. */
function readVkId(value: unknown): number | undefined {
  const text = asText(value).trim();
  if (!text) return undefined;
  const [, digits] = /^(?:(?:https?:\/\/)?(?:m\.|www\.)?vk\.(?:com|ru)\/|@)?(?:id)?(\d+)\/?$/i.exec(text) ?? [];
  if (!digits) throw new Refusal(422, "Профиль VK не найден. Укажи числовой ID");
  return readWhole(digits, "ID VK", 1, Number.MAX_SAFE_INTEGER);
}

/** A name or a phone that another card has too is accepted: duplicates are merged by a person. */
export function readCardFields(input: Body, stored?: Employee): Omit<Employee, "id" | "camera" | "photo"> {
  // Runs of spaces inside shrink to one, and a name of spaces alone becomes empty and is caught by
  // the next check.
  const fullName = readText(input.full_name, "Имя", 120).trim().replace(/\s+/g, " ");
  if (!fullName) throw new Refusal(400, "Укажи имя сотрудника");
  return {
    fullName,
    level: readChoice(asText(input.level_code), "Уровень", ["", ...Object.keys(EMP_LEVEL_MAP)]),
    status: readChoice(input.status ?? "active", "Статус", STATUSES),
    phone: readPhone(input.phone, stored?.phone),
    telegram: readText(input.telegram, "Telegram", 80).trim().replace(/^@+/, ""),
    vkUserId: readVkId(input.vk_user_id),
    hiredAt: readDay(input.hired_at, "Дата найма"),
    birthDate: readDay(input.birth_date, "Дата рождения"),
    docExpiry: readDay(input.doc_expiry, "Документ действует до"),
  };
}
