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

function orderOf(row: LocalNote): number {
  return ("meta" in row ? row.meta.noteSequence : row.noteSequence) ?? row.createdAt;
}

/** Oldest first. */
async function listLocalNotes(): Promise<LocalNote[]> {
  const { pending = [], confirmed = [] } = (await globalThis.TarkelPWA?.pwaActionsSnapshot()) ?? {};
  return [...confirmed, ...pending].filter(({ path }) => path === NOTES_PATH).sort((a, b) => orderOf(a) - orderOf(b));
}

/** The notes that are saved: the server's, and over them those in this device's outbox. */
export function createSavedNotes({ host, repaint, isOpen }: Summary) {
  const { signal } = host;
  const url = () => withQuery(NOTES_PATH, { city: host.city.code() });
  let local: LocalNote[] = [];
  let newestLook = 0;

  function parse(reply: Reply): Reply {
    if (reply.city !== host.city.code()) throw new Error(UNAVAILABLE);
    return reply;
  }

  const read = createRead(host, { url, parse, paint: repaint, failure: UNAVAILABLE });
  const ofCity = () => local.filter(({ body }) => body.city === host.city.code());
  const localOf = (date: string) => ofCity().findLast(({ body }) => body.date === date);

  async function lookIntoOutbox(): Promise<void> {
    const own = ++newestLook;
    const rows = await listLocalNotes().catch(() => local);
    if (own !== newestLook) return;
    local = rows;
    repaint();
  }

  /** A confirmation that comes while the read is on its way may be newer than the reply, and stays for the next one. */
  async function load(visit: Visit): Promise<void> {
    const before = await listLocalNotes().catch(() => []);
    const confirmed = before.filter((row) => "receipt" in row).map(({ id }) => id);
    const isFresh = await (confirmed.length > 0 ? read.reload(visit) : read.load(visit));
    if (isFresh && read.data && confirmed.length > 0) {
      await globalThis.TarkelPWA?.pwaScopedReconcile(url(), read.data, confirmed).catch(() => {});
    }
    await lookIntoOutbox();
  }

  /** Nothing for a day without a note. */
  function textOf(date: string): string | undefined {
    const text = localOf(date)?.body.note ?? asRecord(read.data?.notes)[date];
    return typeof text === "string" ? text : undefined;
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
    lookIntoOutbox,
    forget,
    ofCity,
    localOf,
    textOf,
    isRead: () => read.data !== undefined,
    /** What the server holds once everything in the outbox has arrived. */
    expectedOf: (date: string) => asNote(asText(textOf(date))),
  };
}

export type SavedNotes = ReturnType<typeof createSavedNotes>;
