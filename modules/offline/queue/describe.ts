// What a write on the device is, in a person's words. Only named fields are ever shown: a body may hold secrets.
import type { OutboxEntry, OutboxKind, ScopedConfirmation, WriteBody } from "../../../contracts/outbox";
import { dayAndTime, dottedDate, isIsoDate } from "../../../lib/domain/dates";
import { nextFireLocal, type Schedule, scheduleOf } from "../../../lib/domain/reminder-words";
import { INTERVIEW_STATUSES } from "../../../lib/domain/staff-tables";
import { TASK_ACTIONS } from "../../../lib/domain/task-words";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { idInPath, slotOf } from "../outbox/bodies";
import { hiringListOf, leadStatusLabel, reminderPath } from "../outbox/domain-rules";
import { familyOf } from "../outbox/kinds";
import { host } from "../outbox/state";
import { statusWord } from "../workspace/domains/words";
import { recordsBefore, sumFieldOf, typedValues } from "./typed-values";

export type QueueRow = OutboxEntry | ScopedConfirmation;

export const isEntry = (row: QueueRow): row is OutboxEntry => !("receipt" in row);

const TITLES: Partial<Record<OutboxKind, string>> = {
  "profile-edit": "Контакты профиля",
  check: "Чек",
  "addon-sale": "Допродажа",
  "expense-file": "Файл расхода",
  "expense-receipt": "Чек расхода",
  "task-comment": "Комментарий к задаче",
};

/** The kinds that a host of the key's kind shows besides. */
const RELATED_KINDS: Readonly<Record<string, readonly string[] | undefined>> = {
  "task-create": ["task-create-files"],
  "hiring-edit": ["hiring-command"],
  shift: ["shift-request", "shift-withdraw"],
};

export function joined(parts: readonly unknown[]): string {
  return parts.filter(Boolean).map(asText).filter(Boolean).join(" · ");
}

export function kindOf(row: QueueRow): OutboxKind {
  return (isEntry(row) ? row.meta.kind : row.kind) ?? (row.path === "/api/tasks" ? "task-create" : "summary-note");
}

/** Whether a host with these `data-` fields shows the row. */
export function isShownIn(row: QueueRow, fields: DOMStringMap): boolean {
  const { city, entityPath, entityPrefix, entityExcept, refusedOnlyOf, hiringPending, offlineKind, unconfirmedOnly } =
    fields;
  const { path, body } = row;
  const kind = kindOf(row);
  if (familyOf(kind) === "personal") return offlineKind === "reminders";
  if (unconfirmedOnly !== undefined && !isEntry(row)) return false;
  if (city && ![body.city, body.expectedCity, body.expectedCities].flat().includes(city)) return false;
  if (hiringPending && hiringListOf(row) !== hiringPending) return false;
  if (entityPath && path !== entityPath) return false;
  if (entityExcept && path.startsWith(entityExcept)) return false;
  if (refusedOnlyOf && path.startsWith(refusedOnlyOf) && !(isEntry(row) && row.status === "failed")) return false;
  const convertsLead = entityPrefix === "/api/leads/" && kind === "hiring-command" && body.action === "convert";
  if (entityPrefix && !path.startsWith(entityPrefix) && !convertsLead) return false;
  return !offlineKind || offlineKind === kind || Boolean(RELATED_KINDS[offlineKind]?.includes(kind));
}

const isOfLead = (row: QueueRow) => hiringListOf(row) === "leads";

function resourceTitle(row: QueueRow): string {
  const { name, title } = row.body;
  const given = isEntry(row) && row.meta.title;
  const isCommand = kindOf(row) === "operation-command";
  // A command's body may name the file or the place that it sends.
  const named = asText((isCommand ? given || name || title : name || title || given) || "");
  if (named) return named;
  if (isCommand) return "Изменение";
  const taskId = isEntry(row) ? "" : asText(asRecord(asRecord(row.receipt).offlineReceipt).taskId);
  return `Задача №${taskId || idInPath(row.path)}`;
}

