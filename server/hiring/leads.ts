/*
 * Creates, edits and deletes leads, and moves them from one status to another. Changes to an
 * existing lead meet in change, which writes the new fields inside a trail entry, settles the
 * arrival notice once the lead is no longer "new" and answers with the fresh card. Most routes
 * first compare what the device showed with the stored lead and answer a difference with a
 * conflict. Adding, removing and the status fields are exported, so that other hiring code can
 * follow the same steps.
 */
import type { LeadStatus } from "../../contracts/hiring";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { LEAD_CODES } from "../../lib/domain/hiring-fields";
import { asRecord } from "../../lib/parse";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice } from "../ground/fields";
import type { Body } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import { newId } from "../ground/records";
import { isManagement, isStaff, namedCity } from "../ground/rights";
import { write } from "../ground/route";
import { type Author, type City, calendarDateOf } from "../ground/world";
import { readAttribution, readCorrection } from "./attribution";
import { leadCard, leadCommandState, leadEditState } from "./cards";
import { readCallback, readChatUrl, readContacts } from "./fields";
import { leadArrived, leadKey } from "./notices";
import { cityOrLead, namedLead, queuedCommand, queuedCreation, queuedEdit } from "./queued";
import { type InCity, type Lead, leadsOf } from "./records";
import { leadTrail } from "./trails";

type NewLead = Pick<Lead, "name" | "phone" | "telegram" | "comment" | "attribution" | "chatUrl" | "isFromNoShow">;

export function addLead(author: Author, city: City, fields: NewLead): Lead {
  // Read once, so that a new lead has had its status for exactly as long as it has existed.
  const now = author.world.now();
  const record: Lead = {
    ...fields,
    id: newId(author.world),
    status: "new",
    statusSince: now,
    createdAt: now,
    callbackAt: null,
    leadDate: calendarDateOf(city),
    phoneOrigins: [],
  };
  // Put in front, so that code which takes the first match, such as bookCandidate, meets the
  // latest lead before older ones.
  leadsOf(city).unshift(record);
  leadTrail.created(author, { city, record }, { action: "lead.create" });
  notify(author, leadArrived({ city, record }));
  return record;
}

/**
 * Must be called before the lead is changed, since it compares the new status with the present
 * one. Saving "callback" again with another hour keeps statusSince. The hour is always part of the
 * result, so leaving it out clears the old one.
 */
export function statusFields({ world }: Author, lead: Lead, status: LeadStatus, callbackAt: string | null = null) {
  return { status, callbackAt, statusSince: status === lead.status ? lead.statusSince : world.now() };
}

function readStatus(call: Call, lead: Lead) {
  const status = readChoice(call.input.status, "Статус", LEAD_CODES);
  // The hour is read only for "callback"; sent with another status it is ignored, and the stored
  // one becomes null.
  return statusFields(call, lead, status, status === "callback" ? readCallback(call.input.callback_at) : null);
}

function readCard(input: Body, lead?: Lead) {
  return { ...readContacts("lead", input, lead), chatUrl: readChatUrl(input.chatUrl, lead?.chatUrl) };
}

function replyOf(found: InCity<Lead>) {
  const lead = leadCard(found);
  return { ok: true, id: lead.id, leadId: lead.id, lead, revision: lead.attribution.attributionRevision } as const;
}

function change(call: Call, found: InCity<Lead>, action: AuditAction, next: Partial<Lead>, reason?: string) {
  // The record is changed in place, so the check below and the reply both see the new status.
  leadTrail.changed(call, found, { action, reason }, () => Object.assign(found.record, next));
  if (found.record.status !== "new") settleNotice(call.world, leadKey(found.record));
  return replyOf(found);
}

export function removeLead(author: Author, found: InCity<Lead>): void {
  const leads = leadsOf(found.city);
  // The record must be the stored object itself: for a copy indexOf gives -1, and splice would
  // then take out the last lead.
  leads.splice(leads.indexOf(found.record), 1);
  leadTrail.removed(author, found, { action: "lead.delete" });
  settleNotice(author.world, leadKey(found.record));
}

/**
 * The fields that a device may say it showed; whatever else it sends in that description is not
 * compared.
 */
const SHOWN = ["name", "phone", "telegram", "comment", "chatUrl", "status", "callbackAt"] as const;

