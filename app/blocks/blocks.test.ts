// All blocks start in one page that has none of their modules.
import "../state";
import "../helpers";
import "../live/live-scope";
import "./bridge-runtime";
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { callGlobal } from "../../lib/bridge";
import type { BlockPromise, ModulePromise } from "./blocks.fixture";
import { CORE_BLOCKS } from "./core/core-blocks.fixture";
import { coreBridgesRuntime } from "./core-bridges-runtime";
import { nonFinancialScreensRuntime } from "./nonfinancial-screens-runtime";
import { SCREEN_BLOCKS } from "./screens/screen-blocks.fixture";

const BLOCKS = [...CORE_BLOCKS, ...SCREEN_BLOCKS];
const starts = new Map<string, { published: string[]; errors: unknown[] }>();

const bridgeNameOf = (module: ModulePromise) => `${module.name}Bridge`;
const words = (list = "") => list.split(/\s+/).filter(Boolean);
const globalOf = (entry: string) => entry.replace(/:.*/, "");
const operationOf = (entry: string) => entry.replace(/.*:/, "");

function registryOf(block: BlockPromise) {
  return CORE_BLOCKS.includes(block) ? coreBridgesRuntime : nonFinancialScreensRuntime;
}

beforeAll(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const errors = vi.spyOn(console, "error");
  for (const block of BLOCKS) {
    const before = { names: new Set(Object.keys(globalThis)) };
    errors.mockClear();
    registryOf(block).start(block.name);
    registryOf(block).start(block.name);
    await Promise.resolve();
    starts.set(block.name, {
      published: Object.keys(globalThis).filter((name) => !before.names.has(name)),
      errors: errors.mock.calls.flat(),
    });
  }
});

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

/** Publishes a module whose operations only note that they were called. */
function publishProbe({ name, operations }: ModulePromise) {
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
    ...Object.fromEntries(words(operations).map(operationOf).map(probe)),
  });
  return { calls, bind };
}

it("the table has every core block", () => {
  expect(CORE_BLOCKS.map(({ name }) => name)).toEqual(coreBridgesRuntime.dependencyManifest.blocks);
});

describe.each(BLOCKS)("$name", ({ name, names, records = {}, modules = [] }) => {
  const bridges = modules.flatMap((module) => (module.bridge ? [[bridgeNameOf(module), module.bridge] as const] : []));
  const allRecords = [...Object.entries(records), ...bridges];

  it("publishes its names once and offers whole bridges", () => {
    const { published = [], errors } = starts.get(name) ?? {};
    const operations = modules.flatMap((module) => words(module.operations).map(globalOf));
    const promised = [...words(names), ...operations, ...allRecords.map(([record]) => record)];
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
  });

  it.each(modules)("$file: answers without it, and forwards everything once it is there", (module) => {
    for (const [operation, answer] of Object.entries(module.early ?? {})) {
      expect(callGlobal(operation), operation).toEqual(answer);
    }
    const { calls, bind } = publishProbe(module);
    for (const entry of words(module.operations)) {
      calls.length = 0;
      callGlobal(globalOf(entry));
      expect(
        calls.map(([operation]) => operation),
        entry,
      ).toEqual([operationOf(entry)]);
    }
    expect(bind.mock.calls).toEqual(module.bridge ? [[Reflect.get(globalThis, bridgeNameOf(module))]] : []);
  });
});
