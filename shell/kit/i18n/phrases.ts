// What the page, the build and the check of the texts agree on. The form of a row is in contracts/texts.ts.
import type { TextTable } from "../../../contracts/texts";

/** A dictionary: Russian phrases with their translations into one language. */
export type Texts = Readonly<Record<string, string>>;

/** `forms` is the number of plural forms: after a number a Kazakh noun does not change. */
export const LANGUAGES = {
  ru: { locale: "ru-RU", forms: 3 },
  en: { locale: "en-GB", forms: 2 },
  be: { locale: "be-BY", forms: 3 },
  kk: { locale: "kk-KZ", forms: 1 },
} as const;

export type Language = keyof typeof LANGUAGES;
export type ForeignLanguage = Exclude<Language, "ru">;

/** In the order of a table's row. */
export const FOREIGN_LANGUAGES: readonly ForeignLanguage[] = ["en", "be", "kk"];

export function dictionaryOf(table: TextTable, language: ForeignLanguage): Texts {
  const column = FOREIGN_LANGUAGES.indexOf(language);
  return Object.fromEntries(Object.entries(table).map(([phrase, row]) => [phrase, row[column] ?? ""]));
}

/** The script of a language's core dictionary, or of an area's. It puts its texts under this name in `TarkelTexts`. */
export function dictionaryFile(language: ForeignLanguage, area = ""): string {
  return `i18n-${language}${area && `-${area}`}`;
}

export const TRANSLATED_ATTRIBUTES = [
  "placeholder",
  "title",
  "alt",
  "label",
  "aria-label",
  "aria-description",
  "data-label",
  "data-mobile-title",
];

export const RUSSIAN_LETTER = /[а-яё]/i;
export const VALUE = /\{(\d+)\}/g;
export const PLURAL = /\{([^{}|]*(?:\|[^{}|]*)+)\}/g;

// A full stop after a single letter is an initial, and one in "напр." or before a small letter or a dash an abbreviation.
const PHRASE_END = /\s*[·\n]\s*|([?!]|(?:(?!пр\.)\p{L}{2}\.|[^\s\p{L}]\.|…)(?=\s+[^\s\p{Ll}—]))\s+/gu;

/** Each phrase with the separator after it; joined they are the text again. */
export function splitPhrases(text: string): { phrase: string; separator: string }[] {
  const phrases = [];
  let start = 0;
  for (const { 0: found, 1: sentenceEnd = "", index } of text.matchAll(PHRASE_END)) {
    const phrase = text.slice(start, index) + sentenceEnd;
    // A quoted name is never cut, whatever signs it holds.
    if (/«[^»]*$/.test(phrase) && /^[^«\n]*»/.test(text.slice(index))) continue;
    phrases.push({ phrase, separator: found.slice(sentenceEnd.length) });
    start = index + found.length;
  }
  return [...phrases, { phrase: text.slice(start), separator: "" }];
}

/** A dictionary's keys have plain single spaces, whatever indents and no-break spaces the markup has. */
export function singleSpaced(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}
