import { readdirSync, readFileSync } from "node:fs";
import { promisedNames } from "../scripts/build/promised-names";
import { readSources } from "../scripts/build/sources";
import { expect, test } from "./support/app";

/** `shell/` and `app/` import each other: a name that nobody else reads, or offers them, is an import that was missed. */
const OUTSIDE = ["lib", "modules", "page"].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(".ts") && !/\.(test|fixture)\.ts$/.test(file))
    .map((file) => readFileSync(`${folder}/${file}`, "utf8")),
);

/** By its record, by its name in the list of what an entry offers, or taken out of the record with others. */
const isUsed = (name: string) =>
  [`\\b(globals|globalThis)\\??\\.${name}\\b`, `"${name}"`, `\\{[^{}]*\\b${name}\\b[^{}]*\\} = globals\\b`].some(
    (use) => OUTSIDE.some((text) => new RegExp(use).test(text)),
  );

/** The compiler takes `Globals` on trust. */
test("every global name that the contracts promise is published, and an area needs it", async ({ app }) => {
  const promised = readdirSync("contracts/globals")
    .map((file) => readFileSync(`contracts/globals/${file}`, "utf8"))
    .flatMap((text) => [...text.matchAll(/^ {2}interface Globals\b.*?^ {2}}/gms)].map(([body]) => body))
    .flatMap((body) => [...body.matchAll(/^ {4}(\w+)(\?)?[(:<]/gm)])
    .map(([, name = "", isOptional]) => ({ name, isOptional }));
  expect(promised.flatMap(({ name }) => (isUsed(name) ? [] : name))).toEqual([]);
  const always = promised.flatMap(({ name, isOptional }) => (isOptional ? [] : name));
  expect(always).toContain("showToast");
  const page = await app.open("owner", { route: "today" });
  expect(await page.evaluate((names) => names.filter((name) => !Object.hasOwn(window, name)), always)).toEqual([]);

  // A page that is still open is known to be too old by these.
  const listed = promisedNames(readSources(["app", "contracts", "lib", "modules", "page", "shell"]));
  const published = await page.evaluate(
    (records) => records.flatMap((name) => Object.keys(Object(Reflect.get(window, name)))),
    listed.filter((name) => /^Tarkel(?!Modules|Parcels|Texts)/.test(name)),
  );
  expect(published).toContain("discardRejected");
  expect(published.filter((name) => !listed.includes(name))).toEqual([]);
});
