import { WEB_VERSION } from "../settings";

/** The routes and the offered names of the entries that the build found. A module test has no build. */
declare const __BUILT__: string | undefined;

/** What a photographer sees first. */
export const CABINET_ENTRIES: readonly string[] = ["portal", "portal.today"];

export function isBuilt(routeOrName: string): boolean {
  return typeof __BUILT__ === "string" && __BUILT__.split(" ").includes(routeOrName);
}

export function moduleUrl(file: string): string {
  return `/assets/js/${file}.js`;
}

/** The sheets that a script's modules import. */
export function sheetUrl(file: string): string {
  return `/assets/js/${file}.css`;
}

export function versioned(url: string): string {
  return `${url}?v=${WEB_VERSION}`;
}
