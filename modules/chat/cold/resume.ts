// When the network returns: proves that the same person is still signed in, and only then lets the texts go.

import type { SignedInProfile } from "../../../contracts/profile";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { restoreDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { decodeReply, isSavedCopy } from "../../../lib/net/api";
import { withinLimit } from "../../../lib/net/request";
import { asRecord } from "../../../lib/parse";
import { queuePrefix } from "../writing/entries";
import { coldChatCatalog } from "./catalogue";
import { coldTexts } from "./waiting";

const LIMIT_MS = 8000;
const RETRY_MS = 15_000;

/** Nothing while the server is out of reach. */
async function readAccount(): Promise<SignedInProfile | undefined> {
  try {
    const { response, reply } = await withinLimit(LIMIT_MS, undefined, async (signal) => {
      const answered = await fetch("/api/me", { cache: "no-store", signal });
      return { response: answered, reply: decodeReply(await answered.text(), answered.status) };
    });
    // A page put in between by the line's provider is no answer of the server.
    if (isSavedCopy({ response, reply }) || (response.ok && reply.receiptUnknown)) return undefined;
    return response.ok ? asRecord(reply.user ?? reply) : {};
  } catch {
    return undefined;
  }
}

/** Queued texts stay whatever comes of it; only the saved access goes when somebody else is signed in. */
async function isSameAccount(catalogue: ColdChatCatalog): Promise<boolean> {
  const account = await readAccount();
  if (!account || !catalogue.valid()) return false;
  if (!account.role) throw new Error("Войдите в исходный аккаунт для отправки");
  const isWriter = globalThis.TarkelPWA?.canWriteChat(account);
  const present = isWriter && (await globalThis.TarkelOfflineReads?.getChatCatalog(account));
  if (!catalogue.valid()) return false;
  if (present && present.scope === catalogue.scope && present.actorId === catalogue.actorId) return true;
  await Promise.all([globalThis.TarkelPWA?.forgetActor(), globalThis.TarkelOfflineReads?.forget()]);
  throw new Error("Аккаунт или доступ изменился. Сообщения сохранены");
}

const isWaiting = (catalogue: ColdChatCatalog) =>
  coldTexts(catalogue).some(
    ({ blocked, payload }) => !blocked && payload.expectedSessionPrincipal === catalogue.sessionPrincipal,
  );

/**
 * `isShown` tells whether the workspace is open, for then the account is checked even with nothing to send. The result
 * answers whether texts are on their way, and rejects with what the person is to read.
 */
export function createResume(isShown: () => boolean): () => Promise<boolean> {
  let running: Promise<boolean> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  async function resume(): Promise<boolean> {
    const catalogue = navigator.onLine ? await coldChatCatalog() : undefined;
    if (!catalogue) return false;
    await restoreDurable(queuePrefix(catalogue.actorId));
    if (!catalogue.valid() || !(isWaiting(catalogue) || isShown())) return false;
    let isSending = false;
    try {
      if ((await isSameAccount(catalogue)) && isWaiting(catalogue)) {
        await globals.sendColdTexts(catalogue);
        isSending = catalogue.valid();
      }
      return isSending;
    } finally {
      clearTimeout(retryTimer);
      // Where the app has started, the chat tries again by itself.
      const isLeft = !isSending && catalogue.valid() && !globals.state.profile?.role && isWaiting(catalogue);
      if (isLeft) retryTimer = setTimeout(() => start().catch(() => undefined), RETRY_MS);
    }
  }

  function start(): Promise<boolean> {
    running ??= resume().finally(() => {
      running = undefined;
    });
    return running;
  }

  return start;
}