export function titleOf(row: QueueRow): string {
  const { path, body } = row;
  const kind = kindOf(row);
  if (familyOf(kind) === "personal") return asText(body.text) || `Напоминание · ${reminderPath(path)?.operation}`;
  if (kind === "gallery-photo") return asText(body.filename);
  if (familyOf(kind) === "resource") return resourceTitle(row);
  if (familyOf(kind) === "shift") {
    const { date, time } = slotOf(body);
    return joined([kind === "shift-withdraw" ? "Отзыв заявки" : "Заявка на смену", date, time]);
  }
  if (kind === "hiring-create") return asText(body.name || body.phone) || "Новая запись";
  if (kind === "hiring-edit" || kind === "hiring-command") {
    const id = asText(body.leadId) || idInPath(path);
    return isOfLead(row) ? `Правка лида №${id}` : `Правка собеседования №${id}`;
  }
  const unnamed = kind === "summary-note" ? `Заметка · ${asText(body.date)}` : asText(body.name) || "Изменение";
  return TITLES[kind] ?? (asText(body.title) || unnamed);
}

function contactsOf({ full_name, name = full_name, phone, telegram, comment }: WriteBody): string {
  return joined([name, phone, telegram, comment]);
}

/** Whose card it is. An edit shows what was typed: after a conflict this is the only place that still has it. */
function commandSubject(body: WriteBody): string {
  return contactsOf(body) || asText(asRecord(body.expectedCurrent).name);
}

const hiringStatus = (row: QueueRow, code: unknown) =>
  isOfLead(row) ? leadStatusLabel(asText(code)) : (INTERVIEW_STATUSES[asText(code)]?.label ?? asText(code));

/** A waiting mark may have been corrected. */
const markOf = (row: QueueRow) => (isEntry(row) && asRecord(row.meta.next).status) || row.body.status;

/** Only where it was chosen: an edit carries the whole card. */
function chosenStatus(row: QueueRow): string {
  const [status, { expectedCurrent }] = [markOf(row), row.body];
  return status && status !== asRecord(expectedCurrent).status ? `Статус: ${hiringStatus(row, status)}` : "";
}

function hiringCommandDetails(row: QueueRow): string {
  // The status line has the refusal.
  if (isEntry(row) && row.status === "failed") return "";
  if (row.body.action !== "sms") {
    return isEntry(row) ? "Команда сохранена на телефоне · ожидает сервера" : "Сервер подтвердил команду";
  }
  return isEntry(row)
    ? "Запрос SMS сохранён на телефоне · ожидает сервера"
    : "Сервер принял запрос SMS · доставку проверяйте в карточке";
}

/** Of stock. */
const countOf = ({ qty, qtyActual = qty }: Record<string, unknown>) =>
  (typeof qtyActual === "number" || typeof qtyActual === "string") && qtyActual !== "" && `${qtyActual} шт.`;

/** One that is switched or deleted names only itself. */
function reminderDetails({ text, onceLocal, count, expectedCurrent, ...schedule }: WriteBody): string {
  if (!text) return asText(asRecord(expectedCurrent).text);
  const { often, day, time } = scheduleOf(schedule as unknown as Schedule);
  const [date = "", hour] = asText(onceLocal).split(" ");
  const once = schedule.kind === "once" && [dottedDate(date), hour];
  return joined([often, day, time, ...(once || []), count && `Повторов: ${count}`]);
}

