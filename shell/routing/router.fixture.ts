import { vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { state as startingState } from "../state";
import { FURTHER_DEPENDENCIES, REQUIRED_DEPENDENCIES, type RouterBridge } from "./router-bridge";
import { ROUTES } from "./routes";

/** A controller whose calls do nothing, whose rights say no, and whose modules are all ready. */
export function fakeRouterBridge(fields: Partial<AppState> = {}) {
  const bridge = {
    ...Object.fromEntries([...REQUIRED_DEPENDENCIES, ...FURTHER_DEPENDENCIES].map((name) => [name, vi.fn()])),
    ...Object.fromEntries(
      ["canSeeDir", "canSeeRegional", "canViewApprovals", "canSeeHistory", "canSeeIntegrity"].map((name) => [
        name,
        vi.fn(() => false),
      ]),
    ),
    ROUTES,
    TAB_LAYOUTS: {},
    state: { ...structuredClone(startingState), profile: { role: "admin" }, ...fields },
    elements: {},
    routeRenderEpoch: 0,
    liveRouteSettlingUntil: 0,
    ensureRouteModules: vi.fn(async () => true),
    loadPrefs: vi.fn(() => ({})),
    liveResumeProfileKey: vi.fn(() => "anna"),
  } as unknown as RouterBridge;
  return vi.mocked(bridge);
}

export function setAddress(tail: string): void {
  history.replaceState(null, "", location.pathname + tail);
}
