/*
 * Assembles a page or a fragment from an HTML file whose comments serve as directives. Included
 * files go through the same steps with the same inputs, while inlined scripts and sheets are
 * bundled by esbuild first. The settings are filled in after that, and indentation and blank lines
 * go last.
 */
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { buildSync } from "esbuild";
import { MIN_PASSWORD_LENGTH } from "../../lib/domain/password.ts";
import { DEFAULT_CITY, WEB_VERSION } from "../../lib/settings.ts";
import { BROWSERS } from "../manifest.ts";

interface PageInputs {
  /** The tags of the page's script and of the sheet that its modules import. */
  scriptTags: string;
  /**
   * Passed to esbuild, which replaces these names in the inlined code by the given expressions.
   */
  define: Record<string, string>;
}

function inlined(file: string, define: PageInputs["define"]): string {
  const options = { bundle: true, minify: true, write: false, charset: "utf8" } as const;
  const target = ["es2020", ...BROWSERS];
  // Synchronous, because the callback of `replace` that asks for it must return the text at once.
  const text = buildSync({ ...options, target, entryPoints: [`page/${file}`], define }).outputFiles[0]?.text.trim();
  return file.endsWith(".css") ? `<style>${text}</style>` : `<script>${text}</script>`;
}

/**
 * Resolves `<!-- include file -->` (beside the including file, else under `page/`), `<!-- inline file -->`,
 * `<!-- scripts -->` and the `{{SETTINGS}}`.
 */
export function assembleMarkup(path: string, inputs: PageInputs = { scriptTags: "", define: {} }): string {
  return readFileSync(path, "utf8")
    .replace(/<!--([\s\S]*?)-->/g, (_comment, text: string) => {
      // A comment that fits none of the three forms leaves `directive` undefined and is dropped
      // from the markup.
      const [, directive, target = ""] = /^ (include|inline|scripts) (?:(\S+) )?$/.exec(text) ?? [];
      const beside = join(dirname(path), target);
      if (directive === "include") return assembleMarkup(existsSync(beside) ? beside : `page/${target}`, inputs);
      if (directive === "inline") return inlined(target, inputs.define);
      return directive === "scripts" ? inputs.scriptTags : "";
    })
    .replaceAll("{{WEB_VERSION}}", String(WEB_VERSION))
    .replaceAll("{{MIN_PASSWORD_LENGTH}}", String(MIN_PASSWORD_LENGTH))
    .replaceAll("{{DEFAULT_CITY}}", DEFAULT_CITY.title)
    .replace(/^\s+/gm, "");
}
