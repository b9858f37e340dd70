import { readFile } from "node:fs/promises";
import type { Plugin } from "esbuild";

// The browser keeps its rules by the class, identifier or element that their last part names, and tries on an element only
// those that could fit it. `:is(.a, .b)` names none, so such a rule is tried on every element of the page, each time that
// one is styled. `:is(.a)` is kept under its class. So the built sheets have a selector for each of a list's members.

/** Followed by the block's brace. A comment before it, or the rules around it, are no part of it. */
const SELECTORS_WITH_LIST = /\/\*[\s\S]*?\*\/|[^{};/]*:(?:is|where)\([^{};]*(?=\{)/g;
const PART = /::[\w-]+|[:#.]?[\w-]+|\[[^\]]*\]/g;

/** The members of a list, and where its closing bracket stands. */
function listAt(text: string, start: number): { members: string[]; end: number } {
  const members: string[] = [];
  let [depth, memberStart, end] = [0, start, start];
  for (; end < text.length && depth >= 0; end++) {
    const sign = text[end] ?? "";
    if ("([".includes(sign)) depth++;
    if (")]".includes(sign)) depth--;
    if (depth < 0 || (sign === "," && depth === 0)) {
      members.push(text.slice(memberStart, end).trim());
      memberStart = end + 1;
    }
  }
  if (depth === 0) members.push(text.slice(memberStart).trim());
  return { members, end };
}

/** A list weighs as much as its heaviest member, so only members of one weight can stand alone. */
function weight(selector: string): string {
  // What a function weighs depends on what is in it.
  if (selector.includes("(")) return selector;
  const parts = selector.match(PART) ?? [];
  const count = (kind: RegExp) => parts.filter((part) => kind.test(part)).length;
  return [count(/^#/), count(/^(?:\.|\[|:(?!:))/), count(/^(?:\w|::)/)].join();
}

function spread(selector: string, from = 0): string[] {
  const opening = /:[\w-]+\(/g;
  opening.lastIndex = from;
  const found = opening.exec(selector);
  if (!found) return [selector];
  const { members, end } = listAt(selector, opening.lastIndex);
  const isWeightless = found[0] === ":where(";
  const isOneWeight = found[0] === ":is(" && new Set(members.map(weight)).size === 1;
  if (members.length < 2 || !(isWeightless || isOneWeight)) return spread(selector, end);
  const [before, after] = [selector.slice(0, opening.lastIndex), selector.slice(end - 1)];
  return members.flatMap((member) => spread(`${before}${member}${after}`, before.length + member.length));
}

export function spreadLists(sheet: string): string {
  return sheet.replace(SELECTORS_WITH_LIST, (selectors) => {
    const [space = ""] = /^\s*/.exec(selectors) ?? [];
    if (/^\s*(?:@|\/\*)/.test(selectors)) return selectors;
    return `${space}${listAt(selectors, 0)
      .members.flatMap((selector) => spread(selector))
      .join(", ")} `;
  });
}

export const spreadListsOfSheets: Plugin = {
  name: "spread-lists",
  setup({ onLoad }) {
    onLoad({ filter: /\.css$/, namespace: "file" }, async ({ path }) => ({
      contents: spreadLists(await readFile(path, "utf8")),
      loader: "css",
    }));
  },
};
