/*
 * Saves copies of inventory files and gallery photos on the device and gives them back only while
 * the saved read that owns them lists the same version. Saving asks the server for the list,
 * downloads within limits, checks the content, looks at the saved read once more and only then
 * writes the row. Reading repeats the checks of list and content on the stored row. Guards are
 * asked again after awaits, because the account may change meanwhile. Open copies share one
 * registry, which is revoked when the account changes or a read drops the file.
 */
import type { Reply } from "../../../contracts/reply";
import type {
  GalleryOfflineMedia,
  InventoryFileDescriptor,
  InventoryOfflineFiles,
} from "../../../contracts/stored-files";
import { canonicalJson } from "../../../lib/canonical-json";
import { photoMime } from "../../../lib/domain/photo-mime";
import { onThisClock, serverNow } from "../../../lib/net/server-clock";
import { asRecord, asText } from "../../../lib/parse";
import { demand, type Guard, isPresentActor } from "../operations/host";
import { alive, lifetimeUntil } from "../operations/leases";
import { read, whenReadSaved } from "../operations/read";
import { savedReads } from "../operations/store";
import { isIntact, must } from "../resources/forms";
import { storedRow } from "../resources/rows";
import { descriptor, galleryDescriptor, isSameVersion, listsVersion } from "./descriptors";
import { forgetInventoryFiles, INVENTORY_ROW } from "./forget";
import { createOpenCopies } from "./open-copies";
import {
  ACCOUNT_CHANGED,
  declaresTooMuch,
  type FileRow,
  grantGuard,
  headOf,
  isOwnReply,
  isPlainSuccess,
  mediaTypeOf,
  readBounded,
  rowsOfType,
  shelve,
  unshelve,
} from "./shelf";

/** Inventory files and gallery photos. A copy belongs to one read, and is served only while that read lists it. */

interface InventoryBinary extends FileRow {
  descriptor: InventoryFileDescriptor;
}

/**
 * Two minutes for the server's list and the download together, not for each.
 */
const SAVE_LIMIT_MS = 120_000;

const copies = createOpenCopies<InventoryFileDescriptor>();

/**
 * An audit photo is filed under its month, for example `audit:2025-03`, other files under their
 * item. The version is not part of the id, so a newer version of a file takes the same row.
 */
function rowId({ actor, city, kind, month, ownerItemId, fileId }: InventoryFileDescriptor): string {
  const owner = kind === "audit-photo" ? `audit:${month}` : ownerItemId;
  return [INVENTORY_ROW, canonicalJson(actor), city, owner, kind, fileId].join("|");
}

/**
 * Returns the checked clone with its guard. Callers must go on with these and ask the guard again
 * after each wait.
 */
function admit(value: unknown): [InventoryFileDescriptor, Guard] {
  const wanted = descriptor(value);
  const holds = grantGuard(wanted);
  demand(holds, "Аккаунт или доступ к файлу изменился.");
  return [wanted, holds];
}

async function demandSoundContent(file: Blob, { bytes, sha256, mime }: InventoryFileDescriptor): Promise<void> {
  const isWhole = (await isIntact(file, bytes, sha256)) && file.type === mime;
  must(isWhole, "Сохранённая версия файла повреждена. Сохраните файл заново с интернетом.");
  // The declared type is not enough: the first bytes must agree. A file declared as a PNG that
  // begins with `%PDF-` is found to be a PDF and refused.
  const head = await headOf(file);
  const found = String.fromCharCode(...head).startsWith("%PDF-") ? "application/pdf" : photoMime(head);
  must(found === mime, "Содержимое файла не соответствует его формату.");
}

/**
 * An unsound entry makes `listsVersion` throw; here that means not listed, so the copy is withheld
 * instead of the error reaching the caller.
 */
function isListedIn(reply: Reply | null | undefined, wanted: InventoryFileDescriptor): boolean {
  try {
    return listsVersion(reply ?? {}, wanted);
  } catch {
    return false;
  }
}

async function isStillListed(wanted: InventoryFileDescriptor, holds: Guard): Promise<boolean> {
  // A reply still being written must land first, or the older list would decide.
  await whenReadSaved(wanted.readPath);
  const [saved] = await savedReads((path) => path === wanted.readPath);
  demand(holds, ACCOUNT_CHANGED);
  return isListedIn(saved?.value, wanted);
}

async function demandListedByServer(wanted: InventoryFileDescriptor, holds: Guard, signal: AbortSignal): Promise<void> {
  const response = await read(wanted.readPath, { signal });
  // An abort is thrown on as such; a body that is merely unreadable leaves nothing for the check
  // below to accept.
  const reply = asRecord(await response.json().catch(() => signal.throwIfAborted()));
  const { protocol, actor, city, expiresAt } = asRecord(reply.offlineOperations);
  // A reply from the device's own store carries the header or `offlineSavedAt`. It cannot confirm
  // a version, as it may be older than the server's list.
  const isLive = response.ok && !response.headers.has("X-Tarkel-Offline") && !("offlineSavedAt" in reply);
  const isLeased = protocol === 3 && isPresentActor(actor) && city === wanted.city && Number(expiresAt) > serverNow();
  must(
    holds() && isLive && reply.ok === true && isLeased && listsVersion(reply, wanted),
    "Сервер не подтвердил исходную версию файла. Предыдущая копия сохранена.",
  );
}

