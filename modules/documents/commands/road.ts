// How a change of the drive leaves: through the outbox, also online. The listing shows it once the server has confirmed it.
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isPress } from "../../../lib/domain/offline-catalogue";
import { asText } from "../../../lib/parse";
import { isAwaited } from "../../../lib/screen/answer";
import { createCommand, type Write } from "../../../lib/screen/command";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { isFailed, type Outcome, refusal } from "../../../lib/screen/outcome";
import { replaceRefused, tellRefused } from "../../../lib/screen/refused-writes";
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
  /** What a field of a file or folder was last changed to, while that still waits. */
  held(entityKey: string, field: string): string | undefined;
}

/** A text that was refused may have no other copy: it goes only with the form that shows it. */
const TEXTS = ["document.note.edit", "document.note.create"];
const NO_WORDS = "Не удалось сохранить";

export function createRoad(drive: Drive): Road {
  const { host } = drive;
  const command = createCommand(host, {
    failure: NO_WORDS,
    unanswered: "Не удалось подтвердить сохранение. Проверьте список перед повтором",
  });
  const endings = new Map<string, Ending>();
  let known: readonly FollowedWrite[] = [];

  /** The next change of the same kind takes the place of a refused one, and a deletion that of all. */
  function replace({ entityKey, operation }: OfflineCommandOptions, replaced?: OutboxEntry): Promise<void> {
    const isSaidAgain = ({ body }: OutboxEntry) =>
      body.entityKey === entityKey && (operation.endsWith(".delete") || body.offlineOperation === operation);
    const holdsText = ({ body }: OutboxEntry) => TEXTS.includes(asText(body.offlineOperation));
    const isMeant = (entry: OutboxEntry) =>
      entry.id === replaced?.id || (isSaidAgain(entry) && (operation.endsWith(".delete") || !holdsText(entry)));
    return replaceRefused(isMeant, isSaidAgain);
  }

  function settle(write: FollowedWrite): void {
    if (write.state === "waiting") return;
    const ending = endings.get(write.key);
    endings.delete(write.key);
    if (ending) return void ending(write);
    if (write.state !== "refused" || isAwaited(write.key)) return;
    const { entry, message, isNews } = write;
    const isOver = isPress(entry.body.offlineOperation, entry.body);
    if (isNews || isOver) tellRefused(host, message, entry.meta.title);
    // There is nothing in a press to keep, and a retry would be refused again.
    if (isOver) void globalThis.TarkelPWA?.discardRejected(entry);
  }

  followWrites(host, { operation: "document" }, (writes) => {
    known = writes;
    for (const write of writes) settle(write);
    // The next press has to stand on what a colleague has left.
    if (writes.some(({ isNews, state }) => isNews && state === "refused")) void drive.reload();
    drive.repaint();
  });

  const waiting: Road["waiting"] = (entityKey, operation) =>
    known.filter(
      ({ state, body }) =>
        state === "waiting" &&
        body.entityKey === entityKey &&
        (operation === undefined || body.offlineOperation === operation),
    );

  return {
    async send({ offline, title, failure, replaces, ...write }) {
      const about = offline.entityKey;
      if (drive.listing()?.isLeased) {
        await replace(offline, replaces);
        return command.send({ ...write, about, offline: { ...offline, title } });
      }
      if (navigator.onLine) {
        const outcome = await command.send({ ...write, about });
        return isFailed(outcome) && outcome.message === NO_WORDS ? { ...outcome, message: failure } : outcome;
      }
      return refusal("Сначала загрузите эту область документов при подключении.");
    },
    follow(key, ending) {
      endings.set(key, ending);
      const write = known.find((each) => each.key === key);
      if (write) settle(write);
    },
    waiting,
    held(entityKey, field) {
      const newest = waiting(entityKey).findLast(({ body }) => field in body);
      return newest && asText(newest.body[field]);
    },
  };
}
