// An undo is the record's own write with the values from before. Whatever somebody did since then stays.
import type { AuditUndoReply } from "../../contracts/history";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { type AuditEvent, auditLog } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { demandInUse } from "../ground/rights";
import { demandNoUnseenTwin, type Twin } from "../ground/twins";
import type { World } from "../ground/world";
import { cityOf } from "./events";
import { type Undoable, undoableOf } from "./undoable";

const CHANGED = "Запись с тех пор изменили. Отмена не выполнена";

/** By the undone event, the one that its undo has left. */
const undone = worldRecords("history.undone", () => new Map<number, number>());

export function undoneBy(world: World, { id }: AuditEvent): number | undefined {
  return undone(world).get(id);
}

/** The fields that the event changed, as they were. */
function changesOf({ before = {}, after = {} }: AuditEvent): Body {
  const changed = Object.keys({ ...before, ...after }).filter(
    (key) => key !== "revision" && !isCanonicallyEqual(before[key] ?? null, after[key] ?? null),
  );
  return Object.fromEntries(changed.map((key) => [key, before[key] ?? null]));
}

/** 422 whatever the record's own write says: a queue takes every 409 for a colleague's change of the same row. */
function asRefused(run: () => void): void {
  try {
    run();
  } catch (error) {
    if (!(error instanceof Refusal) || error.status !== 409) throw error;
    throw new Refusal(422, error.message, { code: error.fields.code });
  }
}

function demandUndoable(call: Call, event: AuditEvent): Undoable {
  const { world } = call;
  const isDeletion = event.before && !event.after;
  const record = undoableOf(world, event);
  if (!record) throw new Refusal(422, "Это изменение нельзя отменить: записи уже нет или её меняют иначе");
  const isAsLeft = Object.keys(changesOf(event)).every((key) =>
    isCanonicallyEqual(record.fields[key] ?? null, event.after?.[key] ?? null),
  );
  if (!isDeletion && !isAsLeft) throw new Refusal(422, CHANGED, { code: "AUDIT_RECORD_CHANGED" });
  asRefused(() => {
    demandInUse(cityOf(world, event) ?? null);
    record.demand(call, changesOf(event));
  });
  return record;
}

export function isUndoable(call: Call, event: AuditEvent): boolean {
  if (undoneBy(call.world, event)) return false;
  try {
    demandUndoable(call, event);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/** The equal records beside which it would bring the event's own back: somebody may have entered it anew. */
export function twinsAfterUndo(call: Call, event: AuditEvent): Twin[] {
  return undoableOf(call.world, event)?.twins?.(call, changesOf(event)) ?? [];
}

export function undo(call: RequestCall, event: AuditEvent): AuditUndoReply {
  const { world, input } = call;
  const earlier = undoneBy(world, event);
  if (earlier) return { ok: true, id: earlier };
  const reason = readText(input.reason, "Причина", 1000).trim() || "Отмена изменения";
  const record = demandUndoable(call, event);
  asRefused(() => demandNoUnseenTwin(twinsAfterUndo(call, event), input.beside, "Такая же сумма уже записана"));
  const log = auditLog(world);
  const length = log.length;
  asRefused(() => record.restore(call, changesOf(event), reason));
  const left = log.slice(length).find(({ entity, entityId }) => entity === event.entity && entityId === event.entityId);
  if (!left) throw new Refusal(422, CHANGED, { code: "AUDIT_RECORD_CHANGED" });
  left.detail.undoes = event.id;
  left.reason ||= reason;
  undone(world).set(event.id, left.id);
  return { ok: true, id: left.id };
}
