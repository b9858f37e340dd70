/*
 * Keeps the set of ticked keys for a list and draws its checkboxes from that set. Each offer
 * replaces the known order and prunes the ticks; a click then updates the set and calls back so
 * that the page can paint again. Setting or clearing from code calls nobody back, so the caller
 * must repaint.
 */
import type { Html } from "../../../contracts/html";
import { closest } from "../../dom/dom";
import { html } from "../../dom/html";
import { type Marks, marksHtml } from "../../dom/marks";
import "./board.css";

/**
 * The ticked rows of a list. Shift extends from the last tick.
 *
 *   const selection = createSelection();
 *   selection.bind(root, repaint, signal);
 *   selection.offer(shown.map((row) => row.id));   // before each paint
 *   boardRowHtml({ tick: selection.tickHtml(row.id, "Выбрать расход"), … })
 */

export interface Selection {
  /** Names the rows that can be ticked, in their order. Others lose their tick: no action reaches an unseen row. */
  offer(keys: readonly string[]): void;
  /** In the list's order. */
  keys(): string[];
  has(key: string): boolean;
  size(): number;
  set(keys: readonly string[], isTicked: boolean): void;
  clear(): void;
  tickHtml(key: string, label: string): Html;
  tickAllHtml(label: string): Html;
  bind(root: HTMLElement, onChange: () => void, signal: AbortSignal): void;
}

function boxHtml(marks: Marks): Html {
  return html`<label class="tick"><input class="check" type="checkbox"${marksHtml(marks)}></label>`;
}

export function createSelection(): Selection {
  let offered: readonly string[] = [];
  let ticked = new Set<string>();
  let lastPressed = "";

  const keys = () => offered.filter((key) => ticked.has(key));

  function set(changed: readonly string[], isTicked: boolean): void {
    const wanted = new Set(changed);
    // Rebuilt from the offered keys, so a key outside them can't get in, and those not named keep
    // their state.
    ticked = new Set(offered.filter((key) => (wanted.has(key) ? isTicked : ticked.has(key))));
  }

  function rangeTo(key: string): readonly string[] {
    // With a, b, c, d offered, d pressed last and b now, the ends are 3 and 1, and the slice gives
    // b, c, d. If either is no longer offered, only the pressed key changes.
    const ends = [offered.indexOf(lastPressed), offered.indexOf(key)];
    return ends.includes(-1) ? [key] : offered.slice(Math.min(...ends), Math.max(...ends) + 1);
  }

  return {
    offer(next) {
      offered = next;
      // Runs after the new order is in place, because `keys` filters by it.
      ticked = new Set(keys());
    },
    keys,
    has: (key) => ticked.has(key),
    size: () => ticked.size,
    set,
    clear: () => ticked.clear(),
    tickHtml: (key, label) => boxHtml({ "data-tick": key, "aria-label": label, checked: ticked.has(key) }),
    tickAllHtml: (label) =>
      boxHtml({
        "data-tick-all": ticked.size > 0 && ticked.size < offered.length ? "some" : "",
        "aria-label": label,
        checked: ticked.size > 0 && ticked.size === offered.length,
        disabled: offered.length === 0,
      }),
    bind(root, onChange, signal) {
      function pressed(event: MouseEvent): void {
        const box = closest<HTMLInputElement>(event, "[data-tick], [data-tick-all]");
        if (!box) return;
        const key = box.dataset.tick;
        // By the time of the click the box already has its new state.
        if (key === undefined) set(offered, box.checked);
        else set(event.shiftKey ? rangeTo(key) : [key], box.checked);
        // Set only after `rangeTo` has read the previous press.
        lastPressed = key ?? "";
        onChange();
      }
      root.addEventListener("click", pressed, { signal });
    },
  };
}
