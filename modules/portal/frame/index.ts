// The cabinet's frame: entering it, the header, the drawer and the tabs.
import type { Host } from "../../../contracts/host";
import type { PortalTab } from "../../../contracts/portal";
import { findElements } from "../../../lib/dom/elements";
import { decadeOf, mondayOf } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { beginPortalMove, portalTodayIso } from "../cabinet";
import { startRepeatingWork } from "./active-refresh";
import { createDrawer } from "./drawer";
import { renderPortalHeader } from "./header";
import { offerOfflineSections } from "./offline-sections";
import { beginPreview, exitEmployeePortalPreview, forgetRoster } from "./preview";
import { createTabs } from "./tabs";

const RECOVERY_FOCUS_MS = 180;

export function createFrame(host: Host, checks: { tab: PortalTab; start(): Promise<void> }) {
  const { state } = host;
  const { portalRoot } = findElements({ portalRoot: "element" });
  /** The periods of the day on which they were last filled. */
  let filled = { month: "", decade: "", week: "" };
  const drawer = createDrawer(host);
  const { setPortalTab, restoredPortalTab, openTab } = createTabs(host, {
    checks: checks.tab,
    closeDrawer: drawer.close,
    fillPeriods,
  });
  let hasEntered = false;

  /** A phone keeps the cabinet open for weeks, so periods that nobody has moved go on with the day. */
  function fillPeriods(): void {
    // The money of a night shift is still in the period of its day.
    const day = host.city.businessDate();
    const [month, decade, week] = [day.slice(0, 7), decadeOf(day), mondayOf(portalTodayIso())];
    const { portalMonth, portalDecade, portalWeek, portalAvailWeek } = state;
    const isFilled = portalMonth === filled.month && portalDecade === filled.decade;
    if (!portalMonth || isFilled) state.portalMonth = month;
    if (!portalDecade || isFilled) state.portalDecade = decade;
    if (!portalWeek || portalWeek === filled.week) state.portalWeek = week;
    if (!portalAvailWeek || portalAvailWeek === filled.week) state.portalAvailWeek = week;
    filled = { month, decade, week };
    state.ptopScope ||= "city";
  }

  /** The person comes back from proving their Telegram, to set a new password. */
  async function openRecovery(address: URL): Promise<void> {
    address.searchParams.delete("recover");
    history.replaceState(history.state, "", address);
    await setPortalTab("profile", { persist: false });
    setTimeout(() => {
      document.getElementById("profilePasswordNew")?.focus();
      host.toast("Telegram подтверждён — задай новый пароль", "info");
    }, RECOVERY_FOCUS_MS);
  }

  async function openFirstTab(): Promise<void> {
    const address = new URL(location.href);
    if (!state.portalAs && address.searchParams.get("recover") === "password") await openRecovery(address);
    else await setPortalTab(restoredPortalTab());
    // Only now: a switch makes every earlier read stale. The profile's own tab has just asked for it.
    if (host.signal.aborted) return;
    await Promise.all([checks.start(), state.portalTab !== "profile" && globals.loadMyProfile?.()]);
  }

  function enterEmployeePortal(): void {
    beginPortalMove();
    forgetRoster();
    state.portalMode = true;
    document.body.classList.add("portal-mode");
    document.documentElement.toggleAttribute("data-cabinet", true);
    document.querySelector(".app-shell")?.setAttribute("hidden", "");
    portalRoot.hidden = false;
    fillPeriods();
    renderPortalHeader();
    if (!hasEntered) {
      startRepeatingWork(host, () => {
        fillPeriods();
        return openTab();
      });
      offerOfflineSections(host);
    }
    hasEntered = true;
    openFirstTab().catch((error) => console.error("[portal] the first tab failed", error));
  }

  function openEmployeePortalPreview(employeeId: string | number): void {
    if (!asText(employeeId)) return;
    beginPreview(asText(employeeId));
    enterEmployeePortal();
  }

  function logOut(event: Event): void {
    if (!state.portalAs) return;
    event.preventDefault();
    exitEmployeePortalPreview();
  }

  function startTour(): void {
    drawer.close();
    globals.startTour(true, "photographer");
  }

  bindActions(host, portalRoot, {
    click: {
      "portal-tab": (tab) => setPortalTab(tab),
      "portal-tour": startTour,
      "portal-logout": (_value, _link, event) => logOut(event),
      "portal-exit": exitEmployeePortalPreview,
    },
  });

  return { enterEmployeePortal, openEmployeePortalPreview, setPortalTab };
}
