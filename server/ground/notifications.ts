// The one way in which a domain tells people of something.
import { newId, worldRecords } from "./records";
import { type Right, seesCity } from "./rights";
import type { Account, Author, City, World } from "./world";

export interface Notice {
  /** Chooses the template, the icon and the person's switch: "shift_closed", "expense_pending". */
  kind: string;
  /** What the kind's template is filled with. */
  values: Record<string, string | number>;
  city: City | null;
  /** The screen that a tap opens, and the record to show there: "task:42", "reg:15", "check-delivery:7". */
  route: string;
  entityId?: string;
  /** Judged at each read, as is the city: who loses the right loses the notification. */
  audience: Right;
  /** Names the occasion. A second notice with the same key is dropped. */
  key?: string;
}

export interface StoredNotice extends Notice {
  id: string;
  authorId: number;
  createdAt: number;
}

const stored = worldRecords(() => ({ notices: [] as StoredNotice[], keys: new Set<string>() }));

export function notify({ world, account }: Author, notice: Notice): void {
  const { notices, keys } = stored(world);
  if (notice.key && keys.has(notice.key)) return;
  if (notice.key) keys.add(notice.key);
  notices.push({ ...notice, id: newId(world), authorId: account.id, createdAt: world.now() });
}

/** Newest first. Nobody is told of their own doing. */
export function noticesFor(world: World, account: Account): StoredNotice[] {
  const concerns = ({ authorId, audience, city }: StoredNotice) =>
    authorId !== account.id && audience(account) && (!city || seesCity(account, city));
  return stored(world).notices.filter(concerns).reverse();
}
