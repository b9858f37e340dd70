// The device's copies of live replies. One comes every few seconds, is long, and mostly says what it said before: it is
// written again only once it has changed, or to renew its time.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { createTextMemo } from "../../../lib/net/reply-text";
import { forgetReplies } from "../../../lib/net/unchanged-replies";
import { asRecord, parseJson } from "../../../lib/parse";
import type { OpenTransaction } from "./database";
import { whileNobodyWrites } from "./stillness";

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

interface Stored extends Omit<Copy, "id"> {
  reply: object;
  turn: number;
  /** The turn of this page's newest request. */
  newest: number;
  /** False once somebody else may have changed the copy or taken a turn. */
  stands: StillCurrent;
}

/** What this page has stored last of each. */
const lastStored = new Map<string, Stored>();
let parsed = createTextMemo<unknown>(REMEMBERED_COPIES);

/** The same record for the same text. Only for the device, which takes a copy: nobody may change it. */
export function parsedForCopy(text: string): Record<string, unknown> {
  return asRecord(parsed(text, () => parseJson(text)));
}

/** The next reply of each address is stored, also one that says what the device holds already. */
export function forgetCopies(): void {
  forgetReplies();
  parsed = createTextMemo(REMEMBERED_COPIES);
  lastStored.clear();
}

const turnId = (id: string) => `${id}|turn`;

/** From the clock, so that a copy that was dropped and begun anew cannot come to the same number. */
const nextTurn = (turn: Pick<Turn, "newest"> | undefined) => Math.max((turn?.newest ?? 0) + 1, Date.now());

function repeats({ id, savedAt, personalScope }: Copy, reply: object): boolean {
  const last = lastStored.get(id);
  const age = savedAt - (last?.savedAt ?? 0);
  return last?.reply === reply && last.personalScope === personalScope && age >= 0 && age < RENEWAL_GAP_MS;
}

/** True when the device is known to hold just this, so that nobody need ask it. */
export function isKeptAlready(copy: Copy, reply: object): boolean {
  return repeats(copy, reply) && lastStored.get(copy.id)?.stands() === true;
}

/** As `takeTurn`, where nobody has to be told: until its reply is stored, a later request of another tab goes first. */
export function knownTurn(id: string): number | undefined {
  const last = lastStored.get(id);
  if (!last?.stands()) return undefined;
  last.newest = nextTurn(last);
  return last.newest;
}

/** For a request that is about to leave: of two tabs' reads, too, only the later one is to be kept. */
export async function takeTurn(store: IDBObjectStore, read: Read, id: string): Promise<number> {
  const turn = await read<Turn | undefined>(store.get(turnId(id)));
  const last = lastStored.get(id);
  const newest = nextTurn(turn);
  store.put({ ...turn, id: turnId(id), newest });
  if (last) last.newest = newest;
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
  const stands = whileNobodyWrites();
  const turn = await read<Turn | undefined>(store.get(turnId(id)));
  const last = lastStored.get(id);
  if (ownTurn !== undefined) {
    if (last && last.newest > ownTurn) return false;
    if (!turn || turn.newest > ownTurn) {
      // The next request asks the device.
      lastStored.delete(id);
      return false;
    }
  }
  // Another tab may have stored another reply since, and a sign-out may have erased this one.
  if (last && repeats(copy, reply) && turn?.kept === last.turn && (await read(store.getKey(id))) !== undefined) {
    last.stands = stands;
    return false;
  }

  const kept = ownTurn ?? nextTurn(turn);
  store.put(copy);
  store.put({ id: turnId(id), newest: kept, kept });
  lastStored.delete(id);
  lastStored.set(id, { savedAt, personalScope, reply, turn: kept, newest: kept, stands });
  const [oldest] = lastStored.keys();
  if (oldest && lastStored.size > REMEMBERED_COPIES) lastStored.delete(oldest);
  return true;
}
