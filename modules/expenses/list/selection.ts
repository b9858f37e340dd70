/** The selected records. They stay selected on other pages and under other filters, and every read renews them. */
import type { ExpenseRecord } from "../../../contracts/expenses";
import { closest } from "../../../lib/dom/dom";
import type { Book, RecordOf } from "../context";
import type { BookData } from "../read/model";

export type Selection = ReturnType<typeof createSelection>;

/**
 * Pressing one of these inside a card does what the control is for and leaves the selection alone.
 */
const OWN_CONTROL = "input, select, a, button, label, summary";

export function createSelection(book: Book, recordOf: RecordOf) {
  const { page } = book;
  const { signal } = book.host;
  const selected = new Map<string, ExpenseRecord>();
  /** Where the last press began. Its click may arrive on the card around that control. */
  let pressed: "tick" | "control" | "card" = "card";

  // One call either only adds or only removes, so the size changes exactly when the membership
  // does. That allows a single repaint for the whole batch and none while a drag stays on one
  // card. Undefined entries are skipped, so callers may pass on a failed lookup.
  function set(records: readonly (ExpenseRecord | undefined)[], isSelected: boolean): void {
    const sizeBefore = selected.size;
    for (const record of records) {
      if (record && isSelected) selected.set(record.id, record);
      else if (record) selected.delete(record.id);
    }
    if (selected.size !== sizeBefore) book.repaint();
  }

  /** Every card that the pointer passes becomes what the pressed one has become. Of a press that came too soon it hears nothing. */
  function onPress(event: MouseEvent): void {
    const tick = closest(event, "[data-finb-sel]");
    const record = tick && recordOf(tick);
    // Set before the early return, because `onClick` needs it also for presses that select nothing
    // here.
    pressed = tick ? "tick" : closest(event, OWN_CONTROL) ? "control" : "card";
    if (!record || event.button !== 0) return;
    // Keeps the browser from starting a text selection, which the drag would otherwise extend over
    // the cards.
    event.preventDefault();
    // Decided once for the whole drag. Pressing an unselected card and passing a selected and an
    // unselected one leaves all three selected, where toggling each would flip them back and
    // forth.
    const selects = !selected.has(record.id);
    set([record], selects);

    const dragging = new AbortController();
    // The listeners go either when the drag ends or when the screen's own signal aborts, whichever
    // is first.
    const options = { signal: AbortSignal.any([signal, dragging.signal]) };
    function onMove({ clientX, clientY }: PointerEvent): void {
      // Looks up what lies at the coordinates, since the event's target need not be the element
      // now under the pointer. Between cards `recordOf` finds nothing and `set` ignores it.
      const under = document.elementFromPoint(clientX, clientY);
      if (under) set([recordOf(under)], selects);
    }
    function end(): void {
      dragging.abort();
      document.body.classList.remove("finb-dragging");
    }
    document.body.classList.add("finb-dragging");
    document.addEventListener("pointermove", onMove, options);
    document.addEventListener("pointerup", end, options);
    document.addEventListener("pointercancel", end, options);
  }

  function onClick(event: MouseEvent): void {
    const card = closest(event, ".finb-card");
    const record = card && recordOf(card);
    const box = closest<HTMLInputElement>(event, "[data-finb-sel] input");
    if (!record) return;
    // The press has already changed the selection, so the click that follows must not flip the
    // checkbox again. A click from the keyboard has `detail` 0 and goes on to the next branch,
    // which takes the state from the box itself.
    if (pressed === "tick" && event.detail > 0) event.preventDefault();
    else if (box) set([record], box.checked);
    else if (pressed === "card" && !closest(event, OWN_CONTROL)) set([record], !selected.has(record.id));
  }

  page.addEventListener("mousedown", onPress, { signal });
  page.addEventListener("click", onClick, { signal });

  return {
    set,
    has: (id: string) => selected.has(id),
    ids: () => [...selected.keys()],
    records: () => [...selected.values()],
    // Unlike `set`, this does not repaint; that is left to the caller.
    clear: () => selected.clear(),
    renew(data: BookData): void {
      // Where a record is in both sources, the row of the list wins, as a later entry of the Map
      // replaces an earlier one.
      const current = new Map([...data.selected.rows, ...data[book.kind()].items].map((row) => [row.id, row]));
      // Only ids that the read lists in `selected.ids` and has no row for are dropped. A record
      // selected since then is not in that list and stays. With ids 1 and 2 listed, a row for 1
      // only and 3 selected meanwhile, 1 and 3 remain.
      for (const id of data.selected.ids) if (!current.has(id)) selected.delete(id);
      for (const [id, row] of current) if (selected.has(id)) selected.set(id, row);
    },
  };
}
