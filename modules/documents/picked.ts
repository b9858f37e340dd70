// The selected files. They may lie on pages that are not loaded, since all that a filter matches can be selected.
import { cityOfBaseline, type DriveDocument } from "./record";

export type PickedDocument = Pick<DriveDocument, "id" | "_offlineCurrent">;

export interface Picked {
  has(id: string): boolean;
  size(): number;
  /** In the order in which they were selected. */
  records(): (PickedDocument & { city: string })[];
  pick(documents: readonly PickedDocument[]): void;
  /** Also for what has been deleted. */
  drop(ids: readonly string[]): void;
  clear(): void;
  /** A row read later takes the place of the record that was gathered with the selection. */
  renew(documents: readonly PickedDocument[]): void;
}

export function createPicked(): Picked {
  const held = new Map<string, PickedDocument>();
  const pick: Picked["pick"] = (documents) => {
    for (const { id, _offlineCurrent } of documents) held.set(id, { id, _offlineCurrent });
  };
  return {
    has: (id) => held.has(id),
    size: () => held.size,
    records: () => [...held.values()].map((row) => ({ ...row, city: cityOfBaseline(row._offlineCurrent) })),
    pick,
    drop(ids) {
      for (const id of ids) held.delete(id);
    },
    clear: () => held.clear(),
    renew: (documents) => pick(documents.filter(({ id }) => held.has(id))),
  };
}