function saidOf(row: QueueRow): string {
  const { body } = row;
  const kind = kindOf(row);
  if (kind === "addon-sale") return isEntry(row) ? asText(row.meta.goods) : "";
  if (kind === "profile-edit") return joined([body.full_name, body.telegram]);
  if (kind === "hiring-create") {
    const meeting = [body.scheduledDate && dottedDate(asText(body.scheduledDate)), body.time];
    // Once refused, this is the only place that still has what was typed.
    const isRefused = isEntry(row) && row.status === "failed";
    return joined([body.phone, ...meeting, ...(isRefused ? [body.telegram, body.chatUrl, body.comment] : [])]);
  }
  if (kind === "hiring-command") return joined([commandSubject(body), chosenStatus(row), hiringCommandDetails(row)]);
  if (kind === "task-command") return joined([TASK_ACTIONS[asText(body.action)], body.comment, body.descr]);
  if (kind === "gallery-photo") return `${Math.ceil(asNumber(body.bytes) / 1024)} КБ · файл на телефоне`;
  if (kind === "hiring-edit" && !isOfLead(row)) return joined([contactsOf(body), chosenStatus(row)]);
  if (kind === "hiring-edit") {
    return joined([`Статус: ${leadStatusLabel(asText(markOf(row)))}`, asText(body.callback_at).replace("T", " ")]);
  }
  if (kind === "operation-command" && countOf(body)) return joined([countOf(body), body.comment]);
  const callStatus = body.offlineOperation === "shift.slot.update" && statusWord("shifts", body.status);
  if (body.slot_time || callStatus) {
    const day = body.slot_date && dottedDate(asText(body.slot_date));
    return joined([body.phone, day, body.slot_time, callStatus && `Статус: ${callStatus}`]);
  }
  if (body.note || body.descr) return asText(body.note || body.descr);
  const day = kind !== "summary-note" && asText(body.date);
  return joined([day && isIsoDate(day) && dottedDate(day), body.text || body.comment, body.reason]);
}

const DOTTED_DATE = /(\d\d)\.(\d\d)\.(\d{4})/g;

/** However it is spelt. A date keeps its parts apart: a bonus of 200 is not said by 20.07.2026. */
const bare = (text: string) =>
  text
    .toLowerCase()
    .replace(DOTTED_DATE, "$1d$2d$3")
    .replace(/[^\p{L}\p{N}]/gu, "");

/** Of whom or of what, where the write itself names only ids: deleted bookings, say. */
function subjectsOf({ body }: QueueRow): string[] {
  const texts = recordsBefore(body).map(({ name, full_name, employee_name, title, slot_date, slot_time }) => {
    const day = slot_date && dottedDate(asText(slot_date));
    return [name ?? full_name ?? employee_name ?? title, day, slot_time].filter(Boolean).map(asText).join(" ");
  });
  return texts.filter(Boolean);
}

/** Which day of the city it is about. A plan and a check name it only in the read that they stand on. */
export function dayOf({ body, meta }: OutboxEntry): string {
  const { date, slot_date } = asRecord(body.expectedCurrent);
  const read = new URLSearchParams(meta.readPath?.split("?")[1]).get("date");
  const day = asText(body.date ?? body.business_date ?? body.slot_date ?? date ?? slot_date ?? read);
  return isIsoDate(day) ? day : "";
}

/** The best words there are, and then whatever they leave out of what was typed. */
export function detailsOf(row: QueueRow): string {
  // Its body also has the fields of the kinds that were not chosen.
  if (familyOf(kindOf(row)) === "personal") return reminderDetails(row.body);
  const { cities } = host().getState();
  const day = isEntry(row) && row.meta.domain === "workday" ? dottedDate(dayOf(row)) : "";
  const words = saidOf(row);
  const said = joined([!words.includes(day) && day, words]);
  const heard = bare(titleOf(row) + said);
  /** A code has other words in another area. */
  const isSaid = (text: string) => text.startsWith("Статус: ") && said.includes("Статус: ");
  const rest = [...subjectsOf(row), ...typedValues(row.body, cities)].filter(
    (text) => !isSaid(text) && !heard.includes(bare(text.replace(/^[^:]+: /, ""))),
  );
  return joined([said, ...rest]);
}

