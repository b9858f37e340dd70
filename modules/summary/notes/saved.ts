import type { OutboxEntry, ScopedConfirmation } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import type { Visit } from "../../../contracts/screen";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { createRead } from "../../../lib/screen/read";
import type { Summary } from "../context";
import { UNAVAILABLE } from "../month/model";

export const NOTES_PATH = "/api/summary-notes";

/** A note of this device that no read has shown yet: it waits, has failed, or was just accepted. */
export type LocalNote = OutboxEntry | ScopedConfirmation;

export function asNote(text: string): string | null {
  return text.trim() || null;
}

export function isRefused(row: LocalNote): row is OutboxEntry {
  return "status" in row && row.status === "failed";
}

function orderOf(row: LocalNote): number {
  return ("meta" in row ? row.meta.noteSequence : row.noteSequence) ?? row.createdAt;
}

/** Oldest first. */
async function listLocalNotes(): Promise<LocalNote[]> {
  const { pending = [], confirmed = [] } = (await globalThis.TarkelPWA?.actionsSnapshot()) ?? {};
  return [...confirmed, ...pending].filter(({ path }) => path === NOTES_PATH).sort((a, b) => orderOf(a) - orderOf(b));
}

/** The notes that are saved: the server's, and over them those in this device's outbox. */
export function createSavedNotes({ host, repaintSoon, isOpen }: Summary) {
  const { signal } = host;
  const url = () => withQuery(NOTES_PATH, { city: host.city.code() });
  let local: LocalNote[] = [];
  let newestLook = 0;

  function parse(reply: Reply): Reply {
    if (reply.city !== host.city.code()) throw new Error(UNAVAILABLE);
    return reply;
  }

  const read = createRead(host, { url, parse, paint: repaintSoon, failure: UNAVAILABLE });
  const ofCity = () => local.filter(({ body }) => body.city === host.city.code());
  const localOf = (date: string) => ofCity().findLast(({ body }) => body.date === date);

  async function lookIntoOutbox(): Promise<void> {
    const own = ++newestLook;
    const rows = await listLocalNotes().catch(() => local);
    if (own !== newestLook) return;
    local = rows;
    repaintSoon();
  }

  /** A confirmation that comes while the read is on its way may be newer than the reply, and stays for the next one. */
  async function load(visit: Visit): Promise<void> {
    const before = await listLocalNotes().catch(() => []);
    const confirmed = before.filter((row) => "receipt" in row).map(({ id }) => id);
    const isFresh = await (confirmed.length > 0 ? read.reload(visit) : read.load(visit));
    if (isFresh && read.data && confirmed.length > 0) {
      await globalThis.TarkelPWA?.reconcileScoped(url(), read.data, confirmed).catch(() => {});
    }
    await lookIntoOutbox();
  }

  /** Nothing for a day without a note. */
  function textOf(date: string): string | undefined {
    const text = localOf(date)?.body.note ?? asRecord(read.data?.notes)[date];
    return typeof text === "string" ? text : undefined;
  }

  function refusedOf(date: string): OutboxEntry | undefined {
    return ofCity()
      .filter(isRefused)
      .find(({ body }) => body.date === date);
  }

  /** What the server will hold when the next note arrives: a refused one leaves there what was shown beside it. */
  function expectedOf(date: string): string | null {
    const refused = refusedOf(date);
    if (!refused) return asNote(asText(textOf(date)));
    const { conflict, body } = refused;
    return asNote(asText(conflict?.currentNote === undefined ? body.expectedNote : conflict.currentNote));
  }

  /**
   * A refused note would hold back all later ones of its day for ever. The one with this key was written over them and
   * takes their place.
   */
  async function replaceRefused(city: string, date: string, key: string): Promise<void> {
    const ofDay = (await listLocalNotes()).filter(
      ({ body }) => body.city === city && body.date === date && body.clientKey !== key,
    );
    const refusedAt = ofDay.findIndex(isRefused);
    if (refusedAt < 0) return;
    // The oldest goes last: until then it keeps those behind it from leaving.
    for (const row of ofDay.slice(refusedAt).reverse()) {
      if (isRefused(row)) await globalThis.TarkelPWA?.discardRejected(row);
      else await globalThis.TarkelPWA?.deleteQueued(row.id);
    }
  }

  function forget(): void {
    newestLook++;
    local = [];
    read.clear();
  }

  addEventListener(
    "tarkel:offline-actions-outbox-changed",
    ({ detail }) => detail?.kind === "summary-note" && isOpen() && lookIntoOutbox(),
    { signal },
  );

  return {
    load,
    refresh: read.refresh,
    lookIntoOutbox,
    forget,
    ofCity,
    localOf,
    textOf,
    isRead: () => read.data !== undefined,
    /** A note that was confirmed and not read again hides what a colleague has written since. */
    hasUnread: () => ofCity().some((row) => "receipt" in row),
    refusedOf,
    expectedOf,
    replaceRefused,
  };
}

export type SavedNotes = ReturnType<typeof createSavedNotes>;
