// The one way in which a domain tells people of something.
import type { HourlyCash } from "../../contracts/notifications";
import { lastingSelf } from "../access/grants";
import { newId, worldRecords } from "./records";
import { type Right, rightNamed, seesCity } from "./rights";
import type { Account, Author, City, World } from "./world";

export interface Notice {
  /** Chooses the icon, the section and the person's switches: "shift_closed", "expense_pending". */
  kind: string;
  /** The text, where the kind has several; see `server/notifications/kinds.ts`. */
  template?: string;
  /** What the text is filled with. The city's title comes by itself. */
  values: Record<string, string | number>;
  city: City | null;
  /** The screen that a tap opens, and the record to show there: "task:42", "reg:15", "check-delivery:7". */
  route: string;
  entityId?: string;
  businessDate?: string;
  /** Judged at each read, as is the city: who loses the right loses the notification. */
  audience: Right;
  /** Only whoever has all of these. */
  to?: Partial<Pick<Account, "id" | "employeeId" | "fullName">>;
  /** Names the occasion. A second notice with the same key is dropped, until the first is settled. */
  key?: string;
  /**
   * The person asked for exactly this, so no switch of its kind hides it. "now" is not even held back by quiet hours.
   */
  asked?: "later" | "now";
  hourlyCash?: HourlyCash;
}

export interface StoredNotice extends Notice {
  id: string;
  authorId: number;
  createdAt: number;
  /** What it asked for is done: it counts as read for everybody and offers no buttons. */
  settled?: true;
}

type Listener = (world: World, notice: StoredNotice) => void;

const listeners: Listener[] = [];

const stored = worldRecords("ground.stored", () => ({
  notices: [] as StoredNotice[],
  keys: new Map<string, StoredNotice>(),
}));

function store(world: World, notice: StoredNotice): boolean {
  const { notices, keys } = stored(world);
  if (notice.key && keys.has(notice.key)) return false;
  if (notice.key) keys.set(notice.key, notice);
  notices.push(notice);
  return true;
}

export function notify({ world, account }: Author, notice: Notice): void {
  if (rightNamed(notice.audience.name) !== notice.audience)
    throw new Error(`Declare the audience of "${notice.kind}" with keepByName`);
  const added = { ...notice, id: newId(world), authorId: account.id, createdAt: world.now() };
  if (!store(world, added)) return;
  for (const hear of listeners) hear(world, added);
}

/** For seeds: older than anything that has been stored, and never pushed. Newest first. */
export function storePastNotices(world: World, past: readonly StoredNotice[]): void {
  for (const notice of past) store(world, notice);
  stored(world).notices.sort((one, other) => one.createdAt - other.createdAt);
}

/** For a seed that makes the past by real writes (`tell`): what these announce counts as read. */
export async function withoutNews(world: World, tell: () => Promise<void>): Promise<void> {
  const known = new Set(stored(world).notices);
  await tell();
  for (const notice of stored(world).notices) if (!known.has(notice)) notice.settled = true;
}

/** The occasion's work is done, by whomever. */
export function settleNotice(world: World, key: string): void {
  const { keys } = stored(world);
  const notice = keys.get(key);
  if (notice) notice.settled = true;
  keys.delete(key);
}

/** For pushes and the like. Notices of a seed are not passed on. */
export function hearNotices(listener: Listener): void {
  listeners.push(listener);
}

/** Their lasting cities are found once for all notices. */
export function isFor(world: World, account: Account): (notice: StoredNotice) => boolean {
  const lasting = lastingSelf(world, account);
  return ({ authorId, audience, to = {}, city }) => {
    const { id = account.id, employeeId = account.employeeId, fullName = account.fullName } = to;
    const isMeant = id === account.id && employeeId === account.employeeId && fullName === account.fullName;
    return authorId !== account.id && isMeant && audience(lasting) && (!city || seesCity(account, city));
  };
}

/** Newest first. Nobody is told of their own doing. */
export function noticesFor(world: World, account: Account): StoredNotice[] {
  return stored(world).notices.filter(isFor(world, account)).reverse();
}
