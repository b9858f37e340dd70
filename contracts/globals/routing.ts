import type { SignedInProfile } from "../profile";
import type { RouteResult, RouteTable } from "../route";
import type { StillCurrent } from "./shell";

declare global {
  interface Globals {
    ROUTES: RouteTable;
    /** Opens the route that the fragment names. Screens only set the fragment and leave this to its listener. */
    applyRoute(): Promise<RouteResult>;
    seedRouteFromStorage(): void;
    /** Titles, menus and page of a route that a screen has switched to in place. */
    showRouteFrame(route: string): void;
    /** Never rejects. A failure is shown to the person unless `isWanted` says that they have moved on. */
    ensureRouteModules(route: string, isWanted?: StillCurrent): Promise<boolean>;

    refreshNavBadges(): Promise<void>;

    /** Only the newest read of a city's shipment marks may be shown, and none that began before a write. */
    beginShipmentRead(city: string): StillCurrent;
    invalidateShipmentReads(city: string): void;

    syncAndroidRoleShortcuts(profile: SignedInProfile | null): boolean;
  }
}
