// Where a repeat visit to the workday spends its script time, by the functions of the sources:
//   npx tsx scripts/bench/profile.ts dist
// The profiler itself slows the visit by half, so only the shares count. "(program)" is all that is no script: layout,
// painting, parsing, and waiting.
import { readFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { asRecord } from "../../lib/parse";
import { openDevice } from "./device";
import { leave, open, visit } from "./measures";

interface ProfileNode {
  id: number;
  callFrame: { functionName: string; url: string; lineNumber: number; columnNumber: number };
  children?: number[];
}

interface Profile {
  startTime: number;
  nodes: ProfileNode[];
  samples: number[];
  timeDeltas: number[];
}

const VISITS = 4;
const SHOWN = 40;
const dist = process.argv[2] ?? "dist";
const maps = new Map<string, SourceMap>();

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

const own = new Map<string, number>();
const whole = new Map<string, number>();

function add(times: Map<string, number>, place: string, ms: number): void {
  times.set(place, (times.get(place) ?? 0) + ms / VISITS);
}

function count({ nodes, samples, timeDeltas }: Profile, lastMs: number): void {
  const parents = new Map(nodes.flatMap((node) => (node.children ?? []).map((child) => [child, node.id] as const)));
  const places = new Map(nodes.map(({ id, callFrame }) => [id, placeOf(callFrame)]));
  let passedMs = 0;
  for (const [index, sample] of samples.entries()) {
    const ms = (timeDeltas[index] ?? 0) / 1000;
    passedMs += ms;
    if (passedMs > lastMs) return;
    add(own, places.get(sample) ?? "", ms);
    const stack = new Set<string>();
    for (let id: number | undefined = sample; id !== undefined; id = parents.get(id)) stack.add(places.get(id) ?? "");
    for (const place of stack) add(whole, place, ms);
  }
}

const device = await openDevice(dist, "manager");
await leave((await visit(device, 90_001)).tab);
for (let done = 0; done < VISITS; done++) {
  let startedAt = 0;
  const { tab, editableMs, beganAt } = await open(device, "#today", async ({ send }) => {
    await send("Profiler.enable");
    await send("Profiler.start");
    startedAt = Date.now();
  });
  const { profile } = await tab.send("Profiler.stop");
  count(profile as Profile, beganAt + editableMs - startedAt);
  await leave(tab);
}
await device.close();
for (const [title, times] of Object.entries({ "In the function itself": own, "With what it calls": whole })) {
  console.log(`\n${title}, ms a visit`);
  for (const [place, ms] of [...times].sort((one, other) => other[1] - one[1]).slice(0, SHOWN))
    console.log(`${ms.toFixed(1).padStart(7)}  ${place}`);
}
