/** The names that the controller and its blocks share; `contracts/globals/` says what each one is. */
export const globals = globalThis as typeof globalThis & Globals;

/** Publishes functions and tables under their global names. Each name has exactly one owner. */
export function expose(names: Partial<Globals>): void {
  for (const [name, value] of Object.entries(names)) {
    if (Object.hasOwn(globalThis, name)) console.error(`[startup] the global name ${name} is published twice`);
    Reflect.set(globalThis, name, value);
  }
}

/** Publishes a name whose value moves: reading it always gives the owner's present binding. */
export function exposeLive(name: string, read: () => unknown): void {
  Object.defineProperty(globalThis, name, { configurable: true, enumerable: true, get: read });
}
