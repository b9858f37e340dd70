// The two tables of the layout before the board. The page carries none of their hosts at present; each is painted
// where one stands. The split's edit button carries `data-dir-split-edit`.
import type { DirectorPartner } from "../../../../contracts/director";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { paintText } from "../../../../lib/dom/paint";
import { patch } from "../../../../lib/dom/patch";
import { formatNumber } from "../../../../lib/domain/money";
import { bindActions } from "../../../../lib/screen/actions";
import { createCommand } from "../../../../lib/screen/command";
import { report } from "../../../../lib/screen/outcome";
import { roubles } from "../../format";
import type { Finance } from "../context";
import type { ExpenseReceipts } from "../expenses/receipts";
import { sharePercent } from "../figures";
import type { Drafts } from "../owners/drafts";
import { expenseRowHtml, splitRowHtml } from "./rows";

interface PayInForms {
  drafts: Drafts;
  dirbSaveSettle(partner: string): Promise<boolean>;
}

const hostOf = (id: string) => document.getElementById(id);

/**
 * The split's edit mode lives in this closure, not in the page, so a repaint from outside keeps
 * it. The expenses table has no state of its own here.
 */
export function createClassicTables(finance: Finance, payIns: PayInForms, { hasUnsent }: ExpenseReceipts) {
  const { host, reads, director } = finance;
  const saveShares = createCommand(host, { failure: "Ошибка", keyField: false });
  let isEditing = false;
  /** The shares as the fields showed them. */
  let expectedPartners: readonly DirectorPartner[] = [];

  // Looks the field up anew on each call, because a repaint may have replaced it. `CSS.escape`
  // keeps a key with quotes or brackets from breaking the selector. Without the table the result
  // is undefined, without the field null; callers must handle both.
  const fieldOf = (mark: string, key: string, rest = "") =>
    hostOf("dirSplitBody")?.querySelector<HTMLInputElement>(`[${mark}="${CSS.escape(key)}"]${rest}`);

  function renderDirExpenses(): void {
    // Until the month's summary is there, the list counts as not loaded, even if expenses have
    // been read.
    const expenses = director.summary() && reads.data.dirExpenses;
    const view = { isReadOnly: finance.isReadOnly(expenses), hasUnsent };
    paintText(hostOf("dirExpenseTotal"), `Итого: ${roubles(expenses?.total)}`);
    // `Boolean` matters: with undefined as its second argument `toggleAttribute` would flip the
    // attribute on every repaint instead of setting it.
    hostOf("dirExpenseEmpty")?.toggleAttribute("hidden", Boolean(expenses?.items.length));
    const body = hostOf("dirExpenseBody");
    if (body) patch(body, html`${expenses?.items.map((item) => expenseRowHtml(item, view))}`);
  }

  function renderDirSplit(): void {
    const [body, summary] = [hostOf("dirSplitBody"), director.summary()];
    if (!body) return;
    patch(hostOf("dirSplitEditButton"), isEditing ? html`${icon("check")}Сохранить` : html`${icon("pencil")}Изменить`);
    paintText(
      hostOf("dirSplitSum"),
      summary ? `Сумма долей: ${formatNumber(sharePercent(summary.split.sumPct))} %` : "",
    );
    // The comparison gives a plain false while there is no summary; undefined would make `toggle`
    // flip the class.
    hostOf("dirSplitSum")?.classList.toggle("bad", summary?.split.sumOk === false);
    patch(
      body,
      html`${reads.dirPartners().map((partner) => splitRowHtml(partner, summary?.settlement[partner.key], isEditing))}`,
    );
  }

  // One button does both: the first press turns the cells into fields, the next one sends them.
  // Edit mode ends when the outcome is reported as a success, so after a failure the fields stay
  // open.
  async function toggleDirSplitEdit(control: HTMLElement): Promise<void> {
    if (finance.isReadOnly(reads.data.dirConfig)) return;
    if (!isEditing) {
      isEditing = true;
      // The save sends this list along as the state the person started from. Taking it at the
      // moment of saving would hide a colleague's change made in between.
      expectedPartners = reads.dirPartners();
      return renderDirSplit();
    }
    const partners = reads.dirPartners().map(({ key, label, pct }) => {
      // Shares are stored as fractions and edited as percent: 35 in the field goes out as 0.35.
      // The stored value steps in where the field is not on the page; an emptied field is still a
      // field, and its share goes out as 0.
      const typed = (name: string) => fieldOf("data-split-key", key, `[data-split-field="${name}"]`)?.value.trim();
      return { key, label: typed("label") ?? label, pct: Number(typed("pct") ?? pct * 100) / 100 };
    });
    const body = { partners, expectedPartners };
    const outcome = await saveShares.send({ path: "/api/dir-config", method: "PUT", body, control });
    isEditing = !report(host, outcome, "Дележ сохранён");
    // After a conflict the newly read list becomes the base of the next save. If the read fails,
    // the old base stays.
    if ((outcome.kind === "conflict" || !isEditing) && (await finance.reread())) expectedPartners = reads.dirPartners();
  }

  /** The row's texts become the partner's draft, and leave as the board's own pay-in does. */
  async function saveDirSettlement(partner: string): Promise<void> {
    const [amount, comment] = [fieldOf("data-dir-settle-input", partner), fieldOf("data-dir-settle-comment", partner)];
    if (!amount || !comment || finance.isReadOnly()) return;
    // `Object.assign` returns the very draft it was given, so whatever the send leaves in it is
    // what the two fields are set to below.
    const draft = Object.assign(payIns.drafts.of(partner), { amount: amount.value, comment: comment.value });
    // On false the function ends here, and the row keeps the text that was typed.
    if (!(await payIns.dirbSaveSettle(partner))) return host.toast("Введи сумму доплаты (больше 0)");
    amount.value = draft.amount;
    comment.value = draft.comment;
  }

  bindActions(host, director.board, {
    click: { "dir-split-edit": (_value, button) => toggleDirSplitEdit(button), "dir-settle": saveDirSettlement },
  });

  return {
    render(): void {
      renderDirExpenses();
      renderDirSplit();
    },
  };
}
