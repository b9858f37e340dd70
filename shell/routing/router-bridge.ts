import type { Bridge } from "../../contracts/bridge";

/** Everything that the router may ask of the controller. */
export const REQUIRED_DEPENDENCIES = Object.freeze([
  "ROUTES",
  "TAB_LAYOUTS",
  "abortLiveSyncTick",
  "canSeeDir",
  "canSeeRegional",
  "canSeeHistory",
  "closeCitySwitcher",
  "elements",
  "ensureRouteModules",
  "layoutSweep",
  "liveRouteSettlingUntil",
  "liveSyncQuiet",
  "loadPrefs",
  "presenceTouch",
  "renderCitySwitcher",
  "routeRenderEpoch",
  "state",
  "sweepTableColumns",
] as const);

export const FURTHER_DEPENDENCIES = [
  "screenOf",
  "canSeeIntegrity",
  "canViewApprovals",
  "currentCityTitle",
  "showToast",
  "liveResumeProfileKey",
] as const;

export type Dependency = (typeof REQUIRED_DEPENDENCIES)[number] | (typeof FURTHER_DEPENDENCIES)[number];
type Counters = "routeRenderEpoch" | "liveSyncQuiet" | "liveRouteSettlingUntil";

/** Its members are read at the moment of use, so a spread copy would freeze old values. */
export type RouterBridge = Bridge<Exclude<Dependency, Counters>> & Pick<Globals, Counters>;

export function assertBridge(bridge: RouterBridge): void {
  const missing = REQUIRED_DEPENDENCIES.find((name) => !Object.hasOwn(bridge, name));
  if (missing) throw new Error(`TarkelAppRouter: missing dependency ${missing}`);
}
