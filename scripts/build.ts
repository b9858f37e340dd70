// Builds the site into DIST_DIR (default `dist`). With `--draft` it leaves out what does not compile and only
// reports what the checks find, so that unfinished work in one screen does not stop a look at another.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { type BuildOptions, build } from "esbuild";
import { ELEMENT_KINDS } from "../lib/dom/element-ids";
import { moduleUrl } from "../lib/net/module-files";
import { forbiddenImports, missingElements } from "./build/checks";
import { buildDictionaries } from "./build/dictionaries";
import { unknownIcons, usedIconShapes } from "./build/icons";
import { emit } from "./build/output";
import { assemblePage, type PageScript } from "./build/page";
import { isTestSource, readSources } from "./build/sources";
import * as manifest from "./manifest";

const dist = process.env.DIST_DIR ?? "dist";
const draft = process.argv.includes("--draft");
const files = new Map<string, string | Uint8Array>();
const problems: string[] = [];

const MAP_FILES = {
  style: "leaflet/dist/leaflet.css",
  library: "leaflet/dist/leaflet.js",
  heat: "leaflet.heat/dist/leaflet-heat-global.js",
};

function addMapAssets(): Record<string, { url: string; integrity: string }> {
  const entries = Object.entries(MAP_FILES).map(([role, file]) => {
    const content = readFileSync(join("node_modules", file));
    const url = `/vendor/map/${file.split("/").at(-1)}`;
    files.set(url, content);
    return [role, { url, integrity: `sha512-${createHash("sha512").update(content).digest("base64")}` }];
  });
  addFolder("node_modules/leaflet/dist/images", "/vendor/map/images");
  return Object.fromEntries(entries);
}

function addFolder(folder: string, url: string): void {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) files.set(`${url}/${name}`, readFileSync(join(folder, name)));
}

async function bundle(url: string, options: BuildOptions): Promise<boolean> {
  try {
    const { outputFiles } = await build({
      bundle: true,
      minify: true,
      sourcemap: "linked",
      charset: "utf8",
      target: ["chrome100", "safari15.4", "firefox100"],
      logLevel: "silent",
      ...options,
      outfile: join("/site", url),
      write: false,
    });
    for (const { path, contents } of outputFiles)
      files.set(path.replaceAll("\\", "/").split("/site")[1] ?? "", contents);
    return true;
  } catch (error) {
    problems.push(`${url}: ${error instanceof Error ? error.message : error}`);
    return false;
  }
}

function present<Entry>(entries: readonly Entry[], pathOf: (entry: Entry) => string): Entry[] {
  return entries.filter((entry) => !draft || existsSync(pathOf(entry)));
}

async function addScripts(define: Record<string, string>): Promise<PageScript[]> {
  const built = new Set<string>();
  await Promise.all(
    modules.map(async ([name, source]) => {
      if (await bundle(moduleUrl(name), { entryPoints: [source], define })) built.add(name);
    }),
  );
  const onPage = Object.entries(manifest.PAGE_SCRIPTS).filter(([name]) => built.has(name));
  if (!manifest.JOIN_PAGE_SCRIPTS) return onPage.map(([name]) => ({ url: moduleUrl(name), modules: [name] }));
  // As with separate tags, a module that throws while it loads does not take the later ones with it.
  const contents = onPage.map(([, source]) => `try { require("./${source}") } catch (e) { reportError(e) }`).join("\n");
  // Asks the browser to compile the whole script on another thread while it arrives, not piece by piece as it runs.
  const banner = { js: "//# allFunctionsCalledOnLoad" };
  await bundle(moduleUrl("page"), { stdin: { contents, resolveDir: "." }, define, banner });
  return [{ url: moduleUrl("page"), modules: onPage.map(([name]) => name) }];
}

async function addStyles(): Promise<void> {
  const options = { loader: { ".woff2": "file" }, assetNames: "assets/fonts/[name]", external: ["/assets/*"] } as const;
  const sheet = (url: string, names: readonly string[]) => {
    const contents = names.map((name) => `@import "./${name}";`).join("\n");
    return bundle(url, {
      ...options,
      external: [...options.external],
      stdin: { contents, resolveDir: "assets", loader: "css" },
    });
  };
  const inAssets = (name: string) => `assets/${name}`;
  await Promise.all([
    sheet("/styles.css", present(manifest.PAGE_STYLES, inAssets)),
    ...present(manifest.LATE_STYLES, inAssets).map((name) => sheet(`/assets/${name}`, [name])),
  ]);
}

const sources = readSources(["app", "contracts", "lib", "modules", "page", "server"]);
const clientSources = sources.filter(({ path }) => !isTestSource(path) && !/^(server|contracts)\//.test(path));
const modules = present(Object.entries({ ...manifest.PAGE_SCRIPTS, ...manifest.LATE_SCRIPTS }), ([, source]) => source);
const define = {
  ...manifest.builtModulesDefine(modules.map(([name]) => name)),
  __ICON_SHAPES__: JSON.stringify(JSON.stringify(usedIconShapes(clientSources))),
  __MAP_ASSETS__: JSON.stringify(JSON.stringify(addMapAssets())),
};

const [scripts] = await Promise.all([addScripts(define), addStyles()]);
const dictionaries = await buildDictionaries(sources, [], (problem) => problems.push(problem));
for (const [name, script] of dictionaries) files.set(moduleUrl(name), script);
addFolder("assets/img", "/assets/img");
addFolder("assets/brands", "/assets/brands");
files.set("/manifest.webmanifest", readFileSync("page/manifest.webmanifest"));
for (const page of present(manifest.PAGES, (name) => `page/${name}`)) {
  files.set(`/${page}`, assemblePage(page, { scripts, define }));
}

// The worker keeps these files for a start without network; their digest tells it when a build is new.
const pageOnly = new Set(manifest.JOIN_PAGE_SCRIPTS ? Object.keys(manifest.PAGE_SCRIPTS).map(moduleUrl) : []);
const shell = [...files.keys()].filter((url) => !/\.(map|html)$|^\/vendor\//.test(url) && !pageOnly.has(url)).sort();
const onDemand = [...dictionaries.keys()].map(moduleUrl);
const digest = createHash("sha256");
for (const url of ["/index.html", ...shell]) digest.update(files.get(url) ?? "");
const buildId = digest.digest("hex").slice(0, 16);
await bundle("/sw.js", {
  entryPoints: ["server/site/service-worker.ts"],
  define: { __APP_SHELL__: JSON.stringify({ build: buildId, files: shell, onDemand }) },
});
files.set("/build.json", JSON.stringify({ build: buildId, immutableAssets: manifest.RAISES_WEB_VERSION }));

problems.push(
  ...forbiddenImports(sources),
  ...unknownIcons(clientSources),
  ...missingElements(Object.keys(ELEMENT_KINDS), String(files.get("/index.html"))),
);
for (const problem of problems) console.error(`build: ${problem}`);
if (problems.length && !draft) process.exit(1);

rmSync(dist, { recursive: true, force: true });
await Promise.all([...files].map(([url, content]) => emit(dist, url, content, draft ? 1 : 11)));
console.log(`Built ${modules.length} modules into ${dist}`);
