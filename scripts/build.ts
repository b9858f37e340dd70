// Builds the site into DIST_DIR (default `dist`). With `--draft` it leaves out what does not compile and only
// reports what the checks find, so that unfinished work in one screen does not stop a look at another.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { basename } from "node:path";
import { ELEMENT_KINDS } from "../lib/dom/element-ids";
import { CABINET_ENTRIES, moduleUrl, sheetUrl, versioned } from "../lib/net/module-files";
import { ROUTES } from "../shell/routing/routes";
import {
  classesOfTwoAreas,
  forbiddenImports,
  importCircles,
  lackedByPhones,
  missingElements,
  routesWithoutPage,
  rulesForAnyFollower,
  unsuppliedCalls,
  unsuppliedProperties,
} from "./build/checks";
import { buildDictionaries } from "./build/dictionaries";
import { findEntries } from "./build/entries";
import { unknownIcons } from "./build/icons";
import { addMapAssets } from "./build/map-assets";
import { addModelPictures } from "./build/model-pictures";
import { addOcrAssets } from "./build/ocr-assets";
import { emit } from "./build/output";
import { PAGE_PACK } from "./build/packs";
import { assembleMarkup } from "./build/page";
import { contentPolicy } from "./build/policy";
import { editionOf } from "./build/promised-names";
import { addReleaseRecords } from "./build/releases";
import { addScripts } from "./build/scripts";
import { createSite } from "./build/site";
import { areaOf, isTestSource, readSources } from "./build/sources";
import * as manifest from "./manifest";

/**
 * An empty DIST_DIR also falls back to `dist`. The folder named here is deleted and written anew
 * near the end, so it must hold nothing but build output.
 */
const dist = process.env.DIST_DIR || "dist";
const draft = process.argv.includes("--draft");
const site = createSite();
/**
 * What the steps below make gathers in `files`, keyed by URL, and is written out only once the
 * checks have run. Several steps look up what earlier ones have put there, so their order matters.
 */
const { files, problems, report } = site;

/**
 * Imports the named sheets in the order of the list, which settles which rule wins among equals. A
 * draft skips a sheet that is not on disk; a full build leaves it in for the bundler to resolve.
 */
function addSheet(url: string, names: readonly string[]): Promise<void> {
  const present = names.filter((name) => !draft || existsSync(`assets/${name}`));
  const contents = present.map((name) => `@import "./${name}";`).join("\n");
  return site.bundle(url, { stdin: { contents, resolveDir: "assets", loader: "css" } });
}

