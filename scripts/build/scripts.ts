// The page's script and the entries' scripts. Each puts the files that others import into `TarkelModules`, as
// functions that evaluate the file at the first call; so the scripts of an entry may arrive in any order.
// What a file only imports by `later(() => import("./part"), "name")` is shipped apart, for after the first frame.
import { readFileSync } from "node:fs";
import { relative } from "node:path";
import { build, type Plugin } from "esbuild";
import type { BuiltEntry } from "../../contracts/screen";
import { COMPILE_AHEAD } from "../../lib/net/compile-ahead";
import { moduleUrl, sheetUrl } from "../../lib/net/module-files";
import { errorMessage } from "../../lib/parse";
import type { FoundEntry } from "./entries";
import { drawnIconShapes, usedIconShapes } from "./icons";
import { assignPacks, LATE_PAGE_PACK, PAGE_PACK } from "./packs";
import type { Site } from "./site";
import type { Source } from "./sources";

export interface ScriptInputs {
  /** In the order in which they run. */
  pageScripts: readonly string[];
  /** These run in their order once the first frame is drawn. */
  lateScripts: readonly string[];
  entries: readonly FoundEntry[];
  sources: readonly Source[];
  define: Record<string, string>;
}

/** Besides the page: the entries that run much of their code before their first frame. */
const COMPILED_AHEAD: readonly string[] = ["workday"];

/** For each file, the files that its import specifiers lead to. */
type Imports = Map<string, Map<string, string>>;

const LATE_IMPORT = /=> import\("([^"]+)"\)/g;

interface Reach {
  /** What a root needs before it runs. */
  atOnce: Set<string>;
  late: Set<string>;
}

/** The files that a root brings with it; nothing when one of them does not compile. */
async function trace(site: Site, root: string, imports: Imports): Promise<Reach | undefined> {
  try {
    const options = { bundle: true, write: false, metafile: true, logLevel: "silent" } as const;
    const { metafile } = await build({ ...options, entryPoints: [root], loader: { ".css": "empty" } });
    for (const [file, input] of Object.entries(metafile.inputs)) {
      imports.set(file, new Map(input.imports.map(({ original = "", path }) => [original, path])));
    }
    const needed = new Set([root]);
    for (const file of needed) {
      const atOnce = metafile.inputs[file]?.imports.filter(({ kind }) => kind !== "dynamic-import");
      for (const { path } of atOnce ?? []) needed.add(path);
    }
    // In the order of evaluation, which is also the order of the sheets. An area has one sheet, which comes at once.
    const all = Object.keys(metafile.inputs);
    const atOnce = all.filter((file) => needed.has(file) || /^modules.*\.css$/.test(file));
    return { atOnce: new Set(atOnce), late: new Set(all.filter((file) => !atOnce.includes(file))) };
  } catch (error) {
    site.report(`${root}: ${errorMessage(error)}`);
    return undefined;
  }
}

function takeFromOtherPacks(pack: string, packs: ReadonlyMap<string, string>, imports: Imports): Plugin {
  /** The scripts and the sheets that a late file needs. */
  function filesFor(target: string): [scripts: string[], sheets: string[]] {
    const needed = new Set([target]);
    for (const file of needed) for (const next of imports.get(file)?.values() ?? []) needed.add(next);
    const packsOf = (files: string[]) =>
      [...new Set(files.flatMap((file) => packs.get(file) ?? []))].filter((each) => each !== PAGE_PACK);
    return [packsOf([...needed]), packsOf([...needed].filter((file) => file.endsWith(".css")))];
  }

  return {
    name: "other-packs",
    setup(bundler) {
      bundler.onLoad({ filter: /\.ts$/, namespace: "file" }, ({ path }) => {
        const text = readFileSync(path, "utf8");
        if (!text.includes("=> import(")) return undefined;
        const targets = imports.get(relative(".", path).replaceAll("\\", "/"));
        const contents = text.replace(LATE_IMPORT, (_import, specifier: string) => {
          const target = targets?.get(specifier) ?? "";
          return `=> TarkelLatePart(${JSON.stringify([target, ...filesFor(target)]).slice(1, -1)})`;
        });
        return { contents, loader: "ts" };
      });
      bundler.onResolve({ filter: /./ }, ({ importer, path: specifier }) => {
        const path = imports.get(relative(".", importer).replaceAll("\\", "/"))?.get(specifier);
        return path && packs.get(path) !== pack ? { path: `${path}#`, namespace: "other-pack" } : undefined;
      });
      bundler.onLoad({ filter: /./, namespace: "other-pack" }, ({ path }) => ({
        contents: path.endsWith(".css#") ? "" : `module.exports = TarkelModules["${path.slice(0, -1)}"]()`,
      }));
    },
  };
}

