// A file or a folder that a colleague has changed while a dialog was open about it.
import { asRecord } from "../../../lib/parse";
import type { Drive, OfflineRecord } from "../context";
import type { Listing } from "../listing";

/**
 * As it is by now, to be changed on that: what was moved out of the open folder is still known from the refusal. "gone"
 * when it is not there any more; nothing when that could not be read.
 */
export async function presentIn<Row extends OfflineRecord>(
  drive: Drive,
  rowsOf: (listing: Listing) => readonly Row[],
  before: Row,
  conflict: unknown,
): Promise<Row | "gone" | undefined> {
  if (!(await drive.reload())) return undefined;
  const listing = drive.listing();
  const row = listing && rowsOf(listing).find(({ id }) => id === before.id);
  const { current } = asRecord(conflict);
  const moved = asRecord(asRecord(current).row);
  if (!row && moved.id === before.id) return { ...before, ...moved, _offlineCurrent: current };
  return row ?? (listing?.nextCursor ? undefined : "gone");
}
