import type { RouteResult } from "../../contracts/route";
import type { Screen } from "../../contracts/screen";
import { warnOnFailure } from "../../lib/async";
import { findInSight } from "../../lib/dom/in-sight";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { expose, globals } from "../../lib/globals";
import { closeLeftQuestions, mayChangeAddress } from "../../lib/screen/kept-dialogs";
import { writeStored } from "../../lib/storage";
import { closeCitySwitcher, renderCitySwitcher } from "../city-shell/switcher";
import { safelyRunTarkelMotion } from "../kit/motion/start";
import { closeBlockEditors } from "../layout-editor/block-rail";
import { liveRefresh } from "../live/live-refresh";
import { beginRoute, routeEpoch } from "../on-screen";
import { applyHiringOnlyAccess } from "../screen-access";
import { state } from "../state";
import { chooseRoute, LAST_ROUTE_KEY, replaceFragment } from "./route-choice";
import { showRouteFrame, updateContextFab } from "./route-frame";
import * as resume from "./route-resume";
import { ROUTES } from "./routes";
import { type ScreenTimingToken, screenPerformance } from "./screen-performance";
import { visits } from "./visits";

/** The browser's own news of a new fragment has come by then. */
const FRAGMENT_NEWS_MS = 30;
/** The live refresh waits for a route's first loads, but not for one that hangs. */
const LONGEST_SETTLING_MS = 15_000;

/** How the router gets at a screen, whose files may still have to be fetched. */
export interface ScreenSource {
  /** Never rejects. A failure is shown to the person unless `isWanted` says that they have moved on. */
  ensure(route: string, isWanted: () => boolean): Promise<boolean>;
  screenOf(route: string): Screen | undefined;
}

let screens: ScreenSource;
let latestNavigation: Promise<RouteResult> | undefined;
let newestTicket = 0;
/** The fragment of the screen on display. */
let shownFragment = "";

export function openScreensFrom(source: ScreenSource): void {
  screens = source;
}

/** Also closes the column editor that the last route left open. */
function sweepColumns(): void {
  // The editor is fetched by its first call, so only a page with such a table makes one.
  if (findInSight("table[data-coledit]").length)
    warnOnFailure("[router] table columns sweep failed", () => globals.sweepTableColumns());
}

function open(route: string, timing: ScreenTimingToken | null): void {
  const loads: unknown[] = [];
  const track = <Load>(load: Load): Load => {
    loads.push(load);
    screenPerformance.track(timing, load);
    return load;
  };

  // They paint their screen's blocks anew, so it has to be the open one still.
  closeBlockEditors();
  liveRefresh.controller?.abort();
  // The aborted reload may still be on its way, and the new route's loaders must show their skeletons and errors.
  liveRefresh.isQuiet = false;
  liveRefresh.restsUntil = Date.now() + LONGEST_SETTLING_MS;
  const epoch = beginRoute();
  const screen = screens.screenOf(route);
  state.route = route;
  visits.end(screen);

  showRouteFrame(route);
  sweepColumns();
  if (screen) for (const load of visits.begin(screen, route, shownFragment)) track(load);
  renderCitySwitcher();
  closeCitySwitcher();
  updateContextFab();
  if (!isHiringOnly(state.profile)) globals.presenceTouch();
  applyHiringOnlyAccess();

  resume.restoreLoadedPosition(route, loads);
  Promise.allSettled(loads).then((outcomes) => {
    if (routeEpoch() === epoch) liveRefresh.restsUntil = 0;
    for (const outcome of outcomes) {
      if (outcome.status === "rejected") console.warn(`[router] a load of ${route} failed`, outcome.reason);
    }
  });
}

/** A screen may have rewritten its own fragment since it opened, as the two hiring lists do. */
function putFragmentBack(): void {
  const { route } = state;
  if (route) replaceFragment(chooseRoute(shownFragment).route === route ? shownFragment : `#${route}`);
}

/**
 * Nothing of the page or the state changes before the last wait is over, so the screen on display stays whole and
 * alive when the change is refused or overtaken.
 */
async function changeRoute(): Promise<RouteResult> {
  const ticket = ++newestTicket;
  const isNewest = () => ticket === newestTicket;
  const dialogsGiveWay = mayChangeAddress();
  const { route, fragment } = chooseRoute(location.hash);
  if (fragment !== location.hash) replaceFragment(fragment);
  const restoreScroll = resume.consumeRestoreScroll();
  const timing = screenPerformance.begin(route);

  let admitted = (await screens.ensure(route, isNewest)) && (await dialogsGiveWay);
  // Last of all: the operator can still type into the day while the next screen's modules load.
  if (admitted && isNewest() && state.route !== route) {
    admitted = await visits.mayLeave({ reason: "route", isWanted: isNewest });
  }
  if (!isNewest()) return undefined;
  if (!admitted) {
    screenPerformance.fail(timing);
    putFragmentBack();
    return false;
  }

  resume.rememberRouteScroll(state.route);
  resume.markVisited();
  if (shownFragment) closeLeftQuestions();
  shownFragment = fragment;
  if (!restoreScroll) resume.scrollToTop();
  open(route, timing);
  if (restoreScroll) resume.restoreRouteScroll(route);
  screenPerformance.shellReady(timing);
  writeStored(LAST_ROUTE_KEY, route);
  return true;
}

/**
 * A step through the history that changes the query along with the fragment, as those from and to «Расхождения» do, is
 * told by no `hashchange` in most browsers. Dialogs and menus go by it, too, so it is made up for.
 */
function tellSilentStep(): void {
  let isTold = false;
  const hear = () => {
    isTold = true;
  };
  addEventListener("hashchange", hear, { once: true });
  setTimeout(() => {
    removeEventListener("hashchange", hear);
    if (!isTold && location.hash !== shownFragment) dispatchEvent(new HashChangeEvent("hashchange"));
  }, FRAGMENT_NEWS_MS);
}
addEventListener("popstate", tellSilentStep);

/** Opens the route that the fragment names. */
export async function applyRoute(): Promise<RouteResult> {
  latestNavigation = changeRoute();
  const result = await latestNavigation;
  globals.syncHiringAttendanceService({ reuseFresh: true });
  safelyRunTarkelMotion((motion) => motion.onRouteSettled(state.route));
  return result;
}

export async function waitForLatestRoute(): Promise<RouteResult> {
  const navigation = latestNavigation;
  await Promise.allSettled([navigation]);
  return navigation === latestNavigation ? navigation : waitForLatestRoute();
}

expose({ ROUTES, applyRoute, waitForLatestRoute, firstLoads: visits.firstLoads, showRouteFrame });
