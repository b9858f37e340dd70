import type { Html } from "../../contracts/html";
import type { BlockRailPrefs } from "../../contracts/layout";
import { closest } from "../dom/dom";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import { asRecord, parseJson } from "../parse";
import { readStored } from "../storage";

/** What the editors of block rails and of the workday's summary band have in common. */

interface NamedBlock {
  key: string;
  title: string;
  off?: boolean;
  /** Under its title in the list. */
  note?: string;
}

const KEY_STEPS: Readonly<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };
export const DRAGGED = "block-dragging";

function keysIn(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((key) => typeof key === "string") : [];
}

/** Read at every use, so a choice made in another tab or on another device shows at the next render. */
export function readBlockPrefs(storageKey: string, blocks: readonly NamedBlock[]): BlockRailPrefs {
  const text = readStored(storageKey);
  const stored = text === "" ? {} : parseJson(text);
  if (stored === null) return { hidden: blocks.filter((block) => block.off).map((block) => block.key), order: [] };
  const { hidden, order } = asRecord(stored);
  return { hidden: keysIn(hidden), order: keysIn(order) };
}

/** A block that the stored order does not know goes to the end. */
export function inStoredOrder<Block extends { key: string }>(
  blocks: readonly Block[],
  order: readonly string[],
): Block[] {
  const rank = ({ key }: Block) => (order.includes(key) ? order.indexOf(key) : order.length);
  return [...blocks].sort((first, second) => rank(first) - rank(second));
}

export function withBlockShown<Prefs extends { hidden: string[] }>(prefs: Prefs, key: string, shown: boolean): Prefs {
  const others = prefs.hidden.filter((hidden) => hidden !== key);
  return { ...prefs, hidden: shown ? others : [...others, key] };
}

/** For whoever has no mouse: a finger scrolls the list, and keys cannot drag. */
function moveButtonsHtml(title: string): Html {
  const button = (label: string, name: string, step: -1 | 1) =>
    html`<button class="btn btn-quiet btn-sm btn-icon" type="button" title="${label}" aria-label="${label}: ${title}" data-block-move="${step}">${icon(name)}</button>`;
  return html`${button("Выше", "chevron-up", -1)}${button("Ниже", "chevron-down", 1)}`;
}

export function blockListHtml(
  blocks: readonly NamedBlock[],
  hidden: readonly string[],
  hint = "Галочка — показать/скрыть; тяни ⋮⋮ — порядок.",
): Html {
  const items = blocks.map(
    ({ key, title, note }) => html`<li class="blocks-item" draggable="true" data-bk="${key}" data-key="${key}">
      <span class="blocks-grip" aria-hidden="true">⋮⋮</span>
      <label class="choice">
        <input class="check" type="checkbox" data-rblock-key="${key}" ${!hidden.includes(key) && "checked"}>
        <span><b>${title}</b>${note && html`<small class="note">${note}</small>`}</span>
      </label>
      ${moveButtonsHtml(title)}
    </li>`,
  );
  return html`<p class="note">${hint}</p><ul class="blocks-list">${items}</ul>`;
}

function pointsPast(event: DragEvent, target: Element, dragged: Element): boolean {
  const box = target.getBoundingClientRect();
  const sideBySide = Math.abs(dragged.getBoundingClientRect().top - box.top) < 1;
  return sideBySide ? event.clientX > box.left + box.width / 2 : event.clientY > box.top + box.height / 2;
}

/**
 * Lets the draggable items that carry `attribute` change places, and reports that attribute's values in the new order:
 * by dragging, by the buttons of `blockListHtml`, and by the arrow keys where the item itself can have the focus.
 * With `onCancel`, which must put the items back, a drag that ends outside the list reports nothing.
 */
export function sortByDragging(
  host: HTMLElement,
  attribute: string,
  onOrder: (keys: string[]) => void,
  onCancel?: () => void,
): void {
  const selector = `[${attribute}][draggable="true"]`;
  let dragged: HTMLElement | null = null;
  const keysInPlace = () => [...host.querySelectorAll(selector)].map((item) => item.getAttribute(attribute) ?? "");

  function move(item: HTMLElement, step: number, focused: string): void {
    const shown = [...host.querySelectorAll<HTMLElement>(selector)].filter(({ hidden }) => !hidden);
    const neighbour = shown[shown.indexOf(item) + step];
    if (!neighbour) return;
    if (step > 0) neighbour.after(item);
    else neighbour.before(item);
    const key = CSS.escape(item.getAttribute(attribute) ?? "");
    onOrder(keysInPlace());
    // The next press moves the same block on.
    host.querySelector<HTMLElement>(`[${attribute}="${key}"]${focused}`)?.focus();
  }

  host.addEventListener("click", (event) => {
    const step = closest(event, "[data-block-move]")?.dataset.blockMove;
    const item = step && closest(event, selector);
    if (item) move(item, Number(step), ` [data-block-move="${step}"]`);
  });
  host.addEventListener("keydown", (event) => {
    const step = KEY_STEPS[event.key];
    if (!step || !(event.target instanceof HTMLElement) || !event.target.matches(selector)) return;
    event.preventDefault();
    move(event.target, step, "");
  });

  function finish(event: DragEvent): void {
    if (!dragged) return;
    event.preventDefault();
    dragged.classList.remove(DRAGGED);
    dragged = null;
    if (onCancel && event.type === "dragend") onCancel();
    else onOrder(keysInPlace());
  }

  host.addEventListener("dragstart", (event) => {
    dragged = closest(event, selector);
    dragged?.classList.add(DRAGGED);
    if (dragged && event.dataTransfer) event.dataTransfer.effectAllowed = "move";
  });
  host.addEventListener("dragover", (event) => {
    if (!dragged) return;
    event.preventDefault();
    const target = closest(event, selector);
    if (!target || target === dragged) return;
    if (pointsPast(event, target, dragged)) target.after(dragged);
    else target.before(dragged);
  });
  host.addEventListener("drop", finish);
  // Unless it is put back, an item let go outside the list has moved all the same: what is stored is what is seen.
  host.addEventListener("dragend", finish);
}
