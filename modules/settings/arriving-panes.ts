// The tabs whose panes other areas bring. Each pane comes, and is read, when its tab is opened: the settings show without them.
import type { Host } from "../../contracts/host";
import type { SignedInProfile } from "../../contracts/profile";
import type { Visit } from "../../contracts/screen";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { globals } from "../../lib/globals";
import { skeletonHtml } from "../../lib/screen/placeholders";

/**
 * One tab whose pane comes later: `entry` is what the host is asked to load, `button` is the id of
 * the tab's button, and `read` fills the pane once it is there.
 */
interface Pane {
  entry: string;
  button: string;
  /** Without it, something else shows the tab. */
  isFor?(profile: SignedInProfile): unknown;
  read(): unknown;
  /** Only at the first opening of a visit: a form keeps what is typed when its person looks at another tab. */
  isForm?: true;
}

/**
 * Both rules are only tested for truth, so `observes` may return whatever value its second flag
 * holds.
 */
const manages = (profile: SignedInProfile) => profile.can_manage_users === true;
const observes = (profile: SignedInProfile) => profile.read_only_admin && profile.can_view_all;

/**
 * The keys are the tab names that `bring` receives and that the panes carry in data-settings-pane.
 * Each `read` looks its global up when it is called, which is after the entry has been loaded.
 */
const PANES: Readonly<Record<string, Pane>> = {
  gamif: {
    entry: "settings.gamification",
    button: "gamifTabBtn",
    isFor: (profile) => profile.can_approve === true,
    read: () => globals.setupGamifAdmin(),
    isForm: true,
  },
  hiring: {
    entry: "hiring.hiring-settings",
    button: "hiringSourcesTabBtn",
    // No `isFor` here, so `begin` leaves this button's visibility alone.
    read: () => globals.openHiringSourcesSettings(),
  },
  city: {
    entry: "cities",
    button: "citiesTabBtn",
    // The exclusion stands first and outweighs the rights after it: an administrator who counts as
    // hiring-only does not get this tab.
    isFor: (profile) => !isHiringOnly(profile) && (profile.is_admin || manages(profile) || observes(profile)),
    read: () => globals.loadAdminCities(),
    isForm: true,
  },
  rates: {
    entry: "rates",
    button: "ratesTabBtn",
    isFor: (profile) => manages(profile) || observes(profile),
    read: () => globals.setupRatesAdmin(),
    isForm: true,
  },
  addons: {
    entry: "addon-products",
    button: "addonProductsTabBtn",
    isFor: manages,
    read: () => Promise.all([globals.setupAddonProducts(), globals.loadAddonProducts()]),
  },
  regs: {
    entry: "notifications.registrations",
    button: "registrationsTabBtn",
    isFor: (profile) => !isHiringOnly(profile) && profile.role !== "employee",
    read: () => globals.refreshRegistrations(),
  },
  integrations: {
    entry: "access.integrations",
    button: "integrationsTabBtn",
    isFor: manages,
    read: () => globals.setupTokensAdmin(),
    isForm: true,
  },
  system: {
    entry: "system-status",
    button: "systemStatusTabBtn",
    isFor: manages,
    read: () => Promise.all([globals.setupSystemStatus(), globals.loadSystemStatus()]),
  },
};

export function createArrivingPanes(host: Host) {
  const { settingsPaneState: place } = findElements({ settingsPaneState: "element" });
  const isHere = (tab: string) => document.querySelector(`[data-settings-pane="${tab}"]`) !== null;
  // The forms already started in this visit; `begin` empties it.
  const begun = new Set<string>();
  let stay: Visit | undefined;
  // The tab asked for last. `arrive` compares with it after waiting, to learn whether the person
  // is still there.
  let opened = "";

  async function arrive(tab: string, { entry, read, isForm }: Pane, show: () => void): Promise<void> {
    // Marked before any waiting, so that another press during a slow read of a present pane does
    // not start the form again. After a failed load the mark remains, yet `bring` goes ahead
    // because the pane is still missing.
    if (isForm) begun.add(tab);
    if (!isHere(tab)) {
      const hasCome = await host.load(entry);
      // If rates is opened and then system before rates has come, rates must not paint over the
      // place that system now uses, nor call its callback. It is still read below, provided that
      // it came.
      if (opened === tab) {
        const problem = html`<p class="field-error" role="alert">Не удалось загрузить раздел. Открой вкладку ещё раз.</p>`;
        paint(place, hasCome ? html`` : problem);
        // Runs after a failed load too, so the caller cannot take the callback as proof that the
        // pane exists.
        show();
      }
      // `read` calls globals that belong to the entry, so it must not run when the entry did not
      // load.
      if (!hasCome) return;
    }
    await read();
  }

  return {
    /** Shows the tabs that the person has, and starts their forms anew. */
    begin(visit: Visit): void {
      stay = visit;
      begun.clear();
      const { profile } = host.state;
      for (const { button, isFor } of Object.values(PANES)) {
        // Without a profile each tab that has a rule is hidden.
        if (isFor) document.getElementById(button)?.toggleAttribute("hidden", !(profile && isFor(profile)));
      }
    },
    /** Calls back when the pane has come, unless it was there. */
    bring(tab: string, show: () => void): void {
      opened = tab;
      const pane = PANES[tab];
      const isMissing = pane !== undefined && !isHere(tab);
      paint(place, isMissing ? skeletonHtml(4) : html``);
      // An unknown tab needs nothing from here, and a form that is present and begun keeps its
      // contents. Panes that are no forms never enter `begun`, so each press reads them again.
      if (!pane || (begun.has(tab) && !isMissing)) return;
      const arrival = arrive(tab, pane, show);
      // The visit is told of the promise; before the first `begin` there is no visit, and the
      // arrival goes on untracked.
      stay?.track(arrival);
    },
  };
}
