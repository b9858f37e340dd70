import { icons } from "lucide";
import { iconKey } from "../../lib/dom/icon";
import { captures, type Source } from "./sources";

function markupOf([tag, attributes]: [string, Record<string, unknown>]): string {
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`);
  return `<${tag}${written.join("")}/>`;
}

const SHAPES = new Map(Object.entries(icons).map(([key, strokes]) => [key, strokes.map(markupOf).join("")]));

export function unknownIcons(sources: readonly Source[]): string[] {
  return sources.flatMap(({ path, text }) =>
    captures(text, /\bicon\("([^"]+)"|data-icon="([a-z0-9-]+)"|\bicon: "([a-z0-9-]+)"/g)
      .filter((name) => !SHAPES.has(iconKey(name)))
      .map((name) => `${path} uses the icon "${name}", which is none of node_modules/lucide/dist/esm/icons`),
  );
}

function shapesNamedIn(texts: readonly string[]): Record<string, unknown> {
  const words = texts.flatMap((text) => captures(text, /"([a-z][a-z0-9-]*)(?=")/g));
  const keys = [...new Set(words.map(iconKey))].filter((key) => SHAPES.has(key)).sort();
  return Object.fromEntries(keys.map((key) => [key, SHAPES.get(key)]));
}

/** Every quoted word that names an icon is shipped, so that names kept in tables need no list of their own. */
export function usedIconShapes(sources: readonly Source[]): Record<string, unknown> {
  return shapesNamedIn(sources.map(({ text }) => text));
}

/** Those that a source draws for certain. A third of the words above mean something else, such as "text" or "phone". */
export function drawnIconShapes(sources: readonly Source[]): Record<string, unknown> {
  return shapesNamedIn(sources.flatMap(({ text }) => text.match(/\bicon\([^)]*|\b(data-icon=|icon: )"[^"]+"/g) ?? []));
}
