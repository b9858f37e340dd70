import type { RouteEntry, RouteResult } from "../../../contracts/route";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { publish } from "../../../lib/publish";
import { closeLeftQuestions, mayChangeAddress } from "../../../lib/screen/kept-dialogs";
import { writeStored } from "../../../lib/storage";
import { chooseRoute, LAST_ROUTE_KEY, replaceFragment, seedRouteFromStorage } from "../route-choice";
import { showRouteFrame, updateContextFab } from "../route-frame";
import { routeResume } from "../route-resume";
import { sweepLayouts } from "../route-steps";
import { assertBridge, REQUIRED_DEPENDENCIES, type RouterBridge } from "../router-bridge";
import type { ScreenTimingToken } from "../screen-performance";
import { createVisits } from "../visits";

/** The live refresh waits for a route's first loads, but not for one that hangs. */
const LONGEST_SETTLING_MS = 15_000;

const resume = routeResume.create();
const visits = createVisits();

let latestNavigation: Promise<RouteResult> | undefined;
let newestTicket = 0;
/** The fragment of the screen on display. */
let shownFragment = "";

function open(bridge: RouterBridge, route: string, entry: RouteEntry, timing?: ScreenTimingToken | null): void {
  const loads: unknown[] = [];
  const track = <Load>(load: Load): Load => {
    loads.push(load);
    globalThis.TarkelScreenPerformance?.track(timing, load);
    return load;
  };

  bridge.abortLiveSyncTick();
  // The aborted reload may still be on its way, and the new route's loaders must show their skeletons and errors.
  bridge.liveSyncQuiet = false;
  bridge.liveRouteSettlingUntil = Date.now() + LONGEST_SETTLING_MS;
  const epoch = ++bridge.routeRenderEpoch;
  const screen = bridge.screenOf(route);
  bridge.state.route = route;
  visits.end(screen);

  showRouteFrame(bridge, route, entry);
  sweepLayouts(bridge, route);
  if (screen) for (const load of visits.begin(screen, route, shownFragment)) track(load);
  bridge.renderCitySwitcher();
  bridge.closeCitySwitcher();
  updateContextFab();
  if (!isHiringOnly(bridge.state.profile)) bridge.presenceTouch();
  globalThis.TarkelScreenAccess?.applyHiringOnlyAccess();

  resume.restoreLoadedPosition(bridge, route, epoch, loads);
  Promise.allSettled(loads).then((outcomes) => {
    if (bridge.routeRenderEpoch === epoch) bridge.liveRouteSettlingUntil = 0;
    for (const outcome of outcomes) {
      if (outcome.status === "rejected") console.warn(`[router] a load of ${route} failed`, outcome.reason);
    }
  });
}

/** A screen may have rewritten its own fragment since it opened, as the two hiring lists do. */
function putFragmentBack(bridge: RouterBridge): void {
  const { route } = bridge.state;
  if (route) replaceFragment(chooseRoute(bridge, shownFragment).route === route ? shownFragment : `#${route}`);
}

/**
 * Nothing of the page or the state changes before the last wait is over, so the screen on display stays whole and
 * alive when the change is refused or overtaken.
 */
async function changeRoute(bridge: RouterBridge): Promise<RouteResult> {
  const ticket = ++newestTicket;
  const isNewest = () => ticket === newestTicket;
  const dialogsGiveWay = mayChangeAddress();
  const { route, fragment } = chooseRoute(bridge, location.hash);
  const entry = bridge.ROUTES[route];
  if (!entry) throw new Error(`TarkelAppRouter: the route table lacks ${route}`);
  if (fragment !== location.hash) replaceFragment(fragment);
  const restoreScroll = resume.consumeRestoreScroll();
  const timing = globalThis.TarkelScreenPerformance?.begin(route);

  let admitted = (await bridge.ensureRouteModules(route, isNewest)) && (await dialogsGiveWay);
  // Last of all: the operator can still type into the day while the next screen's modules load.
  if (admitted && isNewest() && bridge.state.route !== route) {
    admitted = await visits.mayLeave({ reason: "route", isWanted: isNewest });
  }
  if (!isNewest()) return undefined;
  if (!admitted) {
    globalThis.TarkelScreenPerformance?.fail(timing);
    putFragmentBack(bridge);
    return false;
  }

  resume.rememberRouteScroll(bridge.state.route);
  resume.markVisited();
  if (shownFragment) closeLeftQuestions();
  shownFragment = fragment;
  open(bridge, route, entry, timing);
  resume.applyRouteScroll(bridge, route, restoreScroll, bridge.routeRenderEpoch);
  globalThis.TarkelScreenPerformance?.shellReady(timing);
  writeStored(LAST_ROUTE_KEY, route);
  return true;
}

function applyRoute(bridge: RouterBridge): Promise<RouteResult> {
  latestNavigation = changeRoute(bridge);
  return latestNavigation;
}

async function waitForLatestRoute(): Promise<RouteResult> {
  const navigation = latestNavigation;
  await Promise.allSettled([navigation]);
  return navigation === latestNavigation ? navigation : waitForLatestRoute();
}

function checked<Args extends unknown[], Result>(operation: (bridge: RouterBridge, ...args: Args) => Result) {
  return (bridge: RouterBridge, ...args: Args): Result => {
    assertBridge(bridge);
    return operation(bridge, ...args);
  };
}

export const appRouter = publish("TarkelAppRouter", {
  seedRouteFromStorage: checked(seedRouteFromStorage),
  applyRoute: checked(applyRoute),
  restoreUiResume: checked(resume.restoreUiResume),
  waitForLatestRoute,
  /** The record of the screen on display; nothing on a route that has only its frame. */
  openScreen: visits.openScreen,
  /** Ends when the open screen's first loads have ended, well or badly. */
  firstLoads: visits.firstLoads,
  mayLeave: visits.mayLeave,
  cityChanged: visits.cityChanged,
  reveal: visits.reveal,
  requiredDependencies: REQUIRED_DEPENDENCIES,
});

declare global {
  var TarkelAppRouter: typeof appRouter | undefined;
}
