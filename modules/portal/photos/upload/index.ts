// Chooses the road of an upload, and holds the strip of each card.
import type { Host } from "../../../../contracts/host";
import { sleep } from "../../../../lib/async";
import { isLocalGallery } from "../../../../lib/domain/own-writes";
import { receiptActor } from "../../../../lib/domain/receipts";
import { sendJson, UPLOAD_LIMIT_MS } from "../../../../lib/net/api";
import { newClientKey } from "../../../../lib/net/client-key";
import { errorMessage } from "../../../../lib/parse";
import { isImage } from "../../../../lib/screen/files/gallery-photo";
import { keepForPage, receiptScope } from "../../../../lib/screen/files/kept-receipts";
import { myUrl, refusesInPreview } from "../../cabinet";
import { type GalleryList, ownOutbox } from "../list";
import { GALLERIES_PATH, type Gallery, galleryPath } from "../record";
import { uploadDirectly } from "./direct";
import { type ChosenPhoto, uploadDurably } from "./durable";
import type { Progress, UploadView } from "./progress";

/** How many times their own size must be free before chosen photos are copied: the outbox needs its room more. */
const ROOM = 4;

/**
 * The free room must exceed four times the summed sizes, strictly. Three photos of 5 MB make 15
 * MB, so 60 MB free is still refused and 61 MB passes.
 */
async function hasRoomFor(files: readonly File[]): Promise<boolean> {
  // A browser that reports no figures counts as having 0 free, which is never more than the need,
  // so no copy is made.
  const { quota = 0, usage = 0 } = await navigator.storage.estimate();
  return quota - usage > ROOM * files.reduce((sum, { size }) => sum + size, 0);
}

export function createGalleryUploads(host: Host, list: GalleryList, repaint: () => void) {
  /** By the gallery's key. */
  const progress = new Map<string, Progress>();
  const kept = keepForPage(host.signal);
  const scopeOf = ({ key }: Gallery) => receiptScope(receiptActor(host.state), GALLERIES_PATH, { key });

  /** It takes a phone half a minute to make dozens of photos smaller, and it may end the page meanwhile. */
  function keep(gallery: Gallery, files: readonly File[]): ChosenPhoto[] {
    const scope = scopeOf(gallery);
    // The key is made once here and goes both to the device's copy and to the outbox, which is
    // what lets `goOn` queue the same photo again under it.
    const photos = files.map((file) => ({ file, scope, key: newClientKey() }));
    // The room is checked for the whole choice before the first copy is written, not photo by
    // photo.
    const copy = async () => (await hasRoomFor(files)) && Promise.all(photos.map(kept.keep));
    // Copying is an extra, so a failed estimate or copy ends as undefined. The upload goes on, and
    // `letGo` can still chain on this promise.
    const keeping = copy().catch(() => undefined);
    return photos.map(({ file, key }) => ({
      chosen: file,
      clientKey: key,
      // Dropping waits until copying has ended. Dropped earlier, a copy that was still being
      // written could appear afterwards and be queued again by `goOn`.
      letGo: () => keeping.then(() => kept.drop(key)),
    }));
  }

  // Holds on to the gallery's key alone, so the strip stays with its card when the list is read
  // again and hands out new gallery objects.
  function viewOf({ key }: Gallery): UploadView {
    function show(next: Progress | undefined): void {
      if (next) progress.set(key, next);
      else progress.delete(key);
      repaint();
    }
    return { show, toast: host.toast };
  }

  function sendDirectly(gallery: Gallery, files: readonly File[]): Promise<void> {
    const path = myUrl(galleryPath(gallery.id, "/photos"));
    return uploadDirectly(viewOf(gallery), files, {
      post: (photos) => sendJson(host.transport, "POST", path, { photos }, UPLOAD_LIMIT_MS),
      sleep,
      changed: () => list.read.reload(),
    });
  }

  // `goOn` has no file input to empty, hence the default that does nothing.
  function queue(gallery: Gallery, photos: readonly ChosenPhoto[], clearInput = () => {}): Promise<void> {
    const { id } = gallery;
    const outbox = ownOutbox();
    if (!outbox) return Promise.resolve();
    // The fence is taken once, before the first photo is prepared, and `uploadDurably` asks it
    // again around each one. A local gallery gets no direct road, so what finds no room stays
    // waiting there with a retry.
    return uploadDurably(viewOf(gallery), photos, {
      holds: outbox.accessFence().holds,
      enqueue: (file, clientKey) =>
        outbox.enqueueOwn("gallery-photo", { galleryId: id, file, filename: file.name, clientKey }),
      finished: clearInput,
      sendDirectly: isLocalGallery(id)
        ? undefined
        : (files) => {
            // `uploadDurably` returns through this road without reaching `finished`, so the input
            // has to be emptied here.
            clearInput();
            return sendDirectly(gallery, files);
          },
    });
  }

  // The two roads treat a mixed choice differently. Of five files with four images, the outbox
  // road takes none and leaves the input as it is, while the direct road sends the four.
  async function upload(gallery: Gallery, files: File[], clearInput: () => void): Promise<void> {
    const images = files.filter(isImage);
    if (!images.length) return host.toast("Выбери изображения", "warn");
    if (list.canQueue()) {
      if (images.length < files.length)
        return host.toast("Выбери только изображения. Выбранные файлы сохранены в форме.", "error");
      // `keep` runs first, so copying has already begun when the slow preparing starts.
      return queue(gallery, keep(gallery, images), clearInput);
    }
    // A local gallery can go only through the outbox, so without the queue it stops here with its
    // input untouched.
    if (isLocalGallery(gallery.id)) return host.toast("Сохранённая галерея недоступна для текущего аккаунта.", "error");
    clearInput();
    return sendDirectly(gallery, images);
  }

  /** With what was chosen in a page that is gone, and under the same keys: what had reached the outbox goes once. */
  async function goOn(): Promise<void> {
    for (const gallery of (list.canQueue() && list.shown()) || []) {
      const left = await kept.left(scopeOf(gallery));
      const photos = left.map(({ file, key, forget }) => ({ chosen: file, clientKey: key, letGo: forget }));
      // Asked after the await, because an upload may have started meanwhile. A gallery that
      // already shows a strip is passed over, and its copies stay where they are.
      if (photos.length && !progress.has(gallery.key)) await queue(gallery, photos);
    }
  }

  async function start(id: string, files: File[], input?: HTMLInputElement): Promise<void> {
    const gallery = list.find(id);
    // Emptying the value also lets the person choose the same file again, for which a browser
    // would otherwise fire no change event.
    const clearInput = () => void (input && Object.assign(input, { value: "" }));
    if (!files.length || refusesInPreview(host)) return clearInput();
    if (!gallery) return host.toast("Аккаунт или галерея изменились. Файлы остаются выбранными.", "error");
    try {
      // The await matters: a returned promise would reject outside this try, and the strip would
      // stay on the card.
      await upload(gallery, files, clearInput);
    } catch (error) {
      viewOf(gallery).show(undefined);
      host.toast(errorMessage(error, "Ошибка"), "error");
    }
  }

  // `progress` is the live map, not a snapshot. A retry runs the function that the strip carries,
  // which goes on with the photos still waiting, and does nothing for a strip without one.
  return { progress, start, goOn, retry: (id: string) => progress.get(list.find(id)?.key ?? "")?.retry?.() };
}
