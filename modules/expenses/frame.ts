/** What both views share above the list: the kinds with their sums, and the line that sums up the period. */

import { findElements } from "../../lib/dom/elements";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { EXPENSE_KIND_LABELS, EXPENSE_KINDS } from "../../lib/domain/expenses";
import { tabsHtml } from "../../lib/screen/look/controls";
import type { Presentation } from "../../lib/screen/look/presentation";
import { money } from "../../lib/screen/rail-figures";
import type { Book, Part } from "./context";
import type { BookData } from "./read/model";

const KIND_ICONS = { expense: "tags", ad: "megaphone" };

const KIND_HINTS = {
  expense: "Вычитается из Чистой — бьёт по всем долям (Админ, Регионал, Отправка)",
  ad: "Снимается только с Отправки (касса компании) — доли Админа и Регионала не трогает",
};

function summaryText(book: Book, data: BookData): string {
  const [expense, ad] = [data.expense.aggregates.period, data.ad.aggregates.period];
  const pendingCount = expense.pendingCount + ad.pendingCount;
  const spent = money(expense.approved);
  return [
    book.host.city.title(),
    book.isBoard() ? `расход за ${book.period().label}: одобрено ${spent}` : `расход: одобрено ${spent}`,
    `реклама: одобрено ${money(ad.approved)}`,
    ...(pendingCount ? [`ждёт одобрения ${money(expense.pendingTotal + ad.pendingTotal)} (${pendingCount} шт)`] : []),
  ].join(" · ");
}

export function createFrame(book: Book, presentation: Presentation): Part {
  const elements = findElements({
    finbSeg: "element",
    finbHint: "element",
    financeSwitch: "element",
    financeAdd: "button",
    financeSummary: "element",
    financeApproveActions: "element",
  });

  /** Of the sums that are held: while another period is read, they are still the former one's. */
  let shownMonth: string | undefined;

  function paint(): void {
    const data = book.data();
    // The classic list is the whole book's, whatever period the board has.
    const month = book.isBoard() ? book.period().month : "";
    if (book.isConfirmed()) shownMonth = month;
    const choices = EXPENSE_KINDS.map((kind) => ({
      value: kind,
      label: EXPENSE_KIND_LABELS[kind],
      icon: KIND_ICONS[kind],
      count: data && shownMonth === month ? money(data[kind].aggregates.period.approved) : "—",
    }));
    patch(elements.finbSeg, tabsHtml({ label: "Вид расхода", mark: "data-finb-kind", chosen: book.kind(), choices }));
    paintText(elements.finbHint, KIND_HINTS[book.kind()]);
    patch(elements.financeSwitch, presentation.html());
    // The old period's sums must not stand under the new period's name.
    if (book.isConfirmed() || !data)
      paintText(elements.financeSummary, data ? summaryText(book, data) : book.host.city.title());
    elements.financeAdd.toggleAttribute("hidden", !book.mayWrite());
    elements.financeApproveActions.toggleAttribute("hidden", !book.mayApprove());
    for (const part of book.page.querySelectorAll<HTMLElement>("[data-board-only]"))
      part.toggleAttribute("hidden", !book.isBoard());
  }

  return { paint };
}
