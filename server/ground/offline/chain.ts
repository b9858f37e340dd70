// Commands that waited on a device for one entity all carry the baseline and the revisions from before the first.
import { isCanonicallyEqual } from "../../../lib/canonical-json";

/** The values that a guard looks at, by name: revisions, amounts. Plain JSON. */
export type Marks = Record<string, unknown>;

/** What an applied command leaves for the one that names it as `previousClientKey`. */
export interface Link {
  entity: string;
  afterHash: string;
  changes: Map<string, { before: unknown; after: unknown }>;
  previous?: Link;
}

/** Tells a guard the chain's own changes, which are never a conflict, from anybody else's. */
export interface Chain {
  /** The values that a mark went through, from the present one back, as far as only this chain has moved it. */
  trail(mark: string, present: unknown): unknown[];
  /** The last of them: what the mark would be without this chain. Undefined for one that the chain created. */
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
