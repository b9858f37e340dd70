import { asTexts } from "../../lib/parse";
import { Refusal } from "./http";
import { utcTime } from "./world";

export interface Twin {
  id: string;
  by: string;
  at: number;
  /** Their words for it, which may differ from one's own. */
  about?: string;
  /** Only the sum is the same: it was spent on something else. */
  isOther?: boolean;
}

/** As the question about them needs them. */
export function twinsView(twins: readonly Twin[]) {
  return twins.map(({ at, ...twin }) => ({ ...twin, at: utcTime(at) }));
}

/**
 * Two people may have the same receipt before them. `equal` are the records that say what the new one says, and `beside` names
 * those that the person has been asked about, and means theirs to stand beside.
 */
export function demandNoUnseenTwin(equal: readonly Twin[], beside: unknown, message: string): void {
  const seen = asTexts(beside);
  const twins = equal.filter(({ id }) => !seen.includes(id));
  if (!twins.length) return;
  throw new Refusal(409, message, { twins: twinsView(twins) });
}
