// A record as the lists and the replies show it, and the baselines that queued writes stand on.
import type { HiringCard, InterviewRecord, LeadRecord } from "../../contracts/hiring";
import { joinedNotes } from "../../lib/domain/hiring-fields";
import { hiringActorIdOf } from "../../lib/domain/identity";
import type { Call } from "../ground/call";
import { leaseOf } from "../ground/offline/leases";
import { profileOf } from "../ground/profile";
import { type City, cardOfPerson, utcTime } from "../ground/world";
import { attemptIdOf, smsOf } from "../hiring-sms/interview-messages";
import { type Candidate, type InCity, type Interview, interviewsOf, type Lead, sourcesOf } from "./records";

/**
 * It replaces just the card's `source`. The attribution beside it keeps the real source code.
 */
const NO_SHOW_SOURCE = "собеседование-неявка";

/**
 * The record marks a missing recruiter with an empty string, but the baseline carries null.
 */
function attributionState({ attribution }: Candidate) {
  return {
    sourceCode: attribution.sourceCode,
    recruiterEmployeeId: attribution.recruiterEmployeeId || null,
    campaignDetail: joinedNotes(attribution),
    attributionRevision: attribution.revision,
  };
}

export function leadEditState({ record: { status, callbackAt } }: InCity<Lead>) {
  return { status, callbackAt };
}

export function leadCommandState({ city, record }: InCity<Lead>) {
  const { name, phone, telegram, chatUrl, comment, status, callbackAt } = record;
  // An interview of another lead gives an empty array, which flatMap drops, so just the linked ids
  // remain, in the order of the records.
  const linkedInterviewIds = interviewsOf(city).flatMap(({ id, leadId }) => (leadId === record.id ? id : []));
  return {
    name,
    phone,
    telegram,
    chatUrl,
    comment,
    status,
    callbackAt,
    linkedInterviewIds,
    ...attributionState(record),
  };
}

/**
 * Some of these values are derived. The date and time are joined by a space, an employee id means
 * "hired", and the attempt's version is the record's own, with null for the candidate's.
 */
export function interviewEditState({ record }: InCity<Interview>) {
  const { name, phone, telegram, comment, status, age, firstExitDate, firstExitAttendance, workflowRevision } = record;
  return {
    name,
    phone,
    telegram,
    comment,
    status,
    age,
    firstExitDate,
    firstExitAttendance,
    workflowRevision,
    scheduledAt: `${record.scheduledDate} ${record.time}`,
    hiringOutcome: record.employeeId ? "hired" : "",
    bridgeMode: "canonical",
    attemptVersion: record.version,
    candidateVersion: null,
  };
}

/**
 * The flags are 0 or 1 here but true or false under the same names in interviewCard, so neither
 * can stand in for the other. The states of messages are left out, which is why a request for an
 * SMS by hand does not upset this baseline.
 */
export function interviewCommandState(found: InCity<Interview>) {
  const { record } = found;
  return {
    ...interviewEditState(found),
    ...attributionState(record),
    attemptId: attemptIdOf(record),
    smsEnabledOverride: Number(record.smsEnabled),
    smsConsentConfirmed: Number(record.smsConsent),
  };
}

function cardOf({ city, record }: InCity<Candidate>): HiringCard {
  const { id, name, phone, telegram, comment } = record;
  // The revision is taken out so that the card can show it under the name attributionRevision.
  const { revision, ...attribution } = record.attribution;
  // The search does not ask whether the source is enabled, so a card keeps its label after a
  // source is switched off. If the source is not found, the attribution shows the bare code and
  // `source` is empty.
  const source = sourcesOf(city).find(({ code }) => code === attribution.sourceCode);
  const recruiter = city.employees.find((employee) => employee.id === attribution.recruiterEmployeeId);
  return {
    id,
    name,
    phone,
    telegram,
    comment,
    cityCode: city.code,
    cityName: city.title,
    source: (source?.builtin ? source.code : source?.label) ?? "",
    attribution: {
      ...attribution,
      sourceLabel: source?.label ?? attribution.sourceCode,
      recruiterName: recruiter?.fullName ?? "",
      attributionRevision: revision,
      attributionEditable: true,
    },
  };
}

