// The reply box of the photo that is shown.

import type { GalleryReviewPhoto } from "../../../../contracts/galleries";
import type { Host } from "../../../../contracts/host";
import { warnOnFailure } from "../../../../lib/async";
import { newClientKey } from "../../../../lib/net/client-key";
import { onThisClock } from "../../../../lib/net/server-clock";
import { errorMessage } from "../../../../lib/parse";
import { createCommand } from "../../../../lib/screen/command";
import { report } from "../../../../lib/screen/outcome";
import { myUrl, refusesInPreview } from "../../cabinet";
import { galleryCommand } from "../lifecycle";
import { galleryPath } from "../record";
import { createDrafts, type Draft, draftKey } from "./drafts";
import type { Review } from "./record";

export interface Shown {
  review: Review;
  photo: GalleryReviewPhoto;
}

const QUEUED = "Ответ сохранён на устройстве и ожидает подтверждения сервера";

const keyOf = ({ review, photo }: Shown) => draftKey(review.id, photo.id);

/**
 * Connects the reply box to its draft and to the command that sends it. The photo is asked for
 * through shown() on each call, since it can change between paints and while a send is under way.
 */
export function createAnswer(
  host: Host,
  panel: Element | null,
  shown: () => Shown | undefined,
  answered: () => unknown,
) {
  const command = createCommand(host, { failure: "Не удалось отправить ответ" });
  const drafts = createDrafts(host, {
    // A draft can arrive after the user has moved on, so the box is refilled only if it still
    // belongs to that photo.
    changed: (key) => key === filled?.key && fill(key),
    refused(message) {
      host.toast(`Ответ не принят. ${message}`, "error");
      // The next press stands on what is there now.
      void answered();
    },
  });
  let filled: { key: string; box: HTMLTextAreaElement } | undefined;

  function fill(key: string): void {
    if (filled) filled.box.value = drafts.get(key)?.body ?? "";
  }

  /** After every paint. The text changes only with the photo, never under the fingers. */
  function sync(): void {
    const now = shown();
    const box = panel?.querySelector("textarea");
    // Both key and element are compared: a repaint may bring a new textarea for the same photo,
    // and that one has to be filled again.
    if (!now || !box || (filled?.key === keyOf(now) && filled.box === box)) return;
    const key = keyOf(now);
    filled = { key, box };
    // Shows what is in memory at once. If the device holds a stored draft, restore reports it
    // through changed, and the box is filled a second time.
    fill(key);
    if (now.review.capability) warnOnFailure("[galleries] a draft was not read", () => drafts.restore(key));
  }

  function draftOf(now: Shown): Draft | undefined {
    const { capability, offlineState } = now.review;
    const former = drafts.get(keyOf(now));
    // Text that was begun on an earlier state of the review keeps that state. Begun at A with the
    // review now at B, it still stands on A; with an empty or already sent draft, it stands on B.
    const baseline = (former?.body && !former.sent && former.baseline) || offlineState;
    return capability && { body: filled?.box.value ?? "", baseline, expiresAt: onThisClock(capability.expiresAt) };
  }

  async function persistReply(): Promise<void> {
    const now = shown();
    const draft = now && draftOf(now);
    if (!draft) return;
    await drafts
      .put(keyOf(now), draft)
      .catch((error) => host.toast(errorMessage(error, "Черновик не сохранён"), "error"));
  }

  /** The key is in the draft before the command exists, so the same text is not sent twice, also after a reload. */
  async function send(resolved: boolean, control: HTMLElement): Promise<void> {
    const now = shown();
    if (!now || refusesInPreview(host)) return;
    const { review, photo } = now;
    // The earlier command is read here because the draft stored below replaces it.
    const [key, draft, waiting] = [keyOf(now), draftOf(now), drafts.get(keyOf(now))?.sent];
    // While an answer waits, another is turned away, with one exception: a plain reply may be
    // followed by marking the photo as corrected.
    if (waiting && (waiting.resolved || !resolved)) return host.toast(QUEUED, "warn");
    // In that exception the box still holds the text that is already waiting, so the standard
    // wording is sent instead.
    const text = (!waiting && filled?.box.value.trim()) || (resolved ? "Исправлено" : "");
    if (!text) return host.toast("Напиши ответ", "warn");

    const standsOn = { ...review, offlineState: draft?.baseline ?? review.offlineState };
    const offline = galleryCommand("gallery.message", standsOn, review.readPath);
    // Without an offline command or a draft there is no key to remember, and the command is sent
    // without one from here.
    const sent = offline && draft && { key: newClientKey(), resolved };
    // A draft that cannot be stored is no reason to hold the answer back.
    const keep = (next: Draft) => drafts.put(key, next).catch(() => undefined);
    if (sent) await keep({ ...draft, sent });
    const done = resolved ? "Отмечено как исправленное" : "Ответ отправлен";
    const outcome = await command.send({
      path: myUrl(galleryPath(review.id, `/photos/${encodeURIComponent(photo.id)}/messages`)),
      body: { body: text, ...(resolved && { resolved }), ...(offline && { photoId: photo.id }) },
      key: sent?.key,
      control,
      offline,
    });
    if (outcome.kind === "queued") {
      // From here the queue decides: following the key empties the draft on confirmation or frees
      // it after a refusal.
      drafts.follow(key, outcome.key);
      return void report(host, outcome, done, QUEUED);
    }
    // Not queued: the next press stands on the review that is on screen.
    if (sent && drafts.get(key)?.sent === sent) await keep({ ...draft, baseline: undefined, sent: waiting });
    if (!report(host, outcome, done)) return;
    // The user may have gone on to another photo meanwhile, and its text must stay.
    if (filled?.key === key) filled.box.value = "";
    await answered();
  }

  return { sync, persistReply, send };
}
