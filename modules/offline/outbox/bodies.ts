import type { OutboxEntry, OutboxWrite, WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord, asRecords, asText, isRecord } from "../../../lib/parse";

/** What can be told from a write's path and body alone. */

function mapValue(value: unknown, onFile: (file: Blob) => unknown): unknown {
  if (value instanceof Blob) return onFile(value);
  if (value instanceof Date) return value.toJSON();
  if (Array.isArray(value)) return value.map((item) => mapValue(item, onFile) ?? null);
  if (isRecord(value)) return mapFiles(value, onFile);
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  return typeof value === "function" ? undefined : value;
}

/** A deep copy as JSON would carry it, so that what is hashed here is what the server gets. */
function mapFiles(record: object, onFile: (file: Blob) => unknown): WriteBody {
  const members = Object.entries(record).map(([key, value]) => [key, mapValue(value, onFile)]);
  return Object.fromEntries(members.filter(([, value]) => value !== undefined));
}

/** File objects cannot change, so they are shared. */
export function copyWithFiles(record: object): WriteBody {
  return mapFiles(record, (file) => file);
}

export function withoutFiles(body: WriteBody): WriteBody {
  return mapFiles(body, () => undefined);
}

/** Files count by their size and by the SHA-256 that stands beside them. The link to a predecessor is not intent. */
export function isSameResourceBody(a: WriteBody, b: WriteBody): boolean {
  const intent = (body: WriteBody) => mapFiles({ ...body, previousClientKey: undefined }, (file) => file.size);
  return isCanonicallyEqual(intent(a), intent(b));
}

/** Whether a stored row still is the write that the caller read earlier. It may have been stamped anew since. */
export function isSameWrite(stored: OutboxEntry, entry: OutboxEntry): boolean {
  const isSameTarget = stored.actorRef === entry.actorRef && stored.path === entry.path;
  const intentOf = ({ body: { expectedActor, ...intent } }: OutboxEntry) => JSON.stringify(intent);
  return isSameTarget && intentOf(stored) === intentOf(entry);
}

export function queuedBytes(writes: OutboxWrite[]): number {
  return writes
    .flatMap(({ body }) => asRecords([body.files, body.storedPhotos, body.storedFile].flat()))
    .reduce((bytes, { file }) => bytes + (file instanceof Blob ? file.size : 0), 0);
}

/** A workday shift carries both keys, and its row's `client_key` wins: a shift has one waiting command at a time. */
export function intentKey(body: WriteBody): string {
  return asText(body.client_key || body.clientKey);
}

export function isProtocolKey(key: unknown): key is string {
  return typeof key === "string" && /^[\w.:-]{8,80}$/.test(key);
}

export function citiesOf({ body, meta }: OutboxWrite): string[] {
  const cities = meta.kind === "task-create" ? body.expectedCities : body.city && [body.city];
  return Array.isArray(cities) ? cities.map(asText) : [];
}

/** The id in "/api/<things>/<id>…". */
export function idInPath(path: string): string {
  return path.split(/[/?]/)[3] ?? "";
}

export function slotOf(body: WriteBody): { date: string; time: string } {
  const expected = asRecord(body.expectedSlot);
  return { date: asText(body.slotDate ?? expected.slotDate), time: asText(body.slotTime ?? expected.slotTime) };
}

export function noteOrder({ meta, createdAt }: OutboxEntry): number {
  return meta.noteSequence ?? createdAt;
}

export function notesOfSameDay(note: OutboxEntry, rows: OutboxEntry[]): OutboxEntry[] {
  return rows.filter(
    ({ id, actorRef, meta, body }) =>
      meta.kind === "summary-note" &&
      id !== note.id &&
      actorRef === note.actorRef &&
      body.city === note.body.city &&
      body.date === note.body.date,
  );
}

/**
 * The next note of the day once this one is taken back. It named this one's text as the former, and would be refused for a change
 * that nobody has made.
 */
export function noteAfter(note: OutboxEntry, rows: OutboxEntry[]): OutboxEntry | undefined {
  const { clientKey, expectedNote, note: text } = note.body;
  const { predecessorClientKey } = note.meta;
  const next = notesOfSameDay(note, rows).find(({ meta }) => meta.predecessorClientKey === clientKey);
  if (!next || asText(next.body.expectedNote) !== asText(text).trim()) return undefined;
  return { ...next, body: { ...next.body, expectedNote }, meta: { ...next.meta, predecessorClientKey } };
}

export function oldestFirst(rows: OutboxEntry[]): OutboxEntry[] {
  return rows.sort((a, b) => a.createdAt - b.createdAt);
}

/** The keys of the writes without which this one means nothing: whatever it names "local-<key>". */
function namedKeys({ path, body }: OutboxWrite): string[] {
  const texts = [...path.replaceAll("%3A", ":").split(/[/?&=]/), ...Object.values(body).flat()].map(asText);
  return texts.filter((text) => text.startsWith("local-")).map((text) => text.slice("local-".length));
}

/** Its predecessor's, and those that it names. */
export function awaitedKeys(write: OutboxWrite): string[] {
  return [asText(write.body.previousClientKey), ...namedKeys(write)].filter(Boolean);
}

/** The entries that wait for this one, at any distance, in the order of `rows`. */
export function chainedTo(entry: OutboxEntry, rows: OutboxEntry[]): OutboxEntry[] {
  const others = rows.filter(({ id, actorRef }) => id !== entry.id && actorRef === entry.actorRef);
  const awaited = new Map(others.map((row) => [row, awaitedKeys(row)]));
  const chain = new Set([entry]);
  for (const link of chain) {
    for (const [row, keys] of awaited) if (keys.includes(asText(link.body.clientKey))) chain.add(row);
  }
  return others.filter((row) => chain.has(row));
}

/** It has not been sent yet, so its link may still change. */
function movedUp(entry: OutboxEntry, previousClientKey: unknown): OutboxEntry {
  const { previousClientKey: _, ...body } = entry.body;
  if (previousClientKey !== undefined) body.previousClientKey = previousClientKey;
  return entry.status === "failed" ? { ...entry, body } : { ...entry, body, lastError: "", nextRetryAt: 0 };
}

/**
 * The line without this entry. What names it leaves with it, as do the meant ones of those behind it; the first is the entry itself.
 * Whatever only stood behind one that leaves has `movedUp`.
 */
export function lineWithout(
  entry: OutboxEntry,
  rows: OutboxEntry[],
  isMeant: (row: OutboxEntry) => boolean = () => false,
): { leaving: OutboxEntry[]; movedUp: OutboxEntry[] } {
  const line = { leaving: [entry], movedUp: [] as OutboxEntry[] };
  /** By the key of each one that leaves, what stood before it. */
  const before = new Map([[entry.body.clientKey, entry.body.previousClientKey]]);
  for (const row of oldestFirst(chainedTo(entry, rows))) {
    const { clientKey, previousClientKey } = row.body;
    const isBehind = before.has(previousClientKey);
    const place = isBehind ? before.get(previousClientKey) : previousClientKey;
    if (isMeant(row) || namedKeys(row).some((key) => before.has(key))) {
      before.set(clientKey, place);
      line.leaving.push(row);
    } else if (isBehind) line.movedUp.push(movedUp(row, place));
  }
  return line;
}
