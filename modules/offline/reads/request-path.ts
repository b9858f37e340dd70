// The saved reads' place in the request chain: the network always goes first, and its reply never waits for storage.
import type { OfflineReads } from "../../../contracts/saved-reads";
import { latePage } from "../../../lib/net/late-page";
import { peekText } from "../../../lib/net/reply-text";
import { describeRequest } from "../../../lib/net/request";
import { isDeviceOnly } from "../../../lib/net/silent-line";
import { asRecord } from "../../../lib/parse";
import { addressOf, isCatalogueRead } from "./address";
import { captureOfflineAccess, type Fence, type Guard } from "./fence";
import { readTime, validTime } from "./time";

const MAX_REMEMBERED = 160;

/** `valid` also ends when this page asks for the same address again. */
export interface ReadOnItsWay extends Guard {
  /** The owner's scope and the address. */
  key: string;
  address: string;
  startedAt: number;
  /** Settles when somebody waits for this save. */
  awaited: Promise<void>;
}

interface Attempt {
  saved?: Promise<boolean>;
  /** Ends the wait of a save that had no reason to hurry. */
  hurry?(): void;
}

function isFreshJson(reply: Response): boolean {
  return reply.ok && !reply.redirected && /\bapplication\/json\b/i.test(reply.headers.get("Content-Type") ?? "");
}

export function createRequestPath(
  fence: Fence,
  getSavedEntry: OfflineReads["getSavedEntry"],
  save: (read: ReadOnItsWay, reply: Response) => Promise<boolean>,
) {
  /** Per address, the newest request of this page. Only that one may store. */
  const latest = new Map<string, Attempt>();
  let catalogueSave: Promise<boolean> | undefined;
  let copiesAnswered = 0;

  function beginRead(input: RequestInfo | URL, init: RequestInit) {
    const address = addressOf(input, init);
    const guard = address && fence.capture();
    const isAccessOn = captureOfflineAccess();
    if (!guard || !isAccessOn()) return undefined;

    const key = `${guard.owner.scope}|${address}`;
    const attempt: Attempt = {};
    const { signal } = describeRequest(input, init);
    // The answer that the line still owes is newer than the copy, and must be kept when it comes.
    if (!isDeviceOnly(signal)) {
      const overtaken = latest.get(key);
      latest.delete(key);
      latest.set(key, attempt);
      // It finds that it no longer counts, and lets go of its reply.
      overtaken?.hurry?.();
      const [oldest] = latest.keys();
      if (oldest && latest.size > MAX_REMEMBERED) latest.delete(oldest);
    }

    const isSameScreen = fence.captureScreen();
    const holds = () => guard.valid() && isAccessOn();
    // Once the reply is there, the screen may move on: the copy is no less true for that.
    const read: ReadOnItsWay = {
      ...guard,
      key,
      address,
      startedAt: readTime(),
      awaited: new Promise((resolve) => {
        attempt.hurry = resolve;
      }),
      valid: () => holds() && latest.get(key) === attempt,
    };
    return { read, attempt, isWanted: () => holds() && isSameScreen() && !signal?.aborted };
  }

  /** Takes its copy of the reply at once and never fails. What stores it follows the first frame. */
  async function saveInBackground(read: ReadOnItsWay, reply: Response): Promise<boolean> {
    peekText(reply).catch(() => undefined);
    await Promise.race([latePage, read.awaited]);
    return read.valid() && save(read, reply).catch(() => false);
  }

  async function savedReply(address: string, isWanted: () => boolean): Promise<Response | undefined> {
    const startup = fence.state()?.offlineStartup;
    if (!isWanted() || (startup && !validTime(startup.savedAt))) return undefined;
    const entry = await getSavedEntry(address, true);
    if (!entry || !isWanted()) return undefined;
    copiesAnswered++;
    return new Response(JSON.stringify({ ...asRecord(entry.data), offlineSavedAt: entry.savedAt }), {
      headers: { "Content-Type": "application/json", "X-Tarkel-Offline": "saved" },
    });
  }

  async function request(input: RequestInfo | URL, init: RequestInit = {}, network: typeof fetch = fetch) {
    const isDenialCurrent = fence.captureDenial(input);
    const begun = beginRead(input, init);
    let reply: Response;
    try {
      reply = await network(input, init);
    } catch (error) {
      // Only a transport failure: an abort, a time-out and every answer of the server are the caller's to see.
      const copy = begun && error instanceof TypeError && (await savedReply(begun.read.address, begun.isWanted));
      if (copy) return copy;
      throw error;
    }
    if ((reply.status === 401 || reply.status === 403) && isDenialCurrent()) void fence.forget();
    if (begun?.isWanted() && begun.read.valid() && isFreshJson(reply)) {
      begun.attempt.saved = saveInBackground(begun.read, reply);
      if (isCatalogueRead(begun.read.address)) catalogueSave = begun.attempt.saved;
    }
    return reply;
  }

  async function whenReadSaved(input: RequestInfo | URL): Promise<boolean> {
    const isAccessOn = captureOfflineAccess();
    const attempt = latest.get(`${fence.observe()?.scope}|${addressOf(input)}`);
    attempt?.hurry?.();
    const saved = await attempt?.saved;
    return saved === true && isAccessOn();
  }

  return {
    request,
    whenReadSaved,
    whenCatalogueSaved: async () => catalogueSave,
    cachedReadGeneration: () => copiesAnswered,
    dropRequests: () => latest.clear(),
  };
}
