/*
 * Turns a filled-in task form into one create command. The key is settled first, from what the
 * outbox already holds and from the draft; then the command takes the task along the way that fits
 * it, with or without files. Only a queued outcome clears the draft.
 */
import type { Host } from "../../../contracts/host";
import type { TaskCreateBody } from "../../../contracts/tasks";
import { creationKeyOf } from "../../../lib/domain/draft-key";
import { globals } from "../../../lib/globals";
import { createCommand } from "../../../lib/screen/command";
import type { Outcome } from "../../../lib/screen/outcome";
import type { TaskDraft } from "./body";
import type { TaskDrafts } from "./drafts";

export const SAVED = "Сохранено на телефоне, ожидает отправки";
const PATH = "/api/tasks";
const UNAVAILABLE = "Локальное сохранение задач недоступно. Обновите приложение";

type Content = Omit<TaskCreateBody, "clientKey">;

/** Puts the form's task into the outbox under the draft's key, and then lets the draft go. */
export function createSending(host: Host, drafts: TaskDrafts) {
  const command = createCommand(host, { failure: UNAVAILABLE });

  return async (draft: TaskDraft, body: Content): Promise<Outcome> => {
    // Read before the first wait, so the list that counts is the one held when sending began.
    const { files } = drafts;
    const sent = await globalThis.TarkelPWA?.actionsSnapshot();
    // Without an outbox there is nothing to compare with, and the draft's own key serves.
    const key = sent ? creationKeyOf(sent, drafts.key, PATH, body) : drafts.key;
    async function enqueue(keyed: object): Promise<unknown> {
      // Both branches end in a rejection when their store is absent, so a task is not taken for
      // queued when nothing took it.
      if (!files.length) return globalThis.TarkelPWA?.enqueueTask(keyed) ?? Promise.reject(new Error(UNAVAILABLE));
      const resources = await globals.offlineResources();
      return resources?.createTaskWithFiles(keyed, [...files]) ?? Promise.reject(new Error(UNAVAILABLE));
    }
    const outcome = await command.send({ path: PATH, body, key, about: key, enqueue });
    // After another outcome the draft stays, ready for the next attempt.
    if (outcome.kind === "queued") await drafts.clear(draft);
    return outcome;
  };
}
