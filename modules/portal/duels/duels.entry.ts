// The cabinet's duels: practice, the money duels of the day, and their short form in the profile.
import type { ArenaMode } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createSightings, watchResults } from "../../../lib/screen/arena-sightings";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { cabinetHost, myUrl, portalCityName, portalPerson } from "../cabinet";
import { CENTRE_FAILURE, type Centre, DUELS_PATH, isLive, parseCentre } from "./centre";
import { createDuelCommands } from "./commands";
import { duelsArenaHtml, paidSummaryHtml, shiftListHtml } from "./paid-view";
import { createPractice } from "./practice";
import { profileDuelHtml } from "./profile-block";
import { createStakes, placeOf } from "./stake";

/**
 * The data-my-duel-retry mark is what the click handler "my-duel-retry" answers to; renaming one
 * without the other leaves a dead button.
 */
function failureHtml(message: string): Html {
  const action = buttonHtml({ label: "Повторить", marks: { "data-my-duel-retry": true } });
  return html`<div class="panel">${emptyHtml({ icon: "cloud-off", title: "Зарубы не загрузились", text: message, action })}</div>`;
}

/**
 * Everything hangs on one read, centre: stakes and commands are built on it and share repaint,
 * which in turn asks both of them for their state. Because of that circle, repaint must not run
 * before stakes and commands are assigned. The practice block has its own loading and shares only
 * the result observer.
 */
