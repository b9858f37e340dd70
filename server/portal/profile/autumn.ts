/*
 * Keeps one answer per employee in each city on whether they stay and when they can work, and
 * serves it to the cabinet. Reading and saving both go through answerOf, which falls back on a
 * shared default for those who have not answered yet. A save carries the revision its form was
 * based on; the guard compares it with the stored one, and apply then replaces the answer as a
 * whole inside the audit trail.
 */
import type { AutumnStatusRecord } from "../../../contracts/portal-profile";
import { asText } from "../../../lib/parse";
import { auditTrail } from "../../ground/audit";
import { demandRevision, readChoice, readDate, readWhole } from "../../ground/fields";
import { type Body, Refusal } from "../../ground/http";
import { cityRecords } from "../../ground/records";
import { isManagement } from "../../ground/rights";
import { read, write } from "../../ground/route";
import { type Cabinet, cabinetRead, cabinetWrite } from "../photographer";

/**
 * The order matters, as saved days follow it, and the length caps the shifts per week at 7.
 */
const DAYS = ["mon", "tue", "wed", "thu", "fri", "sat", "sun"];

/**
 * Revision 0 lets a first save go through the same check as later ones: it expects 0 and stores 1.
 * The object is shared by everyone without an answer, so it must never be changed in place.
 */
const UNANSWERED: AutumnStatusRecord = {
  status: "undecided",
  desiredShiftsPerWeek: 0,
  lastWorkday: null,
  availableDays: [],
  availableFrom: null,
  availableTo: null,
  canHelpOtherCity: false,
  revision: 0,
};

/** By employee id. */
const answersOf = cityRecords(() => new Map<string, AutumnStatusRecord>());
const answerOf = ({ city, employee }: Cabinet) => answersOf(city).get(employee.id) ?? UNANSWERED;

const trail = auditTrail<Cabinet>({
  entity: "autumn_status",
  right: isManagement,
  describe: (cabinet) => ({
    id: cabinet.employee.id,
    city: cabinet.city,
    fields: { ...answerOf(cabinet) },
    target: { route: "team", employeeId: cabinet.employee.id, employeeName: cabinet.employee.fullName },
  }),
});

/**
 * Empty text means no limit and gives null. Hours need two digits: 09:30 passes, 9:30 and 24:00 do
 * not.
 */
function readTime(value: unknown): string | null {
  const time = asText(value);
  if (time && !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) throw new Refusal(400, "Укажи время как 09:30");
  return time || null;
}

/**
 * Builds a full answer, not a patch: a field that the request omits falls back to its empty value,
 * not to what was stored before. Only `leaving` demands a last workday, though one sent with
 * another status is kept too.
 */
function readAnswer(input: Body): Omit<AutumnStatusRecord, "revision"> {
  const status = readChoice(input.status, "Статус", ["stay", "leaving", "undecided"]);
  if (status === "leaving" && !input.lastWorkday) throw new Refusal(400, "Укажи последний рабочий день");
  // A single day and a list are both accepted. Filtering DAYS by the input, and not the other way
  // round, puts the days in week order and drops repeats and unknown words: fri, mon, fri becomes
  // mon, fri.
  const days = [input.availableDays].flat();
  return {
    status,
    desiredShiftsPerWeek: readWhole(input.desiredShiftsPerWeek ?? 0, "Смен в неделю", 0, DAYS.length),
    lastWorkday: input.lastWorkday ? readDate(input.lastWorkday) : null,
    availableDays: DAYS.filter((day) => days.includes(day)),
    availableFrom: readTime(input.availableFrom),
    availableTo: readTime(input.availableTo),
    canHelpOtherCity: input.canHelpOtherCity === true,
  };
}

export const autumnRoutes = [
  read("GET /api/my/autumn-status", {
    ...cabinetRead,
    reply: (_call, cabinet) => ({ ok: true, item: answerOf(cabinet) }),
  }),
  write("POST /api/my/autumn-status", {
    ...cabinetWrite,
    // The refusal carries the current answer, so the form has something to compare with.
    guard({ input }, cabinet) {
      const current = answerOf(cabinet);
      demandRevision(input.expectedRevision, current.revision, "График уже изменён. Проверь и сохрани ещё раз", {
        current,
      });
    },
    apply(call, cabinet) {
      // The answer is read in full before the trail starts, so a refused field leaves the stored
      // one and its revision untouched.
      const item = { ...readAnswer(call.input), revision: answerOf(cabinet).revision + 1 };
      trail.changed(call, cabinet, { action: "employee.autumn_status" }, () =>
        answersOf(cabinet.city).set(cabinet.employee.id, item),
      );
      return { ok: true, item };
    },
  }),
];
