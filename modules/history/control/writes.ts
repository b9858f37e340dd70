// Reviews and undos of changes. One that stands on a baseline waits in the outbox, also online, until the server proves it.
import type { AuditEvent, ReviewBaseline } from "../../../contracts/history";
import type { Host } from "../../../contracts/host";
import { isAwaited } from "../../../lib/screen/answer";
import { createCommand } from "../../../lib/screen/command";
import { type FollowedWrite, followWrites, isJustConfirmed, standingOf } from "../../../lib/screen/follow";
import type { Outcome } from "../../../lib/screen/outcome";

interface EventWrite {
  operation: "audit.review.resolve" | "audit.undo";
  /** The change that it is about. */
  id: AuditEvent["id"];
  body: object;
  /** The caller keeps it for as long as the person means the same. */
  key: string;
  baseline?: ReviewBaseline;
  title: string;
}

const PATHS = { "audit.review.resolve": "/api/audit-review/resolve", "audit.undo": "/api/audit/undo" };

interface Ears {
  /** The server has confirmed something. */
  settled(): void;
  /** Something waits, or no longer does. */
  changed(): void;
}

const entityKeyOf = (id: AuditEvent["id"]) => `audit-event:${id}`;

export function createEventWrites(host: Host, { settled, changed }: Ears) {
  const command = createCommand(host, { failure: "Не удалось сохранить решение" });
  /** By key, what was sent from this page: another tab tells its own person. */
  const sentHere = new Set<string>();
  let followed: FollowedWrite[] = [];

  followWrites(host, { operation: "audit" }, (writes) => {
    followed = writes;
    const isTold = ({ isNews, key }: FollowedWrite) => isNews && sentHere.has(key) && !isAwaited(key);
    const refused = writes.find((write) => write.state === "refused" && isTold(write));
    if (refused?.state === "refused") host.toast(refused.message, "error");
    if (writes.some(isJustConfirmed)) settled();
    changed();
  });

  function standing(id: AuditEvent["id"]): FollowedWrite | undefined {
    return standingOf(followed.filter(({ body }) => body.entityKey === entityKeyOf(id)));
  }

  return {
    isWaiting: (id: AuditEvent["id"]) => standing(id)?.state === "waiting",
    async send({ operation, id, body, key, baseline, title }: EventWrite): Promise<Outcome> {
      // The new one takes its place: behind it nothing more could be sent about this change.
      const before = standing(id);
      if (before?.state === "refused") await globalThis.TarkelPWA?.discardRejected(before.entry);
      sentHere.add(key);
      return command.send({
        path: PATHS[operation],
        body,
        key,
        about: id,
        ...(baseline && {
          offline: {
            operation,
            city: baseline.city,
            current: baseline,
            entityKey: entityKeyOf(id),
            title,
          },
        }),
      });
    },
  };
}

export type EventWrites = ReturnType<typeof createEventWrites>;
