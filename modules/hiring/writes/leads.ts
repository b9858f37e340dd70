import type { LeadRecord, LeadStatus } from "../../../contracts/hiring";
import { withQuery } from "../../../lib/net/api";
import { isFailed, type Outcome, refusal } from "../../../lib/screen/outcome";
import { correctedAttribution } from "../reads/records";
import {
  type AttributionCorrection,
  type AttributionFields,
  type LeadFields,
  type Meeting,
  queuedAttribution,
} from "./fields";
import { replaceRefusedMarks } from "./refusals";
import { correctionFields, isLeased, pathOf, type Roads } from "./roads";

interface LeadEditOptions {
  correction?: AttributionCorrection;
  /** The correction is on the server, whatever becomes of the rest: a retry starts from this record. */
  advanced?(base: LeadRecord): void;
}

export const statusFields = (status: LeadStatus, callbackAt: string) => ({
  status,
  callback_at: status === "callback" ? callbackAt : null,
});

export function createLeadWrites({ changed, send, direct, command, answered, create, correct }: Roads) {
  /** `key` is the form's draft key. */
  function createLead(city: string, fields: LeadFields, attribution: AttributionFields, key: string): Promise<Outcome> {
    return create("leads", { city, ...fields, ...queuedAttribution(attribution), attributionVersion: 1 }, key);
  }

  /** `base` is the lead as the dialog was opened with it. */
  async function editLead(
    base: LeadRecord,
    fields: LeadFields,
    { correction, advanced }: LeadEditOptions = {},
  ): Promise<Outcome> {
    if (isLeased(base))
      return answered(command("lead", base, "edit", { ...fields, ...correctionFields(base, correction) }));
    if (!navigator.onLine) return refusal("Изменение сохранённого лида пока требует связи");
    if (correction) {
      const corrected = await correct("lead", base, correction);
      if (corrected.kind !== "accepted") return corrected;
      const { reply } = corrected;
      advanced?.({ ...base, attribution: correctedAttribution(reply.lead, reply, base.attribution, correction) });
    }
    const { id, cityCode: city, name, phone, telegram, comment, chatUrl } = base;
    const body = {
      id,
      city,
      ...fields,
      expectedChatUrl: chatUrl,
      expectedContacts: { name, phone, telegram, comment },
    };
    const outcome = await direct({ path: "/api/leads", body, about: id }, base, "lead-edited", ["leads"]);
    const message = "Источник сохранён, но карточка — нет. Обнови лид и повтори";
    return correction && isFailed(outcome) ? { ...outcome, message } : outcome;
  }

  /** `callbackAt` is what a date-and-time field yields, or empty for a call without a time. */
  async function setLeadStatus(lead: LeadRecord, status: LeadStatus, callbackAt = ""): Promise<Outcome> {
    const fields = statusFields(status, callbackAt);
    if (isLeased(lead)) return command("lead", lead, "edit", fields);
    const path = `${pathOf("lead", lead)}/status`;
    const outbox = globalThis.TarkelPWA;
    if (!lead.offlineEditState || !outbox) {
      const before = { status: lead.status, callbackAt: lead.callbackAt };
      return direct({ path, body: { ...fields, before } }, lead, "lead-status", ["leads"]);
    }
    await replaceRefusedMarks("lead", lead.id);
    const body = { ...fields, city: lead.cityCode, expectedCurrent: lead.offlineEditState };
    return send({ path, body, enqueue: (keyed) => outbox.enqueueHiringEdit(path, keyed, "lead") });
  }

  /** Books the interview and makes the lead «Записан» in one step. An accepted reply has `interview` and `idempotent`. */
  async function convertLead(lead: LeadRecord, { scheduledDate, time }: Meeting): Promise<Outcome> {
    if (isLeased(lead)) return answered(command("lead", lead, "convert", { scheduledDate, time }));
    if (!navigator.onLine) return refusal("Перевод лида в собеседование пока требует связи");
    const body = { city: lead.cityCode, leadId: lead.id, scheduledDate, time };
    return direct({ path: "/api/interviews", body, about: lead.id }, lead, "lead-converted", ["interviews", "leads"]);
  }

  function deleteLead(lead: LeadRecord): Promise<Outcome> {
    const { name, phone, telegram, comment, chatUrl, status, callbackAt } = lead;
    const before = { name, phone, telegram, comment, chatUrl, status, callbackAt };
    return direct({ path: pathOf("lead", lead), method: "DELETE", body: { before } }, lead, "lead-deleted", ["leads"]);
  }

  /** Those that the person was asked about. An accepted reply has `deleted`. */
  async function clearLeads(city: string, shown: readonly LeadRecord[]): Promise<Outcome> {
    const before = Object.fromEntries(shown.map(({ id, status, callbackAt }) => [id, { status, callbackAt }]));
    const body = { ids: shown.map(({ id }) => id), before };
    const outcome = await send({ path: withQuery("/api/leads/clear", { city }), method: "DELETE", body });
    if (outcome.kind === "accepted")
      await changed({ city, action: "leads-cleared", resources: ["leads", "candidates"] });
    return outcome;
  }

  return { createLead, editLead, setLeadStatus, convertLead, deleteLead, clearLeads };
}
