import { expose, exposeLive } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { callReadyModuleApi, operationOf } from "./module-calls";

type ModuleName = Extract<keyof typeof globalThis, `Tarkel${string}`>;
type ModuleOf<Name extends ModuleName> = NonNullable<(typeof globalThis)[Name]>;
type BridgeOf<Module> = Module extends { bind(bridge: infer Bridge): unknown } ? Bridge : object;
/** A `bind` that returns a record hands over the module's operations in it. */
type OperationsOf<Module> = Module extends { bind(bridge: never): infer Bound extends object } ? Bound : Module;
type ArgsOf<Operation> = Operation extends (...args: infer Args) => unknown ? Args : never;
type ResultOf<Operation> = Operation extends (...args: never) => infer Result ? Result : never;

/** An effect may run later, so it can promise a value but never hand one over at once. */
type Effect<Operation> = (
  ...args: ArgsOf<Operation>
) => ResultOf<Operation> extends Promise<infer Value> ? Promise<Value | undefined> : undefined;

export interface ModuleDeclaration<Name extends ModuleName> {
  /** The module's global; its bridge is published as `<name>Bridge`. */
  name: Name;
  /** Its name in the build's manifest. Also names the promise of its binding, `<FILE>_READY`. */
  file: string;
  /** Left out for a module without `bind`. */
  bridge?: BridgeOf<ModuleOf<Name>>;
  /** It comes after the first frame, as the build's manifest says. */
  late?: boolean;
  /** Runs once, right after the binding. */
  afterBind?(module: OperationsOf<ModuleOf<Name>>): void;
}

export interface ModuleLink<Module> {
  /** The bound module, or nothing when its code failed to run. */
  bound(): Module | undefined;
  /** The same, once the controller has published its own functions. */
  ready: Promise<Module | undefined>;
  /** Operations that do nothing without the module. */
  effects<const Names extends keyof Module & string>(...names: Names[]): { [Name in Names]: Effect<Module[Name]> };
  /** Operations whose answer is needed now: without the module the given rule answers. */
  answers<Names extends keyof Module & string>(rules: { [Name in Names]: Module[Name] }): Pick<Module, Names>;
}

/** Joins one of the page's modules to the controller: hands it its bridge and forwards calls to it. */
export function linkModule<const Name extends ModuleName>(
  declaration: ModuleDeclaration<Name>,
): ModuleLink<OperationsOf<ModuleOf<Name>>> {
  type Module = OperationsOf<ModuleOf<Name>>;
  const { name, file, bridge } = declaration;
  let api: Module | undefined;
  let binding = false;

  function bound(): Module | undefined {
    // A module's `bind` may call the block's own globals; they answer as unbound until it returns.
    if (api || binding) return api;
    const module: unknown = Reflect.get(globalThis, name);
    const bindModule = operationOf(module, "bind");
    if (!module || (bridge && !bindModule)) return undefined;
    binding = true;
    try {
      const answer = bridge && bindModule?.(bridge);
      const operations = (answer && typeof answer === "object" ? answer : module) as Module;
      api = operations;
      declaration.afterBind?.(operations);
    } catch (error) {
      console.warn("[module] late bind failed", name, error);
    }
    binding = false;
    return api;
  }

  // Binding waits for the code that started the block: the controller is still publishing its functions.
  const ready = Promise.resolve().then<Module | undefined>(async () => {
    if (!bound() && declaration.late) await latePage;
    if (!bound()) console.warn(`[module] ${file} failed to load`);
    return api;
  });

  function operationNamed(operation: string) {
    const found = operationOf(bound(), operation);
    if (api && !found) console.error(`[module] ${file} has no ${operation}`);
    return found;
  }

  function effect(operation: string) {
    return (...args: unknown[]) => {
      const run = operationNamed(operation);
      return run ? run(...args) : callReadyModuleApi(() => api, ready, operation, args, `${file}.${operation}`);
    };
  }

  if (bridge) expose({ [`${name}Bridge`]: Object.freeze(bridge) });
  exposeLive(`${file.toUpperCase().replaceAll("-", "_")}_READY`, () => ready);

  const link = {
    bound,
    ready,
    effects: (...names: string[]) => Object.fromEntries(names.map((key) => [key, effect(key)])),
    answers: (rules: object) =>
      Object.fromEntries(
        Object.entries(rules).map(([key, rule]) => [
          key,
          (...args: unknown[]) => (operationNamed(key) ?? rule)(...args),
        ]),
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
