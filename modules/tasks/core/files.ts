import type { Host } from "../../../contracts/host";
import type { TaskRecord } from "../../../contracts/tasks";
import { isStorageFailure } from "../../../lib/device-database";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { asText, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { chooseFiles, type FileLimits } from "../../../lib/screen/files/intake";
import { shrinkPicture } from "../../../lib/screen/files/picture";
import { isFailed } from "../../../lib/screen/outcome";
import type { Tasks } from ".";

/** Files reach a task in two steps: each is uploaded by itself, then one action names them in `photo_ids`. */

const MOST_FILES = 10;
const TYPES = "image/* .pdf .doc .docx .xls .xlsx .ppt .pptx .zip .txt .csv .mp4 .mov .heic".split(" ");
export const PICKER: FileLimits = { types: [TYPES, ""] };

/** A file that is chosen again, or sent again after a failure, is the same upload. */
const prepared = new WeakMap<File, Promise<File>>();
const keys = new WeakMap<File, string>();

export async function shrinkForTask(file: File): Promise<File> {
  const photo = await shrinkPicture(file, { side: 1600, quality: 0.85 });
  // Made smaller a second time it would take as long again, and only blur.
  prepared.set(photo, Promise.resolve(photo));
  return photo;
}

/** A picture that this browser cannot read goes as it is: the server judges it. */
export function prepare(file: File): Promise<File> {
  const isShrunk = file.type.startsWith("image/") && file.type !== "image/heic";
  const ready = prepared.get(file) ?? (isShrunk ? shrinkForTask(file).catch(() => file) : Promise.resolve(file));
  prepared.set(file, ready);
  return ready;
}

/** Why the server would refuse the file, or the empty text. In the queue it would hold back all that follows for its task. */
export function flawOfFile({ name, type }: File): string {
  const isTaken = type.startsWith("image/") || TYPES.some((ending) => name.toLowerCase().endsWith(ending));
  return isTaken ? "" : `«${name}»: такой файл приложить нельзя`;
}

export function createTaskFiles({ host, find, writes }: Pick<Tasks, "find" | "writes"> & { host: Host }) {
  const command = createCommand(host, { failure: "Не удалось загрузить файл", limitMs: UPLOAD_LIMIT_MS });

  /** Answers the id for `photo_ids`. Throws with a text for the person. */
  async function upload(given: File, task?: TaskRecord): Promise<string> {
    const flaw = flawOfFile(given);
    if (flaw) throw new Error(flaw);
    const file = await prepare(given);
    const name = file.name || "файл";
    if (task && writes.mayQueue(task, "upload")) {
      const stored = await globalThis.TarkelPWA?.enqueueTaskFile(task, file).catch((error) => {
        // With a network, what the device has no room for goes directly.
        if (!isStorageFailure(error) || !navigator.onLine) throw error;
      });
      if (stored) return `local-${stored.clientKey}`;
    }
    const data = await readDataUrl(file).catch(() => "");
    if (!data) throw new Error(`Не удалось прочитать «${name}»`);
    const key = keys.get(given) ?? newClientKey();
    keys.set(given, key);
    const body = { name, mime: file.type, data };
    const outcome = await command.send({ path: "/api/tasks/photo", body, key, about: key, isPart: true });
    if (outcome.kind === "accepted") return asText(outcome.reply.id);
    throw new Error(isFailed(outcome) ? outcome.message : `Не удалось загрузить «${name}»`);
  }

  async function tskAttachFilesToTask(id: string | number, files: readonly File[]): Promise<boolean> {
    const ids: string[] = [];
    const problems: string[] = [];
    const opened = find(id);
    for (const file of files.slice(0, MOST_FILES)) {
      try {
        ids.push(await upload(file, find(id)));
      } catch (error) {
        problems.push(errorMessage(error, `Не удалось загрузить «${file.name}»`));
      }
    }
    // One that has left the list meanwhile: the server says what has become of it.
    const task = find(id) ?? opened;
    const hasFiles = ids.length > 0 && task !== undefined;
    const success = ids.length > 1 ? `Прикреплено файлов: ${ids.length}` : "Файл прикреплён";
    // What refuses the action holds for every file.
    if (hasFiles && !writes.tell(await writes.act(task, "attach", { photo_ids: ids }), success)) return false;
    // Last: a toast replaces the one before it, and the others' success would hide what is missing.
    if (problems.length) host.toast(problems.join(" · "), "error");
    return hasFiles;
  }

  /** Only during a click. */
  async function tskPickAndAttach(id: string | number, within?: Element): Promise<boolean> {
    return tskAttachFilesToTask(id, await chooseFiles(PICKER, within));
  }

  return { upload, tskAttachFilesToTask, tskPickAndAttach };
}

export type TaskFiles = ReturnType<typeof createTaskFiles>;
