import { texts as be } from "../../modules/kit/i18n/dictionaries/be";
import { texts as en } from "../../modules/kit/i18n/dictionaries/en";
import { common } from "../../modules/kit/i18n/dictionaries/en/common";
import { texts as kk } from "../../modules/kit/i18n/dictionaries/kk";
import { type ForeignLanguage, LANGUAGES, PLURAL, type Texts, VALUE } from "../../modules/kit/i18n/phrases";
import { isTestSource, readSources, type Source } from "../build/sources";
import { phrasesOf } from "./extract";

export const DICTIONARIES: readonly { language: ForeignLanguage; texts: Texts }[] = [
  { language: "en", texts: en },
  { language: "be", texts: be },
  { language: "kk", texts: kk },
];

/** Russian that translation never meets. */
const NOT_INTERFACE = [
  "modules/kit/i18n/dictionaries/",
  // Names of cities, people, points and goods, words to search by, the coin's own words.
  "lib/settings.ts",
  "server/seed/",
  "server/workday/seed/",
  "server/tasks/seed.ts",
  "server/gamification/seed.ts",
  "modules/kit/date-contact-utils.ts",
  "modules/kit/coin-words.ts",
  "modules/kit/currency-display.ts",
  // Drawn on a canvas.
  "lib/dom/qr-placeholder.ts",
  "modules/kit/image-utils/",
  // Pages that load no dictionary, and what only they or the tests are told.
  "page/login.html",
  "page/password.html",
  "page/boot/passkey-sign-in.ts",
  "server/site/pages.ts",
  "server/testing/",
];

/** The server's refusals and journal lines are shown as they come, so its texts count too. */
export function interfaceSources(): Source[] {
  return readSources(["app", "lib", "modules", "page", "server"])
    .filter(({ path }) => !isTestSource(path) && !NOT_INTERFACE.some((start) => path.startsWith(start)))
    .sort((one, other) => one.path.localeCompare(other.path));
}

/** Each phrase with the first file that shows it, so that two people never translate the same one. */
export function interfacePhrases(sources: readonly Source[]): Map<string, string> {
  const files = new Map<string, string>();
  for (const source of sources)
    for (const phrase of phrasesOf(source)) if (!files.has(phrase)) files.set(phrase, source.path);
  return files;
}

export function lacking(phrases: ReadonlyMap<string, string>, texts: Texts): { phrase: string; path: string }[] {
  return [...phrases].filter(([phrase]) => !texts[phrase]).map(([phrase, path]) => ({ phrase, path }));
}

/** Entries whose text was reworded or removed. What no source spells out, such as a month, belongs in common.ts. */
export function unusedEntries(phrases: ReadonlyMap<string, string>, texts: Texts): string[] {
  return Object.keys(texts).filter((phrase) => !phrases.has(phrase) && !Object.hasOwn(common, phrase));
}

/** Entries that would lose a sum or a name, or show a stray brace. */
export function malformedEntries(language: ForeignLanguage, texts: Texts): string[] {
  const values = (text: string) => [...new Set(text.match(VALUE))].sort().join();
  const { forms } = LANGUAGES[language];
  return Object.entries(texts).flatMap(([phrase, translation]) => {
    const problem =
      (values(phrase) !== values(translation) && "has other values than the Russian") ||
      (translation.match(PLURAL)?.some((plural) => plural.split("|").length !== forms) &&
        `needs ${forms} plural form(s)`) ||
      (/[{}]/.test(phrase.includes("{") ? translation.replace(VALUE, "").replace(PLURAL, "") : translation) &&
        "has a stray brace");
    return problem ? `${language}: "${phrase}" ${problem}` : [];
  });
}
