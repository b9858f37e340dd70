// Every write of a review waits on the device until the server has confirmed it, also online.
import type { GalleryBaseline } from "../../contracts/galleries";
import type { Host } from "../../contracts/host";
import type { OutboxEntry } from "../../contracts/outbox";
import { waitAtMost } from "../../lib/async";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { asRecord, asText } from "../../lib/parse";
import { createCommand, type Write } from "../../lib/screen/command";
import { type FollowedWrite, followWrites, presentWrites } from "../../lib/screen/follow";
import { type Outcome, report } from "../../lib/screen/outcome";
import { NO_BASELINE } from "../../lib/screen/photo-review/record";
import { tellRefused } from "../../lib/screen/refused-writes";
import { decidedPhotos, type WrittenFields } from "./review/values";

export interface GalleryWrite extends Pick<Write, "path" | "method" | "control"> {
  operation: "review" | "bulk_review" | "status" | "message" | "photo_delete" | "delete";
  /** Called when it is this write's turn: what an earlier one has changed is known by then. */
  body(): object;
  baseline: GalleryBaseline | undefined;
  title: string;
  /** The read that the baseline is from. */
  readPath: string;
  /** Said once the server has it. */
  done?: string;
}

interface Ears {
  /** The server has answered, so the galleries have to be read again. */
  settled(): unknown;
  /** Before a refused write leaves the queue, with those behind it: what they say has to be kept elsewhere. */
  refused(galleryId: string, writes: readonly [WrittenFields, ...WrittenFields[]]): Promise<unknown>;
  changed(): unknown;
}

const FAILURE = "Не удалось сохранить разбор";
const OUTBOX_PATIENCE_MS = 1000;

const entityOf = (galleryId: string) => `gallery:${galleryId}`;
const galleryOf = ({ body }: WrittenFields) => asText(body.entityKey).replace(/^gallery:/, "");
const revisionOf = (baseline: unknown) => Number(asRecord(asRecord(baseline).gallery).reviewRevision) || 0;

export const galleryApi = (id: string, rest = "") => `/api/galleries/${encodeURIComponent(id)}${rest}`;

export function createGalleryWrites(host: Host, ears: Ears) {
  const command = createCommand(host, { failure: FAILURE });
  let followed: FollowedWrite[] = [];
  /** Already in the queue, not yet reported from there. */
  let queued: (WrittenFields & { key: string })[] = [];
  const handled = new Set<string>();
  let turn: Promise<unknown> = Promise.resolve();
  let underWay = 0;

  /** A refused write that stayed in the queue would hold back all that is said about its gallery. */
  async function release(refused: OutboxEntry): Promise<void> {
    const decided = decidedPhotos(refused);
    const outbox = globalThis.TarkelPWA;
    const behind = outbox?.chainedTo(refused, await outbox.queuedEntries()) ?? [];
    await ears.refused(galleryOf(refused), [refused, ...behind]);
    // A later decision about the same photo would be refused as well, and is in its draft by now.
    const isCovered = (entry: OutboxEntry) =>
      entry.body.offlineOperation === "gallery.review" && decidedPhotos(entry).every((id) => decided.includes(id));
    await outbox?.discardWithFollowers(refused, isCovered);
  }

  async function clearWay(writes: readonly FollowedWrite[]): Promise<void> {
    for (const write of writes) {
      if (write.state !== "refused" || handled.has(write.key)) continue;
      handled.add(write.key);
      tellRefused(host, write.message);
      await release(write.entry).catch((error) => console.warn("[galleries] a refused command was not removed", error));
      ears.settled();
    }
  }

  function hear(writes: FollowedWrite[]): void {
    followed = writes;
    const known = new Set(writes.map(({ key }) => key));
    queued = queued.filter(({ key }) => !known.has(key));
    if (writes.some(({ state, key }) => state === "refused" && !handled.has(key))) void inTurn(() => clearWay(writes));
    ears.changed();
    if (writes.some(({ isNews, state }) => isNews && state !== "waiting")) ears.settled();
  }

  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    underWay += 1;
    const result = turn.then(work).finally(() => {
      underWay -= 1;
    });
    turn = result.catch(() => undefined);
    return result;
  }

  followWrites(host, { operation: "gallery" }, hear, host.signal);

  return {
    /** For an observer nothing leaves, and the toast says so. */
    mayWrite(): boolean {
      const isAllowed = !isReadOnlyProfile(host.state.profile ?? {});
      if (!isAllowed) host.toast("Режим просмотра: изменения недоступны", "error");
      return isAllowed;
    },

    /** What a gallery that was read at this baseline does not show yet, oldest first. */
    unseen(galleryId: string, baseline: GalleryBaseline | undefined, only?: "confirmed"): WrittenFields[] {
      const isUnseen = (write: FollowedWrite) =>
        (write.state === "waiting" && !only) ||
        (write.state === "confirmed" && revisionOf(write.baseline) > revisionOf(baseline));
      const writes = [...followed.filter(isUnseen), ...(only ? [] : queued)];
      return writes.filter((write) => galleryOf(write) === galleryId);
    },

    confirmed: (galleryId: string) =>
      followed.filter((write) => write.state === "confirmed" && galleryOf(write) === galleryId),

    /** Until then the gallery keeps its baseline, which all its waiting commands share. */
    isWaiting(galleryId: string): boolean {
      const waits = followed.some((write) => write.state === "waiting" && galleryOf(write) === galleryId);
      return underWay > 0 || waits || queued.some((write) => galleryOf(write) === galleryId);
    },

    /** Answers whether the write is safe: on the device or on the server. */
    async send({ operation, body, baseline, title, readPath, done, ...write }: GalleryWrite): Promise<Outcome> {
      if (!baseline) {
        host.toast(NO_BASELINE, "error");
        return { kind: "ignored" };
      }
      const { id, city } = baseline.gallery;
      const name = `gallery.${operation}`;
      const outcome = await inTurn(async () => {
        // A busy device hears late of a refusal. Until that command is gone, this one would be refused unsent.
        const present = globalThis.TarkelPWA && presentWrites(host, { entityKey: entityOf(id) });
        await clearWay((await waitAtMost(present, OUTBOX_PATIENCE_MS)) ?? []);
        const fields = body();
        const offline = { operation: name, city, current: baseline, entityKey: entityOf(id), readPath, title };
        const sent = await command.send({ ...write, body: fields, about: id, offline });
        if (sent.kind === "queued" && !followed.some(({ key }) => key === sent.key)) {
          const stored = { ...fields, offlineOperation: name, entityKey: entityOf(id) };
          queued.push({ key: sent.key, body: stored });
        }
        return sent;
      });
      report(host, outcome, done, "Сохранено на устройстве. Ожидает подтверждения сервера");
      if (outcome.kind === "accepted") ears.settled();
      ears.changed();
      return outcome;
    },
  };
}

export type GalleryWrites = ReturnType<typeof createGalleryWrites>;
