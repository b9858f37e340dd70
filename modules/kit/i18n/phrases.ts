/**
 * What the page and the dictionary check agree on. A dictionary maps one Russian phrase to its translation:
 *
 *   "Отмена": "Cancel",
 *   "Дата не раньше {0}": "Not before {0}",           {0}, {1}: a value; it is translated too if it is a known text
 *   "{0} {чек|чека|чеков}": "{0} {check|checks}",     {a|b}: the form that the nearest number asks for
 *
 * A phrase is one sentence, or one of the parts between "·": screens join such parts freely, and a confirmation
 * shows its question apart from the rest.
 */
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
