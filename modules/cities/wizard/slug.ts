/**
 * Turns a city title into a code of at most 32 characters, by spelling Cyrillic letters in Latin
 * and joining what remains with underscores.
 */
const LATIN: Readonly<Record<string, string>> = {
  а: "a",
  б: "b",
  в: "v",
  г: "g",
  д: "d",
  е: "e",
  ё: "e",
  ж: "zh",
  з: "z",
  и: "i",
  й: "y",
  к: "k",
  л: "l",
  м: "m",
  н: "n",
  о: "o",
  п: "p",
  р: "r",
  с: "s",
  т: "t",
  у: "u",
  ф: "f",
  х: "h",
  ц: "ts",
  ч: "ch",
  ш: "sh",
  щ: "sch",
  ы: "y",
  э: "e",
  ю: "yu",
  я: "ya",
  ъ: "",
  ь: "",
};

/** A city's code from its name. Letters of other alphabets become separators. */
export function citySlugFromTitle(title: string): string {
  // `??` keeps the empty strings of ъ and ь; with `||` the letter would stay and become an
  // underscore.
  const latin = [...title.trim().toLowerCase()].map((letter) => LATIN[letter] ?? letter);
  return latin
    .join("")
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[^a-z0-9]+/g, "_")
    .replace(/^_+|_+$/g, "")
    .slice(0, 32);
}
