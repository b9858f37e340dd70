// The Android app around the page. Its older form opens the site in Chrome and gives its version in the address once, so
// the device remembers it; the newer one carries the page with it and marks itself.
import { asNumber } from "./parse";
import { ANDROID_APP_ID } from "./settings";
import { readStored, writeStored } from "./storage";

const VERSION_KEY = "tk:appv:installed";
const SEEN_KEY = "tk:apk";
/** Whose account was last handed to the app's widgets: the profile's `id`, or "1" from an earlier version. */
export const CONNECTED_WIDGETS_KEY = "tk:widget:connected";

/** The newer form. There the app shows pushes itself, and no service worker runs. */
export function isPackagedApp(): boolean {
  return globalThis.TarkelNativeShell?.bundled === true;
}

/** 0 outside the app. */
export function installedAppv(): number {
  if (isPackagedApp()) return asNumber(globalThis.TarkelNativeShell?.appVersion);
  const launched = asNumber(new URLSearchParams(location.search).get("appv"));
  const known = asNumber(readStored(VERSION_KEY));
  if (launched <= known) return known;
  writeStored(VERSION_KEY, String(launched));
  writeStored(SEEN_KEY, "1");
  return launched;
}

export function isApkApp(): boolean {
  if (installedAppv() > 0 || readStored(SEEN_KEY) === "1") return true;
  const isOpenedByApp = document.referrer.startsWith(`android-app://${ANDROID_APP_ID}`);
  if (isOpenedByApp) writeStored(SEEN_KEY, "1");
  return isOpenedByApp;
}

/** An iPad calls itself a Mac; no Mac has a touch screen. */
export function isIosDevice(): boolean {
  const { userAgent, maxTouchPoints } = navigator;
  return /iPhone|iPad|iPod/.test(userAgent) || (userAgent.includes("Macintosh") && maxTouchPoints > 1);
}

export function isStandaloneApp(): boolean {
  return Reflect.get(navigator, "standalone") === true || matchMedia("(display-mode: standalone)").matches;
}
