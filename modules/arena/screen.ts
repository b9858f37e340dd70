// The arena: a manager sets photographers and cities against each other, and everybody sees who leads.
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { findAroundScreens } from "../../lib/dom/in-sight";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { isObserver } from "../../lib/screen/arena-review";
import { bindLook } from "../../lib/screen/look/keyboard";
import { mergePaints } from "../../lib/screen/merged-paint";
import { showReadNotice } from "../../lib/screen/read-notice";
import { choiceOf, rememberChoices, restoreDuelUiPrefs } from "./choices";
import { bindCommands } from "./commands";
import { bindComposerControls } from "./composer/controls";
import { createEditor } from "./composer/editor";
import { duelCreatorUnavailableMessage } from "./composer/section";
import type { Arena } from "./context";
import { runCountdown, updateCountdown } from "./countdown";
import type { ArenaChoices, ArenaModel } from "./model";
import { arenaNetworkDuels } from "./network";
import { bindPageControls } from "./page/controls";
import { arenaBarHtml, arenaSectionHtml } from "./page/page";
import { createArenaReads } from "./reads";
import { CANDIDATES } from "./reads/addresses";
import { observeDuelSignals } from "./signals";
import { createViewEvents } from "./view-events";

declare global {
  interface Globals {
    /** Opens the arena at the form of "photographers" or "cities", else of the kind last used. True when there is a form. */
    openDuelCreation(kind?: string): Promise<boolean | undefined>;
  }
}

