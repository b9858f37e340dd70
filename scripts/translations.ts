// Names the interface texts that a dictionary lacks, and fails while there are any. Also names the entries
// that no source uses any more; those harm nobody and fail nothing.
//   npm run translations                        how many, by language and folder
//   npm run translations -- kk modules/workday  those of one language and folder, as entries to fill in
// The format of an entry is described in modules/kit/i18n/phrases.ts.
import {
  DICTIONARIES,
  interfacePhrases,
  interfaceSources,
  lacking,
  malformedEntries,
  unusedEntries,
} from "./translations/check";

const [onlyLanguage, onlyFolder = ""] = process.argv.slice(2);
const phrases = interfacePhrases(interfaceSources());

function folderOf(path: string): string {
  return path.split("/").slice(0, -1).slice(0, 2).join("/");
}

function printCounts(language: string, missing: ReturnType<typeof lacking>): void {
  console.log(`${language}: ${missing.length} of ${phrases.size} texts have no translation`);
  for (const folder of new Set(missing.map(({ path }) => folderOf(path)))) {
    const own = missing.filter(({ path }) => folderOf(path) === folder);
    console.log(`  ${String(own.length).padStart(4)}  ${folder}, such as "${own[0]?.phrase}"`);
  }
}

function printEntries(missing: ReturnType<typeof lacking>): void {
  for (const [index, { phrase, path }] of missing.entries()) {
    if (path !== missing[index - 1]?.path) console.log(`  // ${path}`);
    console.log(`  ${JSON.stringify(phrase)}: "",`);
  }
}

const chosen = DICTIONARIES.filter(({ language }) => !onlyLanguage || language === onlyLanguage);
if (!chosen.length) throw new Error(`translations: there is no dictionary "${onlyLanguage}"`);

for (const { language, texts } of chosen) {
  const missing = lacking(phrases, texts).filter(({ path }) => path.startsWith(onlyFolder));
  const malformed = malformedEntries(language, texts);
  if (onlyLanguage) printEntries(missing);
  else printCounts(language, missing);
  for (const problem of malformed) console.error(problem);
  for (const phrase of unusedEntries(phrases, texts)) console.error(`${language}: "${phrase}" is no longer used`);
  if (missing.length || malformed.length) process.exitCode = 1;
}
