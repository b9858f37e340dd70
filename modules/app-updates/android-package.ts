import { installedAppv, isApkApp, isPackagedApp, isStandaloneApp } from "../../lib/installed-app";
import { asNumber, asText } from "../../lib/parse";
import { ANDROID_APP_ID, ANDROID_APP_SCHEME } from "../../lib/settings";

const FIRST_VERSION_WITH_UPDATER = 11;

/** Empty for an address that is none, or that would not download anything. */
export function apkDirectHref(address: string): string {
  if (!address || !URL.canParse(address, location.origin)) return "";
  const { href, protocol } = new URL(address, location.origin);
  return /^https?:$/.test(protocol) ? href : "";
}

export function normalizedSha256(digest: unknown): string {
  const text = asText(digest).trim().toLowerCase();
  return /^[0-9a-f]{64}$/.test(text) ? text : "";
}

/** The device remembers the app in any of its tabs; only a page that the app itself has opened can reach its updater. */
export function canUseAppUpdater(): boolean {
  if (installedAppv() < FIRST_VERSION_WITH_UPDATER) return false;
  if (isPackagedApp()) return true;
  const launchedBy = asNumber(new URLSearchParams(location.search).get("appv"));
  const isOpenedByApp = document.referrer.startsWith(`android-app://${ANDROID_APP_ID}`);
  return /android/i.test(navigator.userAgent) && isApkApp() && (launchedBy > 0 || isOpenedByApp || isStandaloneApp());
}

/** The app checks the package against the digest before it installs it. Without the app, the link is the file itself. */
export function apkUpdateHref(apkHref: string, sha256: string): string {
  if (!sha256 || !canUseAppUpdater()) return apkHref;
  const [file, digest] = [apkHref, sha256].map(encodeURIComponent);
  const intent = `scheme=${ANDROID_APP_SCHEME};package=${ANDROID_APP_ID};S.browser_fallback_url=${file};end`;
  return `intent://update?u=${file}&sha256=${digest}#Intent;${intent}`;
}
