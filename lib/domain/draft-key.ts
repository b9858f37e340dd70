import type { ActionsSnapshot } from "../../contracts/outbox";
import { isCanonicallyEqual } from "../canonical-json";
import { newClientKey } from "../net/client-key";

/**
 * The key of a draft's creation: the draft's own, so that a form that is sent again makes no second record. When this
 * device has already sent another one under that key (the draft was open in two windows), this one gets a new key: the
 * server would refuse it, and its text be lost.
 */
export function creationKeyOf(
  { pending, confirmed }: ActionsSnapshot,
  draftKey: string,
  path: string,
  content: object,
): string {
  const sent = [...pending, ...confirmed].find((write) => write.path === path && write.body.clientKey === draftKey);
  const isSame = ([name, value]: [string, unknown]) => isCanonicallyEqual(value, sent?.body[name]);
  return !sent || Object.entries(content).every(isSame) ? draftKey : newClientKey();
}
