import type { RankView, Team } from "./context";
import { createRankView } from "./rank";

export interface Parts {
  /** Without it the board has no mode switch. */
  rank?: RankView;
}

/** What the screen holds beside its roster. */
export function createParts(team: Team): Parts {
  return { rank: createRankView(team) };
}
