// Checks one area whatever is broken elsewhere, and disturbs nobody who works in the same tree.
//   npm run try -- workday            modules/workday, server/workday and tests/workday*.test.ts, and the module tests of
//                                     the folders that their READMEs name
//   npm run try -- workday --quick    without the whole-app tests
//   npm run try -- routing            a subject of the frame: shell/routing and tests/routing*.test.ts
// Its site stays in .try/<area>/site: `DIST_DIR=.try/workday/site npx tsx server/main.ts` serves it.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { availableParallelism, loadavg } from "node:os";
import { join } from "node:path";

const [area = "", option] = process.argv.slice(2);
const folders = ["modules", "server", "shell", "lib"]
  .map((root) => `${root}/${area}/`)
  .filter((folder) => existsSync(folder));
if (!/^[a-z][a-z-]*$/.test(area) || !folders.length) {
  console.error("try: name a folder of modules/, server/ or shell/, as in `npm run try -- workday`");
  process.exit(2);
}
/** The folders that an area's README names: what is changed here may only show in their module tests. */
function neighboursOf(folder: string): string[] {
  const readme = `${folder}README.md`;
  const named = /[`(]((?:\.\.|modules|server|shell|lib)\/(?:[\w.-]+\/)*)/g;
  const paths = existsSync(readme)
    ? [...readFileSync(readme, "utf8").matchAll(named)].map(([, path = ""]) => path)
    : [];
  return paths
    .map((path) => (path.startsWith(".") ? join(folder, path) : path))
    .filter((path) => /^(modules|server|shell|lib)\/\w/.test(path) && existsSync(path));
}
const tested = [...new Set([...folders, ...folders.flatMap(neighboursOf)])];
const appTests = readdirSync("tests")
  .filter((name) => name.startsWith(area) && name.endsWith(".test.ts"))
  .map((name) => `tests/${name}`);
/** Half of the free cores, for others may begin at the same moment; one on a busy machine. */
const workers = Math.max(1, Math.floor((availableParallelism() - (loadavg()[0] ?? 0)) / 2));
const env = {
  ...process.env,
  DIST_DIR: `.try/${area}/site`,
  VITE_CACHE_DIR: `.try/${area}/cache`,
  // The option `--maxWorkers` does not reach the projects of `vitest.config.ts`.
  VITEST_MAX_WORKERS: String(workers),
};

function passes(command: string, ...options: string[]): boolean {
  return spawnSync([command, ...options].join(" "), { shell: true, stdio: "inherit", env }).status === 0;
}

/** Shown, but not counted: a new screen also has its types, its route and its link outside the area. */
const elsewhere: string[] = [];
const MOST_SHOWN = 10;

/** For tools that can only look at everything: of their complaints, those that name this area's files count. */
function isSilentAboutArea(command: string): boolean {
  const { stdout, stderr } = spawnSync(command, { shell: true, encoding: "utf8", env });
  const complaints = `${stdout}\n${stderr}`.split(/\n(?=build: |\S+\(\d+,\d+\): )/);
  const own = complaints.filter((text) => [...folders, ...appTests].some((path) => text.includes(path)));
  for (const complaint of own) console.error(complaint.trimEnd());
  elsewhere.push(...complaints.filter((text) => /^(build: |\S+\(\d+,)/.test(text) && !own.includes(text)));
  return !own.length;
}

const STEPS: Record<string, () => boolean> = {
  types: () => isSilentAboutArea("tsc --pretty false"),
  lint: () => passes("biome check --error-on-warnings", ...folders, ...appTests),
  texts: () => passes("tsx scripts/translations.ts", ...folders),
  build: () => isSilentAboutArea("tsx scripts/build.ts --draft") && existsSync(`${env.DIST_DIR}/index.html`),
  "module tests": () => passes("vitest run --passWithNoTests --reporter=dot", ...tested),
  "whole-app tests": () =>
    option === "--quick" || !appTests.length || passes(`playwright test --workers=${workers}`, ...appTests),
};

const failed = Object.keys(STEPS).filter((name) => !STEPS[name]?.());
if (elsewhere.length) console.log(`Outside the area, and not counted (${elsewhere.length}):`);
for (const complaint of elsewhere.slice(0, MOST_SHOWN)) console.log(complaint.trimEnd());
console.log(
  failed.length
    ? `${area}: FAILED ${failed.join(", ")}`
    : `${area}: all checks pass. To see it: DIST_DIR=${env.DIST_DIR} npx tsx server/main.ts`,
);
process.exitCode = failed.length ? 1 : 0;
