import type { OutboxWrite } from "../../../contracts/outbox";
import { LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { asText, isRecord } from "../../../lib/parse";
import { idInPath } from "./bodies";

/** The forms of reminders and hiring records that the outbox has to know without their areas. */

const REMINDER_OPERATIONS = ["edit", "toggle", "delete"] as const;

interface ReminderTarget {
  operation: "create" | (typeof REMINDER_OPERATIONS)[number];
  id?: string;
}

export const REMINDER_RHYTHMS: readonly unknown[] = ["once", "daily", "weekly", "monthly", "interval"];

export type Test = (value: unknown) => boolean;

export const isText: Test = (value) => typeof value === "string";
export const isWholeOrNull: Test = (value) => value === null || Number.isSafeInteger(value);
export const isTextOrNull: Test = (value) => value === null || isText(value);

export function isWholeIn(value: unknown, from: number, to = Number.MAX_SAFE_INTEGER): boolean {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= from && value <= to;
}

export function isZoneOffset(value: unknown): boolean {
  return isWholeIn(value, -840, 840);
}

/** The same test for several fields, named in one line. */
export function fields(names: string, test: Test): Record<string, Test> {
  return Object.fromEntries(names.split(" ").map((name) => [name, test]));
}

export function hasExactly(value: unknown, shape: Record<string, Test>): boolean {
  const tests = Object.entries(shape);
  return (
    isRecord(value) && Object.keys(value).length === tests.length && tests.every(([name, test]) => test(value[name]))
  );
}

export function isReminderState(state: unknown): boolean {
  return hasExactly(state, {
    ...fields("text timeHm nextFireUtc createdAt", isText),
    ...fields("weekday monthDay intervalMin countLeft", isWholeOrNull),
    kind: (kind) => REMINDER_RHYTHMS.includes(kind),
    tzOffsetMin: isZoneOffset,
    enabled: (enabled) => typeof enabled === "boolean",
  });
}

export function reminderPath(path: string): ReminderTarget | undefined {
  if (path === "/api/reminders") return { operation: "create" };
  const [, id, action] = /^\/api\/reminders\/([\w-]+)\/(\w+)$/.exec(path) ?? [];
  const operation = REMINDER_OPERATIONS.find((name) => name === action);
  return operation && { operation, id };
}

export function hiringEditPath(path: string): { entity: "lead" | "interview" } | undefined {
  if (/^\/api\/leads\/[\w-]+\/status$/.test(path)) return { entity: "lead" };
  return /^\/api\/interviews\/[\w-]+$/.test(path) ? { entity: "interview" } : undefined;
}

/** The list that shows a hiring write. A booking is its lead's until the interview exists. */
export function hiringListOf({ path, body }: Pick<OutboxWrite, "path" | "body">): "leads" | "interviews" {
  return body.action === "convert" || path.startsWith("/api/leads") ? "leads" : "interviews";
}

export function hiringCommandIdentity({ path, body, meta }: OutboxWrite): string | undefined {
  if (meta.kind !== "hiring-command") return undefined;
  return `${meta.entity}:${asText(meta.entityId ?? body.leadId) || idInPath(path)}`;
}

export function leadStatusLabel(status: string): string {
  return LEAD_STATUS_MAP[status]?.label ?? status;
}

export function ownPrincipal({ body }: OutboxWrite): string {
  return asText(body.expectedAccountPrincipal ?? body.expectedActorId);
}

export function withdrawalPath(slotId: unknown): string {
  return `/api/my/enroll/${encodeURIComponent(asText(slotId))}/withdraw`;
}
