// The data folder: a line for each time that something was stored, and the files beside them, each once. A line that is not
// whole was never confirmed to anybody.
import { createHash } from "node:crypto";
import {
  appendFileSync,
  copyFileSync,
  createReadStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { join } from "node:path";
import { parseJson } from "../../../lib/parse";
import { applied, type Change } from "./graph";

/** Raise it when the code can no longer read the records that earlier versions have stored. */
const VERSION = 1;
const OWNER_ONLY = 0o600;
const DIGEST_LENGTH = 16;
/** How many times as long as its beginning the journal may grow. */
const GROWTH = 8;

export interface Stored {
  /** When the world was made. */
  since: number;
  /** Of each record the latest text. */
  texts: Map<number, string>;
  /** The moment of the last line that could be read. */
  until: number;
  /** Where the file stays that has unreadable lines behind it. */
  damaged?: string;
}

/** The folder is whole, but only the version that it came from can go on with it: one `whose …`, as the message says. */
export class OfAnotherVersion extends Error {}

export const BEGIN_ANEW = "To set the data aside and begin anew: npm start -- --new";

const digestOf = (content: Uint8Array | string) => createHash("sha256").update(content).digest("hex");

function lineOf(value: unknown): string {
  const text = JSON.stringify(value);
  return `${digestOf(text).slice(0, DIGEST_LENGTH)} ${text}\n`;
}

function readLine(line: string): unknown {
  const text = line.slice(DIGEST_LENGTH + 1);
  return digestOf(text).slice(0, DIGEST_LENGTH) === line.slice(0, DIGEST_LENGTH) ? parseJson(text) : undefined;
}

/** One after the other: in a year of work the file outgrows what one text can hold. The last one counts only with its end. */
async function* linesOf(path: string): AsyncGenerator<string> {
  let begun: Buffer[] = [];
  for await (const chunk of createReadStream(path, { highWaterMark: 1024 * 1024 }) as AsyncIterable<Buffer>) {
    let from = 0;
    for (let end = chunk.indexOf("\n"); end >= 0; end = chunk.indexOf("\n", from)) {
      yield Buffer.concat([...begun, chunk.subarray(from, end)]).toString();
      begun = [];
      from = end + 1;
    }
    begun.push(chunk.subarray(from));
  }
}

/** The whole file or none of it, also on a disk that has no room for it. */
function putInPlace(path: string, write: (fresh: string) => void): void {
  const fresh = `${path}.new`;
  try {
    write(fresh);
    renameSync(fresh, path);
  } catch (error) {
    rmSync(fresh, { force: true });
    throw error;
  }
}

function writeWhole(path: string, content: Uint8Array | string): void {
  putInPlace(path, (fresh) => writeFileSync(fresh, content, { mode: OWNER_ONLY, flush: true }));
}

export function createJournal(folder: string) {
  const path = join(folder, "world.jsonl");
  const former = join(folder, "world.before.jsonl");
  const files = join(folder, "files");
  mkdirSync(files, { recursive: true, mode: 0o700 });
  const present = new Set(readdirSync(files));
  let handle: FileHandle | undefined;
  let length = 0;
  let lengthAtFirst = 0;

  /** Nothing on the first start. Throws a sentence for the terminal where the data cannot be used. */
  async function read(): Promise<Stored | undefined> {
    const earlier = existsSync(former) ? ` An earlier state is in ${former}: rename that to go on from it.` : "";
    if (!existsSync(path) && !earlier) return undefined;
    if (!existsSync(path)) throw new Error(`${path} is missing.${earlier} ${BEGIN_ANEW}`);
    const texts = new Map<number, string>();
    let head: { version: number; since: number } | undefined;
    let [until, isDamaged] = [0, false];
    for await (const line of linesOf(path)) {
      const value = readLine(line);
      isDamaged = value === undefined;
      if (isDamaged) break;
      if (!head) {
        head = value as NonNullable<typeof head>;
        continue;
      }
      const [at, changes] = value as [at: number, changes: Change[]];
      for (const change of changes) texts.set(change[0], applied(texts.get(change[0]), change));
      until = at;
    }
    if (!head || !until) throw new Error(`${path} is damaged at its beginning.${earlier} ${BEGIN_ANEW}`);
    if (head.version !== VERSION) throw new OfAnotherVersion("whose records this one cannot read");
    if (!isDamaged) return { since: head.since, texts, until };
    const damaged = join(folder, `world.damaged-${until}.jsonl`);
    copyFileSync(path, damaged);
    return { since: head.since, texts, until, damaged };
  }

  /** Of the damaged files, which nothing ever replaces. */
  async function blotOut(secrets: readonly string[]): Promise<void> {
    for (const name of readdirSync(folder).filter((each) => /^world\.damaged-\d+\.jsonl$/.test(each))) {
      const [damaged, fresh] = [join(folder, name), join(folder, `${name}.new`)];
      writeFileSync(fresh, "", { mode: OWNER_ONLY });
      for await (const line of linesOf(damaged)) {
        appendFileSync(fresh, `${secrets.reduce((text, secret) => text.replaceAll(secret, ""), line)}\n`);
      }
      renameSync(fresh, damaged);
    }
  }

  /** Beside all that comes, for whoever finds that damaged. */
  const setBeside = () => putInPlace(former, (fresh) => copyFileSync(path, fresh));

  /** In place of all lines. What was there before stays beside it. */
  async function begin(since: number, changes: Change[]): Promise<void> {
    const text = lineOf({ version: VERSION, since }) + lineOf([Date.now(), changes]);
    if (existsSync(path)) setBeside();
    writeWhole(path, text);
    length = Buffer.byteLength(text);
    lengthAtFirst = length;
    await handle?.close();
    handle = await open(path, "r+");
  }

  async function append(changes: Change[]): Promise<void> {
    if (!handle) throw new Error("The journal has not begun");
    const line = Buffer.from(lineOf([Date.now(), changes]));
    try {
      // A disk that is nearly full takes a part without a word.
      for (let written = 0; written < line.length; ) {
        const { bytesWritten } = await handle.write(line, written, line.length - written, length + written);
        written += bytesWritten;
      }
      await handle.datasync();
      length += line.length;
    } catch (error) {
      // Half a line would hide the next ones.
      await handle.truncate(length).catch(() => undefined);
      throw error;
    }
  }

  function put(content: Uint8Array | string): string {
    const name = digestOf(content);
    if (present.has(name)) return name;
    writeWhole(join(files, name), content);
    present.add(name);
    return name;
  }

  /** It has not begun, or is better begun again: it must still fit into the memory at the next start. */
  const isDue = () => length >= GROWTH * lengthAtFirst;

  const get = (name: string) => new Uint8Array(readFileSync(join(files, name)));

  return { read, isDue, begin, blotOut, setBeside, append, put, get };
}
