// The cabinet's «Достижения»: the period's card, or with the home board on the quiet profile.
import type { Host } from "../../../contracts/host";
import type { PortalTab } from "../../../contracts/portal";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { bindActions } from "../../../lib/screen/actions";
import { parsePeriodCard } from "../../../lib/screen/game/parse";
import { renderGamifCard } from "../../../lib/screen/game/period-card";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { type ReadStatus, savedHtml } from "../../../lib/screen/read-notice";
import { parseProfile } from "../parse";
import { cabinetMoney, captureActor, isQuietGame, PROFILE_PATH } from "../words";
import { chosenPeriod, periodTabsHtml, quietProfileHtml } from "./quiet-profile";

const FAILURE = "Не удалось загрузить достижения";

/**
 * Three reads share the tab. `card` serves the ordinary view, `profile` the quiet one, and
 * `results` fills a fold inside the painted profile. Each `url` answers only in its own mode, so
 * `isQuietGame` decides which of them has anything to ask for.
 */
export function createGameTab(host: Host): PortalTab {
  const { state, signal } = host;
  const page = findElements({
    portalGamifView: "element",
    portalGamifPeriod: "element",
    portalGamifNotice: "element",
    portalGamifCard: "element",
    portalGamifProfile: "element",
  });
  // The card and the profile are tied to the portal's own read scope, with the person alone as the
  // fallback when the shell is absent or gives none.
  const inCabinet = { ...host, capture: () => globalThis.TarkelPortalShell?.captureReadScope() ?? captureActor() };
  const cardUrl = () => globals.withPortalAs(withQuery("/api/my/gamification", { period: chosenPeriod(state) }));
  // Looked up at each use, because the area is part of the profile's markup: it is missing until
  // the profile is painted.
  const resultsArea = () => page.portalGamifProfile.querySelector("[data-game-results]");

  // Both main reads report here, and they share one notice box.
  function showStatus({ hasData, loading, failure, savedAt }: ReadStatus): void {
    const alert = html`<div class="beta-empty is-error" role="alert">
      ${icon("cloud-off")}<p>${failure?.message}</p><button class="btn" type="button" data-gamif-retry>Повторить загрузку</button>
    </div>`;
    // Markup for a saved copy comes first, then the alert, then the skeleton. The alert is built
    // on each call but is painted only when there is a failure.
    paint(page.portalGamifNotice, (hasData && savedHtml(savedAt)) || (failure ? alert : skeletonHtml(3)));
    // With data on hand the box shows only for a saved copy. Without data it shows only during a
    // load or after a failure.
    page.portalGamifNotice.toggleAttribute("hidden", hasData ? savedAt === undefined : !(failure || loading));
  }

  const card = createRead(inCabinet, {
    url: () => (isQuietGame() ? undefined : cardUrl()),
    parse: parsePeriodCard,
    paint: (reply) =>
      reply
        ? renderGamifCard(page.portalGamifCard, reply, { money: cabinetMoney, reduce: gamifReduceMotion() })
        : paint(page.portalGamifCard, html``),
    onStatus: showStatus,
    failure: FAILURE,
  });

  const profile = createRead(inCabinet, {
    url: () => (isQuietGame() ? globals.withPortalAs(PROFILE_PATH) : undefined),
    parse: parseProfile,
    paint(data) {
      patch(page.portalGamifProfile, data ? quietProfileHtml(data, state) : html``);
      // Results are read again only if they were loaded before, so a fold that was never opened
      // costs no request.
      if (results.data) void results.refresh();
    },
    onStatus: showStatus,
    failure: FAILURE,
  });

  const results = createRead(
    { ...host, capture: captureActor },
    {
      url: () => (isQuietGame() ? cardUrl() : undefined),
      parse: parsePeriodCard,
      paint(reply) {
        const area = resultsArea();
        // The figures are set to appear without motion here, whatever the device prefers.
        if (area && reply) renderGamifCard(area, reply, { money: cabinetMoney, reduce: true });
      },
      onStatus({ hasData, loading, failure }) {
        // Once there are results, a later load or failure leaves them in place instead of covering
        // them with a skeleton or a message.
        if (hasData || !(failure || loading)) return;
        paint(resultsArea(), failure ? html`<p class="muted">${failure.message}</p>` : skeletonHtml(3));
      },
      failure: "Не удалось обновить результаты",
    },
  );

  const shownRead = () => (isQuietGame() ? profile : card);

  // Runs on opening, on retry and on a change of period without a loaded profile. All three reads
  // are cleared before the new one starts, so nothing from the former mode or period stays as
  // current data.
  function loadMyGamif(visit?: { signal: AbortSignal }): Promise<boolean> {
    patch(page.portalGamifPeriod, periodTabsHtml(state));
    page.portalGamifPeriod.hidden = page.portalGamifCard.hidden = isQuietGame();
    page.portalGamifProfile.hidden = !isQuietGame();
    for (const read of [results, card, profile]) read.clear();
    return shownRead().reload(visit);
  }

  // The period is stored first, because the address of the next read is built from it. The quiet
  // profile does not depend on the period, so when it is loaded it is only redrawn and the results
  // alone are read again.
  function choosePeriod(period: string): unknown {
    state.portalGamifPeriod = period;
    if (!profile.data) return loadMyGamif();
    patch(page.portalGamifProfile, quietProfileHtml(profile.data, state));
    return results.reload();
  }

  // `toggle` also fires when a fold closes, hence the check for `open`. An area that already has
  // content is left alone, so folding and unfolding does not ask again.
  function loadOpenedResults(): void {
    const area = resultsArea();
    if (area?.closest("details")?.open && !area.hasChildNodes()) void results.reload();
  }

  bindActions(host, page.portalGamifView, {
    click: { "gamif-period": choosePeriod, "gamif-retry": () => loadMyGamif() },
  });
  // `toggle` does not bubble, so one listener on the container hears it only in the capture phase.
  page.portalGamifProfile.addEventListener("toggle", loadOpenedResults, { capture: true, signal });

  return {
    open: loadMyGamif,
    // True means that the view shows a fresh reply: a failure or a saved copy gives false. The
    // mode is asked again after the wait, so the status belongs to the view that is current by
    // then.
    async refresh(context) {
      await shownRead().refresh(context);
      const { failure, savedAt } = shownRead().status;
      return !failure && savedAt === undefined;
    },
  };
}
