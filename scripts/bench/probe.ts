// Runs inside the measured page, before its own scripts. It only watches, until the benchmark takes the ticks over.
import { globals } from "../../lib/globals";

/** The Event Timing API reports nothing faster than this. */
const FASTEST_REPORTED_MS = 16;

const afterFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

function dayCanBeEdited(): boolean {
  const field = 'body:not(.booting) #betaList [data-field="revenue"]:enabled:not([readonly])';
  return document.querySelector(field) !== null;
}

/** On a repeat visit the device's draft is on screen first. Only the server's day has an id. */
function dayIsConfirmed(): boolean {
  return dayCanBeEdited() && Boolean(globals.state.dayId);
}

/** Resolves once the first frame that passes the test has been drawn and the page takes its next task. */
function firstFrame(passes: () => boolean): Promise<{ sinceNavigation: number; epoch: number }> {
  return new Promise((resolve) => {
    const report = () => resolve({ sinceNavigation: performance.now(), epoch: Date.now() });
    const look = () => (passes() ? setTimeout(report) : requestAnimationFrame(look));
    requestAnimationFrame(look);
  });
}

/** The answer lists, for every key pressed since, the time from the press to the paint that followed it. */
function watchKeys(): () => number[] {
  const slowest = new Map<unknown, number>();
  let pressed = 0;
  addEventListener("keydown", () => pressed++, { capture: true });
  const options = { type: "event", durationThreshold: FASTEST_REPORTED_MS };
  new PerformanceObserver((list) => {
    for (const entry of list.getEntries()) {
      const key: unknown = Reflect.get(entry, "interactionId");
      if (key && entry.name.startsWith("key")) slowest.set(key, Math.max(entry.duration, slowest.get(key) ?? 0));
    }
  }).observe(options);
  return () => [...slowest.values(), ...Array(Math.max(0, pressed - slowest.size)).fill(FASTEST_REPORTED_MS)];
}

/** Silences the app's timer, so that a tick runs only when the benchmark asks for one. */
async function takeTicksOver() {
  const { liveSyncTick } = globals;
  globals.liveSyncTick = async () => {};
  await liveSyncTick();
  return {
    tick: liveSyncTick,
    /** Runs a tick through to its paint and answers how many elements of the whole page it touched. */
    async watchedTick(): Promise<number> {
      const touched = new Set<Node>();
      const observer = new MutationObserver((changes) => {
        for (const { target } of changes) touched.add(target);
      });
      observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
      await liveSyncTick();
      await afterFrame();
      observer.disconnect();
      return touched.size;
    },
  };
}

const probe = { editable: firstFrame(dayCanBeEdited), confirmed: firstFrame(dayIsConfirmed), watchKeys, takeTicksOver };
globalThis.benchProbe = probe;

declare global {
  var benchProbe: typeof probe;
}
