/*
 * Checks the lines that `offerAll` writes for a script whose module another script imports. The
 * exchange holds two files: `modules/a.ts` in pack `a` takes from `lib/cut.ts` in pack `page`,
 * which runs as a whole.
 */
import { expect, it } from "vitest";
import { createExchange } from "./exchange";

function exchangeOf(text: string, offered: string, edition = "") {
  return createExchange(
    new Map([["modules/a.ts", new Map([["../lib/cut", "lib/cut.ts"]])]]),
    new Map([
      ["lib/cut.ts", "page"],
      ["modules/a.ts", "a"],
    ]),
    [
      { path: "modules/a.ts", text },
      { path: "lib/cut.ts", text: offered },
    ],
    new Set(["page"]),
    edition,
  );
}

// Five letters of a hash are the key, and `_0` is the file's place among those offered. Types are
// dropped and a renamed import counts by its exported name. A namespace or late import names no
// members, so the whole module is offered.
it.each([
  ['import { cut, type Size } from "../lib/cut";', "export const cut = 1;", /\{ \w{5}: cut_0 \}/],
  [
    'import {\n  cut as halve,\n} from "../lib/cut";\nexport { join } from "../lib/cut";',
    "",
    /\{ \w{5}: cut_0,\w{5}: join_0 \}/,
  ],
  ['import * as cutting from "../lib/cut";', "", /TarkelModules\["lib\/cut.ts"\] = \(\) => all_0;/],
  ['const cut = later(() => import("../lib/cut"), "cut");', "", /TarkelModules\["lib\/cut.ts"\] = \(\) => all_0;/],
  // The value at the time of the import would be an old one.
  ['import { cut } from "../lib/cut";', "export let cut: Knife;", /TarkelModules\["lib\/cut.ts"\] = \(\) => all_0;/],
])("a script offers the others what they take by %j", (text, offered, shared) => {
  const exchange = exchangeOf(text, offered);
  expect(exchange.offerAll("page").join()).toMatch(shared);
  // Nothing imports from `modules/a.ts`, so its script has nothing to offer.
  expect(exchange.offerAll("a")).toEqual([]);
});

it("a page of another edition has nothing under the names that a screen takes", () => {
  // The edition is part of what is hashed, so the same file and name get another key.
  const [older, newer] = ["1", "2"].map((edition) => exchangeOf('import { cut } from "../lib/cut";', "", edition));
  expect(older?.offerAll("page")).not.toEqual(newer?.offerAll("page"));
});
