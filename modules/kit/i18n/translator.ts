import { Pattern } from "./patterns";
import { RUSSIAN_LETTER, singleSpaced, splitPhrases, type Texts } from "./phrases";

/** Russian in, the language's text out; a text without an entry comes back as it is. */
export type Translate = (text: string, outerCount?: number) => string;

const REMEMBERED_TEXTS = 3000;
/** Longer than any phrase of the interface; matching patterns against it would only cost time. */
const LONGEST_PHRASE = 400;
/** A pattern as short as "{0} из {1}" would fit many a sentence that it was not written for. */
const SURE_PATTERN_LETTERS = 6;
const COUNT = /^\{0\} \{[^{}]*\|/;
const LIST_SEPARATOR = /([,:;]\s+|\s+[—–→/]\s+|\s+(?=\d))/;

function withFirstLetter(text: string, change: "toLowerCase" | "toUpperCase"): string {
  return text.charAt(0)[change]() + text.slice(1);
}

export function createTranslator(texts: Texts): Translate {
  const entries = Object.entries(texts);
  const exact = new Map(entries);
  const patterns = entries
    .filter(([key]) => key.includes("{"))
    .map(([key, translation]) => new Pattern(key, translation))
    .sort((left, right) => right.ownLetters - left.ownLetters || right.key.length - left.key.length);
  const counts = patterns.filter(({ key }) => COUNT.test(key));
  // The workday paints the same texts every second.
  const remembered = new Map<string, string>();

  /** Screens capitalise a word or lower it as the place asks. */
  function lookUp(phrase: string): string | undefined {
    const key = singleSpaced(phrase);
    const lowered = exact.get(withFirstLetter(key, "toLowerCase"));
    const raised = exact.get(withFirstLetter(key, "toUpperCase"));
    return (
      exact.get(key) ??
      (lowered && withFirstLetter(lowered, "toUpperCase")) ??
      (raised && withFirstLetter(raised, "toLowerCase"))
    );
  }

  /** One message is set into another with a full stop added or taken away. */
  function lookUpSentence(phrase: string): string | undefined {
    if (!phrase.endsWith(".")) return lookUp(phrase) ?? lookUp(`${phrase}.`)?.replace(/\.$/, "");
    return lookUp(phrase) ?? lookUp(phrase.slice(0, -1))?.concat(".");
  }

  function byPattern(phrase: string, outerCount?: number, candidates = patterns): string | undefined {
    if (phrase.length > LONGEST_PHRASE) return undefined;
    for (const pattern of candidates) {
      const values = pattern.match(phrase);
      if (!values) continue;
      const known = values.map((value) => translatePhrase(value));
      // An unknown value in capitals is a name; small letters are the rest of some other sentence.
      const doubtful = values.some((value, index) => known[index] === undefined && /(^|\s)[а-яё]/.test(value));
      if (doubtful && pattern.ownLetters < SURE_PATTERN_LETTERS) continue;
      return pattern.fill(
        phrase,
        values.map((value, index) => known[index] ?? value),
        outerCount,
      );
    }
    return undefined;
  }

  /** "точка, время" or "СШ 2": only when every item is known, or a sentence would come out half translated. */
  function asList(phrase: string): string | undefined {
    const items = phrase.split(LIST_SEPARATOR);
    if (items.length === 1) return undefined;
    const translated = items.map((item) => translatePhrase(item));
    return translated.includes(undefined) ? undefined : translated.join("");
  }

  function translatePhrase(phrase: string, outerCount?: number): string | undefined {
    if (!RUSSIAN_LETTER.test(phrase)) return phrase;
    // After "21" in an element of its own, "чек" is a form of the count, though it is also a word with an entry.
    const counted = outerCount === undefined ? undefined : byPattern(phrase, outerCount, counts);
    return counted ?? lookUpSentence(phrase) ?? byPattern(phrase, outerCount) ?? asList(phrase);
  }

  function translateText(text: string, outerCount?: number): string {
    const parts = splitPhrases(text).map((part) => ({ ...part, known: translatePhrase(part.phrase, outerCount) }));
    // A value may hold a full stop or a "·" of its own: then the text is one phrase after all.
    const cutAmiss = parts.length > 1 && parts.every(({ phrase, known }) => known === undefined || known === phrase);
    const whole = cutAmiss ? translatePhrase(text) : undefined;
    return whole ?? parts.map(({ phrase, known, separator }) => (known ?? phrase) + separator).join("");
  }

  return (text, outerCount) => {
    if (!RUSSIAN_LETTER.test(text)) return text;
    const key = `${outerCount} ${text}`;
    const translation = remembered.get(key) ?? translateText(text, outerCount);
    if (remembered.size >= REMEMBERED_TEXTS) remembered.clear();
    remembered.set(key, translation);
    return translation;
  };
}
