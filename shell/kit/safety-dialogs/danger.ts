/*
 * Asks why a sensitive change is made and answers the typed reason with an optional picture or PDF
 * as proof, or null when cancelled. askDangerAction lets openForm show the form first, since
 * collectProof and the submit handler look their elements up in it. Files are read in the
 * background while the person types; submitting waits for the reading, then hands reason and proof
 * to deliver. The question's abort signal ends the listeners on the dialog, which later questions
 * use again.
 */
import type { DangerDecision, DangerOptions, DangerProof } from "../../../contracts/dialogs";
import type { Html } from "../../../contracts/html";
import { pastedPictures } from "../../../lib/dom/clipboard";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { SHORTEST_REASON } from "../../../lib/domain/reasons";
import { later } from "../../../lib/net/later";
import { readDataUrl } from "../../../lib/screen/files/content";
import { flawOf, PROOF_LIMITS } from "../../../lib/screen/files/intake";
import { showToast } from "../../toast/toast";
import { ownDialog } from "./modal";
import { fieldOf, openForm, typedText } from "./question";

const refuse = (message: string) => showToast(message, "error");

const PROOF = html`<div class="danger-action-proof">
  <input type="file" accept="${PROOF_LIMITS.types[0].join()},.png,.jpg,.jpeg,.pdf" hidden>
  <button class="app-prompt-cancel danger-proof-pick btn btn-sm" type="button">${icon("paperclip")}Скрин или PDF</button>
  <span class="danger-proof-name" role="status">Можно вставить скрин из буфера</span>
</div>`;

/**
 * Some classes and data-dialog-cancel are hooks: openForm and deliver find the title, the text and
 * the cancel button by them, and typedText finds the field.
 */
function dangerForm({ title, detail, placeholder, okText, tone, takesProof = true }: DangerOptions): Html {
  const neutral = tone === "neutral";
  return html`<form class="app-prompt-form danger-action-form dialog-body">
    <div class="danger-action-head">
      <span class="danger-action-icon">${neutral ? icon("message-square-text") : icon("shield-alert")}</span>
      <div>
        <small>${neutral ? "Разбор события" : "Контроль честности"}</small>
        <h2 class="app-prompt-title title">${title || "Подтверди изменение"}</h2>
      </div>
    </div>
    <p class="danger-action-copy dialog-text">${detail || "Причина сохранится в истории изменений."}</p>
    <label class="field">
      <span class="app-prompt-label field-label">Причина <span class="muted">обязательно</span></span>
      <textarea class="app-prompt-input input" rows="3" maxlength="1000"
        placeholder="${placeholder || "Что произошло и почему это нужно изменить?"}"></textarea>
    </label>
    ${takesProof && PROOF}
    <div class="app-prompt-acts actions">
      <button class="app-prompt-cancel danger-cancel btn" type="button" data-dialog-cancel>Отмена</button>
      <button class="app-prompt-ok btn ${neutral ? "btn-main" : "is-danger"}" type="submit">${okText || "Подтвердить"}</button>
    </div>
  </form>`;
}

/** A phone's photo of 12 MB would hold up the sum that it explains, and on a slow line keep it from ever arriving. */
const shrinkReceipt = later(() => import("../../../lib/screen/files/receipt-photo"), "shrinkReceipt");

/**
 * Takes chosen and pasted files; answers the proof attached by then, or nothing when a file that was still being read turns
 * out to be unreadable. A refused file leaves the earlier one.
 */
function collectProof(dialog: HTMLDialogElement, signal: AbortSignal): () => Promise<DangerProof | null | undefined> {
  const chooser = dialog.querySelector<HTMLInputElement>("input[type=file]");
  const note = dialog.querySelector(".danger-proof-name");
  let proof: DangerProof | null = null;
  // The file taken last. A slower read of an earlier one compares itself with it and gives up.
  let newest: File | undefined;
  /** Answers whether the file could be read. */
  let reading: Promise<boolean> | undefined;

  async function read(chosen: File): Promise<boolean> {
    newest = chosen;
    // A file that cannot be shrunk is attached as it was chosen.
    const file = await shrinkReceipt(chosen).catch(() => chosen);
    const data = await readDataUrl(file).catch(() => undefined);
    // A replaced file answers true, not false: the waiting submit then goes round its loop again
    // and waits for the file that took its place.
    if (chosen !== newest) return true;
    reading = undefined;
    // The question is over by now, so a failed read is not reported to anyone.
    if (signal.aborted) return true;
    if (!data) {
      refuse("Не удалось прочитать файл");
      return false;
    }
    // A pasted picture may come without a name.
    proof = { name: file.name || "скрин.png", data };
    note?.replaceChildren(`Прикреплено: ${proof.name}`);
    return true;
  }

  function take(file: File): void {
    const flaw = flawOf(file, PROOF_LIMITS);
    if (flaw) refuse(flaw);
    else reading = read(file);
  }

  function takePasted(event: ClipboardEvent): void {
    const [picture] = pastedPictures(event);
    // A paste that yields no picture goes on to the text field as usual.
    if (!picture) return;
    event.preventDefault();
    event.stopPropagation();
    take(picture);
  }

  // The dialog outlives the question, so this listener needs the signal; the two below sit on
  // elements that go away with the form.
  dialog.addEventListener("paste", takePasted, { signal });
  dialog.querySelector(".danger-proof-pick")?.addEventListener("click", () => chooser?.click());
  chooser?.addEventListener("change", () => {
    const file = chooser.files?.[0];
    if (file) take(file);
    // Otherwise choosing the same file again would report no change.
    chooser.value = "";
  });
  return async () => {
    // Another file may be chosen during the wait.
    while (reading) if (!(await reading)) return undefined;
    return proof;
  };
}

export function askDangerAction(options: DangerOptions = {}): Promise<DangerDecision | null> {
  const dialog = ownDialog("dangerActionDialog");
  dialog.className = "app-prompt-dialog danger-action-dialog dialog dialog-wide";
  dialog.classList.toggle("is-neutral", options.tone === "neutral");
  const { answer, deliver, signal } = openForm<DangerDecision>(dialog, dangerForm(options));
  const attachedProof = options.takesProof === false ? async () => null : collectProof(dialog, signal);
  const button = dialog.querySelector("[type=submit]");

  async function submit(): Promise<void> {
    // aria-busy is the lock as well as the sign: a second press during the wait for the file or
    // for `send` is dropped.
    if (button?.ariaBusy === "true") return;
    // Read before the wait, so what is sent is the text that stood there at the press.
    const reason = typedText(dialog);
    if (reason.length < SHORTEST_REASON) {
      refuse("Укажи причину изменения");
      fieldOf(dialog)?.focus();
      return;
    }
    button?.setAttribute("aria-busy", "true");
    try {
      const proof = await attachedProof();
      // Sent without the photo that explains it, the change could not get one any more.
      if (proof === undefined || signal.aborted) return;
      await deliver({ reason, proof }, options.send);
    } finally {
      // The early return passes here too, so the reason can be submitted again after a file has
      // failed.
      button?.removeAttribute("aria-busy");
    }
  }

  dialog.addEventListener("submit", submit, { signal });
  return answer;
}
