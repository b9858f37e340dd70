/** The records on screen: the board with its filters and selection, or the classic list. */

import type { ExpenseRecord, ExpenseTotals } from "../../../contracts/expenses";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { type ListItem, patch, patchList } from "../../../lib/dom/patch";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { EXPENSE_KIND_LABELS } from "../../../lib/domain/expenses";
import { bindActions } from "../../../lib/screen/actions";
import { groupHeadHtml } from "../../../lib/screen/look/board";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { money } from "../../../lib/screen/rail-figures";
import type { Book, RecordOf } from "../context";
import { countQueuedExpenseFiles } from "../files/waiting";
import type { KindRows } from "../read/model";
import type { Writes } from "../writes";
import { bindRowActions } from "./actions";
import { createBulk } from "./bulk";
import { boardCardHtml, type Card, classicCardHtml } from "./card";
import { createEdits } from "./edits";
import { createSelection } from "./selection";
import { bindTools, monthsHtml, pagesHtml, toolsHtml } from "./tools";

/**
 * The key carries the prefix `month ` so that a head cannot share a key with a record's card in
 * the same list. Without totals for the month the figures fall back to zero, but `totals && …`
 * leaves the note out altogether, so the head shows the name alone rather than zeros.
 */
function monthHead(month: string, totals: ExpenseTotals | undefined): ListItem {
  const { liveCount = 0, liveSum = 0, pendingTotal = 0 } = totals ?? {};
  const parts = [`${liveCount} шт`, money(liveSum)];
  // The tab above counts only what is approved.
  if (pendingTotal) parts.push(`из них ${money(pendingTotal)} ждут`);
  const name = monthLabelRu(month) || "—";
  return { key: `month ${month}`, content: groupHeadHtml({ key: month, name, note: totals && dotted(parts) }) };
}

