import { sleep } from "../../lib/async";
import { CPU_SLOWDOWN, type Device, type Tab } from "./device";
import { heldMemory, metrics } from "./memory";

const TYPED_ROWS = 5;
const KEY_GAP_MS = 180;
/** From the click into a field to the first key. */
const REACH_MS = 400;
/** Long enough for a row's save to leave, so that its answer and the read after it meet the next row's keys. */
const ROW_GAP_MS = 700;
const CHECK_GAP_MS = 1000;
/** For what is still under way to end: a start, a save badge, a flash. */
const REST_MS = 3000;
/** For the answer to the last write, or the next visit would begin by sending it again. */
const ANSWER_MS = 1000;
const WATCHED_TICKS = 11;
const TICKS_IN_HOUR = 3000;

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return ((sorted[Math.floor(middle)] ?? Number.NaN) + (sorted[Math.ceil(middle)] ?? Number.NaN)) / 2;
}

export async function metric({ send }: Tab, name: string): Promise<number> {
  return (await metrics(send))(name);
}

/** Preparations at full speed, measures on the slow device and line. */
export async function setSpeed({ line }: Device, { send }: Tab, isFast: boolean): Promise<void> {
  line.makeFast(isFast);
  await send("Emulation.setCPUThrottlingRate", { rate: isFast ? 1 : CPU_SLOWDOWN });
}

async function untilServer(holds: () => boolean, what: string): Promise<void> {
  for (const deadline = Date.now() + 15_000; Date.now() < deadline; await sleep(50)) if (holds()) return;
  throw new Error(`bench: ${what} never reached the server`);
}

function untilSaved({ day }: Device, amount: number): Promise<void> {
  return untilServer(() => day.shifts.some(({ fields }) => fields.revenue === amount), `the typed takings ${amount}`);
}

async function click(send: Tab["send"], point: { x: number; y: number }): Promise<void> {
  for (const type of ["mousePressed", "mouseReleased"]) {
    await send("Input.dispatchMouseEvent", { type, ...point, button: "left", clickCount: 1 });
  }
}

async function typeTakings({ send, ask }: Tab, card: number, amount: number): Promise<void> {
  // The duels' banner comes late and can move the card from under the pointer.
  for (let tries = 1; !(await ask("isInTakings", card)); tries++) {
    if (tries > 3) throw new Error(`bench: card ${card} does not take the click`);
    await click(send, await ask("takingsPoint", card));
  }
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

/** `prepare` runs in the empty tab. */
export async function open(device: Device, fragment: string, prepare?: (tab: Tab) => Promise<void>) {
  const tab = await device.openTab();
  await sleep(REST_MS);
  await prepare?.(tab);
  await tab.send("Page.navigate", { url: `${device.line.url}/${fragment}` });
  const { startedAt, editableMs, confirmedMs } = await tab.ask("opened");
  const { paths, bytes, files } = device.line.traffic(startedAt, startedAt + editableMs);
  await sleep(REST_MS);
  return { tab, beganAt: startedAt, editableMs, confirmedMs, requests: paths.length, kilobytes: bytes / 1000, files };
}

/** Opens the workday in a new tab, and makes sure that it works by typing there and finding the sum saved. */
export async function visit(device: Device, amount: number) {
  const opened = await open(device, "#today");
  await typeTakings(opened.tab, 0, amount);
  await untilSaved(device, amount);
  return opened;
}

/** Opens the cabinet in a new tab, enters a check there and finds it saved. */
export async function cabinetVisit(device: Device) {
  const opened = await open(device, "");
  const { send, ask } = opened.tab;
  const before = device.day.checks.length;
  await click(send, await ask("prepareCheck"));
  const waitingRowMs = await ask("untilWaitingRow");
  await untilServer(() => device.day.checks.length === before + 1, "the check");
  return { ...opened, waitingRowMs };
}

/** Leaves the device as a person would: the service worker installed and asleep, the tab closed. */
export async function leave({ send, ask, close }: Tab): Promise<void> {
  await ask("untilWorkerInstalled");
  await sleep(ANSWER_MS);
  await send("ServiceWorker.enable");
  await send("Page.navigate", { url: "about:blank" });
  await send("ServiceWorker.stopAllWorkers");
  // The browser slows a tab by keeping its thread busy, and goes on with that when the tab has gone.
  await send("Emulation.setCPUThrottlingRate", { rate: 1 });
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

/**
 * The main thread's time for a tick that reads the whole day, from its first request to its paint, less what the page
 * does in as long without one.
 */
export async function ticks(device: Device, tab: Tab) {
  // The browser still fetches the other screens' files, which is no part of a tick. The line stays as it is:
  // what is on its way would be overtaken.
  await tab.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  await tab.ask("untilFilesKept");
  await tab.send("Emulation.setCPUThrottlingRate", { rate: CPU_SLOWDOWN });
  await sleep(REST_MS);
  await tab.ask("takeTicksOver");

  async function spent(work: () => Promise<unknown>): Promise<number> {
    const before = await metric(tab, "TaskDuration");
    await work();
    return ((await metric(tab, "TaskDuration")) - before) * 1000;
  }

  async function cost(prepare: () => void) {
    const samples: { touched: number; ms: number; idleMs: number }[] = [];
    for (let count = 0; count < WATCHED_TICKS; count++) {
      prepare();
      const start = Date.now();
      let touched = 0;
      const ms = await spent(async () => {
        touched = await tab.ask("watchedTick");
      });
      const { paths } = device.line.traffic(start, Date.now());
      if (!paths.some((path) => path.startsWith("/api/work-day?"))) throw new Error("bench: a tick read no day");
      // On this line a tick takes over half a second, in which the chat and others have their own timers.
      const idleMs = await spent(() => sleep(Date.now() - start));
      samples.push({ touched, ms, idleMs });
    }
    const middle = (pick: (sample: (typeof samples)[0]) => number) => median(samples.map(pick));
    return { ms: middle(({ ms }) => ms) - middle(({ idleMs }) => idleMs), touched: middle(({ touched }) => touched) };
  }

  return { unchanged: await cost(device.moveCursor), changed: await cost(device.deliverCheck) };
}

export async function memory({ send }: Tab) {
  await sleep(REST_MS);
  return heldMemory(send);
}

/** An hour's ticks back to back and unthrottled. As by the clock, every third reads the day; a check comes every 18 s. */
export async function hour(device: Device, tab: Tab) {
  await setSpeed(device, tab, true);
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
