import { publish } from "../../lib/publish";

type Facade = (...args: unknown[]) => unknown;

interface FacadeGroup {
  namespace: string;
  names: readonly string[];
  invoke(name: string, args: unknown[]): unknown;
  target?: object;
}

const owners = new Map<string, string>();

/** A namespace may install its own names again, but never takes over somebody else's. */
function installFacades({
  namespace,
  names,
  invoke,
  target = globalThis,
}: FacadeGroup): Readonly<Record<string, Facade>> {
  if (!namespace) throw new TypeError("Bridge facade namespace is required");
  if (typeof invoke !== "function") throw new TypeError(`${namespace}: facade invoke must be a function`);
  if (!Array.isArray(names)) throw new TypeError("Bridge facade names must be an array");
  const installed: Record<string, Facade> = {};
  for (const name of new Set(names.map((entry) => String(entry).trim()).filter(Boolean))) {
    if (Object.hasOwn(target, name) && owners.get(name) !== namespace) {
      throw new Error(`${namespace}: global facade collision for ${name}`);
    }
    const facade: Facade = (...args) => invoke(name, args);
    Object.defineProperty(facade, "name", { value: name });
    Object.defineProperty(target, name, { value: facade, configurable: true, enumerable: true, writable: true });
    owners.set(name, namespace);
    installed[name] = facade;
  }
  return Object.freeze(installed);
}

function ownerOf(name: string): string {
  return owners.get(name) ?? "";
}

export const bridgeRuntime = publish("TarkelBridgeRuntime", {
  installFacades,
  ownerOf,
});

declare global {
  var TarkelBridgeRuntime: typeof bridgeRuntime | undefined;
}
