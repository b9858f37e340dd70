// Screens call global names, and the members of the `Tarkel…` records, without an import. So nothing else would tell that a
// page which is still open has them under their old names, or lacks them.
import { createHash } from "node:crypto";
import { captures, isTestSource, type Source } from "./sources";

/** With its text, up to the next line that stands at the margin. */
const DECLARATION =
  /^(?:export )?(?:interface|const|function) (\w+)(?: \{| extends | = publish\(| = \{|\().*(?:\n+[ })].*)*/gm;

export function promisedNames(sources: readonly Source[]): string[] {
  const client = sources.filter(({ path }) => !isTestSource(path) && !path.startsWith("server/"));
  const code = client.map(({ text }) => text.replace(/^ *(\/?\*|\/\/).*/gm, "")).join("\n");
  const declared = new Map([...code.matchAll(DECLARATION)].map(([text, name]) => [name, text]));
  const promises: string[] = code.match(/^declare global \{(?:\n+ .*)*/gm) ?? [];
  const records = new Set(captures(promises.join("\n"), /^ {2}var Tarkel.*?(\w+)>? \| undefined;$/gm));
  for (const record of records) {
    const text = declared.get(record) ?? "";
    promises.push(text);
    // A record may take in others, by its type too, or be made by a function.
    for (const part of captures(text, / extends (\w+)|\.\.\.(\w+),$|(\w+)\(\)\);$/gm)) records.add(part);
  }
  return [...new Set(captures(promises.join("\n"), /\b([a-z]\w*)(?=\??[:(<,]| \})/gi))].sort();
}

/** Another one for other names. */
export function editionOf(sources: readonly Source[]): string {
  return createHash("sha256").update(promisedNames(sources).join()).digest("hex");
}
