// All blocks start in one page in which every module counts as built and no script arrives by itself.
import "../state";
import "../helpers";
import "../live/live-scope";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { BlockPromise, ModulePromise } from "./blocks.fixture";
import { callGlobal } from "./bridge";
import { bridgeRuntime } from "./bridge-runtime";
import { CORE_BLOCKS } from "./core/core-blocks.fixture";
import { coreBridgesRuntime } from "./core-bridges-runtime";
import { nonFinancialScreensRuntime } from "./nonfinancial-screens-runtime";
import { SCREEN_BLOCKS } from "./screens/screen-blocks.fixture";
import { words } from "./untyped";

vi.mock(import("../../lib/net/module-files"), async (original) => ({ ...(await original()), isBuilt: () => true }));

const BLOCKS = [...CORE_BLOCKS, ...SCREEN_BLOCKS];
const scripts: HTMLScriptElement[] = [];
const toasts: unknown[] = [];
const starts = new Map<string, { published: string[]; requested: string[]; errors: unknown[] }>();

const fileOf = (script: HTMLScriptElement) => script.src.replace(/^.*\/(.*)\.js.*$/, "$1");
const requestsFor = (file: string) => scripts.filter((script) => fileOf(script) === file);
const bridgeNameOf = (module: ModulePromise) => module.bridgeName ?? `${module.name}Bridge`;
const globalOf = (entry: string) => entry.replace(/:.*/, "");
const operationOf = (entry: string) => entry.replace(/.*:/, "");
const settle = () => vi.advanceTimersByTimeAsync(0);

function registryOf(block: BlockPromise) {
  return CORE_BLOCKS.includes(block) ? coreBridgesRuntime : nonFinancialScreensRuntime;
}

beforeAll(async () => {
  // No request runs into its time limit, however slow the machine.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  document.head.append = (script) => script instanceof HTMLScriptElement && scripts.push(script);
  Object.assign(globalThis, { showToast: (message: string) => toasts.push(message) });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const errors = vi.spyOn(console, "error");
  for (const block of BLOCKS) {
    const before = { names: new Set(Object.keys(globalThis)), scripts: scripts.length };
    errors.mockClear();
    registryOf(block).start(block.name);
    registryOf(block).start(block.name);
    await settle();
    starts.set(block.name, {
      published: Object.keys(globalThis).filter((name) => !before.names.has(name)),
      requested: scripts.slice(before.scripts).map(fileOf),
      errors: errors.mock.calls.flat(),
    });
  }
});

beforeEach(() => {
  toasts.length = 0;
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

afterAll(() => void vi.useRealTimers());

/** Publishes a module whose operations only note that they were called. */
function publishProbe({ name, operations, binder = "" }: ModulePromise) {
  const calls: unknown[][] = [];
  const bind = vi.fn();
  const probe = (operation: string) => [
    operation,
    (...args: unknown[]) => {
      calls.push([operation, ...args]);
      return operation;
    },
  ];
  Reflect.set(globalThis, name, {
    bind,
    ...Object.fromEntries(words(`${operations} ${binder}`).map(operationOf).map(probe)),
  });
  return { calls, bind };
}

async function answerLastRequest(file: string, outcome: "load" | "error"): Promise<void> {
  requestsFor(file).at(-1)?.dispatchEvent(new Event(outcome));
  await settle();
}

it("the table has every core block", () => {
  expect(CORE_BLOCKS.map(({ name }) => name)).toEqual(coreBridgesRuntime.dependencyManifest.blocks);
});

describe.each(BLOCKS)("$name", ({ name, names, records = {}, rootRequests, modules = [] }) => {
  const bridges = modules.flatMap((module) => (module.bridge ? [[bridgeNameOf(module), module.bridge] as const] : []));
  const allRecords = [...Object.entries(records), ...bridges];

  it("publishes its names once, offers whole bridges and requests only what it needs at the start", () => {
    const { published = [], requested = [], errors } = starts.get(name) ?? {};
    const operations = modules.flatMap((module) => words(`${module.operations} ${module.binder ?? ""}`).map(globalOf));
    const promised = [...words(names), ...operations, ...allRecords.map(([record]) => record)];
    const eager = modules.filter((module) => module.requested === "start").map((module) => module.file);
    const lacking = allRecords.flatMap(([record, members]) => {
      const offered = Reflect.get(globalThis, record);
      expect(Object.isFrozen(offered), record).toBe(true);
      return words(members).filter((member) => offered[member] === undefined);
    });
    expect({ errors, lacking, unpublished: promised.filter((one) => !published.includes(one)) }).toEqual({
      errors: [],
      lacking: [],
      unpublished: [],
    });
    expect(requested.sort()).toEqual([...eager, ...words(rootRequests)].sort());
  });

  it.each(modules)(
    "$file: answers without it, asks again after a failure, then forwards everything",
    async (module) => {
      const { file, waits, asks, binder, companion, toast } = module;
      const user = waits ?? asks;
      const use = () => (user ? callGlobal(globalOf(user), "early") : bridgeRuntime.loaderOf(file)?.load());

      for (const [operation, answer] of Object.entries(module.early ?? {})) {
        expect(callGlobal(operation), operation).toEqual(answer);
      }
      await settle();
      if (module.requested === "route") expect(requestsFor(file)).toEqual([]);
      if (binder) callGlobal(globalOf(binder), "first");
      const lost = [use(), use()];
      await settle();
      expect(requestsFor(file)).toHaveLength(1);
      await answerLastRequest(file, "error");
      expect([await Promise.all(lost), toasts]).toEqual([[undefined, undefined], toast ? [toast] : []]);

      if (binder) callGlobal(globalOf(binder), "second");
      const kept = use();
      await settle();
      expect(requestsFor(file)).toHaveLength(2);
      const { calls, bind } = publishProbe(module);
      if (companion) Reflect.set(globalThis, globalOf(companion), { bind() {} });
      await answerLastRequest(file, "load");
      if (companion) await answerLastRequest(operationOf(companion), "load");
      await kept;
      if (binder) callGlobal(globalOf(binder), "third");
      if (waits) {
        expect(calls).toEqual([...(binder ? [[operationOf(binder), "first"]] : []), [operationOf(waits), "early"]]);
      }

      for (const entry of words(module.operations)) {
        calls.length = 0;
        callGlobal(globalOf(entry));
        expect(
          calls.map(([operation]) => operation),
          entry,
        ).toEqual([operationOf(entry)]);
      }
      expect(bind.mock.calls).toEqual(module.bridge ? [[Reflect.get(globalThis, bridgeNameOf(module))]] : []);
      expect(requestsFor(file)).toHaveLength(2);
    },
  );
});
