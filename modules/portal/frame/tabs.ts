// The one place that decides which view is shown.
import type { Host } from "../../../contracts/host";
import type { PortalTab, PortalTabOptions } from "../../../contracts/portal";
import { findElements } from "../../../lib/dom/elements";
import { focusWhole } from "../../../lib/dom/hold-place";
import { globals } from "../../../lib/globals";
import { readStored, writeStored } from "../../../lib/storage";
import { beginPortalMove } from "../cabinet";
import { askGame } from "../game-feedback";
import { CHECKS_TAB, doorOfTab, portalTabAvailable } from "./tab-table";

interface TabParts {
  checks: PortalTab;
  closeDrawer(): void;
  /** Called before a tab opens. */
  fillPeriods(): void;
}

/**
 * Opening goes through setPortalTab, which settles the name and waits for the tab's files, and
 * then through show, which does the visible change in one synchronous run. Only one visit is alive
 * at a time, and its signal tells the tab when to stop.
 */
export function createTabs(host: Host, { checks, closeDrawer, fillPeriods }: TabParts) {
  const { state } = host;
  const { portalRoot, portalTabs, portalViews } = findElements({
    portalRoot: "element",
    portalTabs: "element",
    portalViews: "element",
  });
  const buttons = [...portalTabs.querySelectorAll<HTMLElement>("[data-portal-tab]")];
  // Read before the page is translated, so that a title follows a later change of language.
  const titles = new Map(buttons.map((button) => [button.dataset.portalTab, button.textContent.trim()]));
  // Undefined until the first tab is shown; setPortalTab uses that to tell an empty cabinet from
  // one that can stay as it is.
  let current: { tab: PortalTab; visit: AbortController } | undefined;

  /** Empty in a preview, where nothing is remembered. */
  function portalTabStorageKey(): string {
    // The first filled id wins, so people who share a device keep separate last tabs. Without any
    // id the key ends in "self".
    const { profile, portalEmployee, portalAs } = state;
    const person = profile?.employee_id || profile?.emp_id || portalEmployee?.id || profile?.id || profile?.username;
    return portalAs ? "" : `tq:portal:last-tab:${encodeURIComponent(person || "self")}`;
  }

  function markButtons(name: string): void {
    for (const button of buttons) {
      const isActive = button.dataset.portalTab === name;
      button.classList.toggle("active", isActive);
      button.ariaCurrent = isActive ? "page" : null;
    }
    // A tab without a button of its own has no title here and gets the general one.
    const title = titles.get(name) ?? "Кабинет";
    for (const place of document.querySelectorAll("[data-portal-title]")) place.textContent = title;
    document.title = `${title} · Кабинет фотографа — Tarkel Operations`;
  }

  function show(name: string, tab: PortalTab, { persist = true, lessonId }: PortalTabOptions): void {
    askGame((game) => game.clearGameFeedback?.());
    // The former visit ends before the new tab is opened, so its listeners and reads stop first.
    // This holds also when the same tab is opened again.
    current?.visit.abort();
    current = { tab, visit: new AbortController() };
    // Must be compared before portalTab is overwritten in the next step; reopening the same tab
    // keeps the scroll position.
    if (state.portalTab !== name) scrollTo(0, 0);
    state.portalTab = name;
    if (persist && portalTabStorageKey()) writeStored(portalTabStorageKey(), name);
    markButtons(name);
    // Read before the drawer closes, because closing it may take the focus off the pressed item.
    const isChosenByKey = document.activeElement?.matches(".nav-item:focus-visible");
    closeDrawer();
    // Several tabs can share one view: a tab may name another view than its own name.
    const view = tab.view?.() ?? name;
    for (const each of portalViews.querySelectorAll<HTMLElement>("[data-portal-view]")) {
      each.hidden = each.dataset.portalView !== view;
      if (!each.hidden && isChosenByKey) focusWhole(each);
    }
    globals.safelyRunTarkelMotion((motion) => motion.onPortalViewSettled(name));
    fillPeriods();
    tab.open({ signal: current.visit.signal, lessonId });
  }

  /** On a slow line a tab's files take a while. What was pressed shows meanwhile that it has been heard. */
  function markOpening(name?: string): void {
    // Called without a name it matches no element, and so clears the mark everywhere.
    for (const way of portalRoot.querySelectorAll<HTMLElement>("[data-portal-tab]"))
      way.classList.toggle("is-opening", way.dataset.portalTab === name);
  }

  /** A tab that is already loaded is shown within the call. */
  async function setPortalTab(wanted: string, options: PortalTabOptions = {}): Promise<false | undefined> {
    // Taken before the wait, so that a later press makes this one outdated, however late its files
    // come.
    const isLatest = beginPortalMove();
    const name = portalTabAvailable(wanted) ? wanted : "today";
    // The checks come from the frame itself and are never a promise, so they need no network.
    const answer = name === CHECKS_TAB ? checks : doorOfTab(name)?.();
    if (answer instanceof Promise) markOpening(name);
    const tab = answer instanceof Promise ? await answer : answer;
    // An outdated call leaves the marks alone, since they belong to the later move by now.
    if (!isLatest() || state.bootHalted || host.signal.aborted) return false;
    markOpening();
    if (tab) return void show(name, tab, options);
    // Whatever fails to load, the cabinet never stands empty.
    if (!current) show(CHECKS_TAB, checks, { persist: false });
    return false;
  }

  // Availability is looked up once, at creation. A button without a tab name counts as unavailable
  // and is hidden.
  for (const button of buttons) button.hidden = !portalTabAvailable(button.dataset.portalTab ?? "");
  host.signal.addEventListener("abort", () => current?.visit.abort());

  return {
    setPortalTab,
    restoredPortalTab: () => (portalTabStorageKey() && readStored(portalTabStorageKey())) || "today",
    openTab: () => current?.tab,
  };
}
