import { closest } from "../../dom/dom";

const OPEN_MENUS = "details[open]:has(> .menu)";

/**
 * A menu that unfolds under its button closes on a choice, on a click elsewhere and on Escape, which leads back to the
 * button; the arrows go round its entries. One call serves every such menu that is ever painted inside the root.
 *
 *   <details name="card-menu"><summary class="btn btn-icon">…</summary><div class="menu"><button class="menu-item">…
 */
export function bindFoldMenus(root: HTMLElement, signal: AbortSignal): void {
  const openMenus = () => root.querySelectorAll<HTMLDetailsElement>(OPEN_MENUS);

  function closeByClick(event: Event): void {
    const toggled = closest(event, "summary")?.parentElement;
    for (const menu of openMenus()) if (menu !== toggled) menu.open = false;
  }

  /** Before the entry acts: a dialog that it opens gives the focus back to where it was, and the entry is gone by then. */
  function leadBack(event: Event): void {
    const menu = closest(event, ".menu")?.parentElement;
    if (menu && [...openMenus()].some((open) => open === menu))
      menu.querySelector("summary")?.focus({ preventScroll: true });
  }

  function steer(event: KeyboardEvent): void {
    const [menu] = openMenus();
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!menu || (event.key !== "Escape" && !(step && menu.contains(document.activeElement)))) return;
    // Whatever else ends with Escape, such as an inspector, stays.
    event.preventDefault();
    event.stopPropagation();
    const button = menu.querySelector<HTMLElement>("summary");
    if (!step) {
      menu.open = false;
      button?.focus();
      return;
    }
    const entries = [...menu.querySelectorAll<HTMLElement>(":scope > .menu :is(a[href], button:enabled)")];
    const here = entries.findIndex((entry) => entry.matches(":focus"));
    entries.at((here < 0 && step < 0 ? here : here + step) % entries.length)?.focus();
  }

  document.addEventListener("click", leadBack, { signal, capture: true });
  document.addEventListener("click", closeByClick, { signal });
  document.addEventListener("keydown", steer, { signal, capture: true });
  // One at the foot of the screen would open out of sight.
  const showOpened = () => root.querySelector(`${OPEN_MENUS} > .menu`)?.scrollIntoView({ block: "nearest" });
  root.addEventListener("toggle", showOpened, { signal, capture: true });
}
