import { closest, NARROW_SCREEN } from "../../../lib/dom/dom";
import { isBooting } from "../../../lib/dom/first-frame";
import { handsRestFor } from "../../live/live-refresh";
import { actionsKeptClear, anchorQuickMenu, avoid } from "./avoidance";
import { startGestures } from "./gestures";
import { Launcher } from "./launcher";
import { syncPageMarks } from "./page-marks";
import { PlacementMenu } from "./placement-menu";

const TYPING_PAUSE_MS = 700;

const LAUNCHER_IDS = ["teamChatDockLauncher", "contextFab"];

function withAncestors(element: Element | null): Element[] {
  return element && element !== document.body ? [element, ...withAncestors(element.parentElement)] : [];
}

let syncNow: (() => void) | undefined;

/** Call it right after opening the quick-add menu, so that it opens beside a moved button. */
export function syncFloatingButtons(): void {
  syncNow?.();
}

export function startFloatingButtons(): void {
  if (syncNow) return;
  const launchers = new Map<string, Launcher>();
  const menu = new PlacementMenu(reset);
  const makeMovable = startGestures({ menu, reset, settle });
  const sizes = new ResizeObserver(() => schedule(true));
  let measured = new Set<Element>();
  let frame: { reposition: boolean } | undefined;
  let pause: ReturnType<typeof setTimeout> | undefined;

  function syncAsAsked(): void {
    const asked = frame;
    frame = undefined;
    sync(asked?.reposition);
  }

  /** One frame serves a whole burst of triggers. What changed is painted first: most often it is a typed key. */
  function schedule(reposition: boolean): void {
    if (!frame) requestAnimationFrame(() => setTimeout(syncAsAsked));
    frame = { reposition: reposition || Boolean(frame?.reposition) };
  }

  function attach(element: HTMLElement): void {
    const known = launchers.get(element.id);
    if (known?.element === element) return;
    known?.stopAvoiding();
    const launcher = new Launcher(element);
    launchers.set(element.id, launcher);
    makeMovable(launcher);
    launcher.restore();
  }

  function settle(): void {
    const actions = actionsKeptClear();
    const attached = [...launchers.values()];
    // Such an action moves when anything before it reflows, and then one of its ancestors changes size.
    const toMeasure = new Set([...attached.map(({ element }) => element), ...actions.flatMap(withAncestors)]);
    for (const element of measured) if (!toMeasure.has(element)) sizes.unobserve(element);
    for (const element of toMeasure) if (!measured.has(element)) sizes.observe(element);
    measured = toMeasure;
    avoid(actions, attached, menu);
    anchorQuickMenu(launchers.get("contextFab"));
  }

  /** The figures that follow a key move no button, and to measure here would hold up the next key. */
  function settleAfterTyping(): void {
    pause = undefined;
    if (handsRestFor(TYPING_PAUSE_MS)) settle();
    else pause = setTimeout(settleAfterTyping, TYPING_PAUSE_MS);
  }

  function sync(reposition = true): void {
    // The splash's removal is a change of the page, and brings us here again.
    if (isBooting()) return;
    syncPageMarks();
    for (const element of LAUNCHER_IDS.map((id) => document.getElementById(id))) if (element) attach(element);
    if (reposition) for (const launcher of launchers.values()) launcher.restore();
    if (reposition) settle();
    else if (pause === undefined) settleAfterTyping();
  }

  function reset(id?: string): void {
    for (const [ownId, launcher] of launchers) if (!id || id === ownId) launcher.forgetPosition();
    menu.hide();
    sync();
  }

  function swallowClickAfterDrag(event: Event): void {
    const launcher = launchers.get(closest(event, ".tarkel-floating-button")?.id ?? "");
    if (!launcher || performance.now() >= launcher.swallowClicksUntil) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  document.addEventListener("click", swallowClickAfterDrag, true);
  document.addEventListener("scroll", () => schedule(false), { capture: true, passive: true });
  addEventListener("hashchange", () => schedule(false));
  for (const type of ["resize", "orientationchange"]) addEventListener(type, () => schedule(true));
  for (const type of ["resize", "scroll"]) window.visualViewport?.addEventListener(type, () => schedule(true));
  matchMedia(NARROW_SCREEN).addEventListener("change", () => schedule(true));
  const changes = { childList: true, subtree: true, attributeFilter: ["hidden", "open"] };
  new MutationObserver(() => schedule(false)).observe(document.body, changes);

  syncNow = sync;
  sync();
}
