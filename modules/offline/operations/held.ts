import { alive, type Lifetime } from "./leases";

/** Live replies that the device has no room for, or may not keep. Commands stand on them; they are never answered as copies. */

interface SavedRead extends Lifetime {
  id: string;
}

const HELD_LIMIT = 100;

export function hold<Row extends SavedRead>(held: Map<string, Row>, row: Row): void {
  held.delete(row.id);
  held.set(row.id, row);
  const [oldest] = held.keys();
  if (oldest && held.size > HELD_LIMIT) held.delete(oldest);
}

/** What a command may stand on, newest first. */
export function withHeld<Row extends SavedRead>(
  held: ReadonlyMap<string, Row>,
  saved: readonly Row[],
  isWanted: (row: Row) => boolean,
): Row[] {
  const inMemory = [...held.values()].filter((row) => isWanted(row) && alive(row));
  return [...inMemory, ...saved.filter(({ id }) => !held.has(id))].sort((a, b) => b.savedAt - a.savedAt);
}
