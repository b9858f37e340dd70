// What a person has chosen on the page, and what of it the device remembers.
import { readStored, writeStored } from "../../lib/storage";
import type { ArenaChoices } from "./model";

/** The first of each is the default. */
const ALLOWED: { [Name in Picked]: readonly [ArenaChoices[Name], ...ArenaChoices[Name][]] } = {
  section: ["arena", "create", "league", "history"],
  kind: ["photographers", "cities"],
  filter: ["all", "photo", "city", "mine", "actions"],
  leagueKind: ["all", "photo", "city"],
  historyFilter: ["all", "photo", "city", "settled", "cancelled"],
  towerScope: ["city", "network"],
};

type Picked = Exclude<keyof ArenaChoices, "search" | "historySearch" | "seasonId">;

const KEYS = {
  section: "tq:arena:section",
  kind: "tq:workday:duel-view",
  filter: "tq:arena:filter",
  leagueKind: "tq:arena:league-kind",
  historyFilter: "tq:arena:history-filter",
  seasonId: "tq:workday:duel-season",
};

/** A value that the choice does not know counts as its default. */
export function choiceOf<Name extends Picked>(name: Name, value: unknown): ArenaChoices[Name] {
  return ALLOWED[name].find((allowed) => allowed === value) ?? ALLOWED[name][0];
}

export function restoreDuelUiPrefs(): ArenaChoices {
  const view = readStored(KEYS.kind);
  const section = readStored(KEYS.section);
  const isKnownSection = choiceOf("section", section) === section;
  writeStored("tq:workday:last-tab", null);
  return {
    // The history was once a view beside the two kinds.
    section: !isKnownSection && view === "history" ? "history" : choiceOf("section", section),
    kind: choiceOf("kind", view),
    filter: choiceOf("filter", readStored(KEYS.filter)),
    leagueKind: choiceOf("leagueKind", readStored(KEYS.leagueKind)),
    historyFilter: choiceOf("historyFilter", readStored(KEYS.historyFilter)),
    towerScope: "city",
    search: "",
    historySearch: "",
    seasonId: readStored(KEYS.seasonId) ?? "",
  };
}

export function rememberChoices(change: Partial<ArenaChoices>): void {
  const values = new Map(Object.entries(change));
  for (const [name, key] of Object.entries(KEYS)) if (values.has(name)) writeStored(key, values.get(name) ?? null);
}