/** Builds the scripts and their sheets, and answers with what the page was told of the entries. */
export async function addScripts(site: Site, { pageScripts, lateScripts, entries, sources, define }: ScriptInputs) {
  const imports: Imports = new Map();
  const roots = [...pageScripts, ...lateScripts, ...entries.map(({ path }) => path)];
  const reach = new Map(
    await Promise.all(roots.map(async (root) => [root, await trace(site, root, imports)] as const)),
  );
  const filesOf = (root: string) => [...(reach.get(root)?.atOnce ?? [])];
  const lateFilesOf = (root: string) => [...(reach.get(root)?.late ?? [])];
  const sound = entries.filter(({ path }) => reach.get(path));
  const pageFiles = new Set(pageScripts.flatMap(filesOf));
  const users = new Map([
    [LATE_PAGE_PACK, new Set([...pageScripts.flatMap(lateFilesOf), ...lateScripts.flatMap(filesOf)])],
    ...sound.flatMap(({ id, path }): [string, Set<string>][] => [
      [id, new Set(filesOf(path))],
      [`${id}-late`, new Set(lateFilesOf(path))],
    ]),
  ]);
  const packs = assignPacks(pageFiles, users);

  for (const { id, path } of sound) {
    if (packs.get(path) !== id)
      site.report(`${path} is an entry and may not be imported; move what is shared out of it`);
  }

  const wantedElsewhere = new Set(
    [...imports].flatMap(([file, targets]) => [...targets.values()].filter((to) => packs.get(to) !== packs.get(file))),
  );

  function bundlePack(pack: string, ownCode = "", options = {}): Promise<void> {
    // In the order of evaluation, which is also the order of the sheets.
    const offered = [...packs.keys()].filter((file) => packs.get(file) === pack && wantedElsewhere.has(file));
    const lines = offered.map((file) => `TarkelModules["${file}"] = () => require("./${file}");`);
    // The pack's own name tells the loader that it has arrived.
    return site.bundle(moduleUrl(pack), {
      stdin: {
        contents: [`(self.TarkelModules ??= {})["${pack}"] = () => {};`, ...lines, ownCode].join("\n"),
        resolveDir: ".",
      },
      plugins: [takeFromOtherPacks(pack, packs, imports)],
      define,
      ...options,
    });
  }

  const allPageFiles = new Set([...pageFiles, ...(users.get(LATE_PAGE_PACK) ?? [])]);
  /** As with separate tags, a module that throws while it loads does not take the later ones with it. */
  const run = (scripts: readonly string[]) =>
    scripts
      .filter((root) => reach.get(root))
      .map((root) => `try { require("./${root}") } catch (e) { reportError(e) }`)
      .join("\n");

  const ofPage = (files: ReadonlySet<string>) =>
    sources.filter(({ path }) => files.has(path) || path.startsWith("page/"));
  const without = (shapes: object, others: object) =>
    Object.fromEntries(Object.entries(shapes).filter(([key]) => !(key in others)));
  const pageIcons = usedIconShapes(ofPage(allPageFiles));
  const firstIcons = drawnIconShapes(ofPage(pageFiles));
  const lateIcons = without(pageIcons, firstIcons);

  function bundleEntry({ id, path, markup, sheet }: FoundEntry): Promise<void> {
    const files = [...filesOf(path), ...lateFilesOf(path)];
    const own = sources.filter((source) => files.includes(source.path));
    const texts = [...own, { path, text: markup }];
    const icons = { ...without(usedIconShapes(texts), pageIcons), ...without(drawnIconShapes(texts), firstIcons) };
    const evaluate = `() => [require("./${path}").default${sheet ? `, require("./${sheet}")` : ""}][0]`;
    const parcel = `{ ...${JSON.stringify({ markup, icons })}, evaluate: ${evaluate} }`;
    return bundlePack(
      id,
      `(self.TarkelParcels ??= {})["${id}"] = ${parcel};`,
      COMPILED_AHEAD.includes(id) ? { banner: { js: COMPILE_AHEAD } } : {},
    );
  }

  const latePage = `TarkelModules["${LATE_PAGE_PACK}"] = () => {
    TarkelIcons?.add(${JSON.stringify(lateIcons)});
    TarkelIcons?.hydrate();
    ${run(lateScripts)}
  }`;
  const shared = [...new Set(packs.values())].filter((pack) => !sound.some(({ id }) => id === pack));
  await Promise.all([
    ...sound.map(bundleEntry),
    ...shared
      .filter((pack) => pack !== PAGE_PACK)
      .map((pack) => bundlePack(pack, pack === LATE_PAGE_PACK ? latePage : "")),
  ]);

  const built = sound.map(({ id, area, path, lists }): BuiltEntry => {
    const packsOf = (files: readonly string[]) =>
      [...new Set(files.flatMap((file) => packs.get(file) ?? []))].filter((pack) => pack !== PAGE_PACK && pack !== id);
    const needed = [...packsOf(filesOf(path)), id];
    const late = packsOf(lateFilesOf(path)).filter((pack) => !needed.includes(pack));
    const sheets = needed.filter((pack) => site.files.has(sheetUrl(pack)));
    const hasCoreTexts = [...allPageFiles].some((file) => file.startsWith(`modules/${area}/`));
    const described = { id, area, ...lists, ...(hasCoreTexts && { hasCoreTexts }), scripts: needed, sheets };
    return { ...described, ...(late.length && { late }) };
  });

  const latePacks = new Set([...allPageFiles].flatMap((file) => packs.get(file) ?? []));
  const latePageScripts = [
    ...[...latePacks].filter((pack) => pack !== PAGE_PACK && pack !== LATE_PAGE_PACK),
    LATE_PAGE_PACK,
  ];
  await bundlePack(PAGE_PACK, run(pageScripts), {
    define: {
      ...define,
      __LATE_PAGE_SCRIPTS__: JSON.stringify(JSON.stringify(latePageScripts)),
      __ENTRIES__: JSON.stringify(JSON.stringify(built)),
      __ICON_SHAPES__: JSON.stringify(JSON.stringify(firstIcons)),
    },
    banner: { js: COMPILE_AHEAD },
  });
  return { built, pageFiles: allPageFiles, latePageScripts };
}
