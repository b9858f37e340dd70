/*
 * Decides from a path and a body whether a write may be kept on the device for later sending.
 * `kindOfWrite` picks a single kind, `isQueueablePath` makes sure that the kind has an owner, and
 * then the kind's rule here, or failing that the owner's own hook, judges the body. The rules
 * share small checks for the protocol stamps, the permitted names and the state that an edit
 * expects to find. A write that no kind, rule or hook recognises is refused.
 */
import type { OutboxKind, WriteBody } from "../../../contracts/outbox";
import { isIsoDate } from "../../../lib/domain/dates";
import { isPrincipal } from "../../../lib/domain/identity";
import { LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { asRecord, asText } from "../../../lib/parse";
import { isProtocolKey } from "./bodies";
import {
  fields,
  hasExactly,
  hiringEditPath,
  isReminderState,
  isText,
  isTextOrNull,
  isWholeIn,
  isWholeOrNull,
  isZoneOffset,
  REMINDER_RHYTHMS,
  reminderPath,
  withdrawalPath,
} from "./domain-rules";
import { hasOwner, presentHooks } from "./owners";

/** A write may wait only if the server can take it twice without harm and refuse it once it is stale. */

type Rule = (body: WriteBody, path: string) => boolean;

/**
 * Runs from 8 to 160 characters, dots included. Task comments have a narrower form of their own,
 * without dots and up to 120, so `comment.1` fails there.
 */
const LONG_KEY = /^[\w.:-]{8,160}$/;
const TIME_OF_DAY = /^([01]\d|2[0-3]):[0-5]\d$/;

/**
 * The type is tested first because `RegExp.test` turns its argument into text, and a number or
 * null could then match.
 */
const fits = (form: RegExp, value: unknown) => typeof value === "string" && form.test(value);
const isFilled = (value: unknown) => asText(value) !== "";
const isFilledList = (value: unknown) => Array.isArray(value) && value.length > 0;

/**
 * The protocol is compared strictly, so the text "1" does not pass for the number 1.
 */
function speaks(protocol: number, body: WriteBody): boolean {
  return body.offlineProtocol === protocol && isProtocolKey(body.clientKey) && isFilled(body.expectedActorId);
}

/**
 * Limits which names may appear but does not require them; presence is for the other checks. A
 * name whose value is `undefined` still counts as present.
 */
function hasOnly(body: WriteBody, names: string): boolean {
  const allowed = `offlineProtocol clientKey expectedActorId ${names}`.split(" ");
  return Object.keys(body).every((name) => allowed.includes(name));
}

/**
 * `count` must be given even when there is no limit: null passes, `undefined` does not. The text
 * is measured after trimming, so two letters among spaces are enough and one is not.
 */
function isSchedule(body: WriteBody): boolean {
  const { kind, text } = body;
  const isSound =
    typeof text === "string" &&
    isWholeIn(text.trim().length, 2, 400) &&
    REMINDER_RHYTHMS.includes(kind) &&
    isZoneOffset(body.tzOffsetMin) &&
    (body.count === null || isWholeIn(body.count, 1));
  if (!isSound) return false;
  // This rhythm and `interval` return early, because neither needs `timeHm`. The rest go on to the
  // check of the time of day.
  if (kind === "once") return fits(/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d$/, body.onceLocal);
  if (kind === "interval") return isWholeIn(body.intervalMin, 1);
  if (kind === "weekly" && !isWholeIn(body.weekday, 0, 6)) return false;
  if (kind === "monthly" && !isWholeIn(body.monthDay, 1, 31)) return false;
  return fits(TIME_OF_DAY, body.timeHm);
}

/**
 * One rule serves four operations and learns from the path which is meant. Creation alone goes
 * without `expectedCurrent`; the others must carry the state that they were made against. The last
 * return is left for deletion, which may add nothing else to the stamps.
 */
const reminder: Rule = (body, path) => {
  const operation = reminderPath(path)?.operation;
  const schedule = "text kind timeHm weekday monthDay intervalMin tzOffsetMin onceLocal count";
  if (!speaks(1, body) || !isPrincipal(body.expectedActorId)) return false;
  if (operation === "create") return hasOnly(body, schedule) && isSchedule(body);
  if (!isReminderState(body.expectedCurrent)) return false;
  if (operation === "edit") return hasOnly(body, `${schedule} expectedCurrent`) && isSchedule(body);
  if (operation === "toggle") return hasOnly(body, "expectedCurrent enabled") && typeof body.enabled === "boolean";
  return hasOnly(body, "expectedCurrent");
};

/**
 * `slot` is where the date and time are read from: the body itself for a request, `expectedSlot`
 * for a withdrawal. `ownFields` adds the names that the one kind has beyond the other.
 */
function isEnrolment(body: WriteBody, slot: WriteBody, ownFields: string): boolean {
  return (
    speaks(1, body) &&
    hasOnly(body, `city expectedEmployeeId reason ${ownFields}`) &&
    isFilled(body.city) &&
    isFilled(body.expectedEmployeeId) &&
    body.expectedActorId === `emp:${body.expectedEmployeeId}` &&
    isIsoDate(asText(slot.slotDate)) &&
    fits(/^\d\d:\d\d$/, slot.slotTime)
  );
}

/**
 * The path must be the one that `slotId` yields, so the address and the body cannot name different
 * slots.
 */
const withdrawal: Rule = (body, path) =>
  isEnrolment(body, asRecord(body.expectedSlot), "slotId expectedSlot") &&
  path === withdrawalPath(body.slotId) &&
  hasExactly(body.expectedSlot, {
    ...fields("slotDate slotTime", isText),
    // Only a slot that was still a request when the person saw it can be withdrawn from the queue.
    status: (status) => status === "requested",
    employeeId: (id) => asText(id) === asText(body.expectedEmployeeId),
  });

/**
 * `Object.hasOwn` keeps inherited names such as `toString` from passing as a status. `callback_at`
 * must be stated, with null for none.
 */
const leadEdit: Rule = (body) =>
  hasOnly(body, "city expectedCurrent status callback_at") &&
  Object.hasOwn(LEAD_STATUS_MAP, asText(body.status)) &&
  isTextOrNull(body.callback_at) &&
  hasExactly(body.expectedCurrent, { callbackAt: isTextOrNull, status: isText });

/**
 * Of the interview actions only `contact` may wait. All four texts must be sent, and
 * `expectedCurrent` must describe the whole record that the edit was made against.
 */
const interviewEdit: Rule = (body) =>
  hasOnly(body, "city expectedCurrent action name phone telegram age comment") &&
  body.action === "contact" &&
  [body.name, body.phone, body.telegram, body.comment].every(isText) &&
  isWholeOrNull(body.age) &&
  hasExactly(body.expectedCurrent, {
    ...fields("age attemptVersion candidateVersion", isWholeOrNull),
    ...fields("comment firstExitAttendance firstExitDate hiringOutcome name phone scheduledAt status telegram", isText),
    bridgeMode: (mode) => mode === "legacy" || mode === "canonical",
    workflowRevision: Number.isSafeInteger,
  });

/**
 * A body with a truthy `id`, `leadId` or `employeeId` is refused, so a creation tied to an
 * existing record does not wait.
 */
const hiringCreate: Rule = (body, path) => {
  if (!speaks(1, body) || !isFilled(body.city) || body.id || body.leadId || body.employeeId) return false;
  const smsFlags = [body.smsEnabledOverride, body.smsConsentConfirmed];
  // Without the contract an SMS flag may be absent or false, and true is refused. With it, both
  // flags must be real booleans and the path must be that of interviews.
  if (body.smsCreateContract === undefined) return smsFlags.every((flag) => flag === undefined || flag === false);
  return (
    path === "/api/interviews" && body.smsCreateContract === 20 && smsFlags.every((flag) => typeof flag === "boolean")
  );
};

/**
 * Checks and add-on sales use these snake_case stamps in place of those that `speaks` reads.
 * `Date.parse` gives NaN for text that is no date, such as `вчера`, and `Number.isFinite` turns
 * that into a refusal.
 */
const envelope: Rule = (body) =>
  isFilled(body.expected_employee_id) &&
  body.expected_actor === `emp:${body.expected_employee_id}` &&
  fits(LONG_KEY, body.client_key) &&
  Number.isFinite(Date.parse(asText(body.source_event_at)));

/** The kinds that are missing here are judged by their owners. */
const RULES: Partial<Record<OutboxKind, Rule>> = {
  "reminder-create": reminder,
  "reminder-edit": reminder,
  "reminder-toggle": reminder,
  "reminder-delete": reminder,
  "shift-request": (body) => isEnrolment(body, body, "slotDate slotTime"),
  "shift-withdraw": withdrawal,
  "hiring-edit": (body, path) =>
    speaks(2, body) && isFilled(body.city) && (path.startsWith("/api/leads/") ? leadEdit : interviewEdit)(body, path),
  "hiring-create": hiringCreate,
  "task-create": (body) =>
    speaks(1, body) &&
    [body.assignee_employee_ids, body.expectedCities].every(isFilledList) &&
    Array.isArray(body.attachment_ids) &&
    body.attachment_ids.length === 0,
  "summary-note": (body) =>
    speaks(1, body) &&
    isFilled(body.city) &&
    isIsoDate(asText(body.date)) &&
    isText(body.note) &&
    isTextOrNull(body.expectedNote),
  // An amount that is not a number becomes NaN, which is not above 0, so it is refused just as "0"
  // is.
  check: (body, path) => envelope(body, path) && Number(body.amount) > 0,
  "addon-sale": (body, path) => envelope(body, path) && isFilledList(body.items),
  "expense-receipt": ({ dataBase64 }) => isText(dataBase64) && dataBase64 !== "",
  "expense-file": (body) => body.file instanceof Blob && fits(LONG_KEY, body.clientKey || body.client_key),
  "task-comment": (body) => body.action === "comment" && fits(/^[\w:-]{8,120}$/, body.client_key),
};

/**
 * The forms are anchored at both ends and do not overlap, so their order does not matter. An id is
 * one segment without a slash.
 */
const KINDS_BY_PATH: [RegExp, OutboxKind][] = [
  [/^\/api\/my\/profile$/, "profile-edit"],
  [/^\/api\/my\/galleries$/, "gallery-create"],
  [/^\/api\/my\/galleries\/[^/]+\/photos$/, "gallery-photo"],
  [/^\/api\/my\/enroll$/, "shift-request"],
  [/^\/api\/my\/enroll\/[^/]+\/withdraw$/, "shift-withdraw"],
  [/^\/api\/tasks$/, "task-create"],
  [/^\/api\/summary-notes$/, "summary-note"],
  [/^\/api\/(leads|interviews)$/, "hiring-create"],
  [/^\/api\/my\/check$/, "check"],
  [/^\/api\/my\/addon-sales$/, "addon-sale"],
  [/^\/api\/expenses\/[^/]+\/receipt$/, "expense-receipt"],
  [/^\/api\/expenses\/[^/]+\/files$/, "expense-file"],
  [/^\/api\/tasks\/\d+\/action$/, "task-comment"],
];

/** The one kind under which this write could wait. The protocol decides before the path does. */
export function kindOfWrite(path: string, body: WriteBody): OutboxKind | undefined {
  // The order of these tests matters. A `hiring.` operation wins over any protocol and path, and
  // protocol 3 wins over any path.
  const operation = asText(body.offlineOperation);
  if (operation.startsWith("hiring.")) return "hiring-command";
  if (body.offlineProtocol === 3) {
    if (operation === "task.create-files") return "task-create-files";
    return ["task.edit-full", "task.reassign-city"].includes(operation) ? "task-command" : "operation-command";
  }
  if (path === "/api/documents") return "document-upload";
  // Must come before the test for protocol 2, since hiring edits speak that protocol too and would
  // otherwise be taken for task commands.
  if (hiringEditPath(path)) return "hiring-edit";
  if (body.offlineProtocol === 2) return path === "/api/tasks/photo" ? "task-file" : "task-command";
  const target = reminderPath(path);
  return target ? `reminder-${target.operation}` : KINDS_BY_PATH.find(([form]) => form.test(path))?.[1];
}

export function isQueueablePath(path: string, body?: WriteBody | null): boolean {
  const kind = body && kindOfWrite(path, body);
  if (!kind || !hasOwner(kind)) return false;
  // A rule's false is final: `??` goes on to the owner's hook only when the kind has no rule here.
  return RULES[kind]?.(body, path) ?? presentHooks(kind).queueable?.(path, body, kind) ?? false;
}
