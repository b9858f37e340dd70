/*
 * Adds a sticker button to the composer. It opens a dialog with the known stickers and the
 * person's own pictures, and a chosen sticker goes straight to the chat's queue as a message of
 * its own. The typed text is never read or changed on that path.
 */
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { STICKERS, stickerBody, stickerFromBody } from "../../../lib/domain/chat-stickers";
import { createOwnPictures } from "../files/own-pictures";
import type { ComposerAddition } from "../writing/additions";
import type { Composer } from "../writing/composer";
import { NO_SPACE } from "../writing/entries";
import { stickerHtml } from "./drawings";
import "./stickers.css";

/**
 * Each id goes through the same parser that reads message bodies; one that it does not recognise
 * becomes an empty array and drops out of the dialog.
 */
const ALL = Object.keys(STICKERS).flatMap((id) => stickerFromBody(`[[sticker:${id}]]`) ?? []);

/** A press on a sticker sends it at once; the draft stays, but for the message that is being answered. */
export function createStickers(composer: Composer): ComposerAddition {
  const { view } = composer;
  const own = createOwnPictures(composer);

  function send(id: string): void {
    const place = composer.place();
    const sticker = ALL.find((known) => known.id === id);
    if (!place || !sticker) return;
    const { reply } = composer.draft();
    // The place carries the room and, in a discussion, the root of the thread, so the sticker
    // lands where the composer writes.
    const isQueued = view.chat.queue.send({ ...place, reply, body: stickerBody(sticker.id) });
    view.dialog.close();
    // When the queue refuses, the reply stays in the draft for another attempt.
    if (!isQueued) view.notice(NO_SPACE, true);
    else if (reply) composer.change({ reply: null });
  }

  function open(): unknown {
    view.dialog.show({
      title: "Стикеры",
      content: () =>
        html`<div class="tq-stickers">${ALL.map(
          ({ id, label }) =>
            html`<button type="button" data-key="${id}" data-sticker="${id}">${stickerHtml(id)}<span class="note">${label}</span></button>`,
        )}</div>${own.html()}`,
      actions: { click: { sticker: send, ...own.actions } },
    });
    return own.load();
  }

  return {
    ending: ({ isEditing, isRecording, hasVoice }) =>
      !isEditing &&
      !isRecording &&
      !hasVoice &&
      html`<button class="btn btn-quiet btn-icon tq-smile" type="button" aria-label="Стикеры" aria-haspopup="dialog" data-act="stickers">${icon("smile")}</button>`,
    act: (name) => name === "stickers" && open(),
  };
}
