/*
 * Covers the edges of linking and starting: a missing operation, a starter that throws, and a
 * global name claimed twice.
 */
import { expect, it, vi } from "vitest";
import { bridgeRuntime } from "./bridge-runtime";
import { linkModule } from "./link";
import { createRegistry } from "./registry";

it("a name that the bound module lacks is an error in the console, and its call does nothing", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  vi.stubGlobal("TarkelDomElements", {});
  const { cache } = linkModule({ name: "TarkelDomElements", file: "dom-elements" }).effects("cache");
  // Without a bridge the empty module still counts as bound, so the missing name is logged at
  // once. The deferred second look finds nothing either, but adds no log.
  expect(await cache({}, document)).toBeUndefined();
  expect(logged).toHaveBeenCalledExactlyOnceWith("[module] dom-elements has no cache");
});

it("a block starts once, and one that threw starts again", () => {
  const starter = vi.fn().mockImplementationOnce(() => {
    throw new Error("half way");
  });
  const registry = createRegistry({ probe: starter }, "Unknown block: ");
  expect(() => registry.start("probe")).toThrow("half way");
  expect(registry.start("probe")).toBe(registry.start("probe"));
  // One run threw and one succeeded; the last call got the kept result.
  expect(starter).toHaveBeenCalledTimes(2);
  // A name inherited from `Object.prototype` must not pass for a block.
  expect(() => registry.start("toString")).toThrow("Unknown block: toString");
});

it("no namespace takes a name from another or from the controller", () => {
  const target = { render() {} };
  const install = (namespace: string, ...names: string[]) =>
    bridgeRuntime.installFacades({ namespace, names, invoke() {}, target });
  expect(Object.keys(install("first", " a ", "a", ""))).toEqual(["a"]);
  // The same namespace may install its name again; only a different one collides.
  install("first", "a");
  expect(() => install("second", "a")).toThrow("second: global facade collision for a");
  expect(() => install("second", "render")).toThrow("second: global facade collision for render");
});
