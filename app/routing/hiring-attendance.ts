/*
 * Triggers such as a focus, a hash change or an applied route end in a sync, which builds a
 * context from the current profile and page and then renders, refreshes or loads the service. The
 * first success binds the module to a frozen bridge and keeps it in `service`, so later syncs skip
 * the load. The bridge carries the context function itself, so the service can ask for the state
 * of the moment. The ticket, the session key and the rights key tell a sync that waited for the
 * load whether it has been overtaken.
 */
import type { HiringAttendance, HiringAttendanceContext } from "../../contracts/planned-modules";
import { html } from "../../lib/dom/html";
import { expose, globals } from "../../lib/globals";
import { door } from "../door";
import { state } from "../state";
import {
  attendanceHosts,
  hiringAttendancePanelHost,
  hiringAttendanceSafeToOpen,
  isInsideAttendance,
} from "./hiring-attendance-page";
import { looksThroughAnotherPerson } from "./team-chat";

/** Decides for whom and when the service runs that asks managers whether candidates came to their interviews. */

/** It publishes `TarkelHiringAttendance`. */
const ENTRY = "hiring.attendance";
const NOT_READY = "Модуль контроля результатов не готов";
const REQUEST_LIMIT_MS = 10_000;
const STALE_AFTER_HIDDEN_MS = 120_000;
/**
 * Only the profile fields that match go into `scopeKey`, so a change in another field does not
 * count as a change of rights.
 */
const RIGHTS =
  /^(can_|is_)|^(actorRef|role|access_role|hiring_only|read_only_admin|cities|denied_cities|staffAccessEpoch|staffPasswordEpoch|legacyAccessEpoch)$/;

let service: HiringAttendance | undefined;
let seenProfile = state.profile;
let session = 0;
let hiddenAt = 0;
let wokeUnconfirmed = false;
let loadFailed = false;
let newestSync = 0;

/**
 * Calling this is what advances `session`. Profiles are compared by identity, so a replaced
 * profile gets a new `sessionKey` even if its fields are equal.
 */
function hiringAttendanceContext(): HiringAttendanceContext {
  const { profile } = state;
  if (profile !== seenProfile) session++;
  seenProfile = profile;
  const isManager = Boolean(profile?.role) && profile?.role !== "employee" && !profile?.read_only_admin;
  // The new hiring screen asks these questions itself.
  const onNewHiring = state.route === "hiring" || location.hash.split("?")[0] === "#hiring";
  const enabled = isManager && !state.bootHalted && !state.portalMode && !looksThroughAnotherPerson() && !onNewHiring;
  // The key must not depend on order: names are sorted, and lists are sorted as copies, so cities
  // `["b","a"]` and `["a","b"]` give the same `scopeKey` and the profile stays untouched.
  const rights = Object.entries(profile ?? {})
    .filter(([name]) => RIGHTS.test(name))
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => [name, Array.isArray(value) ? [...value].sort() : value]);
  const city = globals.currentCity();
  return {
    enabled,
    mode: "ordinary",
    actorPrincipal: profile?.actorRef,
    sessionKey: `attendance:${session}`,
    scopeKey: JSON.stringify(rights),
    city: city && city !== "all" ? city : null,
    permissionsFresh: enabled && !wokeUnconfirmed && !globals.liveResumeAuthRequired,
  };
}

const hiringAttendanceBridge = Object.freeze({
  contractReady: true,
  context: hiringAttendanceContext,
  safeToOpen: hiringAttendanceSafeToOpen,
  panelHost: hiringAttendancePanelHost,
  request(url: string, { body, ...options }: Omit<RequestInit, "body"> & { body?: unknown } = {}) {
    // A missing body adds neither a body nor headers. With one, the JSON header set takes the
    // place of the caller's headers, because it is spread after the options.
    const json =
      body === undefined ? {} : { body: JSON.stringify(body), headers: { "Content-Type": "application/json" } };
    return globals.fetchWithTimeout(
      url,
      { ...options, ...json, cache: "no-store", credentials: "same-origin" },
      REQUEST_LIMIT_MS,
    );
  },
  subscribe: (refresh: (event: Event) => void) => addEventListener("tarkel:hiring-data-changed", refresh),
  publish: (change: object) =>
    Reflect.get(globalThis, "TarkelHiringSync")?.publish({ ...change, action: "ordinary-attendance" }),
  notify: (message: string) => globals.showToast(message, "warn"),
});

