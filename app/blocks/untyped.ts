// Blocks whose module is not built have no types to check against, so they list their names as plain words.
// When a module comes, its block turns to `forward`, `effects` and `answers`, which the compiler checks.
import { expose } from "../../lib/globals";
import { callGlobal, forwardUntyped } from "./bridge";
import type { ModuleLink, UntypedModule } from "./link";

type Operations = Record<string, (...args: unknown[]) => unknown>;

export interface OperationNames {
  /** Wait for the module and then run. */
  effects?: string;
  /** The one-time event binder. */
  binder?: string;
  /** Until the module is bound these answer false, the empty text and nothing: never a promise. */
  rights?: string;
  texts?: string;
  values?: string;
}

export function words(list = ""): string[] {
  return list.split(/\s+/).filter(Boolean);
}

export function forwardWords(list: string): Record<string, unknown> {
  return forwardUntyped(words(list));
}

/** A bridge member that has another name than the global it calls. */
export function forwardTo(name: string): (...args: unknown[]) => unknown {
  return (...args) => callGlobal(name, ...args);
}

/** Adds members that are the named globals themselves, each read at the moment the module looks. */
export function withLiveGlobals(list: string, bridge: object): object {
  for (const name of words(list)) {
    Object.defineProperty(bridge, name, { enumerable: true, get: () => Reflect.get(globalThis, name) });
  }
  return bridge;
}

/** Any use of an operation, also one that returns at once, asks for a module that is still missing. */
export function operationsOf<Module>(typedLink: ModuleLink<Module>, names: OperationNames): Operations {
  const link = typedLink as ModuleLink<UntypedModule>;
  const answering = (list: string | undefined, answer: unknown) =>
    link.answers(Object.fromEntries(words(list).map((name) => [name, () => answer])));
  const immediate: Operations = {
    ...answering(names.rights, false),
    ...answering(names.texts, ""),
    ...answering(names.values, undefined),
    ...(names.binder && { [names.binder]: link.binder(names.binder) }),
  };
  const operations: Operations = link.effects(...words(names.effects));
  for (const [name, operation] of Object.entries(immediate)) {
    operations[name] = (...args) => {
      if (!link.bound()) link.load().catch(() => {});
      return operation(...args);
    };
  }
  return operations;
}

/** For names that no built script calls yet and that therefore have no entry in `Globals`. */
export function exposeUntyped(names: object): void {
  expose(names);
}
