// A file is uploaded by itself and belongs to its sender until an action binds it to a task.
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { MEGABYTE, readUpload, type StoredFile, storeFile, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import type { Task } from "./records";

const MAX_BYTES = 20 * MEGABYTE;
const MOST_AT_ONCE = 30;

/** Pictures, documents, archives and clips, by what their first bytes say. */
const TAKEN =
  /^(image\/(jpeg|png|webp|gif|avif|hei[cf])|video\/(mp4|quicktime)|application\/(pdf|zip|x-cfb|vnd\.openxmlformats-.+))$/;
/** Plain text has no signature. */
const TEXT_TYPES: Record<string, string> = { txt: "text/plain", csv: "text/csv" };

const unbound = worldRecords("tasks.unbound", () => new Map<string, { file: StoredFile; accountId: string }>());

export async function readTaskFile(name: unknown, data: unknown): Promise<Upload> {
  const upload = await readUpload(asText(name) || "файл", data, { maxBytes: MAX_BYTES });
  if (TAKEN.test(upload.type)) return upload;
  const type = TEXT_TYPES[upload.name.split(".").at(-1)?.toLowerCase() ?? ""];
  const isText = type && upload.type === "application/octet-stream" && !upload.content.includes(0);
  if (!isText) throw new Refusal(422, `«${upload.name}»: такой файл приложить нельзя`);
  return { ...upload, type };
}

export function keepUnbound({ world, account }: Call, upload: Upload): StoredFile {
  const file = storeFile(world, upload);
  unbound(world).set(file.id, { file, accountId: account.accountId });
  return file;
}

/** The caller's own uploads. One that the task already has is passed over: its command was sent twice. */
export function ownUploads({ world, account, input }: Call, task: Task): StoredFile[] {
  const ids = [...new Set([input.photo_ids ?? []].flat().map(asText))];
  if (ids.length > MOST_AT_ONCE) throw new Refusal(422, "Слишком много файлов за раз");
  return ids
    .filter((id) => !task.files.some((file) => file.id === id))
    .map((id) => {
      const upload = unbound(world).get(id);
      if (upload?.accountId === account.accountId) return upload.file;
      throw new Refusal(422, "Файл не найден. Приложи его заново");
    });
}

export function bind(task: Task, files: readonly StoredFile[]): void {
  task.files = [...task.files, ...files];
  for (const { id } of files) unbound(task.city.world).delete(id);
}
