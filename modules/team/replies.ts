/*
 * Turns loosely typed team replies into the typed records that the roster, the autumn dialog and
 * the cards work with. Fields pass through the lib/parse helpers one by one, so a key that is not
 * listed here never reaches the screens. A roster that is not an array raises an error, while an
 * unfamiliar status or sign-in state becomes a default or undefined.
 */
import type { Reply } from "../../contracts/reply";
import type { RosterEmployee, SeasonalAnswer, SignIn, StaffFigures } from "../../contracts/team";
import { asFigure, asNumber, asRecord, asRecords, asText } from "../../lib/parse";

/**
 * Gives undefined for any state outside the three known ones, so callers never meet a sign-in with
 * an unfamiliar state.
 */
function parseSignIn(value: unknown): SignIn | undefined {
  const { state, by } = asRecord(value);
  if (state !== "none" && state !== "open" && state !== "closed") return undefined;
  // Accepts one value, a list or nothing: "a" becomes ["a"], ["a", "b"] stays as it is, and null
  // becomes [[]], which flattens to an empty list.
  return { state, by: [by ?? []].flat().map(asText) };
}

export function parseRosterEmployee(entry: Record<string, unknown>, city: string): RosterEmployee {
  // Trimming comes before the fallbacks below, so a city made of spaces counts as empty and gives
  // way to cityCode, then to the city of the whole reply.
  const text = (field: string) => asText(entry[field]).trim();
  const academy = asRecord(entry.academy);
  return {
    id: text("id"),
    city: text("city") || text("cityCode") || city,
    full_name: text("full_name"),
    level_code: text("level_code"),
    first_shift_date: text("first_shift_date"),
    status: text("status"),
    phone: text("phone"),
    telegram: text("telegram"),
    vk_user_id: text("vk_user_id") || null,
    hired_at: text("hired_at"),
    birth_date: text("birth_date"),
    doc_expiry: text("doc_expiry"),
    camera: text("camera"),
    has_avatar: entry.has_avatar === true,
    avatar_version: asNumber(entry.avatar_version),
    sign_in: parseSignIn(entry.sign_in),
    _offlineCurrent: entry._offlineCurrent,
    rub_per_hour: asFigure(entry.rub_per_hour),
    equipment: asRecords(entry.equipment).map(({ kind, name, serial }) => ({
      kind: asText(kind),
      name: asText(name),
      serial: asText(serial),
    })),
    academy: {
      lessonsRead: asNumber(academy.lessonsRead),
      lessonsTotal: asNumber(academy.lessonsTotal),
      modulesDone: asNumber(academy.modulesDone),
      streak: asNumber(academy.streak),
    },
  };
}

export function parseRoster(reply: Reply): RosterEmployee[] {
  // An empty array passes and means a team without people; only a missing or non-array value is a
  // failed load.
  if (!Array.isArray(reply.employees)) throw new Error("Не удалось загрузить команду");
  return asRecords(reply.employees).map((entry) => parseRosterEmployee(entry, asText(reply.city)));
}

/**
 * Used both for a saved answer and for the current one that comes back with a refusal. Empty dates
 * and times become null, which the dialog shows as empty inputs.
 */
export function parseSeasonalAnswer(value: unknown): SeasonalAnswer {
  const item = asRecord(value);
  return {
    employeeId: asText(item.employeeId),
    seasonKey: asText(item.seasonKey),
    status: item.status === "stay" || item.status === "leaving" ? item.status : "undecided",
    statusLabel: asText(item.statusLabel) || "Не определился",
    revision: asNumber(item.revision),
    desiredShiftsPerWeek: asNumber(item.desiredShiftsPerWeek),
    lastWorkday: asText(item.lastWorkday) || null,
    availableDays: [item.availableDays ?? []].flat().map(asText),
    availableFrom: asText(item.availableFrom) || null,
    availableTo: asText(item.availableTo) || null,
    canHelpOtherCity: item.canHelpOtherCity === true,
  };
}

/** By employee id. */
export function parseStaffFigures(reply: Reply): Map<string, StaffFigures> {
  const rows = asRecords(reply.rows).map((row) => ({
    employee_id: asText(row.employee_id),
    employee: asText(row.employee),
    exits: asNumber(row.exits),
    revenue: asNumber(row.revenue),
    avgPerExit: asNumber(row.avgPerExit),
    hours: asNumber(row.hours),
    rubPerHour: asFigure(row.rubPerHour),
    rank: asFigure(row.rank),
    effRank: asFigure(row.effRank),
  }));
  // If an employee_id repeats, the later row replaces the earlier one.
  return new Map(rows.map((row) => [row.employee_id, row]));
}
