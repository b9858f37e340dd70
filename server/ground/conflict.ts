// The refusal of whoever was overtaken by a colleague: it says who that was and which fields have moved, with what they hold
// now. So no form, queue or developer has to compare two versions to find out.
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { type ChangeRow, changeRows } from "../../lib/domain/audit/rows";
import { asRecords, isRecord } from "../../lib/parse";
import { OTHER_DATA, readyRows } from "../history/fields";
import type { AuditEvent } from "./audit";
import type { Call } from "./call";
import { type Body, Refusal } from "./http";

interface MovedField {
  /** As the log names it. */
  field: string;
  label: string;
  /** Left out where it is too much to be said in passing. */
  now?: string;
}

const MOST_FIELDS = 6;
const MOST_VALUES = 3;
const SAID_IN_PASSING = 60;

/** `fields` are mostly the `lastChange` of the record's trail, with its `current` values. */
export function conflict(message: string, fields: Body = {}): Refusal {
  const moved = asRecords(fields.moved).map(({ label, now }) => (now ? `${label} — ${now}` : label));
  if (!moved.length) return new Refusal(409, message, { conflict: true, ...fields });
  const told = [message, ...moved, fields.changedBy].join(" · ");
  return new Refusal(409, told, { conflict: true, inShort: message, ...fields });
}

/** The values that the write was made over: `before`, `expectedCurrent`, `expectedRevision` and their like. */
function seenBy({ input }: Pick<Call, "input">): Body {
  const seen: Body = {};
  for (const [name, value] of Object.entries(input)) {
    const [, initial = "", rest = ""] = /^expected_?(\w)(\w+)$/.exec(name) ?? [];
    if (isRecord(value) && (initial || name === "before")) Object.assign(seen, value, value.rows);
    else if (initial) seen[initial.toLowerCase() + rest] = value;
  }
  return seen;
}

/**
 * What has changed between the record that the caller saw and the present one. `events` are the record's own, oldest first.
 * If none of them left the record as the caller names it, only the last change is told.
 */
export function movedFields(events: readonly AuditEvent[], call: Call): MovedField[] {
  const seen = seenBy(call);
  const isAsSeen = (state: Body = {}) => {
    const shared = Object.keys(state).filter((key) => seen[key] !== undefined);
    return shared.length > 0 && shared.every((key) => isCanonicallyEqual(state[key] ?? null, seen[key]));
  };
  const last = events.at(-1);
  if (!last?.after || isAsSeen(last.after)) return [];
  const { before } = events.findLast((event) => isAsSeen(event.before)) ?? last;
  if (!before) return [];
  const { action, entity, city, after } = last;
  const { cities } = call.world;
  const diff = readyRows(before, after, { entity, city: cities.find(({ code }) => code === city), cities });
  const rows = changeRows({ action, city, detail: { before, after }, presentation: { diff } }, cities);
  // The last change is what has stopped the caller, so its fields come first.
  const isOlder = ({ key }: ChangeRow) => isCanonicallyEqual(last.before?.[key] ?? null, after[key] ?? null);
  return rows
    .filter(({ kind, key }) => kind !== "legacy" && key !== OTHER_DATA.field)
    .sort((one, other) => Number(isOlder(one)) - Number(isOlder(other)))
    .slice(0, MOST_FIELDS)
    .map(({ key: field, label, before: was, after: now }, place) => ({
      field,
      label,
      ...(place < MOST_VALUES && now !== was && now.length <= SAID_IN_PASSING && { now }),
    }));
}
