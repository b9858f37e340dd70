// The folders as places to move a file to: in the order of the tree, each with its depth.
import { asNumber, asRecords, asText } from "../../../lib/parse";

export interface Place {
  id: string;
  name: string;
  parentId: string;
  city: string;
  docCount: number;
  /** 0 for a folder at the root. */
  depth: number;
}

const DEEPEST = 12;

export function parsePlaces(rows: unknown): Omit<Place, "depth">[] {
  return asRecords(rows).map((row) => ({
    id: asText(row.id),
    name: asText(row.name),
    parentId: asText(row.parentId),
    city: asText(row.city),
    docCount: asNumber(row.docCount),
  }));
}

/** A folder whose parent is not among the rows is left out, and so is a ring of folders. */
export function docsBuildFolderTree(rows: readonly Omit<Place, "depth">[]): Place[] {
  const sorted = rows.toSorted((one, other) => one.name.localeCompare(other.name, "ru"));
  const below = (parentId: string, depth: number): Place[] =>
    sorted
      .filter((row) => depth <= DEEPEST && row.parentId === parentId)
      .flatMap((row) => [{ ...row, depth }, ...below(row.id, depth + 1)]);
  return below("", 0);
}
