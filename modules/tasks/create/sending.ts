import type { Host } from "../../../contracts/host";
import type { TaskCreateBody } from "../../../contracts/tasks";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { createCommand } from "../../../lib/screen/command";
import type { Outcome } from "../../../lib/screen/outcome";
import type { TaskDraft } from "./body";
import type { TaskDrafts } from "./drafts";

export const SAVED = "Сохранено на телефоне, ожидает отправки";
const PATH = "/api/tasks";
const UNAVAILABLE = "Локальное сохранение задач недоступно. Обновите приложение";

type Content = Omit<TaskCreateBody, "clientKey">;

/**
 * The draft's key, so that a form that is sent again makes no second task. When the task of that key stands already and
 * this one differs (the draft was open in two windows), it is another: the server would refuse it, and its text be lost.
 */
async function keyOf(draftKey: string, content: Content): Promise<string> {
  const confirmed = (await globalThis.TarkelPWA?.pwaActionsSnapshot())?.confirmed ?? [];
  const made = confirmed.find(({ path, body }) => path === PATH && body.clientKey === draftKey)?.body;
  const isSame = ([name, value]: [string, unknown]) => isCanonicallyEqual(value, made?.[name]);
  return !made || Object.entries(content).every(isSame) ? draftKey : newClientKey();
}

/** Puts the form's task into the outbox under the draft's key, and then lets the draft go. */
export function createSending(host: Host, drafts: TaskDrafts) {
  const command = createCommand(host, { failure: UNAVAILABLE });

  return async (draft: TaskDraft, body: Content): Promise<Outcome> => {
    const { files } = drafts;
    const key = await keyOf(drafts.key, body);
    async function enqueue(keyed: object): Promise<unknown> {
      if (!files.length) return globalThis.TarkelPWA?.pwaTaskEnqueue(keyed) ?? Promise.reject(new Error(UNAVAILABLE));
      const resources = await globals.offlineResources();
      return resources?.createTaskWithFiles(keyed, [...files]) ?? Promise.reject(new Error(UNAVAILABLE));
    }
    const outcome = await command.send({ path: PATH, body, key, about: key, enqueue });
    if (outcome.kind === "queued") await drafts.clear(draft);
    return outcome;
  };
}
