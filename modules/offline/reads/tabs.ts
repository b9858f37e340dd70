// What the tabs of one device tell each other. Every message goes by channel and by local storage, since either can
// be missing; hearing it twice does no harm.
import { ACCOUNT_CHANGING } from "../../../lib/net/account-change";
import { asNumber, asRecord, isRecord, parseJson } from "../../../lib/parse";
import { REVOKE_KEY, SAVED_READS } from "../../../lib/saved-reads-revoke";
import { writeStoredJson } from "../../../lib/storage";

interface ChatMessage {
  kind: "chatCatalogPending" | "chatCatalog";
  /** When the read of the room list started. */
  startedAt: number;
  /** The new list took a room away. Only then do the other tabs drop what they show. */
  removed?: boolean;
}

interface Listeners {
  forget(): void;
  invalidate(): void;
}

export type Tabs = ReturnType<typeof connectTabs>;

export function connectTabs(on: Listeners, signal?: AbortSignal) {
  const channel = globalThis.BroadcastChannel && new BroadcastChannel(SAVED_READS);
  let chatBlocked = false;
  let chatPendingAt = 0;

  function moveChatFence({ kind, startedAt }: ChatMessage): void {
    if (startedAt < chatPendingAt) return;
    chatBlocked = kind === "chatCatalogPending";
    if (chatBlocked) chatPendingAt = startedAt;
  }

  function hear(message: unknown): void {
    const { kind, startedAt, removed } = asRecord(message);
    if (kind === "chatCatalog" || kind === "chatCatalogPending") {
      moveChatFence({ kind, startedAt: asNumber(startedAt) });
    }
    if (kind === "forget" || removed === true) on.invalidate();
  }

  function hearStorage({ key, newValue }: StorageEvent): void {
    if (key === ACCOUNT_CHANGING) on.forget();
    else if (key === REVOKE_KEY) on.invalidate();
    else if (key?.startsWith(`${SAVED_READS}:chatCatalog`)) {
      const message = parseJson(newValue);
      if (isRecord(message)) hear(message);
      else on.invalidate();
    }
  }

  channel?.addEventListener("message", ({ data }) => hear(data), { signal });
  addEventListener("storage", hearStorage, { signal });
  addEventListener(ACCOUNT_CHANGING, on.forget, { signal });

  return {
    /** While some tab is taking in a new list of rooms, nothing of the chat is shown. */
    isChatBlocked: () => chatBlocked,
    announceForget: () => channel?.postMessage({ kind: "forget" }),
    announceChat(message: ChatMessage): void {
      moveChatFence(message);
      channel?.postMessage(message);
      writeStoredJson(`${SAVED_READS}:${message.kind}`, message);
    },
  };
}
