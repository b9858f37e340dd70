// What the person has decided to send, kept for the life of the tab until the server has answered it.
// It holds ids and revisions only, never a candidate's name or phone.
import type { MarkBody, ResponsibleBody } from "../../../contracts/hiring-attendance";
import { asRecord, isCount, parseJson } from "../../../lib/parse";
import { readSession, writeSession } from "../../../lib/storage";
import { isCity, isOneOf, isPrincipal, isText } from "./values";

export type AttendanceIntent =
  { kind: "mark"; scopeKey: string; body: MarkBody } | { kind: "responsible"; scopeKey: string; body: ResponsibleBody };

type Rules = Record<string, (value: unknown) => boolean>;

const KEY = "tarkel:hiring-attendance:pending:v1:";

const COMMON: Rules = {
  expectedAssignmentRevision: isCount,
  expectedActorPrincipal: isPrincipal,
  clientKey: (key) => isText(key) && /^duty:[0-9a-f-]{36}$/.test(key),
};
const MARK: Rules = {
  ...COMMON,
  interviewId: isText,
  phase: (phase) => isOneOf(phase, "interview", "first_exit"),
  value: (value) => isOneOf(value, "attended", "no_show"),
  expectedStatus: (status) => isOneOf(status, "planned", "confirmed", "completed"),
  expectedWorkflowRevision: isCount,
};
const RESPONSIBLE: Rules = {
  ...COMMON,
  city: isCity,
  responsiblePrincipal: (principal) => principal === null || isPrincipal(principal),
};
const FIRST_RESPONSIBLE: Rules = {
  ...RESPONSIBLE,
  responsiblePrincipal: isPrincipal,
  backlogPolicy: (policy) => policy === "from_today",
};

function fitsExactly(body: Record<string, unknown>, rules: Rules): boolean {
  const checks = Object.entries(rules);
  return Object.keys(body).length === checks.length && checks.every(([name, isValid]) => isValid(body[name]));
}

export function isIntent(value: unknown): value is AttendanceIntent {
  const { kind, scopeKey, body } = asRecord(value);
  const forms = kind === "mark" ? [MARK] : kind === "responsible" ? [RESPONSIBLE, FIRST_RESPONSIBLE] : [];
  return isText(scopeKey) && forms.some((rules) => fitsExactly(asRecord(body), rules));
}

/** Nothing for a damaged journal, which is left as it is: it may hold an answer that nobody else has. */
export function readJournal(actor: string): AttendanceIntent[] | undefined {
  const stored = readSession(KEY + actor);
  const intents = stored === null ? [] : parseJson(stored);
  const isOwn = (intent: unknown) => isIntent(intent) && intent.body.expectedActorPrincipal === actor;
  return Array.isArray(intents) && intents.every(isOwn) ? intents : undefined;
}

export function writeJournal(actor: string, intents: readonly AttendanceIntent[]): boolean {
  return writeSession(KEY + actor, JSON.stringify(intents));
}
