import { sumOf } from "../../lib/domain/money";

/** What somebody is still owed for one part of their work; below zero where they got too much. */
export interface Balance {
  owed: number;
}

/** What was paid for one part, beyond its pay, and counts for another. */
export interface Credit<Part> {
  from: Part;
  to: Part;
  amount: number;
}

/** Anna got 500 ₽ too much for 1–10 July, so she gets 500 ₽ less for the first of the other parts that still owes her money. */
function creditsAmong<Part extends Balance>(parts: readonly Part[]): Credit<Part>[] {
  const surpluses = parts.filter(({ owed }) => owed < 0).map((from) => ({ from, left: -from.owed }));
  return parts.flatMap((to) => {
    let { owed } = to;
    return surpluses.flatMap((surplus) => {
      const amount = Math.min(surplus.left, owed);
      if (amount <= 0) return [];
      surplus.left -= amount;
      owed -= amount;
      return { from: surplus.from, to, amount };
    });
  });
}

/** What the credits leave of a part's balance. */
export function balanceAfter<Part extends Balance>(part: Part, credits: readonly Credit<Part>[]): number {
  return part.owed - sumOf(credits, ({ from, to, amount }) => (to === part ? amount : from === part ? -amount : 0));
}

/** `groups` are a person's cities, for example: what one city paid too much it takes back itself first, then the others do. */
export function creditsByGroup<Part extends Balance>(
  groups: readonly (readonly Part[])[],
  all: readonly Part[],
): Credit<Part>[] {
  const within = groups.flatMap((group) => creditsAmong(group));
  const left = all.map((part) => ({ part, owed: balanceAfter(part, within) }));
  const between = creditsAmong(left).map(({ from, to, amount }) => ({ from: from.part, to: to.part, amount }));
  return [...within, ...between];
}
