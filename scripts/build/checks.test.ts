/*
 * Feeds small made-up sources to the build's checks and compares the lists of messages that come
 * back. Most cases only count the messages; where the wording or the named file matters, the text
 * itself is compared. The case about older browsers also reads the real file of supplies by a path
 * from the project's root, so it must be run from there and its counts depend on what that file
 * supplies.
 */
import { readFileSync } from "node:fs";
import { expect, it } from "vitest";
import {
  classesOfTwoAreas,
  forbiddenImports,
  importCircles,
  lackedByPhones,
  missingElements,
  rulesForAnyFollower,
  unsuppliedCalls,
  unsuppliedProperties,
} from "./checks";
import { unknownIcons } from "./icons";

it.each([
  ["modules/workday/a.ts", "./editor/b", true],
  ["modules/workday/a.ts", "../../lib/html", true],
  ["modules/workday/a.ts", "../summary/month", false],
  ["modules/workday/a.ts", "../../shell/state", false],
  ["shell/live/a.ts", "../state", true],
  ["shell/live/a.ts", "../../app/door", false],
  ["modules/workday/a.ts", "hono", false],
  ["modules/workday/a.test.ts", "../../server/app", true],
  ["lib/a.ts", "../shell/kit/icons", false],
  ["server/a.ts", "hono", true],
])("%s importing %s is allowed: %s", (path, specifier, allowed) => {
  // Spread over several lines on purpose, since the pattern has to follow an import to its `from`
  // across line breaks.
  const text = `import {\n  type One,\n  two,\n} from "${specifier}";`;
  expect(forbiddenImports([{ path, text }])).toHaveLength(allowed ? 0 : 1);
});

it("names a circle of imports, but none that types or a later load close", () => {
  // Only a and b import each other's values. The way from a to c is a type, and c loads itself by
  // a call, so neither is followed. "./a" also has to be found as `a/index.ts`.
  const sources = [
    { path: "lib/a/index.ts", text: 'import { b } from "../b";\nimport type { C } from "../c";' },
    { path: "lib/b.ts", text: 'import {\n  type A,\n  a,\n} from "./a";' },
    { path: "lib/c.ts", text: 'import { b } from "./b";\nconst later = () => import("./c");' },
  ];
  expect(importCircles(sources)).toEqual(["imports go in a circle: lib/a/index.ts → lib/b.ts → lib/a/index.ts"]);
});

it("names expressions that an older browser cannot make", () => {
  const texts = ["/(?<=a)b/", "/(?<!a)b/", "/(?<name>a)(?=b)(?!c)/", 'part.matches("a:has(b)")'];
  // The two that look behind and the `:has` are found. The third text passes: a named group begins
  // with the same `(?<`, but no `=` or `!` follows.
  expect(lackedByPhones(texts.map((text, index) => ({ path: `${index}.ts`, text })))).toHaveLength(3);
});

it("names what a page without the page's script calls and an older browser lacks", () => {
  const supplies = readFileSync("shell/kit/older-browsers.ts", "utf8");
  const lacking = [
    "a.ariaBusy=null",
    "[2,1].toSorted()",
    "AbortSignal.any([a,b])",
    "URL.canParse(a)",
    "return Response.json({})",
  ];
  // `response.json()` differs from the supplied `Response.json(` only in its first letter, so the
  // search must heed case.
  const sound = ["await response.json()", "AbortSignal.abort()", "new URL(a)", "list.sort()"];
  const built = [...lacking, ...sound].map((text, index) => ({ path: `/${index}.js`, text }));
  expect(unsuppliedCalls(supplies, built)).toHaveLength(lacking.length);
  const element = { path: "a.ts", text: "element.ariaBusy = element.ariaColCount = null" };
  expect(unsuppliedProperties(supplies, [element])).toEqual([expect.stringContaining("a.ts uses ariaColCount")]);
});

it("names icons and elements that do not exist", () => {
  const text = 'icon("refresh-cw") icon("no-such") <i data-icon="nor-this">';
  expect(unknownIcons([{ path: "a.ts", text }])).toHaveLength(2);
  // One message for "gone", as `data-id` is no id, and one for "here", which stands twice.
  expect(missingElements(["here", "gone"], '<p id="here"><p data-id="gone"><p id="here">')).toHaveLength(2);
});

it("names a class that two areas style, unless a shared sheet or the area's own class is before it", () => {
  const rules = (name: string) => `.${name} > b,\n.${name}-title {\n  & .inner {\n    color: red;\n  }\n}\n`;
  // Only `.check` is left to report. `.btn` is in the shared sheet, and `.common` stands behind
  // each area's own class, which is the one that counts. The second `.check` is indented by its
  // media query and must still be seen.
  const sheets = [
    { path: "assets/base.css", text: rules("btn") },
    { path: "modules/one/one.css", text: `${rules("check")}${rules("btn")}${rules("one .common")}` },
    {
      path: "modules/two/a/two.css",
      text: `@media print {\n  .check {\n  }\n}\n${rules("btn")}${rules("two .common")}`,
    },
  ];
  expect(classesOfTwoAreas(sheets)).toEqual(["modules/two/a/two.css and modules/one/one.css both style .check"]);
});

// The number is that of messages per sheet. A class before the sign, as in `.is-muted + *`, is
// allowed, and a sum inside `calc` must not be taken for a selector.
it.each([
  [".list > * + * {", 1],
  ["  &:not(.is-missing) + * {", 1],
  [".photo > img ~ * {", 1],
  [".note > h3 + * {", 1],
  [".list > :where(:not(:first-child)) {", 0],
  [".is-muted + * > .note {", 0],
  ["  width: calc(2 * var(--s1) + 2 * var(--s2));", 0],
])("names a rule for whatever follows any element: %s", (text, found) => {
  expect(rulesForAnyFollower([{ path: "a.css", text }])).toHaveLength(found);
});
