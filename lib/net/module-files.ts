import { WEB_VERSION } from "../settings";

declare const __BUILT_MODULES__: string;

/** Whether the build's manifest lists the module. One that it does not list is never requested. */
export function isBuilt(file: string): boolean {
  return __BUILT_MODULES__.split(" ").includes(file);
}

export function moduleUrl(file: string): string {
  return file === "app" ? "/app.js" : `/assets/js/${file}.js`;
}

export function versioned(url: string): string {
  return `${url}?v=${WEB_VERSION}`;
}
