/*
 * Builds the motion runtime and connects the observers, the click and typing listeners and the
 * changes of route or portal view. Mutations are gathered into one batch per frame and handed to
 * `handleChanges`, while each settled route or view moves the page observer to the page now shown.
 * `stage.enabled` is the shared switch: `start` and `stop` flip it according to the reduced-motion
 * setting, and `watchPage` observes nothing while it is off.
 */
import type { MotionRuntime } from "../../../contracts/motion";
import type { AppState } from "../../../contracts/state";
import { screenPages } from "../../../lib/dom/in-sight";
import { asRecord, asText } from "../../../lib/parse";
import { handleChanges } from "./changes";
import { Chrome } from "./chrome";
import { pressedControl, showPress } from "./clicks";
import { EFFECTS, removeTraces } from "./effects";
import { Feedback } from "./feedback";
import { Reveals } from "./reveals";
import { type Effect, Stage } from "./stage";
import { BADGE, CHROME, HIDDEN, LIMITS, MODAL } from "./vocabulary";

interface MotionDependencies {
  /**
   * Read anew at each use, also in conditions checked later, so the caller must update this same
   * object in place.
   */
  state: Pick<AppState, "route" | "portalMode" | "portalTab">;
  ROUTES: Readonly<Record<string, { page: string }>>;
}

const PORTAL_VIEW_CHANGE = "tarkel:portal-view-change";
const PAGE_CHANGES: MutationObserverInit = {
  childList: true,
  characterData: true,
  subtree: true,
  attributeFilter: ["hidden", "aria-hidden", "aria-invalid", "open"],
  attributeOldValue: true,
};

/** Goes by what was hidden by name. To ask the browser would lay out the opening screen before it is whole. */
function firstShown(found: Iterable<HTMLElement>): HTMLElement | undefined {
  return [...found].find((element) => !element.matches(`${HIDDEN}, [hidden] *`));
}

function activePortalView(): HTMLElement | undefined {
  return firstShown(document.querySelectorAll<HTMLElement>("#portalRoot [data-portal-view]"));
}

function switchesPortalView({ attributeName, target }: MutationRecord): boolean {
  return attributeName === "hidden" && target instanceof Element && target.matches("[data-portal-view]");
}

/**
 * Heard by this module only while motion is enabled, since `enable` adds the listener and `stop`
 * removes it.
 */
function notifyPortalViewChange(tab: string): void {
  document.dispatchEvent(new CustomEvent(PORTAL_VIEW_CHANGE, { detail: { tab } }));
}

