// Two memories: the screen that a person left yesterday, and the scroll position that Back returns to.
import { cityOfTab } from "../../lib/domain/first-city";
import { profileKey } from "../../lib/domain/profile-key";
import { asNumber, asRecord } from "../../lib/parse";
import { readSession, readStored, writeSession, writeStoredJson } from "../../lib/storage";
import { loadPrefs } from "../appearance-preferences/record";
import { moveToDate } from "../business-date";
import { routeEpoch } from "../on-screen";
import { state } from "../state";
import { MAX_TOP, RESUME_KEY, readResumeRecord, type UiResumeRecord } from "./resume-record";
import { mayOpen, replaceFragment } from "./route-choice";
import { ROUTES } from "./routes";

const SCROLL_KEY = "tarkel-ops:route-scroll:";
/** The Android app adds these to every launch; any other parameter asks for something of its own. */
const LAUNCH_PARAMETERS = ["source", "appv"];
const SECOND_SCROLL_MS = 120;
const LONGEST_GROWTH_MS = 3000;

let isWatching = false;
let pending: UiResumeRecord | null = null;
let interactions = 0;
let cameThroughHistory = false;

function currentActor(): string | null {
  return state.bootHalted ? null : profileKey(state.profile);
}

function save(): void {
  const { portalMode, rangeMode, route, summaryCity: city, date } = state;
  const actor = currentActor();
  if (!actor || portalMode || rangeMode || !Object.hasOwn(ROUTES, route)) return;
  const top = Math.min(Math.max(scrollY, 0), MAX_TOP);
  const record: UiResumeRecord = { schema: 1, at: Date.now(), actor, route, city, date, top };
  writeStoredJson(RESUME_KEY, record);
}

function asksForOwnStart(): boolean {
  const { startRoute, defaultCity } = loadPrefs();
  const parameters = [...new URLSearchParams(location.search).keys()];
  return (
    Boolean(location.hash || startRoute || defaultCity) || parameters.some((name) => !LAUNCH_PARAMETERS.includes(name))
  );
}

// The browser's own restoring would move the screen that is being left, before its position is remembered.
history.scrollRestoration = "manual";
/** Tells a step through the history from a link. Not every browser has it. */
const navigation: unknown = Reflect.get(globalThis, "navigation");
if (navigation instanceof EventTarget) {
  navigation.addEventListener("navigate", (event) => {
    const kind: unknown = Reflect.get(event, "navigationType");
    // The router corrects the address before it asks.
    if (kind !== "replace") cameThroughHistory = kind === "traverse";
  });
} else {
  // `popstate` also fires for a plain link to a fragment; only an entry that was visited before carries the mark.
  addEventListener(
    "popstate",
    (event) => {
      cameThroughHistory = asRecord(event.state).visited === true;
    },
    true,
  );
}

function watchPage(): void {
  isWatching = true;
  document.addEventListener("visibilitychange", () => document.hidden && save());
  // A tab hidden in the evening and closed in the morning keeps the evening's record, whose date was still today.
  addEventListener("pagehide", () => document.hidden || save());
  for (const input of ["pointerdown", "keydown", "wheel", "touchstart"]) {
    addEventListener(input, () => interactions++, { capture: true, passive: true });
  }
}

/**
 * A scroll that is dropped once the person has moved on or taken the page into their own hands. It answers whether the
 * page is still too short for it.
 */
function fencedScroll(route: string, top: number): () => boolean {
  const [actor, epoch, interactionsBefore] = [currentActor(), routeEpoch(), interactions];
  return () => {
    const isSameScreen = routeEpoch() === epoch && state.route === route;
    if (!isSameScreen || currentActor() !== actor || interactions !== interactionsBefore) return false;
    scrollTo({ top, left: 0, behavior: "instant" });
    return top > 0 && scrollY < top - 1;
  };
}

/** A long list draws its next rows only when their place comes near, so the page grows on the way down. */
function scrollWhileGrowing(scroll: () => boolean): void {
  if (!scroll()) return;
  const growth = new ResizeObserver(() => scroll() || growth.disconnect());
  growth.observe(document.body);
  setTimeout(() => growth.disconnect(), LONGEST_GROWTH_MS);
}

export function restoreUiResume(): boolean {
  if (!isWatching) watchPage();
  const actor = currentActor();
  if (!actor || state.portalMode || asksForOwnStart()) return false;
  const record = readResumeRecord(readStored(RESUME_KEY), { actor, cities: state.cities, now: Date.now() });
  if (!record || !mayOpen(record.route)) return false;
  // Another tab was left later than this one, whose person has signed in again.
  const here = cityOfTab(state.profile, state.cities);
  if (here && here !== record.city) return false;

  state.summaryCity = record.city;
  moveToDate(record.date);
  replaceFragment(`#${record.route}`);
  pending = record;
  return true;
}

/** The page is long enough for the old position only once its data is there. */
export function restoreLoadedPosition(route: string, loads: readonly unknown[]): void {
  if (pending?.route !== route) return;
  const { top, actor } = pending;
  pending = null;
  if (interactions || actor !== currentActor()) return;
  const scroll = fencedScroll(route, top);
  Promise.allSettled(loads).then(() => requestAnimationFrame(() => scrollWhileGrowing(scroll)));
}

/**
 * Only where it is needed, and before the screen is painted: at a change of the history the browser goes through every field
 * of the page.
 */
export function markVisited(): void {
  if (!(navigation instanceof EventTarget)) history.replaceState({ ...asRecord(history.state), visited: true }, "");
}

/** Before the next screen opens, which may bring its own today into sight. With both edges named it needs no layout. */
export function scrollToTop(): void {
  scrollTo({ top: 0, left: 0, behavior: "instant" });
}

export function restoreRouteScroll(route: string): void {
  const top = Math.max(asNumber(readSession(SCROLL_KEY + route)), 0);
  const scroll = fencedScroll(route, top);
  scroll();
  // Some screens replace their cards right after they open, which would throw the page back to the top.
  if (top) setTimeout(scrollWhileGrowing, SECOND_SCROLL_MS, scroll);
}

export function rememberRouteScroll(route: string): void {
  if (route) writeSession(SCROLL_KEY + route, String(Math.max(scrollY, 0)));
}

export function consumeRestoreScroll(): boolean {
  const restore = cameThroughHistory;
  cameThroughHistory = false;
  return restore;
}
