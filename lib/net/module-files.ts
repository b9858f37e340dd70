import { WEB_VERSION } from "../settings";

declare const __BUILT_MODULES__: string;

/** Whether the build's manifest lists the module. One that it does not list is never requested. */
export function isBuilt(file: string): boolean {
  return __BUILT_MODULES__.split(" ").includes(file);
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
