// A busy day is a hundred kilobytes and comes every few seconds, mostly as it came before. The screen and the
// offline stores all want it: it is decoded once for them, and nobody parses a text that they have just parsed.

const texts = new WeakMap<Response, Promise<string>>();

const decoder = new TextDecoder();

/** By their length. Comparing takes a tenth of the time of decoding, and most live reads bring the same again. */
const decoded = new Map<number, { bytes: ArrayBuffer; text: string }>();
const DECODED_KEPT = 8;

function isSame(one: ArrayBuffer, other: ArrayBuffer): boolean {
  const inWords = one.byteLength >> 2;
  const [words, otherWords] = [new Uint32Array(one, 0, inWords), new Uint32Array(other, 0, inWords)];
  for (let at = 0; at < inWords; at++) if (words[at] !== otherWords[at]) return false;
  const otherRest = new Uint8Array(other, inWords * 4);
  return new Uint8Array(one, inWords * 4).every((byte, at) => byte === otherRest[at]);
}

function decode(bytes: ArrayBuffer): string {
  const size = bytes.byteLength;
  const last = decoded.get(size);
  if (last && isSame(last.bytes, bytes)) return last.text;
  const text = decoder.decode(bytes);
  decoded.delete(size);
  decoded.set(size, { bytes, text });
  const [oldest = size] = decoded.keys();
  if (decoded.size > DECODED_KEPT) decoded.delete(oldest);
  return text;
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
