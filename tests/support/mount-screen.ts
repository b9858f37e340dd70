// For module tests: a screen with its real markup and host, inside the real page, against the server in this process.
//
//   const { server, toasts, reload } = await mountScreen("summary", "manager");
//   await userEvent.fill(find("[data-note-key]"), "Дождь");
//   server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
//   await reload();
//
// A question is answered by `find("#confirmOkBtn").click()`. What shows without a network is read first, and
// `await TarkelOfflineReads?.whenReadSaved(address)` tells when the device has it; then `setOnline(false)`.
//
// The page's own modules (dialogs, toasts, the offline layer) run, but not its start-up, router or live refresh:
// the test opens, reloads and leaves the screen itself. A second mount in one test is the same device after a reload;
// hand it the first one's `server`. Both clocks stand at TEST_NOW and run on.
import { onTestFinished, vi } from "vitest";
import { commands } from "vitest/browser";
import { createDoor } from "../../app/door/door";
import type { Parcel } from "../../app/door/fetch-entry";
import { createHost } from "../../app/door/host";
import { bindOutbox } from "../../app/startup/pwa";
import type { CityRecord } from "../../contracts/city";
import type { LiveReloadContext } from "../../contracts/live";
import type { SignedInProfile } from "../../contracts/profile";
import type { BuiltEntry, RevealTarget } from "../../contracts/screen";
import { cacheElements } from "../../lib/dom/element-ids";
import { globals } from "../../lib/globals";
import { PAGE_MARK } from "../../lib/living-page";
import { readJsonSafe } from "../../lib/net/api";
import { runLatePage } from "../../lib/net/late-page";
import { isDeviceOnly } from "../../lib/net/silent-line";
import type { TestPage } from "../../scripts/build/test-page";
import { type Fetch, type InProcessServer, startInProcess, TEST_NOW } from "../../server/in-process";
import { setInitialDate } from "../../shell/business-date";
import { askConfirm, bindConfirmDialog } from "../../shell/kit/safety-dialogs/confirm";
import { askDangerAction } from "../../shell/kit/safety-dialogs/danger";
import { askPrompt } from "../../shell/kit/safety-dialogs/prompt";
import "../../shell/kit/steady-press";
import { fetchScoped } from "../../shell/network/requests";
import { lockForObserver } from "../../shell/observer-mode";
import { beginRoute, captureStay, screenOfRead } from "../../shell/on-screen";
import { routeNamedBy } from "../../shell/routing/route-choice";
import { ROUTES } from "../../shell/routing/routes";
import { visits } from "../../shell/routing/visits";
import { demandNamedQuestions, forgetPress, named, noteDone } from "./named-questions";
import { startClock } from "./running-clock";
import "./second-press";
import { demandAllWasTold, noteMessage } from "./told-in-queue";

declare module "vitest/browser" {
  interface BrowserCommands {
    testPage(): Promise<TestPage>;
  }
}

export interface MountOptions {
  /** A server that the test has prepared, or that of an earlier mount. */
  server?: InProcessServer;
  city?: string;
  /** False returns before the first loads have settled, for a test that holds them. */
  settled?: boolean;
}

const ENTRY_PART = "data-entry-part";

const page = await commands.testPage();
let line: Fetch = () => Promise.reject(new TypeError("No screen is mounted"));
let unmount: (() => void) | undefined;

function importSource(path: string) {
  return import(/* @vite-ignore */ `/${path}`);
}

document.body.innerHTML = page.body;
document.getElementById("bootSplash")?.remove();
globalThis.fetch = async (input, init) => {
  if (isDeviceOnly(init?.signal)) throw new TypeError("The request was for the device alone");
  return line(input, init);
};
for (const path of page.sources) await importSource(path);
await runLatePage();
cacheElements(globals.elements);
bindConfirmDialog();
const blankState = structuredClone(globals.state);

/** The parts are marked, so that they can be taken out of the page again. */
async function fetchEntry({ id }: BuiltEntry): Promise<Parcel> {
  const entry = page.entries.find((found) => found.id === id);
  if (!entry) throw new Error(`mountScreen: no entry "${id}"`);
  if (entry.sheet) await importSource(entry.sheet);
  const { default: declared } = await importSource(entry.path);
  const template = Object.assign(document.createElement("template"), { innerHTML: entry.markup });
  for (const part of template.content.children) part.toggleAttribute(ENTRY_PART, true);
  return { markup: template.innerHTML, icons: {}, useSheets() {}, evaluate: () => declared };
}

async function emptyDevice(): Promise<void> {
  await globalThis.TarkelOfflineReads?.forget();
  localStorage.clear();
  sessionStorage.clear();
  for (const { name = "" } of await indexedDB.databases()) {
    const opening = indexedDB.open(name);
    await new Promise((resolve) => opening.addEventListener("success", resolve));
    const database = opening.result;
    for (const store of database.objectStoreNames) database.transaction(store, "readwrite").objectStore(store).clear();
    database.close();
  }
}

async function signIn(server: InProcessServer, login: string, city: string | undefined): Promise<void> {
  const api = server.api(login);
  const { user: profile } = (await api.get<{ user: SignedInProfile }>("/api/me")).body;
  const portalMode = profile.role === "employee";
  const cities = portalMode ? [] : (await api.get<{ cities: CityRecord[] }>("/api/cities")).body.cities;
  line = server.connect(login);
  const summaryCity = city ?? cities[0]?.code ?? "";
  Object.assign(globals.state, structuredClone(blankState), { profile, portalMode, cities, summaryCity });
  globals.state.authenticatedProfileAt = Date.now();
  await lockForObserver();
  globalThis.TarkelOfflineReads?.bind({ state: globals.state, getEpoch: screenOfRead });
  setInitialDate();
  const offline = globalThis.TarkelPWA;
  // As in a new page: not paused, the identity remembered, and what waits on the device on its way.
  if (offline) Object.assign(offline.OFFLINE, { paused: false, hiringOfflineIdentity: null, reminderAuthority: null });
  offline?.startOutbox();
  await offline?.rememberActor();
  void offline?.flushQueue();
}

