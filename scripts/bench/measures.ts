import { sleep } from "../../lib/async";
import { asNumber, asRecords } from "../../lib/parse";
import type { Device, Tab } from "./device";

const TYPED_ROWS = 5;
const KEY_GAP_MS = 180;
/** From the click into a field to the first key. */
const REACH_MS = 400;
/** Long enough for a row's save to leave, so that its answer and the read after it meet the next row's keys. */
const ROW_GAP_MS = 700;
const CHECK_GAP_MS = 1000;
/** For what is still under way to end: a start, a save badge, a flash. */
const REST_MS = 3000;
const WATCHED_TICKS = 5;
const TICKS_IN_HOUR = 3000;

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return ((sorted[Math.floor(middle)] ?? Number.NaN) + (sorted[Math.ceil(middle)] ?? Number.NaN)) / 2;
}

async function metric({ send }: Tab, name: string): Promise<number> {
  await send("Performance.enable");
  const { metrics } = await send("Performance.getMetrics");
  return asNumber(asRecords(metrics).find((known) => known.name === name)?.value, Number.NaN);
}

async function untilSaved({ day }: Device, amount: number): Promise<void> {
  for (const deadline = Date.now() + 15_000; Date.now() < deadline; await sleep(50)) {
    if (day.shifts.some(({ fields }) => fields.revenue === amount)) return;
  }
  throw new Error(`bench: the typed takings ${amount} never reached the server`);
}

async function typeTakings({ send, ask }: Tab, card: number, amount: number): Promise<void> {
  const click = { ...(await ask("takingsPoint", card)), button: "left", clickCount: 1 };
  for (const type of ["mousePressed", "mouseReleased"]) await send("Input.dispatchMouseEvent", { type, ...click });
  // A finger does not wait for the page to finish with the key before.
  const presses = [...String(amount)].map(async (digit, place) => {
    const key = { key: digit, code: `Digit${digit}`, windowsVirtualKeyCode: digit.charCodeAt(0) };
    await sleep(REACH_MS + place * KEY_GAP_MS);
    const down = send("Input.dispatchKeyEvent", { type: "keyDown", text: digit, ...key });
    await sleep(KEY_GAP_MS / 2);
    await Promise.all([down, send("Input.dispatchKeyEvent", { type: "keyUp", ...key })]);
  });
  await Promise.all(presses);
}

/** Opens the workday in a new tab, and makes sure that it works by typing there and finding the sum saved. */
export async function visit(device: Device, amount: number) {
  const tab = await device.openTab();
  await sleep(REST_MS);
  await tab.send("Page.navigate", { url: `${device.line.url}/#today` });
  const { startedAt, editableMs, confirmedMs } = await tab.ask("opened");
  const { paths, bytes } = device.line.traffic(startedAt, startedAt + editableMs);
  await sleep(REST_MS);
  await typeTakings(tab, 0, amount);
  await untilSaved(device, amount);
  return { tab, editableMs, confirmedMs, requests: paths.length, kilobytes: bytes / 1000 };
}

/** Leaves the device as a person would: the service worker installed and asleep, the tab closed. */
export async function leave({ send, ask, close }: Tab): Promise<void> {
  await ask("untilWorkerInstalled");
  await send("ServiceWorker.enable");
  await send("Page.navigate", { url: "about:blank" });
  await send("ServiceWorker.stopAllWorkers");
  await close();
}

/** Six digits into each of several rows, with the app's own ticks and saves running and a check every second. */
export async function typing(device: Device, tab: Tab) {
  await tab.ask("watchKeys");
  const checks = setInterval(device.deliverCheck, CHECK_GAP_MS);
  const amounts = Array.from({ length: TYPED_ROWS }, (_unused, row) => 123_450 + row);
  try {
    for (const [row, amount] of amounts.entries()) {
      await typeTakings(tab, row + 1, amount);
      await sleep(ROW_GAP_MS);
    }
  } finally {
    clearInterval(checks);
  }
  for (const amount of amounts) await untilSaved(device, amount);
  const times = await tab.ask("keyTimes");
  await tab.ask("leaveField");
  return { median: median(times), worst: Math.max(...times) };
}

/** The main thread's time for a tick that reads the whole day, from its first request to its paint. */
export async function ticks(device: Device, tab: Tab) {
  await sleep(REST_MS);
  await tab.ask("takeTicksOver");

  async function cost(prepare: () => void) {
    const samples = [];
    for (let count = 0; count < WATCHED_TICKS; count++) {
      prepare();
      const [start, before] = [Date.now(), await metric(tab, "TaskDuration")];
      const touched = await tab.ask("watchedTick");
      samples.push({ touched, ms: ((await metric(tab, "TaskDuration")) - before) * 1000 });
      const { paths } = device.line.traffic(start, Date.now());
      if (!paths.some((path) => path.startsWith("/api/work-day?"))) throw new Error("bench: a tick read no day");
    }
    return { ms: median(samples.map(({ ms }) => ms)), touched: median(samples.map(({ touched }) => touched)) };
  }

  return { unchanged: await cost(device.moveCursor), changed: await cost(device.deliverCheck) };
}

async function memory(tab: Tab) {
  await sleep(REST_MS);
  await tab.send("HeapProfiler.collectGarbage");
  return {
    megabytes: (await metric(tab, "JSHeapUsedSize")) / 1e6,
    nodes: await metric(tab, "Nodes"),
    listeners: await metric(tab, "JSEventListeners"),
  };
}

/** An hour's ticks back to back and unthrottled. As by the clock, every third reads the day; a check comes every 18 s. */
export async function hour(device: Device, tab: Tab) {
  device.line.makeFast();
  await tab.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  const samples = [await memory(tab)];
  const rounds = TICKS_IN_HOUR / 3;
  for (let round = 1; round <= rounds; round++) {
    if (round % 5) device.moveCursor();
    else device.deliverCheck();
    await tab.ask("ticks", 3);
    if (round % (rounds / 2) === 0) samples.push(await memory(tab));
  }
  return samples;
}
