// The saved reads' place in the request chain: the network always goes first, and its reply never waits for storage.
import type { OfflineReads } from "../../../contracts/saved-reads";
import { latePage } from "../../../lib/net/late-page";
import { peekText } from "../../../lib/net/reply-text";
import { describeRequest, tellsLostRight } from "../../../lib/net/request";
import { asRecord } from "../../../lib/parse";
import { addressOf, isCatalogueRead } from "./address";
import { captureOfflineAccess, type Fence, type Guard } from "./fence";
import { readTime, validTime } from "./time";

const MAX_REMEMBERED = 160;

interface ReadOnItsWay extends Guard {
  /** The owner's scope and the address. */
  key: string;
  address: string;
  startedAt: number;
}

/** `valid` also ends when this page gets the answer to a later request for the same address. */
export interface AnsweredRead extends ReadOnItsWay {
  answeredAt: number;
  /** Settles when somebody waits for this save. */
  awaited: Promise<void>;
}

interface Save {
  startedAt: number;
  isStored: Promise<boolean>;
  /** Ends the wait of a save that had no reason to hurry. */
  hurry(): void;
}

function isFreshJson(reply: Response): boolean {
  return reply.ok && !reply.redirected && /\bapplication\/json\b/i.test(reply.headers.get("Content-Type") ?? "");
}

export function createRequestPath(
  fence: Fence,
  getSavedEntry: OfflineReads["getSavedEntry"],
  save: (read: AnsweredRead, reply: Response) => Promise<boolean>,
) {
  /**
   * Per address, the answer to the latest request that has got one. Only that one may be stored; a request that gets none must
   * still find it.
   */
  const latest = new Map<string, Save>();
  let catalogueSave: Promise<boolean> | undefined;
  let copiesAnswered = 0;

  function beginRead(input: RequestInfo | URL, init: RequestInit) {
    const address = addressOf(input, init);
    const guard = address && fence.capture();
    const isAccessOn = captureOfflineAccess();
    if (!guard || !isAccessOn()) return undefined;

    const { signal } = describeRequest(input, init);
    const isSameScreen = fence.captureScreen();
    const valid = () => guard.valid() && isAccessOn();
    const key = `${guard.owner.scope}|${address}`;
    const read: ReadOnItsWay = { owner: guard.owner, valid, key, address, startedAt: readTime() };
    // Once the reply is there, the screen may move on: the copy is no less true for that.
    return { read, isWanted: () => valid() && isSameScreen() && !signal?.aborted };
  }

  /** Takes its copy of the reply at once and never fails. What stores it follows the first frame. */
  async function saveInBackground(read: AnsweredRead, reply: Response): Promise<boolean> {
    peekText(reply).catch(() => undefined);
    await Promise.race([latePage, read.awaited]);
    return read.valid() && save(read, reply).catch(() => false);
  }

  function keep(read: ReadOnItsWay, reply: Response): void {
    const { key, startedAt } = read;
    const overtaken = latest.get(key);
    if (overtaken && overtaken.startedAt > startedAt) return;
    const own: Save = { startedAt, isStored: Promise.resolve(false), hurry() {} };
    const awaited = new Promise<void>((resolve) => {
      own.hurry = resolve;
    });
    latest.delete(key);
    latest.set(key, own);
    // It finds that it no longer counts, and lets go of its reply.
    overtaken?.hurry();
    const [oldest] = latest.keys();
    if (oldest && latest.size > MAX_REMEMBERED) latest.delete(oldest);

    const valid = () => read.valid() && latest.get(key) === own;
    own.isStored = saveInBackground({ ...read, valid, answeredAt: Date.now(), awaited }, reply);
    if (isCatalogueRead(read.address)) catalogueSave = own.isStored;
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
    const isDenied = reply.status === 401 || tellsLostRight(reply.status, describeRequest(input).ownUrl?.pathname);
    if (isDenied && isDenialCurrent()) void fence.forget();
    if (begun?.isWanted() && isFreshJson(reply)) keep(begun.read, reply);
    return reply;
  }

  async function whenReadSaved(input: RequestInfo | URL): Promise<boolean> {
    const isAccessOn = captureOfflineAccess();
    const newest = latest.get(`${fence.observe()?.scope}|${addressOf(input)}`);
    newest?.hurry();
    return (await newest?.isStored) === true && isAccessOn();
  }

  return {
    request,
    whenReadSaved,
    whenCatalogueSaved: async () => catalogueSave,
    cachedReadGeneration: () => copiesAnswered,
    dropRequests: () => latest.clear(),
  };
}
