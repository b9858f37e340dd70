// Tells of a newer interface or Android app while people work: a page can stay open for days.
import type { Html } from "../../contracts/html";
import { defineEntry } from "../../lib/define-entry";
import { html, typed } from "../../lib/dom/html";
import { findInSight } from "../../lib/dom/in-sight";
import { paint } from "../../lib/dom/paint";
import { installedAppv } from "../../lib/installed-app";
import { WEB_VERSION } from "../../lib/settings";
import { apkUpdateHref, canUseAppUpdater } from "./android-package";
import { applyWebUpdate } from "./apply";
import { type Published, readPublished } from "./published";
import "./watcher.css";

const PERIOD_MS = 15 * 60_000;
const FIRST_CHECK_MS = 90_000;
const RECENT_MS = 120_000;

/** So near, a press that misses the form's own button would reload the page. */
const ASIDE_PX = 24;
const LOOK_MS = 500;

/** Those that decide something. A list has many more that only lead on. */
const ROW_BUTTONS = ":is(article, li, tr) button[data-requires-write]";

function isBeside(offer: Element, button: Element, aside: number): boolean {
  const [own, other] = [offer.getBoundingClientRect(), button.getBoundingClientRect()];
  return (
    other.width > 0 &&
    other.left < own.right + aside &&
    other.right > own.left - aside &&
    other.top < own.bottom + aside &&
    other.bottom > own.top - aside
  );
}

/** The offer comes back as soon as the form, or the row's own button, is out of the way. */
function makeWay(place: HTMLElement): void {
  const [ofForms, ofRows] = [findInSight("form:not([hidden]) button"), findInSight(ROW_BUTTONS)];
  const isInTheWay = [...place.children].some(
    (offer) =>
      ofForms.some((button) => isBeside(offer, button, ASIDE_PX)) ||
      ofRows.some((button) => isBeside(offer, button, 0)),
  );
  place.classList.toggle("makes-way", isInTheWay);
}

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount(host) {
    let checkedAt = Date.now();
    let isChecking = false;

    function offer(id: string, label: Html, accept: () => unknown): void {
      if (document.getElementById(id)) return;
      let place = document.getElementById("updateOffers");
      if (!place) {
        place = Object.assign(document.createElement("div"), { id: "updateOffers", className: "update-offers" });
        place.setAttribute("role", "status");
        document.body.append(place);
        document.body.classList.add("has-update-offers");
        const look = makeWay.bind(undefined, place);
        const timer = setInterval(look, LOOK_MS);
        host.signal.addEventListener("abort", () => clearInterval(timer));
        addEventListener("scroll", look, { signal: host.signal, passive: true });
      }
      const button = Object.assign(document.createElement("button"), { id, type: "button" });
      paint(button, label);
      button.addEventListener("click", accept, { signal: host.signal });
      place.append(button);
      makeWay(place);
    }

    function offerNewPage(): void {
      offer("buildToast", html`🔄 Вышло обновление — нажми, чтобы применить`, () => applyWebUpdate(host));
    }

    function offerNewer({ web, apk, apkName, apkHref, apkSha256, isApkUpdateOn }: Published): void {
      const installed = installedAppv();
      if (web > WEB_VERSION) offerNewPage();
      if (installed > 0 && apk > installed && isApkUpdateOn && apkHref && apkSha256) {
        const action = canUseAppUpdater() ? "установить" : "скачать";
        offer("apkToast", html`📲 Обновление приложения ${typed(apkName)} — <span>${action}</span>`, () =>
          location.assign(apkUpdateHref(apkHref, apkSha256)),
        );
      }
    }

    async function check(): Promise<void> {
      if (isChecking || document.hidden) return;
      isChecking = true;
      checkedAt = Date.now();
      const published = await readPublished(host);
      isChecking = false;
      if (published && !host.signal.aborted) offerNewer(published);
    }

    return {
      start() {
        const { signal } = host;
        const first = setTimeout(check, FIRST_CHECK_MS);
        const timer = setInterval(check, PERIOD_MS);
        signal.addEventListener("abort", () => {
          clearTimeout(first);
          clearInterval(timer);
        });
        addEventListener("tarkel:page-outdated", offerNewPage, { signal });
        addEventListener("tarkel:script-missing", check, { signal });
        document.addEventListener("visibilitychange", () => Date.now() - checkedAt > RECENT_MS && check(), { signal });
      },
    };
  },
});
