/** What the areas and the shell call of each other; `contracts/globals/` says what each name is. */
export const globals = globalThis as typeof globalThis & Globals;

/** Publishes functions and tables under their global names. Each name has exactly one owner. */
export function expose(names: Partial<Globals>): void {
  for (const [name, value] of Object.entries(names)) {
    if (Object.hasOwn(globalThis, name)) console.error(`[startup] the global name ${name} is published twice`);
    Reflect.set(globalThis, name, value);
  }
}
