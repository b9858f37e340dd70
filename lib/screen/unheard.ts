/**
 * A new record whose answer was lost may be there all the same, and a server that does not know its key makes a second one
 * of the repeat. Only the list of such records can tell:
 *
 *   listed: {
 *     path: withQuery("/api/employee-bonuses", { employee, city }),
 *     shown: bonuses.data,
 *     isSame: (item) => says(item, { amount, reason }),
 *   }
 */
import { type Answer, acceptedRead, exchange, isSavedCopy, SIDE_LIMIT_MS, type Transport } from "../net/api";
import { asFigure, asRecord, asRecords, asText } from "../parse";
import type { Accepted, Failed } from "./outcome";

export interface Listed {
  path: string;
  /** The same list as it was on screen before the write; without one nobody can say which record is new. */
  shown: object | null | undefined;
  /** Whether one of its `items` says what the new record says. */
  isSame(item: Record<string, unknown>): boolean;
  /** The part of the reply that has these items, where that is not the reply itself. */
  partOf?(list: Record<string, unknown>): unknown;
  /** Of an attempt from before a reload of the page: the records that equalled its own then. */
  equals?: readonly string[];
}

/** Whether a listed record has these values. Lists write a number as a text too, and may leave out an empty text. */
export function says(item: Record<string, unknown>, values: Record<string, string | number>): boolean {
  return Object.entries(values).every(([name, value]) =>
    typeof value === "number" ? asFigure(item[name]) === value : asText(item[name]).trim() === value.trim(),
  );
}

export const ABSENT = "Сервер не ответил. Записи в списке нет — можно повторить";
export const UNKNOWN = "Сервер не ответил, и проверить запись не удалось. Сверь список, прежде чем повторять";

function idsOfSame(reply: object, { isSame, partOf = (list) => list }: Listed): string[] {
  const { items } = asRecord(partOf(asRecord(reply)));
  return asRecords(items)
    .filter(isSame)
    .map(({ id }) => asText(id));
}

export function equalsShown(listed: Listed): readonly string[] | undefined {
  return listed.shown ? idsOfSame(listed.shown, listed) : undefined;
}

/** The id of a listed record that is new and says the same. Empty if there is none, undefined if nobody can tell. */
export async function findUnheard(
  transport: Transport,
  listed: Listed,
  before: readonly string[] | undefined,
): Promise<string | undefined> {
  if (!before) return undefined;
  const confirmed = (answer: Answer) => (isSavedCopy(answer) ? undefined : acceptedRead(answer, ""));
  const list = await exchange(transport, listed.path, { cache: "no-store" }, SIDE_LIMIT_MS)
    .then(confirmed)
    .catch(() => undefined);
  return list && (idsOfSame(list, listed).find((id) => !before.includes(id)) ?? "");
}

/** A repeat that finds the first attempt counts as a repeat, as it does where the server knows the key. */
export function acceptedAs(found: string, key: string, dedup?: true): Accepted {
  return { kind: "accepted", key, reply: { ok: true, id: found, dedup }, found };
}

/** What the list makes of a write without an answer. */
export function judgeSilence(failed: Failed, found: string | undefined): Accepted | Failed {
  if (found) return acceptedAs(found, failed.key);
  // A refusal under a success's status: the server has answered, and says why nothing was written.
  if (found === "" && failed.reply.error && !failed.reply.receiptUnknown) return failed;
  return { ...failed, message: found === "" ? ABSENT : UNKNOWN };
}

/** The message for a success without an answer, which only the list has shown. */
export function foundText({ found }: Accepted, success: string): string {
  return found ? `Сервер не ответил, но запись дошла. ${success}` : success;
}
