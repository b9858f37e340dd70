import { WEB_VERSION } from "../settings";

/** The routes that the build found a screen for. A module test has no build. */
declare const __BUILT_ROUTES__: string | undefined;

export function isBuilt(route: string): boolean {
  return typeof __BUILT_ROUTES__ === "string" && __BUILT_ROUTES__.split(" ").includes(route);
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
