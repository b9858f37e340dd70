import { Pattern } from "./patterns";
import { RUSSIAN_LETTER, singleSpaced, splitPhrases, type Texts } from "./phrases";

/** Russian in, the language's text out; a text without an entry comes back as it is. */
export type Translate = (text: string, outerCount?: number) => string;

const REMEMBERED_TEXTS = 3000;
/** Longer than any phrase of the interface; matching patterns against it would only cost time. */
const LONGEST_PHRASE = 400;
/** A pattern as short as "{0} из {1}" would fit many a sentence that it was not written for. */
const SURE_PATTERN_LETTERS = 6;
/** A lone preposition, as in "{0} с {1}", is ours only beside a number: "Магнит с фото" is a product. */
const PREPOSITION_LETTERS = 2;
const SPEAKER = /^(\p{Lu}[^\s:]*(?: \p{Lu}[^\s:]*)*: )(.+)$/u;
const COUNT = /^\{0\} \{[^{}]*\|/;
/** Coarse to fine: an item between commas may be a phrase with a colon of its own. */
const LIST_SEPARATORS = [
  /(,\s+)(?![^()]*\))/,
  /(\s*\([^()]*\))/,
  /([:;]\s+|\s+[—–→/]\s+|\s+(?=\d)|^\d+\s+(?![—–→/]\s))/,
];
const REMARK = /^(\s*\()([^()]*)\)$/;

function withFirstLetter(text: string, change: "toLowerCase" | "toUpperCase"): string {
  return text.charAt(0)[change]() + text.slice(1);
}

/** One message is set into another with a full stop added or taken away. */
function withEitherEnding(phrase: string, find: (wording: string) => string | undefined): string | undefined {
  if (!phrase.endsWith(".")) return find(phrase) ?? find(`${phrase}.`)?.replace(/\.$/, "");
  return find(phrase) ?? find(phrase.slice(0, -1))?.concat(".");
}

function remembering<Result>(translate: (text: string, outerCount?: number) => Result): typeof translate {
  const remembered = new Map<string, { result: Result }>();
  return (text, outerCount) => {
    const key = `${outerCount} ${text}`;
    const entry = remembered.get(key) ?? { result: translate(text, outerCount) };
    if (remembered.size >= REMEMBERED_TEXTS) remembered.clear();
    remembered.set(key, entry);
    return entry.result;
  };
}

/** "Удалить «{0}»?" before "Удалить {0}", and "с {0}" before "{0} с {1}", whose first value may be absent. */
function surestFirst(left: Pattern, right: Pattern): number {
  const ownSigns = ({ key }: Pattern) => key.replace(/\{\d+\}|\s/g, "").length;
  return right.ownLetters - left.ownLetters || ownSigns(right) - ownSigns(left) || left.key.length - right.key.length;
}

export function createTranslator(texts: Texts): Translate {
  const entries = Object.entries(texts);
  const exact = new Map(entries);
  const patterns = entries
    .filter(([key]) => key.includes("{"))
    .map(([key, translation]) => new Pattern(key, translation))
    .sort(surestFirst);
  const counts = patterns.filter(({ key }) => COUNT.test(key));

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

  function byPattern(phrase: string, outerCount?: number, candidates = patterns): string | undefined {
    if (phrase.length > LONGEST_PHRASE) return undefined;
    for (const pattern of candidates) {
      const values = pattern.match(phrase);
      if (!values || (pattern.ownLetters <= PREPOSITION_LETTERS && !/\d/.test(phrase))) continue;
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
    const items = LIST_SEPARATORS.map((separator) => phrase.split(separator)).find(({ length }) => length > 1);
    const translated = items?.map((item) => asRemark(item) ?? translatePhrase(item));
    return translated?.includes(undefined) ? undefined : translated?.join("");
  }

  /** What stands in brackets may be a reason that somebody typed: unknown, it stays as it is. */
  function asRemark(item: string): string | undefined {
    const [, opening, remark = ""] = REMARK.exec(item) ?? [];
    return opening && `${opening}${translatePhrase(remark) ?? remark})`;
  }

  /** "Анна Ветрова: смена закрыта": a line of the journal after its author's name. */
  function afterSpeaker(phrase: string): string | undefined {
    const [, speaker, line] = SPEAKER.exec(phrase) ?? [];
    const known = line && RUSSIAN_LETTER.test(line) ? translatePhrase(line) : undefined;
    return known && speaker + known;
  }

  // Several patterns and the list all try the same pieces of a long phrase.
  const translatePhrase = remembering((phrase, outerCount): string | undefined => {
    if (!RUSSIAN_LETTER.test(phrase)) return phrase;
    // After "21" in an element of its own, "чек" is a form of the count, though it is also a word with an entry.
    const counted = outerCount === undefined ? undefined : byPattern(phrase, outerCount, counts);
    return (
      counted ??
      withEitherEnding(phrase, lookUp) ??
      withEitherEnding(phrase, (wording) => byPattern(wording, outerCount)) ??
      asList(phrase) ??
      afterSpeaker(phrase)
    );
  });

  function translateText(text: string, outerCount?: number): string {
    const parts = splitPhrases(text).map((part) => ({ ...part, known: translatePhrase(part.phrase, outerCount) }));
    // A value may hold a full stop or a "·" of its own: then the text is one phrase after all.
    const cutAmiss = parts.length > 1 && parts.every(({ phrase, known }) => known === undefined || known === phrase);
    const whole = cutAmiss ? translatePhrase(text) : undefined;
    return whole ?? parts.map(({ phrase, known, separator }) => (known ?? phrase) + separator).join("");
  }

  // The workday paints the same texts every second.
  const translateKnown = remembering(translateText);
  return (text, outerCount) => (RUSSIAN_LETTER.test(text) ? translateKnown(text, outerCount) : text);
}
