import type { RouteResult, RouteTable } from "../route";
import type { StillCurrent } from "./shell";

declare global {
  interface Globals {
    ROUTES: RouteTable;
    /** Opens the route that the fragment names. Screens only set the fragment and leave this to its listener. */
    applyRoute(): Promise<RouteResult>;
    waitForLatestRoute(): Promise<RouteResult>;
    /** Ends when the open screen's first loads have ended, well or badly. */
    firstLoads(): Promise<void>;
    /** Titles, menus and page of a route that a screen has switched to in place. */
    showRouteFrame(route: string): void;

    refreshNavBadges(): Promise<void>;

    /** Only the newest read of a city's shipment marks may be shown, and none that began before a write. */
    beginShipmentRead(city: string): StillCurrent;
    invalidateShipmentReads(city: string): void;
  }
}
