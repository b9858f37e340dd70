import type { OutboxEntry, OutboxMeta, ShiftKind, WriteBody } from "../../../contracts/outbox";
import type { SummaryNoteCommand } from "../../../contracts/summary";
import { mondayOf } from "../../../lib/domain/calendar";
import { isCalendarDate } from "../../../lib/domain/dates";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { copyWithFiles, slotOf } from "./bodies";
import { pwaHiringEditPath, withdrawalPath } from "./domain-rules";
import { pwaEnqueue } from "./enqueue";
import { pwaFence, pwaHiringProfile } from "./fence";
import { leasedIdentity } from "./identity-record";
import { pwaShiftWrite } from "./kinds";
import { pwaHiringActorId, pwaScopedCanWrite } from "./rights";
import { pwaFlushQueue } from "./sending";

type CityKind = ShiftKind | "hiring-edit" | "task-create" | "summary-note";

/** Stamps a write in some cities with its protocol and author, queues it and starts sending. */
async function pwaScopedEnqueue(path: string, fields: object, kind: CityKind): Promise<OutboxEntry> {
  const fence = pwaFence();
  const profile = pwaHiringProfile();
  const isShift = pwaShiftWrite({ kind });
  const author = isShift
    ? { expectedActorId: fence.actor, expectedEmployeeId: asText(profile?.employee_id) }
    : { expectedActorId: pwaHiringActorId() };
  const typed = copyWithFiles(fields);
  if (Object.entries(author).some(([name, value]) => typed[name] && asText(typed[name]) !== value)) {
    throw new Error("Аккаунт изменился — сохраните запись из своей формы");
  }
  const body = { ...typed, offlineProtocol: kind === "hiring-edit" ? 2 : 1, ...author };
  const meta: OutboxMeta = { kind, actorRef: fence.actor, ...pwaHiringEditPath(path) };
  if (!fence.holds() || !pwaScopedCanWrite(profile, { path, body, meta })) {
    throw new Error("Нет доступа к сохранению в этих городах");
  }
  const identity = await leasedIdentity(fence);
  if (!fence.holds()) throw new Error("Аккаунт изменился — форма сохранена");
  if (!identity) throw new Error("Для сохранения без связи сначала войдите с интернетом. Локальный доступ — 24 часа");
  if (isShift) {
    const { date } = slotOf(body);
    if (!isCalendarDate(date)) throw new Error("Не подтверждена дата смены");
    meta.week = mondayOf(date);
  }
  const entry = await pwaEnqueue(path, body, meta);
  void pwaFlushQueue();
  return entry;
}

export function pwaShiftEnqueue(path: string, body: WriteBody, kind: ShiftKind): Promise<OutboxEntry> {
  const paths: Record<string, string> = {
    "shift-request": "/api/my/enroll",
    "shift-withdraw": withdrawalPath(body.slotId),
  };
  if (path !== paths[kind]) throw new Error("Недопустимая запись смены");
  return pwaScopedEnqueue(path, body, kind);
}

export async function pwaHiringEditEnqueue(path: string, body: WriteBody, entity: string): Promise<OutboxEntry> {
  if (pwaHiringEditPath(path)?.entity !== entity) throw new Error("Недопустимая правка карточки");
  const callback = entity === "lead" && body.status !== "callback" && { callback_at: null };
  return pwaScopedEnqueue(path, { ...body, clientKey: body.clientKey || newClientKey(), ...callback }, "hiring-edit");
}

/** A new task without attachments. */
export function pwaTaskEnqueue(task: object): Promise<OutboxEntry> {
  return pwaScopedEnqueue("/api/tasks", { attachment_ids: [], ...task }, "task-create");
}

export function pwaSummaryNoteEnqueue(command: SummaryNoteCommand): Promise<OutboxEntry> {
  const { city, date, note, expectedNote, clientKey } = command;
  return pwaScopedEnqueue("/api/summary-notes", { city, date, note, expectedNote, clientKey }, "summary-note");
}
