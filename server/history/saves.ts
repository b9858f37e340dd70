// The log in groups: an event by itself, or a burst of saves of one record. One review covers a group.
import { isAutosave, LONGEST_PAUSE_MS } from "../../lib/domain/audit/merge";
import { parseTimestamp } from "../../lib/domain/dates";
import { type AuditEvent, auditLog } from "../ground/audit";
import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";

export interface Saves {
  /** Oldest first, never empty. */
  events: AuditEvent[];
}

interface Groups {
  all: Saves[];
  byEvent: Map<number, Saves>;
  /** The last group of each record's saves by one person. */
  open: Map<string, Saves>;
  /** The deletions of shifts, which take their checks with them. */
  deletedShifts: Map<string, Saves>;
  read: number;
}

const groupsOf = worldRecords(
  "history.groups",
  (): Groups => ({ all: [], byEvent: new Map(), open: new Map(), deletedShifts: new Map(), read: 0 }),
);

export const momentOf = ({ ts }: AuditEvent): number => parseTimestamp(ts)?.getTime() ?? 0;

const lastOf = ({ events }: Saves) => events.at(-1) as AuditEvent;

/** The last save, or the deletion that took the others with it. */
export function mainOf({ events }: Saves): AuditEvent {
  return events.findLast(({ detail }) => !detail.deletedWithShift) ?? (events[0] as AuditEvent);
}

function burstKey({ actor, city, action, entityId, detail }: AuditEvent): string {
  return isAutosave(action) && !detail.undoes ? [actor.id, city, action, entityId].join("|") : "";
}

/** The log only grows, so each event is looked at once. */
export function savesIn(world: World): Groups {
  const [log, groups] = [auditLog(world), groupsOf(world)];
  for (const event of log.slice(groups.read)) {
    const key = burstKey(event);
    const burst = key ? groups.open.get(key) : undefined;
    const isBurst = burst && momentOf(event) - momentOf(lastOf(burst)) <= LONGEST_PAUSE_MS;
    const known = isBurst
      ? burst
      : event.detail.deletedWithShift
        ? groups.deletedShifts.get(event.target.shiftId ?? "")
        : undefined;
    const group: Saves = known ?? { events: [] };
    group.events.push(event);
    if (!known) groups.all.push(group);
    if (key) groups.open.set(key, group);
    if (event.action === "work_day.shift_delete") groups.deletedShifts.set(event.entityId, group);
    groups.byEvent.set(event.id, group);
  }
  groups.read = log.length;
  return groups;
}
