import { closest, isOnScreen, isRendered, onAttention, stepThroughMenu } from "../../dom/dom";
import { hand, refuse } from "../../dom/hands";

const OPEN_MENUS = "details[open] > .menu";

const isSeen = ({ lastElementChild: menu }: HTMLDetailsElement) =>
  menu !== null && isRendered(menu) && isOnScreen(menu.getBoundingClientRect());

/**
 * A menu that unfolds under its button closes on a choice, on a click elsewhere and on Escape, which leads back to the
 * button; the arrows go round its entries. A finger's tap elsewhere does nothing else: who puts a menu away by it has not aimed at
 * the decision beneath. One call serves every such menu that is ever painted inside the root.
 *
 *   <details name="card-menu"><summary class="btn btn-icon">…</summary><div class="menu"><button class="menu-item">…
 */
export function bindFoldMenus(root: HTMLElement, signal: AbortSignal): void {
  const openMenus = () =>
    [...root.querySelectorAll(OPEN_MENUS)].flatMap(({ parentElement }) =>
      parentElement instanceof HTMLDetailsElement ? parentElement : [],
    );

  function closeOthers(event: Event): void {
    const kept = closest(event, event.type === "click" ? "summary" : "summary, .menu")?.parentElement;
    for (const menu of openMenus()) if (menu !== kept) menu.open = false;
  }

  function onlyCloses(event: Event): boolean {
    // An entry may itself press a file's field that lies outside, and another menu's button decides nothing.
    if (!hand.isFinger || !event.isTrusted || closest(event, "summary")) return false;
    // Nobody puts away by a tap what has been scrolled out of sight.
    const menus = openMenus().filter(isSeen);
    if (!menus.length || menus.some((menu) => event.composedPath().includes(menu))) return false;
    if (event.type === "click") for (const menu of menus) menu.open = false;
    return true;
  }

  /** Before the entry acts: a dialog that it opens gives the focus back to where it was, and the entry is gone by then. */
  function leadBack(event: Event): void {
    const menu = closest(event, ".menu")?.parentElement;
    if (menu && openMenus().some((open) => open === menu))
      menu.querySelector("summary")?.focus({ preventScroll: true });
  }

  function steer(event: KeyboardEvent): void {
    const [menu] = openMenus();
    const leaves = event.key === "Escape";
    if (!menu || !(leaves || (/^Arrow(Up|Down)$/.test(event.key) && menu.contains(document.activeElement)))) return;
    // Whatever else ends with Escape, such as an inspector, stays.
    event.preventDefault();
    event.stopPropagation();
    if (leaves) {
      menu.open = false;
      menu.querySelector<HTMLElement>("summary")?.focus();
    } else stepThroughMenu(menu.querySelector(":scope > .menu") ?? menu, event);
  }

  refuse(["mousedown", "click"], onlyCloses, signal);
  document.addEventListener("click", leadBack, { signal, capture: true });
  onAttention(closeOthers, { signal });
  document.addEventListener("keydown", steer, { signal, capture: true });
  // One at the foot of the screen would open out of sight.
  const showOpened = () => root.querySelector(OPEN_MENUS)?.scrollIntoView({ block: "nearest" });
  root.addEventListener("toggle", showOpened, { signal, capture: true });
}
