import type { OutboxEntry } from "../../../contracts/outbox";
import { asText } from "../../../lib/parse";
import { intentKey, isSameResourceBody, noteOrder, notesOfSameDay, queuedBytes, slotOf } from "./bodies";
import { hiringCommandIdentity, reminderPath } from "./domain-rules";
import { isReminderWrite, isShiftWrite } from "./kinds";

/** A new entry against the rows that are stored already. Decided inside the transaction that stores it. */

const ANOTHER_INTENT = "Запись уже ожидает отправки с другими данными";
const BEHIND_REFUSED = "Прошлое изменение отклонено сервером. Убери его из очереди и повтори";
const FILE_BYTES_LIMIT = 64 * 1024 * 1024;

function sharesKey(entry: OutboxEntry, row: OutboxEntry): boolean {
  const isSameScope = row.meta.personalScope === entry.meta.personalScope;
  const isSamePlace = isReminderWrite(entry) ? isReminderWrite(row) && isSameScope : row.path === entry.path;
  const key = intentKey(entry.body);
  const { clientKey } = entry.body;
  // A row of a former scope is out of everybody's sight, so it may block its own key but not its whole shift.
  const isSameKey =
    (isSameScope && key !== "" && key === intentKey(row.body)) || (clientKey && clientKey === row.body.clientKey);
  return isSamePlace && Boolean(isSameKey);
}

/** What may have only one waiting write at a time. */
function targetOf(entry: OutboxEntry): string | undefined {
  const { path, body, meta } = entry;
  if (meta.kind === "profile-edit") return `profile ${meta.personalScope}`;
  if (meta.kind === "hiring-command") return `hiring ${body.city} ${hiringCommandIdentity(entry)}`;
  // A second edit would stand on the state that the first one replaces, and could only end in a conflict.
  if (meta.kind === "hiring-edit") return `hiring ${path}`;
  if (isShiftWrite(entry)) return `slot ${body.city} ${slotOf(body).date} ${slotOf(body).time}`;
  const reminderId = reminderPath(path)?.id;
  return reminderId && `reminder ${meta.personalScope} ${reminderId}`;
}

/** What was typed into a candidate's card stays there to be read, while calls and marks of that card go on. */
const holdsNobodyBack = ({ status, meta }: OutboxEntry) =>
  status === "failed" && (meta.kind === "hiring-command" || meta.kind === "hiring-edit");

function overfillsDevice(entry: OutboxEntry, rows: OutboxEntry[]): boolean {
  const isCapped =
    entry.meta.kind === "task-create-files" || asText(entry.body.offlineOperation).startsWith("employee.");
  return isCapped && queuedBytes([entry]) > 0 && queuedBytes([entry, ...rows]) > FILE_BYTES_LIMIT;
}

/** Of the same person, and about what may have only one waiting write. */
export function rowsAhead(entry: OutboxEntry, rows: OutboxEntry[]): OutboxEntry[] {
  const target = targetOf(entry);
  return target
    ? rows.filter((row) => row.actorRef === entry.actorRef && targetOf(row) === target && !holdsNobodyBack(row))
    : [];
}

/** The stored entry of this very intent, or nothing when it is new. Throws when it may not stand beside the rows. */
export function findTwin(entry: OutboxEntry, rows: OutboxEntry[]): OutboxEntry | undefined {
  const own = rows.filter(({ actorRef }) => actorRef === entry.actorRef);
  const twin = own.find((row) => sharesKey(entry, row));
  if (twin) {
    if (twin.path !== entry.path || !isSameResourceBody(twin.body, entry.body)) throw new Error(ANOTHER_INTENT);
    return twin;
  }
  if (overfillsDevice(entry, rows)) {
    throw new Error("Очередь файлов заполнена. Дождитесь отправки; исходная задача и вложения остаются в черновике");
  }
  const [ahead] = rowsAhead(entry, own);
  if (ahead) throw new Error(ahead.status === "failed" ? BEHIND_REFUSED : ANOTHER_INTENT);
  return undefined;
}

/** Behind every stored row, also within one millisecond or after the clock was set back. */
export function placeLast(entry: OutboxEntry, rows: OutboxEntry[]): void {
  entry.createdAt = Math.max(entry.createdAt, ...rows.map(({ createdAt }) => (createdAt || 0) + 1));
  if (entry.meta.kind !== "summary-note") return;
  const [latest] = notesOfSameDay(entry, rows).sort((a, b) => noteOrder(b) - noteOrder(a));
  entry.meta.noteSequence = Math.max(Date.now(), latest ? noteOrder(latest) : 0) + 1;
  if (latest) entry.meta.predecessorClientKey = asText(latest.body.clientKey);
}
