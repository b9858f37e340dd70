// How the scripts share their modules. One that runs as a whole puts what others take from it into `TarkelShared`, each
// under a short key that follows from its file and name alone: a page may still be open when newer scripts arrive. What is
// taken as a module stands in `TarkelModules`, by source file.
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { relative } from "node:path";
import type { Plugin } from "esbuild";
import { PAGE_PACK } from "./packs";
import type { Source } from "./sources";

/** For each file, the files that its import specifiers lead to. */
export type Imports = Map<string, Map<string, string>>;

const LATE_IMPORT = /=> import\("([^"]+)"\)/g;
const STATEMENT = /^(?:import|export) (type )?([^;"]*?)(?: from )?"([^"]+)";$/gm;

/** Gives every name of every file its key. Two equal ones are as good as impossible, and would be two values for one name. */
function createKeys(edition: string) {
  const owners = new Map<string, string>();
  return (file: string, name: string): string => {
    const owner = `${file}:${name}`;
    const digest = createHash("sha256").update(`${edition} ${owner}`).digest("base64");
    const key = digest.replace(/[^a-z]/gi, "").slice(0, 5);
    const other = owners.get(key) ?? owner;
    if (other !== owner) throw new Error(`${owner} and ${other} have the same key; rename one`);
    owners.set(key, owner);
    return key;
  };
}

/** The names that a source takes from that import; nothing when it may take any. */
function namesTaken(text: string, specifier: string): string[] | undefined {
  const clauses = [...text.matchAll(STATEMENT)].flatMap(([, isType, clause = "", from]) =>
    from === specifier && !isType ? [clause] : [],
  );
  if (!clauses.length || !clauses.every((clause) => /^(\{[^{}]*\})?$/.test(clause))) return undefined;
  const items = clauses.flatMap((clause) => clause.replace(/[{}]/g, "").split(","));
  return items.map((item) => item.trim()).flatMap((item) => /^(?!type )\w+/.exec(item) ?? []);
}

export function createExchange(
  imports: Imports,
  packs: ReadonlyMap<string, string>,
  sources: readonly Source[],
  /** The scripts that run as a whole. */
  wholePacks: ReadonlySet<string>,
  /** Of what they call without an import. A page of another one is too old for them. */
  edition: string,
) {
  const keyOf = createKeys(edition);
  const texts = new Map(sources.map(({ path, text }) => [path, text]));
  const takings = [...imports].flatMap(([file, targets]) =>
    [...targets].flatMap(([specifier, target]) => {
      const [pack, from] = [packs.get(file), packs.get(target)];
      // A variable that its module still changes must be read there each time.
      const isPlain = !/^export let /m.test(texts.get(target) ?? "");
      const names = isPlain ? namesTaken(texts.get(file) ?? "", specifier) : undefined;
      return pack === from ? [] : [{ pack, from, target, names }];
    }),
  );

  /** What one script takes of a file, or all of them; nothing when that must be the whole module. */
  function namesOf(file: string, taker?: string): string[] | undefined {
    const some = takings.filter(({ pack, target }) => target === file && (!taker || pack === taker));
    if (some.some(({ names }) => !names)) return undefined;
    return [...new Set(some.flatMap(({ names = [] }) => names))].sort();
  }

  /** In the order of evaluation, which is also the order of the sheets. */
  function offered(pack: string): string[] {
    const wanted = new Set(takings.map(({ target }) => target));
    return [...packs.keys()].filter((file) => packs.get(file) === pack && wanted.has(file));
  }

  /** The scripts and the sheets that a late file needs. */
  function filesFor(target: string): [scripts: string[], sheets: string[]] {
    const needed = new Set([target]);
    for (const file of needed) for (const next of imports.get(file)?.values() ?? []) needed.add(next);
    const packsOf = (files: string[]) =>
      [...new Set(files.flatMap((file) => packs.get(file) ?? []))].filter((each) => each !== PAGE_PACK);
    return [packsOf([...needed]), packsOf([...needed].filter((file) => file.endsWith(".css")))];
  }

  /**
   * A page that stays open over an update may lack what is new. Then the entry fails to open, and neither breaks in the
   * middle nor counts with a rate that is not there. `TarkelIsOutdated` throws, and has the update offered.
   */
  function taken(file: string, pack: string): string {
    if (file.endsWith(".css")) return "";
    const names = namesOf(file, pack);
    const module = `(TarkelModules["${file}"] ?? TarkelIsOutdated)()`;
    if (!names) return `module.exports = ${module}`;
    const isShared = wholePacks.has(packs.get(file) ?? "") && namesOf(file);
    const members = names.map((name) => `${isShared ? keyOf(file, name) : name}: ${name} = TarkelIsOutdated`);
    return `export var { ${members} } = ${isShared ? "TarkelShared" : module}`;
  }

  return {
    /** For a script whose modules are evaluated one by one, when somebody first asks for them. */
    offerEach: (pack: string) => offered(pack).map((file) => `TarkelModules["${file}"] = () => require("./${file}");`),
    /** For one that runs as a whole. Its modules need no wrapping, which makes it smaller and quicker. */
    offerAll(pack: string): string[] {
      const shared: string[] = [];
      const lines = offered(pack).map((file, index) => {
        if (file.endsWith(".css")) return `import "./${file}";`;
        const names = namesOf(file);
        if (!names) return `import * as all_${index} from "./${file}"; TarkelModules["${file}"] = () => all_${index};`;
        shared.push(...names.map((name) => `${keyOf(file, name)}: ${name}_${index}`));
        return `import { ${names.map((name) => `${name} as ${name}_${index}`)} } from "./${file}";`;
      });
      if (shared.length) lines.push(`Object.assign((self.TarkelShared ??= {}), { ${shared} });`);
      return lines;
    },
    takeFor: (pack: string): Plugin => ({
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
          contents: taken(path.slice(0, -1), pack),
        }));
      },
    }),
  };
}
