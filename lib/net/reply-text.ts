// A busy day is a hundred kilobytes and comes every few seconds, mostly as it came before. The screen and the
// offline stores all want it: it is decoded once for them, and nobody parses a text that they have just parsed.

const texts = new WeakMap<Response, Promise<string>>();

const decoder = new TextDecoder();

/** The last replies, by their length in bytes. Most are the same as before, and comparing is ten times as fast as decoding. */
const decoded = new Map<number, { bytes: ArrayBuffer; text: string }>();
/** More than one tick of a screen brings, with the page's own side reads. */
export const REPLIES_KEPT = 32;

/** The time of a reply, which is not shown. Two replies that differ only in it count as the same. */
const SYNC_TIME = '"syncedAt":"';
const LONGEST_TIME = 40;

/** If the byte is part of that time, where the time ends. */
function endOfSyncTime(bytes: Uint8Array, at: number): number | undefined {
  const from = Math.max(0, at - SYNC_TIME.length - LONGEST_TIME);
  const around = String.fromCharCode(...bytes.subarray(from, at + LONGEST_TIME));
  const start = around.lastIndexOf(SYNC_TIME, at - from) + SYNC_TIME.length;
  const end = around.indexOf('"', start);
  return start >= SYNC_TIME.length && start <= at - from && end > at - from ? from + end : undefined;
}

function isSame(one: ArrayBuffer, other: ArrayBuffer): boolean {
  const inWords = one.byteLength >> 2;
  const [words, otherWords] = [new Uint32Array(one, 0, inWords), new Uint32Array(other, 0, inWords)];
  const [bytes, otherBytes] = [new Uint8Array(one), new Uint8Array(other)];
  for (let at = 0; at < bytes.length; at++) {
    // A word at a time, as long as they agree.
    if (at % 4 === 0) {
      let word = at >> 2;
      while (word < inWords && words[word] === otherWords[word]) word++;
      at = word * 4;
    }
    if (bytes[at] === otherBytes[at]) continue;
    const end = endOfSyncTime(bytes, at);
    if (end === undefined || end !== endOfSyncTime(otherBytes, at)) return false;
    at = end;
  }
  return true;
}

/** The very same text for a reply that says the same. */
function decode(bytes: ArrayBuffer): string {
  const size = bytes.byteLength;
  const last = decoded.get(size);
  const entry = last && isSame(last.bytes, bytes) ? last : { bytes, text: decoder.decode(bytes) };
  // Put at the end: the replies that were not repeated for the longest are dropped first.
  decoded.delete(size);
  decoded.set(size, entry);
  const [oldest = size] = decoded.keys();
  if (decoded.size > REPLIES_KEPT) decoded.delete(oldest);
  return entry.text;
}

/** How many bytes a text has. For a recent reply that is known without encoding it. */
export function bytesOf(text: string): number {
  for (const [size, entry] of decoded) if (entry.text === text) return size;
  return new TextEncoder().encode(text).length;
}

/** A reply whose whole body is here. */
export function replyOf(bytes: ArrayBuffer, { status, statusText, headers }: ResponseInit): Response {
  const pull = (body: ReadableStreamDefaultController) => {
    body.enqueue(new Uint8Array(bytes));
    body.close();
  };
  // Nearly everybody takes the text, so the bytes are not copied before somebody wants them.
  const body = new ReadableStream({ pull }, { highWaterMark: 0 });
  const whole = new Response(body, { status, statusText, headers });
  texts.set(whole, Promise.resolve(decode(bytes)));
  return whole;
}

/**
 * The same reply, with its whole body here. Copying a body while it still travels would cost the page twice for every part
 * of it, so the later readers share a reply made of what has come.
 */
export async function wholeReply(response: Response): Promise<Response> {
  if (texts.has(response) || response.redirected) return peekText(response).then(() => response);
  return replyOf(await response.arrayBuffer(), response);
}

/** The body's text, leaving the body itself unread for whoever comes next. */
export function peekText(response: Response): Promise<string> {
  const text = texts.get(response) ?? response.clone().text();
  texts.set(response, text);
  return text;
}

/** For the body's last reader. */
export function takeText(response: Response): Promise<string> {
  return texts.get(response) ?? response.text();
}

/** Answers the very same value for a text that is among the last few. Nobody may change that value. */
export function createTextMemo<Value>(size: number): (text: string, make: () => Value) => Value {
  let known: { text: string; value: Value }[] = [];
  return (text, make) => {
    const entry = known.find((each) => each.text === text) ?? { text, value: make() };
    known = [entry, ...known.filter((each) => each !== entry)].slice(0, size);
    return entry.value;
  };
}
