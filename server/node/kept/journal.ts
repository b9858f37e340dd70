// The data folder: a line for each time that something was stored, and the files beside them, each once. A line that is not
// whole was never confirmed to anybody.
import { createHash } from "node:crypto";
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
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
  function read(): Stored | undefined {
    if (!existsSync(path)) return undefined;
    const [first = "", ...lines] = readFileSync(path, "utf8").split("\n");
    const head = readLine(first) as { version: number; since: number } | undefined;
    const texts = new Map<number, string>();
    let [until, whole] = [0, 0];
    for (const line of lines) {
      const entry = readLine(line) as [at: number, changes: Change[]] | undefined;
      if (!entry) break;
      for (const change of entry[1]) texts.set(change[0], applied(texts.get(change[0]), change));
      [until, whole] = [entry[0], whole + 1];
    }
    if (!head || !whole) {
      const earlier = existsSync(former) ? ` An earlier state is in ${former}: rename that to go on from it.` : "";
      throw new Error(`${path} is damaged at its beginning.${earlier} ${BEGIN_ANEW}`);
    }
    if (head.version !== VERSION)
      throw new Error(`${path} is of another version of the records (${head.version}). ${BEGIN_ANEW}`);
    // The last piece has no end where the server was killed while it wrote.
    if (lines.length - 1 <= whole) return { since: head.since, texts, until };
    const damaged = join(folder, `world.damaged-${until}.jsonl`);
    copyFileSync(path, damaged);
    return { since: head.since, texts, until, damaged };
  }

  /** In place of all lines. What was there before stays beside it. */
  async function begin(since: number, changes: Change[]): Promise<void> {
    const text = lineOf({ version: VERSION, since }) + lineOf([Date.now(), changes]);
    const fresh = `${path}.new`;
    writeFileSync(fresh, text, { mode: OWNER_ONLY, flush: true });
    if (existsSync(path)) copyFileSync(path, former);
    renameSync(fresh, path);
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
    const file = join(files, name);
    writeFileSync(`${file}.new`, content, { mode: OWNER_ONLY, flush: true });
    renameSync(`${file}.new`, file);
    present.add(name);
    return name;
  }

  /** It has not begun, or is better begun again: it must still fit into the memory at the next start. */
  const isDue = () => length >= GROWTH * lengthAtFirst;

  return { read, isDue, begin, append, put, get: (name: string) => new Uint8Array(readFileSync(join(files, name))) };
}
