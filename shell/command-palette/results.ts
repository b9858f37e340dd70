import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { type Command, contentToItem } from "./commands";
import type { ContentView } from "./content-search";
import { fuzzy } from "./fuzzy";
import { type Row, resultsHtml } from "./markup";

/** The rows on screen, in their order. */
let rows: (Row | "retry")[] = [];
let active = 0;
let shownFor = "";

/** The best first; the sort is stable, so equals keep their order. */
function matching(commands: readonly Command[], query: string) {
  return commands
    .flatMap((command) => {
      const match = fuzzy(query, command);
      return match ? [{ ...command, ...match }] : [];
    })
    .sort((a, b) => b.score - a.score);
}

/** An index beyond the ends selects the first or the last row. */
export function select(index: number): void {
  active = Math.max(0, Math.min(index, rows.length - 1));
  const options = [...document.querySelectorAll("#cmdkResults .cmdk-item")];
  for (const [place, option] of options.entries()) option.setAttribute("aria-selected", String(place === active));
  document.getElementById("cmdkInput")?.setAttribute("aria-activedescendant", options[active]?.id ?? "");
  options[active]?.scrollIntoView({ block: "nearest" });
}

export function moveSelection(step: 1 | -1): void {
  if (rows.length) select((active + step + rows.length) % rows.length);
}

export function selectedRow(): Row | "retry" | undefined {
  return rows[active];
}

/** The last of a type tells how many more there are. */
function recordsOf({ results, more }: ContentView): Row[] {
  return results.map((result, place) => ({
    ...contentToItem(result),
    left: result.type === results[place + 1]?.type ? undefined : more?.[result.type ?? ""],
  }));
}

export function paintResults(query: string, all: readonly Command[], content: ContentView): void {
  const { loading, error } = content;
  const matches = matching(all, query);
  const commands = matches.filter(({ isLoose }) => !isLoose);
  const records = recordsOf(content);
  const guesses = loading ? [] : matches.filter(({ isLoose }) => isLoose);
  rows = [...commands, ...records, ...(error ? (["retry"] as const) : []), ...guesses];
  paint(document.getElementById("cmdkResults"), resultsHtml({ query, commands, records, guesses, loading, error }));
  // What comes late comes below the commands: whoever has chosen a row meanwhile presses Enter for that one.
  select(query === shownFor ? active : 0);
  shownFor = query;
}

export function clearResults(): void {
  rows = [];
  paint(document.getElementById("cmdkResults"), html``);
  select(0);
}
