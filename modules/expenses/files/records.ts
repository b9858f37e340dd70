/*
 * Holds what the parts dealing with expense files share: their API path, the reading of file
 * records from a reply, icon and short name, and the notice sent after a change. Values from the
 * server pass through the parse helpers before they are used.
 */
import type { ExpenseFileRecord } from "../../../contracts/expense-files";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { icon } from "../../../lib/dom/icon";
import { expenseKindOf } from "../../../lib/domain/expenses";
import { announceExpenseChange } from "../../../lib/net/expense-notice";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

const SHORT_NAME_LENGTH = 28;

/**
 * Without a file id, or with an empty one, this is the path of the whole list. Ids are encoded, so
 * a slash in one cannot add a path segment.
 */
export function filesPath(expenseId: string, fileId?: string): string {
  const path = `/api/expenses/${encodeURIComponent(expenseId)}/files`;
  return fileId ? `${path}/${encodeURIComponent(fileId)}` : path;
}

export function parseFiles(items: unknown): ExpenseFileRecord[] {
  return asRecords(items).map(({ id, name, mime, size }) => ({
    id: asText(id),
    name: asText(name),
    mime: asText(mime),
    size: asNumber(size),
  }));
}

/**
 * Whatever does not mention "pdf" gets the picture icon, a missing type included.
 */
export function fileIcon(mime: string): Html {
  return mime.includes("pdf") ? icon("file-text") : icon("image");
}

/**
 * Cuts after 28 characters without a mark; an empty name becomes "файл".
 */
export function shortName(name: string): string {
  return name.slice(0, SHORT_NAME_LENGTH) || "файл";
}

/** A file changes its card's count, and brings a rejected expense back into the day's figures. */
export function announceFileChange(reply: Reply): void {
  // The notice is built from the expense in the reply, not from what the page holds.
  const { id, kind, city, date } = asRecord(reply.expense);
  announceExpenseChange({ id: asText(id), kind: expenseKindOf(kind), city: asText(city), date: asText(date) });
}
