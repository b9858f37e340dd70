/** For a search that does not mind capitals, «ё» or the order of the words. */

export type Matcher = (...texts: string[]) => boolean;

/** Without capitals and «ё». */
export function folded(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

/** Every word of the query must be somewhere, so «ветрова анна» finds «Анна Ветрова». An empty query fits all. */
export function matcherFor(query: string): Matcher {
  const words = folded(query).split(/\s+/).filter(Boolean);
  return (...texts) => words.every((word) => folded(texts.join(" ")).includes(word));
}
