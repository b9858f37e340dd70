/*
 * Draws the voice recorder of the composer and passes its button presses on to the chat's
 * recordings. It holds no state of its own: each call asks recordings about a draft place, so what
 * is drawn follows the place given. The buttons made by strip and ending carry names that come
 * back through act.
 */
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { audioHtml, audioTime } from "../reading/audio";
import type { ComposerAddition } from "../writing/additions";
import type { Composer } from "../writing/composer";

/** The microphone beside an empty composer, and the recording that waits to be heard. */
export function createVoice(composer: Composer): ComposerAddition {
  const { view } = composer;
  const { recordings, uploads, edits } = view.chat;

  function press(): unknown {
    const place = composer.place();
    const stay = view.stay();
    if (!place) return undefined;
    const isRunning = recordings.runningFor(place) !== undefined;
    // An edit or an upload in this place blocks only the start; a recording that already runs can
    // still be stopped.
    if (!isRunning && (edits.of(place) || uploads.of(place).length))
      return view.notice("Сначала заверши редактирование или загрузку вложения.");
    // The stay is taken at the press, so this check turns false once the view has ended or another
    // stay has begun.
    return recordings.toggle(place, () => !view.signal.aborted && view.stay() === stay);
  }

  return {
    flags() {
      const place = composer.place();
      if (!place) return {};
      const waiting = recordings.of(place);
      return {
        isRecording: recordings.runningFor(place) !== undefined,
        hasVoice: waiting !== undefined,
      };
    },
    strip({ place }) {
      const seconds = recordings.runningFor(place);
      const waiting = recordings.of(place);
      // Compared with undefined, because a recording at 0 seconds is running too. A running
      // recording is shown ahead of one that waits.
      if (seconds !== undefined)
        return html`<div class="tq-recorder"><span class="tq-record-mark"></span><p role="timer"><span>Идёт запись</span> <b>${audioTime(seconds)}</b></p>
          <button class="btn btn-quiet btn-sm" type="button" data-act="voice-discard">Отменить</button></div>`;
      if (!waiting) return false;
      const { id, url, duration } = waiting;
      return html`<div class="tq-recorder" data-key="${id}">${audioHtml({ url, label: "Голосовое сообщение", id, duration })}
        <button class="btn btn-quiet btn-icon" type="button" aria-label="Удалить запись" data-act="voice-discard">${icon("trash")}</button></div>`;
    },
    ending({ isRecording, isEditing, hasContent }) {
      // While recording, the button stays whatever the composer holds, since it is the one that
      // stops it.
      if (!isRecording && (isEditing || hasContent)) return false;
      return html`<button class="btn btn-icon tq-voice" type="button" data-act="voice" aria-label="${
        isRecording ? "Остановить запись" : "Записать голосовое сообщение"
      }"${recordings.isAsking() && html` disabled`}>${icon(isRecording ? "square" : "mic")}</button>`;
    },
    act(name) {
      const place = composer.place();
      if (name === "voice") return press();
      // One action serves both the cancel button of a running recording and the bin of a waiting
      // one.
      return name === "voice-discard" && place ? recordings.discard(place) : undefined;
    },
  };
}
