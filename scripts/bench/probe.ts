// Runs inside the measured page, before its own scripts. It only watches, until the benchmark takes the ticks over.
import { sleep } from "../../lib/async";
import { globals } from "../../lib/globals";
import { screensProbe, takeCabinetTicksOver } from "./screens-probe";

export type Probe = typeof probe;

const TAKINGS = 'body:not(.booting) #betaList [data-field="revenue"]:enabled:not([readonly])';
const CHECK_BUTTON = "body:not(.booting) [data-portal-view]:not([hidden]) [data-check-add]";
/** The Event Timing API reports nothing faster than this. */
const FASTEST_REPORTED_MS = 16;

const afterFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
const dayCanBeEdited = () => document.querySelector(TAKINGS) !== null;
/** On a repeat visit the device's draft is on screen first. Only the server's day has an id. */
const dayIsConfirmed = () => dayCanBeEdited() && Boolean(globals.state.dayId);
const checkCanBeEntered = () => document.querySelector(CHECK_BUTTON) !== null;

/** The time from the navigation until the first frame that passes the test is drawn and the page takes a new task. */
function firstFrame(passes: () => boolean): Promise<number> {
  return new Promise((resolve) => {
    const look = () => (passes() ? setTimeout(() => resolve(performance.now())) : requestAnimationFrame(look));
    requestAnimationFrame(look);
  });
}

function middleOf(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

async function until(passes: () => boolean): Promise<void> {
  while (!passes()) await sleep(50);
}

const opening = location.hash ? [dayCanBeEdited, dayIsConfirmed].map(firstFrame) : [firstFrame(checkCanBeEntered)];
let waitingRowMs: Promise<number> | undefined;
const slowestOfKey = new Map<unknown, number>();
let keysPressed = 0;
let liveTick = async (): Promise<unknown> => undefined;

const probe = {
  ...screensProbe,

  async opened() {
    const [editableMs = Number.NaN, confirmedMs = editableMs] = await Promise.all(opening);
    return { startedAt: performance.timeOrigin, editableMs, confirmedMs };
  },

  untilWorkerInstalled: () => until(() => navigator.serviceWorker.controller?.state === "activated"),

  /** Where to click for the takings of that card. */
  async takingsPoint(card: number) {
    const field = document.querySelectorAll(TAKINGS)[card];
    if (!field) throw new Error(`no card ${card}`);
    field.scrollIntoView({ block: "center", behavior: "instant" });
    await afterFrame();
    return middleOf(field);
  },

  /** Opens the list of checks and, over it, the dialog with 500 in it. Answers where «Пробить» is. */
  async prepareCheck() {
    for (const control of ['[data-portal-tab="checks"]', "#checkAddBtn", '#checkDialog[open] [data-quick="500"]']) {
      await until(() => document.querySelector(control) !== null);
      document.querySelector<HTMLElement>(control)?.click();
      await sleep(1000);
    }
    const submit = document.getElementById("checkSubmit");
    if (!submit) throw new Error("no check dialog");
    submit.addEventListener(
      "click",
      ({ timeStamp }) => {
        waitingRowMs = firstFrame(() => document.querySelector(".own-check.is-waiting") !== null).then(
          (at) => at - timeStamp,
        );
      },
      { once: true },
    );
    return middleOf(submit);
  },

  async untilWaitingRow(): Promise<number> {
    if (!waitingRowMs) throw new Error("«Пробить» was not pressed");
    return waitingRowMs;
  },

  isInTakings: (card: number) => document.querySelectorAll(TAKINGS)[card] === document.activeElement,

  leaveField: () => document.querySelector<HTMLElement>(":focus")?.blur(),

  watchKeys(): void {
    addEventListener("keydown", () => keysPressed++, { capture: true });
    const options = { type: "event", durationThreshold: FASTEST_REPORTED_MS };
    new PerformanceObserver((list) => {
      for (const entry of list.getEntries()) {
        const key: unknown = Reflect.get(entry, "interactionId");
        if (key && entry.name.startsWith("key")) {
          slowestOfKey.set(key, Math.max(entry.duration, slowestOfKey.get(key) ?? 0));
        }
      }
    }).observe(options);
  },

  /** For every key since `watchKeys`, the time from the press to the paint that followed it. */
  keyTimes(): number[] {
    if (!slowestOfKey.size) throw new Error("the browser reported no key");
    return [...slowestOfKey.values(), ...Array(keysPressed - slowestOfKey.size).fill(FASTEST_REPORTED_MS)];
  },

  /** Silences the app's timer, so that a tick runs only when the benchmark asks for one. */
  async takeTicksOver(): Promise<void> {
    liveTick = globals.state.portalMode ? takeCabinetTicksOver() : globals.liveRefresh.tick;
    globals.liveRefresh.tick = async () => {};
    await liveTick();
  },

  async ticks(count: number): Promise<void> {
    for (let done = 0; done < count; done++) await liveTick();
  },

  /** Runs a tick through to its paint and answers how many elements of the whole page it touched. */
  async watchedTick(): Promise<number> {
    const touched = new Set<Node>();
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) touched.add(target);
    });
    observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
    await liveTick();
    await afterFrame();
    observer.disconnect();
    return touched.size;
  },
};

Reflect.set(globalThis, "benchProbe", probe);
