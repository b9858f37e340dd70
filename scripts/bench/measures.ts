import { sleep } from "../../lib/async";
import { type Device, LATENCY_MS, liftThrottles, type Tab } from "./device";

const TAKINGS = '#betaList [data-field="revenue"]';
const TYPED_ROWS = 5;
const KEY_GAP_MS = 180;
/** Long enough for a row's save to leave, so that its answer and the read after it meet the next row's keys. */
const ROW_GAP_MS = 700;
const CHECK_GAP_MS = 1000;
const WATCHED_TICKS = 5;
/** The cursor, the checks and the day. */
const READS_OF_TICK = 3;
const TICKS_IN_HOUR = 3000;

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return ((sorted[Math.floor(middle)] ?? Number.NaN) + (sorted[Math.ceil(middle)] ?? Number.NaN)) / 2;
}

async function metric({ devtools }: Tab, name: string): Promise<number> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  return metrics.find((known) => known.name === name)?.value ?? Number.NaN;
}

async function untilSaved({ day }: Device, amount: number): Promise<void> {
  for (const deadline = Date.now() + 15_000; Date.now() < deadline; await sleep(50)) {
    if (day.shifts.some(({ fields }) => fields.revenue === amount)) return;
  }
  throw new Error(`bench: the typed takings ${amount} never reached the server`);
}

/** Opens the workday in a new tab, and makes sure that it works by typing there and finding the sum saved. */
export async function visit(device: Device, amount: number) {
  const tab = await device.openTab();
  const { page } = tab;
  await page.goto("/#today", { waitUntil: "commit" });
  const { sinceNavigation: ms, epoch } = await page.evaluate(() => benchProbe.editable);
  const { sinceNavigation: confirmedMs } = await page.evaluate(() => benchProbe.confirmed);
  const answers = device.traffic(epoch - ms, epoch);
  await page.locator(TAKINGS).first().fill(String(amount));
  await untilSaved(device, amount);
  const pageMs = await page.evaluate(() =>
    Reflect.get(performance.getEntriesByType("navigation")[0] ?? {}, "responseEnd"),
  );
  if (!(pageMs >= LATENCY_MS)) throw new Error(`bench: the page came in ${pageMs} ms, past the throttle`);
  return {
    tab,
    ms,
    confirmedMs,
    requests: answers.length,
    kilobytes: answers.reduce((sum, bytes) => sum + bytes, 0) / 1000,
  };
}

/** Leaves the device as a person would: with the service worker installed and the tab closed. */
export async function leave(device: Device, { page }: Tab): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === "activated");
  await device.slowWorkerDown();
  await page.close();
}

/** Six digits into each of several rows, with the app's own ticks and saves running and a check every second. */
export async function typing(device: Device, { page }: Tab) {
  const keys = await page.evaluateHandle(() => benchProbe.watchKeys());
  const checks = setInterval(device.deliverCheck, CHECK_GAP_MS);
  const amounts = Array.from({ length: TYPED_ROWS }, (_unused, row) => 123_450 + row);
  try {
    for (const [row, amount] of amounts.entries()) {
      await page
        .locator(TAKINGS)
        .nth(row + 1)
        .click();
      await sleep(KEY_GAP_MS);
      // A finger does not wait for the page to finish with the key before.
      const presses = [...String(amount)].map((digit, place) =>
        sleep(place * KEY_GAP_MS).then(() => page.keyboard.press(digit)),
      );
      await Promise.all(presses);
      await sleep(ROW_GAP_MS);
    }
  } finally {
    clearInterval(checks);
  }
  for (const amount of amounts) await untilSaved(device, amount);
  const times = await keys.evaluate((read) => read());
  await page.locator(`${TAKINGS}:focus`).blur();
  return { median: median(times), worst: Math.max(...times) };
}

/** The main thread's time for a tick that reads the whole day, from its first request to its paint. */
export async function ticks(device: Device, tab: Tab) {
  // The save badge and the colleagues' toasts of the typing before have to run out first.
  await sleep(3000);
  const live = await tab.page.evaluateHandle(() => benchProbe.takeTicksOver());

  async function cost(prepare: () => void) {
    const samples = [];
    for (let count = 0; count < WATCHED_TICKS; count++) {
      prepare();
      const before = await metric(tab, "TaskDuration");
      const start = Date.now();
      const touched = await live.evaluate(({ watchedTick }) => watchedTick());
      if (device.traffic(start, Date.now()).length < READS_OF_TICK) throw new Error("bench: a tick read no day");
      samples.push({ touched, ms: ((await metric(tab, "TaskDuration")) - before) * 1000 });
    }
    return { ms: median(samples.map(({ ms }) => ms)), touched: median(samples.map(({ touched }) => touched)) };
  }

  return { unchanged: await cost(device.moveCursor), changed: await cost(device.deliverCheck), live };
}

async function memory(tab: Tab) {
  await tab.devtools.send("HeapProfiler.collectGarbage");
  return {
    megabytes: (await metric(tab, "JSHeapUsedSize")) / 1e6,
    nodes: await metric(tab, "Nodes"),
    listeners: await metric(tab, "JSEventListeners"),
  };
}

/** An hour's ticks back to back and unthrottled. As by the clock, every third reads the day; a check comes every 18 s. */
export async function hour(device: Device, tab: Tab, live: Awaited<ReturnType<typeof ticks>>["live"]) {
  await liftThrottles(tab);
  const samples = [await memory(tab)];
  const rounds = TICKS_IN_HOUR / 3;
  for (let round = 1; round <= rounds; round++) {
    if (round % 5) device.moveCursor();
    else device.deliverCheck();
    await live.evaluate(({ tick }) => tick().then(tick).then(tick));
    if (round % (rounds / 2) === 0) samples.push(await memory(tab));
  }
  return samples;
}