export function createMotion({ state, ROUTES }: MotionDependencies): MotionRuntime {
  const stage = new Stage();
  const feedback = new Feedback(stage);
  const chrome = new Chrome(stage, collect);
  const reveals = new Reveals(stage);
  const reducedMotion = matchMedia("(prefers-reduced-motion: reduce)");
  let pageObserver: MutationObserver | undefined;
  let batch: MutationRecord[] = [];
  let batchFrame = 0;
  // Stays false until the first route is known, so that the opening page does not play an
  // entrance.
  let routeSettled = false;
  let lastPortalView: string | undefined;
  // The page that was last told to enter, kept so that the next entrance can end its pulse.
  let entering: Element | undefined;

  // The first record of a batch books the frame and later ones join it. Records beyond the limit
  // are dropped; the full batch then makes `handleChanges` learn the page afresh.
  function collect(records: MutationRecord[]): void {
    if (!batch.length) batchFrame = requestAnimationFrame(flush);
    batch.push(...records.slice(0, LIMITS.recordsPerFrame - batch.length));
  }

  function flush(): void {
    // Swapped out before handling, so that mutations caused by the effects start a batch of their
    // own.
    const records = batch;
    batch = [];
    handleChanges(records, { stage, feedback, chrome, reveals });
    // Comes last because its listener moves `stage.page` and `stage.route` to the new view, while
    // these records belong to the old one.
    if (state.portalMode && records.some(switchesPortalView)) notifyPortalViewChange(state.portalTab);
  }

  function pageOfRoute(route: string): HTMLElement | undefined {
    const page = ROUTES[route]?.page;
    return firstShown(screenPages().filter(({ dataset }) => dataset.routePage === page));
  }

  // Moves observation to another page and discards what was gathered for the last one. With motion
  // off it merely tears down and remembers the page, which is how `stop` uses it.
  function watchPage(page: Element | undefined): void {
    pageObserver?.disconnect();
    cancelAnimationFrame(batchFrame);
    batch = [];
    reveals.forgetWaiting();
    stage.page = page;
    if (!stage.enabled || !page) return;
    // Stores the present texts without effects, giving the first later change something to be
    // compared with.
    feedback.primePage(page);
    pageObserver ??= new MutationObserver(collect);
    pageObserver.observe(page, PAGE_CHANGES);
    const cabinet = page.closest("#portalRoot");
    // Switching views changes `hidden` on elements beside the observed page, which its own
    // observation would miss.
    if (cabinet) pageObserver.observe(cabinet, { subtree: true, attributeFilter: ["hidden"], attributeOldValue: true });
  }

  // Can run again after new markup: elements already observed are skipped, badge texts are stored
  // without a pulse and dialogs are synced without an announcement.
  function watchChrome(): void {
    for (const element of [...document.querySelectorAll(CHROME)].slice(0, LIMITS.shellElements)) {
      chrome.observe(element);
      if (element.matches(BADGE)) feedback.record(element, "badge");
      if (element.matches(MODAL)) chrome.syncModal(element, false);
    }
    feedback.primeNotifications();
    chrome.syncContextButton(false);
  }

  function enter(effect: Effect, detail: object, isCurrent: () => boolean): void {
    const { page } = stage;
    if (entering) stage.endPulse(entering);
    entering = page;
    // The condition fails once another page has taken over or an overlay is open, so a late
    // entrance does not play on the wrong screen.
    if (page) stage.pulse(page, effect, detail, () => stage.page === page && isCurrent() && !stage.isOverlayOpen());
  }

  function onRouteSettled(route: string): void {
    // Must be worked out before the next two lines overwrite what it compares. Settling on `home`,
    // `home` and `orders` in turn gives false, false and true.
    const changed = routeSettled && route !== "" && route !== stage.route;
    routeSettled = true;
    // Set before the calls below, because the sidebar lookup and the keys of remembered texts use
    // it.
    stage.route = route;
    chrome.syncSidebar(changed);
    chrome.syncContextButton(changed);
    watchPage(pageOfRoute(route));
    // In portal mode the views have their own entrance, so the route's is held back.
    if (changed) enter(EFFECTS.route, { route }, () => !state.portalMode && state.route === route);
  }

  function onPortalViewSettled(requestedTab = ""): void {
    const view = activePortalView();
    if (!view) return;
    const tab = requestedTab || state.portalTab;
    const name = view.dataset.portalView || tab;
    const changed = lastPortalView !== undefined && name !== "" && name !== lastPortalView;
    lastPortalView = name;
    // The prefix keeps texts remembered for a view apart from those of a route with the same name.
    stage.route = `portal:${name}`;
    watchPage(view);
    if (changed) enter(EFFECTS.portalView, { tab, view: name }, () => state.portalMode && activePortalView() === view);
  }

  function handlePortalViewChange(event: Event): void {
    const { tab, view } = asRecord(event instanceof CustomEvent && event.detail);
    onPortalViewSettled(asText(tab) || asText(view));
  }

  function handleClick(event: MouseEvent): void {
    const control = pressedControl(event);
    if (control?.id === "contextFab") chrome.contextButtonPressed(control);
    if (control) showPress(control, event);
  }

  // `inspectKpi` holds back the flash of a total for 500 ms after this time.
  function noteTyping(): void {
    stage.typedAt = performance.now();
  }

  function enable(): void {
    if (stage.enabled) return;
    // Has to precede `watchPage`, which would otherwise return before observing.
    stage.enabled = true;
    document.body.classList.add("motion-runtime-ready", "is-motion-ready");
    document.addEventListener("click", handleClick);
    document.addEventListener("beforeinput", noteTyping);
    document.addEventListener(PORTAL_VIEW_CHANGE, handlePortalViewChange);
    watchChrome();
    // Takes up the page again after a pause. If nothing has settled yet, observation waits for the
    // first settled route or view.
    if (state.portalMode && lastPortalView !== undefined) watchPage(activePortalView());
    else if (routeSettled) watchPage(pageOfRoute(state.route));
  }

  function stop(): void {
    if (!stage.enabled) return;
    // Switched off first, so that `watchPage` below drops the waiting batch and its frame without
    // observing again.
    stage.enabled = false;
    document.removeEventListener("click", handleClick);
    document.removeEventListener("beforeinput", noteTyping);
    document.removeEventListener(PORTAL_VIEW_CHANGE, handlePortalViewChange);
    chrome.disconnect();
    watchPage(stage.page);
    stage.endAllPulses();
    removeTraces();
  }

  // Also guards calls from outside: while reduced motion is asked for, starting stops instead.
  function start(): void {
    if (reducedMotion.matches) stop();
    else enable();
  }

  reducedMotion.addEventListener("change", start);
  start();

  return Object.freeze<MotionRuntime>({
    // A getter, so the frozen object still answers with the current state.
    get enabled() {
      return stage.enabled;
    },
    start,
    stop,
    onRouteSettled,
    onMarkupMounted() {
      if (stage.enabled) watchChrome();
    },
    onPortalViewSettled,
    notifyPortalViewChange,
    // Calling twice without a signature shakes the element once; it shakes again only after its
    // error has been forgotten or with another signature.
    signalError(element, signature = "error") {
      if (element) feedback.signalError(element, signature);
    },
    acknowledgeSuccess(element) {
      if (!element) return;
      // Clears the remembered signature, so that the same error after a success is shown again.
      feedback.forgetError(element);
      stage.pulse(element, EFFECTS.success);
    },
  });
}
