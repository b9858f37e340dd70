// The page's script, the entries' scripts and what these share. The page's and the ground's run as a whole when they
// arrive, an entry's when it is opened, and of the others each module when it is first asked for. So the scripts of an
// entry may arrive in any order.
// What a file only imports by `later(() => import("./part"), "name")` is shipped apart, for after the first frame.
import { build, transform } from "esbuild";
import type { BuiltEntry } from "../../contracts/screen";
import { COMPILE_AHEAD } from "../../lib/net/compile-ahead";
import { moduleUrl, sheetUrl } from "../../lib/net/module-files";
import { errorMessage } from "../../lib/parse";
import type { FoundEntry } from "./entries";
import { createExchange, type Imports } from "./exchange";
import { drawnIconShapes, usedIconShapes } from "./icons";
import { assignPacks, GROUND_PACK, LATE_PAGE_PACK, PAGE_PACK } from "./packs";
import type { Site } from "./site";
import { areaOf, type Source } from "./sources";

interface ScriptInputs {
  /** In the order in which they run. */
  pageScripts: readonly string[];
  entries: readonly FoundEntry[];
  sources: readonly Source[];
  define: Record<string, string>;
  edition: string;
}

/** Tells the loader, and makes the place for what the scripts share. */
const hasArrived = (pack: string) => `(self.TarkelModules ??= {})["${pack}"] = () => {};`;

/** Besides the page: the entries that run much of their code before their first frame. */
const COMPILED_AHEAD: readonly string[] = ["workday"];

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
    const atOnce = all.filter((file) => needed.has(file) || (areaOf(file) && file.endsWith(".css")));
    return { atOnce: new Set(atOnce), late: new Set(all.filter((file) => !atOnce.includes(file))) };
  } catch (error) {
    site.report(`${root}: ${errorMessage(error)}`);
    return undefined;
  }
}

/** Builds the scripts and their sheets, and answers with what the page was told of the entries. */
export async function addScripts(site: Site, { pageScripts, entries, sources, define, edition }: ScriptInputs) {
  const imports: Imports = new Map();
  const roots = [...pageScripts, ...entries.map(({ path }) => path)];
  const reach = new Map(
    await Promise.all(roots.map(async (root) => [root, await trace(site, root, imports)] as const)),
  );
  const filesOf = (root: string) => [...(reach.get(root)?.atOnce ?? [])];
  const lateFilesOf = (root: string) => [...(reach.get(root)?.late ?? [])];
  const sound = entries.filter(({ path }) => reach.get(path));
  const pageFiles = new Set(pageScripts.flatMap(filesOf));
  const users = new Map([
    [LATE_PAGE_PACK, new Set(pageScripts.flatMap(lateFilesOf))],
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

  const exchange = createExchange(
    imports,
    packs,
    sources,
    new Set([PAGE_PACK, GROUND_PACK, ...sound.map(({ id }) => id)]),
    edition,
  );
  function bundlePack(pack: string, lines: readonly string[], options = {}): Promise<void> {
    return site.bundle(moduleUrl(pack), {
      stdin: { contents: lines.join("\n"), resolveDir: "." },
      plugins: [exchange.takeFor(pack)],
      define,
      ...options,
    });
  }

  const allPageFiles = new Set([...pageFiles, ...(users.get(LATE_PAGE_PACK) ?? [])]);
  const ofPage = (files: ReadonlySet<string>) =>
    sources.filter(({ path }) => files.has(path) || path.startsWith("page/"));
  const without = (shapes: object, others: object) =>
    Object.fromEntries(Object.entries(shapes).filter(([key]) => !(key in others)));
  const pageIcons = usedIconShapes(ofPage(allPageFiles));
  const firstIcons = drawnIconShapes(ofPage(pageFiles));
  const lateIcons = without(pageIcons, firstIcons);

  async function bundleEntry({ id, path, markup, sheet }: FoundEntry): Promise<void> {
    const files = [...filesOf(path), ...lateFilesOf(path)];
    const own = sources.filter((source) => files.includes(source.path));
    const texts = [...own, { path, text: markup }];
    const icons = { ...without(usedIconShapes(texts), pageIcons), ...without(drawnIconShapes(texts), firstIcons) };
    const place = `TarkelParcels["${id}"]`;
    const parcel = `(self.TarkelParcels ??= {})["${id}"] = ${JSON.stringify({ markup, icons })};`;
    const { code } = await transform(`${hasArrived(id)} ${parcel}`, { minify: true, charset: "utf8" });
    const ahead = COMPILED_AHEAD.includes(id) ? `${COMPILE_AHEAD}\n` : "";
    const lines = [
      `import entry from "./${path}";`,
      sheet ? `import "./${sheet}";` : "",
      ...exchange.offerAll(id),
      `${place}.evaluate = () => entry;`,
    ];
    // The modules run in a function of their own: other scripts that they need may come later than this one.
    await bundlePack(id, lines, {
      format: "esm",
      banner: { js: `${ahead}${code}${place}.evaluate=(()=>{"use strict";` },
      footer: { js: `return ${place}.evaluate()});` },
    });
  }

  const latePage = `TarkelModules["${LATE_PAGE_PACK}"] = () => {
    TarkelIcons?.add(${JSON.stringify(lateIcons)});
    TarkelIcons?.hydrate();
  }`;
  const shared = [...new Set(packs.values())].filter((pack) => !sound.some(({ id }) => id === pack));
  await Promise.all([
    ...sound.map(bundleEntry),
    ...shared
      .filter((pack) => pack !== PAGE_PACK)
      .map((pack) => {
        const offers = pack === GROUND_PACK ? exchange.offerAll(pack) : exchange.offerEach(pack);
        return bundlePack(pack, [hasArrived(pack), ...offers, pack === LATE_PAGE_PACK ? latePage : ""]);
      }),
  ]);

  const built = sound.map(({ id, area, path, lists }): BuiltEntry => {
    const packsOf = (files: readonly string[]) =>
      [...new Set(files.flatMap((file) => packs.get(file) ?? []))].filter((pack) => pack !== PAGE_PACK && pack !== id);
    const needed = [...packsOf(filesOf(path)), id];
    const late = packsOf(lateFilesOf(path)).filter((pack) => !needed.includes(pack));
    const sheets = needed.filter((pack) => site.files.has(sheetUrl(pack)));
    const hasCoreTexts = [...allPageFiles].some((file) => areaOf(file) === area);
    const described = { id, area, ...lists, ...(hasCoreTexts && { hasCoreTexts }), scripts: needed, sheets };
    return { ...described, ...(late.length && { late }) };
  });

  const latePacks = new Set([...allPageFiles].flatMap((file) => packs.get(file) ?? []));
  const latePageScripts = [
    ...[...latePacks].filter((pack) => pack !== PAGE_PACK && pack !== LATE_PAGE_PACK),
    LATE_PAGE_PACK,
  ];
  const runPage = pageScripts.filter((root) => reach.get(root)).map((root) => `import "./${root}";`);
  await bundlePack(PAGE_PACK, [...runPage, hasArrived(PAGE_PACK), ...exchange.offerAll(PAGE_PACK)], {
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
