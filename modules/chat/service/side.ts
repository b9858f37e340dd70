import type { Chat } from "./chat";

/**
 * What runs behind every screen for as long as the person's chat lasts. Each part is made here once, hears the news
 * and ends with `chat.signal`; a part that needs another is handed it.
 */
export function createSide(_chat: Chat) {
  return {};
}

export type ChatSide = ReturnType<typeof createSide>;
