// Without a network a photo is shown from its copy on the device, if the photographer has saved one.
// The photos of a review that are kept on the device, shown while there is no network.
import type { GalleryReviewPhoto } from "../../../contracts/galleries";
import type { Host } from "../../../contracts/host";
import type { OfflineCapabilityLease } from "../../../contracts/offline-operations";
import type { StoredFileHandle } from "../../../contracts/stored-files";
import { globals } from "../../globals";
import { errorMessage } from "../../parse";
import type { Source } from "./photo";

type Photo = Pick<GalleryReviewPhoto, "id" | "url" | "offlineMedia">;

interface ReviewedPhotos {
  photos: readonly Photo[];
  /** None where nothing may be kept. */
  capability: OfflineCapabilityLease | undefined;
  readPath: string;
}

export function createReviewMedia(
  host: Pick<Host, "toast">,
  repaint: () => void,
  saved = "Фото сохранено на устройстве",
) {
  /** By photo. A new map begins with each pass, which is how a late one knows that it is over. */
  let copies = new Map<string, StoredFileHandle>();

  function drop(): void {
    const former = copies;
    copies = new Map();
    for (const copy of former.values()) copy.revoke();
  }

  async function resolve(review: ReviewedPhotos | undefined): Promise<void> {
    drop();
    const own = copies;
    if (navigator.onLine || !review?.capability) return;
    const context = { capability: review.capability, readPath: review.readPath };
    const store = await globals.galleryOfflineMedia();
    for (const { id, offlineMedia } of review.photos) {
      const copy = offlineMedia && (await store?.resolve(offlineMedia, context).catch(() => null));
      if (own !== copies) return copy?.revoke();
      if (!copy) continue;
      own.set(id, copy);
      copy.onRevoke(() => own === copies && repaint());
      repaint();
    }
  }

  function sourceOf({ id, url }: Photo): Source {
    if (navigator.onLine) return { url };
    const copy = copies.get(id);
    if (!copy) return { missing: "Фото не сохранено на устройстве" };
    return copy.valid() ? { url: copy.url } : { missing: "Сохранённое фото недоступно" };
  }

  async function save(
    { capability, readPath }: Omit<ReviewedPhotos, "photos">,
    { offlineMedia }: Photo,
  ): Promise<void> {
    if (!offlineMedia || !capability) return host.toast("Исходный файл не подтверждён для сохранения", "error");
    try {
      const store = await globals.galleryOfflineMedia();
      if (!store) return;
      await store.save(offlineMedia, { capability, readPath });
      host.toast(saved, "success");
    } catch (error) {
      host.toast(errorMessage(error, "Не удалось сохранить фото"), "error");
    }
  }

  return { resolve, sourceOf, save };
}
