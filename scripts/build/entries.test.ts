/*
 * Runs `findEntries` and `assignPacks` on small made-up inputs. The first gets source texts
 * through `found`, which gathers the complaints in a list; the second gets sets of file paths and
 * answers with the script of each file.
 */
import { expect, it } from "vitest";
import { findEntries } from "./entries";
import { assignPacks } from "./packs";

function found(files: Record<string, string>) {
  const problems: string[] = [];
  const sources = Object.entries(files).map(([path, text]) => ({ path, text }));
  const entries = findEntries(sources, (problem) => problems.push(problem));
  return { problems, lists: Object.fromEntries(entries.map(({ id, lists }) => [id, lists])) };
}

const screen = (members: string) => `export default defineScreen({\n${members}\n  mount,\n});\n`;

// `toEqual` passes over undefined members, so lists that an entry lacks need no mention. The
// `offers` of `inner` stand four spaces in and do not count, and `tabs/screen.ts` is no entry,
// since a screen lies directly in its area's folder.
it("finds the entries by their file names, and reads only the declaration's own lists", () => {
  expect(
    found({
      "modules/pay/screen.ts": screen(`  routes: ["payroll"],
  // offers: ["old"],
  ifLoaded: [
    "repaint", // not "this"
    "close",
  ],
  inner: {
    offers: ["no"],
  },`),
      "modules/pay/tabs/slip.entry.ts": `export default defineEntry({ offers: ["a"], startsFor: ["manager"], mount });`,
      "modules/pay/tabs/screen.ts": "",
    }),
  ).toEqual({
    problems: [],
    lists: {
      pay: { routes: ["payroll"], ifLoaded: ["repaint", "close"] },
      "pay.slip": { offers: ["a"], startsFor: ["manager"] },
    },
  });
});

it.each([
  ["  offers: NAMES,", "plain strings"],
  ['  offers: ["b", ...MORE],', "plain strings"],
  ["  offers,", "plain strings"],
  ['  ifLoaded: ["taken"],', "both have the name taken"],
  ['  routes: ["team"],', "both have the route team"],
])("refuses %s", (member, problem) => {
  // Holds the route and the name that the last two rows claim again. There `ifLoaded` clashes with
  // `offers`, because both lists draw on one set of names.
  const other = screen('  routes: ["team"],\n  offers: ["taken"],');
  expect(found({ "modules/a/screen.ts": other, "modules/b/screen.ts": screen(member) }).problems).toEqual([
    expect.stringContaining(problem),
  ]);
});

it("ships every file once, and to as few people as it can", () => {
  const both = [
    "lib/html.ts",
    "lib/domain/people.ts",
    "lib/domain/money.ts",
    "lib/screen/read.ts",
    "lib/screen/charts/parts/axis.ts",
  ];
  const packs = assignPacks(
    new Set(["lib/html.ts"]),
    new Map([
      ["workday", new Set(["lib/domain/money.ts", "lib/screen/read.ts"])],
      ["portal", new Set([...both, "modules/portal/tabs.ts", "lib/screen/table.ts"])],
      ["portal.top", new Set([...both, "modules/portal/tabs.ts", "modules/portal/top.ts"])],
    ]),
  );
  // `money.ts` is used by `workday` and goes to `lib`; `people.ts` is shared without it, hence
  // `lib-more`. `html.ts` stays with the page although both portal entries use it.
  expect(Object.fromEntries(packs)).toEqual({
    "lib/html.ts": "page",
    "lib/domain/money.ts": "lib",
    "lib/screen/read.ts": "lib",
    "lib/domain/people.ts": "lib-more",
    "lib/screen/charts/parts/axis.ts": "lib-screen-charts",
    "lib/screen/table.ts": "portal",
    "modules/portal/tabs.ts": "portal~top",
    "modules/portal/top.ts": "portal.top",
  });
});
