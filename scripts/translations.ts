// Prints the rows that the `texts.ts` tables lack, ready to fill in, and fails while there are any. Also names the
// rows that no source uses any more; those harm nobody and fail nothing.
//   npm run translations                                       the whole product
//   npm run translations -- modules/workday server/workday     only what these folders show
// The form of a row is in contracts/texts.ts.
import {
  allRows,
  contradictions,
  fixedPlurals,
  interfacePhrases,
  interfaceSources,
  lacking,
  malformedRows,
  productSources,
  readTables,
  unusedRows,
} from "./translations/check";

const folders = process.argv.slice(2);
const isAsked = (text: string) => !folders.length || folders.some((folder) => text.includes(folder));
const problems: string[] = [];

const sources = productSources();
const tables = await readTables(sources, (problem) => problems.push(problem));
const phrases = interfacePhrases(interfaceSources(sources).filter(({ path }) => isAsked(path)));
const missing = lacking(phrases, allRows(tables));
for (const [index, { phrase, path }] of missing.entries()) {
  if (path !== missing[index - 1]?.path) console.log(`  // ${path}`);
  console.log(`  ${JSON.stringify(phrase)}: ["", "", ""],`);
}

const faults = [
  ...problems,
  ...tables.flatMap(malformedRows),
  ...contradictions(tables),
  ...fixedPlurals(phrases),
].filter(isAsked);
for (const fault of faults) console.error(fault);
for (const table of folders.length ? [] : tables)
  for (const phrase of unusedRows(phrases, table)) console.error(`${table.path}: "${phrase}" is no longer used`);
console.log(`${missing.length} of ${phrases.size} texts have no translation`);
if (missing.length || faults.length) process.exitCode = 1;
