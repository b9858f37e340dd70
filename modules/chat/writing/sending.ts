import type { ChatAttachment } from "../../../contracts/chat";
import type { Recordings } from "../files/recordings";
import { inOrder, TOO_MANY, type UploadJob, type Uploads } from "../files/uploads";
import type { ChatParts } from "../service/chat";
import { type Draft, type DraftPlace, EMPTY_DRAFT, hasContent } from "./draft";
import type { Drafts } from "./draft-sync";
import { MOST, NO_SPACE, type Outgoing } from "./entries";
import type { Queue } from "./queue";

interface Way extends Pick<ChatParts, "news"> {
  drafts: Drafts;
  queue: Queue;
  uploads: Uploads;
  recordings: Recordings;
}

const standIn = ({ id, file: { name, type: mime, size } }: UploadJob): ChatAttachment => ({
  id,
  name,
  mime,
  size,
  url: "",
});

/** As one message, or each file as its own and the text with the first. */
function messagesOf(place: DraftPlace, draft: Draft, jobs: readonly UploadJob[]): Outgoing[] {
  const files = inOrder([...draft.uploads, ...jobs.map(standIn)], draft.uploadOrder);
  const parts = draft.sendMode === "separate" && files.length > 1 ? files.map((file) => [file]) : [files];
  return parts.map((uploads, index) => {
    const awaits = uploads.flatMap(({ id }) => (jobs.some((job) => job.id === id) ? [id] : []));
    return { ...place, ...(index === 0 && draft), uploads, awaits };
  });
}

/** Answers why it has not gone; empty when it has. */
function tryToSend({ drafts, queue, uploads, recordings }: Way, place: DraftPlace): string {
  const isFull = drafts.of(place).uploads.length + uploads.of(place).length >= MOST.files;
  if (recordings.of(place) && isFull) return TOO_MANY;
  recordings.handOver(place);
  const draft = drafts.of(place);
  const jobs = uploads.of(place);
  if (!jobs.length && !hasContent(draft)) return "";
  if (!queue.sendAll(messagesOf(place, draft, jobs))) return NO_SPACE;
  drafts.change(place, EMPTY_DRAFT);
  // Also one that was stopped or refused: the message says what becomes of it.
  uploads.resume(jobs.map(({ id }) => id));
  return "";
}

/**
 * Puts all that stands in the composer on its way and empties it. For what is still being uploaded the message waits in the
 * conversation. False when it has not gone; the person has been told.
 */
export function sendDraft(chat: Way, place: DraftPlace): boolean {
  const problem = tryToSend(chat, place);
  if (problem) chat.news.tell("said", place.roomId, problem, true);
  return !problem;
}

/** Without its files, which stay. */
export function sendText({ drafts, queue, news }: Way, place: DraftPlace): void {
  const { uploads, uploadOrder, sendMode, ...text } = drafts.of(place);
  const sent = { ...EMPTY_DRAFT, ...text };
  if (!hasContent(sent)) return;
  if (queue.send({ ...place, ...sent })) drafts.change(place, { ...EMPTY_DRAFT, uploads, uploadOrder, sendMode });
  else news.tell("said", place.roomId, NO_SPACE, true);
}
