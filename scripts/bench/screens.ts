// Every screen that a person may open: how long it takes, what a tick costs that finds nothing new, and what stays
// in memory when all of them are visited again and again.
import { sleep } from "../../lib/async";
import { type Device, type Login, openDevice, type Tab } from "./device";
import { median, memory, metric, open, setSpeed } from "./measures";

const ROUNDS = 10;
/** The two in which the openings are timed; then everything has been seen that a first visit leaves behind. */
const TIMED_ROUNDS = 2;
/** A screen whose changes move no cursor is read again by the clock. */
const CLOCK_GAP_MS = 3600;
/** Enough on a fast line. */
const SHORT_STILL_MS = 100;

export interface ScreenTimes {
  name: string;
  firstMs: number;
  againMs: number;
  tick?: { touched: number; ms: number };
}

type Memory = Awaited<ReturnType<typeof memory>>;

interface Screens {
  times: ScreenTimes[];
  /** After the first round of visits, in the middle and after the last. */
  memory: Memory[];
}

/** The started app on a later day: every screen's files are on the device, and the server has made up its history. */
export async function openApp(device: Device, login: Login): Promise<Tab> {
  await device.warmServer();
  device.line.makeFast();
  const { tab } = await open(device, login === "photographer" ? "" : "#today");
  await setSpeed(device, tab, true);
  await tab.ask("untilFilesKept");
  await tab.ask("takeTicksOver");
  return tab;
}

export async function unchangedTick(device: Device, tab: Tab) {
  device.moveCursor();
  const before = await metric(tab, "TaskDuration");
  const touched = await tab.ask("watchedTick");
  return { touched, ms: ((await metric(tab, "TaskDuration")) - before) * 1000 };
}

/** The second tick of a visit: the first may still show what has come since the screen was opened. */
async function settledTick(device: Device, tab: Tab) {
  await unchangedTick(device, tab);
  if (await tab.ask("goesByClock")) await sleep(CLOCK_GAP_MS);
  return unchangedTick(device, tab);
}

/** Managers see a part of the owner's screens, so only their openings are timed. */
export async function measureScreens(dist: string, login: Login, chosen: readonly string[]): Promise<Screens> {
  const device = await openDevice(dist, login);
  const isWhole = login !== "manager";
  try {
    const tab = await openApp(device, login);
    await setSpeed(device, tab, false);
    const names = (await tab.ask("screens")).filter((name) => !chosen.length || chosen.includes(name));
    const firstMs = new Map<string, number>();
    for (const name of names) firstMs.set(name, await tab.ask("openScreen", name));
    const times: ScreenTimes[] = [];
    for (const name of names) {
      const againMs = await tab.ask("openScreen", name);
      const tick = isWhole ? await settledTick(device, tab) : undefined;
      times.push({ name: `${login}: ${name}`, firstMs: firstMs.get(name) ?? Number.NaN, againMs, tick });
    }
    if (!isWhole || chosen.length) return { times, memory: [] };

    await setSpeed(device, tab, true);
    const samples = [await memory(tab)];
    for (let round = TIMED_ROUNDS + 1; round <= ROUNDS; round++) {
      for (const name of names) await tab.ask("openScreen", name, SHORT_STILL_MS);
      if (round % 4 === 2) samples.push(await memory(tab));
    }
    return { times, memory: samples };
  } finally {
    await device.close();
  }
}

/** "312 / 1840 ms (owner: summary)" */
export function medianAndWorst(times: readonly ScreenTimes[], figureOf: (time: ScreenTimes) => number | undefined) {
  const known = times.flatMap((time) => {
    const figure = figureOf(time);
    return figure === undefined ? [] : { name: time.name, figure };
  });
  const [worst] = known.toSorted((one, other) => other.figure - one.figure);
  return `${Math.round(median(known.map(({ figure }) => figure)))} / ${Math.round(worst?.figure ?? 0)} (${worst?.name})`;
}
