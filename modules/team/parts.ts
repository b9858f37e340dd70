import type { RankView, Team } from "./context";

export interface Parts {
  /** Without it the board has no mode switch. */
  rank?: RankView;
}

/** What the screen holds beside its roster. */
export function createParts(_team: Team): Parts {
  return {};
}
