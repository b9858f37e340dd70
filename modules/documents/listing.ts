// The shown level of the drive, or what a search found in all of it.
import type { DocumentTotals } from "../../contracts/documents";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { accepted, exchange, isSavedCopy, type Transport } from "../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../lib/parse";
import { createRead, type Read } from "../../lib/screen/read";
import type { ReadStatus } from "../../lib/screen/read-notice";
import { type DriveDocument, type DriveFolder, parseDocument, parseFolder } from "./record";
import { pageUrl, type View } from "./view";

export interface Listing {
  documents: readonly DriveDocument[];
  folders: readonly DriveFolder[];
  /** From the top down, the open folder last. */
  breadcrumb: readonly { id: string; name: string }[];
  folder: DriveFolder | undefined;
  /** Of all pages. */
  matched: { count: number; folders: number };
  /** Whatever category is chosen. At the root, of the whole scope. */
  totals: DocumentTotals;
  categories: ReadonlyMap<string, number>;
  nextCursor: string;
  /** Whose lease a new folder or note stands on: a city's code, or "common". */
  scope: string;
  /** Whether the server takes commands from the outbox. Without it they go to the server directly. */
  isLeased: boolean;
  /** What such a creation names as its `current`. */
  offlineCurrent: unknown;
}

/**
 * Every read of the drive goes this way, a note's too: it keeps the copy and the lease that commands, uploads and the
 * device's own files stand on.
 */
export function driveTransport({ transport }: Pick<Host, "transport">): Host["transport"] {
  return {
    readJsonSafe: transport.readJsonSafe,
    async request(input, init) {
      const isRead = typeof input === "string" && (init?.method ?? "GET") === "GET";
      const read = isRead && globalThis.TarkelPWA?.readDocuments;
      return read ? read(input, init) : transport.request(input, init);
    },
  };
}

function parseListing(reply: Reply): Listing {
  const [matched, totals] = [asRecord(reply.matched), asRecord(reply.totals)];
  const categories = Object.entries(asRecord(reply.categories));
  return {
    documents: asRecords(reply.documents ?? reply.results).map(parseDocument),
    folders: asRecords(reply.folders).map(parseFolder),
    breadcrumb: asRecords(reply.breadcrumb).map(({ id, name }) => ({ id: asText(id), name: asText(name) })),
    folder: isRecord(reply.folder) ? parseFolder(reply.folder) : undefined,
    matched: { count: asNumber(matched.count), folders: asNumber(matched.folders) },
    totals: {
      count: asNumber(totals.count),
      size: asNumber(totals.size),
      cities: asNumber(totals.cities),
      common: asNumber(totals.common),
      named: asNumber(totals.named),
      categories: asNumber(totals.categories),
      recent: asNumber(totals.recent),
    },
    categories: new Map(categories.map(([category, count]) => [category, asNumber(count)])),
    nextCursor: asText(reply.nextCursor),
    scope: asText(asRecord(reply.offlineOperations).city) || "common",
    isLeased: asRecord(reply.offlineOperations).protocol === 3,
    offlineCurrent: reply.offlineCurrent,
  };
}

/** One row for each id, where it was first; what was read last holds. */
function joined<Row extends { id: string }>(before: readonly Row[], page: readonly Row[]): Row[] {
  return [...new Map([...before, ...page].map((row) => [row.id, row])).values()];
}

function demandProgress(cursor: string, sent: string): void {
  if (cursor && cursor === sent) throw new Error("Курсор не продвинулся");
}

interface Options {
  view: View;
  onStatus(status: ReadStatus): void;
  onNews(): void;
}

export function createListing(host: Host, { view, onStatus, onNews }: Options): Read<Listing> {
  const transport = driveTransport(host);

  function nextOf({ nextCursor }: Pick<Listing, "nextCursor">): string | undefined {
    return nextCursor ? pageUrl(view, { cursor: nextCursor }) : undefined;
  }

  /** A list that was paged down does not shrink under the person when it is read again. */
  async function asLongAsShown(first: Reply, signal: AbortSignal): Promise<Reply> {
    const shown = read.data;
    if (!shown || read.status.loading === "more") return first;
    const rowsOf = (reply: Reply) => asRecords(reply.documents ?? reply.results);
    let whole = first;
    for (;;) {
      const [documents, folders, cursor] = [rowsOf(whole), asRecords(whole.folders), asText(whole.nextCursor)];
      const isLong = documents.length >= shown.documents.length && folders.length >= shown.folders.length;
      if (!cursor || isLong) return whole;
      const page = await nextPage(transport, pageUrl(view, { cursor }), signal, first);
      if (!page) return whole;
      demandProgress(asText(page.nextCursor), cursor);
      const rows = [...documents, ...rowsOf(page)];
      whole = { ...page, documents: rows, results: rows, folders: [...folders, ...asRecords(page.folders)] };
    }
  }

  const read = createRead<Listing>(
    { capture: host.capture, transport },
    {
      url: () => pageUrl(view),
      parse: parseListing,
      complete: asLongAsShown,
      onStatus,
      onNews,
      paintsOnOpening: true,
      failure: "Не удалось загрузить документы",
      pages: {
        next: nextOf,
        join(data, page) {
          demandProgress(page.nextCursor, data.nextCursor);
          return {
            ...page,
            documents: joined(data.documents, page.documents),
            folders: joined(data.folders, page.folders),
          };
        },
      },
    },
  );
  return read;
}

/** Nothing when the device holds no copy of the page: what it does hold is shown then. */
async function nextPage(
  transport: Transport,
  url: string,
  signal: AbortSignal,
  first: Reply,
): Promise<Reply | undefined> {
  const isOffline = "offlineSavedAt" in first;
  try {
    const answer = await exchange(transport, url, { cache: "no-store", signal });
    // A copy among fresh pages would bring back rows that are gone.
    if (isSavedCopy(answer) && !isOffline) throw new Error("Не удалось загрузить документы");
    return accepted(answer, "Не удалось загрузить документы");
  } catch (error) {
    if (isOffline) return undefined;
    throw error;
  }
}

/** For receipts that come in a row: one read at a time, and one more for those that came during it. */
export function inTurn(read: () => Promise<unknown>): () => Promise<void> {
  let isWanted = false;
  let isReading = false;
  return async () => {
    isWanted = true;
    if (isReading) return;
    isReading = true;
    while (isWanted) {
      isWanted = false;
      await read();
    }
    isReading = false;
  };
}
