import type { InterviewRecord, InterviewStatus } from "../../../contracts/hiring";
import { waPhone } from "../../../lib/domain/phone";
import { asText } from "../../../lib/parse";
import { type Outcome, refusal } from "../../../lib/screen/outcome";
import { isOpen } from "../interviews/sets";
import { correctedAttribution, parseInterview } from "../reads/records";
import {
  type AttributionCorrection,
  type AttributionFields,
  type InterviewEdit,
  type InterviewFields,
  type Meeting,
  queuedAttribution,
  type SmsChoice,
  type WorkflowPatch,
} from "./fields";
import { correctionFields, isLeased, pathOf, type Roads } from "./roads";

interface InterviewEditOptions {
  correction?: AttributionCorrection;
  /** One of the save's steps is on the server: a retry starts from this record, never from the list's. */
  advanced?(base: InterviewRecord, step: "attribution" | "edit"): void;
}

export interface NewInterview {
  city: string;
  fields: InterviewFields;
  attribution: AttributionFields;
}

const EDITED = [
  "name",
  "phone",
  "telegram",
  "age",
  "status",
  "comment",
  "smsEnabledOverride",
  "smsConsentConfirmed",
] as const;
const SMS_CONTRACT = 20;
const MOVED = "Перенос через карточку старого Найма";

export function asksForSms({ smsEnabledOverride, smsConsentConfirmed }: SmsChoice): boolean {
  return Boolean(smsEnabledOverride || smsConsentConfirmed);
}

/** A corrected name still means the same person. Namesakes are told apart by their numbers. */
function isSamePerson(booked: InterviewRecord, { name, phone }: InterviewFields): boolean {
  const [before, now] = [waPhone(booked.phone), waPhone(phone)];
  return before && now ? before === now : booked.name === name;
}

