// «Дир-расход»: the month's list under the form. The form is never painted, so nothing disturbs who types in it.
import type { Html } from "../../../../contracts/html";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { patch } from "../../../../lib/dom/patch";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { bindActions } from "../../../../lib/screen/actions";
import type { Finance } from "../context";
import { rowButtonHtml } from "../figures";
import { createExpenseEntry } from "./entry";
import { expensesHtml } from "./list";
import { createExpenseReceipts } from "./receipts";

export function createExpensesPanel(finance: Finance) {
  const { host, reads, director } = finance;
  const elements = findElements({
    dirbDirExpense: "element",
    dirbDirExpenseHead: "element",
    dirbDirExpenseBody: "element",
  });
  const receipts = createExpenseReceipts(finance);
  // The entry form is handed the receipts object, so that one has to be created first.
  const entry = createExpenseEntry(finance, receipts);

  function toggleHtml(): Html {
    const isOpen = entry.isOpen();
    const marks = { "data-dirb-direxp-add": true, "data-requires-write": true, "aria-expanded": String(isOpen) };
    return rowButtonHtml(isOpen ? "Скрыть форму" : "Добавить дир-расход", isOpen ? "x" : "plus", marks);
  }

  function renderDirbDirExpense(): void {
    const { dirExpenses, _directorDetailMonths, _directorSupplementErrors, _dirRefreshError, dirError } = reads.data;
    const month = director.month();
    // The list counts as confirmed when the month it was read for is the month on screen. With
    // June selected and expenses still loaded for July this is null, so July's rows never stand
    // under June's title.
    const confirmed = director.summary() && _directorDetailMonths.expenses === month ? dirExpenses : null;
    // A failure of the expenses read itself hides even a confirmed list. The two general errors
    // matter just when nothing is confirmed, so a failed refresh leaves a good list in place.
    const error = _directorSupplementErrors.expenses || (confirmed ? "" : _dirRefreshError || dirError);
    const shown = error ? null : confirmed;
    const title = `Дир-расход · ${monthLabelRu(month)}`;
    // While the form is open the toggle is drawn even without a list, or the form could not be
    // closed during loading or after an error.
    patch(
      elements.dirbDirExpenseHead,
      html`<h3>${icon("briefcase")}${title}</h3>${(shown || entry.isOpen()) && toggleHtml()}`,
    );
    const status = error ? `Не удалось загрузить дир-расходы: ${error}` : "Загружаю дир-расходы…";
    patch(
      elements.dirbDirExpenseBody,
      shown
        ? expensesHtml(shown, { isReadOnly: finance.isReadOnly(shown), hasUnsent: receipts.hasUnsent })
        : html`<p class="note dirb-status" role="status">${status}</p>`,
    );
  }

  function showForm(isOpen: boolean): void {
    // The state changes before the repaint, because the toggle's label, icon and aria-expanded are
    // read from the entry form.
    entry.setOpen(isOpen);
    renderDirbDirExpense();
  }

  bindActions(host, elements.dirbDirExpense, {
    click: {
      "dirb-direxp-add": () => showForm(!entry.isOpen()),
    },
  });

  return {
    renderDirbDirExpense,
    receipts,
    forgetEntry: entry.forget,
    /** For the add menu. */
    reveal(): void {
      showForm(true);
      elements.dirbDirExpense.scrollIntoView({ block: "center" });
    },
  };
}
