import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";

interface Match {
  score: number;
  positions: number[];
  /** The letters are scattered over the text, as «анна» in «Новая позиция инвентаря»: nobody may have meant it. */
  isLoose?: boolean;
}

const SEPARATORS = " -/.";
const LABEL_BONUS = 40;

// biome-ignore format: a table
const LATIN: Readonly<Record<string, string>> = {
  а: "a", б: "b", в: "v", г: "g", д: "d", е: "e", ё: "e", ж: "zh", з: "z", и: "i", й: "y", к: "k",
  л: "l", м: "m", н: "n", о: "o", п: "p", р: "r", с: "s", т: "t", у: "u", ф: "f", х: "h", ц: "c",
  ч: "ch", ш: "sh", щ: "sch", ъ: "", ы: "y", ь: "", э: "e", ю: "yu", я: "ya", "-": " ",
};

export function transliterateRu(text: string): string {
  return Array.from(text.toLowerCase(), (letter) => LATIN[letter] ?? letter).join("");
}

/** Takes the query's letters in order, each at its first chance. Runs, starts of words and short texts win. */
function fuzzyScore(query: string, text: string): Match | undefined {
  const positions: number[] = [];
  let score = 0;
  let isLoose = false;
  for (const letter of query.split("")) {
    const previous = positions.at(-1) ?? -1;
    const position = text.indexOf(letter, previous + 1);
    if (position < 0) return undefined;
    score += 1;
    const beginsWord = position === 0 || SEPARATORS.includes(text.charAt(position - 1));
    const followsOn = positions.length > 0 && position === previous + 1;
    if (position === 0) score += 4;
    if (beginsWord) score += 8;
    if (followsOn) score += 5;
    if (!beginsWord && !followsOn && !SEPARATORS.includes(letter)) isLoose = true;
    positions.push(position);
  }
  return { score: score - 0.05 * text.length, positions, isLoose: isLoose && !text.includes(query) };
}

/** A match in the label outranks one that needs the search words, and only that one is marked. */
export function fuzzy(typed: string, { label, keys }: { label: string; keys: string }): Match | undefined {
  const query = typed.trim().toLowerCase();
  if (!query) return { score: 0, positions: [] };
  const inLabel = fuzzyScore(query, label.toLowerCase());
  if (inLabel) return { ...inLabel, score: inLabel.score + LABEL_BONUS };
  const inKeys = fuzzyScore(query, `${label.toLowerCase()} ${keys}`);
  return inKeys && { ...inKeys, positions: [] };
}

export function highlightLabel(label: string, positions: readonly number[]): Html {
  const letters = label.split("").map((letter, at) => (positions.includes(at) ? html`<mark>${letter}</mark>` : letter));
  return html`${letters}`;
}
