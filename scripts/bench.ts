// Measures the built app on a slow device and prints one Markdown table.
// `PARTS` chooses among `start` (workday and cabinet), `hour` (an hour of ticks), `screens` and `server`; without it all
// are measured. `RUNS` sets how often `start` is repeated (default 3).
// `SCREENS=analysis,payroll LOGINS=owner` measures only these of the screens, in a minute.
// `FILES=1` lists instead what travels before the day and the cabinet can be used. Load elsewhere hardly changes that.
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { availableParallelism, loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { CPU_SLOWDOWN, openDevice } from "./bench/device";
import { MEGABITS, ROUND_TRIP_MS } from "./bench/line";
import { cabinetVisit, hour, leave, median, ticks, typing, visit } from "./bench/measures";
import { measureScreens, medianAndWorst, type ScreenTimes } from "./bench/screens";
import type { ServerReads } from "./bench/server-reads";

/**
 * Taken from what `measure` returns, so a figure renamed there shows up as a type error in `ROWS`.
 */
type Run = Awaited<ReturnType<typeof measure>>;
type Row = [title: string, aim: string, cell: (runs: Run[]) => string];

/**
 * `||` and not `??`, so an empty variable also falls back to 3.
 */
const RUNS = Number(process.env.RUNS || 3);
/**
 * Split at commas without trimming, so the names must be given without spaces.
 */
const SCREENS = process.env.SCREENS?.split(",") ?? [];
const LOGINS = process.env.LOGINS?.split(",");
/**
 * Naming screens without `PARTS` limits the run to the screens. `hour` is read inside
 * `startCells`, so it takes effect together with `start`.
 */
const PARTS = (process.env.PARTS || (SCREENS.length ? "screens" : "start,hour,screens,server")).split(",");

/**
 * Builds a cell that takes one figure from each run and prints the rounded median: 1810.4, 1925.6
 * and 2300 with " ms" give "1926 ms". One disturbed run of three thus hardly moves the table.
 */
function middle(pick: (run: Run) => number, unit = "") {
  return (runs: Run[]) => `${Math.round(median(runs.map(pick)))}${unit}`;
}

/**
 * Reads the last run, the one that `startCells` measures with the hour. The samples are joined in
 * their order with the unit once at the end, as in "12.1 → 12.3 → 12.3 MB"; without the hour the
 * cell is a dash.
 */
function overHour(figure: "megabytes" | "nodes" | "listeners", digits: number, unit = "") {
  return (runs: Run[]) => {
    const samples = runs.at(-1)?.memory?.map((sample) => sample[figure].toFixed(digits));
    return samples ? samples.join(" → ") + unit : "–";
  };
}

/**
 * The order here is the order of the printed table. A title that begins with a dash continues the
 * row above it. The aim is just text beside the measured value: missing it fails nothing, and an
 * empty one means that no aim is set. "Worst of a run" is the median of the runs' worst keys,
 * while "worst of all runs" is the single slowest.
 */
const ROWS: Row[] = [
  ["First visit, until the day can be edited", "2200 ms", middle((run) => run.first.editableMs, " ms")],
  ["– bytes until then", "", middle((run) => run.first.kilobytes, " kB")],
  ["– requests until then", "", middle((run) => run.first.requests)],
  ["Repeat visit, until the day can be edited", "1000 ms", middle((run) => run.repeat.editableMs, " ms")],
  ["– bytes until then", "", middle((run) => run.repeat.kilobytes, " kB")],
  ["– requests until then", "", middle((run) => run.repeat.requests)],
  ["– until the server has confirmed the draft", "", middle((run) => run.repeat.confirmedMs, " ms")],
  ["Key to paint, median", "40 ms", middle((run) => run.keys.median, " ms")],
  ["Key to paint, worst of a run", "80 ms", middle((run) => run.keys.worst, " ms")],
  ["Key to paint, worst of all runs", "80 ms", (runs) => `${Math.max(...runs.map((run) => run.keys.worst))} ms`],
  ["Tick, nothing changed: main thread", "50 ms", middle((run) => run.unchanged.ms, " ms")],
  ["– elements touched", "0", middle((run) => run.unchanged.touched)],
  ["Tick, one row changed: main thread", "", middle((run) => run.changed.ms, " ms")],
  ["– elements touched", "", middle((run) => run.changed.touched)],
  ["Ticks of 0, 30 and 60 minutes: script heap", "", overHour("megabytes", 1, " MB")],
  ["– DOM nodes", "", overHour("nodes", 0)],
  ["– event listeners", "", overHour("listeners", 0)],
  [
    "Cabinet, first visit, until a check can be entered",
    "2200 ms",
    middle((run) => run.cabinet.first.editableMs, " ms"),
  ],
  ["– bytes until then", "", middle((run) => run.cabinet.first.kilobytes, " kB")],
  ["– requests until then", "", middle((run) => run.cabinet.first.requests)],
  ["Cabinet, repeat visit", "1000 ms", middle((run) => run.cabinet.repeat.editableMs, " ms")],
  ["– requests until then", "", middle((run) => run.cabinet.repeat.requests)],
  ["«Пробить» to the waiting row", "100 ms", middle((run) => run.cabinet.repeat.waitingRowMs, " ms")],
];

type Cells = [title: string, aim: string, measured: string][];

/**
 * The runs follow one another, since side by side they would compete for the processor and spoil
 * the times. Progress goes to stderr, which keeps it out of a table redirected to a file.
 */
async function startCells(dist: string): Promise<Cells> {
  const results: Run[] = [];
  for (let run = 1; run <= RUNS; run++) {
    // The hour is measured once, in the last run, as `overHour` expects.
    const withHour = run === RUNS && PARTS.includes("hour");
    console.error(`Run ${run} of ${RUNS}${withHour ? ", with the hour of ticks" : ""}…`);
    results.push(await measure(dist, withHour));
  }
  return ROWS.map(([title, aim, cell]) => [title, aim, cell(results)]);
}

async function screenCells(dist: string): Promise<Cells> {
  const times: ScreenTimes[] = [];
  const memory: Cells = [];
  for (const login of ["manager", "owner", "photographer"] as const) {
    // Without `LOGINS` nobody is skipped.
    if (LOGINS && !LOGINS.includes(login)) continue;
    console.error(`Screens of the ${login}…`);
    const screens = await measureScreens(dist, login, SCREENS);
    times.push(...screens.times);
    // The times are already kept at this point; a login without memory samples just gets no memory
    // row.
    if (!screens.memory.length) continue;
    // Joins one figure of the successive samples, so growth from visit to visit can be read from
    // left to right.
    const course = (figure: keyof (typeof screens.memory)[number]) =>
      screens.memory.map((sample) => Math.round(sample[figure])).join(" → ");
    const cell = `${course("megabytes")} MB, ${course("nodes")} nodes, ${course("listeners")} listeners`;
    memory.push([`All screens of the ${login} visited 2, 6 and 10 times`, "no growth", cell]);
  }
  // The final table has just medians and worst values, so this prints the single screens behind
  // them. The figures of `tick` are spread into columns of their own; a screen without them leaves
  // those cells empty.
  if (process.env.ALL === "1" || SCREENS.length)
    console.table(times.map(({ tick, ...time }) => ({ ...time, ...tick })));
  return [
    [
      "Any other screen until its data stand, first time: median / worst",
      "1500 ms",
      medianAndWorst(times, (time) => time.firstMs),
    ],
    ["– again", "400 ms", medianAndWorst(times, (time) => time.againMs)],
    ["Tick on any screen, nothing changed: main thread", "50 ms", medianAndWorst(times, ({ tick }) => tick?.ms)],
    ["– elements touched", "0", medianAndWorst(times, ({ tick }) => tick?.touched)],
    ...memory,
  ];
}

/**
 * The script runs in its own Node process, with tsx to load TypeScript. Its stdout is parsed as
 * one JSON value, so a stray log line there would break the parse. A failing script throws here
 * and ends the bench. The path is relative, so the bench must be started from the project's root.
 */
function serverCells(): Cells {
  console.error("Reads of the local server…");
  const output = execFileSync(process.execPath, ["--import", "tsx", "scripts/bench/server-reads.ts"], {
    encoding: "utf8",
  });
  const { count, medianMs, worstMs, worst, backupMs, peakMegabytes }: ServerReads = JSON.parse(output);
  return [
    [
      `Server, ${count} reads of the large world, warm: median / worst`,
      "200 ms",
      `${Math.round(medianMs)} / ${Math.round(worstMs)} (${worst})`,
    ],
    ["– a month's backup, packed anew each time", "", `${Math.round(backupMs)} ms`],
    ["– memory at its peak", "1000 MB", `${Math.round(peakMegabytes)} MB`],
  ];
}

/**
 * Passes the target folder to the build through `DIST_DIR` and waits for it to end. The build's
 * normal output is dropped and its errors stay visible; a failed build throws, so nothing is
 * measured on a half-made site.
 */
function build(dist: string): string {
  const env = { ...process.env, DIST_DIR: dist };
  execFileSync(process.execPath, ["--import", "tsx", "scripts/build.ts"], {
    env,
    stdio: ["ignore", "ignore", "inherit"],
  });
  return dist;
}

/**
 * The order matters. The first visit needs a newly opened device; the repeat visit uses the same
 * device, so it can profit from what the first one left there. Typing and ticks then go on in the
 * repeat visit's tab, and the optional hour comes last, so that it can't influence the other
 * figures.
 */
async function measureWorkday(dist: string, withHour: boolean) {
  const device = await openDevice(dist, "manager");
  try {
    const first = await visit(device, 90_001);
    await leave(first.tab);
    const repeat = await visit(device, 90_002);
    const keys = await typing(device, repeat.tab);
    const { unchanged, changed } = await ticks(device, repeat.tab);
    const memory = withHour ? await hour(device, repeat.tab) : undefined;
    return { first, repeat, keys, unchanged, changed, memory };
  } finally {
    await device.close();
  }
}

/**
 * The same pair of visits for the other login, on a device of its own, so nothing stored by the
 * workday makes the first visit faster. The second visit is awaited before the `finally` closes
 * the device.
 */
async function measureCabinet(dist: string) {
  const device = await openDevice(dist, "photographer");
  try {
    const first = await cabinetVisit(device);
    await leave(first.tab);
    return { first, repeat: await cabinetVisit(device) };
  } finally {
    await device.close();
  }
}

/**
 * The workday's device is closed before the cabinet's is opened, so the two don't share the
 * processor.
 */
async function measure(dist: string, withHour: boolean) {
  return { ...(await measureWorkday(dist, withHour)), cabinet: await measureCabinet(dist) };
}

/** Each visit's requests in their order: when it left, when its last byte before the first edit came, and its size. */
async function listFiles(dist: string): Promise<void> {
  for (const login of ["manager", "photographer"] as const) {
    const device = await openDevice(dist, login);
    const open = () => (login === "manager" ? visit(device, 90_001) : cabinetVisit(device));
    // Both passes use one device, which is what makes the second a repeat visit.
    for (const title of ["first", "repeat"]) {
      const { tab, files, kilobytes, editableMs } = await open();
      console.log(`\n${login}, ${title} visit: ${Math.round(kilobytes)} kB, ${Math.round(editableMs)} ms`);
      for (const { path, askedMs, lastMs, bytes } of files) {
        // Whole numbers, padded to seven places, so that the three columns line up in front of the
        // path.
        const figures = [askedMs, lastMs, bytes].map((figure) => String(Math.round(figure)).padStart(7));
        console.log(`${figures.join("")}  ${path}`);
      }
      // The tab is left before the next visit opens, as in the measured runs.
      await leave(tab);
    }
    await device.close();
  }
}

const folder = mkdtempSync(join(tmpdir(), "tarkel-bench-"));
/**
 * Read before the build, so that the build's own work isn't counted. The first value is the
 * average of the last minute; a high one warns that other programs may have slowed the figures.
 */
const loadAtStart = loadavg()[0]?.toFixed(1);
try {
  const dist = build(join(folder, "site"));
  if (process.env.FILES === "1") {
    await listFiles(dist);
    process.exit();
  }
  // The parts are awaited one by one and their rows keep this order, whatever the order in
  // `PARTS`.
  const cells = [
    ...(PARTS.includes("start") ? await startCells(dist) : []),
    ...(PARTS.includes("screens") ? await screenCells(dist) : []),
    ...(PARTS.includes("server") ? serverCells() : []),
  ];
  // The conditions stand above the table because the figures mean little without the slowdown and
  // the line they were measured with.
  console.log(`\nCPU ÷${CPU_SLOWDOWN}, ${ROUND_TRIP_MS} ms, ${MEGABITS} Mbit/s, median of ${RUNS} runs of the start.`);
  console.log(`${availableParallelism()} cores, load ${loadAtStart} before and ${loadavg()[0]?.toFixed(1)} after.\n`);
  console.log("| Measure | Aim | Measured |\n|---|--:|--:|");
  // Cells are joined as they are, so a "|" inside a title or value would split its column.
  for (const row of cells) console.log(`| ${row.join(" | ")} |`);
} finally {
  // Also reached when a measurement throws. `force` keeps a folder that is already gone from
  // raising a second error over the first.
  rmSync(folder, { recursive: true, force: true });
}
