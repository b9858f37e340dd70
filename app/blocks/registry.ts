export interface BlockRegistry {
  /** Runs the block's starter at most once. One that throws is not recorded, and the error reaches the caller. */
  start(name: string): Readonly<{ name: string }>;
  hasStarted(name: string): boolean;
}

export function createRegistry(starters: Readonly<Record<string, () => void>>, unknownBlock: string): BlockRegistry {
  const started = new Map<string, Readonly<{ name: string }>>();
  return {
    start(name) {
      const known = started.get(name);
      if (known) return known;
      const starter = Object.hasOwn(starters, name) ? starters[name] : undefined;
      if (!starter) throw new Error(unknownBlock + name);
      starter();
      const record = Object.freeze({ name });
      started.set(name, record);
      return record;
    },
    hasStarted: (name) => started.has(name),
  };
}
