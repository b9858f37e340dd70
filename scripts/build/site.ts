/*
 * Gathers what the build makes in one map in memory, by address, without writing to disk. Bundles
 * and copied folders fill the same map, so a later file replaces an earlier one at the same
 * address. A bundle that fails adds to the problems instead of throwing, so bundles running beside
 * it go on, and the caller learns of it from that list.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type BuildOptions, build } from "esbuild";
import { errorMessage } from "../../lib/parse";
import { BROWSERS } from "../manifest";

export type Site = ReturnType<typeof createSite>;

/** The built files by their address, and what went wrong on the way. */
export function createSite() {
  const files = new Map<string, string | Uint8Array>();
  const problems: string[] = [];

  function report(problem: string): void {
    problems.push(problem);
  }

  /** A script that imports sheets also gives a sheet of its own name. */
  async function bundle(url: string, options: BuildOptions): Promise<void> {
    try {
      const { outputFiles } = await build({
        bundle: true,
        minify: true,
        sourcemap: "linked",
        charset: "utf8",
        target: BROWSERS,
        logLevel: "silent",
        loader: { ".woff2": "file" },
        assetNames: "assets/fonts/[name]",
        external: ["/assets/*"],
        ...options,
        outfile: join("/site", url),
        write: false,
      });
      for (const { path, contents } of outputFiles) {
        // The made-up root `/site` is cut off again: `/site/a/b.js` is kept as `/a/b.js`. On
        // Windows a drive letter goes with it.
        files.set(path.replaceAll("\\", "/").split("/site")[1] ?? "", contents);
      }
    } catch (error) {
      report(`${url}: ${errorMessage(error)}`);
    }
  }

  function addFolder(folder: string, url: string): void {
    if (!existsSync(folder)) return;
    for (const found of readdirSync(folder, { withFileTypes: true })) {
      const [path, address] = [join(folder, found.name), `${url}/${found.name}`];
      if (found.isDirectory()) addFolder(path, address);
      else files.set(address, readFileSync(path));
    }
  }

  return { files, problems, report, bundle, addFolder };
}
