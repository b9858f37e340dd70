// The lists' rows, parsed where they enter: a saved copy may be of an older server.

import type {
  HiringAttribution,
  HiringCard,
  HiringLease,
  InterviewRecord,
  InterviewSms,
  LeadRecord,
} from "../../../contracts/hiring";
import type { Reply } from "../../../contracts/reply";
import { INTERVIEW_CODES, LEAD_CODES } from "../../../lib/domain/hiring-fields";
import { LEAD_SOURCE_MAP } from "../../../lib/domain/staff-tables";
import { asNumber, asRecord, asRecords, asText, firstText, isRecord } from "../../../lib/parse";

type Fields = Record<string, unknown>;
/** What the city's catalogue calls a source. */
export type NameSource = (code: string) => string | undefined;

/**
 * "queued" has to stay first, since `oneOf` falls back to the first entry for a state it does not
 * know.
 */
const SMS_STATES = ["queued", "retry", "sending", "sent", "delivered", "failed", "cancelled"] as const;

/** The first of the list stands for anything unknown. */
function oneOf<Code>(codes: readonly [Code, ...Code[]], value: unknown): Code {
  return codes.find((code) => code === value) ?? codes[0];
}

/**
 * These fall back to the first code of their lists too, so the order of those lists decides what
 * an unknown status becomes.
 */
export const leadStatusOf = (value: unknown) => oneOf(LEAD_CODES, value);
export const interviewStatusOf = (value: unknown) => oneOf(INTERVIEW_CODES, value);
export const firstExitOf = (value: unknown) => oneOf(["", "attended", "no_show"] as const, value);

/**
 * Fields inside `attribution` win over those of the row itself. Each is looked up by its
 * camel-case name and then in snake case, so `sourceCode` also finds `source_code`. A card without
 * a source code can be edited whatever the server says of it.
 */
function parseAttribution(row: Fields, nameSource?: NameSource): HiringAttribution {
  const fields = { ...row, ...asRecord(row.attribution) };
  // Some servers write `source_code`.
  const of = (name: string) => fields[name] ?? fields[name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)];
  const sourceCode = asText(of("sourceCode")).trim();
  const ownLabel = firstText(of("sourceLabel"), of("sourceTitle"));
  // The row's own `source` goes before the code here, while the catalogue is asked by the code
  // alone.
  const named = firstText(row.source, sourceCode);
  return {
    sourceCode,
    /** Asked anew each time, since the catalogue may come after the list. */
    get sourceLabel() {
      // The label sent with the card wins, then the catalogue, then the built-in map, and at last
      // the bare text. With "newspaper" and no label, the catalogue's name replaces the fallback
      // as soon as `nameSource` knows the code. Spreading this object would freeze the label at
      // its value of that moment.
      return ownLabel || nameSource?.(sourceCode) || (LEAD_SOURCE_MAP[named] ?? named);
    },
    recruiterEmployeeId: asText(of("recruiterEmployeeId")),
    recruiterName: asText(of("recruiterName")),
    sourceCampaign: asText(of("sourceCampaign")),
    sourceDetail: asText(of("sourceDetail") ?? of("campaignDetail")),
    attributionRevision: asNumber(of("attributionRevision")),
    attributionEditable: !sourceCode || of("attributionEditable") === true,
  };
}

/** The reply to a correction need not have the card, and the next one stands on what this one has left. */
export function correctedAttribution(
  told: unknown,
  { revision }: Reply,
  before: HiringAttribution,
  correction: Partial<HiringAttribution>,
): HiringAttribution {
  const card = asRecord(told);
  // A whole attribution in the reply is taken as it is, and the correction is not mixed in.
  if (isRecord(card.attribution)) return parseAttribution(card);
  // The reply's own revision goes first, then the card's. With neither, the count moves on by one:
  // after 4 the next correction stands on 5.
  const attributionRevision = asNumber(revision ?? card.attributionRevision, before.attributionRevision + 1);
  return parseAttribution({ ...correction, attributionRevision, attributionEditable: true });
}

/**
 * Only the number 3 is accepted as protocol; otherwise the card has no lease. The result must
 * itself pass through here unchanged, because `receipts.ts` parses a card again with the lease it
 * already holds.
 */
