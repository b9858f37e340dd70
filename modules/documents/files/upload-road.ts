// How one file reaches the drive: through the device's outbox or, where nothing may be kept on the device, directly.
import type { DocumentUploadBody } from "../../../contracts/documents";
import type { DocumentCapability } from "../../../contracts/offline-resources";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, isRecord } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readBase64 } from "../../../lib/screen/files/content";
import { MEGABYTE } from "../../../lib/screen/files/intake";
import type { Outcome } from "../../../lib/screen/outcome";
import type { Drive } from "../context";
import type { UploadTarget } from "../target";

const LARGEST = 200 * MEGABYTE;
/** As long as the outbox waits for one. */
const PATIENCE_MS = 900_000;

export const isQueued = () => globalThis.TarkelOfflineAccess?.isEnabled() ?? true;

export function capabilityUrl({ city, folder, ownerId }: UploadTarget): string {
  return withQuery("/api/documents/offline-capabilities", { city, folder, employee: ownerId });
}

function allowsUpload(value: unknown): value is DocumentCapability {
  const { uploadAllowed, actor, destination } = asRecord(value);
  return uploadAllowed === true && isRecord(actor) && isRecord(destination);
}

/** What the server lets this person put there. Without a network it is the copy of the last answer. */
export async function readCapability({ transport }: Drive, target: UploadTarget): Promise<DocumentCapability> {
  const answer = await exchange(transport, capabilityUrl(target), { cache: "no-store" }).catch((error) => {
    if (navigator.onLine) throw error;
    throw new Error("Сюда без связи загрузить нельзя: эту папку ещё не открывали с интернетом");
  });
  const reply: unknown = accepted(answer, "Назначение недоступно");
  if (!allowsUpload(reply)) throw new Error("Загрузка в это назначение недоступна");
  return reply;
}

function demandSize({ name, size }: File, { maxBytes }: DocumentCapability): void {
  const limit = Math.min(asNumber(maxBytes) || LARGEST, LARGEST);
  if (size > limit) throw new Error(`«${name}» больше ${Math.floor(limit / MEGABYTE)} МБ — пропущен`);
  if (!size) throw new Error(`«${name}» пуст — пропущен`);
}

export function createUploadRoad(drive: Drive) {
  const command = createCommand(drive.host, { failure: "Не удалось загрузить файл", limitMs: PATIENCE_MS });

  /** With the same key and target as at the first try, so that a lost answer never stores the file twice. */
  return async function send(
    file: File,
    key: string,
    target: UploadTarget,
    capability: DocumentCapability,
  ): Promise<Outcome> {
    demandSize(file, capability);
    const { name, type } = file;
    const { city, folder, ownerId: owner_id, category } = target;
    const facts = { name, type: type || "application/octet-stream", owner_id, category };
    const write = { path: "/api/documents", key, about: key };
    const outbox = isQueued() && globalThis.TarkelPWA;
    if (!outbox) {
      const body: DocumentUploadBody = { ...facts, city, folder, dataBase64: await readBase64(file) };
      return command.send({ ...write, body });
    }
    const { actor, destination, expectedEmployee = null } = capability;
    const place = { city: destination.city, folder: destination.folderId, title: "" };
    const proof = { offlineProtocol: 1, expectedActor: actor, destination, expectedEmployee };
    return command.send({
      ...write,
      body: { ...facts, ...place, ...proof },
      enqueue: (body) => outbox.enqueueDocument(file, asRecord(body), capability),
    });
  };
}