async function download(wanted: InventoryFileDescriptor, holds: Guard): Promise<Blob> {
  const stop = new AbortController();
  const { signal } = stop;
  const deadline = setTimeout(() => stop.abort(), SAVE_LIMIT_MS);
  // The event alone does not stop the download; it aborts only if the guard no longer holds. The
  // listener goes when the signal is aborted.
  addEventListener("tarkel:offline-access-paused", () => holds() || stop.abort(), { signal });
  try {
    // Comes before the file's own request, so a version the server no longer lists is not
    // downloaded.
    await demandListedByServer(wanted, holds, signal);
    // A redirect fails the request, and `no-store` keeps the HTTP cache from answering with an
    // older body.
    const response = await fetch(wanted.url, {
      credentials: "same-origin",
      cache: "no-store",
      redirect: "error",
      signal,
    });
    // Type and declared size are checked from the headers, before any of the body is read.
    const isAsListed = mediaTypeOf(response) === wanted.mime && !declaresTooMuch(response);
    must(
      holds() && isPlainSuccess(response) && isOwnReply(response) && isAsListed,
      "Файл недоступен или изменился. Предыдущая копия сохранена.",
    );
    must(response.body, "Потоковое сохранение недоступно на этом устройстве.");
    return await readBounded(response.body, wanted, holds, "Размер файла или аккаунт изменился.");
  } finally {
    clearTimeout(deadline);
    // The owning read may still be on its way into the store, and an abort would cut off its body.
    void whenReadSaved(wanted.readPath).then(() => stop.abort());
  }
}

async function save(value: unknown) {
  const [wanted, holds] = admit(value);
  const file = await download(wanted, holds);
  await demandSoundContent(file, wanted);
  // The list may have changed while the file was downloaded and hashed. Failing here leaves the
  // earlier row alone, since nothing has been written yet.
  must(holds() && (await isStillListed(wanted, holds)), "Версия файла изменилась. Предыдущая копия сохранена.");
  // The lease end is in the server's time and is turned into this device's clock before the row's
  // lifetime is set.
  const row: InventoryBinary = {
    id: rowId(wanted),
    type: INVENTORY_ROW,
    schema: 1,
    descriptor: wanted,
    file,
    ...lifetimeUntil(onThisClock(wanted.expiresAt)),
  };
  await shelve(row, holds, "Недостаточно места для файла. Предыдущая копия сохранена.");
  return { saved: true, bytes: file.size } as const;
}

/**
 * Undefined for a missing row, an expired one or another version. A renewed lease still finds its
 * row.
 */
async function rowOf(wanted: InventoryFileDescriptor): Promise<InventoryBinary | undefined> {
  const row = await storedRow<InventoryBinary>(rowId(wanted));
  return row && alive(row) && isSameVersion(row.descriptor, wanted) ? row : undefined;
}

/**
 * Looks at the row alone; unlike `get`, it neither asks the owning read nor checks the content.
 */
const has = async (value: unknown) => (await rowOf(descriptor(value))) !== undefined;

/**
 * Null means not saved or no longer listed. Damaged content and a changed account are errors
 * instead.
 */
async function get(value: unknown): Promise<Blob | null> {
  const [wanted, holds] = admit(value);
  const row = await rowOf(wanted);
  demand(holds, ACCOUNT_CHANGED);
  if (!row || !(await isStillListed(wanted, holds))) return null;
  await demandSoundContent(row.file, wanted);
  // Asked again: a read that dropped the file while it was being hashed had no open copy to revoke.
  return (await isStillListed(wanted, holds)) ? row.file : null;
}

const open: InventoryOfflineFiles["open"] = async (value, { exclusive = true, allowMissing = false } = {}) => {
  const [wanted, holds] = admit(value);
  const file = await get(wanted);
  if (!file && allowMissing) return null;
  must(file, "Эта версия файла не сохранена. Сохраните её с интернетом.");
  // Done once the file is in hand, so a failed open does not close what is on view.
  if (exclusive) copies.revoke();
  return copies.open(file, asText(wanted.name) || asText(wanted.title) || "Сохранённый файл", wanted, holds);
};

async function remove(value: unknown) {
  const [wanted, holds] = admit(value);
  await unshelve(rowId(wanted), holds);
  // Closes all open copies, not just those of the removed file.
  copies.revoke();
  return { removed: true } as const;
}

async function list(): Promise<InventoryFileDescriptor[]> {
  const listed: InventoryFileDescriptor[] = [];
  for (const { descriptor: stored } of await rowsOfType<InventoryBinary>(INVENTORY_ROW)) {
    // Each row goes through the full `get`, one after another. One that fails is left out without
    // ending the list.
    if (stored.domain !== "galleries" && (await get(stored).catch(() => null))) listed.push(stored);
  }
  return listed;
}

export function watchInventoryCopies(signal: AbortSignal): void {
  copies.revokeOn(["tarkel:account-changing", "tarkel:offline-reads-invalidated"], signal);
  // Only copies owned by the updated path are looked at, and those the new value still lists stay
  // open.
  addEventListener(
    "tarkel:offline-operation-read-updated",
    ({ detail: { path, value } }) =>
      copies.revokeWhere(({ subject }) => subject.readPath === path && !isListedIn(value, subject)),
    { signal },
  );
}

export const inventoryFiles: InventoryOfflineFiles = {
  descriptor,
  save,
  get,
  has,
  open,
  remove,
  list,
  forget: forgetInventoryFiles,
  revoke: copies.revoke,
};

export const galleryMedia: GalleryOfflineMedia = {
  save: async (media, context) => save(galleryDescriptor(media, context)),
  // Photos are opened side by side, so one must not close the others, and a missing copy is an
  // answer of null.
  resolve: async (media, context) => open(galleryDescriptor(media, context), { exclusive: false, allowMissing: true }),
  remove: async (media, context) => remove(galleryDescriptor(media, context)),
};
