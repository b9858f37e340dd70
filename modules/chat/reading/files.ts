/*
 * Turns a message's attachments into markup. attachmentsHtml splits the files into groups in the
 * order they came, then draws a run of photos as one album and passes other files to fileHtml one
 * by one. What `under` returns follows its file, or the whole album in the case of photos.
 */
import type { ChatAttachment } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { isPhoto } from "../view/words";
import { audioHtml } from "./audio";

/**
 * Kilobytes are rounded before the unit is chosen and never fall below 1: 300 bytes give "1 КБ",
 * 1536 kilobytes give "1,5 МБ".
 */
export function sizeText(bytes: number): string {
  const kilobytes = Math.max(1, Math.round(bytes / 1024));
  return kilobytes < 1024 ? `${kilobytes} КБ` : `${(kilobytes / 1024).toFixed(1).replace(".", ",")} МБ`;
}

/** It takes its room before it has loaded, so that nothing moves under the reader's eyes. */
function photoHtml({ id, name, url, width, height }: ChatAttachment, isSingle: boolean): Html {
  // A single photo keeps its proportions between 0.75 and 2.2, so 3000×1000 becomes 2.2. In an
  // album, or without a known size, it is 4:3.
  const shape = isSingle && width && height ? Math.min(Math.max(width / height, 0.75), 2.2) : 4 / 3;
  return html`<button class="tq-photo" type="button" data-key="${id}" data-chat-photo="${id}" aria-label="Открыть фото" style="aspect-ratio:${shape.toFixed(3)}"><img src="${url}" alt="${name}" loading="lazy" decoding="async"></button>`;
}

export function fileHtml(file: ChatAttachment): Html {
  const { id, name, mime, url, size, duration } = file;
  if (mime.startsWith("audio/")) return audioHtml({ url, label: "Голосовое сообщение", id, duration });
  return html`<a class="tq-file" data-key="${id}" href="${url}" download="${name}">${icon("file-text")}<span><b data-i18n-skip>${name || "Вложение"}</b>${size > 0 && html`<span class="note">${sizeText(size)}</span>`}</span></a>`;
}

/** Photos that follow each other make one album. `under` adds what belongs to a single file. */
export function attachmentsHtml(
  files: readonly ChatAttachment[],
  under: (file: ChatAttachment) => readonly (Html | false | undefined)[] = () => [],
): Html {
  const groups: ChatAttachment[][] = [];
  for (const file of files) {
    const last = groups.at(-1);
    // Checking the first is enough, since a photo's group takes in only photos: photo, photo, PDF,
    // photo make three groups.
    if (last?.[0] && isPhoto(last[0]) && isPhoto(file)) last.push(file);
    else groups.push([file]);
  }
  return html`${groups.map((group) => {
    const [first] = group;
    if (!first || !isPhoto(first)) return group.map((file) => html`${fileHtml(file)}${under(file)}`);
    const isSingle = group.length === 1;
    return html`<div class="tq-photo-album${isSingle ? " tq-single" : ""}" data-key="${first.id}">${group.map((photo) => photoHtml(photo, isSingle))}</div>${group.map(under)}`;
  })}`;
}
