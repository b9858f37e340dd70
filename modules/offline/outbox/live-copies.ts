// The device's copies of live replies. One comes every few seconds, is long, and mostly says what it said before: it is
// written again only once it has changed, or to renew its time.
import { createTextMemo } from "../../../lib/net/reply-text";
import { asRecord, parseJson } from "../../../lib/parse";
import type { OpenTransaction } from "./database";

type Read = OpenTransaction["read"];

interface Copy {
  id: string;
  savedAt: number;
  personalScope?: string;
}

/** Apart from the copy, and in the database, where all tabs meet. Under the copy's id, so that both are dropped together. */
interface Turn {
  /** The newest request's. */
  newest: number;
  /** Of the request whose reply the device holds. */
  kept?: number;
}

const RENEWAL_GAP_MS = 30_000;
/** More than the ticks of one screen bring. */
const REMEMBERED_COPIES = 8;

/** What this page has stored last of each. */
const lastStored = new Map<string, Omit<Copy, "id"> & { reply: object; turn: number }>();
let parsed = createTextMemo<unknown>(REMEMBERED_COPIES);

/** The same record for the same text. Only for the device, which takes a copy: nobody may change it. */
export function parsedForCopy(text: string): Record<string, unknown> {
  return asRecord(parsed(text, () => parseJson(text)));
}

export function forgetCopies(): void {
  parsed = createTextMemo(REMEMBERED_COPIES);
  lastStored.clear();
}

const turnId = (id: string) => `${id}|turn`;

/** From the clock, so that a copy that was dropped and begun anew cannot come to the same number. */
const nextTurn = (turn: Turn | undefined) => Math.max((turn?.newest ?? 0) + 1, Date.now());

/** For a request that is about to leave: of two tabs' reads, too, only the later one is to be kept. */
export async function takeTurn(store: IDBObjectStore, read: Read, id: string): Promise<number> {
  const turn = await read<Turn | undefined>(store.get(turnId(id)));
  const newest = nextTurn(turn);
  store.put({ ...turn, id: turnId(id), newest });
  return newest;
}

/**
 * Answers whether it was written. `reply` is what `parsedForCopy` gave for it. With a turn, nothing is written once a later
 * request has taken its own or the copy was dropped.
 */
export async function putCopy<Kept extends Copy>(
  store: IDBObjectStore,
  read: Read,
  copy: Kept,
  reply: object,
  ownTurn?: number,
): Promise<boolean> {
  const { id, savedAt, personalScope } = copy;
  const turn = await read<Turn | undefined>(store.get(turnId(id)));
  if (ownTurn !== undefined && turn?.newest !== ownTurn) return false;
  const last = lastStored.get(id);
  const age = savedAt - (last?.savedAt ?? 0);
  const repeats = last?.reply === reply && last.personalScope === personalScope && age >= 0 && age < RENEWAL_GAP_MS;
  // Another tab may have stored another reply since, and a sign-out may have erased this one.
  if (repeats && turn?.kept === last.turn && (await read(store.getKey(id))) !== undefined) return false;

  const kept = ownTurn ?? nextTurn(turn);
  store.put(copy);
  store.put({ id: turnId(id), newest: kept, kept });
  lastStored.delete(id);
  lastStored.set(id, { savedAt, personalScope, reply, turn: kept });
  const [oldest] = lastStored.keys();
  if (oldest && lastStored.size > REMEMBERED_COPIES) lastStored.delete(oldest);
  return true;
}
