import { readFileSync } from "node:fs";
import { buildSync } from "esbuild";
import { DEFAULT_CITY, WEB_VERSION } from "../../lib/settings";

export interface PageScript {
  url: string;
  /** The modules it carries; each leaves its marker on the tag. */
  modules: readonly string[];
}

export interface PageInputs {
  scripts: readonly PageScript[];
  define: Record<string, string>;
}

function scriptTag({ url, modules }: PageScript): string {
  const markers = modules.map((name) => `data-tarkel-${name}="1"`).join(" ");
  return `<script defer src="${url}?v=${WEB_VERSION}" ${markers}></script>`;
}

function inlined(file: string, define: PageInputs["define"]): string {
  const options = { bundle: true, minify: true, write: false, charset: "utf8", target: "es2020" } as const;
  const text = buildSync({ ...options, entryPoints: [`page/${file}`], define }).outputFiles[0]?.text.trim();
  return file.endsWith(".css") ? `<style>${text}</style>` : `<script>${text}</script>`;
}

/** Resolves `<!-- include file -->`, `<!-- inline file -->`, `<!-- scripts -->` and the `{{SETTINGS}}`. */
export function assemblePage(file: string, inputs: PageInputs): string {
  return readFileSync(`page/${file}`, "utf8")
    .replace(/<!--([\s\S]*?)-->/g, (_comment, text: string) => {
      const [, directive, target = ""] = /^ (include|inline|scripts) (?:(\S+) )?$/.exec(text) ?? [];
      if (directive === "include") return assemblePage(target, inputs);
      if (directive === "inline") return inlined(target, inputs.define);
      return directive === "scripts" ? inputs.scripts.map(scriptTag).join("\n") : "";
    })
    .replaceAll("{{WEB_VERSION}}", String(WEB_VERSION))
    .replaceAll("{{DEFAULT_CITY}}", DEFAULT_CITY.title)
    .replace(/^\s+/gm, "");
}
