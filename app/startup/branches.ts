// The second half of the start-up: the profile is known, and each role continues on its own branch.

import type { StillCurrent } from "../../contracts/globals/shell";
import type { Role } from "../../contracts/screen";
import { waitAtMost } from "../../lib/async";
import { publishTopbarHeight } from "../../lib/dom/clock";
import { nextPaint } from "../../lib/dom/first-frame";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { DRAFTS_PREFIX } from "../../lib/domain/workday-drafts";
import { restoreDurable, wasRestored } from "../../lib/durable-storage";
import { globals } from "../../lib/globals";
import { isDayOnItsWay } from "../../lib/net/early-reads";
import { installWorker } from "../../lib/net/installation";
import { latePage, runLatePage } from "../../lib/net/late-page";
import { later } from "../../lib/net/later";
import { versioned } from "../../lib/net/module-files";
import { bindPreferenceControls } from "../../shell/appearance-preferences";
import { applyLessMotionPref } from "../../shell/appearance-preferences/page-look";
import { followRunningDay } from "../../shell/business-date";
import { ensureCities, refreshCities } from "../../shell/city-shell/city-list";
import { bindSavedReads } from "../../shell/city-shell/saved-reads";
import { setupCommandPalette } from "../../shell/command-palette";
import { renderCameraOptions } from "../../shell/directory/cameras";
import { initRuDates } from "../../shell/kit/ru-date-input";
import { bindConfirmDialog } from "../../shell/kit/safety-dialogs/confirm";
import { initTimeFields } from "../../shell/kit/time-fields";
import { ensureRailToggles } from "../../shell/layout-editor/rail-toggles";
import { confirmSavedStart, keepSignInChecked, startLiveSync } from "../../shell/live/start";
import { bindHelpMode, maybeStartTour } from "../../shell/onboarding-tour";
import { listenToDayLinks } from "../../shell/routing/day-links";
import { refreshNavBadges } from "../../shell/routing/nav-badges";
import { seedRouteFromStorage } from "../../shell/routing/route-choice";
import { restoreUiResume } from "../../shell/routing/route-resume";
import { applyRoute, waitForLatestRoute } from "../../shell/routing/router";
import { visits } from "../../shell/routing/visits";
import { hydrateSalaryRates } from "../../shell/salary-previews";
import { updateClock } from "../../shell/shell-clock";
import { updateSidebarUser } from "../../shell/sidebar/sidebar-user";
import { state } from "../../shell/state";
import { showToast } from "../../shell/toast/toast";
import { door } from "../door";
import { finishBoot, haltBoot } from "./finish";

type Checkpoint = () => void;

/** Under another city's name every screen would be refused. */
const NO_CITY = {
  title: "У тебя сейчас нет города",
  detail: "Его перенесли в архив или забрали. Попроси руководителя дать тебе город и нажми «Повторить».",
};
const LOADS_PATIENCE_MS = 1500;
/** For an answer that is already on its way. */
const DAY_PATIENCE_MS = 500;

const bindUiHints = later(() => import("../../shell/kit/ui-hints"), "bindUiHints");

const INITIALIZERS: readonly { label: string; run(): unknown; recruiterToo?: true }[] = [
  { label: "command-palette", run: setupCommandPalette },
  { label: "ru-dates", run: initRuDates, recruiterToo: true },
  // The first frame does without the formatter that tells a 12-hour clock.
  { label: "time-fields", run: () => latePage.then(initTimeFields), recruiterToo: true },
  { label: "confirm-dialog", run: bindConfirmDialog, recruiterToo: true },
  { label: "ui-hints", run: () => latePage.then(() => bindUiHints()), recruiterToo: true },
  { label: "help-mode", run: () => latePage.then(() => bindHelpMode()) },
  { label: "less-motion", run: applyLessMotionPref, recruiterToo: true },
  { label: "preference-controls", run: bindPreferenceControls, recruiterToo: true },
];

/** A step that the interface can live without. */
function attempt(failure: string, step: () => unknown): void {
  const report = (error: unknown) => console.error(`[startup] ${failure}`, error);
  try {
    Promise.resolve(step()).catch(report);
  } catch (error) {
    report(error);
  }
}

function whileVisible(action: () => unknown): () => void {
  return () => {
    if (!document.hidden) action();
  };
}

function registerServiceWorker(): void {
  if (globalThis.TarkelNativeShell?.bundled !== true) void installWorker(versioned("/sw.js"));
}

/** What the first frame can do without. On a slow line it would also hold up what the first screen is reading. */
async function afterFirstFrame(role: Role, ...steps: (() => unknown)[]): Promise<void> {
  await nextPaint();
  await waitAtMost(visits.firstLoads(), LOADS_PATIENCE_MS);
  void runLatePage();
  door.startServices(role);
  for (const step of steps) attempt("a step after the first frame failed", step);
}

function startShellTimers(): void {
  const refreshCityList = whileVisible(refreshCities);
  updateClock();
  setInterval(() => {
    updateClock();
    void followRunningDay();
  }, 30_000);
  setInterval(refreshCityList, 60_000);
  document.addEventListener("visibilitychange", refreshCityList);
  publishTopbarHeight();
  addEventListener("resize", publishTopbarHeight);
}

async function openLatestRoute(): Promise<boolean> {
  // A newer navigation may take over; this one's own failure then means nothing.
  applyRoute().catch(() => {});
  return (await waitForLatestRoute()) !== false;
}