async function loadService(): Promise<HiringAttendance | undefined> {
  try {
    if (!globalThis.TarkelHiringAttendance) await door.ensure(ENTRY);
    // A load that resolves without publishing the module ends in the same failure as one that
    // rejects.
    if (!globalThis.TarkelHiringAttendance) throw new Error(NOT_READY);
    return globalThis.TarkelHiringAttendance;
  } catch (error) {
    console.warn("Контроль результатов собеседований: модуль не загрузился", error);
    return undefined;
  }
}

function renderHiringAttendanceLoadError(): void {
  // The context is read afresh, so the message is not drawn for someone for whom the service is
  // switched off by now.
  const host = loadFailed && hiringAttendanceContext().enabled ? hiringAttendancePanelHost() : null;
  if (!host) return;
  host.innerHTML = html`<p role="status">Контроль результатов собеседований не загрузился. Отметки не отправлялись.</p>
    <button type="button" class="btn">Повторить</button>`.markup;
  host.querySelector("button")?.addEventListener("click", () => syncHiringAttendanceService());
}

async function sync(options: object): Promise<unknown> {
  const ticket = ++newestSync;
  const before = hiringAttendanceContext();
  // Under unconfirmed rights a bound service may redraw but not refresh, and an unbound one is not
  // loaded.
  if (!before.permissionsFresh) return service?.render();
  if (service) return service.refresh(options);
  if (!door.has(ENTRY) && !globalThis.TarkelHiringAttendance) return;

  const module = await loadService();
  const after = hiringAttendanceContext();
  // Only the newest sync may act, even on a failure. If two triggers share one load, the first
  // returns here and the second binds, so `bind` runs once.
  if (ticket !== newestSync || after.sessionKey !== before.sessionKey) return;
  if (!module) {
    // The flag stays set until a load succeeds, so a row of failures gives one toast, while the
    // retry button is drawn each time.
    if (!loadFailed)
      globals.showToast("Контроль результатов найма не загрузился. Повторите на вкладке «Найм».", "warn");
    loadFailed = true;
    return renderHiringAttendanceLoadError();
  }
  // Rights can change during the load without a new session. Nothing is bound then, and a later
  // trigger starts over.
  if (!after.permissionsFresh || after.scopeKey !== before.scopeKey) return;
  module.bind(hiringAttendanceBridge);
  service = module;
  loadFailed = false;
  // Takes the failure message and its button away before the service's first refresh.
  for (const host of attendanceHosts()) host.replaceChildren();
  return module.refresh();
}

async function syncHiringAttendanceService(options: { reuseFresh?: boolean } = {}): Promise<void> {
  await sync(options).catch((error) => console.warn("[hiring] attendance sync failed", error));
}

/**
 * Only `false` lifts the doubt left by a long absence; `true` leaves it in place. The sync then
 * acts on the result.
 */
function hiringAttendanceAuthChanged(required: boolean): void {
  if (!required) wokeUnconfirmed = false;
  syncHiringAttendanceService();
}

function onVisibilityChange(): void {
  if (document.hidden) {
    hiddenAt = Date.now();
    return;
  }
  // After 130 s in the background the limit of 120 s is passed, and refreshes stop until
  // `hiringAttendanceAuthChanged(false)`. The zero check covers a visible event with no recorded
  // hiding before it.
  if (hiddenAt && Date.now() - hiddenAt > STALE_AFTER_HIDDEN_MS) wokeUnconfirmed = true;
  hiddenAt = 0;
  syncHiringAttendanceService();
}

/** A question that waited while a field had the focus is offered once the field is left. */
function onFocusOut({ target, relatedTarget }: FocusEvent): void {
  if (!service || isInsideAttendance(target) || isInsideAttendance(relatedTarget)) return;
  // The focus is looked at once more in the microtask, and nothing is redrawn if it is inside
  // attendance by then.
  queueMicrotask(() => isInsideAttendance(document.activeElement) || service?.render());
}

export function watchHiringAttendance(): void {
  addEventListener("hashchange", () => syncHiringAttendanceService({ reuseFresh: true }));
  for (const event of ["focus", "pageshow", "tarkel:city-changed"]) {
    addEventListener(event, () => syncHiringAttendanceService());
  }
  // Before the live refresh's own listener, so that no question is asked under rights that nobody has confirmed.
  document.addEventListener("visibilitychange", onVisibilityChange, true);
  document.addEventListener("focusout", onFocusOut);
}

expose({
  hiringAttendanceIsBound: () => service !== undefined,
  hiringAttendanceContext,
  hiringAttendancePanelHost,
  hiringAttendanceSafeToOpen,
  renderHiringAttendanceLoadError,
  syncHiringAttendanceService,
  hiringAttendanceAuthChanged,
});
