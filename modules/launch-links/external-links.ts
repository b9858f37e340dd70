// Inside the Android app a link to a messenger, a map or the dialler is handed to the app: opened in the page it would take
// the place of the CRM.
import type { Host } from "../../contracts/host";
import { closest } from "../../lib/dom/dom";
import { isApkApp } from "../../lib/installed-app";
import { APP_LINK_HOSTS } from "../../lib/settings";

const APP_SCHEMES = /^(tg|vk|whatsapp|tel|geo):/i;
/** An app that takes the link hides the page at once. An old build does not know such links. */
const TAKEN_WITHIN_MS = 1400;

function isAllowedPlace({ hostname, pathname }: URL): boolean {
  return APP_LINK_HOSTS.some(
    ({ host, path = "/" }) => (hostname === host || hostname.endsWith(`.${host}`)) && pathname.startsWith(path),
  );
}

/** The link as the app may get it; empty for every other. */
export function allowedExternalHref(written: string): string {
  const link = written.trim();
  if (APP_SCHEMES.test(link)) return link;
  if (!link || link.startsWith("#") || !URL.canParse(link, location.href)) return "";
  const url = new URL(link, location.href);
  return url.protocol === "https:" && isAllowedPlace(url) ? url.href : "";
}

function handToApp(link: string): void {
  const watch = new AbortController();
  let wasTaken = false;
  const noteHidden = () => {
    wasTaken ||= document.hidden;
  };
  document.addEventListener("visibilitychange", noteHidden, { signal: watch.signal });
  setTimeout(() => {
    watch.abort();
    if (!wasTaken && !document.hidden) location.assign(link);
  }, TAKEN_WITHIN_MS);
  location.assign(`revarevuz://external?u=${encodeURIComponent(link)}`);
}

export function bindExternalLinks({ signal }: Pick<Host, "signal">): void {
  if (!isApkApp()) return;
  function onClick(event: MouseEvent): void {
    const isPlain = event.button === 0 && !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey);
    const link = closest<HTMLAnchorElement>(event, "a[href]:not([download])");
    if (event.defaultPrevented || !isPlain || !link) return;
    const allowed = allowedExternalHref(link.getAttribute("href") ?? "");
    if (!allowed) return;
    event.preventDefault();
    handToApp(allowed);
  }
  document.addEventListener("click", onClick, { capture: true, signal });
}
