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

/** Whoever got too much for one part of their work is paid less for others, in the order in which these are given. */
export function creditsAmong<Part extends Balance>(parts: readonly Part[]): Credit<Part>[] {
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
