// Which commands of a leased card may wait on the device, and with what.
import type { WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { AGES } from "../../../lib/domain/hiring-fields";
import { asRecord, asText, isRecord } from "../../../lib/parse";
import { isProtocolKey } from "../outbox/bodies";
import { isText, isTextOrNull, isWholeIn, type Test } from "../outbox/domain-rules";
import { commandActor } from "../outbox/rights";

/**
 * The id becomes part of a request path, so slashes and dots are refused, as is an empty id.
 */
export const CARD_ID = /^[\w-]{1,64}$/;

/**
 * These names are set aside before a command's own fields are counted and checked against its
 * form.
 */
const ENVELOPE = "offlineProtocol offlineOperation clientKey expectedActorId expectedActor city expectedCurrent action";
const ATTRIBUTION = "sourceCode revision recruiterEmployeeId campaignDetail reason";

/**
 * Splitting an empty list gives one empty name. Without the filter, a form with nothing required
 * would demand a field called "".
 */
const names = (list: string) => list.split(" ").filter(Boolean);
const form = (required: string, optional = "") => ({
  required: names(required),
  accepted: names(`${required} ${optional}`),
});

export const HIRING_COMMAND_FIELDS: Readonly<Record<string, ReturnType<typeof form> | undefined>> = {
  "lead.edit": form("name phone telegram chatUrl comment status callback_at", ATTRIBUTION),
  "interview.edit": form(
    "name phone telegram age comment status scheduledDate time",
    `smsEnabledOverride smsConsentConfirmed correctionReason ${ATTRIBUTION}`,
  ),
  "lead.convert": form("scheduledDate time leadId"),
  "interview.sms": form("smsConsentConfirmed"),
  "interview.status": form("", "status firstExitAttendance"),
  "lead.attribution": form("sourceCode revision"),
};

const isFlag: Test = (value) => value === null || typeof value === "boolean";
const fits = (pattern: RegExp) => (value: unknown) => typeof value === "string" && pattern.test(value);

/** Every other field is a text. */
const TYPES: Readonly<Record<string, Test | undefined>> = {
  age: (age) => age === null || isWholeIn(age, AGES.least, AGES.most),
  revision: Number.isSafeInteger,
  smsEnabledOverride: isFlag,
  smsConsentConfirmed: isFlag,
  callback_at: isTextOrNull,
  recruiterEmployeeId: isTextOrNull,
  scheduledDate: fits(/^\d{4}-\d\d-\d\d$/),
  time: fits(/^\d\d:\d\d$/),
};

/**
 * A conversion creates an interview, so it goes to the collection and the lead's id travels in the
 * body. An edit of lead 7 goes to /api/leads/7.
 */
export function commandPath(entity: string, action: unknown, id: string): string {
  return action === "convert" ? "/api/interviews" : `/api/${entity}s/${id}`;
}

/**
 * Consent is needed twice: as true in the command and as 1 on the card it was based on. The
 * override blocks only when it is 0, so an unset one passes.
 */
function maySendSms({ smsConsentConfirmed, expectedCurrent }: WriteBody): boolean {
  const card = asRecord(expectedCurrent);
  const isAhead = card.status === "planned" || card.status === "confirmed";
  const hasAttempt = Boolean(card.attemptId) && card.bridgeMode === "canonical";
  return (
    smsConsentConfirmed === true &&
    isAhead &&
    hasAttempt &&
    card.smsEnabledOverride !== 0 &&
    card.smsConsentConfirmed === 1
  );
}

export function isHiringCommandQueueable(path: string, body: WriteBody): boolean {
  // For "hiring.lead.edit" this gives lead and edit. Further parts are dropped here, so the whole
  // name is compared again below and "hiring.lead.edit.x" is refused.
  const [, entity = "", action] = asText(body.offlineOperation).split(".");
  const fields = HIRING_COMMAND_FIELDS[`${entity}.${action}`];
  if (!fields || body.offlineOperation !== `hiring.${entity}.${action}` || body.action !== action) return false;
  // Splitting "/api/leads/7" puts the id at index 3, after the empty piece before the first slash.
  const id = asText(action === "convert" ? body.leadId : path.split("/")[3]);
  const own = Object.keys(body).filter((name) => !names(ENVELOPE).includes(name));
  // One attribution field makes both sourceCode and revision required. A lead edit that adds only
  // a reason is refused, even with all its usual fields.
  const corrects = own.some((name) => names(ATTRIBUTION).includes(name));
  // The body must name the person acting now, so a command prepared under another actor doesn't
  // pass. At least one own field is needed too, which matters for interview.status, where none is
  // required by name.
  return (
    body.offlineProtocol === 3 &&
    isProtocolKey(body.clientKey) &&
    Boolean(body.expectedActorId && body.city) &&
    isRecord(body.expectedCurrent) &&
    isCanonicallyEqual(body.expectedActor, commandActor()) &&
    CARD_ID.test(id) &&
    path === commandPath(entity, action, id) &&
    own.length > 0 &&
    own.every((name) => fields.accepted.includes(name) && (TYPES[name] ?? isText)(body[name])) &&
    [...fields.required, ...(corrects ? ["sourceCode", "revision"] : [])].every((name) => own.includes(name)) &&
    (action !== "sms" || maySendSms(body))
  );
}
