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
 * Anna and Boris both enter the same taxi receipt of 700 ₽. `equal` has Anna's expense when Boris sends his: he is refused, and
 * asked whether his is another one. If it is, he sends it again with the id of Anna's in `beside`.
 */
export function demandNoUnseenTwin(equal: readonly Twin[], beside: unknown, message: string): void {
  const seen = asTexts(beside);
  const twins = equal.filter(({ id }) => !seen.includes(id));
  if (!twins.length) return;
  throw new Refusal(409, message, { twins: twinsView(twins) });
}
