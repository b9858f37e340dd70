/*
 * Keeps a person's own pictures in the browser's store and offers them for attaching again. The
 * whole collection is one record: adding or removing writes it anew, then reads it back and
 * repaints the dialog. The pictures in memory carry object URLs, which are released at each reload
 * and when the view ends.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { newClientKey } from "../../../lib/net/client-key";
import type { Actions } from "../../../lib/screen/actions";
import { chooseFiles, MEGABYTE, sortFiles } from "../../../lib/screen/files/intake";
import type { Composer } from "../writing/composer";
import { fileStore, type StoredRecord } from "./store";

/**
 * Each limit stands with the words shown when a file breaks it; `add` gives the count in the same
 * form.
 */
const LIMITS = {
  types: [["image/png", "image/jpeg", "image/webp", "image/gif"], "Нужна картинка PNG, JPG, WebP или GIF"],
  size: [5 * MEGABYTE, "Картинка больше 5 МБ"],
} as const;
const MOST_PICTURES = 40;

/**
 * The owner is stored beside the files because the key alone doesn't settle whose they are.
 */
interface Pack extends StoredRecord {
  actorId: string;
  files: readonly { id: string; file: File }[];
}

interface OwnPictures {
  /** Reads them anew: another tab may have changed them. */
  load(): Promise<void>;
  html(): Html;
  readonly actions: NonNullable<Actions["click"]>;
}

/** Pictures that a person keeps on this device to send them often. Each goes as a photo. */
export function createOwnPictures(composer: Composer): OwnPictures {
  const { chat, dialog, signal, root } = composer.view;
  const { actor, host, uploads } = chat;
  const key = `custom-${actor.id}`;
  // What the dialog shows. The URLs belong to this list and have to be revoked before it is
  // replaced.
  let pictures: readonly { id: string; file: File; url: string }[] = [];

  function release(): void {
    for (const { url } of pictures) URL.revokeObjectURL(url);
    pictures = [];
  }

  async function load(): Promise<void> {
    const packs = await fileStore.all<Pack>(key);
    release();
    // If the view has ended during the read, no new URLs are made: the release at its end has
    // already run, and nobody would revoke them.
    if (signal.aborted) return;
    // The store is asked by the beginning of a key, so `custom-1` could also bring `custom-12`;
    // the owner decides.
    const files = packs.filter(({ actorId }) => actorId === actor.id).flatMap((pack) => pack.files);
    pictures = files.map(({ id, file }) => ({ id, file, url: URL.createObjectURL(file) }));
    dialog.repaint();
  }

  async function keep(files: Pack["files"]): Promise<void> {
    // Copies only id and file, since an object URL means nothing after a reload.
    const pack: Pack = { key, actorId: actor.id, files: files.map(({ id, file }) => ({ id, file })) };
    await fileStore.put(pack);
    await load();
  }

  async function add(): Promise<void> {
    const chosen = await chooseFiles(LIMITS, root.querySelector("dialog[open]") ?? root);
    // Counted after the choice, with what is kept by then: with 38 pictures two more fit, and the
    // rest is reported.
    const free = MOST_PICTURES - pictures.length;
    const count = [free, `Можно сохранить не больше ${MOST_PICTURES} картинок`] as const;
    const { taken, problems } = sortFiles(chosen, { ...LIMITS, count });
    if (taken.length) await keep([...pictures, ...taken.map((file) => ({ id: newClientKey(), file }))]);
    if (problems.length) host.toast(problems.join(" · "), "error");
  }

  function attach(id: string): void {
    // Place and picture are looked up before the dialog closes. If either is missing, nothing is
    // attached, but the composer still gets the focus.
    const place = composer.place();
    const picture = pictures.find((known) => known.id === id);
    dialog.close();
    if (place && picture) uploads.add(place, [picture.file]);
    composer.focus();
  }

  signal.addEventListener("abort", release);

  return {
    load,
    html: () =>
      html`<div class="tq-own-pictures" role="group" aria-label="Свои картинки">${pictures.map(
        ({ id, url, file }) =>
          html`<div data-key="${id}"><button type="button" data-own-picture="${id}" aria-label="Прикрепить картинку"><img src="${url}" alt="${file.name}"></button>
          <button class="btn btn-icon" type="button" data-own-drop="${id}" aria-label="Убрать">${icon("x")}</button></div>`,
      )}<button class="btn" type="button" data-own-add>${icon("plus")}<span>Своя картинка</span></button></div>`,
    actions: {
      "own-picture": attach,
      "own-drop": (id) => keep(pictures.filter((picture) => picture.id !== id)),
      "own-add": add,
    },
  };
}
