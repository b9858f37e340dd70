/**
 * A live refresh may change a card between the eye and the press: what the finger decided was the earlier text. Such a
 * press is answered with a word in place of a decision.
 *
 *   const justChanged = createJustChanged(decidedFacts);
 *   justChanged.note(items);                     // at every read
 *   if (justChanged.has(id)) return host.toast("Расход только что исправили — …");
 */
import { canonicalJson } from "../canonical-json";

const READING_MS = 1000;

export function createJustChanged<Item extends { id: string }>(factsOf: (item: Item) => object) {
  const known = new Map<string, { facts: string; changedAt: number }>();

  /** `isOwn`: the person has changed it themselves. */
  function note(items: readonly Item[], isOwn = false): void {
    for (const item of items) {
      const [before, facts] = [known.get(item.id), canonicalJson(factsOf(item))];
      if (before?.facts === facts) continue;
      const isNews = before !== undefined && !isOwn;
      known.set(item.id, { facts, changedAt: isNews ? performance.now() : Number.NEGATIVE_INFINITY });
    }
  }

  return {
    note,
    has: (id: string) => performance.now() - (known.get(id)?.changedAt ?? Number.NEGATIVE_INFINITY) < READING_MS,
  };
}
