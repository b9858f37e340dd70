// Chooses the road of an upload, and holds the strip of each card.
import type { Host } from "../../../../contracts/host";
import { sleep } from "../../../../lib/async";
import { isLocalGallery } from "../../../../lib/domain/own-writes";
import { sendJson, UPLOAD_LIMIT_MS } from "../../../../lib/net/api";
import { errorMessage } from "../../../../lib/parse";
import { isImage } from "../../../../lib/screen/files/gallery-photo";
import { myUrl, refusesInPreview } from "../../cabinet";
import { type GalleryList, ownOutbox } from "../list";
import { type Gallery, galleryPath } from "../record";
import { uploadDirectly } from "./direct";
import { uploadDurably } from "./durable";
import type { Progress, UploadView } from "./progress";

export function createGalleryUploads(host: Host, list: GalleryList, repaint: () => void) {
  /** By the gallery's key. */
  const progress = new Map<string, Progress>();

  function viewOf({ key }: Gallery): UploadView {
    function show(next: Progress | undefined): void {
      if (next) progress.set(key, next);
      else progress.delete(key);
      repaint();
    }
    return { show, toast: host.toast };
  }

  async function upload(gallery: Gallery, files: File[], clearInput: () => void): Promise<void> {
    const { id } = gallery;
    const images = files.filter(isImage);
    const outbox = list.canQueue() ? ownOutbox() : undefined;
    function sendDirectly(chosen: readonly File[]): Promise<void> {
      clearInput();
      const path = myUrl(galleryPath(id, "/photos"));
      return uploadDirectly(viewOf(gallery), chosen, {
        post: (photos) => sendJson(host.transport, "POST", path, { photos }, UPLOAD_LIMIT_MS),
        sleep,
        changed: () => list.read.reload(),
      });
    }
    if (!images.length) return host.toast("Выбери изображения", "warn");
    if (outbox) {
      if (images.length < files.length)
        return host.toast("Выбери только изображения. Выбранные файлы сохранены в форме.", "error");
      return uploadDurably(viewOf(gallery), images, {
        holds: outbox.accessFence().holds,
        enqueue: (file, clientKey) =>
          outbox.enqueueOwn("gallery-photo", { galleryId: id, file, filename: file.name, clientKey }),
        finished: clearInput,
        sendDirectly: isLocalGallery(id) ? undefined : sendDirectly,
      });
    }
    if (isLocalGallery(id)) return host.toast("Сохранённая галерея недоступна для текущего аккаунта.", "error");
    return sendDirectly(images);
  }

  async function start(id: string, files: File[], input?: HTMLInputElement): Promise<void> {
    const gallery = list.find(id);
    const clearInput = () => void (input && Object.assign(input, { value: "" }));
    if (!files.length || refusesInPreview(host)) return clearInput();
    if (!gallery) return host.toast("Аккаунт или галерея изменились. Файлы остаются выбранными.", "error");
    try {
      await upload(gallery, files, clearInput);
    } catch (error) {
      viewOf(gallery).show(undefined);
      host.toast(errorMessage(error, "Ошибка"), "error");
    }
  }

  return { progress, start, retry: (id: string) => progress.get(list.find(id)?.key ?? "")?.retry?.() };
}
