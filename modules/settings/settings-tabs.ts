// Which tab shows. Tabs come and go with the person's rights, some of which are known only after a read.
import type { Host } from "../../contracts/host";
import { closest } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { readStored, writeStored } from "../../lib/storage";
import { arrangeTabs } from "./tab-groups";

const REMEMBERED_TAB_KEY = "tk:settings-tab";

interface TabActions {
  /** Each time that the person opens it, also anew. `show` is for a pane that comes only now. */
  opened(tab: string, show: () => void): void;
  mayLeave(tab: string): boolean;
}

export function createSettingsTabs(
  { state, signal }: Pick<Host, "state" | "signal">,
  { opened, mayLeave }: TabActions,
) {
  const { settingsPage: page } = findElements({ settingsPage: "element" });
  const strip = page.querySelector<HTMLElement>("[role=tablist]");
  /** Asked for while another screen was open. */
  let askedTab = "";
  /** The remembered tab while its button is hidden: whether the person has it may be known only after a read. */
  let awaitedTab = "";

  const openable = () => [...page.querySelectorAll<HTMLElement>(".settings-tab:not([hidden], :disabled)")];
  const tabNamed = (name: string) => openable().find(({ dataset }) => dataset.pageTab === name);
  const active = () => page.querySelector<HTMLElement>(".settings-tab.is-active")?.dataset.pageTab ?? "";

  function showPane(name: string): void {
    for (const pane of page.querySelectorAll<HTMLElement>("[data-settings-pane]"))
      pane.hidden = pane.dataset.settingsPane !== name;
  }

  function showTab(button: HTMLElement): void {
    const name = button.dataset.pageTab ?? "";
    for (const tab of page.querySelectorAll<HTMLElement>(".settings-tab")) {
      tab.setAttribute("aria-selected", String(tab.classList.toggle("is-active", tab === button)));
      tab.tabIndex = tab === button ? 0 : -1;
    }
    arrangeTabs(page, openable());
    showPane(name);
    // Only sideways: `scrollIntoView` would also undo the page's restored scroll position. With the frame, or the whole page
    // would be laid out twice.
    requestAnimationFrame(() => {
      strip?.scrollTo({ left: button.offsetLeft - (strip.clientWidth - button.offsetWidth) / 2 });
    });
    opened(name, () => showPane(name));
  }

  function open(button: HTMLElement | undefined): boolean {
    const name = button?.dataset.pageTab;
    if (!button || !name || !openable().includes(button)) return false;
    if (active() !== name && !mayLeave(active())) return false;
    awaitedTab = "";
    writeStored(REMEMBERED_TAB_KEY, name);
    showTab(button);
    return true;
  }

  /** The first tab stands in for one that is not shown, and is not remembered in its place. */
  function restore(name: string): void {
    if (open(tabNamed(name))) return;
    awaitedTab = name;
    const [first] = openable();
    if (first && !tabNamed(active())) showTab(first);
  }

  page.addEventListener(
    "click",
    (event) => {
      const group = closest(event, "[data-settings-group]")?.dataset.settingsGroup;
      const first = group && openable().find((tab) => tab.dataset.group === group);
      open(first || closest(event, ".settings-tab") || undefined);
    },
    { signal },
  );
  const rights = new MutationObserver(() => {
    if (awaitedTab || !tabNamed(active())) restore(awaitedTab || active());
    arrangeTabs(page, openable());
  });
  signal.addEventListener("abort", () => rights.disconnect());

  return {
    active,
    /** When the screen opens. */
    begin(): void {
      // The counts are in the tabs.
      if (strip) rights.observe(strip, { subtree: true, childList: true, attributeFilter: ["hidden", "disabled"] });
      const asked = askedTab;
      askedTab = "";
      restore(asked || awaitedTab || active() || readStored(REMEMBERED_TAB_KEY) || "profile");
    },
    /** Also from another screen, which then gives way. False where the person has no such tab. */
    show(name: string): boolean {
      if (state.route === "settings" && location.hash.startsWith("#settings")) {
        askedTab = "";
        return open(tabNamed(name));
      }
      askedTab = name;
      location.hash = "settings";
      return true;
    },
  };
}

export type SettingsTabs = ReturnType<typeof createSettingsTabs>;