/** The money that a write is about, of a shift its takings; for a corrected check also what it was. */
export function amountOf(row: QueueRow, format: (amount: number) => string): string {
  const { body } = row;
  const sold = isEntry(row) && typeof row.meta.total_minor === "number" ? row.meta.total_minor / 100 : undefined;
  const wanted = asNumber(sold ?? body[sumFieldOf(body) ?? ""], Number.NaN);
  const seen = typeof body.expected_amount_minor === "number" ? body.expected_amount_minor / 100 : Number.NaN;
  return [seen, wanted].filter(Number.isFinite).map(format).join(" → ");
}

function reminderStatus(row: QueueRow): string {
  if (!isEntry(row)) return "Сервер принял · ожидаем обновления списка";
  if (row.status === "failed") return `Не отправлено: ${row.lastError}`;
  return `Сохранено на устройстве · ${row.lastError || "ожидает отправки"}`;
}

export function statusOf(row: QueueRow): string {
  if (familyOf(kindOf(row)) === "personal") return reminderStatus(row);
  if (!isEntry(row) && row.kind === "hiring-create") return "Сохранено на сервере · ожидаем обновления списка";
  if (!isEntry(row) && familyOf(kindOf(row)) === "own") return "Сервер подтвердил";
  if (!isEntry(row)) return "Сервер принял запись · ожидаем обновления раздела";
  if (row.status === "failed") return `Не отправлено: ${row.lastError}`;
  return row.lastError ? `Сохранено на телефоне · ${row.lastError}` : "Сохранено на телефоне · ожидает отправки";
}

const MONEY_ADVICE: Partial<Record<OutboxKind, string>> = {
  check: "Этот чек мог не попасть в кассу. Если повтор не поможет, сверь его с менеджером",
  "addon-sale": "Эта продажа могла не попасть в кассу. Если повтор не поможет, сверь её с менеджером",
};

/** Whoever took the money must know what to do. An earlier attempt without an answer may still have been stored. */
export function adviceOf(row: QueueRow): string | undefined {
  return isEntry(row) && row.status === "failed" ? MONEY_ADVICE[kindOf(row)] : undefined;
}

/** What the server holds instead, and that nothing was overwritten. */
export function conflictOf(row: QueueRow): [theirs: string, assurance: string] | undefined {
  if (!isEntry(row) || !row.conflict) return undefined;
  const { message, current, currentNote } = row.conflict;
  if (kindOf(row) === "summary-note") {
    const theirs = asText(currentNote) ? `На сервере: ${asText(currentNote)}` : "На сервере: заметка удалена";
    return [theirs, "Ваш текст сохранён выше. Автоматическая перезапись остановлена."];
  }
  if (familyOf(kindOf(row)) === "personal") {
    const { text, nextFireUtc, tzOffsetMin } = asRecord(asRecord(current).offlineState ?? current);
    const next = nextFireLocal({ nextFireUtc: asText(nextFireUtc), tzOffsetMin: asNumber(tzOffsetMin) });
    const theirs = joined([text || "напоминание недоступно", next && dayAndTime(next)]);
    return [`На сервере: ${theirs}`, "Ваш вариант сохранён; автоматическая перезапись остановлена."];
  }
  // A person's own card stands among its baseline's facts, or as its row.
  const { offlineCommandState, offlineEditState, facts, row: card } = asRecord(current);
  const record = asRecord(offlineCommandState ?? offlineEditState ?? facts ?? card ?? current);
  // A booking's call status is a code of the shift board, which a lead's may share.
  const status =
    statusWord(asText(row.meta.domain), record.status) ||
    (record.slot_time === undefined && hiringStatus(row, record.status));
  // The status line mostly quotes the same refusal.
  const isQuoted = Boolean(message) && message === row.lastError;
  const theirs = joined([
    !isQuoted && (message || "Данные изменены на сервере"),
    contactsOf(record),
    countOf(record),
    record.slot_time,
    status,
  ]);
  return [theirs, "Ваш вариант сохранён; автоматическая перезапись остановлена."];
}
