/*
 * Decides whether a write may be queued, by its path, kind and body. queueable checks the client
 * key and passes the rest to the form for that kind. Each form limits the fields, fixes the
 * protocol and checks who acts and what is sent. Task files and task commands share the stamp
 * check, while files are held to the size that the body states for them.
 */
import type { OutboxKind, WriteBody } from "../../../contracts/outbox";
import { CLIENT_KEY } from "../../../lib/domain/offline-catalogue";
import { asRecord, asText } from "../../../lib/parse";
import { isPresentActor, principal } from "../operations/host";
import { employeeId } from "./acting";
import { asList, fits, isFilledText, isHash, isPositive, MEBIBYTE } from "./forms";
import { EDITED_FIELDS } from "./task-view";

/** The exact forms that may wait in the outbox. A field that is not listed could not be proven by the receipt. */

export const TASK_FILE_LIMIT = 20 * MEBIBYTE;

/**
 * Splits at any white space, so a list may run over several lines. It must not begin or end with a
 * space, which would add an empty field name.
 */
const words = (text: string) => text.split(/\s+/);

const ATTACHMENT_FIELDS = words("file name mime bytes sha256");
const NEW_TASK_FIELDS = [
  ...EDITED_FIELDS,
  ...words(`offlineProtocol offlineOperation expectedActor expectedActorId clientKey expectedCities
    assignee_employee_ids checklist attachment_ids files`),
];
const DOCUMENT_FIELDS = words(`offlineProtocol clientKey expectedActor destination expectedEmployee contentSha256
  sizeBytes file name type city folder owner_id category title`);
const STAMP_FIELDS = words(`offlineProtocol clientKey expectedActorId expectedEmployeeId expectedCity expectedBaseline
  previousClientKey action`);
/**
 * The fields that each action may carry besides the stamp. A map finds only these actions; a plain
 * object would also answer to inherited names such as "constructor".
 */
const ACTION_FIELDS = new Map(
  Object.entries({
    take: [],
    check: ["index", "done"],
    submit: ["comment", "photo_ids"],
    attach: ["photo_ids"],
    comment: ["comment"],
    edit: EDITED_FIELDS,
    return: ["comment"],
    cancel: ["comment"],
    done: ["comment"],
    reassign: ["assignee_employee_id"],
  }),
);

/**
 * Finds fields that are too many, not ones that are missing, so each form has to check its
 * required fields itself.
 */
const hasOnly = (record: WriteBody, fields: string[]) => Object.keys(record).every((key) => fields.includes(key));
const hasFile = ({ file }: WriteBody, size: unknown) => file instanceof Blob && file.size === size;

export function areWithinNewTaskLimits(files: { size: number }[]): boolean {
  // Both limits include their end: files of 5 and 3 MiB pass together, and one byte more is
  // refused.
  return files.length <= 10 && files.reduce((sum, { size }) => sum + size, 0) <= 8 * MEBIBYTE;
}

function isAttachment(entry: WriteBody): boolean {
  const isNamed = typeof entry.name === "string" && typeof entry.mime === "string";
  // The stated size must be above zero and equal that of the Blob, so an empty attachment does not
  // pass.
  const isProven = isPositive(entry.bytes) && hasFile(entry, entry.bytes) && isHash(entry.sha256);
  return hasOnly(entry, ATTACHMENT_FIELDS) && isNamed && isProven;
}

function isNewTask(path: string, body: WriteBody): boolean {
  // Anything but a list becomes an empty one, which fails the length check below. The sizes are
  // summed only after each attachment has proven its bytes.
  const files = asList(body.files).map(asRecord);
  return (
    path === "/api/tasks" &&
    hasOnly(body, NEW_TASK_FIELDS) &&
    body.offlineProtocol === 3 &&
    body.offlineOperation === "task.create-files" &&
    isPresentActor(body.expectedActor) &&
    files.length > 0 &&
    files.every(isAttachment) &&
    areWithinNewTaskLimits(files.map(({ bytes }) => ({ size: Number(bytes) })))
  );
}

