// The copies of a lesson's files that this device may keep. Their store checks each one at every use.
import type { AcademyLesson } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import type { LessonMediaFile, LessonMediaManifest, StoredFileHandle } from "../../../contracts/stored-files";
import { html, typed } from "../../../lib/dom/html";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { buttonHtml } from "../../../lib/screen/look/controls";

/**
 * A longer list gets no panels at all, not its first sixteen.
 */
const MOST_FILES = 16;

export type CopyAction = "save" | "open" | "remove";

type Copied = Pick<AcademyLesson, "mediaOffline" | "mediaExternalOffline">;

/** Files with a copy on this device, as it was found when their lesson came. */
const kept = new WeakMap<LessonMediaManifest, Set<string>>();

/** The panels are drawn with the store in the page; a lesson without files needs none. */
export async function loadCopyStore(lesson: Partial<AcademyLesson>): Promise<void> {
  const { mediaOffline, mediaExternalOffline, externalMedia } = lesson;
  // A lesson with nothing but external media still goes on: the store is told of it, though there
  // is no list to look through.
  if (!mediaOffline && !mediaExternalOffline && !externalMedia?.length) return;
  // A store that can't be loaded counts as none. The lesson waits for this function, so an error
  // let through here would keep the lesson itself from opening.
  const store = await globals.academyMediaOffline().catch(() => undefined);
  store?.observeLesson(lesson);
  for (const manifest of [mediaOffline, mediaExternalOffline]) {
    if (!manifest || !store) continue;
    // Each file gives its key in a list or an empty list, and flat() joins them: with a copy of
    // "b" but not of "a", [[], ["b"]] becomes the set of "b". A check that fails counts as no
    // copy.
    const found = (manifest.files ?? []).map(async ({ key }) =>
      (await store.has(manifest, key).catch(() => false)) ? [key] : [],
    );
    // The key is the manifest object itself, so the panels find these entries only when drawn from
    // the very object that was looked through here.
    kept.set(manifest, new Set((await Promise.all(found)).flat()));
  }
}

/**
 * Sizes are rounded up to whole units: 2000 bytes are shown as 2 КБ.
 */
function fileHtml({ key, title, bytes }: LessonMediaFile, source: "local" | "external", isKept: boolean): Html {
  // All three buttons are drawn, and the state decides which are hidden. With a copy kept, "save"
  // gives true === true and is hidden, while "open" and "remove" give false === true and stay
  // visible.
  const button = (action: CopyAction, label: string) =>
    buttonHtml({
      label,
      isSmall: true,
      marks: { [`data-acad-media-${action}`]: key, hidden: (action === "save") === isKept },
    });
  return html`<div class="acad-copy" data-acad-media-source="${source}">
    <p><b>${typed(title)}</b><span class="amount">${` · ${Math.ceil(bytes / 1024)} КБ`}</span></p>
    <div class="toolbar">${button("save", "Сохранить на устройство")}${button("open", "Открыть сохранённое")}${button("remove", "Удалить копию")}</div>
    <p class="caption" role="status" data-acad-media-status></p>
    <div data-acad-media-viewer></div>
  </div>`;
}

function manifestHtml(manifest: LessonMediaManifest | undefined): Html | undefined {
  if (!manifest?.files?.length) return undefined;
  // Markup is built without waiting, so the store is read straight from the page; loadCopyStore
  // must have finished by then.
  const store = globalThis.TarkelAcademyMediaOffline;
  const isExternal = manifest.protocol === "external-1";
  // The check matters for its error alone: a list that the store does not accept gives way to a
  // request to open the lesson online. Without a store nothing is checked, and the panels are
  // drawn all the same.
  try {
    if (isExternal) store?.externalManifest(manifest);
    else store?.manifest(manifest);
  } catch {
    return html`<p class="acad-copy" role="status">Откройте урок с интернетом, чтобы подтвердить срок и версию сохранённых файлов.</p>`;
  }
  if (manifest.files.length > MOST_FILES) return undefined;
  return html`${manifest.files.map((file) => fileHtml(file, isExternal ? "external" : "local", kept.get(manifest)?.has(file.key) === true))}`;
}

