// Runs inside the measured page: opens the management's routes and the cabinet's tabs, as a click would.
import { sleep } from "../../lib/async";
import { globals } from "../../lib/globals";
import { chooseRoute } from "../../shell/routing/route-choice";

/** Longer than a read of the line takes, so that what a chain of reads brings still counts. */
const STILL_MS = 700;
const LIMIT_MS = 30_000;
/** The cabinet reads its open tab again this often. */
const CABINET_TICK_MS = 15_000;
const OPEN_SCREEN = "[data-route-page]:not([hidden]), [data-portal-view]:not([hidden])";

const cabinetTicks: (() => unknown)[] = [];
let isCabinetSilent = false;
const setTimer = globalThis.setInterval;
Reflect.set(globalThis, "setInterval", (handler: () => unknown, ms?: number) => {
  if (ms !== CABINET_TICK_MS) return setTimer(handler, ms);
  cabinetTicks.push(handler);
  return setTimer(() => isCabinetSilent || handler(), ms);
});

const allFilesKept = new Promise((resolve) => addEventListener("tarkel:offline-ui-ready", resolve));

function tabButtons(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>("#portalTabs [data-portal-tab]:not([hidden])")];
}

/** Kept by the browser, so that asking every moment costs the page nothing. */
const skeletons = document.getElementsByClassName("skeleton-wrap");

function hasSkeleton(): boolean {
  return [...skeletons].some((skeleton) => skeleton.checkVisibility());
}

/** A clock that counts down never stands, and is no part of the data. */
const RUNNING_CLOCK = "[data-duel-countdown]";

function changesText({ type, target, addedNodes, removedNodes }: MutationRecord): boolean {
  const holder = target instanceof Element ? target : target.parentElement;
  if (type === "characterData" && holder?.closest(RUNNING_CLOCK)) return false;
  const hasText = type === "characterData" || [...addedNodes, ...removedNodes].some((node) => node.textContent?.trim());
  return hasText && Boolean(holder?.closest(OPEN_SCREEN));
}

async function goTo(name: string): Promise<void> {
  const tab = tabButtons().find(({ dataset }) => dataset.portalTab === name);
  if (tab) return tab.click();
  const changed = new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
  location.hash = name;
  await changed;
  await sleep(0);
  await globals.waitForLatestRoute();
  if (document.body.dataset.monoRoute !== name) throw new Error(`#${name} did not open`);
}

/** Silences what repeats by itself in the cabinet, and answers a call that does it once. */
export function takeCabinetTicksOver(): () => Promise<unknown> {
  if (!cabinetTicks.length) throw new Error("the cabinet has no repeated read");
  isCabinetSilent = true;
  return () => Promise.all(cabinetTicks.map((tick) => tick()));
}

export const screensProbe = {
  /** As on any later day: the service worker has every screen's files. */
  untilFilesKept: async () => void (await allFilesKept),

  /** The names of all screens that this person may open. */
  screens(): string[] {
    if (globals.state.portalMode) return tabButtons().map(({ dataset }) => dataset.portalTab ?? "");
    return Object.keys(globals.ROUTES).filter((route) => chooseRoute(`#${route}`).route === route);
  },

  goesByClock: () => globals.screenOf?.(globals.state.route)?.liveCity === undefined && !globals.state.portalMode,

  /** Answers the time until the last change of the screen's text, once its reads have ended and it stands still. */
  async openScreen(name: string, stillMs = STILL_MS): Promise<number> {
    const start = performance.now();
    let changedAt = start;
    const observer = new MutationObserver((changes) => {
      if (changes.some(changesText)) changedAt = performance.now();
    });
    observer.observe(document.body, { subtree: true, childList: true, characterData: true });
    await goTo(name);
    changedAt = performance.now();
    await globals.firstLoads();
    const endedAt = performance.now();
    while (hasSkeleton() || performance.now() - Math.max(changedAt, endedAt) < stillMs) {
      if (performance.now() - start > LIMIT_MS) throw new Error(`${name} never stands still`);
      await sleep(50);
    }
    observer.disconnect();
    return changedAt - start;
  },
};