/**
 * A field that was not sent is not compared, while null is a value: a device that showed no
 * callback hour conflicts with a lead that has one by now.
 */
const isAsShown = (lead: Lead, shown: Body) =>
  SHOWN.every((field) => shown[field] === undefined || shown[field] === lead[field]);

/** A form or a press says what it showed, so that it undoes nothing that a colleague has changed since. */
function demandAsShown(call: Call, lead: Lead, advice = "Сверь данные и сохрани ещё раз"): void {
  const { expectedChatUrl, expectedContacts, before } = call.input;
  // Later spreads win, so a field in "before" replaces the same one in the expected contacts.
  if (isAsShown(lead, { chatUrl: expectedChatUrl, ...asRecord(expectedContacts), ...asRecord(before) })) return;
  throw conflict(`Карточка уже изменена коллегой. ${advice}`, leadTrail.lastChange(call, lead.id));
}

const idOf = ({ record }: InCity<Lead>) => record.id;
const lastChange = ({ record }: InCity<Lead>, call: Call) => leadTrail.lastChange(call, record.id);
/**
 * Wrapped so that only the call is handed on, as the second parameter of namedLead is the id to
 * look for.
 */
const aLead = { who: isStaff, find: (call: Call) => namedLead(call) };

export const leadRoutes = [
  write("POST /api/leads", {
    who: isStaff,
    // With an id in the body this creates nothing but edits that lead.
    find: (call) => cityOrLead(call, call.input.id),
    guard: (call, { lead }) => lead && demandAsShown(call, lead),
    apply(call, { city, lead }) {
      const card = readCard(call.input, lead);
      if (lead) return change(call, { city, record: lead }, "lead.update", card);
      // Read only for a new lead; an edit through this route leaves the attribution alone.
      const attribution = readAttribution(city, call.input);
      return replyOf({ city, record: addLead(call, city, { ...card, attribution, isFromNoShow: false }) });
    },
    offline: queuedCreation("lead"),
  }),
  write("POST /api/leads/:id/status", {
    ...aLead,
    guard: (call, { record }) => demandAsShown(call, record),
    apply: (call, found) => change(call, found, "lead.status", readStatus(call, found.record)),
    offline: queuedEdit("lead.status", { idOf, lastChange, baseline: leadEditState }),
  }),
  write("PATCH /api/leads/:id", {
    ...aLead,
    guard: (call, { record }) => demandAsShown(call, record),
    apply(call, found) {
      const { input } = call;
      const { city, record } = found;
      const { attribution, reason } = readCorrection(city, input, record.attribution);
      // Without a status in the body neither the status nor the callback hour is part of the
      // change, so both stay.
      const next = {
        ...readCard(input, record),
        ...(input.status !== undefined && readStatus(call, record)),
        attribution,
      };
      return change(call, found, "lead.update", next, reason);
    },
    offline: queuedCommand("lead", ["edit", "attribution"], { idOf, lastChange, baseline: leadCommandState }),
  }),
  write("PATCH /api/leads/:id/attribution", {
    ...aLead,
    apply(call, found) {
      const { attribution, reason } = readCorrection(found.city, call.input, found.record.attribution);
      return change(call, found, "lead.attribution", { attribution }, reason);
    },
  }),
  write("DELETE /api/leads/clear", {
    who: isManagement,
    find: namedCity,
    apply(call, { city }) {
      const { ids, before } = call.input;
      // An empty list of ids still makes a Set, which is truthy, so it deletes nothing; only a
      // body without an array means the whole city.
      const [meant, shown] = [Array.isArray(ids) && new Set(ids), asRecord(before)];
      // Whoever has applied since the list was read, or has agreed on an hour, was never seen. Without the ids it is all of them.
      const leads = leadsOf(city).filter(
        (lead) => !meant || (meant.has(lead.id) && isAsShown(lead, asRecord(shown[lead.id]))),
      );
      // filter has made a new array, so removing leads from the city's own list skips none of
      // them.
      for (const record of leads) removeLead(call, { city, record });
      return { ok: true, deleted: leads.length };
    },
  }),
  write("DELETE /api/leads/:id", {
    ...aLead,
    who: isManagement,
    guard: (call, { record }) => demandAsShown(call, record, "Сверь данные и удали ещё раз"),
    apply(call, found) {
      removeLead(call, found);
      return { ok: true };
    },
  }),
];
