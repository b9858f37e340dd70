import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import type { TextTable } from "../../contracts/texts";
import { COMMON_TEXTS } from "../../shell/kit/i18n/common-texts";
import { dictionaryOf, FOREIGN_LANGUAGES, LANGUAGES, PLURAL, VALUE } from "../../shell/kit/i18n/phrases";
import { isTestSource, readSources, type Source } from "../build/sources";
import { phrasesOf } from "./extract";

/** Russian that translation never meets. */
const NOT_INTERFACE = [
  /\/(common-)?texts\.ts$/,
  // Names of cities, people, points and goods, words to search by, the coin's own words.
  /^lib\/settings\.ts$/,
  /^server\/(.*[/-])?seed(\/|\.ts$)/,
  /^shell\/kit\/coin(s|-words)\.ts$/,
  // Drawn on a canvas.
  /^lib\/dom\/qr-placeholder\.ts$|^shell\/kit\/image-utils\//,
  // Pages that load no dictionary, and what only they or the tests are told.
  /^page\/(login\.html|password\.html|boot\/passkey-sign-in\.ts)$|^page\/service-worker\/|^server\/(site|testing)\//,
];

/** For a file that the list above does not know: it holds data or writes a document that stays Russian. */
const STAYS_RUSSIAN = /^(\/\/|<!--) Stays Russian: /m;

export interface Table {
  path: string;
  rows: TextTable;
}

export function productSources(): Source[] {
  return readSources(["app", "lib", "modules", "page", "server", "shell"]).sort((one, other) =>
    one.path.localeCompare(other.path),
  );
}

/** The server's refusals and journal lines are shown as they come, so its texts count too. */
export function interfaceSources(sources: readonly Source[]): Source[] {
  return sources.filter(
    ({ path, text }) =>
      !isTestSource(path) && !NOT_INTERFACE.some((rule) => rule.test(path)) && !STAYS_RUSSIAN.test(text),
  );
}

/** Every `texts.ts`. One that cannot be read is reported and counts as empty. */
export async function readTables(sources: readonly Source[], report: (problem: string) => void): Promise<Table[]> {
  const files = sources.filter(({ path }) => path.endsWith("/texts.ts") && !path.startsWith("contracts/"));
  const tables = files.map(async ({ path }) => {
    const module = await import(pathToFileURL(resolve(path)).href).catch((error) => report(`${path}: ${error}`));
    return { path, rows: module?.texts ?? {} };
  });
  return [{ path: "shell/kit/i18n/common-texts.ts", rows: COMMON_TEXTS }, ...(await Promise.all(tables))];
}

export function allRows(tables: readonly Table[]): TextTable {
  return Object.assign({}, ...tables.map(({ rows }) => rows));
}

/** Each phrase with the first file that shows it, so that two people never translate the same one. */
export function interfacePhrases(sources: readonly Source[]): Map<string, string> {
  const files = new Map<string, string>();
  for (const source of sources)
    for (const phrase of phrasesOf(source)) if (!files.has(phrase)) files.set(phrase, source.path);
  return files;
}

export function lacking(phrases: ReadonlyMap<string, string>, rows: TextTable): { phrase: string; path: string }[] {
  return [...phrases].filter(([phrase]) => !rows[phrase]?.every(Boolean)).map(([phrase, path]) => ({ phrase, path }));
}

/** "1 чеков": a count before the one form of a word that has its three forms elsewhere. After "из" or "до" that form is right. */
export function fixedPlurals(phrases: ReadonlyMap<string, string>): string[] {
  const groups = [...phrases.keys()].flatMap((phrase) => phrase.match(PLURAL) ?? []);
  const many = new Set(groups.map((group) => group.slice(1, -1).split("|").at(-1) ?? ""));
  return [...phrases].flatMap(([phrase, path]) => {
    const [, word = "", next = ""] = /(?:^|: )\{\d+\} ([а-яё]+)(?: ([а-яё]+))?/.exec(phrase) ?? [];
    const isCount = many.has(word) || many.has(`${word} ${next}`) || (/[ыи]х$/.test(word) && many.has(next));
    return isCount ? `${path}: "${phrase}" has one form for every count` : [];
  });
}

/** Rows whose text was reworded or removed. What no source spells out, such as a month, belongs in common-texts.ts. */
export function unusedRows(phrases: ReadonlyMap<string, string>, { rows }: Table): string[] {
  return Object.keys(rows).filter((phrase) => !phrases.has(phrase) && !Object.hasOwn(COMMON_TEXTS, phrase));
}

/** One text with two translations would read differently depending on the screen that was opened first. */
export function contradictions(tables: readonly Table[]): string[] {
  const first = new Map<string, { path: string; row: string }>();
  return tables.flatMap(({ path, rows }) =>
    Object.entries(rows).flatMap(([phrase, cells]) => {
      const known = first.get(phrase) ?? { path, row: cells.join("\n") };
      first.set(phrase, known);
      return known.row === cells.join("\n") ? [] : `${path}: "${phrase}" is translated otherwise in ${known.path}`;
    }),
  );
}

/** Rows that would lose a sum or a name, or show a stray brace. */
export function malformedRows({ path, rows }: Table): string[] {
  const values = (text: string) => [...new Set(text.match(VALUE))].sort().join();
  return FOREIGN_LANGUAGES.flatMap((language) =>
    Object.entries(dictionaryOf(rows, language)).flatMap(([phrase, translation]) => {
      const { forms } = LANGUAGES[language];
      const problem =
        (values(phrase) !== values(translation) && "has other values than the Russian") ||
        (translation.match(PLURAL)?.some((plural) => plural.split("|").length !== forms) &&
          `needs ${forms} plural form(s)`) ||
        (/[{}]/.test(phrase.includes("{") ? translation.replace(VALUE, "").replace(PLURAL, "") : translation) &&
          "has a stray brace");
      return problem ? `${path}: ${language} of "${phrase}" ${problem}` : [];
    }),
  );
}