export default defineEntry({
  offers: ["portalDuelsTab", "loadMyDuelCenter"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const { state } = host;
    const page = findElements({
      portalViews: "element",
      portalDuelsView: "element",
      portalDuelsPaid: "details",
      portalDuelsSummary: "element",
      portalDuelsNotice: "element",
      portalDuelsArena: "element",
      portalDuelStakeForm: "element",
      portalDuelsShiftsTitle: "element",
      portalDuelsShiftCount: "element",
      portalDuelsList: "element",
    });
    /** Kept here, for the selector is gone from the page while a read has failed. */
    let duration = "30";

    const centre = createRead(host, {
      url: () => myUrl(DUELS_PATH),
      bare: true,
      // The person is looked up when a reply arrives, not at mount, so parsing follows whoever the
      // cabinet shows then. The id is used only where employee_id is null or undefined.
      parse(reply) {
        const { employee_id, id, city } = portalPerson();
        return parseCentre(reply, { employeeId: asText(employee_id ?? id), city: asText(city) });
      },
      paint: renderMyDuelCenter,
      onStatus: repaint,
      failure: CENTRE_FAILURE,
    });
    const stakes = createStakes(host, centre, repaint);
    const commands = createDuelCommands(host, centre, repaint);
    const record = createSightings(host, "/api/my/arena-events");
    // Reports a result with its match id. A mode other than "paid" counts as practice, so the
    // markup of a money duel has to carry that word exactly.
    const observeArenaResults = watchResults(host, page.portalDuelsView, "[data-arena-result-view]", (note) => {
      const mode = note.getAttribute("data-arena-result-mode") === "paid" ? "paid" : "practice";
      recordArenaView(mode, note.getAttribute("data-arena-result-view") ?? "");
    });
    const practice = createPractice(host, observeArenaResults);

    // Views are recorded only while the duels tab is the current one, and never in a preview,
    // where the viewer is not the photographer.
    function recordArenaView(mode: ArenaMode, matchId?: string): void {
      if (state.portalTab === "duels" && !state.portalAs) void record(host.city.businessDate(), { mode, matchId });
    }

    /** The disclosure opens by itself once for each match, and may be closed again. */
    function renderMyDuelCenter(data: Centre | undefined): void {
      const duel = data?.duel ?? null;
      const { dataset } = page.portalDuelsPaid;
      state.portalDuelsDate = data?.date;
      dataset.currentMatch = String(isLive(duel));
      // openedMatch remembers the last match that was opened for the person. Without it each
      // repeated read of the same live duel would force open a disclosure that was closed by hand.
      if (isLive(duel) && dataset.openedMatch !== duel.id) {
        dataset.openedMatch = duel.id;
        page.portalDuelsPaid.open = true;
      }
      repaint();
    }

    function repaint(): void {
      const { status } = centre;
      const failure = status.failure?.message;
      // After a failure the old data is held back from the tab, so its lists empty and the failure
      // panel takes the arena's place.
      const data = failure ? undefined : centre.data;
      const controls = commands.controls();
      const standIn = failure ? failureHtml(failure) : skeletonHtml();
      // Failure and loading are blanked because the arena already shows them as a panel or a
      // skeleton; the notice would otherwise say the same twice.
      const savedOnly = { ...status, failure: undefined, loading: undefined, hasData: Boolean(data) };
      showReadNotice(page.portalDuelsNotice, savedOnly, { title: CENTRE_FAILURE, lines: 0, retry: centre.reload });
      // The observer is set going again only when patch reports a truthy result, as new markup may
      // hold a result that is not watched yet.
      if (patch(page.portalDuelsArena, data ? duelsArenaHtml(data, duration, controls) : standIn))
        observeArenaResults();
      patch(page.portalDuelsList, data ? shiftListHtml(data, controls) : html``);
      patch(page.portalDuelsSummary, html`${failure ? "Зарубы не загрузились" : paidSummaryHtml(data)}`);
      patch(page.portalDuelStakeForm, stakes.formHtml("tab"));
      paintText(page.portalDuelsShiftsTitle, data ? `Сегодня · ${portalCityName(data.city)}` : "Выбери соперника");
      paintText(page.portalDuelsShiftCount, String(data?.todayShifts.length ?? ""));
      // The profile gets centre.data and the failure side by side and decides for itself, unlike
      // the tab above. Its stake form is a separate one, so a sum typed there is not the tab's.
      patch(
        document.getElementById("portalProfileDuel"),
        profileDuelHtml({ centre: centre.data, failure, controls, stakeForm: stakes.formHtml("profile") }),
      );
    }

    // A quiet call refreshes only when there is data to keep on screen; with none it falls back to
    // a full load.
    function loadMyDuelCenter({ quiet = false } = {}): Promise<boolean> {
      return quiet && centre.data ? centre.refresh() : centre.load();
    }

    // The profile's button carries no employee id, so the rival comes from its select. If that is
    // absent or unchosen, an empty string goes on and the command answers with its own refusal.
    async function challenge(employeeId: string, control: HTMLElement): Promise<void> {
      const opponent = employeeId || document.querySelector<HTMLSelectElement>("#profileDuelOpponent")?.value;
      // begin is called before the command and its closer runs only on success. Going back from
      // the terms, or a failed attempt, therefore keeps the typed stake.
      const endStake = stakes.begin(placeOf(control));
      // The chosen length is text: "120" is sent as 120, while "day" becomes null.
      if (await commands.challenge(opponent ?? "", duration === "day" ? null : Number(duration), control)) endStake();
    }

    const tab: PortalTab = {
      async open(visit) {
        // Both blocks load side by side, but the recorded view depends on the practice load alone.
        const [isFresh] = await Promise.all([practice.load(visit), centre.load()]);
        if (isFresh) recordArenaView("practice");
      },
      async refresh(context) {
        const reads = await Promise.all([practice.refresh(context), centre.refresh(context)]);
        return reads.every(Boolean);
      },
    };

    // The toggle event fires on closing too, hence the check. It also fires when
    // renderMyDuelCenter opens the disclosure, so an automatic opening is counted as well.
    const onToggle = () => page.portalDuelsPaid.open && recordArenaView("paid");
    page.portalDuelsPaid.addEventListener("toggle", onToggle, { signal: host.signal });
    bindActions(host, page.portalViews, {
      click: {
        "my-duel-retry": () => centre.reload(),
        "my-duel-create": challenge,
        "my-duel-confirm": (id, control) => commands.answer("confirm", id, control),
        "my-duel-approve": (id, control) => commands.answer("approve", id, control),
        "my-city-duel-confirm": commands.confirmForCity,
        "my-stake-save": (_value, control) => stakes.save(placeOf(control)),
      },
      input: { "my-stake": (_value, field) => stakes.edit(placeOf(field), field.value) },
      change: {
        "my-duel-duration"(_value, field) {
          // Changes only the variable. The next repaint passes it to duelsArenaHtml, which is how
          // the choice outlives a failed read that removed the selector.
          duration = field.value;
        },
      },
    });

    return { portalDuelsTab: () => tab, loadMyDuelCenter };
  },
});
