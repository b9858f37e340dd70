import type { TextTable } from "../../contracts/texts";
import { errorMessage } from "../../lib/parse";
import { COMMON_TEXTS } from "../../shell/kit/i18n/common-texts";
import { dictionaryFile, dictionaryOf, FOREIGN_LANGUAGES } from "../../shell/kit/i18n/phrases";
import { allRows, contradictions, interfaceSources, readTables } from "../translations/check";
import { phrasesOf } from "../translations/extract";
import { areaOf, type Source } from "./sources";

/**
 * The dictionaries' scripts by file name: for each language a core and one for each of the `lateAreas`. They are cut
 * by who shows a phrase, not by the table that holds its row. The server's refusals can show anywhere: they are core.
 */
export async function buildDictionaries(
  sources: readonly Source[],
  lateAreas: readonly string[],
  report: (problem: string) => void,
): Promise<Map<string, string>> {
  const tables = await readTables(sources, report);
  for (const problem of contradictions(tables)) report(problem);
  const rows = allRows(tables);

  const core = new Set(Object.keys(COMMON_TEXTS));
  const shown = new Map([["", core], ...lateAreas.map((area) => [area, new Set<string>()] as const)]);
  for (const source of interfaceSources(sources)) {
    const phrases = shown.get(areaOf(source.path) ?? "") ?? core;
    try {
      for (const phrase of phrasesOf(source)) phrases.add(phrase);
    } catch (error) {
      report(`${source.path}: ${errorMessage(error)}`);
    }
  }

  const scripts = new Map<string, string>();
  for (const [area, phrases] of shown) {
    const own = Object.entries(rows).filter(
      ([phrase]) => phrases.has(phrase) && (phrases === core || !core.has(phrase)),
    );
    const table: TextTable = Object.fromEntries(own);
    for (const language of FOREIGN_LANGUAGES) {
      const file = dictionaryFile(language, area);
      scripts.set(file, `(self.TarkelTexts??={})["${file}"]=${JSON.stringify(dictionaryOf(table, language))}`);
    }
  }
  return scripts;
}
