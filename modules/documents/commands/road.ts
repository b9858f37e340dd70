// How a change of the drive leaves: through the outbox, also online. The listing shows it once the server has confirmed it.
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { OutboxEntry } from "../../../contracts/outbox";
import { createCommand, type Write } from "../../../lib/screen/command";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Drive } from "../context";

export interface Change extends Pick<Write, "path" | "method" | "control"> {
  body: object;
  /** From `drive.commandOn` or `drive.creationOf`. */
  offline: OfflineCommandOptions;
  /** How the queue names it. */
  title: string;
  /** The server's words when it refuses without any. */
  failure: string;
  /** The refused write that this one takes the place of, where the road does not find it by its record. */
  replaces?: OutboxEntry;
}

/** Hears how a queued write ended. */
type Ending = (write: FollowedWrite) => unknown;

export interface Road {
  send(change: Change): Promise<Outcome>;
  /** Whoever follows a write tells its refusal too. Otherwise a toast does. */
  follow(key: string, ending: Ending): void;
  /** Writes about one file or folder that still wait, of one operation where it is named. */
  waiting(entityKey: string, operation?: string): readonly FollowedWrite[];
}

/** A text that was refused stays in the queue for its author; everything else has been told and is made anew. */
const KEEPS_REFUSED = "document.note.create";
const NO_WORDS = "Не удалось сохранить";

export function createRoad(drive: Drive): Road {
  const { host } = drive;
  const command = createCommand(host, {
    failure: NO_WORDS,
    unanswered: "Не удалось подтвердить сохранение. Проверьте список перед повтором",
  });
  const endings = new Map<string, Ending>();
  let known: readonly FollowedWrite[] = [];

  /** It would hold back whatever follows for its record. */
  async function dropRefused({ entityKey, operation }: OfflineCommandOptions, replaced?: OutboxEntry): Promise<void> {
    const isRefused = ({ id, status, body }: OutboxEntry) =>
      status === "failed" && (operation === KEEPS_REFUSED ? id === replaced?.id : body.entityKey === entityKey);
    const refused = (await globalThis.TarkelPWA?.pwaQueueAll())?.filter(isRefused) ?? [];
    for (const entry of refused) await globalThis.TarkelPWA?.pwaDiscardRejected(entry);
  }

  function settle(write: FollowedWrite): void {
    if (write.state === "waiting") return;
    const ending = endings.get(write.key);
    endings.delete(write.key);
    if (ending) ending(write);
    else if (write.state === "refused" && write.isNews) host.toast(write.message, "error");
  }

  followWrites(host, { operation: "document" }, (writes) => {
    known = writes;
    for (const write of writes) settle(write);
    drive.repaint();
  });

  return {
    async send({ offline, title, failure, replaces, ...write }) {
      const about = offline.entityKey;
      if (drive.listing()?.isLeased) {
        await dropRefused(offline, replaces);
        return command.send({ ...write, about, offline: { ...offline, title } });
      }
      if (navigator.onLine) {
        const outcome = await command.send({ ...write, about });
        return isFailed(outcome) && outcome.message === NO_WORDS ? { ...outcome, message: failure } : outcome;
      }
      const message = "Сначала загрузите эту область документов при подключении.";
      return { kind: "refused", key: "", message, status: 0, code: "", reply: {} };
    },
    follow(key, ending) {
      endings.set(key, ending);
      const write = known.find((each) => each.key === key);
      if (write) settle(write);
    },
    waiting: (entityKey, operation) =>
      known.filter(
        ({ state, body }) =>
          state === "waiting" &&
          body.entityKey === entityKey &&
          (operation === undefined || body.offlineOperation === operation),
      ),
  };
}
