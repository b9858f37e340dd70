/** The bar under a selection, and what it does to each selected record in turn. */
import type { ExpenseRecord } from "../../../contracts/expenses";
import type { Html } from "../../../contracts/html";
import { closest } from "../../../lib/dom/dom";
import { holdPlace } from "../../../lib/dom/hold-place";
import { html } from "../../../lib/dom/html";
import { canonCategory, isPending } from "../../../lib/domain/expenses";
import { sumOf } from "../../../lib/domain/money";
import { bindActions } from "../../../lib/screen/actions";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Outcome } from "../../../lib/screen/outcome";
import { money } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import { expenseCategoryOptionsHtml } from "../categories/catalogue";
import type { Book } from "../context";
import type { Writes } from "../writes";
import type { Selection } from "./selection";

function sumText(records: readonly ExpenseRecord[]): string {
  return money(sumOf(records, ({ amount }) => amount));
}

/**
 * The bar is drawn from the current selection at each call of `html`, while the handlers bound
 * here read the same selection when a button is pressed. Both bulk writes go through `runInTurn`,
 * which ends with a reload of the book.
 */
export function createBulk(book: Book, writes: Writes, selection: Selection): { html(): Html } {
  const { host, page } = book;
  // Shared by both bulk writes and the drawing of the bar: it turns away a second run and disables
  // the buttons during the first.
  let isRunning = false;

  /** A failure does not stop the others; `told` says how many went through. */
  async function runInTurn(
    records: readonly ExpenseRecord[],
    write: (record: ExpenseRecord) => Promise<Outcome>,
    told: (done: number) => string,
  ): Promise<void> {
    if (isRunning || !records.length) return;
    const returnFocus = holdPlace();
    isRunning = true;
    // The flag is read only while the bar is drawn, so without this repaint the buttons would stay
    // enabled during the run.
    book.repaint();
    let done = 0;
    // Each write is awaited before the next begins. Only "accepted" counts as done; with 3
    // accepted out of 4 the toast is an error that still tells the 3.
    for (const record of records) if ((await write(record)).kind === "accepted") done += 1;
    // Lowered before the reload, so that the bar drawn from then on has its buttons enabled again.
    isRunning = false;
    host.toast(told(done), done === records.length ? "success" : "error");
    await book.reload();
    // Comes last, because the repaint and the reload may redraw the control that had the focus.
    returnFocus();
  }

  function applyCategory(): unknown {
    const category = canonCategory(page.querySelector<HTMLSelectElement>(".finb-masscat")?.value ?? "");
    if (!category) return host.toast("Впиши категорию", "info");
    const chosen = selection.records();
    // A correction gives a rejected one back for approval, and its sum to the month.
    const records = chosen.filter(({ approval }) => approval !== "rejected");
    const leftOut = chosen.length - records.length;
    // The count is told against everything selected. With 5 chosen, 2 of them rejected, and 3
    // written, it says 3 of 5 and names the 2 left out; the toast is still a success, as all that
    // were sent went through.
    const told = (done: number) =>
      `Категория «${category}» присвоена: ${done} из ${chosen.length}${leftOut ? ` · отклонённые не изменены: ${leftOut}` : ""}`;
    // With only rejected records selected nothing is sent, and the same text explains why with a
    // count of 0.
    if (!records.length) return host.toast(told(0), "info");
    // The last object holds the category as it was before this change, in the same form in which a
    // single card's correction passes its old values.
    return runInTurn(records, (record) => writes.update(record, { category }, { category: record.category }), told);
  }

  async function approveSelected(): Promise<void> {
    // Taken once, before the question: the records approved are exactly those whose number and sum
    // were confirmed, even if the selection changes meanwhile. Selected records that do not wait
    // for approval are left out.
    const pending = selection.records().filter(isPending);
    const word = pluralize(pending.length, "расход", "расхода", "расходов");
    if (!(await host.confirm(`Одобрить ${pending.length} ${word} на ${sumText(pending)}?`, { okLabel: "Да" }))) return;
    const told = (done: number) => `Одобрено ${done} из ${pending.length}`;
    await runInTurn(pending, (record) => writes.decide(record, "approve"), told);
  }

  function clear(): void {
    const returnFocus = holdPlace();
    selection.clear();
    book.repaint();
    returnFocus();
  }

  function onKey(event: KeyboardEvent): void {
    // The listener is on the whole page, so Enter is taken over only inside the category field,
    // where it does the same as the assign button.
    if (event.key !== "Enter" || !closest(event, ".finb-masscat")) return;
    event.preventDefault();
    applyCategory();
  }

  function barHtml(): Html {
    const records = selection.records();
    if (!records.length) return html``;
    const pending = records.filter(isPending);
    // The name serves both as the attribute that binds the click and as the key of the button, so
    // it has to match a name in `bindActions` below, with "data-" in front.
    const marks = (name: string) => ({ [name]: true, "data-key": name, disabled: isRunning });
    return bulkBarHtml({
      title: `Выделено ${records.length} · ${sumText(records)}`,
      note: pending.length > 0 && `в т.ч. ждёт ${pending.length} · ${sumText(pending)}`,
      actions: [
        book.mayWrite() && [
          html`<select class="input finb-masscat" aria-label="Категория для выделенных">${expenseCategoryOptionsHtml("", { placeholder: true })}</select>`,
          buttonHtml({ label: "Присвоить", marks: marks("data-finb-applycat") }),
        ],
        pending.length > 0 &&
          book.mayApprove() &&
          buttonHtml({
            label: `Одобрить · ${pending.length}`,
            icon: "check",
            kind: "main",
            marks: marks("data-finb-approve-sel"),
          }),
        buttonHtml({ label: "Снять", kind: "quiet", marks: marks("data-finb-clear") }),
      ],
    });
  }

  bindActions(host, page, {
    click: { "finb-applycat": applyCategory, "finb-approve-sel": approveSelected, "finb-clear": clear },
  });
  // The host's signal takes the listener off the page when it aborts.
  page.addEventListener("keydown", onKey, { signal: host.signal });
  return { html: barHtml };
}
