import type { Host } from "../../../contracts/host";
import { isPauseOver } from "../../../lib/async";
import { paintCount } from "../../../lib/dom/count";
import { chatSessionKey } from "../../../lib/domain/chat-session";
import { errorMessage } from "../../../lib/parse";
import { type Attention, type Chat, openChat } from "./chat";
import { type ChatSide, createSide } from "./side";

const TICK_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;

/** 1, 2, 4, 8, 16 and then 30 seconds. */
function retryPause(failures: number): number {
  return Math.min(1000 * 2 ** (Math.min(failures, 6) - 1), LONGEST_PAUSE_MS);
}

/** The chat with what runs behind every screen. */
export type OpenChat = Chat & ChatSide;

export interface ChatService {
  /** Nothing before the server's first answer and after the session's end. */
  readonly chat: OpenChat | undefined;
  /** Why the last start failed, for the person. */
  readonly failure: string;
  /** May anybody chat in this page at all? */
  isWanted(): boolean;
  /** Starts the chat of whoever is signed in, ends that of anybody else. */
  sync(): void;
  /** At once, whatever the pause after a failure. */
  retry(): void;
  stop(): void;
}

/** The reason of an end that we chose ourselves: it says nothing against a new start. */
const STOPPED = "stopped";

export function createChatService(host: Host, attention: () => Attention, changed: () => void): ChatService {
  let key = "";
  /** Whom the server named first in this session. */
  let actorId = "";
  let life: AbortController | undefined;
  let chat: OpenChat | undefined;
  let failures = 0;
  let failure = "";
  let retryAt = 0;

  function paintUnread(): void {
    const count = chat?.rooms.unread() ?? 0;
    for (const badge of document.querySelectorAll<HTMLElement>("[data-chat-unread]")) paintCount(badge, count);
  }

  function ended({ signal }: AbortController): void {
    life = undefined;
    chat = undefined;
    if (signal.reason !== STOPPED) {
      failures++;
      retryAt = Date.now() + retryPause(failures);
    }
    paintUnread();
    changed();
  }

  async function start(): Promise<void> {
    const own = new AbortController();
    life = own;
    own.signal.addEventListener("abort", () => ended(own));
    try {
      const opened = await openChat({ host, life: own, attention, actorId });
      if (own.signal.aborted) return;
      [actorId, failures, failure] = [opened.actor.id, 0, ""];
      opened.news.on("rooms", paintUnread);
      chat = { ...opened, ...createSide(opened) };
      paintUnread();
      changed();
    } catch (error) {
      if (own.signal.reason === STOPPED) return;
      failure = errorMessage(error, "Не удалось открыть чаты");
      own.abort();
      changed();
    }
  }

  function stop(): void {
    life?.abort(STOPPED);
  }

  function sync(): void {
    const wanted = chatSessionKey(host.state);
    if (wanted !== key) {
      stop();
      [key, actorId, failures, failure, retryAt] = [wanted, "", 0, "", 0];
    }
    if (key && !life && isPauseOver(retryAt, LONGEST_PAUSE_MS)) void start();
  }

  function tick(): void {
    sync();
    chat?.poll.tick();
  }

  const timer = setInterval(tick, TICK_MS);
  host.signal.addEventListener("abort", () => {
    clearInterval(timer);
    stop();
  });

  return {
    get chat() {
      return chat;
    },
    get failure() {
      return failure;
    },
    isWanted: () => chatSessionKey(host.state) !== "",
    sync,
    retry() {
      retryAt = 0;
      sync();
    },
    stop,
  };
}
