import type { Bridge, BridgeGetters, BridgeMember } from "../contracts/bridge";
import { globals } from "./globals";

const GETTERS: BridgeGetters = {
  getState: () => globals.state,
  getElements: () => globals.elements,
  getDocument: () => document,
  getWindow: () => window,
  storage: () => localStorage,
};

/** Calls a global function by name, as it is at this moment; one that nobody published does nothing. */
export function callGlobal(name: string, ...args: unknown[]): unknown {
  const target: unknown = Reflect.get(globalThis, name);
  return typeof target === "function" ? target(...args) : undefined;
}

function forwarder(name: string): unknown {
  return Reflect.get(GETTERS, name) ?? ((...args: unknown[]) => callGlobal(name, ...args));
}

/** Bridge members that look their target up at each call, so the order in which blocks start never matters. */
export function forward<const Names extends BridgeMember>(...names: Names[]): Bridge<Names> {
  return Object.fromEntries(names.map((name) => [name, forwarder(name)])) as Bridge<Names>;
}

export function createIcons(root?: ParentNode | null): void {
  globalThis.TarkelIcons?.hydrate(root ?? document);
}
