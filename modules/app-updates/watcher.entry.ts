// Tells of a newer interface or Android app while people work: a page can stay open for days.
import type { Html } from "../../contracts/html";
import { sleep } from "../../lib/async";
import { defineEntry } from "../../lib/define-entry";
import { hand } from "../../lib/dom/hands";
import { html, typed } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { installedAppv } from "../../lib/installed-app";
import { handsAreFree } from "../../lib/screen/free-hands";
import { WEB_VERSION } from "../../lib/settings";
import { apkUpdateHref, canUseAppUpdater } from "./android-package";
import { applyWebUpdate } from "./apply";
import { type Published, readPublished } from "./published";
import "./watcher.css";

/**
 * Fifteen minutes, or 900 000 ms.
 */
const PERIOD_MS = 15 * 60_000;
const FIRST_CHECK_MS = 90_000;
/**
 * Coming back to the page within two minutes of the last check asks nothing new.
 */
const RECENT_MS = 120_000;

/** It moves the screen a little, so nobody's hand may be in it. */
const REST_MS = 2000;

/**
 * Looks every 500 ms and returns once the last movement is at least 2 seconds old. The movement is
 * compared after handsAreFree has resolved, so one made during that wait starts another round.
 * hand.movedAt is measured on the clock of performance.now(), not Date.now().
 */
async function handsRest(): Promise<void> {
  do {
    await sleep(REST_MS / 4);
    await handsAreFree();
  } while (performance.now() - hand.movedAt < REST_MS);
}

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  // Mounting only prepares; timers and listeners begin in start. All checks share checkedAt and
  // isChecking.
  mount(host) {
    // Counts from mounting, so a switch away and back right after opening does not set off a
    // check.
    let checkedAt = Date.now();
    let isChecking = false;

    /** In a place of its own over the screen: whatever lies over a screen covers a control of some other one. */
    function offer(id: string, label: Html, accept: () => unknown): void {
      // The id keeps an offer single however many checks find it. The button already there stays,
      // with its first label.
      if (document.getElementById(id)) return;
      let place = document.getElementById("updateOffers");
      if (!place) {
        place = Object.assign(document.createElement("div"), { id: "updateOffers", className: "update-offers" });
        place.setAttribute("role", "status");
        document.querySelector(host.state.portalMode ? "#portalViews" : "main.screens")?.before(place);
        document.body.classList.add("has-update-offers");
      }
      const button = Object.assign(document.createElement("button"), { id, type: "button" });
      paint(button, label);
      // Leaving the host's life takes the click handler off, though the button itself remains on
      // the page.
      button.addEventListener("click", accept, { signal: host.signal });
      place.append(button);
    }

    function offerNewPage(): void {
      offer("buildToast", html`🔄 Вышло обновление — нажми, чтобы применить`, () => applyWebUpdate(host));
    }

    // The two offers are independent and can stand side by side. A version the record does not
    // state comes as 0 and so leads to no offer.
    function offerNewer({ web, apk, apkName, apkHref, apkSha256, isApkUpdateOn }: Published): void {
      const installed = installedAppv();
      if (web > WEB_VERSION) offerNewPage();
      // An address or digest that did not pass its test is an empty string, and either one is
      // enough to hold the offer back, even where the file would only be downloaded.
      if (installed > 0 && apk > installed && isApkUpdateOn && apkHref && apkSha256) {
        const action = canUseAppUpdater() ? "установить" : "скачать";
        offer("apkToast", html`📲 Обновление приложения ${typed(apkName)} — <span>${action}</span>`, () =>
          location.assign(apkUpdateHref(apkHref, apkSha256)),
        );
      }
    }

    const showOffers = () => document.getElementById("updateOffers")?.scrollIntoView({ block: "center" });

    /** `isAnswer`: somebody has pressed what only the newer page can open. */
    async function check(isAnswer = false): Promise<void> {
      // A skipped check leaves checkedAt as it was, so a page hidden for long checks as soon as it
      // is seen again.
      if (isChecking || document.hidden) return;
      isChecking = true;
      checkedAt = Date.now();
      const published = await readPublished(host);
      // Released before the wait for resting hands, which has no upper limit. Another check may
      // run meanwhile; the id test in offer keeps the button from doubling.
      isChecking = false;
      if (!published) return;
      // Somebody who has just pressed something is waiting for an answer, so that case does not
      // wait for rest.
      if (!isAnswer) await handsRest();
      // The host may have ended during the request or the wait.
      if (!host.signal.aborted) offerNewer(published);
      if (isAnswer) showOffers();
    }

    return {
      start() {
        const { signal } = host;
        // The timers pass no argument, so these checks count as unasked and wait for the hands to
        // rest.
        const first = setTimeout(check, FIRST_CHECK_MS);
        const timer = setInterval(check, PERIOD_MS);
        signal.addEventListener("abort", () => {
          clearTimeout(first);
          clearInterval(timer);
        });
        // The event itself says that the page is outdated, so the offer is made without asking the
        // server. It must exist before it can be scrolled to.
        const answer = () => {
          offerNewPage();
          showOffers();
        };
        addEventListener("tarkel:page-outdated", answer, { signal });
        // A missing script alone does not prove a newer release, so the published version is read
        // first and decides.
        addEventListener("tarkel:script-missing", () => check(true), { signal });
        // Fires on hiding as well as on showing; check itself turns away the hidden page.
        document.addEventListener("visibilitychange", () => Date.now() - checkedAt > RECENT_MS && check(), { signal });
      },
    };
  },
});
