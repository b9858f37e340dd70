// The photos of the post that is being written, as data URLs in their order.
import type { Host } from "../../contracts/host";
import type { PostRecord } from "../../contracts/posts";
import { warnOnFailure } from "../../lib/async";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { HOUR_MS } from "../../lib/durations";
import { globals } from "../../lib/globals";
import { asTexts } from "../../lib/parse";
import { readDataUrl } from "../../lib/screen/files/content";
import { bindFileIntake } from "../../lib/screen/files/intake";
import { shrinkPicture } from "../../lib/screen/files/picture";

const POST_PHOTOS_MAX = 10;
const SIDE = 1600;
const KEPT_MS = 23 * HOUR_MS;

const draftKey = (city: string) => `post-photos:${city}`;

interface PhotoElements {
  postDialog: HTMLElement;
  postShots: HTMLElement;
  postAttach: HTMLButtonElement;
}

async function photoFromFile(file: File): Promise<string | undefined> {
  const small = await shrinkPicture(file, { side: SIDE }).catch(() => undefined);
  return small && readDataUrl(small);
}

export function createPostPhotos(host: Host, { postDialog, postShots, postAttach }: PhotoElements) {
  let photos: string[] = [];
  /** False until every photo of the stored post is here: those that are missing must not be removed by a save. */
  let isComplete = true;
  let isChanged = false;
  /** Photos of the stored post that are still on their way. */
  let awaited = 0;
  let isLocked = false;
  let filling = new AbortController();
  /** Those that the device has kept. A save waits for them. */
  let recalling: Promise<unknown> = Promise.resolve();
  /** Where a new post is written. Its photos are kept on the device: to take the next one a phone may end the page. */
  let newIn: string | undefined;

  const isFull = () => photos.length + awaited >= POST_PHOTOS_MAX;

  function render(): void {
    postShots.hidden = !photos.length;
    postAttach.disabled = isLocked || isFull();
    const shots = photos.map(
      (photo, place) =>
        html`<figure data-key="${place}-${photo.length}"><button type="button" data-post-photo="${place}"><img src="${photo}" alt="фото ${place + 1}"></button>${
          !isLocked &&
          html`<button class="btn btn-icon btn-sm" type="button" aria-label="Убрать" title="Убрать" data-post-photo-del="${place}">${icon("x")}</button>`
        }</figure>`,
    );
    patch(postShots, html`${shots}`);
  }

  function keep(): void {
    const city = newIn;
    if (city === undefined) return;
    warnOnFailure("[posts] a new post's photos could not be kept", () =>
      globalThis.TarkelOfflineOperations?.saveDraft(draftKey(city), photos, Date.now() + KEPT_MS),
    );
  }

  async function recall(city: string): Promise<void> {
    const { signal } = filling;
    const kept = await globalThis.TarkelOfflineOperations?.getDraft(draftKey(city)).catch(() => undefined);
    if (signal.aborted) return;
    newIn = city;
    photos = [...asTexts(kept), ...photos];
    if (!photos.length) return;
    isChanged = true;
    render();
    keep();
  }

  async function add(files: readonly File[]): Promise<void> {
    const { signal } = filling;
    for (const file of files) {
      if (isFull()) {
        host.toast(`Максимум ${POST_PHOTOS_MAX} фото`, "warn");
        break;
      }
      const photo = await photoFromFile(file);
      if (signal.aborted) return;
      if (!photo) host.toast("Не удалось обработать фото", "warn");
      else {
        photos.push(photo);
        isChanged = true;
        render();
        keep();
      }
    }
  }

  const intake = bindFileIntake(host, postDialog, {
    limits: { types: [["image/*"], "К посту можно приложить только фото"] },
    take: add,
    isAllowed: () => !isLocked,
  });

  async function load({ id, photoCount }: PostRecord): Promise<void> {
    const { signal } = filling;
    let arrived = 0;
    for (let place = 0; awaited > 0; place++) {
      const address = `/api/posts/${encodeURIComponent(id)}/photo?i=${place}`;
      const response = await host.transport.request(address, { signal, cache: "no-store" }).catch(() => undefined);
      const photo = response?.ok && (await response.blob().then(readDataUrl, () => undefined));
      if (signal.aborted) return;
      awaited -= 1;
      if (!photo) continue;
      arrived += 1;
      if (!photos.includes(photo)) photos.push(photo);
    }
    isComplete = arrived === photoCount;
    render();
  }

  async function takeBack(own: readonly Blob[]): Promise<void> {
    const { signal } = filling;
    const read = await Promise.all(own.map(readDataUrl));
    if (signal.aborted) return;
    photos = [...new Set([...read, ...photos])];
    render();
  }

  return {
    choose: () => intake.choose(),
    /**
     * For a post, or for a new one. `own` are photos that a refused save was to put in place of the stored ones. These join
     * them where a colleague has changed them meanwhile.
     */
    open(post?: PostRecord, own?: readonly Blob[], areOvertaken = false): void {
      filling.abort();
      newIn = undefined;
      filling = new AbortController();
      const stored = own && !areOvertaken ? 0 : (post?.photoCount ?? 0);
      [photos, isChanged, isComplete] = [[], own !== undefined, !stored];
      awaited = Math.min(stored, POST_PHOTOS_MAX);
      recalling = own ? takeBack(own) : post ? Promise.resolve() : recall(host.city.code());
      render();
      if (post && stored) void load(post);
    },
    close(): void {
      filling.abort();
      if (!photos.length) return;
      photos = [];
      keep();
    },
    lock(locked: boolean): void {
      isLocked = locked;
      render();
    },
    /** Large, where each can be saved. */
    view(i: number): void {
      const typeOf = (photo: string) => /^data:image\/(\w+)/.exec(photo)?.[1] ?? "jpeg";
      const items = photos.map((url, place) => ({ url, name: `фото ${place + 1}.${typeOf(url)}` }));
      void globals.showReceiptGallery({ items, i });
    },
    remove(place: number): void {
      photos = photos.filter((_photo, index) => index !== place);
      isChanged = true;
      render();
      keep();
    },
    isChanged: () => isChanged,
    /** Nothing where the server is to keep the photos that it has. Rejects while the answer would lose some. */
    async forSaving(isNew: boolean): Promise<string[] | undefined> {
      await recalling;
      // A colleague may have added one meanwhile.
      if (!isChanged && !isNew) return undefined;
      if (isComplete || (isNew && !awaited)) return photos;
      throw new Error("Сначала загрузите все фото поста — исходные вложения сохранены");
    },
  };
}
