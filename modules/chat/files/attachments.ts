/*
 * Shows the files of the message being written in one strip, those already uploaded and those
 * still on their way, and carries out the buttons on them. Ready files live in the draft and
 * unfinished jobs in the chat's uploads; both are read afresh for each strip and merged by the
 * order kept in the draft, so no copy is held here. A button's name carries the action and its
 * value, which `act` splits and looks up in a table.
 */
import type { ChatAttachment } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { chooseFiles } from "../../../lib/screen/files/intake";
import { sizeText } from "../reading/files";
import { isPhoto } from "../view/words";
import type { ComposerAddition } from "../writing/additions";
import type { Composer } from "../writing/composer";
import { inOrder, type UploadJob } from "./uploads";
import "./files.css";

/**
 * The strip tells the two apart by the `file` property, so an attachment must not gain one of that
 * name.
 */
type TrayItem = ChatAttachment | UploadJob;

function thumbHtml(address: string): Html {
  return address ? html`<img src="${address}" alt="">` : html`<span>${icon("file-text")}</span>`;
}

/**
 * A pause is named before an error, and an error before the progress.
 */
function stateOf({ isBusy, isPaused, error }: UploadJob): string {
  if (isPaused) return "Загрузка на паузе";
  return error || (isBusy ? "Загружается…" : "Ожидает отправки");
}

function jobHtml(job: UploadJob): Html {
  const { id, file, isBusy, isPaused, error, previewUrl } = job;
  // A failed job gets the same button as a paused one, to go on rather than to pause; both send
  // `upload-toggle`.
  const [name, label] = isPaused || error ? ["rotate-cw", "Продолжить загрузку"] : ["pause", "Приостановить загрузку"];
  return html`<li class="is-waiting" data-key="${id}">${thumbHtml(previewUrl)}
    <p><b data-i18n-skip>${file.name}</b><span class="${error ? "tone-bad" : "note"}">${stateOf(job)}</span>${
      isBusy && html`<span class="bar bar-thin tq-upload-bar" role="progressbar" aria-label="Загружается…"></span>`
    }</p>
    <button class="btn btn-quiet btn-icon" type="button" aria-label="${label}" data-act="upload-toggle ${id}">${icon(name)}</button>
    <button class="btn btn-quiet btn-icon" type="button" aria-label="Убрать" data-act="upload-drop ${id}">${icon("x")}</button></li>`;
}

/**
 * Only a photo is shown by its own address; any other file gets the icon. The first in the strip
 * has nothing to move ahead of, so it lacks that button.
 */
function readyHtml(file: ChatAttachment, isFirst: boolean): Html {
  const { id, name, size, url } = file;
  return html`<li data-key="${id}">${thumbHtml(isPhoto(file) ? url : "")}
    <p><b data-i18n-skip>${name}</b><span class="note">${sizeText(size)}</span></p>
    ${!isFirst && html`<button class="btn btn-quiet btn-icon" type="button" aria-label="Поставить раньше" data-act="upload-earlier ${id}">${icon("arrow-up")}</button>`}
    <button class="btn btn-quiet btn-icon" type="button" aria-label="Убрать" data-act="upload-drop ${id}">${icon("x")}</button></li>`;
}

function modeHtml(sendMode: "album" | "separate"): Html {
  // `aria-pressed` needs the word "false" as well as "true", hence the conversion to a string.
  const choice = (mode: string, label: string) =>
    html`<button type="button" aria-pressed="${String(mode === sendMode)}" data-act="send-mode ${mode}">${label}</button>`;
  return html`<div class="segments" role="group" aria-label="Как отправить файлы">${choice("album", "Одним сообщением")}${choice("separate", "По отдельности")}</div>`;
}

/** The files of a message: chosen with the paper clip, pasted or dropped, and those that are still on their way. */
export function createAttachments(composer: Composer): ComposerAddition {
  const { view, draft, change } = composer;
  const { uploads } = view.chat;

  function jobs(): readonly UploadJob[] {
    const place = composer.place();
    return place ? uploads.of(place) : [];
  }

  function items(): TrayItem[] {
    return inOrder<TrayItem>([...draft().uploads, ...jobs()], draft().uploadOrder);
  }

  // The order covers the whole strip, jobs included, while the ready files are also rearranged in
  // the draft itself, so the two agree.
  function reorder(ids: readonly string[]): void {
    change({ uploadOrder: ids, uploads: inOrder(draft().uploads, ids) });
  }

  function moveEarlier(id: string): void {
    const ids = items().map((item) => item.id);
    const at = ids.indexOf(id);
    // Swaps the file with its neighbour: for a, b, c and the id c, `at` is 2 and the result is a,
    // c, b. The first file, and an id not found at -1, change nothing.
    if (at > 0) reorder([...ids.slice(0, at - 1), id, ids[at - 1] ?? "", ...ids.slice(at + 1)]);
  }

  // Both kinds of file have the same button for removal, so the id is taken out of the jobs, the
  // ready files and the order alike.
  function drop(id: string): void {
    uploads.drop(id);
    const { uploads: ready, uploadOrder } = draft();
    change({ uploads: ready.filter((file) => file.id !== id), uploadOrder: uploadOrder.filter((each) => each !== id) });
  }

  async function choose(): Promise<void> {
    // Taken before the wait: the files go to the conversation in which the choice was begun, even
    // if another is open by the time it ends.
    const place = composer.place();
    const files = await chooseFiles({}, view.root);
    if (place && !view.chat.signal.aborted) uploads.add(place, files);
  }

  const ACTS: Readonly<Record<string, (value: string) => unknown>> = {
    "upload-toggle": uploads.toggle,
    "upload-drop": drop,
    "upload-earlier": moveEarlier,
    "send-mode": (mode) => change({ sendMode: mode === "separate" ? "separate" : "album" }),
  };

  return {
    // Paused and failed jobs count too, as long as they are listed for this place.
    flags: () => ({ isUploading: jobs().length > 0 }),
    // While a sent message is being edited the strip is hidden, but the draft keeps its files. The
    // choice between one message and several appears from two files on.
    strip({ isEditing, draft: { sendMode } }) {
      const shown = isEditing ? [] : items();
      if (!shown.length) return false;
      return html`<ul class="tq-uploads" aria-label="Вложения">${shown.map((item, index) =>
        "file" in item ? jobHtml(item) : readyHtml(item, index === 0),
      )}</ul>${shown.length > 1 && modeHtml(sendMode)}`;
    },
    menu: () => [{ label: "Фото или файл", icon: "image", run: choose }],
    // "upload-drop 7" becomes the action `upload-drop` with the value 7, so an id must not contain
    // a space. A name without a value passes an empty one, and a name outside the table does
    // nothing.
    act(name) {
      const [act = "", value = ""] = name.split(" ");
      return ACTS[act]?.(value);
    },
  };
}
