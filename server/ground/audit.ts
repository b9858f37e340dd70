// The one log of business changes. History and undo are read from it, so it must hold what cannot be found out later.
import { isCanonicallyEqual } from "../../lib/canonical-json";
import type { AuditAction, AuditEntity } from "../../lib/domain/audit/actions";
import { isRecord } from "../../lib/parse";
import type { Call } from "./call";
import { movedFields } from "./conflict";
import { type StoredFile, storeFile } from "./files";
import type { Body } from "./http";
import { raiseCursor } from "./live-cursor";
import { worldRecords } from "./records";
import { keepByName, type Right } from "./rights";
import { type Actor, type Author, type City, utcTime } from "./world";

/** Where the changed record is shown. */
export interface AuditTarget {
  route: string;
  /** The record's own date, which is not always the day of the change. */
  businessDate?: string;
  businessDayId?: string;
  shiftId?: string;
  checkId?: string;
  saleId?: string;
  expenseId?: string;
  employeeId?: string;
  employeeName?: string;
  recordLabel?: string;
  /** Where the event is about another record than its own, such as the review of a check. */
  entityType?: string;
  entityId?: string;
}

/** A record as the log sees it. */
export interface AuditedRecord {
  id: string | number;
  /** Null for what belongs to the whole network. */
  city: City | null;
  /** All that can be edited. Money is in minor units under a key that ends in `Minor`. No secrets, no file data. */
  fields: Body;
  target: AuditTarget;
  /** Circumstances that are lost later, such as "the day had been closed before". */
  detail?: Body;
}

export interface AuditNote {
  /** A family and a verb: "expense.update". */
  action: AuditAction;
  /** The person's own words. */
  reason?: string;
  /** What only this change knows, beside the record's own circumstances. */
  detail?: Body;
}

export interface AuditEvent {
  id: number;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  ts: string;
  actor: Actor;
  source: string;
  city: string;
  /** Who may read the event, if they also have its city. */
  right: Right;
  action: AuditAction;
  reason: string;
  /** What was shown for the reason. */
  proof?: StoredFile;
  entity: string;
  entityId: string;
  /** A creation has no `before`, a deletion no `after`. */
  before?: Body;
  after?: Body;
  target: AuditTarget & { city: string; entityType: string; entityId: string };
  detail: Body;
}

interface AuditedKind<Item> {
  /** "work_shift", "expense". */
  entity: AuditEntity;
  /** The target's name for it, where that is another. */
  entityType?: string;
  right: Right;
  /** Fields of the record that the log leaves out. A test fails if any other field changes without an event. */
  unlogged?: readonly string[];
  describe(item: Item): AuditedRecord;
}

/** Oldest first. */
export const auditLog = worldRecords("ground.auditLog", (): AuditEvent[] => []);

/** By the log's name of the field or the form's: sums are logged in minor units. */
function hasChanged({ before = {}, after = {} }: AuditEvent, field: string): boolean {
  return [field, `${field}Minor`].some((key) => !isCanonicallyEqual(before[key] ?? null, after[key] ?? null));
}

/** Declared once per kind of record. Each of its calls leaves one event and raises the live cursor. */
export function auditTrail<Item>({ entity, entityType = entity, right, unlogged = [], describe }: AuditedKind<Item>) {
  keepByName(right);
  function append(author: Author, note: AuditNote, record: AuditedRecord, sides: Pick<AuditEvent, "before" | "after">) {
    const { world, account, source, proof } = author;
    const log = auditLog(world);
    const [city, entityId] = [record.city?.code ?? "", String(record.id)];
    world.watchFields?.(Object.keys({ ...sides.before, ...sides.after }));
    log.push({
      id: log.length + 1,
      ts: utcTime(world.now()),
      actor: { id: account.id, fullName: account.fullName, login: account.login },
      source,
      city,
      right,
      action: note.action,
      reason: note.reason ?? "",
      ...(note.reason && proof && { proof: storeFile(world, proof) }),
      entity,
      entityId,
      ...structuredClone({ ...sides, detail: { ...record.detail, ...note.detail } }),
      target: { entityType, entityId, ...record.target, city },
    });
    raiseCursor(world, record.city);
  }

  return {
    /**
     * Who changed a record last, when, and what has changed since the caller saw it. For the `conflict` that the caller gets.
     * Anna changes a task's date while Boris has changed the date too, and then Vera its title. Anna's call names the date in
     * `before`, so she hears of Boris. `partOf` picks the part that counts, for a call that names no fields.
     */
    lastChange(call: Call, id: string | number, partOf?: (fields: Body) => unknown): Body {
      const isIt = (each: AuditEvent) => each.entity === entity && each.entityId === String(id);
      const hasMoved = ({ before = {}, after = {} }: AuditEvent) =>
        !partOf || !isCanonicallyEqual(partOf(before) ?? null, partOf(after) ?? null);
      const events = auditLog(call.world).filter((each) => isIt(each) && hasMoved(each));
      const { before } = call.input;
      const touched = isRecord(before) ? Object.keys(before) : [];
      const place = events.findLastIndex((each) => touched.some((field) => hasChanged(each, field)));
      const [known, later] = place < 0 ? [events, []] : [events.slice(0, place + 1), events.slice(place + 1)];
      const event = known.at(-1);
      if (!event) return {};
      const moved = (!partOf && event.right(call.account) ? movedFields(known, call) : []).filter(
        ({ field }) => !later.some((each) => hasChanged(each, field)),
      );
      return { changedBy: event.actor.fullName, changedAt: event.ts, ...(moved.length && { moved }) };
    },
    /** The record as its next event would hold it. */
    fieldsOf: (item: Item): Body => describe(item).fields,
    created(author: Author, item: Item, note: AuditNote): void {
      const record = describe(item);
      append(author, note, record, { after: record.fields });
    },
    /** Runs `change` between two copies of the fields. False, and no event, when they are equal. */
    changed(author: Author, item: Item, note: AuditNote, change: () => void): boolean {
      const before = structuredClone(describe(item).fields);
      const demandSame = author.world.watchRecord?.(item, unlogged);
      change();
      const record = describe(item);
      if (isCanonicallyEqual(before, record.fields)) {
        demandSame?.();
        return false;
      }
      append(author, note, record, { before, after: record.fields });
      return true;
    },
    /** For what changes none of the record's fields, such as the restart of a bot. */
    noted(author: Author, item: Item, note: AuditNote): void {
      append(author, note, describe(item), {});
    },
    removed(author: Author, item: Item, note: AuditNote): void {
      const record = describe(item);
      append(author, note, record, { before: record.fields });
    },
  };
}
