// How hiring's writes arrive from a device: a new record, an edit on a card's state, a command on a leased card.
import type { HiringEntity } from "../../contracts/hiring";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { type Body, Refusal } from "../ground/http";
import type { Operation } from "../ground/offline/operation";
import { digestOf, replyAsReceipt, scopedReceipt } from "../ground/offline/receipts";
import { cityByCode } from "../ground/rights";
import type { City } from "../ground/world";
import { type Candidate, type InCity, interviewsOf, type Lead, leadsOf } from "./records";

export const CONFLICT = "OFFLINE_EDIT_CONFLICT";

/** For a write that has waited, a card that is gone is a conflict: a person must see what became of their change. */
function findCard<Record extends Candidate>(
  { world, input }: Call,
  recordsOf: (city: City) => Record[],
  id: unknown,
  missing: string,
): InCity<Record> {
  // The request names only a card, so every city is searched, and the one that holds it is
  // returned with it.
  for (const city of world.cities) {
    const record = recordsOf(city).find((each) => each.id === asText(id));
    if (record) return { city, record };
  }
  // Any offlineProtocol in the body marks a queued write; its null "current" says that there is no
  // card left to compare with.
  if (input.offlineProtocol === undefined) throw new Refusal(404, missing);
  throw conflict(missing, { code: CONFLICT, errorCode: CONFLICT, current: null });
}

export const namedLead = (call: Call, id = call.input.id) => findCard(call, leadsOf, id, "Лид не найден");
export const namedInterview = (call: Call) => findCard(call, interviewsOf, call.input.id, "Собеседование не найдено");

/** What a creation is about: its city, and the lead where the body names one. */
export function cityOrLead(call: Call, id: unknown): { city: City; lead: Lead | undefined } {
  // Without an id the city comes from the body; with one, the lead's own city counts.
  if (!id) return { city: cityByCode(call.world, call.input.city), lead: undefined };
  const { city, record } = namedLead(call, id);
  return { city, lead: record };
}

export function queuedCreation<Subject>(entity: HiringEntity): Operation<Subject> {
  return {
    name: `${entity}.create`,
    protocol: 1,
    // A body with either id is about an existing card and belongs to an edit or a command.
    when: (body) => !body.id && !body.leadId,
    // There is no id yet, so all creations of one kind share this key.
    entityKey: () => `${entity}:new`,
    baseline: null,
    conflictCode: CONFLICT,
    receipt: replyAsReceipt,
  };
}

/**
 * How an operation reads what the route's find returned: the id for its key, the state to compare
 * with and the last change to report.
 */
interface Card<Subject> {
  idOf(found: Subject): string;
  lastChange?(found: Subject, call: Call): Body;
  baseline(found: Subject): unknown;
}

export function queuedEdit<Subject>(
  name: "lead.status" | "interview.contact",
  card: Card<Subject>,
): Operation<Subject> {
  const entity = name === "lead.status" ? "lead" : "interview";
  return {
    name,
    protocol: 2,
    // A lead's status has a route of its own, so every body there qualifies; contacts share theirs
    // with other actions and must be named.
    when: ({ action }) => entity === "lead" || action === "contact",
    entityKey: (found) => `${entity}:${card.idOf(found)}`,
    baseline: card.baseline,
    lastChange: card.lastChange,
    conflictCode: CONFLICT,
    receipt: scopedReceipt(({ reply }) => ({ entityId: reply.id })),
  };
}

export function queuedCommand<Subject>(
  entity: HiringEntity,
  actions: string[],
  card: Card<Subject>,
): Operation<Subject> {
  const proof = scopedReceipt(({ body, bodyHash, reply, after }) => ({
    operation: `${entity}.${asText(body.action)}`,
    entityId: body.leadId ?? reply.id,
    requestHash: bodyHash,
    beforeHash: digestOf(body.expectedCurrent),
    afterHash: digestOf(after),
  }));
  return {
    name: actions.map((action) => `hiring.${entity}.${action}`),
    // The operation must agree with the body's action: "hiring.interview.sms" passes with "sms"
    // and not with "edit".
    when: ({ offlineOperation, action }) => offlineOperation === `hiring.${entity}.${asText(action)}`,
    entityKey: (found) => `${entity}:${card.idOf(found)}`,
    baseline: card.baseline,
    lastChange: card.lastChange,
    conflictCode: CONFLICT,
    // Adds the state itself to the proof, which holds only its hash.
    receipt: (applied) => ({ ...proof(applied), offlineAfter: applied.after }),
  };
}
