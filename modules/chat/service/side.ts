import { createRecordings } from "../files/recordings";
import type { Transcript } from "../files/transcripts";
import { createUploads } from "../files/uploads";
import { createPush } from "../outside/push";
import { createPositions } from "../reading/positions";
import { createPreferences } from "../rooms/preferences";
import { createWorkspace } from "../rooms/workspace";
import { createDrafts } from "../writing/draft-sync";
import { createEdits } from "../writing/edits";
import { createQueue } from "../writing/queue";
import { createRecovery } from "../writing/recovery";
import type { Chat } from "./chat";

/**
 * What runs behind every screen for as long as the person's chat lasts. Each part is made here once, hears the news
 * and ends with `chat.signal`; a part that needs another is handed it.
 */
export function createSide(chat: Chat) {
  const queue = createQueue(chat);
  const drafts = createDrafts(chat);
  const uploads = createUploads(chat, drafts, queue);
  return {
    queue,
    drafts,
    edits: createEdits(chat, drafts),
    recovery: createRecovery(chat, queue, drafts),
    uploads,
    recordings: createRecordings(chat, uploads, queue),
    /** Of voice notes, by file. */
    transcripts: new Map<string, Transcript>(),
    positions: createPositions(chat.actor.id),
    preferences: createPreferences(chat),
    workspace: createWorkspace(chat),
    push: createPush(chat),
  };
}

export type ChatSide = ReturnType<typeof createSide>;
