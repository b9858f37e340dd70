// From the parsed page to a known profile. The order of the steps is the point of this file.
import { waitAtMost } from "../../lib/async";
import { DRAFTS_PREFIX } from "../../lib/domain/workday-drafts";
import { restoreDurable } from "../../lib/durable-storage";
import { globals } from "../../lib/globals";
import { loadSheet } from "../../lib/net/load-sheet";
import { continueStartup } from "./branches";
import { bindEmergencyShellNavigation } from "./emergency-navigation";
import { finishBoot, haltBoot } from "./finish";
import { loadMe, requestEarlyProfile } from "./profile-load";
import { captureFence, createSavedStartupOpener } from "./saved-startup";

const STARTUP_MODULE_TIMEOUT_MS = 4000;

/** Never rejects: a module that is late or broken counts as absent, and the caller decides what that means. */
async function waitForStartupModule<Module>(label: string, ready: Promise<Module> | undefined): Promise<Module | null> {
  try {
    const outcome = await waitAtMost(Promise.all([ready]), STARTUP_MODULE_TIMEOUT_MS);
    if (!outcome) console.warn(`[startup] module timeout: ${label}`);
    return outcome?.[0] ?? null;
  } catch (error) {
    console.warn(`[startup] module failed: ${label}`, error);
    return null;
  }
}

/** The only modules that the boot waits for; every other one is waited for by its own route. */
async function passModuleBarrier(): Promise<void> {
  const required = [
    ["appearance-preferences", "APPEARANCE_PREFERENCES_READY", "applyThemePref"],
    ["safety-dialogs", "SAFETY_DIALOGS_READY", "askConfirm"],
    ["screen-access", "SCREEN_ACCESS_READY", "applyDirAccess"],
    ["city-shell", "CITY_SHELL_READY", "ensureCities"],
  ] as const;
  await Promise.all(
    required.map(async ([label, ready, operation]) => {
      const module = await waitForStartupModule<object>(label, Reflect.get(globalThis, ready));
      if (!module || !(operation in module)) throw new Error(`Required startup module unavailable: ${label}`);
    }),
  );
}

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
    globals.bindEvents();
  } catch (error) {
    console.error("[startup] bindEvents failed; continuing with core navigation", error);
    bindEmergencyShellNavigation();
  }
}

export async function startUp(registryReady: Promise<typeof TarkelDomElements>): Promise<void> {
  const { state, elements } = globals;
  try {
    TarkelBootGuard?.stage("modules", 12_000);
    const registry = await waitForStartupModule("dom-elements", registryReady);
    if (!registry) {
      console.error("[startup] critical DOM registry failed", "Критический модуль DOM-элементов не загрузился");
      bindEmergencyShellNavigation();
      return finishBoot();
    }
    registry.cache(elements, document);
    state.domReady = true;

    const earlyProfile = requestEarlyProfile();
    // Beside the start-up, so that the workday can draw its draft in the very first frame.
    void restoreDurable(DRAFTS_PREFIX);
    await Promise.all([passModuleBarrier(), recoverSheet()]);
    globals.applyDensityPref();
    globals.applyThemePref();
    globals.setInitialDate();
    bindAppEvents();

    await loadMe(earlyProfile);
    if (state.bootHalted) TarkelBootGuard?.setOfflineHandler(createSavedStartupOpener());
    else await continueStartup(state.offlineStartup && captureFence());
  } catch (error) {
    console.error("[startup] failed", error);
    haltBoot();
  }
}
