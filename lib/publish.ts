/**
 * Publishes a module's one frozen record. A second load of the script keeps the first record, and with it
 * the module's state.
 */
export function publish<Module extends object>(name: `Tarkel${string}`, module: Module): Readonly<Module> {
  const published: Readonly<Module> = Reflect.get(globalThis, name) ?? Object.freeze(module);
  Reflect.set(globalThis, name, published);
  return published;
}

/**
 * For what a module of the page does as it loads. All of them run as one script, so what throws there would take every
 * later module with it.
 */
export function startPart(start: () => void): void {
  try {
    start();
  } catch (error) {
    reportError(error);
  }
}

export function requireBridge<Bridge>(moduleName: string, bridge: Bridge): Bridge {
  if (typeof bridge !== "object" || !bridge) throw new TypeError(`${moduleName}.bind requires an application bridge`);
  return bridge;
}
