import type { OutboxEntry, OutboxMeta, ShiftKind, WriteBody } from "../../../contracts/outbox";
import type { SummaryNoteCommand } from "../../../contracts/summary";
import { mondayOf } from "../../../lib/domain/calendar";
import { isCalendarDate } from "../../../lib/domain/dates";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { copyWithFiles, slotOf } from "./bodies";
import { hiringEditPath, withdrawalPath } from "./domain-rules";
import { queueWrite } from "./enqueue";
import { accessFence, actingProfile } from "./fence";
import { writingIdentity } from "./identity-record";
import { isShiftWrite } from "./kinds";
import { actingHiringId, canWriteScoped } from "./rights";
import { flushQueue } from "./sending";

type CityKind = ShiftKind | "hiring-edit" | "task-create" | "summary-note";

/** Stamps a write in some cities with its protocol and author, queues it and starts sending. */
async function enqueueScoped(path: string, fields: object, kind: CityKind): Promise<OutboxEntry> {
  const fence = accessFence();
  const profile = actingProfile();
  const isShift = isShiftWrite({ kind });
  const author = isShift
    ? { expectedActorId: fence.actor, expectedEmployeeId: asText(profile?.employee_id) }
    : { expectedActorId: actingHiringId() };
  const typed = copyWithFiles(fields);
  if (Object.entries(author).some(([name, value]) => typed[name] && asText(typed[name]) !== value)) {
    throw new Error("Аккаунт изменился — сохраните запись из своей формы");
  }
  const body = { ...typed, offlineProtocol: kind === "hiring-edit" ? 2 : 1, ...author };
  const meta: OutboxMeta = { kind, actorRef: fence.actor, ...hiringEditPath(path) };
  if (!fence.holds() || !canWriteScoped(profile, { path, body, meta })) {
    throw new Error("Нет доступа к сохранению в этих городах");
  }
  const identity = await writingIdentity(fence);
  if (!fence.holds()) throw new Error("Аккаунт изменился — форма сохранена");
  if (!identity) throw new Error("Для сохранения без связи сначала войдите с интернетом. Локальный доступ — 24 часа");
  if (isShift) {
    const { date } = slotOf(body);
    if (!isCalendarDate(date)) throw new Error("Не подтверждена дата смены");
    meta.week = mondayOf(date);
  }
  const entry = await queueWrite(path, body, meta);
  void flushQueue();
  return entry;
}

export function enqueueShift(path: string, body: WriteBody, kind: ShiftKind): Promise<OutboxEntry> {
  const paths: Record<string, string> = {
    "shift-request": "/api/my/enroll",
    "shift-withdraw": withdrawalPath(body.slotId),
  };
  if (path !== paths[kind]) throw new Error("Недопустимая запись смены");
  return enqueueScoped(path, body, kind);
}

export async function enqueueHiringEdit(path: string, body: WriteBody, entity: string): Promise<OutboxEntry> {
  if (hiringEditPath(path)?.entity !== entity) throw new Error("Недопустимая правка карточки");
  const callback = entity === "lead" && body.status !== "callback" && { callback_at: null };
  return enqueueScoped(path, { ...body, clientKey: body.clientKey || newClientKey(), ...callback }, "hiring-edit");
}

/** A new task without attachments. */
export function enqueueTask(task: object): Promise<OutboxEntry> {
  return enqueueScoped("/api/tasks", { attachment_ids: [], ...task }, "task-create");
}

export function enqueueSummaryNote(command: SummaryNoteCommand): Promise<OutboxEntry> {
  const { city, date, note, expectedNote, clientKey } = command;
  return enqueueScoped("/api/summary-notes", { city, date, note, expectedNote, clientKey }, "summary-note");
}
