import type { PortalGalleryRow } from "../../../contracts/galleries";
import { localGalleryId } from "../../../lib/domain/own-writes";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { createdId, keyOf, rows, saved } from "./snapshots";
import { keptRow } from "./values";

/** The kept galleries, then those confirmed since they were read, then those that still wait. */
export async function galleries(): Promise<PortalGalleryRow[]> {
  // In this order a creation that a read takes over in between is found twice, and never missed.
  const { pending, confirmed } = await rows();
  const snapshot = await saved("galleries");
  if (!snapshot) return [];
  const list = new Map(snapshot.value.galleries.map((row) => [row.id, row]));
  for (const creation of confirmed) {
    const id = createdId(creation);
    if (creation.kind !== "gallery-create" || list.has(id)) continue;
    const made = { ...asRecord(creation.receipt.gallery), id, title: creation.body.title, photoCount: 0 };
    list.set(id, keptRow(made, creation.city));
  }
  for (const { kind, receipt, savedAt } of confirmed) {
    const row = list.get(asText(asRecord(receipt.offlineReceipt).galleryId));
    // The server may have had it already, from another try or as another file.
    if (kind === "gallery-photo" && row && savedAt > snapshot.savedAt)
      row.photoCount = Math.max(row.photoCount, asNumber(receipt.photoCount));
  }
  for (const entry of pending) {
    const hasArrived = snapshot.value.galleries.some(({ clientKey }) => clientKey === keyOf(entry));
    if (entry.meta.kind !== "gallery-create" || hasArrived) continue;
    const id = localGalleryId(keyOf(entry));
    const waiting = { offlinePending: true, offlineError: entry.lastError };
    list.set(id, { id, title: asText(entry.body.title), token: "", photoCount: 0, expiresAt: "", ...waiting });
  }
  return [...list.values()];
}

/** Also by the name that it had while it waited. */
export async function isKnownGallery(id: string): Promise<boolean> {
  return (await galleries()).some((row) => row.id === id || (row.clientKey && localGalleryId(row.clientKey) === id));
}