function parseLease(value: unknown): HiringLease | undefined {
  const { protocol, city, expiresAt, actor } = asRecord(value);
  if (protocol !== 3) return undefined;
  return { protocol, city: asText(city), expiresAt: asNumber(expiresAt), actor: asRecord(actor) };
}

/**
 * The fields that leads and interviews share. Both offline states are kept as they came, without
 * parsing, because receipts compare them with what a write expected; anything but a record becomes
 * undefined.
 */
function parseCard(row: Fields, nameSource?: NameSource): HiringCard {
  return {
    id: asText(row.id),
    cityCode: asText(row.cityCode ?? row.city),
    cityName: asText(row.cityName),
    name: asText(row.name),
    phone: asText(row.phone),
    telegram: asText(row.telegram),
    comment: asText(row.comment),
    source: asText(row.source),
    attribution: parseAttribution(row, nameSource),
    offlineEditState: isRecord(row.offlineEditState) ? row.offlineEditState : undefined,
    offlineCommandState: isRecord(row.offlineCommandState) ? row.offlineCommandState : undefined,
    _offlineCommandOperations: parseLease(row._offlineCommandOperations),
  };
}

/**
 * An empty `callbackAt` becomes null, so no callback has one form only.
 */
export function parseLead(value: unknown, nameSource?: NameSource): LeadRecord {
  const row = asRecord(value);
  return {
    ...parseCard(row, nameSource),
    chatUrl: asText(row.chatUrl ?? row.chat_url),
    status: leadStatusOf(row.status),
    callbackAt: asText(row.callbackAt) || null,
    leadDate: asText(row.leadDate),
    created_at: asText(row.created_at),
    phoneOrigins: asRecords(row.phoneOrigins).map(({ sourceCode, origin, observedAt, chatUrl }) => ({
      sourceCode: asText(sourceCode),
      origin: asText(origin),
      observedAt: asText(observedAt),
      chatUrl: asText(chatUrl),
    })),
  };
}

/**
 * The phone counts as valid unless the server says `false`, so a reply without the field does not
 * mark it as bad.
 */
function parseSms(fields: Fields): InterviewSms {
  const sms: InterviewSms = { hasValidPhone: fields.hasValidPhone !== false };
  for (const kind of ["confirmation", "reminder", "manual"] as const) {
    // A kind that was not sent stays absent instead of getting a state. One that is there with an
    // unknown state reads as "queued".
    if (fields[kind]) sms[kind] = { state: oneOf(SMS_STATES, asRecord(fields[kind]).state) };
  }
  return sms;
}

/** Only a whole number can be sent back: a made-up one would be refused as outdated. */
function revisionOf(value: unknown): number | undefined {
  // The -1 makes a missing value fail the check below: 7 stays 7, while 2.5 and a missing revision
  // both give undefined.
  const revision = asNumber(value, -1);
  return Number.isSafeInteger(revision) && revision >= 0 ? revision : undefined;
}

/**
 * Missing fields differ in what they mean. SMS stay enabled unless `false` is sent, but consent
 * needs a literal `true`. An age of 0 becomes null. `firstExitAttendance` is undefined when it is
 * not text, and empty when the text is unknown. A `workflowRevision` of null gives 0, while a
 * missing one gives undefined.
 */
export function parseInterview(value: unknown, nameSource?: NameSource): InterviewRecord {
  const row = asRecord(value);
  return {
    ...parseCard(row, nameSource),
    age: asNumber(row.age) || null,
    scheduledDate: asText(row.scheduledDate),
    time: asText(row.time),
    status: interviewStatusOf(row.status),
    leadId: asText(row.leadId),
    employeeId: asText(row.employeeId ?? row.employee_id),
    employeeStatus: asText(row.employeeStatus),
    firstExitAttendance: typeof row.firstExitAttendance === "string" ? firstExitOf(row.firstExitAttendance) : undefined,
    // Null is that of an interview with which nothing was done yet.
    workflowRevision: row.workflowRevision === null ? 0 : revisionOf(row.workflowRevision),
    version: revisionOf(row.version ?? row.bridgeVersion ?? row.bridge_version),
    attemptId: asText(row.canonicalAttemptId ?? row.attemptId),
    smsEnabledOverride: row.smsEnabledOverride !== false,
    smsConsentConfirmed: row.smsConsentConfirmed === true,
    sms: parseSms(asRecord(row.sms)),
  };
}
