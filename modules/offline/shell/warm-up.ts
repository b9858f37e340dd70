// Has the service worker fetch the screens that nobody has opened yet, two files at a time and only while the page
// has nothing better to do, so that they open without a network too.
import { isThriftyLine } from "../outbox/retry";
import { host, OFFLINE } from "../outbox/state";
import { askForBatch } from "./batch";

const FIRST_WAIT_MS = 1500;
const WHILE_BUSY_MS = 2000;
const AFTER_FAILURE_MS = 30_000;
const IDLE_PATIENCE_MS = 3000;
/** Somebody who types needs the processor, and the line for the saves. */
const AFTER_KEY_MS = 2000;
const MOST_FAILURES = 3;

/** The build that this page is of. Its worker names its cache after it. */
const STATIC_VERSION = document.querySelector('meta[name="tarkel-build"]')?.getAttribute("content") ?? "";

let isScheduled = false;
let isRunning = false;
let failures = 0;
let cursor = 0;
let typedAt = Number.NEGATIVE_INFINITY;

function markReady(): void {
  if (OFFLINE.offlineUiReady) return;
  OFFLINE.offlineUiReady = true;
  dispatchEvent(new Event("tarkel:offline-ui-ready"));
}

function scheduleOfflineScreens(delay: number): void {
  if (OFFLINE.offlineUiReady || isScheduled || isRunning || failures >= MOST_FAILURES) return;
  isScheduled = true;
  setTimeout(() => {
    isScheduled = false;
    if ("requestIdleCallback" in globalThis) requestIdleCallback(prepareOfflineScreens, { timeout: IDLE_PATIENCE_MS });
    else void prepareOfflineScreens();
  }, delay);
}

/** Answers with the wait until the next batch; with nothing where only a change of circumstances can help. */
async function runBatch(): Promise<number | undefined> {
  const registration = await navigator.serviceWorker.getRegistration();
  const worker = registration?.waiting ?? registration?.active ?? navigator.serviceWorker.controller;
  if (!worker) return undefined;
  const isPhotographer = host().getState().profile?.role === "employee";
  const batch = await askForBatch(worker, STATIC_VERSION, cursor, isPhotographer);
  failures = batch?.ok ? 0 : failures + 1;
  // A worker that a busy device kept from answering in time answers later.
  if (!batch?.ok) return AFTER_FAILURE_MS;
  cursor = batch.nextCursor;
  if (batch.done) markReady();
  return 1;
}

async function prepareOfflineScreens(): Promise<void> {
  const { profile, bootHalted } = host().getState();
  if (isRunning || OFFLINE.offlineUiReady || OFFLINE.paused || !profile?.role || bootHalted) return;
  if (!navigator.onLine || document.hidden || isThriftyLine()) return;
  const isTyping = performance.now() - typedAt < AFTER_KEY_MS;
  if (isTyping || OFFLINE.syncing || document.body.matches(".booting, .is-booting"))
    return scheduleOfflineScreens(WHILE_BUSY_MS);
  isRunning = true;
  const wait = await runBatch().catch(() => undefined);
  isRunning = false;
  if (wait !== undefined) scheduleOfflineScreens(wait);
}

function noteKey(): void {
  typedAt = performance.now();
}

function resume(): void {
  failures = 0;
  scheduleOfflineScreens(FIRST_WAIT_MS);
}

function resumeWithNewWorkers(registration: ServiceWorkerRegistration): void {
  function follow(): void {
    registration.installing?.addEventListener("statechange", resume);
    resume();
  }
  registration.addEventListener("updatefound", follow);
  follow();
}

export function startWarmUp(): void {
  // The Android app carries its files with it.
  if (globalThis.TarkelNativeShell?.bundled) return void markReady();
  if (!STATIC_VERSION || !navigator.serviceWorker) return;
  resume();
  navigator.serviceWorker.addEventListener("controllerchange", resume);
  void navigator.serviceWorker.ready.then(resumeWithNewWorkers);
  addEventListener("online", resume);
  addEventListener("input", noteKey, true);
  document.addEventListener("visibilitychange", () => document.hidden || resume());
  Reflect.get(navigator, "connection")?.addEventListener?.("change", resume);
}
