// What a notification is about: the screen, and the record to show there.
import type { ReadableNotification } from "../../contracts/notifications";
import type { RevealTarget } from "../../contracts/screen";

type Named = Pick<ReadableNotification, "kind" | "entityId">;

/** Records of different types can share an id, so the prefix says which type is meant. The first that fits counts. */
const ENTITIES: readonly [kind: string, form: RegExp][] = [
  ["registration", /^reg:(?<id>.+)$/],
  ["task", /^task:(?<id>[^:]+)/],
  ["post", /^post-pending-(?<id>.+)$/],
  ["post", /^post-decided-(?<id>.+)-(approved|rejected)$/],
  ["document", /^docexp:(?<id>[^:]+)/],
  ["employee", /^hr:[^:]*:(?<id>[^:]+):/],
  ["addon-sale", /^addon-sale:(?<id>.+)$/],
  ["city", /^city-provision:(?<id>[^:]+)(:(?<stage>[^:]+))?/],
  ["stock-audit", /^invauditdone:(?<id>.+)$/],
  ["delivery", /^check-delivery:(?<id>[^:]+)/],
  ["reminder", /^reminder:(?<id>.+)$/],
  ["day", /^(?<id>\d{4}-\d\d-\d\d)$/],
];

/** Without a prefix the notification's own kind says it. */
const KINDS: Readonly<Record<string, string>> = {
  check: "check",
  check_alert: "check",
  expense_decided: "expense",
  expense_pending: "expense",
  hr: "employee",
  interview: "interview",
  inventory_arrival: "inventory",
  lead: "lead",
  shift_finished: "shift",
  shift_started: "shift",
};

/** For one without a record it names the notification's kind, by which the settings choose their tab. */
export function targetOf({ kind, entityId }: Named): RevealTarget {
  const entity = (entityId ?? "").trim();
  for (const [type, form] of ENTITIES) {
    const found = form.exec(entity)?.groups;
    if (found) return { kind: type, ...found };
  }
  return entity ? { kind: KINDS[kind] ?? kind, id: entity } : { kind };
}
