// Where the script time goes, by the functions of the sources:
//   npx tsx scripts/bench/profile.ts dist                  a repeat visit to the workday
//   npx tsx scripts/bench/profile.ts dist owner summary    coming back to a screen, and a live tick there that finds nothing new
// The profiler itself slows the page by half, so only the shares count. "(program)" is all that is no script: layout,
// painting, parsing, and waiting.
import { readFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { asRecord } from "../../lib/parse";
import { type Login, openDevice, type Tab } from "./device";
import { leave, open, setSpeed, visit } from "./measures";
import { openApp, unchangedTick } from "./screens";

interface ProfileNode {
  id: number;
  callFrame: { functionName: string; url: string; lineNumber: number; columnNumber: number };
  children?: number[];
}

/**
 * `samples` holds node ids, and `timeDeltas` the microseconds that go with the sample at the same
 * index.
 */
interface Profile {
  startTime: number;
  nodes: ProfileNode[];
  samples: number[];
  timeDeltas: number[];
}

/**
 * Also the divisor in `add`: the printed figures are means only if `count` runs this many times
 * for each title.
 */
const TIMES = 4;
const SHOWN = 40;
const [dist = "dist", login, screen] = process.argv.slice(2);
const maps = new Map<string, SourceMap>();

/**
 * Parsed once per file, because `placeOf` asks again for every node of every profile.
 */
function mapOf(file: string): SourceMap {
  const map = maps.get(file) ?? new SourceMap(JSON.parse(readFileSync(`${dist}/assets/js/${file}.map`, "utf8")));
  maps.set(file, map);
  return map;
}

function placeOf({ functionName, url, lineNumber, columnNumber }: ProfileNode["callFrame"]): string {
  const [, file] = /assets\/js\/([^?]+)/.exec(url) ?? [];
  const entry = asRecord(file && mapOf(file).findEntry(lineNumber, columnNumber));
  if (!entry.originalSource) return `${functionName || "(nameless)"} ${url}`;
  return `${entry.name ?? functionName} ${entry.originalSource}:${Number(entry.originalLine) + 1}`;
}

/** Adds up what one kind of work costs, and prints the most expensive functions. */
function createCosts(title: string) {
  const own = new Map<string, number>();
  const whole = new Map<string, number>();

  function add(times: Map<string, number>, place: string, ms: number): void {
    times.set(place, (times.get(place) ?? 0) + ms / TIMES);
  }

  // Adds one profile, up to `lastMs` after its start. The sample that passes the limit is left out
  // with all that follow.
  function count({ nodes, samples, timeDeltas }: Profile, lastMs = Number.POSITIVE_INFINITY): void {
    // Nodes list only their children, so this turns the tree round for the walk from a sample up
    // to the root.
    const parents = new Map(nodes.flatMap((node) => (node.children ?? []).map((child) => [child, node.id] as const)));
    const places = new Map(nodes.map(({ id, callFrame }) => [id, placeOf(callFrame)]));
    let passedMs = 0;
    for (const [index, sample] of samples.entries()) {
      const ms = (timeDeltas[index] ?? 0) / 1000;
      passedMs += ms;
      if (passedMs > lastMs) return;
      add(own, places.get(sample) ?? "", ms);
      // A set, so that recursion counts once: a 1 ms sample in f, called by g, called by f, adds 1
      // ms to the whole of f, not 2.
      const stack = new Set<string>();
      for (let id: number | undefined = sample; id !== undefined; id = parents.get(id)) stack.add(places.get(id) ?? "");
      for (const place of stack) add(whole, place, ms);
    }
  }

  function print(): void {
    for (const [kind, times] of Object.entries({ "in the function itself": own, "with what it calls": whole })) {
      console.log(`\n${title}, ms each time, ${kind}`);
      for (const [place, ms] of [...times].sort((one, other) => other[1] - one[1]).slice(0, SHOWN))
        console.log(`${ms.toFixed(1).padStart(7)}  ${place}`);
    }
  }

  return { count, print };
}

async function start({ send }: Tab): Promise<void> {
  await send("Profiler.enable");
  await send("Profiler.start");
}

async function stop({ send }: Tab): Promise<Profile> {
  return (await send("Profiler.stop")).profile as Profile;
}

async function profileWorkday(): Promise<void> {
  const device = await openDevice(dist, "manager");
  const visits = createCosts("A repeat visit");
  // Not measured. It fills the cache and installs the service worker, which makes the visits below
  // repeat visits.
  await leave((await visit(device, 90_001)).tab);
  for (let done = 0; done < TIMES; done++) {
    let startedAt = 0;
    // The profiler has to run before the navigation, or the start of the page's work would be
    // lost.
    const { tab, editableMs, beganAt } = await open(device, "#today", async (empty) => {
      await start(empty);
      startedAt = Date.now();
    });
    // `open` rests for seconds after the page is ready, and that must not count. If profiling
    // began at 1000, the navigation at 1020 and the field was editable 900 ms later, the first 920
    // ms are counted.
    visits.count(await stop(tab), beganAt + editableMs - startedAt);
    await leave(tab);
  }
  await device.close();
  visits.print();
}

async function profileScreen(person: Login, name: string): Promise<void> {
  const device = await openDevice(dist, person);
  const [openings, ticks] = [createCosts("Coming back"), createCosts("An unchanged tick")];
  const tab = await openApp(device, person);
  await setSpeed(device, tab, false);
  const elsewhere = (await tab.ask("screens")).find((other) => other !== name) ?? "";
  // Opened once beforehand, so that the loop measures coming back and not the first opening.
  await tab.ask("openScreen", name);
  for (let done = 0; done < TIMES; done++) {
    // Going away happens before the profiler starts and stays out of the figures.
    await tab.ask("openScreen", elsewhere);
    await start(tab);
    await tab.ask("openScreen", name);
    openings.count(await stop(tab));
  }
  for (let done = 0; done < TIMES; done++) {
    await start(tab);
    await unchangedTick(device, tab);
    ticks.count(await stop(tab));
  }
  await device.close();
  openings.print();
  ticks.print();
}

// Both a login and a screen are needed; with the login alone the workday is profiled.
if (login && screen) await profileScreen(login as Login, screen);
else await profileWorkday();
