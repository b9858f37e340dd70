import type { ChatParts } from "../service/chat";
import { type DraftPlace, EMPTY_DRAFT, hasContent } from "./draft";
import type { Drafts } from "./draft-sync";
import { NO_SPACE } from "./entries";
import type { Queue } from "./queue";

interface Way extends Pick<ChatParts, "news"> {
  drafts: Drafts;
  queue: Queue;
}

/** Puts the draft on its way and empties it. After the text alone its files stay. */
export function sendDraft({ drafts, queue, news }: Way, place: DraftPlace, isTextOnly = false): void {
  const whole = drafts.of(place);
  const sent = isTextOnly ? { ...whole, uploads: [] } : whole;
  if (!hasContent(sent)) return;
  const [first, ...others] = sent.sendMode === "separate" ? sent.uploads : [];
  const messages = others.length
    ? [{ ...place, ...sent, uploads: first ? [first] : [] }, ...others.map((file) => ({ ...place, uploads: [file] }))]
    : [{ ...place, ...sent }];
  const { uploads, uploadOrder, sendMode } = whole;
  if (!queue.sendAll(messages)) news.tell("said", place.roomId, NO_SPACE, true);
  else drafts.change(place, { ...EMPTY_DRAFT, ...(isTextOnly && { uploads, uploadOrder, sendMode }) });
}
