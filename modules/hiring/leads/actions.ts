// What the buttons and the status select of a lead do, on the board and in the list alike.
import type { LeadRecord, LeadStatus } from "../../../contracts/hiring";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import type { Field } from "../../../lib/screen/form-fields";
import type { Hiring } from "../context";
import { leadStatusOf } from "../reads/records";
import { markedText, nameOf } from "../recruiting/candidate";
import { CITY_CLOSED, canWriteIn } from "../rights";
import { reportWrite } from "../writes";
import { statusFields } from "../writes/leads";
import { createMarks } from "../writes/marks";
import { isLeased } from "../writes/roads";
import { createCallbackPrompt } from "./callback-time";
import type { OpenLeadDialog } from "./dialog";

const EDIT_QUEUED = "Предложение сохранено на устройстве. Подтверждение появится после связи.";

/**
 * Wires one root element to the lead handlers. The handlers share `opened`, the snapshot behind
 * the status select, and every listener added directly here goes away with host.signal.
 */
export function bindLeadActions(hiring: Hiring, root: HTMLElement, openLeadDialog: OpenLeadDialog): void {
  const { host, writes } = hiring;
  const promptCallbackAt = createCallbackPrompt(host);
  // Searches the current list at each call, so the answer may be newer than a lead held across an
  // await, or undefined once the lead is gone.
  const leadWith = (id: string | undefined) => hiring.leads.data?.leads.find((lead) => lead.id === id);
  /** The lead whose select is open, as it was then: a read may bring a colleague's status before anything is chosen. */
  let opened: LeadRecord | undefined;
  const { mark, left } = createMarks(host, "lead", leadWith);

  /** Asked before any request: the server's 403 would erase what this device has saved. */
  function mayWrite(): boolean {
    const may = canWriteIn(host, host.city.code());
    if (!may) host.toast(CITY_CLOSED, "error");
    return may;
  }

  /** Ends with the server's answer, unless that has to wait for a network. */
  async function sendLeadStatus(lead: LeadRecord, status: LeadStatus): Promise<void> {
    // Stands before the prompt too, so nobody is asked for a time that could not be saved.
    if (!mayWrite()) return;
    const callbackAt = status === "callback" ? await promptCallbackAt(lead.callbackAt) : "";
    // Compared with null on purpose: "" means a callback without a time and has to go on.
    if (callbackAt === null) return;
    const fields = statusFields(status, callbackAt);
    const { sending, taken } = mark(lead, fields, markedText(lead, status), (card) =>
      writes.setLeadStatus(card, status, callbackAt),
    );
    reportWrite(host, await sending, undefined, isLeased(lead) ? undefined : EDIT_QUEUED);
    // The same select may have been opened again while the write was under way, with a snapshot
    // from before it. Refreshing it lets the next choice start from the status just taken.
    if ((await taken) && opened?.id === lead.id) opened = leadWith(lead.id);
  }

  function noteOpened({ target }: Event): void {
    const id = target instanceof HTMLSelectElement && target.dataset.leadStatusSelect;
    // Further clicks or keys in the same select keep the first snapshot; another lead's select
    // replaces it.
    if (id && id !== opened?.id) opened = leadWith(id);
  }

  /** Cancelled, refused or only queued: the select goes back to what the server holds. */
  async function chooseStatus(id: string, select: Field): Promise<void> {
    // The snapshot goes before the list, so the change is made against the status the person saw.
    // The list serves when there is no snapshot of this lead. It is cleared at once, so that the
    // next opening takes a new one.
    const lead = opened?.id === id ? opened : leadWith(id);
    opened = undefined;
    if (!lead) return;
    // Read before the wait, because the select can change while the prompt or the request is
    // pending.
    const { value } = select;
    await sendLeadStatus(lead, leadStatusOf(value));
    // Something else may have been chosen meanwhile.
    if (select.value === value) select.value = (leadWith(id) ?? lead).status;
  }

  async function remove(lead: LeadRecord): Promise<void> {
    if (isHiringOnly(host.state.profile) || !mayWrite()) return;
    // Started before the question and awaited after it, so the work goes on while the person
    // decides. Without a renewed record the one from the click is deleted.
    const renewed = left(lead.id);
    if (!(await host.confirm(`Удалить лида «${nameOf(lead)}»?`))) return;
    reportWrite(host, await writes.deleteLead((await renewed) ?? lead), `Лид удалён: ${nameOf(lead)}`);
  }

  // Whatever is not a status, a deletion or an edit opens the interview dialog with this lead as
  // its conversion. A click on a lead no longer in the list does nothing.
  function handleLeadAction(action: string, { dataset }: HTMLElement): unknown {
    const lead = leadWith(dataset.leadId);
    if (!lead) return;
    if (action === "status") return sendLeadStatus(lead, leadStatusOf(dataset.leadStatus));
    if (action === "delete") return remove(lead);
    const renewed = left(lead.id);
    return action === "edit"
      ? openLeadDialog(lead, { renewed })
      : globals.openInterviewDialog?.({ conversion: lead, renewed });
  }

  async function clearLeadsConfirm(): Promise<void> {
    // City and leads are both taken before the question, so what is cleared is the list whose
    // length was shown, even if the screen moves to another city meanwhile.
    const [city, leads = []] = [host.city.code(), hiring.leads.data?.leads];
    if (!leads.length) return host.toast("Лидов нет — нечего очищать");
    if (!mayWrite()) return;
    if (
      !(await host.confirm(`Удалить ВСЕ лиды в городе «${host.city.title()}» (${leads.length} шт.)? Это необратимо.`))
    )
      return;
    const outcome = await writes.clearLeads(city, leads);
    // The number comes from the server's reply, not from the length of the list on this device.
    if (outcome.kind === "accepted") host.toast(`Очищено лидов: ${asNumber(outcome.reply.deleted)}`);
    else reportWrite(host, outcome);
  }

  bindActions(host, root, {
    click: { "lead-action": handleLeadAction, "lb-add": () => openLeadDialog(), "leads-clear": clearLeadsConfirm },
    change: { "lead-status-select": chooseStatus },
  });
  // Both events come before the change event, which is too late to learn what the select showed
  // when it was opened by pointer or by keyboard.
  for (const type of ["pointerdown", "keydown"]) root.addEventListener(type, noteOpened, { signal: host.signal });
  root.addEventListener("focusout", () => (opened = undefined), { signal: host.signal });
}
