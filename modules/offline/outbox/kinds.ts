import type { OutboxKind, OutboxMeta, ScopedKind } from "../../../contracts/outbox";

/** Decides which scope a write belongs to, and so who sees it and how it is checked. */
type Family = "plain" | "cities" | "shift" | "personal" | "own" | "resource";

const FAMILIES: Record<OutboxKind, Family> = {
  check: "plain",
  "addon-sale": "plain",
  "expense-file": "plain",
  "expense-receipt": "plain",
  "task-comment": "plain",
  "hiring-create": "cities",
  "hiring-edit": "cities",
  "hiring-command": "cities",
  "task-create": "cities",
  "summary-note": "cities",
  "shift-request": "shift",
  "shift-withdraw": "shift",
  "reminder-create": "personal",
  "reminder-edit": "personal",
  "reminder-toggle": "personal",
  "reminder-delete": "personal",
  "profile-edit": "own",
  "gallery-create": "own",
  "gallery-photo": "own",
  "task-command": "resource",
  "task-file": "resource",
  "task-create-files": "resource",
  "document-upload": "resource",
  "operation-command": "resource",
};

/** An entry has its kind and scope in `meta`, a confirmation at the top. */
export interface KindedRow {
  meta?: OutboxMeta;
  kind?: OutboxKind;
  personalScope?: string;
}

export function familyOf(kind: OutboxKind | undefined): Family {
  return (kind && FAMILIES[kind]) || "plain";
}

export function isScopedKind(kind: OutboxKind | undefined): kind is ScopedKind {
  return familyOf(kind) !== "plain";
}

export function familyOfRow(row: KindedRow): Family {
  return familyOf(row.meta?.kind ?? row.kind);
}

export const isScopedWrite = (row: KindedRow): boolean => familyOfRow(row) !== "plain";
export const isResourceWrite = (row: KindedRow): boolean => familyOfRow(row) === "resource";
export const isOwnWrite = (row: KindedRow): boolean => familyOfRow(row) === "own";
export const isReminderWrite = (row: KindedRow): boolean => familyOfRow(row) === "personal";
export const isShiftWrite = (row: KindedRow): boolean => familyOfRow(row) === "shift";
