// A reply is taken whole or not at all: each of these throws what the person is then told.
import type {
  AttendanceQuestion,
  DutyAssignment,
  DutyCandidate,
  MarkBody,
  ResponsibleBody,
} from "../../../contracts/hiring-attendance";
import { asRecord, asText, isCount } from "../../../lib/parse";
import type { AttendanceIntent } from "./journal";
import { demand, isCity, isInstant, isOneOf, isPrincipal, isText } from "./values";

type Reply = Record<string, unknown>;

/**
 * An undefined question does not prove the server's queue empty: scanQueue also clears it when the
 * question was put off.
 */
export interface Queue {
  question: AttendanceQuestion | undefined;
  /** Absent on the last page. */
  nextOffset: number | undefined;
  /** Until the next question is due, by the server's clock alone. Absent when none is coming. */
  dueInMs: number | undefined;
}

export interface CityDuty {
  city: string;
  cityTitle: string;
  assignment: DutyAssignment;
  canManageDuty: boolean;
}

/**
 * When more pages follow, nextOffset must move ahead by at least one: from offset 3, 4 passes and
 * 3 is refused. Without that rule the scan could ask for the same page again and again. On the
 * last page the number is checked but returned as undefined.
 */
function acceptPage({ items, hasMore, offset, nextOffset, serverNowUTC, nextDueAtUTC }: Reply) {
  demand(
    Array.isArray(items) &&
      typeof hasMore === "boolean" &&
      isCount(offset) &&
      isCount(nextOffset) &&
      nextOffset >= offset + Number(hasMore) &&
      isInstant(serverNowUTC) &&
      ((nextDueAtUTC ?? null) === null || isInstant(nextDueAtUTC)),
    "Некорректная страница очереди",
  );
  const now = Date.parse(serverNowUTC);
  // Both instants come from the server, so a wrong clock on the device does not shift the delay.
  // The result may be zero or negative, which delayUntil accepts.
  const dueInMs = isInstant(nextDueAtUTC) ? Date.parse(nextDueAtUTC) - now : undefined;
  return { items: items.map(asRecord), offset, nextOffset: hasMore ? nextOffset : undefined, now, dueInMs };
}

function acceptQuestion(item: Reply): AttendanceQuestion {
  const { interviewId, city, cityTimezone, phase, status, name, scheduledAtLocal, dueAtUtc } = item;
  const { workflowRevision, assignmentRevision, responsiblePrincipal } = item;
  demand(
    isText(interviewId) &&
      isCity(city) &&
      isOneOf(phase, "interview", "first_exit") &&
      isCount(workflowRevision) &&
      isCount(assignmentRevision) &&
      isPrincipal(responsiblePrincipal) &&
      isOneOf(status, "planned", "confirmed", "completed") &&
      isText(name) &&
      isText(scheduledAtLocal) &&
      /^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(scheduledAtLocal) &&
      isText(cityTimezone) &&
      isInstant(dueAtUtc),
    "Некорректный вопрос сервера",
  );
  const hasCome = status === "completed";
  // An interview question needs a planned or confirmed meeting. A first exit needs a completed one
  // whose firstExitAttendance is an empty string; a missing field is refused too, because it does
  // not show that the answer is still open.
  demand(phase === "interview" ? !hasCome : hasCome && item.firstExitAttendance === "", "Стадия карточки изменилась");
  // Built field by field, so nothing else in the item gets through. Phone and source may stay
  // empty, while an empty city title or name of the responsible falls back to the city code or the
  // principal.
  return {
    interviewId,
    city,
    cityTimezone,
    phase,
    status,
    name,
    scheduledAtLocal,
    dueAtUtc,
    workflowRevision,
    assignmentRevision,
    responsiblePrincipal,
    firstExitAttendance: "",
    phone: asText(item.phone),
    sourceTitle: asText(item.sourceTitle),
    cityTitle: asText(item.cityTitle) || city,
    responsibleName: asText(item.responsibleName) || responsiblePrincipal,
  };
}

export function acceptQueue(reply: Reply, askedOffset: number): Queue {
  const { items, offset, nextOffset, now, dueInMs } = acceptPage(reply);
  const { subjectPrincipal, enforcement, policyPendingCities } = reply;
  // The page must answer the offset that was asked for; otherwise the scan would store a position
  // that does not belong to it.
  demand(
    isPrincipal(subjectPrincipal) &&
      enforcement === "assigned_only" &&
      offset === askedOffset &&
      Array.isArray(policyPendingCities),
    "Не подтверждён ответственный",
  );
  // All items are checked although only the first is returned, so one bad item refuses the page.
  // An empty page is valid and gives no question.
  const questions = items.map(acceptQuestion);
  demand(
    questions.every((each) => each.responsiblePrincipal === subjectPrincipal && Date.parse(each.dueAtUtc) <= now),
    "Вопрос вне текущего назначения",
  );
  return { question: questions[0], nextOffset, dueInMs };
}

