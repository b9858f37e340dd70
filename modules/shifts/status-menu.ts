// A chip's call statuses. It hangs on the body, where no scrolling column can cut it off.
import type { ShiftSlot } from "../../contracts/shifts";
import { closest } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { SHIFT_STATUSES } from "../../lib/domain/shift-board";

/**
 * Both are in CSS pixels: EDGE stays free between the menu and the window's border, GAP between
 * the chip and the menu.
 */
const EDGE = 8;
const GAP = 4;

function optionsHtml(current: string) {
  return html`${SHIFT_STATUSES.map(
    ({ code, label, color }) =>
      html`<button class="menu-item" type="button" role="menuitemradio" aria-checked="${String(code === current)}" data-status="${code}">
        <span class="shift-dot" style="--status:${color}"></span>${label}${code === current && icon("check")}
      </button>`,
  )}`;
}

/**
 * Needs the menu painted and in the document, since its offset sizes are zero before that. With a
 * chip from 670 to 700, a menu 200 high and a window of 800, below would end at 904, past 792, so
 * the menu goes above, at 466.
 */
function place(menu: HTMLElement, anchor: HTMLElement): void {
  const { left, top, bottom } = anchor.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = menu;
  const fitsBelow = bottom + GAP + height <= innerHeight - EDGE;
  // The outer Math.max wins: in a window too narrow for the menu, its left edge still stays at
  // EDGE.
  menu.style.left = `${Math.round(Math.max(EDGE, Math.min(left, innerWidth - width - EDGE)))}px`;
  menu.style.top = `${Math.round(fitsBelow ? bottom + GAP : Math.max(EDGE, top - height - GAP))}px`;
}

export function createStatusMenu(
  slotById: (id: string) => ShiftSlot | undefined,
  choose: (slot: ShiftSlot, status: string) => unknown,
) {
  let shown: { slot: ShiftSlot; menu: HTMLElement; anchor: HTMLElement; listeners: AbortController } | undefined;

  function close(): void {
    if (!shown) return;
    const { menu, anchor, listeners } = shown;
    shown = undefined;
    listeners.abort();
    // Must come before remove(), which would drop the focus to the body. Focus that is already
    // elsewhere is left there.
    if (menu.contains(document.activeElement)) anchor.focus({ preventScroll: true });
    anchor.ariaExpanded = null;
    menu.remove();
  }

  /**
   * The receipt of the last status must not shut the menu that is already open for the next person. But what is chosen there
   * would take back the status that a colleague has set meanwhile.
   */
  function follow(): void {
    const isSame = shown && slotById(shown.slot.id)?.status === shown.slot.status;
    if (shown?.anchor.isConnected && isSame) place(shown.menu, shown.anchor);
    else close();
  }

  function onKey(event: KeyboardEvent): void {
    const options = [...(shown?.menu.querySelectorAll("button") ?? [])];
    const at = options.findIndex((option) => option.matches(":focus"));
    // With five options, ArrowDown on the last gives 5 % 5 = 0, and ArrowUp on the first gives -1,
    // which at() reads as the last.
    const target = { ArrowDown: (at + 1) % options.length, ArrowUp: Math.max(at, 0) - 1, Home: 0, End: -1 }[event.key];
    // Tab closes but is not swallowed, so the browser moves on from the chip that has just got the
    // focus back. Escape ends here.
    if (event.key === "Tab" || event.key === "Escape") close();
    if (target !== undefined) options.at(target)?.focus();
    else if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
  }

  function toggle(anchor: HTMLElement): void {
    const slot = slotById(anchor.dataset.id ?? "");
    // Read before close(), which clears shown; a second press on the same chip would otherwise
    // open the menu again.
    const wasOpenHere = shown?.anchor === anchor;
    close();
    if (wasOpenHere || !slot) return;
    const menu = Object.assign(document.createElement("div"), {
      className: "menu colcfg-pop shift-status-menu",
      role: "menu",
    });
    menu.dataset.id = slot.id;
    document.body.append(menu);
    paint(menu, optionsHtml(slot.status));
    shown = { slot, menu, anchor, listeners: new AbortController() };
    anchor.ariaExpanded = "true";
    place(menu, anchor);
    (menu.querySelector<HTMLElement>("[aria-checked=true]") ?? menu.querySelector("button"))?.focus({
      preventScroll: true,
    });

    const onClick = (event: Event) => {
      const path = event.composedPath();
      const status = path.includes(menu) ? closest(event, "[data-status]")?.dataset.status : undefined;
      // A click on the chip itself is left to toggle: closed here first, the menu would seem shut
      // there and open anew.
      if (status || !(path.includes(menu) || path.includes(anchor))) close();
      if (status && status !== slot.status) choose(slot, status);
    };
    // Scroll events of inner columns don't bubble, so only capture lets the window hear them. One
    // abort in close removes all four listeners.
    const listening = { capture: true, signal: shown.listeners.signal };
    document.addEventListener("click", onClick, listening);
    document.addEventListener("keydown", onKey, listening);
    for (const type of ["scroll", "resize"]) addEventListener(type, follow, listening);
  }

  return { toggle, close, follow };
}
