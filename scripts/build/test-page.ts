import * as manifest from "../manifest.ts";
import { findEntries } from "./entries.ts";
import { assembleMarkup } from "./page.ts";
import { readSources } from "./sources.ts";

/** What the build would find, for module tests: they run from the sources and have no file system. */
export function testPage() {
  // What is wrong with an entry is the build's to say, and must not fail the tests of other areas.
  const entries = findEntries(readSources(["modules", "shell"]), () => {});
  return {
    body: /<body[^>]*>([\s\S]*)<\/body>/.exec(assembleMarkup("page/index.html"))?.[1] ?? "",
    sources: [...manifest.PAGE_STYLES.map((name) => `assets/${name}`), ...Object.values(manifest.PAGE_SCRIPTS)],
    entries,
  };
}

export type TestPage = ReturnType<typeof testPage>;