export function acceptCityDuty(reply: Reply, city: string): CityDuty {
  // Called for its checks alone; the rows and offsets of this reply are not used.
  acceptPage(reply);
  const { canManageDuty, canAnswer } = reply;
  const { revision, responsiblePrincipal, responsibleName, status, enforcementStatus } = asRecord(reply.assignment);
  // A null responsible means the duty is vacant and is accepted, while an absent field is refused.
  // canAnswer has to be a boolean but is not passed on.
  demand(
    reply.city === city &&
      isCount(revision) &&
      (responsiblePrincipal === null || isPrincipal(responsiblePrincipal)) &&
      isOneOf(status, "active", "unassigned", "requires_attention") &&
      isOneOf(enforcementStatus, "enabled", "pending_policy") &&
      typeof canManageDuty === "boolean" &&
      typeof canAnswer === "boolean",
    "Не подтверждена панель города",
  );
  return {
    city,
    cityTitle: asText(reply.cityTitle) || city,
    assignment: { revision, responsiblePrincipal, responsibleName: asText(responsibleName), status, enforcementStatus },
    canManageDuty,
  };
}

export function acceptCandidates(reply: Reply, city: string, askedOffset: number) {
  const problem = "Не подтверждён список ответственных";
  const { items, offset, nextOffset } = acceptPage(reply);
  // City and offset must both match the request, or people from another list or page would be
  // added to the open editor.
  demand(reply.city === city && offset === askedOffset, problem);
  const candidates = items.map(({ principal, displayName }): DutyCandidate => {
    demand(isPrincipal(principal) && isText(displayName), problem);
    return { principal, displayName };
  });
  return { candidates, nextOffset };
}

/** Against what the command committed, so a repeat is accepted also when the interview has moved on since. */
function acceptMark(reply: Reply, body: MarkBody): void {
  // An interview marked no_show must come back with that status and an empty firstExitAttendance.
  // A first exit marked no_show keeps the status completed and carries the answer in
  // firstExitAttendance. In both, an expected workflow revision of 7 must have become 8.
  const operation = asRecord(reply.operation);
  const isExit = body.phase === "first_exit";
  demand(
    operation.interviewId === body.interviewId &&
      operation.status === (isExit || body.value === "attended" ? "completed" : "no_show") &&
      operation.workflowRevision === body.expectedWorkflowRevision + 1 &&
      operation.firstExitAttendance === (isExit ? body.value : "") &&
      asRecord(reply.interview).id === body.interviewId &&
      reply.assignmentRevision === body.expectedAssignmentRevision &&
      reply.nextQuestion !== undefined,
    "Сохранённые поля не подтверждены",
  );
  // null says that no question follows, while undefined was refused above. A question that does
  // follow is only checked here and its result dropped, yet a malformed one refuses the
  // acknowledgement.
  if (reply.nextQuestion !== null) acceptQuestion(asRecord(reply.nextQuestion));
}

function acceptResponsible({ city, operationRevision, assignment }: Reply, body: ResponsibleBody): void {
  const { revision, responsiblePrincipal } = asRecord(assignment);
  const expected = body.expectedAssignmentRevision;
  // With 4 expected, the operation may report 4 or 5. The assignment itself may be further on, say
  // at 9, if it has changed since, but never behind the operation.
  demand(
    city === body.city &&
      isOneOf(operationRevision, expected, expected + 1) &&
      isCount(revision) &&
      revision >= operationRevision &&
      (responsiblePrincipal === null || isPrincipal(responsiblePrincipal)),
    "Назначение не подтверждено",
  );
}

export function acceptAck(reply: Reply, { kind, body }: AttendanceIntent): void {
  // Both kinds must first name the same command and the same person, so a reply to another command
  // fails before its fields are compared.
  demand(
    reply.clientKey === body.clientKey && reply.actorPrincipal === body.expectedActorPrincipal,
    "Нет точного подтверждения команды",
  );
  if (kind === "mark") acceptMark(reply, body);
  else acceptResponsible(reply, body);
}
