// The days on which a photographer can or cannot work.

import type { AvailabilityReply } from "../../contracts/shifts";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { addDaysIso } from "../../lib/domain/dates";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readChoice, readDate, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { worldRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import { type Cabinet, cabinetRead } from "../portal/photographer";
import { ownWrite } from "./requests";

interface Mark {
  /** Null once the mark is taken off; the revision goes on counting. */
  row: { status: string; note: string } | null;
  revision: number;
}

type OwnDay = Cabinet & { day: string };

const LONGEST_PERIOD_DAYS = 62;

const marksOf = worldRecords("shifts.marks", () => new Map<string, Mark>());
/**
 * Also serves as the entity key of the offline commands. moveAvailability takes it apart by its
 * colons, so the format must change in both places.
 */
const keyOf = ({ employee, day }: OwnDay) => `availability:${employee.id}:${day}`;
/**
 * A day that was never marked reads as an empty mark with revision 0, so callers need no case for
 * a missing one.
 */
const markOf = (own: OwnDay): Mark => marksOf(own.city.world).get(keyOf(own)) ?? { row: null, revision: 0 };

const trail = auditTrail<OwnDay>({
  entity: "availability",
  right: isManagement,
  // Reads the mark anew at each call. Spreading a null row adds nothing, so a removed mark has no
  // fields.
  describe: (own) => ({
    id: `${own.employee.id}:${own.day}`,
    city: own.city,
    fields: { ...markOf(own).row },
    target: {
      route: "shifts",
      businessDate: own.day,
      employeeId: own.employee.id,
      employeeName: own.employee.fullName,
    },
  }),
});

/**
 * Setting and removing both end here. A first mark gets revision 1, its removal 2 and the next
 * mark 3. The map is written only inside the callback, so the change goes through the audit trail.
 */
function setMark(call: Call, own: OwnDay, row: Mark["row"], action: AuditAction) {
  const { revision } = markOf(own);
  trail.changed(call, own, { action }, () => marksOf(call.world).set(keyOf(own), { row, revision: revision + 1 }));
  return { ok: true, day: own.day } as const;
}

/** For a merge of two cards. The main card's own marks stay. */
export function moveAvailability(world: World, fromId: string, toId: string): void {
  // The two ids must differ: with equal ones the mark would be deleted and not moved.
  const marks = marksOf(world);
  // The entries are copied first, because the loop adds and deletes keys. The closing colon of the
  // prefix keeps employee 10 from matching 101.
  for (const [key, mark] of [...marks].filter(([each]) => each.startsWith(`availability:${fromId}:`))) {
    const moved = key.replace(`:${fromId}:`, `:${toId}:`);
    // A removed mark on the main card has a null row and gives way just like a missing one.
    if (!marks.get(moved)?.row) marks.set(moved, mark);
    marks.delete(key);
  }
}

function readDays({ input }: Call): string[] {
  const [from, to] = [readDate(input.from), readDate(input.to)];
  // ISO dates can be compared as text. Both ends count towards the 62 days: 1 July to 31 August
  // just fits, and 1 September is refused.
  if (to < from || to >= addDaysIso(from, LONGEST_PERIOD_DAYS))
    throw new Refusal(400, "Укажи период не длиннее двух месяцев");
  // Builds the longest period and cuts it at the last day. Equal ends give a single day.
  return Array.from({ length: LONGEST_PERIOD_DAYS }, (_, step) => addDaysIso(from, step)).filter((day) => day <= to);
}

const ownDay = {
  who: ownWrite.who,
  // The cabinet is found before the day is read, so its refusal comes ahead of one for a bad date.
  find: (call: Call): OwnDay => ({ ...ownWrite.find(call), day: readDate(call.input.day) }),
};
const dayEntity: Entity<OwnDay> = { entityKey: keyOf, baseline: markOf, conflictCode: "AVAILABILITY_CONFLICT" };

export const availabilityRoutes = [
  read("GET /api/my/availability", {
    ...cabinetRead,
    // days lists marked days only, while offlineCurrent covers the whole period. An unmarked day
    // thus has a baseline too, against which an offline change can be checked.
    reply(call, cabinet): AvailabilityReply {
      const marks = readDays(call).map((day) => [day, markOf({ ...cabinet, day })] as const);
      return {
        ok: true,
        city: cabinet.city.code,
        days: marks.flatMap(([day, { row }]) => (row ? { day, ...row } : [])),
        offlineOperations: leaseOf(call, cabinet.city, { readOnly: cabinet.isPreview }),
        offlineCurrent: Object.fromEntries(marks),
      };
    },
  }),
  write("POST /api/my/availability", {
    ...ownDay,
    offline: { ...dayEntity, name: "shift.availability.set" },
    apply(call, own) {
      const status = readChoice(call.input.status, "Статус", ["available", "unavailable"]);
      // Only a missing or null note falls back to the saved one; an empty string does not.
      const note = readText(call.input.note ?? markOf(own).row?.note, "Заметка").trim();
      return setMark(call, own, { status, note }, "availability.set");
    },
  }),
  write("DELETE /api/my/availability/:day", {
    ...ownDay,
    offline: { ...dayEntity, name: "shift.availability.delete" },
    // Removing keeps an entry with a null row, even for a day that had no mark, and raises its
    // revision.
    apply: (call, own) => setMark(call, own, null, "availability.delete"),
  }),
];
