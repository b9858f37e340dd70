// Calls into a module that may not be there yet.

export function operationOf(module: unknown, name: string): ((...args: unknown[]) => unknown) | undefined {
  const operation: unknown = module ? Reflect.get(module, name) : undefined;
  return typeof operation === "function" ? operation.bind(module) : undefined;
}

/** The operation's own result when the module is bound; otherwise a promise of it that never rejects. */
export function callReadyModuleApi(
  getApi: () => unknown,
  ready: unknown,
  name: string,
  args: readonly unknown[] = [],
  label = name,
): unknown {
  const now = operationOf(getApi(), name);
  if (now) return now(...args);
  if (!operationOf(ready, "then")) return undefined;
  return Promise.resolve(ready)
    .then(() => operationOf(getApi(), name)?.(...args))
    .catch((error) => console.warn(`[module] deferred call failed: ${label}`, error));
}
