import { createDrafts } from "../writing/draft-sync";
import { createEdits } from "../writing/edits";
import { createQueue } from "../writing/queue";
import type { Chat } from "./chat";

/**
 * What runs behind every screen for as long as the person's chat lasts. Each part is made here once, hears the news
 * and ends with `chat.signal`; a part that needs another is handed it.
 */
export function createSide(chat: Chat) {
  return { queue: createQueue(chat), drafts: createDrafts(chat), edits: createEdits(chat) };
}

export type ChatSide = ReturnType<typeof createSide>;