export default defineScreen({
  routes: ["duels"],
  offers: ["openDuelCreation"],
  firstReads: [
    "/api/work-day?city={city}&date={chosenDate}",
    "/api/work-day/duels?scope=network&date={chosenDate}&city={city}&limit=300",
    "/api/work-day/city-duels?city={city}&date={chosenDate}",
  ],
  mount(host) {
    const elements = findElements({
      duelsPage: "element",
      workdayDuelSelector: "element",
      duelsSavedNotice: "element",
      workdayDuelsContent: "element",
    });
    const { duelsPage: page, workdayDuelsContent: content } = elements;
    let choices = restoreDuelUiPrefs();
    // Set while the arena is open. Painting, a change of date and openDuelCreation all take its
    // absence to mean that the screen is closed.
    let stay: Visit | undefined;

    const painter = mergePaints(paint);
    // These callbacks reach `editor`, which is declared further down, so needsCandidates must not
    // be called before createEditor has returned.
    const reads = createArenaReads(host, {
      choices: () => choices,
      needsCandidates: () => editor.isCrossCity(),
      onChange: painter.soon,
      onAnswered: painter.settle,
    });
    const arena: Arena = { host, page, reads, model, choose, repaint: painter.now };
    const editor = createEditor(arena);
    const events = createViewEvents(host, page);

    // Built anew on each call, so it holds the choices, city and date of that moment. Managing
    // needs an explicit true from the seasons' reply; until that has loaded, canManage is false.
    function model(): ArenaModel {
      const loaded = reads.snapshot();
      return {
        ...loaded,
        choices,
        city: { code: host.city.code(), title: host.city.title(), currency: host.city.currency() },
        date: host.state.date,
        isObserver: isObserver(host),
        isSaved: reads.savedAt() !== undefined,
        canManage: loaded.management.data?.seasons.canManage === true && !isObserver(host),
      };
    }

    function paintCount(liveCount: number): void {
      for (const badge of findAroundScreens("[data-workday-duel-count]")) {
        paintText(badge, String(liveCount));
        badge.toggleAttribute("hidden", liveCount === 0);
      }
    }

    /** Only differences are applied, so a form keeps its focus and its half-typed text. */
    function paint(): void {
      // A late answer can still ask for a paint after the screen has closed.
      if (!stay) return;
      const shown = model();
      const duels = arenaNetworkDuels(shown);
      // Noted before the patch, because the new HTML does not know which blocks the reader has
      // unfolded; those that the patch folds are opened again below.
      const unfolded = [...content.querySelectorAll("details")].filter(({ open }) => open);
      patch(elements.workdayDuelSelector, arenaBarHtml(shown, duels.liveCount));
      // The countdown and the observed results depend on the content, so they are renewed only if
      // the patch changed something.
      if (patch(content, arenaSectionHtml(shown, duels, editor.composition()))) {
        for (const block of unfolded) if (!block.open) block.open = true;
        updateCountdown(content);
        events.observeManagerArenaResults();
      }
      const status = { hasData: true, loading: undefined, failure: undefined, savedAt: reads.savedAt() };
      showReadNotice(elements.duelsSavedNotice, status, { title: "", lines: 0, retry: reads.reloadAll });
      // While the network's duels are loading the count may be incomplete, so the badges keep
      // their last number.
      if (!shown.network.isLoading) paintCount(duels.liveCount);
      // Saved duels are left out: an old lead would be told as news and remembered as the last
      // known leader.
      if (!shown.isSaved) observeDuelSignals(host, [...duels.photo, ...duels.city]);
    }

    // The paid view is reported once its data is there, whatever the section; the practice view
    // also needs the arena section to be open.
    function reportSight(): void {
      const { workspace, practice } = model();
      if (workspace.data) void events.recordManagerArenaEvent("paid");
      if (practice.data && choices.section === "arena") void events.recordManagerArenaEvent("practice");
    }

    // The choices change before the read starts, because the reads ask for them through their
    // callback. Only a new section or tower scope loads data; a change of search, for instance, is
    // just painted. The paint comes before the wait, so the reader sees the new choice at once.
    async function choose(change: Partial<ArenaChoices>): Promise<void> {
      choices = { ...choices, ...change };
      rememberChoices(change);
      const reading = (change.section || change.towerScope) && reads.loadArenaSectionData();
      painter.now();
      if (!reading) return;
      await reading;
      reportSight();
    }

    /** Leaves on the device who can compete, for proposals made without a network. The screen does without it. */
    function keepCandidates({ signal }: Visit): void {
      if (!isObserver(host)) host.transport.request(CANDIDATES, { cache: "no-store", signal }).catch(() => undefined);
    }

    // `stay` is set before the first paint, which would otherwise do nothing. Both loads are
    // started before that paint but awaited after it, so the page need not stay blank. The
    // candidates are fetched last, when what the screen itself needs has come.
    async function show(visit: Visit): Promise<void> {
      reads.begin(visit);
      stay = visit;
      const loading = [reads.loadArenaSectionData(), editor.restore()];
      painter.now();
      await Promise.all(loading);
      reportSight();
      keepCandidates(visit);
    }

    function open(visit: Visit): Promise<void> {
      const filter = visit.params.get("filter");
      // A filter in the address opens the arena section and clears the search, which could hide
      // the duels asked for. It bypasses rememberChoices, so the choices stored on the device stay
      // as they were.
      if (filter) choices = { ...choices, section: "arena", filter: choiceOf("filter", filter), search: "" };
      runCountdown(content, visit.signal);
      return show(visit);
    }

    // The sight is reported only when the refresh brought fresh data, and the caller learns the
    // same from the result.
    async function reload(context: LiveReloadContext): Promise<boolean> {
      const isFresh = await reads.refresh(context);
      if (isFresh) reportSight();
      return isFresh;
    }

    function focusForm(): boolean {
      const form = content.querySelector<HTMLDetailsElement>(".duel-composer");
      if (form) form.open = true;
      // Whoever comes from far down a long page would land in the middle of the form.
      content.querySelector(".duel-create-head")?.scrollIntoView({ block: "nearest" });
      // The scroll has been settled above, so the focus must not move the page again.
      form?.querySelector<HTMLElement>("select, input, button")?.focus({ preventScroll: true });
      return form !== null;
    }

    // An unknown kind falls back to the one last used. The answer is false when navigation is
    // refused, when the reader has moved on during the loading, or when there is no form to show.
    async function openDuelCreation(asked?: string): Promise<boolean> {
      if (!stay && !(await host.navigate("duels"))) return false;
      const isCurrent = host.capture();
      const kind = asked === "cities" || asked === "photographers" ? asked : choices.kind;
      const loading = choose({ section: "create", kind });
      // `choose` has already painted by the time it returns its promise, so a form that needs no
      // further data gets the focus without a wait.
      if (focusForm()) return true;
      await loading;
      // During the wait the reader may have left or chosen another section or kind; then neither
      // the focus nor the message would fit what is shown.
      if (!isCurrent() || choices.section !== "create" || choices.kind !== kind) return false;
      if (focusForm()) return true;
      host.toast(duelCreatorUnavailableMessage(model(), editor.composition()), "info");
      return false;
    }

    bindLook(page, host.signal);
    bindPageControls(arena, openDuelCreation);
    bindComposerControls(arena, editor);
    bindCommands(arena, editor);

    return {
      open,
      reload,
      cityChanged: show,
      // With the screen closed there is nothing to reload; the next opening reads the date afresh.
      dateChanged: () => stay && show(stay),
      liveCity: host.city.code,
      // A search is repainted around its caret, so it need not hold the score back.
      edits: "#duelsPage :is(.duel-composer, .duel-season-create)",
      openDuelCreation,
      // `stay` goes first, so that a paint set off while the reads are ending finds the screen
      // closed.
      close() {
        stay = undefined;
        reads.end();
      },
    };
  },
});
