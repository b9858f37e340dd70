// For five seconds a decision made on a card can be taken back.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { noteMoved } from "../../../lib/dom/not-taken";
import { patch } from "../../../lib/dom/patch";
import { rowName } from "../../../lib/dom/row-name";
import { showAsIs } from "../../../lib/dom/still-rows";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { moneyOf } from "../wording";
import type { QueueItem } from "./items";
import type { Decision } from "./store";

const APVB_UNDO_MS = 5000;
const MOST_ENTRIES = 3;

interface Entry {
  id: string;
  item: QueueItem;
  decision: Decision;
}

function entryHtml({ id, item, decision }: Entry): Html {
  const isRejected = decision === "rejected";
  return html`<div class="${classes("apvb-undo", isRejected && "apvb-undo-reject")}" data-key="${id}" data-uncovered${rowName(moneyOf(item), item.cityTitle)} style="--life:${APVB_UNDO_MS}ms">
    <p><span>${isRejected ? "Отклонён" : "Одобрен"}</span> · <b>${moneyOf(item)}</b> · ${typed(item.cityTitle)}</p>
    ${buttonHtml({ label: "Отменить", icon: "undo-2", isSmall: true, marks: { "data-apvb-undo": id, "data-requires-write": true } })}
    <span class="apvb-undo-life" aria-hidden="true"></span>
  </div>`;
}

/** Where the bar lies over the list. Were it to come up with the answer, it would meet a finger that is on its way to the next card. */
const PLACE = html`<p class="apvb-undo-place" data-uncovered aria-hidden="true">Сохраняю…</p>`;

export function createUndo(host: Host, returnToQueue: (item: QueueItem, decision: Decision) => unknown) {
  const { apvbUndoStack: stack } = findElements({ apvbUndoStack: "element" });
  let entries: Entry[] = [];
  /** Decisions without an answer yet. */
  let sending = 0;
  let lastId = 0;

  function keep(next: Entry[]): void {
    const wasEmpty = !stack.childElementCount;
    entries = next.slice(-MOST_ENTRIES);
    patch(stack, html`${sending > 0 && PLACE}${entries.map(entryHtml)}`);
    if (wasEmpty) noteMoved(stack);
  }

  const drop = (id: string) => keep(entries.filter((entry) => entry.id !== id));

  function apvbUndo(id: string): unknown {
    const entry = entries.find((known) => known.id === id);
    // The one before comes up under the hand.
    showAsIs(() => drop(id));
    return entry && returnToQueue(entry.item, entry.decision);
  }

  /** Whoever has come to the button by key is not hurried. */
  function expire(id: string): void {
    if (!stack.contains(document.activeElement)) drop(id);
    // Within the event the focus is still there, or on its way to the next button.
    else stack.addEventListener("focusout", () => setTimeout(() => expire(id)), { once: true, signal: host.signal });
  }

  bindActions(host, stack, { click: { "apvb-undo": apvbUndo } });

  return {
    /** `deciding` answers the expense that can be taken back. */
    async offer(deciding: Promise<QueueItem | undefined>, decision: Decision): Promise<void> {
      sending += 1;
      keep(entries);
      const item = await deciding;
      sending -= 1;
      if (!item) return keep(entries);
      const id = String(++lastId);
      keep([...entries, { id, item, decision }]);
      setTimeout(() => expire(id), APVB_UNDO_MS);
    },
    last: () => apvbUndo(entries.at(-1)?.id ?? ""),
    clear: () => keep([]),
  };
}
