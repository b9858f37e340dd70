// Every change of a post waits on the device until the server has confirmed it, also online.
import type { Host } from "../../contracts/host";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import type { PostRecord } from "../../contracts/posts";
import { warnOnFailure } from "../../lib/async";
import { AT_ONCE_MS } from "../../lib/net/waited-writes";
import { asText } from "../../lib/parse";
import { answerTo, isAwaited } from "../../lib/screen/answer";
import { createCommand } from "../../lib/screen/command";
import { type FollowedWrite, followWrites } from "../../lib/screen/follow";
import { isFailed, type Outcome, report } from "../../lib/screen/outcome";
import { refusedChoiceText } from "../../lib/screen/refused-choice";
import { tellRefused } from "../../lib/screen/refused-writes";
import { refusalInShort } from "../../lib/screen/theirs";

/** A post that the server did not take. Its text and photos are nowhere but in the outbox. */
export type UnsavedPost = FollowedWrite & { state: "refused" };

type PostOperation = "upsert" | "submit" | "approve" | "reject" | "delete";

interface PostWrite {
  path: string;
  operation: PostOperation;
  body: object;
  /** A city's code, or "all". */
  city: string;
  current: unknown;
  entityKey: string;
  title: string;
}

const entityOf = ({ id, city, title, _offlineCurrent }: PostRecord) => ({
  city: city || "all",
  current: _offlineCurrent,
  entityKey: id,
  title: title || "Пост",
});

interface Ears {
  settled(): unknown;
  /** Other posts are unsaved now. */
  changed(): void;
}

const NOT_SUBMITTED = "Пост не отправлен на согласование: сначала сохрани текст";

const holdsText = ({ body }: Pick<FollowedWrite, "body">) => body.offlineOperation === "posts.upsert";

const DECISIONS: Readonly<Record<string, string>> = {
  "posts.submit": "На согласование",
  "posts.approve": "Согласовать",
  "posts.reject": "Отклонить",
  "posts.delete": "Удалить",
};

const refusedDecisionText = ({ entry, body, message }: UnsavedPost) =>
  refusedChoiceText({
    name: asText(entry.meta.title),
    own: DECISIONS[asText(body.offlineOperation)],
    theirs: undefined,
    message,
  });

export function createPostWrites(host: Host, lease: () => OfflineCapabilityLease | undefined, ears: Ears) {
  const command = createCommand(host, { failure: "Не удалось сохранить", keyField: false });
  const creation = createCommand(host, { failure: "Не удалось сохранить" });
  const released = new Set<string>();
  let unsaved: readonly UnsavedPost[] = [];

  /**
   * With what was to follow on the same post: its author judges that anew. The board hears at once, not with the next
   * reading of the outbox: what has just been saved would else be offered to be opened and saved again.
   */
  async function release({ key, entry }: UnsavedPost): Promise<boolean | undefined> {
    const isGone = await globalThis.TarkelPWA?.discardWithFollowers(entry);
    if (isGone) {
      unsaved = unsaved.filter((write) => write.key !== key);
      ears.changed();
    }
    return isGone;
  }

  function hear(writes: FollowedWrite[]): void {
    const news = writes.filter(({ isNews, state }) => isNews && state !== "waiting");
    const refused = writes.filter((write) => write.state === "refused");
    /** The author meant the text that was refused. */
    const isHeldBack = ({ body }: FollowedWrite) =>
      writes.some(
        (other) =>
          other.state === "waiting" &&
          other.body.offlineOperation === "posts.submit" &&
          other.body.entityKey === body.entityKey,
      );
    for (const write of refused) {
      if (isAwaited(write.key)) continue;
      if (write.isNews) tellRefused(host, holdsText(write) ? refusalInShort(write) : refusedDecisionText(write));
      if (write.isNews && holdsText(write) && isHeldBack(write)) tellRefused(host, NOT_SUBMITTED);
      // A decision or a deletion has nothing to keep, and would hold back the next one.
      if (!holdsText(write) && !released.has(write.key)) {
        released.add(write.key);
        warnOnFailure("[posts] a refused command was not removed", () =>
          globalThis.TarkelPWA?.discardRejected(write.entry),
        );
      }
    }
    unsaved = refused
      .filter(holdsText)
      .map((write) => (isHeldBack(write) ? { ...write, message: `${write.message} · ${NOT_SUBMITTED}` } : write));
    ears.changed();
    if (news.length > 0) ears.settled();
  }
  followWrites(host, { operation: "posts" }, hear, host.signal);

  function send({ path, operation, body, ...offline }: PostWrite, control?: Element | null): Promise<Outcome> {
    const write = { path, body, control, about: offline.entityKey };
    if (!lease()) return (offline.entityKey.startsWith("posts:") ? creation : command).send(write);
    return command.send({
      ...write,
      offline: { ...offline, operation: `posts.${operation}`, domain: "posts" },
    });
  }

  /** For the buttons of a card. `waits` is said while the device holds it, `done` once the server has it. Answers whether it got through. */
  async function act(
    post: PostRecord,
    { action, body = {}, operation }: { action: string; body?: object; operation: PostOperation },
    { waits, done }: { waits: string; done: string },
    control?: Element,
  ): Promise<boolean> {
    const path = `/api/posts/${encodeURIComponent(post.id)}/${action}`;
    const sent = await send({ path, operation, body, ...entityOf(post) }, control);
    const outcome = await answerTo(host, sent, AT_ONCE_MS);
    if (isFailed(outcome)) await ears.settled();
    // What has gone through the outbox is heard of there.
    else if (sent.kind === "accepted") void ears.settled();
    return report(host, outcome, done, waits);
  }

  return { send, act, release, unsaved: () => unsaved };
}

export type PostWrites = ReturnType<typeof createPostWrites>;
