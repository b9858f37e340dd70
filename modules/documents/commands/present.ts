// A file or a folder that a colleague has changed while a dialog was open about it.
import type { Drive } from "../context";
import type { Listing } from "../listing";

/** As it is by now, to be changed on that. "gone" when it is not here any more; nothing when that could not be read. */
export async function presentIn<Row extends { id: string }>(
  drive: Drive,
  rowsOf: (listing: Listing) => readonly Row[],
  id: string,
): Promise<Row | "gone" | undefined> {
  if (!(await drive.reload())) return undefined;
  const listing = drive.listing();
  const row = listing && rowsOf(listing).find((shown) => shown.id === id);
  return row ?? (listing?.nextCursor ? undefined : "gone");
}