export function createList(book: Book, writes: Writes) {
  const { host, page, filters } = book;
  const elements = findElements({
    finBetaBoard: "element",
    finbTools: "element",
    finbMonths: "element",
    finbList: "element",
    finbPages: "element",
    finbSelbar: "element",
    financeClassic: "element",
    financeNotice: "element",
    financeTitle: "element",
    expenseBody: "element",
  });
  // The records of the last paint, in their order on screen. `recordOf` looks cards up here, and
  // `withBusyCards` takes from here what the next read has dropped, so it has to match what the
  // list shows.
  let drawn: ExpenseRecord[] = [];
  // Follows `filters.sort` only once the book is confirmed. Until then the old rows are still
  // shown, and month heads must suit the order those rows really have.
  let drawnOrder = filters.sort;
  let waitingFiles = new Map<string, number>();

  // Goes from any element inside a card to its record through the card's `data-id`. Gives
  // undefined outside a card, and for a card whose record is no longer in `drawn`.
  const recordOf: RecordOf = (inside) => {
    const cardId = inside.closest<HTMLElement>("#financePage .expense-card")?.dataset.id;
    return drawn.find(({ id }) => id === cardId);
  };
  const selection = createSelection(book, recordOf);
  const edits = createEdits(book, writes, recordOf);
  const bulk = createBulk(book, writes, selection);

  /** A card that a correction has taken out of the filter stays while it is being typed in or saved. */
  function withBusyCards(items: readonly ExpenseRecord[]): ExpenseRecord[] {
    const focused = document.activeElement?.matches("[data-edit]") && recordOf(document.activeElement);
    const records = [...items];
    // A busy record goes back to the place it had in the last paint. With A, B, C drawn, B being
    // edited and a read that returns A, C, B is put in at place 1 and the order stays A, B, C. If
    // the new list is shorter than that place, `splice` appends. A record of another city or kind
    // is not carried over, nor is one that the read still holds.
    drawn.forEach((record, place) => {
      const { id, city, kind } = record;
      const isBusy = (record === focused || edits.draftOf(id)) && city === host.city.code() && kind === book.kind();
      if (isBusy && !items.some((item) => item.id === id)) records.splice(place, 0, record);
    });
    return records;
  }

  // Gathers all that a card is drawn from, so both the board's and the classic card's markup
  // depend on this one object. It is built anew at each paint and reads the draft, the selection
  // and the file counts as they are then.
  function cardOf(record: ExpenseRecord): Card {
    return {
      record,
      draft: edits.draftOf(record.id),
      isSelected: selection.has(record.id),
      waitingFiles: waitingFiles.get(record.id) ?? 0,
      currency: host.city.currency(),
      mayWrite: book.mayWrite(),
      mayApprove: book.mayApprove(),
    };
  }

  // A head is put before a card whose month differs from that of the card above. Dates 2026-08-02,
  // 2026-08-01, 2026-07-30 give a head, two cards, a head, one card. The first card has no
  // predecessor, so it always gets one. Under the order by sum months would alternate, hence no
  // heads there.
  function boardItems({ aggregates }: KindRows): ListItem[] {
    return drawn.flatMap((record, place) => {
      const month = record.date.slice(0, 7);
      const beginsMonth = drawnOrder === "date" && month !== drawn[place - 1]?.date.slice(0, 7);
      const card = { key: record.id, content: boardCardHtml(cardOf(record)) };
      return beginsMonth ? [monthHead(month, aggregates.filteredGroups[month]), card] : [card];
    });
  }

  // No rows means that nothing fitting has been read yet, and the list stays blank. The message
  // about an empty list appears only when rows did arrive and no card, not even a busy one, is
  // left to draw.
  function itemsOf(rows: KindRows | undefined): ListItem[] {
    if (!rows) return [];
    if (drawn.length && book.isBoard()) return boardItems(rows);
    if (drawn.length) return drawn.map((record) => ({ key: record.id, content: classicCardHtml(cardOf(record)) }));
    // Records exist in the whole kind although none is drawn, so the period or the filters hide
    // them. Only then does the text advise changing them.
    const isFiltered = rows.aggregates.all.count > 0;
    const ofEmptyBook = book.kind() === "ad" ? "Расход Ад пока не добавлен" : "Расходов пока нет";
    const text = isFiltered && "Выбери другой период или сними фильтры.";
    return [
      {
        key: "empty list",
        content: emptyHtml({ icon: "receipt", title: isFiltered ? "Здесь расходов нет" : ofEmptyBook, text }),
      },
    ];
  }

  function paint(): void {
    const isBoard = book.isBoard();
    const held = book.data()?.[book.kind()];
    // Rows of the board carry a `page`, those of the classic list do not. Right after a switch
    // between the two, the held rows may still be of the other sort, and they are then treated as
    // not read.
    const rows = Boolean(held?.page) === isBoard ? held : undefined;
    // `withBusyCards` reads the former `drawn`, the active element and the drafts, so this has to
    // come before the lists are patched.
    drawn = withBusyCards(rows?.items ?? []);
    if (book.isConfirmed()) drawnOrder = filters.sort;
    elements.finBetaBoard.toggleAttribute("hidden", !isBoard);
    elements.financeClassic.toggleAttribute("hidden", isBoard);
    // Beneath what narrows the list: another choice there reads anew, and must not push away its own button.
    const listBegins = isBoard ? elements.finbList : elements.financeClassic;
    // Moved only when it is not already in place, so that a repaint does not take the notice out
    // of the document and put it back for nothing.
    if (listBegins.previousElementSibling !== elements.financeNotice) listBegins.before(elements.financeNotice);
    const [list, other] = isBoard
      ? [elements.finbList, elements.expenseBody]
      : [elements.expenseBody, elements.finbList];
    // The hidden list is emptied first, so that a record never has a card in both lists at once.
    patchList(other, []);
    patchList(list, itemsOf(rows));
    // Until the book is confirmed, the cards stay visible but take neither clicks nor focus.
    list.inert = !book.isConfirmed();
    // Comes after `patchList`, when the cards of `drawn` are in the list.
    if (book.isConfirmed()) edits.bringBack(drawn);
    paintText(elements.financeTitle, EXPENSE_KIND_LABELS[book.kind()]);
    if (!isBoard) return;
    // The selection also holds records of other pages, so only those among `drawn` are counted for
    // the tick that selects the page.
    patch(elements.finbTools, toolsHtml(book, rows, drawn.filter(({ id }) => selection.has(id)).length));
    patch(elements.finbMonths, monthsHtml(book, rows));
    elements.finbMonths.classList.toggle("folds", !filters.period.startsWith("m:"));
    patch(elements.finbPages, pagesHtml(rows));
    patch(elements.finbSelbar, bulk.html());
  }

  // Repaints only when the counts differ. The comparison goes by the entries in their order, so
  // the same counts in another order also cause a repaint, which is harmless.
  async function countWaitingFiles(): Promise<void> {
    const counts = await countQueuedExpenseFiles();
    if (JSON.stringify([...counts]) === JSON.stringify([...waitingFiles])) return;
    waitingFiles = counts;
    book.repaint();
  }

  bindTools(book, elements.finBetaBoard);
  bindRowActions(book, writes, recordOf);
  bindActions(host, page, { change: { "finb-selall": (_, box) => selection.set(drawn, box.matches(":checked")) } });
  addEventListener("tarkel:pwa-outbox-changed", countWaitingFiles, { signal: host.signal });

  return {
    paint,
    selection,
    countWaitingFiles,
    isSaving: edits.isSaving,
    /** For a card that is on screen only because it is busy: no read holds it. */
    amend(saved: ExpenseRecord): void {
      // Changes `drawn` but paints nothing. The next paint picks the saved record up through
      // `withBusyCards`, as long as the card is still busy.
      drawn = drawn.map((record) => (record.id === saved.id ? saved : record));
    },
  };
}