/** Without baselines: a write of such a card goes directly. */
export function leadCard(found: InCity<Lead>): LeadRecord {
  const { chatUrl, status, callbackAt, leadDate, phoneOrigins, createdAt, isFromNoShow } = found.record;
  return {
    ...cardOf(found),
    ...(isFromNoShow && { source: NO_SHOW_SOURCE }),
    chatUrl,
    status,
    callbackAt,
    leadDate,
    phoneOrigins,
    created_at: utcTime(createdAt),
  };
}

/**
 * The edit and command baselines are not part of this card: listedInterviews adds them.
 */
export function interviewCard(found: InCity<Interview>): InterviewRecord {
  const { record } = found;
  const { age, scheduledDate, time, status, leadId, employeeId, firstExitAttendance, workflowRevision, version } =
    record;
  return {
    ...cardOf(found),
    age,
    scheduledDate,
    time,
    status,
    leadId,
    employeeId,
    employeeStatus: cardOfPerson(found.city, employeeId)?.status,
    firstExitAttendance,
    workflowRevision,
    version,
    attemptId: attemptIdOf(record),
    smsEnabledOverride: record.smsEnabled,
    smsConsentConfirmed: record.smsConsent,
    sms: smsOf(found),
  };
}

type Baselines = Pick<HiringCard, "offlineEditState" | "offlineCommandState" | "_offlineCommandOperations">;

/** So that every road of a write is used, the first city's cards are leased, and the second's allow only edits. */
function baselinesFor<Record>(
  call: Call,
  city: City,
  editState: (found: InCity<Record>) => Baselines["offlineEditState"],
  commandState: (found: InCity<Record>) => Baselines["offlineCommandState"],
): (record: Record) => Baselines {
  const { expiresAt, readOnly } = leaseOf(call, city);
  // A read-only lease goes first and leaves the cards of any city without baselines. Otherwise the
  // index decides: 0 gets everything, 1 the edit state alone, and from 2 on nothing.
  if (readOnly || city.seed.index > 1) return () => ({});
  if (city.seed.index === 1) return (record) => ({ offlineEditState: editState({ city, record }) });
  // The profile and the actor are worked out once for the whole list and shared by its cards.
  const profile = profileOf(call.world, call.account);
  // An administrator gets null instead of a list. For others, duplicates are removed and the rest
  // sorted, so the same set of cities gives the same array in whatever order the profile holds
  // them.
  const cities = profile.is_admin ? null : [...new Set(profile.cities)].sort();
  const actor = { id: hiringActorIdOf(profile), role: profile.role, cities };
  return (record) => ({
    offlineEditState: editState({ city, record }),
    offlineCommandState: commandState({ city, record }),
    _offlineCommandOperations: { protocol: 3, city: city.code, expiresAt, actor },
  });
}

export function listedLeads(call: Call, city: City, leads: readonly Lead[]): LeadRecord[] {
  // The lease is read once, before the cards are made, so every lead in one reply carries the same
  // expiry.
  const baselinesOf = baselinesFor(call, city, leadEditState, leadCommandState);
  return leads.map((record) => ({ ...leadCard({ city, record }), ...baselinesOf(record) }));
}

export function listedInterviews(call: Call, city: City, interviews: readonly Interview[]): InterviewRecord[] {
  // The command state contains the whole edit state, so a field added to interviewEditState turns
  // up in both baselines of the first city's cards.
  const baselinesOf = baselinesFor(call, city, interviewEditState, interviewCommandState);
  return interviews.map((record) => ({ ...interviewCard({ city, record }), ...baselinesOf(record) }));
}
