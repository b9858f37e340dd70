// A photo is sent after its card, because a new card has no id before.
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { HOUR_MS } from "../../../lib/durations";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import { rosterChanged } from "../changes";

const KEPT_MS = 23 * HOUR_MS;

/**
 * Built from the write's key, which is known before the card has an id and is still the same after
 * a reload.
 */
const draftKey = (writeKey: string) => `employee-photo:${writeKey}`;

export function createPhotoSender(host: Host, onFailure: (picture: string) => void) {
  const upload = createCommand(host, { failure: "Ошибка", limitMs: UPLOAD_LIMIT_MS });
  /** By the key of the write that each waits for. A copy on the device outlives a reload. */
  const waiting = new Map<string, string>();
  // Keys of writes already finished. The same confirmed write can come round in several passes and
  // must not upload twice.
  const handled = new Set<string>();
  // The latest confirmed writes are kept so that sendOnReceipt can go over them again without
  // waiting for news.
  let confirmed: FollowedWrite[] = [];

  // Where the device offers no such storage nothing is written, and the photo waits in memory
  // only. An empty picture overwrites the stored one.
  function keep(writeKey: string, picture: string): void {
    warnOnFailure("[team] a waiting photo could not be stored", async () =>
      globalThis.TarkelOfflineOperations?.saveDraft(draftKey(writeKey), picture, Date.now() + KEPT_MS),
    );
  }

  // Reports a failed upload by toast and by false, since the card itself is already saved.
  async function send(id: string, picture: string): Promise<boolean> {
    const outcome = await upload.send({
      path: "/api/employees/set-avatars",
      body: { avatars: { [id]: picture } },
      about: id,
    });
    if (isFailed(outcome)) host.toast(`Карточка сохранена, но фото не загрузилось: ${outcome.message}`, "error");
    return !isFailed(outcome);
  }

  async function finish(write: FollowedWrite): Promise<void> {
    if (write.state !== "confirmed" || handled.has(write.key)) return;
    // Marked before the first await: another pass may start while the draft is being read.
    handled.add(write.key);
    // Memory first. After a reload the map is empty and the stored draft takes over.
    const stored = waiting.get(write.key) ?? (await globalThis.TarkelOfflineOperations?.getDraft(draftKey(write.key)));
    const picture = asText(stored);
    waiting.delete(write.key);
    if (picture) {
      if (!(await send(write.id, picture))) onFailure(picture);
      // Emptied only after the attempt, so a reload during the upload still finds the picture. A
      // failed one is emptied too, having been handed to onFailure.
      keep(write.key, "");
    }
    if (picture || write.isNews) await rosterChanged();
  }

  function finishAll(): void {
    for (const write of confirmed) warnOnFailure("[team] a confirmed card was not finished", () => finish(write));
  }

  followWrites(host, { operation: "employee" }, (writes) => {
    confirmed = writes.filter(({ state }) => state === "confirmed");
    finishAll();
  });

  return {
    send,
    sendOnReceipt(writeKey: string, picture: string): void {
      // Both copies are put in place before finishAll runs. If the receipt came first, finish
      // found no picture and marked the key; unmarking it and going over the confirmed writes
      // again sends the photo now.
      waiting.set(writeKey, picture);
      keep(writeKey, picture);
      // The receipt may be here already.
      handled.delete(writeKey);
      finishAll();
    },
  };
}
