import { expose, exposeLive, globals } from "../../lib/globals";
import { loadScript } from "../../lib/load-script";
import { isBuilt } from "../../lib/module-files";

/** What a module is taken to be until it is built and declares its global with a type. */
export type UntypedModule = Record<string, (...args: unknown[]) => void>;

type ModuleOf<Name> = Name extends keyof typeof globalThis ? NonNullable<(typeof globalThis)[Name]> : UntypedModule;
type BridgeOf<Module> = Module extends { bind(bridge: infer Bridge): unknown } ? Bridge : object;
type ArgsOf<Operation> = Operation extends (...args: infer Args) => unknown ? Args : never;
type ResultOf<Operation> = Operation extends (...args: never) => infer Result ? Result : never;

/** An effect may run later, so it can promise a value but never hand one over at once. */
type Effect<Operation> = (
  ...args: ArgsOf<Operation>
) => ResultOf<Operation> extends Promise<infer Value> ? Promise<Value | undefined> : undefined;

export interface ModuleDeclaration<Name extends string> {
  /** The module's global; its bridge is published as `<name>Bridge`. */
  name: Name;
  /** Its name in the build's manifest. Also names the globals `<FILE>_API` and `<FILE>_READY`. */
  file: string;
  /** Left out for a module without `bind`. */
  bridge?: BridgeOf<ModuleOf<Name>>;
  /** When the script is requested: as the block starts, at the first use, or never (the page carries it). */
  load: "start" | "use" | "never";
  /** Also publish the ready promise as `<name>Ready`. */
  publishReady?: boolean;
  /** Where the bridge's or the slots' names do not follow from `name` and `file`. */
  bridgeName?: string;
  slot?: string;
  ordered?: boolean;
  timeoutMs?: number;
  /** A failed load rejects with this message instead of resolving with nothing. */
  rejectWith?: string;
  failureToast?: string;
  /** Runs once, right after the binding. */
  afterBind?(module: ModuleOf<Name>): void;
}

export interface ModuleLink<Module> {
  /** The bound module or nothing. Binds one that arrived by any means; never requests a script. */
  bound(): Module | undefined;
  /** Callers share one attempt; after a failure the next call asks the network again. */
  load(): Promise<Module | undefined>;
  /** Operations that run at once on a bound module and otherwise wait for it, in the order of the calls. */
  effects<const Names extends keyof Module & string>(...names: Names[]): { [Name in Names]: Effect<Module[Name]> };
  /** Operations whose answer is needed now: the given rule answers until the module is bound. */
  answers<Names extends keyof Module & string>(rules: { [Name in Names]: Module[Name] }): Pick<Module, Names>;
}

function operationOf(module: unknown, name: string): ((...args: unknown[]) => unknown) | undefined {
  const operation: unknown = module ? Reflect.get(module, name) : undefined;
  return typeof operation === "function" ? operation.bind(module) : undefined;
}

/** Joins one module to the controller: publishes its bridge, loads and binds it, and forwards calls to it. */
export function linkModule<const Name extends string>(
  declaration: ModuleDeclaration<Name>,
): ModuleLink<ModuleOf<Name>> {
  type Module = ModuleOf<Name>;
  const { name, file, bridge, slot = file.toUpperCase().replaceAll("-", "_") } = declaration;
  let api: Module | undefined;
  let binding = false;
  let attempt: Promise<Module | undefined> | undefined;
  let ready: Promise<Module | undefined> | undefined;

  function bind(): Module | undefined {
    // A module's `bind` may call the block's own globals; they answer as unbound until it returns.
    if (api || binding) return api;
    const module: Module | undefined = Reflect.get(globalThis, name);
    const bindModule = operationOf(module, "bind");
    if (!module || (bridge && !bindModule)) return undefined;
    binding = true;
    try {
      const answer = bindModule?.(bridge);
      const operations = answer && typeof answer === "object" ? (answer as Module) : module;
      api = operations;
      declaration.afterBind?.(operations);
      return operations;
    } finally {
      binding = false;
    }
  }

  function bound(): Module | undefined {
    try {
      return bind();
    } catch (error) {
      console.warn("[module] late bind failed", name, error);
      return undefined;
    }
  }

  async function request(): Promise<Module | undefined> {
    // Binding waits for the code that started the block: the controller is still publishing its functions.
    await undefined;
    if (Reflect.get(globalThis, name)) return bound();
    if (declaration.load === "never" || !isBuilt(file)) return undefined;
    const module = await loadScript({ ...declaration, take: bind });
    if (module) return module;
    console.warn(`[module] ${file} failed to load`);
    if (declaration.failureToast) globals.showToast(declaration.failureToast, "warn");
    if (declaration.rejectWith) throw new Error(declaration.rejectWith);
    return undefined;
  }

  function load(): Promise<Module | undefined> {
    if (api) return Promise.resolve(api);
    attempt ??= request().finally(() => {
      attempt = undefined;
    });
    ready = attempt;
    return attempt;
  }

  function call(operation: string, args: unknown[]): unknown {
    const now = operationOf(bound(), operation);
    if (now) return now(...args);
    return load()
      .then(() => operationOf(api, operation)?.(...args))
      .catch((error) => console.warn(`[module] deferred call failed: ${file}.${operation}`, error));
  }

  function answer(operation: string, rule: unknown, args: unknown[]): unknown {
    const respond = operationOf(bound(), operation) ?? rule;
    return typeof respond === "function" ? respond(...args) : respond;
  }

  if (bridge) expose({ [declaration.bridgeName ?? `${name}Bridge`]: Object.freeze(bridge) });
  const currentReady = () => (api ? Promise.resolve(api) : ready);
  exposeLive(`${slot}_API`, () => api);
  exposeLive(`${slot}_READY`, currentReady);
  if (declaration.publishReady) exposeLive(`${name}Ready`, currentReady);
  if (declaration.load !== "use") load().catch(() => undefined);

  const link = {
    bound,
    load,
    effects: (...names: string[]) =>
      Object.fromEntries(names.map((key) => [key, (...args: unknown[]) => call(key, args)])),
    answers: (rules: object) =>
      Object.fromEntries(
        Object.entries(rules).map(([key, rule]) => [key, (...args: unknown[]) => answer(key, rule, args)]),
      ),
  };
  return link as ModuleLink<Module>;
}

/** Publishes a block's operations under a namespace that no other block may take them from. */
export function exposeFacades(namespace: string, operations: Partial<Globals>): void {
  const runtime = globalThis.TarkelBridgeRuntime;
  if (!runtime) throw new Error(`${namespace}: bridge runtime is unavailable`);
  runtime.installFacades({
    namespace,
    names: Object.keys(operations),
    invoke: (name, args) => operationOf(operations, name)?.(...args),
  });
}
