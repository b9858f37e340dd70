// The own cabinet's road: each photo goes into the outbox, which sends it also after the page was closed.
import { isStorageFailure } from "../../../../lib/device-database";
import { errorMessage } from "../../../../lib/parse";
import { isGalleryPhoto, prepareForQueue } from "../../../../lib/screen/files/gallery-photo";
import type { UploadView } from "./progress";

export interface ChosenPhoto {
  chosen: File;
  clientKey: string;
  /** Ends the device's copy: the photo is in the outbox, or the person hears that it is not. */
  letGo(): unknown;
}

interface DurableTarget {
  enqueue(file: File, clientKey: string): Promise<unknown>;
  /** The account is the same. Another tab of the cabinet does not end an upload: a check may come between. */
  holds(): boolean;
  finished(): unknown;
  /** For what the device has no room for. */
  sendDirectly?(files: readonly File[]): Promise<void>;
}

async function prepare(chosen: File): Promise<File> {
  // A page that is not served securely can compute no digest, and the outbox takes no photo without one.
  if (!crypto.subtle) throw new Error("Безопасное сохранение недоступно. Файл остаётся выбранным.");
  const file = await prepareForQueue(chosen);
  if (!file) throw new Error("Не удалось прочитать фото. Файл остаётся выбранным.");
  if (!isGalleryPhoto(file)) throw new Error("Не удалось подготовить изображение. Файл остаётся выбранным.");
  return file;
}

export function uploadDurably(view: UploadView, photos: readonly ChosenPhoto[], target: DurableTarget): Promise<void> {
  const total = photos.length;
  let waiting: (ChosenPhoto & { prepared?: File })[] = photos.map((photo) => ({ ...photo }));
  const saved = () => total - waiting.length;
  const show = (text: string, retry?: () => Promise<void>) => view.show({ done: saved(), total, text, retry });

  /** One photo that cannot be kept does not hold back those behind it. */
  async function run(): Promise<void> {
    let problem = "";
    let isFull = false;
    for (const photo of waiting) {
      try {
        show(`Готовлю фото · ${saved() + 1} из ${total}`);
        if (target.holds()) photo.prepared ??= await prepare(photo.chosen);
        if (!photo.prepared || !target.holds())
          throw new Error("Аккаунт изменился. Неотправленные файлы остаются выбранными.");
        await target.enqueue(photo.prepared, photo.clientKey);
        waiting = waiting.filter((each) => each !== photo);
        show(`Сохранено на устройстве · ${saved()} из ${total}`);
      } catch (error) {
        isFull ||= isStorageFailure(error);
        problem ||= errorMessage(error, "Не удалось прочитать фото. Файл остаётся выбранным.");
      }
      photo.letGo();
    }
    if (isFull && navigator.onLine && target.holds() && target.sendDirectly)
      return target.sendDirectly(waiting.map(({ chosen }) => chosen));
    if (problem) {
      show(`Сохранено ${saved()} из ${total}. Остальные файлы остаются выбранными.`, run);
      return view.toast(problem, "error");
    }
    view.show(undefined);
    view.toast(`Фото сохранены на устройстве: ${total}. Отправка продолжится автоматически.`, "success");
    await target.finished();
  }

  return run();
}
