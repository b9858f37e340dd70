// The saved reads' place in the request chain: the network always goes first, and its reply never waits for storage.
import { describeRequest } from "../../../lib/net/request";
import { asRecord } from "../../../lib/parse";
import { isCatalogueRead } from "./chat-catalogue";
import { captureOfflineAccess, type Fence } from "./fence";
import type { Lookups } from "./lookups";
import { family, mayKeep, policyFor } from "./policy";
import { createSaver, type Order } from "./save";
import type { Tabs } from "./tabs";
import { readTime, validTime } from "./time";

const MAX_REMEMBERED = 160;

interface Attempt {
  saved?: Promise<boolean>;
  /** Ends the wait of a save that had no reason to hurry. */
  hurry?(): void;
}

function isFreshJson(reply: Response): boolean {
  return reply.ok && !reply.redirected && /\bapplication\/json\b/i.test(reply.headers.get("Content-Type") ?? "");
}

export function createRequestPath(fence: Fence, tabs: Tabs, getSavedEntry: Lookups["getSavedEntry"]) {
  /** Per address, the newest request of this page. Only that one may store. */
  const latest = new Map<string, Attempt>();
  const saveInBackground = createSaver(fence, tabs);
  let catalogueSave: Promise<boolean> | undefined;
  let copiesAnswered = 0;

  function beginRead(input: RequestInfo | URL, init: RequestInit) {
    const policy = policyFor(input, init);
    const guard = policy && fence.capture();
    const isAccessOn = captureOfflineAccess();
    if (!policy || !guard || !isAccessOn() || !mayKeep(policy, guard.owner)) return undefined;

    const key = `${guard.owner.scope}|${policy.url}`;
    const attempt: Attempt = {};
    latest.delete(key);
    latest.set(key, attempt);
    const [oldest] = latest.keys();
    if (oldest && latest.size > MAX_REMEMBERED) latest.delete(oldest);

    const { signal } = describeRequest(input, init);
    const isSameScreen = fence.captureScreen();
    const holds = () => guard.valid() && isAccessOn();
    // Once the reply is there, the screen may move on: the copy is no less true for that.
    const order: Order = {
      ...guard,
      key,
      policy,
      startedAt: readTime(),
      awaited: new Promise((resolve) => {
        attempt.hurry = resolve;
      }),
      valid: () => holds() && latest.get(key) === attempt,
    };
    return { order, attempt, isWanted: () => holds() && isSameScreen() && !signal?.aborted };
  }

  async function savedReply({ policy }: Order, isWanted: () => boolean): Promise<Response | undefined> {
    const startup = fence.state()?.offlineStartup;
    if (!isWanted() || (startup && !validTime(startup.savedAt)) || family(policy.path) === "hiringV2") return undefined;
    const entry = await getSavedEntry(policy.url, true);
    if (!entry || !isWanted()) return undefined;
    copiesAnswered++;
    return new Response(JSON.stringify({ ...asRecord(entry.data), offlineSavedAt: entry.savedAt }), {
      headers: { "Content-Type": "application/json", "X-Tarkel-Offline": "saved" },
    });
  }

  async function request(input: RequestInfo | URL, init: RequestInit = {}, network: typeof fetch = fetch) {
    const isDenialCurrent = fence.captureDenial(input);
    const read = beginRead(input, init);
    let reply: Response;
    try {
      reply = await network(input, init);
    } catch (error) {
      // Only a transport failure: an abort, a time-out and every answer of the server are the caller's to see.
      const copy = read && error instanceof TypeError && (await savedReply(read.order, read.isWanted));
      if (copy) return copy;
      throw error;
    }
    if ((reply.status === 401 || reply.status === 403) && isDenialCurrent()) void fence.forget();
    if (read?.isWanted() && read.order.valid() && isFreshJson(reply)) {
      read.attempt.saved = saveInBackground(read.order, reply);
      if (isCatalogueRead(read.order.policy.path)) catalogueSave = read.attempt.saved;
    }
    return reply;
  }

  async function whenReadSaved(input: RequestInfo | URL): Promise<boolean> {
    const isAccessOn = captureOfflineAccess();
    const attempt = latest.get(`${fence.observe()?.scope}|${policyFor(input)?.url}`);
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
