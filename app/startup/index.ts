// From the parsed page to a known profile. The order of the steps is the point of this file.
import { cacheElements } from "../../lib/dom/element-ids";
import { DRAFTS_PREFIX } from "../../lib/domain/workday-drafts";
import { restoreDurable } from "../../lib/durable-storage";
import { loadSheet } from "../../lib/net/load-sheet";
import { applyThemePref } from "../../shell/appearance-preferences";
import { applyDensityPref } from "../../shell/appearance-preferences/page-look";
import { setInitialDate } from "../../shell/business-date";
import { bindShellEvents } from "../../shell/events/shell-events";
import { elements, state } from "../../shell/state";
import { continueStartup } from "./branches";
import { bindEmergencyShellNavigation } from "./emergency-navigation";
import { haltBoot } from "./finish";
import { loadMe, requestProfile } from "./profile-load";
import { captureFence, createSavedStartupOpener } from "./saved-startup";

function hasRules({ sheet }: HTMLLinkElement): boolean {
  try {
    return Boolean(sheet?.cssRules.length);
  } catch {
    // A request that broke off leaves a sheet that nobody may look into.
    return false;
  }
}

/** One lost request must not show anybody the bare markup. */
async function recoverSheet(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>("link[rel=stylesheet]");
  if (link && !hasRules(link)) await loadSheet(link.href);
}

function bindAppEvents(): void {
  try {
    bindShellEvents();
  } catch (error) {
    console.error("[startup] the shell's events failed; continuing with core navigation", error);
    bindEmergencyShellNavigation();
  }
}

export async function startUp(): Promise<void> {
  try {
    TarkelBootGuard?.stage("modules", 12_000);
    cacheElements(elements);

    const earlyProfile = requestProfile();
    // Beside the start-up, so that the workday can draw its draft in the very first frame.
    void restoreDurable(DRAFTS_PREFIX);
    await recoverSheet();
    applyDensityPref();
    applyThemePref();
    setInitialDate();
    bindAppEvents();

    await loadMe(earlyProfile);
    if (state.bootHalted) TarkelBootGuard?.setOfflineHandler(createSavedStartupOpener());
    else await continueStartup(state.offlineStartup && captureFence());
  } catch (error) {
    console.error("[startup] failed", error);
    haltBoot();
  }
}