export function academyMediaOfflineHtml({ mediaOffline, mediaExternalOffline }: Copied): Html | undefined {
  const panels = [mediaOffline, mediaExternalOffline].flatMap((manifest) => manifestHtml(manifest) ?? []);
  return panels.length ? html`<div class="panel list">${panels}</div>` : undefined;
}

/**
 * The type picks the element: image/png becomes a picture, audio/mpeg a player, and whatever is
 * left a PDF to download. A title without the ending gets it, so "Памятка" is saved as
 * "Памятка.pdf".
 */
function viewerOf({ url, mime, title }: StoredFileHandle): HTMLElement {
  if (mime.startsWith("image/")) return Object.assign(new Image(), { src: url, alt: title });
  if (/^(video|audio)\//.test(mime)) {
    const player = document.createElement(mime.startsWith("video/") ? "video" : "audio");
    return Object.assign(player, { src: url, controls: true, preload: "none" });
  }
  const download = title.toLowerCase().endsWith(".pdf") ? title : `${title}.pdf`;
  const link = Object.assign(document.createElement("a"), { href: url, download, className: "btn" });
  link.textContent = "Скачать сохранённый PDF";
  return link;
}

function show(copy: StoredFileHandle, viewer: HTMLElement): boolean {
  // Opening takes time, and the copy may have lapsed or the panel been repainted by then. The
  // handle is given back here because nothing on the page will use it, and false keeps the caller
  // from reporting success.
  if (!copy.valid() || !viewer.isConnected) {
    copy.revoke();
    return false;
  }
  const content = viewerOf(copy);
  viewer.replaceChildren(content);
  copy.onRevoke(() => {
    // A player may go on with what it has loaded, so it is stopped and loses its address as well.
    if (content instanceof HTMLMediaElement) {
      content.pause();
      content.removeAttribute("src");
    }
    // Another copy may have been opened in this place since; the notice must not wipe that one.
    if (content.parentElement === viewer) viewer.textContent = "Просмотр местной копии закрыт.";
  });
  return true;
}

/** A copy can be opened or removed only where there is one. */
function offer(panel: HTMLElement, manifest: LessonMediaManifest | undefined, key: string, isKept: boolean): void {
  for (const button of panel.querySelectorAll("button"))
    button.hidden = (button.dataset.acadMediaSave !== undefined) === isKept;
  if (!manifest) return;
  const files = kept.get(manifest) ?? new Set();
  // The set is kept in step with the buttons, because the lesson can be painted again without
  // asking the store.
  if (isKept) files.add(key);
  else files.delete(key);
  kept.set(manifest, files);
}

/** What a button of a panel does. The panel tells which of the lesson's two lists its file is in. */
export async function academyMediaControl(
  lesson: Copied | undefined,
  key: string,
  action: CopyAction,
  button: HTMLElement,
): Promise<void> {
  const panel = button.closest<HTMLElement>("[data-acad-media-source]");
  const status = panel?.querySelector<HTMLElement>("[data-acad-media-status]");
  const viewer = panel?.querySelector<HTMLElement>("[data-acad-media-viewer]");
  if (!panel || !status || !viewer) return;
  const manifest = panel.dataset.acadMediaSource === "external" ? lesson?.mediaExternalOffline : lesson?.mediaOffline;
  button.toggleAttribute("disabled", true);
  try {
    const store = await globals.academyMediaOffline().catch(() => undefined);
    // Thrown inside the try, so that it ends up in the panel's status line like any other failure.
    if (!store) throw new Error("Сохранение медиа недоступно. Откройте урок с интернетом.");
    if (action === "save") {
      await store.save(manifest, key);
      // Reached after a successful save; when saving fails, the buttons stay as they were.
      offer(panel, manifest, key, true);
      status.textContent = "Файл сохранён на устройстве для этой версии урока.";
    } else if (action === "remove") {
      await store.remove(manifest, key);
      offer(panel, manifest, key, false);
      viewer.replaceChildren();
      status.textContent = "Местная копия удалена.";
    } else if (show(await store.open(manifest, key), viewer)) {
      status.textContent = "Открыта проверенная копия с устройства.";
    }
  } catch (error) {
    status.textContent = errorMessage(error, "Ошибка");
  } finally {
    // Runs after success and failure alike, so the button can be pressed again.
    button.toggleAttribute("disabled", false);
  }
}
