import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "./support/app";

/** The compiler takes `Globals` on trust, and a bridge member whose target is missing does nothing, silently. */
test("every global name that the contracts promise is published", async ({ app }) => {
  const promised = readdirSync("contracts/globals")
    .map((file) => readFileSync(`contracts/globals/${file}`, "utf8"))
    .flatMap((text) => [...text.matchAll(/^ {2}interface Globals\b.*?^ {2}}/gms)].map(([body]) => body))
    .flatMap((body) => [...body.matchAll(/^ {4}(\w+)[(:<]/gm)].flatMap(([, name]) => name ?? []));
  expect(promised).toContain("showToast");
  const page = await app.open("owner", { route: "today" });
  expect(await page.evaluate((names) => names.filter((name) => !Object.hasOwn(window, name)), promised)).toEqual([]);
});
