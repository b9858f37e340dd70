/*
 * Books, edits and corrects interviews and asks for their SMS. A booking request resolves to a
 * city and perhaps a lead: a named lead is converted, while a typed person is first compared by
 * phone with the city's open interviews and its leads. Both paths end in book, which checks for no
 * duplicates itself, so demandUnbooked has to run before it. Booking a lead also moves that lead
 * to "scheduled" and settles its notice. Edits go through changeInterview, and replies are built
 * after the change.
 */
import { nameKey } from "../../lib/domain/checks";
import { dottedDate } from "../../lib/domain/dates";
import { INTERVIEW_CODES, storedText } from "../../lib/domain/hiring-fields";
import { waPhone } from "../../lib/domain/phone";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { demandRevision, readChoice, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import { findInCities, newId } from "../ground/records";
import { demand, isManagement, isStaff } from "../ground/rights";
import { write } from "../ground/route";
import type { City } from "../ground/world";
import { attemptIdOf, requestManualSms, takesSms } from "../hiring-sms/interview-messages";
import { readAttribution, readCorrection } from "./attribution";
import { interviewCard, interviewCommandState, interviewEditState, leadCard, leadCommandState } from "./cards";
import { readAge, readContacts, readMeeting } from "./fields";
import { statusFields } from "./leads";
import { interviewBooked, leadKey } from "./notices";
import { CONFLICT, cityOrLead, namedInterview, queuedCommand, queuedCreation, queuedEdit } from "./queued";
import {
  type Attribution,
  type Candidate,
  type InCity,
  type Interview,
  interviewsOf,
  isOpen,
  type Lead,
  leadsOf,
} from "./records";
import { interviewTrail, leadTrail } from "./trails";
import { changeInterview } from "./workflow";

const FIRST_EXITS = ["", "attended", "no_show"] as const;
const CHANGED = "Собеседование уже изменено коллегой. Сверь данные и сохрани ещё раз";

type Sms = Pick<Interview, "smsEnabled" | "smsConsent">;
/**
 * What each way of booking must supply. The meeting and the SMS flags come from the request inside
 * book, and the rest starts at fixed values.
 */
type Booking = Pick<Interview, "name" | "phone" | "telegram" | "comment" | "attribution" | "age" | "leadId">;

/** A recruiter's are ignored. */
function readSms({ account, input }: Call, before: Sms): Sms {
  // Only a real boolean sent by management replaces the kept value; the string "true" changes
  // nothing and raises no error.
  const flag = (value: unknown, kept: boolean) => (typeof value === "boolean" && isManagement(account) ? value : kept);
  return {
    smsEnabled: flag(input.smsEnabledOverride, before.smsEnabled),
    smsConsent: flag(input.smsConsentConfirmed, before.smsConsent),
  };
}

/**
 * The revision here is that of the attribution, not the record's version.
 */
function replyOf(found: InCity<Interview>) {
  const interview = interviewCard(found);
  const { id, attribution } = interview;
  return { ok: true, id, interviewId: id, interview, revision: attribution.attributionRevision } as const;
}

/**
 * The meeting and the flags are read while the record is being built, so input that is refused
 * there leaves nothing in the list, the trail or the notices.
 */
function book(call: Call, city: City, booking: Booking): InCity<Interview> {
  const record: Interview = {
    ...booking,
    ...readMeeting(call.input),
    ...readSms(call, { smsEnabled: true, smsConsent: false }),
    id: newId(call.world),
    createdAt: call.world.now(),
    status: "planned",
    employeeId: "",
    noShowLeadId: "",
    firstExitAttendance: "",
    firstExitDate: "",
    workflowRevision: 0,
    version: 1,
  };
  interviewsOf(city).push(record);
  interviewTrail.created(call, { city, record }, { action: "interview.create" });
  notify(call, interviewBooked({ city, record }));
  return { city, record };
}

/**
 * Only a planned or confirmed interview blocks a new one; after a cancelled or missed one the
 * person can be booked again. With a lead the refusal also carries the conflict code and the
 * lead's present state, which a queued command needs.
 */
function demandUnbooked(city: City, isTheirs: (interview: Interview) => boolean, lead?: Lead): void {
  const booked = interviewsOf(city).find((interview) => isOpen(interview) && isTheirs(interview));
  if (!booked) return;
  throw conflict(`Кандидат уже записан на собеседование: ${dottedDate(booked.scheduledDate)} в ${booked.time}`, {
    duplicate: true,
    existing: { name: booked.name, entity: "interview" },
    ...(lead && { code: CONFLICT, current: leadCommandState({ city, record: lead }) }),
  });
}

/**
 * Drops empty strings, null and zero, so that a field left blank in a form does not wipe out a
 * known value when the result is spread over it.
 */
const filledIn = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<Fields>;

/**
 * Where the lead first came from stays, whole: whoever brings people from another source has not brought this one. Only what
 * nobody knew of that source is taken from the form.
 */
function originOf({ attribution: known }: Lead, typed: Attribution = known): Attribution {
  // A lead without a source counts as the same source. Known "avito" without a campaign and typed
  // "avito" with one gives the typed campaign; typed "hh" leaves everything known as it was. The
  // interview's copy counts its revisions from 0.
  const isSameSource = !known.sourceCode || known.sourceCode === typed.sourceCode;
  return { ...(isSameSource ? { ...typed, ...filledIn(known) } : known), revision: 0 };
}

/**
 * Typed values win over the lead's where they are filled in, except the attribution, which is
 * spread later and goes through originOf. The meeting is booked first: if its date is refused, the
 * lead has not been touched yet.
 */
function bookLead(call: Call, found: InCity<Lead>, typed: Partial<Booking> = {}) {
  const { city, record: lead } = found;
  const meeting = book(call, city, {
    name: lead.name,
    phone: lead.phone,
    telegram: storedText("interview", "telegram", lead.telegram),
    comment: lead.comment && `Из лида · ${lead.comment}`,
    age: null,
    ...filledIn(typed),
    attribution: originOf(lead, typed.attribution),
    leadId: lead.id,
  });
  // statusFields gets no callback hour here, so a call that was promised to the lead is dropped
  // along with the old status.
  leadTrail.changed(call, found, { action: "lead.convert" }, () =>
    Object.assign(lead, statusFields(call, lead, "scheduled")),
  );
  settleNotice(call.world, leadKey(lead));
  return { ...replyOf(meeting), lead: leadCard(found) };
}

function convert(call: Call, found: InCity<Lead>) {
  // Matched by the lead's id and not by phone, so an interview of somebody else on the same number
  // does not stop the conversion.
  demandUnbooked(found.city, ({ leadId }) => leadId === found.record.id, found.record);
  return bookLead(call, found);
}

/** «Анна» may be «Петрова Анна», and whoever has no name may be anybody. */
function mayBeCalled(known: string, typed: string): boolean {
  // The shorter name comes first, and each of its words must occur in the longer one. «Анна
  // Петрова» and «Анна Соколова» differ, since «Петрова» is missing from the second. An empty name
  // has no words, so every() is true for it.
  const [words = [], others = []] = [known, typed]
    .map((name) => nameKey(name).split(" ").filter(Boolean))
    .sort((one, other) => one.length - other.length);
  return words.every((word) => others.includes(word));
}

/**
 * Whoever is on file already is booked as that lead, or somebody would go on calling them. Of a lead with the same number and
 * another name, such as a sister, nothing changes: the answer names them, so that a person can judge.
 */
function bookCandidate(call: Call, city: City) {
  const { input } = call;
  const candidate = { ...readContacts("interview", input), age: readAge(input.age) };
  const attribution = readAttribution(city, input);
  const digits = waPhone(candidate.phone);
  // Without the check for an empty key, a candidate whose phone gives none would match everybody
  // else without one.
  const isTheirs = ({ phone }: Candidate) => digits !== "" && waPhone(phone) === digits;
  // By number alone, whatever the name: a second open interview on one phone is refused before any
  // lead is looked at.
  demandUnbooked(city, isTheirs);
  const leads = leadsOf(city).filter(isTheirs);
  const own = leads.filter(({ name }) => mayBeCalled(name, candidate.name));
  // A lead still being worked on is preferred; one already "scheduled" is taken only when there is
  // no other, for instance when its earlier interview is over.
  const record = own.find(({ status }) => status !== "scheduled") ?? own[0];
  if (record) return bookLead(call, { city, record }, { ...candidate, attribution });
  return { ...replyOf(book(call, city, { ...candidate, attribution, leadId: "" })), numberAlsoOf: leads[0]?.name };
}

function demandAsShown(call: Call, { record }: InCity<Interview>): void {
  const { account, input } = call;
  const lastChange = interviewTrail.lastChange(call, record.id);
  if (input.expectedActorId !== undefined && asText(input.expectedActorId) !== String(account.id))
    throw new Refusal(409, "Запись сделана под другим аккаунтом");
  // Two counters are compared because the workflow revision rises only with the status, the time
  // or the first exit, while the version also rises with other edits.
  demandRevision(input.expectedVersion, record.version, CHANGED, lastChange);
  demandRevision(input.expectedWorkflowRevision, record.workflowRevision, CHANGED, lastChange);
  if ((input.expectedStatus ?? record.status) !== record.status) throw conflict(CHANGED, lastChange);
}

function edit(call: Call, found: InCity<Interview>) {
  const { input } = call;
  const { city, record } = found;
  const { attribution, reason } = readCorrection(city, input, record.attribution);
  const sms = readSms(call, record);
  // A flag that was not sent counts as granted. A recruiter who sends false while the record holds
  // true gets true back from readSms, so the two differ; sending the value that already stands
  // passes.
  const isAsAsked =
    (input.smsEnabledOverride ?? sms.smsEnabled) === sms.smsEnabled &&
    (input.smsConsentConfirmed ?? sms.smsConsent) === sms.smsConsent;
  // A command that was applied only in part could never be proven, and would be sent for ever.
  if (input.offlineProtocol === 3 && !isAsAsked) throw new Refusal(422, "SMS настраивает руководитель города");
  // Order matters: "reschedule" is spread after the status, so a moved meeting becomes "planned"
  // whatever status came with it. Fields that were not sent are left out, so that they overwrite
  // nothing.
  const change = {
    ...readContacts("interview", input, record),
    ...(input.scheduledDate !== undefined && readMeeting(input)),
    ...(input.status !== undefined && { status: readChoice(input.status, "Статус", INTERVIEW_CODES) }),
    ...(input.action === "reschedule" && { status: "planned" as const }),
    ...(input.firstExitAttendance !== undefined && {
      firstExitAttendance: readChoice(input.firstExitAttendance, "Выход", FIRST_EXITS),
    }),
    ...sms,
    age: readAge(input.age, record.age),
    attribution,
  };
  // A reason that is blank after trimming gives way to the one that came with the attribution's
  // correction.
  const why = readText(input.correctionReason ?? input.reason, "Причина", 1000).trim() || reason;
  changeInterview(call, found, change, { action: "interview.update", reason: why });
  return replyOf(found);
}

function requestSms(call: Call, found: InCity<Interview>): boolean {
  // Checked here as well as on the route, because PATCH lets all staff in and only its "sms"
  // action needs management.
  demand(isManagement(call.account));
  if (!takesSms(found.record))
    throw new Refusal(422, "Для SMS нужны предстоящая встреча, телефон и согласие кандидата");
  // Set from inside the callback, so that the request is made within its own trail entry and its
  // result can still be returned.
  let isNew = false;
  interviewTrail.changed(call, found, { action: "interview.sms" }, () => {
    isNew = requestManualSms(call, found);
  });
  return isNew;
}

type Booked = ReturnType<typeof replyOf> & { idempotent?: true };

const idOf = ({ record }: InCity<Interview>) => record.id;
const lastChange = ({ record }: InCity<Interview>, call: Call) => interviewTrail.lastChange(call, record.id);

export const interviewRoutes = [
  write<ReturnType<typeof cityOrLead>, Booked>("POST /api/interviews", {
    who: isStaff,
    // A leadId also decides the city: it is the one that holds the lead, not the one in the body.
    find: (call: Call) => cityOrLead(call, call.input.leadId),
    onRepeat: { idempotent: true },
    apply: (call, { city, lead }): Booked => (lead ? convert(call, { city, record: lead }) : bookCandidate(call, city)),
    offline: [
      queuedCreation("interview"),
      queuedCommand("lead", ["convert"], {
        // The lookup is shared with plain creation, so the lead may be absent; hence the empty id
        // and the null baseline.
        idOf: ({ lead }) => lead?.id ?? "",
        lastChange: ({ lead }, call) => leadTrail.lastChange(call, lead?.id ?? ""),
        baseline: ({ city, lead }) => (lead ? leadCommandState({ city, record: lead }) : null),
      }),
    ],
  }),
  write("PATCH /api/interviews/:id", {
    who: isStaff,
    find: namedInterview,
    guard: demandAsShown,
    apply(call, found) {
      if (call.input.action !== "sms") return edit(call, found);
      requestSms(call, found);
      return { ...replyOf(found), requestQueued: true };
    },
    offline: [
      queuedEdit("interview.contact", { idOf, lastChange, baseline: interviewEditState }),
      queuedCommand("interview", ["edit", "status", "sms"], { idOf, lastChange, baseline: interviewCommandState }),
    ],
  }),
  write("PATCH /api/interviews/:id/attribution", {
    who: isStaff,
    find: namedInterview,
    apply(call, found) {
      const { attribution, reason } = readCorrection(found.city, call.input, found.record.attribution);
      changeInterview(call, found, { attribution }, { action: "interview.attribution", reason });
      return replyOf(found);
    },
  }),
  write("POST /api/hiring/v2/sms-attempt", {
    who: isManagement,
    // The body names an attempt and not an interview, so the interview is found by comparing
    // attempt ids.
    find: ({ world, input }) =>
      findInCities(world, interviewsOf, (each) => attemptIdOf(each) === input.attemptId, "Собеседование не найдено"),
    apply: (call, found) => ({ ok: true, queued: requestSms(call, found) }),
  }),
];