/**
 * City and folder stand both in the body and in the destination, and the two must agree. Otherwise
 * an upload could name one folder and be checked against another.
 */
function isDocument(path: string, body: WriteBody): boolean {
  const destination = asRecord(body.destination);
  return (
    path === "/api/documents" &&
    hasOnly(body, DOCUMENT_FIELDS) &&
    body.offlineProtocol === 1 &&
    isPresentActor(body.expectedActor) &&
    hasFile(body, body.sizeBytes) &&
    isHash(body.contentSha256) &&
    destination.city === body.city &&
    destination.folderId === body.folder &&
    isHash(destination.folderVersion)
  );
}

/**
 * The actor and employee in the body must be the ones present now, so a command prepared for
 * somebody else is not queued. previousClientKey may be absent, but if it is there it needs the
 * form of a key.
 */
function isStamped(body: WriteBody, ownFields: string[]): boolean {
  return (
    hasOnly(body, [...STAMP_FIELDS, ...ownFields]) &&
    isHash(body.expectedBaseline) &&
    body.expectedActorId === principal() &&
    body.expectedEmployeeId === employeeId() &&
    isFilledText(body.expectedCity) &&
    (body.previousClientKey === undefined || fits(CLIENT_KEY, body.previousClientKey))
  );
}

/**
 * The stated bytes must match the Blob and may reach the limit of 20 MiB exactly.
 */
function isTaskFile(path: string, body: WriteBody): boolean {
  return (
    path === "/api/tasks/photo" &&
    body.offlineProtocol === 2 &&
    isStamped(body, ["taskId", ...ATTACHMENT_FIELDS]) &&
    isPositive(body.taskId) &&
    hasFile(body, body.bytes) &&
    Number(body.bytes) <= TASK_FILE_LIMIT &&
    isHash(body.sha256)
  );
}

/** The one field that protocol 3 adds to the two commands that it knows. */
function extendedField({ action, offlineOperation, expectedDestinationCity }: WriteBody): string | undefined {
  // "checklist" is added only for an edit under the matching operation. A reassignment also needs
  // a filled destination city; any other pair adds nothing and is refused under protocol 3.
  if (action === "edit" && offlineOperation === "task.edit-full") return "checklist";
  const isMove = action === "reassign" && offlineOperation === "task.reassign-city";
  return isMove && isFilledText(expectedDestinationCity) ? "expectedDestinationCity" : undefined;
}

function isTaskCommand(path: string, body: WriteBody): boolean {
  const fields = ACTION_FIELDS.get(asText(body.action));
  // An edit goes to the task itself, as in "/api/tasks/12", and the other actions to
  // "/api/tasks/12/action". An id may not begin with zero.
  const route = body.action === "edit" ? /^\/api\/tasks\/[1-9]\d*$/ : /^\/api\/tasks\/[1-9]\d*\/action$/;
  if (!fields || !route.test(path)) return false;
  if (body.offlineProtocol === 2) return isStamped(body, fields);
  const added = body.offlineProtocol === 3 && isPresentActor(body.expectedActor) && extendedField(body);
  // A move to another city may thus carry the stamp, "assignee_employee_id",
  // "expectedDestinationCity", the actor and the operation. If the actor or the added field is not
  // proven, nothing is queued.
  return added ? isStamped(body, [...fields, added, "expectedActor", "offlineOperation"]) : false;
}

const FORMS: Partial<Record<OutboxKind, (path: string, body: WriteBody) => boolean>> = {
  "task-command": isTaskCommand,
  "task-file": isTaskFile,
  "task-create-files": isNewTask,
  "document-upload": isDocument,
};

export function queueable(path: string, body: WriteBody, kind: OutboxKind): boolean {
  // A kind without a form gives false, so a new kind cannot wait until it has an entry in FORMS.
  return fits(CLIENT_KEY, body.clientKey) && (FORMS[kind]?.(path, body) ?? false);
}
