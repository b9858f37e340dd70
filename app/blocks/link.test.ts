import { beforeEach, expect, it, vi } from "vitest";
import { bridgeRuntime } from "./bridge-runtime";
import { linkModule, type ModuleDeclaration } from "./link";
import { createRegistry } from "./registry";

let scripts: HTMLScriptElement[];
let serial = 0;

beforeEach(() => {
  scripts = [];
  // Held back from the page, so that the test decides when and how each script arrives.
  vi.spyOn(document.head, "append").mockImplementation((script) => {
    if (script instanceof HTMLScriptElement) scripts.push(script);
  });
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

function block(ways: Partial<ModuleDeclaration<string>> = {}) {
  const name = `TarkelProbe${++serial}`;
  const calls: string[] = [];
  const record = (call: string) => () => calls.push(call);
  const link = linkModule({ name, file: "presence", load: "use", bridge: {}, ...ways });
  async function script(index: number, outcome: "load" | "error"): Promise<void> {
    await vi.waitFor(() => expect(scripts[index]).toBeDefined());
    if (outcome === "load")
      vi.stubGlobal(name, { bind() {}, wire: record("wire"), one: record("one"), two: record("two") });
    scripts[index]?.dispatchEvent(new Event(outcome));
  }
  return { link, calls, script, ...link.effects("one", "two") };
}

it("early calls share one request and run in order; later ones run at once", async () => {
  const { one, two, calls, script } = block();
  const early = [two(), one()];
  await script(0, "load");
  await Promise.all(early);
  one();
  expect([scripts.length, calls]).toEqual([1, ["two", "one", "one"]]);
});

it("asks again after a failure and runs the remembered binder first, once", async () => {
  const { link, one, calls, script } = block();
  const wire = link.binder("wire");
  wire();
  const lost = one();
  await script(0, "error");
  expect(await lost).toBeUndefined();
  wire();
  const kept = one();
  await script(1, "load");
  await kept;
  expect(calls).toEqual(["wire", "one"]);
});

it("a rejecting block fails its loader but never a forwarded call", async () => {
  const { link, one, script } = block({ rejectWith: "Нет модуля" });
  const outcomes = Promise.allSettled([link.load(), one()]);
  await script(0, "error");
  expect(await outcomes).toEqual([{ status: "rejected", reason: new Error("Нет модуля") }, { status: "fulfilled" }]);
});

it("binds a module only together with its companion, and repeats only the script that failed", async () => {
  const companion = block();
  const { link, script } = block({ companion: companion.link });
  const first = link.load();
  await script(0, "load");
  await companion.script(1, "error");
  expect([await first, link.bound()]).toEqual([undefined, undefined]);
  const second = link.load();
  await companion.script(2, "load");
  expect([Boolean(await second), scripts.length]).toEqual([true, 3]);
});

it("requests nothing for a module that is not built, and answers by the built-in rule", async () => {
  const { link, one } = block({ file: "not-in-the-manifest", load: "start", rejectWith: "Нет модуля" });
  const { title } = link.answers({ title: () => "Город" });
  expect([await one(), await link.load(), title(), scripts]).toEqual([undefined, undefined, "Город", []]);
});

it("a block starts once, and one that threw starts again", () => {
  const starter = vi.fn().mockImplementationOnce(() => {
    throw new Error("half way");
  });
  const registry = createRegistry({ probe: starter }, "Unknown block: ");
  expect(() => registry.start("probe")).toThrow("half way");
  expect(registry.start("probe")).toBe(registry.start("probe"));
  expect(starter).toHaveBeenCalledTimes(2);
  expect(() => registry.start("toString")).toThrow("Unknown block: toString");
});

it("no namespace takes a name from another or from the controller", () => {
  const target = { render() {} };
  const install = (namespace: string, ...names: string[]) =>
    bridgeRuntime.installFacades({ namespace, names, invoke() {}, target });
  expect(Object.keys(install("first", " a ", "a", ""))).toEqual(["a"]);
  install("first", "a");
  expect(() => install("second", "a")).toThrow("second: global facade collision for a");
  expect(() => install("second", "render")).toThrow("second: global facade collision for render");
});
