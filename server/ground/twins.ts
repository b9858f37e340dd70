import { asTexts } from "../../lib/parse";
import { Refusal } from "./http";
import { utcTime } from "./world";

/**
 * Two people may have the same receipt before them. `equal` are the records that say what the new one says, and `beside` names
 * those that the person has been asked about, and means theirs to stand beside.
 */
export function demandNoUnseenTwin(
  equal: readonly { id: string; by: string; at: number }[],
  beside: unknown,
  message: string,
): void {
  const seen = asTexts(beside);
  const twins = equal.filter(({ id }) => !seen.includes(id));
  if (!twins.length) return;
  throw new Refusal(409, message, { twins: twins.map(({ id, by, at }) => ({ id, by, at: utcTime(at) })) });
}
