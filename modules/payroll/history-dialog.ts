/*
 * Lists one month's payouts in a dialog and lets those who manage payouts correct a comment.
 * Opening sets the month, clears the previous list, shows the dialog and loads; the read then
 * paints the heading and the rows. A pencil carries its payout's id to the editor, and an accepted
 * or failed save is followed by a fresh read, so the list shows what the server has. The month and
 * the unsaved texts outlive a single opening.
 */
import type { Html } from "../../contracts/html";
import type { PayoutEntry, PayoutHistory } from "../../contracts/payroll";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { monthLabelRu } from "../../lib/domain/calendar";
import { withQuery } from "../../lib/net/api";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { iconButtonHtml } from "../../lib/screen/look/controls";
import { emptyHtml } from "../../lib/screen/look/panels";
import { createModal } from "../../lib/screen/modal";
import { isFailed } from "../../lib/screen/outcome";
import { money } from "../../lib/screen/rail-figures";
import { createRead } from "../../lib/screen/read";
import { pluralize, withSum } from "../../lib/text";
import { canManagePayouts, type Payroll } from "./context";
import { parseHistory } from "./replies";
import { paidWhenHtml } from "./status";

function entryHtml(entry: PayoutEntry, mayEdit: boolean): Html {
  const { id, note, amount } = entry;
  const name = entry.employee || "—";
  // The click binding at the end of the dialog looks for this mark and passes its value on as the
  // payout's id.
  const marks = { "data-payout-note-id": id };
  const label = `Изменить комментарий выплаты: ${name}`;
  return html`<li class="payout-history-row" data-record data-key="${id}">
    <span><b>${typed(name)}</b><span class="${note ? "caption" : "note"}">${note ? typed(note) : "Без комментария"}</span></span>
    <span><b class="amount">${money(amount)}</b>${paidWhenHtml(entry)}</span>
    ${mayEdit && iconButtonHtml({ label, icon: "pencil", kind: "quiet", marks })}
  </li>`;
}

function listHtml({ items }: PayoutHistory, mayEdit: boolean): Html {
  if (!items.length) return emptyHtml({ icon: "history", title: "За этот месяц выплат ещё не было" });
  return html`<ul class="payout-list">${items.map((entry) => entryHtml(entry, mayEdit))}</ul>`;
}

function countText({ items: { length }, total }: PayoutHistory): string {
  return `${length} ${pluralize(length, "выплата", "выплаты", "выплат")} · ${money(total)}`;
}

/** Answers the opener, which resolves once the list is drawn. The month is the screen's, unless another one is asked for. */
export function createHistoryDialog({ host, period }: Payroll): (month?: string) => Promise<void> {
  const elements = findElements({
    payoutsDialog: "dialog",
    payoutsSub: "element",
    payoutsNotice: "element",
    payoutsBody: "element",
  });
  const saveNote = createCommand(host, { keyField: false, failure: "Ошибка" });
  const modal = createModal(host, elements.payoutsDialog);
  /** By payout: what was typed and did not reach the server. */
  const unsaved = new Map<string, string>();
  // The read builds its address from this at the time of the request, so it has to be set before
  // loading.
  let shown = "";
  const history = createRead(host, {
    url: () => withQuery("/api/payroll/payouts", { city: host.city.code(), month: shown }),
    parse: parseHistory,
    paint: renderPayoutsHistory,
    notice: () => elements.payoutsNotice,
    skeletonLines: 4,
    failure: "Не удалось загрузить историю выплат",
  });

  // Without data the heading keeps city and month, the count drops out and the body is emptied.
  function renderPayoutsHistory(data: PayoutHistory | undefined): void {
    const line = [host.city.title(), monthLabelRu(shown), data && countText(data)];
    paintText(elements.payoutsSub, line.filter(Boolean).join(" · "));
    patch(elements.payoutsBody, data ? listHtml(data, canManagePayouts(host)) : html``);
  }

  async function refresh(): Promise<void> {
    await history.refresh();
    const { failure } = history.status;
    if (failure) host.toast(`Не удалось обновить историю выплат: ${failure.message}`, "error");
  }

  async function editPayoutNote(id: string, control: HTMLElement): Promise<unknown> {
    // The row may be older than the data behind it, so a payout that is no longer there leads to a
    // fresh read.
    const entry = history.data?.items.find((item) => item.id === id);
    if (!entry) {
      host.toast("Выплата не найдена — история обновлена", "error");
      return refresh();
    }
    // Taken before the prompt is awaited: the comment belongs to the city in which it was begun,
    // even if another is opened meanwhile.
    const city = host.city.code();
    const draft = unsaved.get(id);
    const note = await host.prompt({
      title: "Комментарий выплаты",
      label: `${entry.employee || "Сотрудник"} · ${money(entry.amount)}`,
      value: draft ?? entry.note,
      placeholder: "Например: выплата за смены",
      okText: "Сохранить",
      multiline: true,
    });
    // Dropped however the prompt ended; a failed send alone puts the text back.
    unsaved.delete(id);
    // A dismissed prompt gives no string. Blanks at the ends do not count as a change, so a
    // comment with a space added sends nothing.
    if (typeof note !== "string" || note.trim() === entry.note.trim()) return;
    // The text that the person saw goes along as before, which lets the server refuse when a
    // colleague has changed it since.
    const body = { city, payout_id: id, note: note.trim(), before: entry.note };
    const outcome = await saveNote.send({ path: "/api/payroll/payout/note", body, about: id, control });
    if (isFailed(outcome)) {
      unsaved.set(id, note);
      host.toast(`Не удалось сохранить комментарий: ${outcome.message}`, "error");
      // A colleague's text shows in the list before one's own may take its place.
      return refresh();
    }
    // An outcome that neither failed nor was accepted gets no message and no refresh.
    if (outcome.kind !== "accepted") return;
    const done = outcome.reply.changed === false ? "Комментарий не изменился" : "Комментарий выплаты сохранён";
    host.toast(withSum(done, entry.employee, money(entry.amount)), "success");
    await refresh();
  }

  bindActions(host, elements.payoutsDialog, { click: { "payout-note-id": editPayoutNote } });

  // The default is worked out at each call, so it follows the month that the screen shows at that
  // moment.
  return async function openPayoutsHistory(month = period().month) {
    shown = month;
    // Cleared before the dialog opens, so that another month's payouts are not on view while this
    // one's are loading.
    history.clear();
    modal.open();
    await history.load();
  };
}
