import { WEB_VERSION } from "../settings";

/** What a photographer sees first. */
export const CABINET_ENTRIES: readonly string[] = ["portal", "portal.today"];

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
