// A city's employees, and whom a typed name, Telegram handle or phone means.
import type { EmployeeRosterEntry } from "../../contracts/directory";
import { asNumber, asText } from "../parse";
import { isCalled, nameKey } from "./checks";

type Roster = readonly EmployeeRosterEntry[];

export function parseEmployee(employee: Record<string, unknown>): EmployeeRosterEntry {
  const text = (field: string) => asText(employee[field]).trim();
  return {
    ...employee,
    id: text("id"),
    full_name: text("full_name"),
    phone: text("phone"),
    telegram: text("telegram"),
    status: text("status"),
    level_code: text("level_code"),
    avatar_version: asNumber(employee.avatar_version),
  };
}

export function isWorking(employee: EmployeeRosterEntry): boolean {
  return employee.status !== "fired";
}

/** The last ten digits, so that +7 and 8 agree; a shorter number is no phone. */
function phoneKey(text: string): string {
  const digits = text.replace(/\D/g, "");
  return digits.length < 10 ? "" : digits.slice(-10);
}

function telegramKey(text: string): string {
  return nameKey(text).replace(/^@+/, "");
}

/** An ambiguous text resolves to nobody: a shift bound to a namesake would pay the wrong person. */
export function employeeByIdentity(roster: Roster, typed: string | null | undefined): EmployeeRosterEntry | null {
  const name = nameKey(typed);
  if (!name) return null;
  const phone = phoneKey(name);
  const handle = telegramKey(name);
  const matches = (employee: EmployeeRosterEntry) =>
    phone
      ? phoneKey(employee.phone) === phone
      : nameKey(employee.full_name) === name || (handle !== "" && telegramKey(employee.telegram) === handle);
  const found = roster.filter((employee) => isWorking(employee) && matches(employee));
  return new Set(found.map((employee) => employee.id)).size === 1 ? (found.at(-1) ?? null) : null;
}

/** Finds fired employees too: old shifts still name them. */
export function employeeById(roster: Roster, id: string | number | null | undefined): EmployeeRosterEntry | null {
  const wanted = asText(id).trim();
  return (wanted && roster.find((employee) => employee.id === wanted)) || null;
}

/** Whom a first name or a surname alone may mean. */
export function employeesCalled(roster: Roster, name: string): EmployeeRosterEntry[] {
  return roster.filter((employee) => isWorking(employee) && isCalled(employee.full_name, name));
}

/** The one person whom it means, if it means no other. */
export function onlyOneCalled(roster: Roster, name: string): EmployeeRosterEntry | null {
  const [called, another] = employeesCalled(roster, name);
  return called && !another ? called : null;
}

/** «Тимур» is enough where the city has only one. */
export function employeeCalled(roster: Roster, name: string): EmployeeRosterEntry | null {
  return employeeByIdentity(roster, name) ?? onlyOneCalled(roster, name);
}

/** Whose shift it is. Where the only Тимур is out already (`out` are ids), another «Тимур» may be a newcomer. */
export function photographerMeant(roster: Roster, name: string, out: readonly string[]): EmployeeRosterEntry | null {
  const called = employeeCalled(roster, name);
  const mayBeNew = called && out.includes(called.id) && nameKey(called.full_name).startsWith(nameKey(name));
  return mayBeNew ? employeeByIdentity(roster, name) : called;
}

export function employeeByName(roster: Roster, name: string | null | undefined): EmployeeRosterEntry | null {
  const wanted = nameKey(name);
  return (wanted && roster.find((employee) => nameKey(employee.full_name) === wanted)) || null;
}
