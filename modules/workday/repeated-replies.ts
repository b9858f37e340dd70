// Most live reads bring what the one before brought. They then answer the same record, and what was worked out
// from that record is still good.
import type { Reply } from "../../contracts/reply";
import { createTextMemo, peekText } from "../../lib/net/reply-text";

type ReplyReader = (response: Response) => Promise<Reply>;

/** The day and its checks. */
const LIVE_READS = 2;

export function createLiveReplyReader(readJson: ReplyReader): ReplyReader {
  const remember = createTextMemo<Promise<Reply>>(LIVE_READS);
  return async (response) => {
    const read = () => readJson(response);
    const text = response.ok ? await peekText(response).catch(() => "") : "";
    return text ? remember(text, read) : read();
  };
}