export function createInterviewWrites(roads: Roads) {
  const { host, reload, send, direct, command, answered, create, correct } = roads;

  /** A candidate who did not come becomes a lead again, and a first day shows in the plan. */
  function patch(interview: InterviewRecord, fields: object, action: string): Promise<Outcome> {
    const body = { ...fields, expectedVersion: interview.version };
    const write = { path: pathOf("interview", interview), method: "PATCH", body } as const;
    return direct(write, interview, action, ["interviews", "leads", "plans"]);
  }

  /** `key` is the form's draft key. */
  async function createInterview({ city, fields, attribution }: NewInterview, key: string): Promise<Outcome> {
    const body = { city, ...fields, ...queuedAttribution(attribution), attributionVersion: 1 };
    return create("interviews", { ...body, ...(asksForSms(fields) && { smsCreateContract: SMS_CONTRACT }) }, key);
  }

  /** For a choice of SMS that the server does not take from the outbox. */
  async function createInterviewOnline(interview: NewInterview, key: string): Promise<Outcome> {
    const { city, fields, attribution } = interview;
    if (!navigator.onLine) return refusal("Оффлайн-собеседование сохраняется без SMS: снимите обе галочки SMS");
    const body = { city, ...fields, ...attribution, ...queuedAttribution(attribution), attributionVersion: 1 };
    const outcome = await send({ path: "/api/interviews", body, key });
    if (outcome.kind !== "accepted" || !outcome.reply.idempotent) return outcome;
    const booked = parseInterview(outcome.reply.interview);
    if (!booked.id) return outcome;
    if (isSamePerson(booked, fields)) return asAsked(outcome, booked, fields);
    // The next candidate was typed over the draft that came back. This answer may be lost, too, so the key follows from it.
    return createInterviewOnline(interview, `${key}:next`);
  }

  /** One whose first answer was lost comes back as it was booked then, and its draft may name another time by now. */
  async function asAsked(outcome: Outcome, booked: InterviewRecord, { scheduledDate, time }: Meeting) {
    const isAsAsked = booked.scheduledDate === scheduledDate && booked.time === time;
    // Where a colleague has moved or held it since, theirs is the newer word.
    if (isAsAsked || booked.workflowRevision || !isOpen(booked)) return outcome;
    return patch(booked, { action: "reschedule", scheduledDate, time, reason: MOVED }, "interview-edit-reschedule");
  }

  /** `opened` is the interview as the dialog was opened with it. Up to three writes; the first failure is the answer. */
  async function editInterview(
    opened: InterviewRecord,
    edit: InterviewEdit,
    options: InterviewEditOptions = {},
  ): Promise<Outcome> {
    const { correction, advanced } = options;
    const { correctionReason, scheduledDate, time, ...fields } = edit;
    if (isLeased(opened)) {
      const own = { ...fields, scheduledDate, time, ...(correctionReason && { correctionReason }) };
      return answered(command("interview", opened, "edit", { ...own, ...correctionFields(opened, correction) }));
    }
    if (!navigator.onLine) return refusal("Для этой сохранённой карточки сначала обновите список с интернетом");
    let base = opened;
    let outcome: Outcome = { kind: "accepted", key: "", reply: { ok: true } };
    if (correction) {
      outcome = await correct("interview", base, correction);
      if (outcome.kind !== "accepted") return outcome;
      // Only the attribution: the reply's version may hold a colleague's change that this form has not seen.
      const { reply } = outcome;
      base = { ...base, attribution: correctedAttribution(reply.interview, reply, base.attribution, correction) };
      advanced?.(base, "attribution");
    }
    if (EDITED.some((name) => fields[name] !== undefined && fields[name] !== base[name])) {
      const meeting = { scheduledDate: base.scheduledDate, time: base.time };
      outcome = await patch(base, { action: "edit", ...meeting, ...fields }, "interview-edit");
      if (outcome.kind !== "accepted") return outcome;
      base = parseInterview(outcome.reply.interview);
      advanced?.(base, "edit");
    }
    if (scheduledDate === base.scheduledDate && time === base.time) return outcome;
    const reason = correctionReason || MOVED;
    return patch(base, { action: "reschedule", scheduledDate, time, reason }, "interview-edit-reschedule");
  }

  /** Attendance, the first exit, cancel and reset: held to the workflow's revision and to the person. */
  async function saveInterviewWorkflow(interview: InterviewRecord, change: WorkflowPatch): Promise<Outcome> {
    if (isLeased(interview)) return command("interview", interview, "status", change);
    if (interview.workflowRevision === undefined) {
      await reload();
      return refusal("Обновите карточку перед изменением");
    }
    const expected = {
      expectedActorId: asText(host.state.profile?.id),
      expectedStatus: interview.status,
      expectedWorkflowRevision: interview.workflowRevision,
    };
    return patch(interview, { ...change, ...expected }, "ordinary-workflow");
  }

  function setInterviewStatus(interview: InterviewRecord, status: InterviewStatus): Promise<Outcome> {
    if (isLeased(interview)) return command("interview", interview, "status", { status });
    return patch(interview, { status }, "interview-status");
  }

  function switchInterviewSms(interview: InterviewRecord, isOn: boolean): Promise<Outcome> {
    const fields = { smsEnabledOverride: isOn, smsConsentConfirmed: isOn };
    return isLeased(interview)
      ? command("interview", interview, "edit", fields)
      : patch(interview, fields, "sms-toggle");
  }

  /** An accepted reply's `queued` is false when one was waiting already. */
  function sendInterviewSms(interview: InterviewRecord): Promise<Outcome> {
    if (isLeased(interview)) return command("interview", interview, "sms", { smsConsentConfirmed: true });
    const { attemptId } = interview;
    const write = { path: "/api/hiring/v2/sms-attempt", body: { attemptId }, about: attemptId };
    return direct(write, interview, "sms-manual", ["interviews"]);
  }

  return {
    createInterview,
    createInterviewOnline,
    editInterview,
    saveInterviewWorkflow,
    setInterviewStatus,
    switchInterviewSms,
    sendInterviewSms,
  };
}
