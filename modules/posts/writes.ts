// Every change of a post waits on the device until the server has confirmed it, also online.
import type { Host } from "../../contracts/host";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import type { PostRecord } from "../../contracts/posts";
import { createCommand } from "../../lib/screen/command";
import { type FollowedWrite, followWrites } from "../../lib/screen/follow";
import { isFailed, type Outcome } from "../../lib/screen/outcome";

export type PostOperation = "upsert" | "submit" | "approve" | "reject" | "delete";

export interface PostWrite {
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

export function createPostWrites(host: Host, lease: () => OfflineCapabilityLease | undefined, settled: () => unknown) {
  const command = createCommand(host, { failure: "Не удалось сохранить", keyField: false });

  function hear(writes: FollowedWrite[]): void {
    const news = writes.filter(({ isNews, state }) => isNews && state !== "waiting");
    for (const write of news) if (write.state === "refused") host.toast(write.message, "error");
    if (news.length > 0) settled();
  }
  followWrites(host, { operation: "posts" }, hear, host.signal);

  function send({ path, operation, body, ...offline }: PostWrite, control?: Element | null): Promise<Outcome> {
    const write = { path, body, control, about: offline.entityKey };
    if (!lease()) return command.send(write);
    return command.send({
      ...write,
      offline: { ...offline, operation: `posts.${operation}`, domain: "posts", quiet: true },
    });
  }

  /** For the buttons of a card. `waits` is said while the device holds it, `done` once the server has it. */
  async function act(
    post: PostRecord,
    { action, body = {}, operation }: { action: string; body?: object; operation: PostOperation },
    { waits, done }: { waits: string; done: string },
    control?: Element,
  ): Promise<void> {
    const path = `/api/posts/${encodeURIComponent(post.id)}/${action}`;
    const outcome = await send({ path, operation, body, ...entityOf(post) }, control);
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "queued") host.toast(waits, "info");
    else if (outcome.kind === "accepted") {
      host.toast(done, "success");
      settled();
    }
  }

  return { send, act };
}

export type PostWrites = ReturnType<typeof createPostWrites>;
