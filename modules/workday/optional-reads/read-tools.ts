import type { Duel } from "../../../contracts/workday-reads";
import { accepted } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import type { JsonAnswer, WorkdayContext } from "../context";

/** What the reads tell the arena. Until the arena is built they are given none of it. */
export interface ArenaListeners {
  restoreDuelUiPrefs?(): void;
  renderDuelWorkspace?(): void;
  closeCreationPanels?(): void;
  loadArenaSectionData?(options: { force: boolean }): void;
  recordManagerArenaEvent?(mode: "practice" | "paid"): void;
  observeDuelSignals?(duels: readonly Duel[], kind: "photo" | "city"): void;
  arenaRestoreEditorDraft?(city: string, date: string): Promise<void>;
}

export interface ReadTools {
  context: WorkdayContext;
  arena: ArenaListeners;
  /** True after a 401 or 403, which has then taken every duel and rating off the screen. */
  denied(answer: JsonAnswer): boolean;
  /** The arena on its route, the workday on its own. */
  repaint(): void;
}

export const FRESH_READ: RequestInit = { cache: "no-store" };

export function isDenial({ response }: JsonAnswer): boolean {
  return response.status === 401 || response.status === 403;
}

export function acceptedReply({ response, data }: JsonAnswer, fallback: string) {
  return accepted({ response, reply: data }, fallback);
}

export function liveDuels(duels: unknown): Duel[] {
  return asRecords(duels).filter((duel) => !/^cancell?ed$/i.test(asText(duel.status).trim()));
}