const sources = readSources(["app", "contracts", "lib", "modules", "page", "server", "shell"]);
const clientSources = sources.filter(({ path }) => !isTestSource(path) && !/^(server|contracts)\//.test(path));
const entries = findEntries(clientSources, report);
/**
 * Stringified twice, because a define is put in as source text: the inner call makes JSON, the
 * outer one a string literal around it. {"a":1} thus arrives in the script as a string that still
 * has to be parsed.
 */
const define = {
  __MAP_ASSETS__: JSON.stringify(JSON.stringify(addMapAssets(site))),
};

const pageScripts = Object.values(manifest.PAGE_SCRIPTS);
const [{ built, pageFiles, latePageScripts }] = await Promise.all([
  addScripts(site, { pageScripts, entries, sources: clientSources, define, edition: editionOf(sources) }),
  addSheet("/styles.css", manifest.PAGE_STYLES),
]);

const areasOf = (paths: Iterable<string>) => new Set([...paths].flatMap((path) => areaOf(path) ?? []));
const pageAreas = areasOf(pageFiles);
/**
 * One file in the page's own script is enough to take its whole area out of this list. It
 * therefore needs the result of `addScripts`.
 */
const lateAreas = [...areasOf(clientSources.map(({ path }) => path))].filter((area) => !pageAreas.has(area));
const dictionaries = await buildDictionaries(sources, lateAreas, report);
for (const [name, script] of dictionaries) files.set(moduleUrl(name), script);

site.addFolder("assets/img", "/assets/img");
site.addFolder("assets/brands", "/assets/brands");
site.addFolder("assets/memes", "/assets/memes");
site.addFolder("assets/academy", "/assets/academy");
addModelPictures(site);
addOcrAssets(site);
files.set("/manifest.webmanifest", readFileSync("page/manifest.webmanifest"));
/**
 * The page's pack has a sheet only if the bundling has made one. Without this question the page
 * would link to a file that does not exist.
 */
const pageSheets = [sheetUrl(PAGE_PACK)].filter((url) => files.has(url));
const scriptTags = [
  ...pageSheets.map((url) => `<link rel="stylesheet" href="${versioned(url)}">`),
  // Otherwise the browser lets a deferred script wait until the sheet has come.
  `<script defer fetchpriority="high" src="${versioned(moduleUrl(PAGE_PACK))}"></script>`,
].join("\n");
const filesOf = ({ scripts, sheets }: (typeof built)[number]) => [...scripts.map(moduleUrl), ...sheets.map(sheetUrl)];
/** A late part may need a sheet that the first frame does without. */
const withSheet = (pack: string) => [moduleUrl(pack), sheetUrl(pack)].filter((url) => files.has(url));
/**
 * Adds the packs that an entry loads later, each with its sheet if it has one, to those that it
 * needs at once.
 */
const allFilesOf = (entry: (typeof built)[number]) => [...filesOf(entry), ...(entry.late ?? []).flatMap(withSheet)];
const namesOf = (some: typeof built) => [...new Set(some.flatMap(filesOf))].map((url) => basename(url));
/**
 * Pairs of routes and file names. The double brackets are needed because `flatMap` takes one level
 * away. Entries without routes get no pair of their own; those of the cabinet share the one under
 * "portal".
 */
const firstScreens = [
  ...built.flatMap((entry) => (entry.routes ? [[entry.routes, namesOf([entry])]] : [])),
  [["portal"], namesOf(built.filter(({ id }) => CABINET_ENTRIES.includes(id)))],
];
const pageDefine = {
  ...define,
  __FIRST_SCREENS__: JSON.stringify(JSON.stringify(firstScreens)),
  __FIRST_LOAD_BYTES__: String(manifest.FIRST_LOAD_LIMIT_KB * 1000),
};
for (const page of manifest.PAGES) {
  files.set(`/${page}`, assembleMarkup(`page/${page}`, { scriptTags, define: pageDefine }));
}

await site.bundle("/live-reads.js", { entryPoints: ["shell/network/edge-route/live-reads-worker.ts"] });

// The worker keeps the page's files at once and the others when they are opened; the digest tells it a new build.
const kept = [...files.keys()].filter((url) => !/\.(map|html)$|^\/(vendor|assets\/(memes|academy))\//.test(url)).sort();
/**
 * The dot after the pack's name leaves out the page's own script alone, and not another pack whose
 * name merely begins the same way.
 */
const onDemand = kept.filter(
  (url) => /^\/assets\/(js|[a-z]+-models)\//.test(url) && !url.startsWith(`/assets/js/${PAGE_PACK}.`),
);
const digest = createHash("sha256");
// The list is sorted, so the order in which the steps above added their files does not change the
// digest. The other pages, source maps and vendor files are not in it: a change to them alone
// gives the same build name.
for (const url of ["/index.html", ...kept]) digest.update(files.get(url) ?? "");
const build = digest.digest("hex").slice(0, 16);
// The pattern matches the empty place just after the opening quote, so the name is inserted and
// nothing is replaced. It has to follow the digest, which is taken over this same page and could
// not contain its own result.
files.set("/index.html", String(files.get("/index.html")).replace(/(?<=name="tarkel-build" content=")/, build));
const alwaysKept = [
  ...latePageScripts.flatMap(withSheet),
  ...built.filter(({ id }) => manifest.ALWAYS_KEPT.includes(id)).flatMap(allFilesOf),
];
const companions = Object.fromEntries(built.map((entry) => [moduleUrl(entry.id), allFilesOf(entry)]));
const forCabinet = [...new Set(built.filter(({ routes }) => !routes).flatMap(allFilesOf))];
// Stringified once, so the worker gets an object and not a text to parse. `kept` was listed before
// this file was added, so the worker does not list itself.
await site.bundle("/sw.js", {
  entryPoints: ["page/service-worker/service-worker.ts"],
  define: { __APP_SHELL__: JSON.stringify({ build, files: kept, onDemand, alwaysKept, companions, forCabinet }) },
});
// The Android app answers this address itself. The worker has an answer of its own and need not keep it.
files.set("/native-shell.js", "");
/**
 * Made from the finished pages, the build's name included. A step that changes a page must stand
 * before this line, or the policy describes an older text.
 */
const policy = contentPolicy(manifest.PAGES.map((page) => String(files.get(`/${page}`))));
files.set("/build.json", JSON.stringify({ build, immutableAssets: manifest.RAISES_WEB_VERSION, policy }));
addReleaseRecords(site);
const listed = built.map((entry) => ({
  id: entry.id,
  area: entry.area,
  routes: entry.routes ?? [],
  files: filesOf(entry),
}));
files.set("/areas.json", JSON.stringify({ build, entries: listed }));

const selfReliant = ["/sw.js", "/live-reads.js", ...manifest.PAGES.map((page) => `/${page}`)].map((path) => ({
  path,
  text: String(files.get(path)),
}));
const supplies = readFileSync(manifest.PAGE_SCRIPTS["older-browsers"] ?? "", "utf8");
/**
 * The page and all entries' markup are searched as one text, so an id is found wherever it stands,
 * and one that two screens both use is reported as double.
 */
const allMarkup = [files.get("/index.html"), ...entries.map(({ markup }) => markup)].join("");
const sheets = readSources(["assets", "lib", "modules", "page", "shell"], /\.css$/);
// All checks run before anything is reported, so one build shows every finding together with those
// already in the list.
problems.push(
  ...forbiddenImports(sources),
  ...importCircles(sources),
  ...lackedByPhones(clientSources),
  ...unsuppliedCalls(supplies, selfReliant),
  ...unsuppliedProperties(supplies, clientSources),
  ...classesOfTwoAreas(sheets),
  ...rulesForAnyFollower(sheets),
  ...unknownIcons(clientSources),
  ...missingElements(Object.keys(ELEMENT_KINDS), allMarkup),
  ...entries.flatMap(({ path, lists, markup }) => routesWithoutPage(path, lists.routes ?? [], markup, ROUTES)),
);
for (const problem of problems) console.error(`build: ${problem}`);
// Leaves before the old output is deleted, so a full build that fails its checks keeps the last
// good one in place. A draft goes on.
if (problems.length && !draft) process.exit(1);

rmSync(dist, { recursive: true, force: true });
/**
 * Keeps for each URL the size that `emit` answers, for the sum below. The last argument is the
 * compression level: 1 for a quick draft, 11 otherwise.
 */
const sizes = new Map(
  await Promise.all(
    [...files].map(async ([url, content]) => [url, await emit(dist, url, content, draft ? 1 : 11)] as const),
  ),
);
console.log(`Built the page and ${built.length} entries into ${dist}`);

// A draft is hardly compressed, so its size says nothing.
if (!draft) {
  // Rounds up after adding, so the printed parts may come to more than the total: 100,200 and
  // 20,300 bytes show as 101 and 21, but together as 121. A URL without a size counts as nothing.
  const kilobytes = (...urls: string[]) => Math.ceil(urls.reduce((sum, url) => sum + (sizes.get(url) ?? 0), 0) / 1000);
  const [markup, script, sheets] = ["/index.html", moduleUrl(PAGE_PACK), ["/styles.css", ...pageSheets]] as const;
  const total = kilobytes(markup, script, ...sheets);
  const parts = `script ${kilobytes(script)}, markup ${kilobytes(markup)}, sheets ${kilobytes(...sheets)}`;
  console.log(`First load, compressed: ${total} kB (${parts}); the limit is ${manifest.FIRST_LOAD_LIMIT_KB} kB`);
  // The total is already rounded up, so a single byte over the limit fails the build. By now the
  // output has been written, unlike after a failed check.
  if (total > manifest.FIRST_LOAD_LIMIT_KB) {
    console.error("build: the first load is over its limit; load what was added on first use");
    process.exit(1);
  }
}
