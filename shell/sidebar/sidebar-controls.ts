// What the sidebar shows and how wide it is: a stored choice on laptops, a passing overlay on tablets. The menus in
// which it is chosen follow the first frame (`sidebar/`).
import { closest } from "../../lib/dom/dom";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { startPart } from "../../lib/publish";
import { arrangeLinks, routeOf, sidebarLinks } from "./links";
import { readSidebarPrefs, SIDEBAR_KEY, type SidebarPrefs, sidebarPrefs, writeSidebarPrefs } from "./prefs";

const tablet = matchMedia("(min-width: 761px) and (max-width: 1100px)");
const laptop = matchMedia("(min-width: 1101px)");
const sidebar = document.querySelector(".sidebar");
const toggle = document.getElementById("sidebarModeToggle");

let overlayOpen = false;
/** Under the pointer or the keyboard, in the mode that unfolds by itself. */
let isReached = false;

function showWidth(): void {
  const { mode } = sidebarPrefs();
  const folds = laptop.matches && (mode === "compact" || (mode === "auto" && !isReached));
  const narrow = tablet.matches ? !overlayOpen : folds;
  const unfoldsItself = mode === "auto" && !tablet.matches;
  const label = narrow ? "Развернуть панель" : "Свернуть панель";
  const text = unfoldsItself ? "Панель раскрывается при наведении" : label;
  document.documentElement.dataset.sidebarMode = mode;
  document.body.classList.toggle("sidebar-narrow", narrow);
  document.body.classList.toggle("tablet-sidebar-open", overlayOpen);
  paint(toggle, icon(unfoldsItself ? "mouse-pointer-2" : narrow ? "panel-left-open" : "panel-left-close"));
  toggle?.setAttribute("aria-label", text);
  toggle?.setAttribute("title", text);
  toggle?.setAttribute("aria-expanded", String(!narrow));
}

function applySidebar(): void {
  const { hidden, order } = sidebarPrefs();
  for (const link of sidebarLinks()) link.dataset.userHidden = String(hidden.includes(routeOf(link)));
  arrangeLinks(order);
  showWidth();
}

export function saveSidebar(change: Partial<SidebarPrefs>): void {
  writeSidebarPrefs(change);
  applySidebar();
}

function applyStored(): void {
  readSidebarPrefs();
  applySidebar();
}

function toggleWidth(): void {
  if (tablet.matches) {
    overlayOpen = !overlayOpen;
    showWidth();
  } else saveSidebar({ mode: sidebarPrefs().mode === "expanded" ? "compact" : "expanded" });
}

function closeOverlay(): void {
  if (!overlayOpen) return;
  overlayOpen = false;
  showWidth();
}

function followWidth(): void {
  closeOverlay();
  showWidth();
}

/** An entry's own menu lies beside the sidebar, which must not fold away under it. */
export function followReach(): void {
  const reached =
    document.body.classList.contains("sidebar-menu-popover-open") ||
    sidebar?.matches(":hover") === true ||
    Boolean(sidebar?.querySelector(":focus-visible"));
  if (reached === isReached) return;
  isReached = reached;
  if (sidebarPrefs().mode === "auto") showWidth();
}

/** An icon without its name gets the name as a tooltip. */
function nameEntry(event: Event): void {
  const entry = closest(event, ".nav-item");
  if (entry) entry.title = closest(event, ".sidebar-narrow") ? (entry.querySelector("span")?.textContent ?? "") : "";
}

/** The open screen's entry is in sight, also when a right has brought others above it, or the tour's line stands below. */
function followOpenEntry(nav: Element): void {
  const show = () => nav.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
  const changes = new MutationObserver((all) => {
    if (all.some(({ target }) => (target as Element).matches(".nav-item"))) requestAnimationFrame(show);
  });
  changes.observe(nav, { subtree: true, attributeFilter: ["aria-current", "hidden"] });
  new ResizeObserver(show).observe(nav);
}

const nav = document.querySelector(".sidebar-nav");
if (nav) followOpenEntry(nav);
nav?.addEventListener("pointerover", nameEntry);
toggle?.addEventListener("click", toggleWidth);
// The focus has left only after the event.
for (const type of ["pointerenter", "pointerleave", "focusin", "focusout"])
  sidebar?.addEventListener(type, () => void setTimeout(followReach));
document.addEventListener("click", (event) => closest(event, ".sidebar, #sidebarItemMenu") || closeOverlay(), true);
document.addEventListener("keydown", ({ key }) => key === "Escape" && closeOverlay());
addEventListener("hashchange", closeOverlay);
addEventListener("storage", ({ key }) => key === SIDEBAR_KEY && applyStored());
addEventListener("tarkel-user-prefs-hydrated", applyStored, true);
tablet.addEventListener("change", followWidth);
laptop.addEventListener("change", followWidth);
startPart(applySidebar);
