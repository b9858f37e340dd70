// One kind of the profile's queued writes, from the outbox to its receipt, also after a reload.
import type { Host } from "../../../contracts/host";
import type { WriteBody } from "../../../contracts/outbox";
import { type FollowedWrite, followWrites, isJustConfirmed, standingOf } from "../../../lib/screen/follow";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { refusalInShort } from "../../../lib/screen/theirs";
import type { Say } from "./status-line";

interface QueuedKind {
  where(body: WriteBody): boolean;
  say: Say;
  texts: { waiting: string; confirmed: string };
  /** What is unsettled has changed. `hasEnded`: the server has answered or the write was removed, so read again. */
  onChange(hasEnded: boolean): void;
}

export function followQueued(host: Host, { where, say, texts, onChange }: QueuedKind) {
  let writes: FollowedWrite[] = [];

  followWrites(host, { where }, (now) => {
    writes = now;
    const standing = standingOf(writes);
    const hasEnded = writes.some(({ isNews, state }) => isNews && state !== "waiting");
    if (standing?.state === "waiting") say(texts.waiting);
    else if (standing?.state === "refused") say(refusalInShort(standing), "is-err");
    else if (writes.some(isJustConfirmed)) say(texts.confirmed, "is-ok");
    else if (hasEnded) say("");
    onChange(hasEnded);
  });

  return {
    /** The body of the newest write that the server has not taken. */
    unsettled: () => writes.findLast(({ state }) => state === "waiting" || state === "refused")?.body,

    refused: () => writes.flatMap((write) => (write.state === "refused" ? write.entry : [])).at(-1),

    /** A refused write holds back all that follow it, so saving anew takes its place. */
    replaceRefused: () => replaceRefused(({ body }) => where(body)),
  };
}