/** One optional screen that does not load must not lock a person out: the role's home screen gets one try. */
async function openFirstRoute(home: string, failure: string, checkpoint: Checkpoint): Promise<void> {
  seedRouteFromStorage();
  let opened = await openLatestRoute();
  checkpoint();
  if (!opened) {
    history.replaceState(history.state, "", `#${home}`);
    opened = await openLatestRoute();
    checkpoint();
  }
  if (!opened) throw new Error(failure);
}

/** The server adds `shared` after taking files from the phone's share sheet. A reload must not offer them again. */
function shareStripParam(): boolean {
  const address = new URL(location.href);
  if (!address.searchParams.has("shared")) return false;
  address.searchParams.delete("shared");
  history.replaceState(history.state, "", address);
  return true;
}

function startPortal(): void {
  registerServiceWorker();
  globalThis.TarkelPWA?.startOutbox();
  shareStripParam();
  finishBoot();
  confirmSavedStart();
  keepSignInChecked();
  void afterFirstFrame("photographer");
}

async function startRecruiterShell(checkpoint: Checkpoint): Promise<void> {
  await openFirstRoute("recruiting", "Не удалось загрузить Найм", checkpoint);
  updateClock();
  startLiveSync();
  listenToDayLinks();
  finishBoot();
  // A recruiter's new leads wait in the outbox, and must be there again after a reload without a network.
  globalThis.TarkelPWA?.startOutbox();
  void afterFirstFrame("recruiter", startShellTimers, registerServiceWorker);
}

async function startManagerShell(checkpoint: Checkpoint): Promise<void> {
  TarkelBootGuard?.stage("render", 12_000);
  attempt("UI restore skipped", restoreUiResume);
  // Only now is the city known whose rates the salary preview needs: the resume may have chosen another.
  attempt("salary rates", async () => {
    if (!isDayOnItsWay()) await nextPaint();
    await hydrateSalaryRates();
  });
  // The switcher does it too, but not while the list of cities is missing.
  updateSidebarUser();
  updateClock();
  // With them at hand the workday draws its draft in the very first frame.
  if (!wasRestored(DRAFTS_PREFIX)) await waitAtMost(restoreDurable(DRAFTS_PREFIX), DAY_PATIENCE_MS);
  checkpoint();
  const isDayNear = isDayOnItsWay();
  await openFirstRoute("summary", "Initial route modules unavailable", checkpoint);
  if (shareStripParam()) void globals.offerSharedFiles();
  // An empty frame before the day's would only hold the day up.
  if (isDayNear) {
    await waitAtMost(visits.firstLoads(), DAY_PATIENCE_MS);
    if (!state.dayId) globals.repaintWorkday();
  }
  checkpoint();
  finishBoot();

  // These two do not wait: an edit in the very first frame may need the outbox.
  startLiveSync();
  listenToDayLinks();
  globalThis.TarkelPWA?.startOutbox();
  const inviteToTour = () => latePage.then(() => maybeStartTour());
  void afterFirstFrame("manager", inviteToTour, startShellTimers, startManagerChrome, registerServiceWorker);
}

function startManagerChrome(): void {
  renderCameraOptions();
  const refreshBadges = whileVisible(refreshNavBadges);
  refreshBadges();
  setInterval(refreshBadges, 300_000);
  addEventListener("online", refreshBadges);
  const topbar = document.querySelector(".topbar");
  if (topbar) new ResizeObserver(publishTopbarHeight).observe(topbar);
}

/** `ensureCities` swallows a failed read, so an empty list is how the start-up learns of one. */
async function loadCities(isRecruiter: boolean): Promise<void> {
  TarkelBootGuard?.stage("data", 12_000);
  try {
    if (await ensureCities()) return haltBoot(NO_CITY);
    if (!state.cities.length)
      throw new Error(isRecruiter ? "Нет доступного города для найма" : "The city list is empty");
    bindSavedReads();
  } catch (error) {
    if (state.bootHalted) return;
    if (isRecruiter) throw error;
    console.warn("[startup] manager bootstrap degraded", error);
    showToast("Часть данных не загрузилась. Интерфейс доступен, повтори обновление.", "warn");
  }
}

/** Before anything of the interface can be used. */
export function startInterface(isRecruiter: boolean): void {
  for (const { label, run, recruiterToo } of INITIALIZERS) {
    if (recruiterToo || !isRecruiter) attempt(`initializer failed: ${label}`, run);
  }
}

/** `fence` guards a start from the saved identity: nothing may go on under an identity that changed meanwhile. */
export async function continueStartup(fence: StillCurrent | null = null): Promise<void> {
  const isRecruiter = isHiringOnly(state.profile);

  function checkpoint(): void {
    if (fence && !fence()) throw new Error("Offline startup authority changed; reload required");
  }

  checkpoint();
  startInterface(isRecruiter);
  checkpoint();
  if (!isRecruiter) setTimeout(() => globalThis.TarkelPWA?.showIosInstallHint(), 4500);
  matchMedia("(max-width: 1180px)").addEventListener("change", () => attempt("rail toggles", ensureRailToggles));
  if (state.bootHalted) return;
  if (state.portalMode) return startPortal();

  await loadCities(isRecruiter);
  checkpoint();
  if (state.bootHalted) return;
  if (isRecruiter) return startRecruiterShell(checkpoint);
  return startManagerShell(checkpoint);
}
