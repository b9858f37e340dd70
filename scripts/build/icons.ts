import { icons } from "lucide";
import { iconKey } from "../../lib/dom/icon";
import { captures, type Source } from "./sources";

const SHAPES = new Map<string, unknown>(Object.entries(icons));

export function unknownIcons(sources: readonly Source[]): string[] {
  return sources.flatMap(({ path, text }) =>
    captures(text, /\bicon\("([^"]+)"|data-icon="([a-z0-9-]+)"|\bicon: "([a-z0-9-]+)"/g)
      .filter((name) => !SHAPES.has(iconKey(name)))
      .map((name) => `${path} uses the icon "${name}", the icon set has none`),
  );
}

/** Every quoted word that names an icon is shipped, so that names kept in tables need no list of their own. */
export function usedIconShapes(sources: readonly Source[]): Record<string, unknown> {
  const words = sources.flatMap(({ text }) => captures(text, /"([a-z][a-z0-9-]*)(?=")/g));
  const keys = [...new Set(words.map(iconKey))].filter((key) => SHAPES.has(key)).sort();
  return Object.fromEntries(keys.map((key) => [key, SHAPES.get(key)]));
}
