// The settings' tab «Система»: what works, where checks are stuck, and the penalty for days that nobody closed.
import type { RecentCheck } from "../../contracts/system-health";
import { defineEntry } from "../../lib/define-entry";
import { isRendered } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { cityFacts } from "../../lib/domain/city";
import { formatAmount } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { hasInstallationFailed } from "../../lib/net/installation";
import { bindActions } from "../../lib/screen/actions";
import { openRecord } from "../../lib/screen/open-record";
import { errorStateHtml, skeletonHtml } from "../../lib/screen/placeholders";
import { createRead } from "../../lib/screen/read";
import { revealRow } from "../../lib/screen/reveal";
import { createPenaltyRule } from "./penalty-rule";
import { type Health, parseHealth, withInstallation } from "./reply";
import { checksHtml, citiesHtml, componentsHtml, queueHtml, restoreHtml, summaryHtml } from "./view";

declare global {
  interface Globals {
    /** Shows the pane to those who manage the people. The settings' page must be there. */
    setupSystemStatus(): void | Promise<void>;
    /** At each opening of the tab. */
    loadSystemStatus(): Promise<unknown> | undefined;
  }
}

const REFRESH_MS = 30_000;
const PLACEHOLDER_ROWS = 6;

export default defineEntry({
  offers: ["setupSystemStatus"],
  ifLoaded: ["loadSystemStatus"],
  // Sets up two independent reads, the health and the penalty rule, both behind the same
  // permission. They load together on opening, on the refresh button and on retry, and the timer
  // refreshes them afterwards.
  mount(host) {
    const elements = findElements({
      systemStatusBlock: "element",
      systemStatusRefresh: "button",
      systemStatusSummary: "element",
      systemStatusComponents: "element",
      systemStatusQueue: "element",
      systemStatusChecks: "element",
      systemStatusCities: "element",
      systemStatusRestoreNote: "element",
      systemStatusRest: "element",
    });
    // A function and not a constant, so the profile is looked at anew on each call.
    const isAllowed = () => host.state.profile?.can_manage_users === true;

    // The currency belongs to the check's city, so one list may mix them. The code is lowered
    // before the lookup, as in `openCheck`.
    function money({ amount, city }: RecentCheck): string {
      const { currency, locale } = cityFacts(host.state.cities, city.toLowerCase());
      return formatAmount(amount, currency, locale);
    }

    const health = createRead<Health>(host, {
      url: () => (isAllowed() ? "/api/system/health" : undefined),
      // The installation is asked about at each parse, so a failure that comes after the first
      // load shows up with the next one.
      parse: (reply) => withInstallation(parseHealth(reply), hasInstallationFailed()),
      failure: "Не удалось получить статус",
      // Draws the blocks that depend on data alone; the summary and the component rows also depend
      // on how the read went and are drawn in `onStatus`.
      paint(data) {
        patch(elements.systemStatusQueue, data ? queueHtml(data) : html``);
        patch(elements.systemStatusChecks, data ? checksHtml(data, money) : html``);
        patch(elements.systemStatusCities, data ? citiesHtml(data) : html``);
        patch(elements.systemStatusRestoreNote, data ? restoreHtml(data) : html``);
      },
      // Also a quiet reload that fails takes the rows away: nobody may read them as checked.
      onStatus(status) {
        // `health` is the very constant being set up here, so this may run only after `createRead`
        // has returned.
        const { data } = health;
        const { failure, loading } = status;
        // A quiet reload shows neither the busy button nor the skeleton, so the rows do not
        // flicker at each tick.
        const isAsked = loading !== undefined && loading !== "quiet";
        elements.systemStatusRefresh.ariaBusy = isAsked ? "true" : null;
        patch(elements.systemStatusSummary, summaryHtml(data, status));
        const rows = data ? componentsHtml(data.components) : html`${isAsked && skeletonHtml(PLACEHOLDER_ROWS)}`;
        const told = failure && errorStateHtml("Статус не загрузился", { detail: failure.message });
        const { systemStatusComponents } = elements;
        // The place of the rows stays, and so does the form beneath them.
        const kept = told && `${systemStatusComponents.offsetHeight}px`;
        // The height has to be read before this patch, while the old rows still stand. Once a read
        // succeeds the empty value lifts the minimum again.
        patch(systemStatusComponents, told ?? rows);
        systemStatusComponents.style.minHeight = kept ?? "";
      },
    });
    const penalties = createPenaltyRule(host, isAllowed);

    // The city and the date come from the `data-` attributes that `checkHtml` puts on the button.
    function openCheck(id: string, { dataset }: HTMLElement): Promise<unknown> {
      const { city = "", date = "" } = dataset;
      const record = { kind: "check", id };
      return openRecord(host, { route: "today", city: city.toLowerCase(), date, record, isDeleted: false });
    }

    // The order matters: the tab is switched and its cities awaited first, since the row is looked
    // up by the city's id, which is found by code in `adminCities`. The id is escaped because it
    // goes into a selector.
    async function openCity(code: string): Promise<void> {
      globals.switchSettingsTab("city");
      await globals.openCityAutomation(code);
      const city = host.state.adminCities?.find((known) => known.code === code);
      revealRow(document.querySelector(`#cityList .city-row[data-id="${CSS.escape(String(city?.id ?? ""))}"]`));
    }

    // The rest of the pane is revealed only once both loads have resolved, so it does not appear
    // piece by piece.
    async function loadSystemStatus(): Promise<void> {
      await Promise.all([penalties.load(), health.load()]);
      elements.systemStatusRest.hidden = false;
    }

    bindActions(host, elements.systemStatusBlock, {
      click: {
        "system-refresh": loadSystemStatus,
        "error-retry": loadSystemStatus,
        "system-check": openCheck,
        "system-city": openCity,
        "system-cities": () => globals.switchSettingsTab("city"),
      },
    });
    // Skips the tick while the page is in the background or the pane is not on screen, which
    // spares the server requests nobody would see.
    const timer = setInterval(() => {
      if (document.hidden || !isRendered(elements.systemStatusBlock)) return;
      void penalties.refresh();
      void health.refresh();
    }, REFRESH_MS);
    // Without this the interval would outlive the screen and go on refreshing elements that are
    // gone.
    host.signal.addEventListener("abort", () => clearInterval(timer));

    return {
      // Looks at the permission once per call, so a changed profile shows only after another call.
      setupSystemStatus(): void {
        elements.systemStatusBlock.hidden = !isAllowed();
      },
      loadSystemStatus,
    };
  },
});
