// How many pieces went to repair, and where.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { createModal } from "../../../lib/screen/modal";
import type { StockRow } from "../context";

const NOTE_LENGTH = 200;

interface Repair {
  qty: number;
  note: string;
}

/** The answer resolves with nothing when the dialog is closed. */
export function createRepairDialog(host: Host): (row: StockRow) => Promise<Repair | undefined> {
  const elements = findElements({
    invRepairDialog: "dialog",
    invRepairForm: "form",
    invRepairTitle: "element",
    repairQty: "input",
    repairNote: "input",
  });
  const { repairQty, repairNote } = elements;
  // Belongs to the latest opening. A promise settles once, so a further call after the answer
  // changes nothing.
  let answer: ((repair?: Repair) => void) | undefined;
  const modal = createModal(host, elements.invRepairDialog, { closed: () => answer?.() });

  function submit(event: Event): void {
    event.preventDefault();
    const most = Number(repairQty.max);
    // Text that is no number, an empty field and 0 all become 1, and fractions are cut off. With a
    // maximum of 3, 2.7 gives 2 and 8 gives 3.
    const qty = Math.min(Math.max(Math.trunc(Number(repairQty.value)) || 1, 1), most);
    // The answer must go out before the dialog closes, since closing answers with nothing and the
    // first answer wins.
    answer?.({ qty, note: repairNote.value.trim().slice(0, NOTE_LENGTH) });
    modal.close();
  }

  elements.invRepairForm.addEventListener("submit", submit, { signal: host.signal });

  return (row) => {
    // A row of quantity 0 still allows one piece, so the range from 1 to the maximum is never
    // empty.
    const most = Math.max(1, row.qty);
    paintText(elements.invRepairTitle, `В ремонте · ${row.name || "позиция"}`);
    repairQty.max = String(most);
    // A row with nothing in repair yet starts at 1, and a number above the row's quantity is
    // brought down to it.
    repairQty.value = String(Math.min(row.repair_qty || 1, most));
    repairNote.value = row.repair_note;
    modal.open();
    repairQty.focus();
    return new Promise((resolve) => {
      // The promise runs this at once, so the resolver is in place before the person can submit or
      // close.
      answer = resolve;
    });
  };
}
