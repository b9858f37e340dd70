// Without a network Anna corrects a shift's takings to 5 000 ₽ and then to 6 000 ₽. Both commands name the takings that she saw
// before, 4 000 ₽. When the second one arrives, the server holds 5 000 ₽: her own change, and no colleague's. The chain of a
// device's commands for one entity tells these apart.
import { isCanonicallyEqual } from "../../../lib/canonical-json";

/** The values that a guard looks at, by name: revisions, amounts. Plain JSON. */
export type Marks = Record<string, unknown>;

/** What an applied command leaves for the one that names it as `previousClientKey`. */
export interface Link {
  entity: string;
  afterHash: string;
  /** The record also holds somebody else's change, which the device has not seen: whatever overwrites it is outdated. */
  hasOutlived?: boolean;
  changes: Map<string, { before: unknown; after: unknown }>;
  previous?: Link;
}

/** For a guard. In the example above, for the second command: */
export interface Chain {
  /** 5 000, 4 000: the values of the mark, the present one first, back to the last change by anybody else. */
  trail(mark: string, present: unknown): unknown[];
  /** 4 000: what the mark would be without this chain. Undefined if the chain has created the record. */
  without(mark: string, present: unknown): unknown;
}

export function chainEndingIn(last: Link | undefined): Chain {
  function trail(mark: string, present: unknown): unknown[] {
    const values = [present];
    for (let link = last; link; link = link.previous) {
      const change = link.changes.get(mark);
      if (!change) continue;
      if (!isCanonicallyEqual(change.after, values.at(-1))) break;
      values.push(change.before);
    }
    return values;
  }
  return { trail, without: (mark, present) => trail(mark, present).at(-1) };
}

export const NO_CHAIN = chainEndingIn(undefined);

export function changesBetween(before: Marks, after: Marks): Link["changes"] {
  const changed = Object.keys({ ...before, ...after }).filter((mark) => !isCanonicallyEqual(before[mark], after[mark]));
  return new Map(changed.map((mark) => [mark, { before: before[mark], after: structuredClone(after[mark]) }]));
}
