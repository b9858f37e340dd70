import { expose, exposeLive, globals } from "../../lib/globals";
import { loadScript } from "../../lib/net/load-script";
import { isBuilt } from "../../lib/net/module-files";
import { callReadyModuleApi, operationOf } from "./module-calls";

/** What a module is taken to be until it is built and declares its global with a type. */
export type UntypedModule = Record<string, (...args: unknown[]) => void>;

type ModuleOf<Name> = Name extends keyof typeof globalThis ? NonNullable<(typeof globalThis)[Name]> : UntypedModule;
type BridgeOf<Module> = Module extends { bind(bridge: infer Bridge): unknown } ? Bridge : object;
/** A `bind` that returns a record hands over the module's operations in it. */
type OperationsOf<Module> = Module extends { bind(bridge: never): infer Bound extends object } ? Bound : Module;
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
  /** Also publish the ready promise as `<name>Ready`; a "deferred" one starts the load when somebody awaits it. */
  publishReady?: boolean | "deferred";
  /** Where the bridge's or the slots' names do not follow from `name` and `file`. */
  bridgeName?: string;
  slot?: string;
  ordered?: boolean;
  timeoutMs?: number;
  /** A failed load rejects with this message instead of resolving with nothing. */
  rejectWith?: string;
  failureToast?: string;
  /** A second script without which this module cannot be bound; the two are requested side by side. */
  companion?: ModuleLink<unknown>;
  /** Runs once, right after the binding. */
  afterBind?(module: OperationsOf<ModuleOf<Name>>): void;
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
  /**
   * The module's one-time event binder. Asked for early, it is remembered over failed loads and runs before any
   * other operation once the module is there. It requests nothing by itself.
   */
  binder(name: keyof Module & string): (...args: unknown[]) => void;
}

function deferredModuleReady<Value>(load: () => Promise<Value>): Readonly<Record<string, unknown>> {
  const join = (method: string) => [method, (...handlers: unknown[]) => operationOf(load(), method)?.(...handlers)];
  return Object.freeze(Object.fromEntries(["then", "catch", "finally"].map(join)));
}

/** Joins one module to the controller: publishes its bridge, loads and binds it, and forwards calls to it. */
export function linkModule<const Name extends string>(
  declaration: ModuleDeclaration<Name>,
): ModuleLink<OperationsOf<ModuleOf<Name>>> {
  type Module = OperationsOf<ModuleOf<Name>>;
  const { name, file, bridge, companion, slot = file.toUpperCase().replaceAll("-", "_") } = declaration;
  let api: Module | undefined;
  let binding = false;
  const rememberedBinders: (() => unknown)[] = [];
  let attempt: Promise<Module | undefined> | undefined;
  let ready: Promise<Module | undefined> | undefined;

  function bind(): Module | undefined {
    // A module's `bind` may call the block's own globals; they answer as unbound until it returns.
    if (api || binding) return api;
    const module: Module | undefined = Reflect.get(globalThis, name);
    const bindModule = operationOf(module, "bind");
    if (!module || (bridge && !bindModule) || (companion && !companion.bound())) return undefined;
    binding = true;
    try {
      const answer = bridge && bindModule?.(bridge);
      const operations = answer && typeof answer === "object" ? (answer as Module) : module;
      api = operations;
      declaration.afterBind?.(operations);
      for (const bindEvents of rememberedBinders.splice(0)) bindEvents();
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
    const published = () => Reflect.get(globalThis, name);
    const needsScript = !published();
    if (needsScript && (declaration.load === "never" || !isBuilt(file))) return undefined;
    const script = needsScript && loadScript({ ...declaration, take: companion ? published : bind });
    const second = companion?.load();
    second?.catch(() => undefined);
    // Once the module's own script has failed, nobody is kept waiting for its companion.
    const arrived = !script || (await script);
    if (arrived && second) await second;
    if (bound()) return api;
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

  function reportIfMissing(operation: string): void {
    if (bound() && !operationOf(api, operation)) console.error(`[module] ${file} has no ${operation}`);
  }

  function call(operation: string, args: unknown[]): unknown {
    reportIfMissing(operation);
    const arrival = operationOf(bound(), operation) ? undefined : load();
    return callReadyModuleApi(() => api, arrival, operation, args, `${file}.${operation}`);
  }

  function answer(operation: string, rule: unknown, args: unknown[]): unknown {
    reportIfMissing(operation);
    const respond = operationOf(bound(), operation) ?? rule;
    return typeof respond === "function" ? respond(...args) : respond;
  }

  function binder(operation: string): (...args: unknown[]) => void {
    let asked = false;
    return (...args) => {
      if (asked) return;
      asked = true;
      const bindEvents = () => operationOf(api, operation)?.(...args);
      if (bound()) bindEvents();
      else rememberedBinders.push(bindEvents);
    };
  }

  if (bridge) expose({ [declaration.bridgeName ?? `${name}Bridge`]: Object.freeze(bridge) });
  const deferred = declaration.publishReady === "deferred" ? deferredModuleReady(load) : undefined;
  const currentReady = () => deferred ?? (api ? Promise.resolve(api) : ready);
  exposeLive(`${slot}_API`, () => api);
  exposeLive(`${slot}_READY`, currentReady);
  if (declaration.publishReady) exposeLive(`${name}Ready`, currentReady);
  globalThis.TarkelBridgeRuntime?.registerLoader(file, { load, announcesFailure: Boolean(declaration.failureToast) });
  if (declaration.load !== "use") load().catch(() => undefined);

  const link = {
    bound,
    load,
    binder,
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