/** The browser lets go of a page's locks a moment after it, and until then another page takes it for a living tab. */
async function pagesGone(): Promise<void> {
  const isHeld = async () => (await navigator.locks.query()).held?.some(({ name }) => name?.startsWith(PAGE_MARK));
  await vi.waitUntil(async () => !(await isHeld()), { interval: 5 });
}

/** Where people's sums are changed in lists. */
const PAY_SCREENS = /^(today|regional|payroll|portal)\b/;

/** `name` is a fragment ("summary", "analysis?tab=hiring") or the id of an entry without a route ("receipts"). */
export async function mountScreen(name: string, login: string, options: MountOptions = {}) {
  if (unmount) {
    unmount();
    await pagesGone();
  } else await startTest(options.server);
  const { state, elements } = globals;
  const server = options.server ?? startInProcess();
  await signIn(server, login, options.city);

  const life = new AbortController();
  const toasts: string[] = [];
  const { showToast } = globals;
  const toast: typeof showToast = (message, kind) => {
    // What a page that is gone still waits for would be told in the next test.
    if (life.signal.aborted) return;
    toasts.push(message);
    if (PAY_SCREENS.test(name)) noteDone(message, kind);
    noteMessage(message, navigator.onLine && !server.switches.requests().some(({ struck }) => struck));
    showToast(message, kind);
  };
  const host = createHost({
    state,
    transport: { request: fetchScoped, readJsonSafe },
    signal: life.signal,
    toast,
    confirm: named(askConfirm),
    prompt: askPrompt,
    danger: named(askDangerAction),
    capture: captureStay,
    selectCity,
    navigate: (fragment) => open(fragment),
    reveal: async (route: string, target: RevealTarget) => (await open(route)) && visits.reveal(target),
    load: (id): Promise<boolean> => door.load(id),
  });
  const entries = page.entries.map(({ id, area, lists }) => ({ id, area, scripts: [], sheets: [], ...lists }));
  const door = createDoor({ entries, fetchEntry, host, elements });
  Object.assign(globalThis, { ...door.names, screenOf: door.screenOf, showToast: toast });
  bindOutbox(toast);

  async function open(fragment: string, settled = true): Promise<boolean> {
    forgetPress();
    const route = routeNamedBy(fragment);
    const entry = door.entryOf(route);
    if (entry) await door.ensure(entry);
    if (!(await visits.mayLeave({ reason: "route", isWanted: () => true }))) return false;
    beginRoute();
    state.route = route;
    const screen = door.screenOf(route);
    for (const part of document.querySelectorAll<HTMLElement>("[data-route-page]")) {
      part.hidden = part.dataset.routePage !== ROUTES[route]?.page;
      part.ariaHidden = String(part.hidden);
    }
    const loads = screen ? visits.begin(screen, route, fragment) : [visits.end()];
    if (settled) await Promise.all(loads);
    return true;
  }

  async function selectCity(code: string): Promise<boolean> {
    forgetPress();
    if (!(await visits.mayLeave({ reason: "city", isWanted: () => true }))) return false;
    state.summaryCity = code;
    dispatchEvent(new CustomEvent("tarkel:city-changed", { detail: { city: code } }));
    visits.cityChanged();
    return true;
  }

  unmount = () => {
    visits.end();
    life.abort();
    globalThis.TarkelPWA?.pauseAccess();
    Object.assign(globalThis, { showToast });
    for (const dialog of document.querySelectorAll("dialog")) dialog.close();
    for (const part of document.querySelectorAll(`[${ENTRY_PART}]`)) part.remove();
  };

  const isRouteless = entries.some(({ id, routes }) => id === name && !routes);
  if (isRouteless) await door.ensure(name);
  else await open(name, options.settled);

  return {
    server,
    host,
    /** Every message shown since the mount, oldest first. */
    toasts,
    open,
    selectCity,
    screen: visits.openScreen,
    /** One quiet reload, as after a moved cursor. */
    async reload(context: Partial<LiveReloadContext> = {}): Promise<unknown> {
      const usual = { moved: true, due: false, cursorPrimed: false, probe: false, canContinue: () => true };
      return visits.openScreen()?.reload?.({ ...usual, ...context });
    },
    /** Takes the network away, or gives it back, as the browser would report it. */
    setOnline(online: boolean): void {
      vi.spyOn(navigator, "onLine", "get").mockReturnValue(online);
      line = online ? server.connect(login) : () => Promise.reject(new TypeError("Failed to fetch"));
      dispatchEvent(new Event(online ? "online" : "offline"));
    },
  };
}

async function startTest(server: InProcessServer | undefined): Promise<void> {
  onTestFinished(() => {
    unmount?.();
    unmount = undefined;
    // The server's clock jumps with the page's: a late read would meet an expired session and leave for the sign-in.
    line = () => Promise.reject(new TypeError("No screen is mounted"));
    vi.useRealTimers();
    demandAllWasTold();
    demandNamedQuestions();
  });
  // A server that the test has prepared goes by the page's clock, and would jump with it.
  const serverTime = server?.world.now();
  if (!vi.isFakeTimers()) startClock(TEST_NOW);
  if (serverTime) server?.switches.setClock(serverTime);
  await emptyDevice();
}
