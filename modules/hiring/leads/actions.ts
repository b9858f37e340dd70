// What the buttons and the status select of a lead do, on the board and in the list alike.
import type { LeadRecord, LeadStatus } from "../../../contracts/hiring";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import type { Field } from "../../../lib/screen/form-fields";
import type { Hiring } from "../context";
import { leadStatusOf } from "../reads/records";
import { CITY_CLOSED, canWriteIn } from "../rights";
import { reportWrite } from "../writes";
import { isLeased } from "../writes/roads";
import { createCallbackPrompt } from "./callback-time";
import type { OpenLeadDialog } from "./dialog";

const EDIT_QUEUED = "Предложение сохранено на устройстве. Подтверждение появится после связи.";

export function bindLeadActions(hiring: Hiring, root: HTMLElement, openLeadDialog: OpenLeadDialog): void {
  const { host, writes } = hiring;
  const promptCallbackAt = createCallbackPrompt(host);
  const leadWith = (id: string | undefined) => hiring.leads.data?.leads.find((lead) => lead.id === id);

  /** Asked before any request: the server's 403 would erase what this device has saved. */
  function mayWrite(): boolean {
    const may = canWriteIn(host, host.city.code());
    if (!may) host.toast(CITY_CLOSED, "error");
    return may;
  }

  async function sendLeadStatus(lead: LeadRecord, status: LeadStatus): Promise<void> {
    if (!mayWrite()) return;
    const callbackAt = status === "callback" ? await promptCallbackAt(lead.callbackAt) : "";
    if (callbackAt === null) return;
    const outcome = await writes.setLeadStatus(lead, status, callbackAt);
    reportWrite(host, outcome, undefined, isLeased(lead) ? undefined : EDIT_QUEUED);
  }

  /** Cancelled, refused or only queued: the select goes back to what the server holds. */
  async function chooseStatus(id: string, select: Field): Promise<void> {
    const lead = leadWith(id);
    if (!lead) return;
    await sendLeadStatus(lead, leadStatusOf(select.value));
    select.value = (leadWith(id) ?? lead).status;
  }

  async function remove(lead: LeadRecord): Promise<void> {
    if (isHiringOnly(host.state.profile) || !mayWrite()) return;
    if (await host.confirm(`Удалить лида «${lead.name || lead.phone}»?`))
      reportWrite(host, await writes.deleteLead(lead));
  }

  function handleLeadAction(action: string, { dataset }: HTMLElement): unknown {
    const lead = leadWith(dataset.leadId);
    if (!lead) return;
    if (action === "status") return sendLeadStatus(lead, leadStatusOf(dataset.leadStatus));
    if (action === "convert") return globals.openInterviewDialog?.({ conversion: lead });
    return action === "edit" ? openLeadDialog(lead) : remove(lead);
  }

  async function clearLeadsConfirm(): Promise<void> {
    const [city, leads = []] = [host.city.code(), hiring.leads.data?.leads];
    if (!leads.length) return host.toast("Лидов нет — нечего очищать");
    if (!mayWrite()) return;
    if (
      !(await host.confirm(`Удалить ВСЕ лиды в городе «${host.city.title()}» (${leads.length} шт.)? Это необратимо.`))
    )
      return;
    const outcome = await writes.clearLeads(city, leads);
    if (outcome.kind === "accepted") host.toast(`Очищено лидов: ${asNumber(outcome.reply.deleted)}`);
    else reportWrite(host, outcome);
  }

  bindActions(host, root, {
    click: { "lead-action": handleLeadAction, "lb-add": () => openLeadDialog(), "leads-clear": clearLeadsConfirm },
    change: { "lead-status-select": chooseStatus },
  });
}
