// Without a network a photo is shown from its copy on the device, if the photographer has saved one.
import type { GalleryReviewPhoto } from "../../../../contracts/galleries";
import type { Host } from "../../../../contracts/host";
import type { StoredFileHandle } from "../../../../contracts/stored-files";
import { globals } from "../../../../lib/globals";
import { errorMessage } from "../../../../lib/parse";
import type { Source } from "./markup";
import type { Review } from "./record";

export function createReviewMedia(host: Pick<Host, "toast">, repaint: () => void) {
  /** By photo. A new map begins with each pass, which is how a late one knows that it is over. */
  let copies = new Map<string, StoredFileHandle>();

  // The map is exchanged before the copies are revoked: their onRevoke callbacks then see that
  // their pass is over and do not repaint.
  function drop(): void {
    const former = copies;
    copies = new Map();
    for (const copy of former.values()) copy.revoke();
  }

  // Online this merely lets go of the copies, since sourceOf then uses the network address.
  async function resolve(review: Review | undefined): Promise<void> {
    drop();
    const own = copies;
    if (navigator.onLine || !review?.capability) return;
    const context = { capability: review.capability, readPath: review.readPath };
    const store = await globals.galleryOfflineMedia();
    for (const { id, offlineMedia } of review.photos) {
      // One copy that cannot be resolved becomes null and is passed over, so the photos after it
      // still get their turn.
      const copy = offlineMedia && (await store?.resolve(offlineMedia, context).catch(() => null));
      // A newer pass may have begun during the wait. This copy is in no map yet, so drop could not
      // reach it and it has to be revoked here.
      if (own !== copies) return copy?.revoke();
      if (!copy) continue;
      own.set(id, copy);
      copy.onRevoke(() => own === copies && repaint());
      repaint();
    }
  }

  function sourceOf({ id, url }: GalleryReviewPhoto): Source {
    if (navigator.onLine) return { url };
    const copy = copies.get(id);
    if (!copy) return { missing: "Фото не сохранено на устройстве" };
    // A copy may expire while it is still in the map, so it is asked again at each drawing.
    return copy.valid() ? { url: copy.url } : { missing: "Сохранённое фото недоступно" };
  }

  async function save({ capability, readPath }: Review, { offlineMedia }: GalleryReviewPhoto): Promise<void> {
    // Both the photo's own offline record and the capability of the review are needed; without
    // either the user is told and the store is not opened.
    if (!offlineMedia || !capability) return host.toast("Исходный файл не подтверждён для сохранения", "error");
    try {
      const store = await globals.galleryOfflineMedia();
      if (!store) return;
      await store.save(offlineMedia, { capability, readPath });
      host.toast("Фото сохранено на устройстве", "success");
    } catch (error) {
      host.toast(errorMessage(error, "Не удалось сохранить фото"), "error");
    }
  }

  return { resolve, sourceOf, save };
}
