// The client's link with its QR code.
import type { Host } from "../../../contracts/host";
import { copyText } from "../../../lib/dom/clipboard";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { createModal } from "../../../lib/screen/modal";

/**
 * Wires the buttons once and returns the function that opens the dialog. The address lives in the
 * input field and the title in shownTitle; both buttons read them when pressed, so they act on the
 * gallery opened last.
 */
export function createShareDialog(host: Host) {
  const elements = findElements({
    galleryShareDialog: "dialog",
    galleryShareTitle: "h2",
    galleryShareUrl: "input",
    galleryQrCanvas: "canvas",
    galleryCopyBtn: "button",
    galleryNativeShareBtn: "button",
  });
  const { galleryShareUrl: field } = elements;
  const modal = createModal(host, elements.galleryShareDialog);
  let shownTitle = "";

  // When the clipboard cannot be used, the address is left selected and the second text asks the
  // user to copy it by hand.
  async function copy(success: string, byHand: string): Promise<void> {
    if (await copyText(field.value)) return host.toast(success, "success");
    field.select();
    host.toast(byHand, "warn");
  }

  async function shareCurrentGallery(): Promise<void> {
    try {
      await navigator.share({
        title: shownTitle || "Фотографии Tarkel",
        text: "Твои фотографии готовы",
        url: field.value,
      });
    } catch (error) {
      // Also where the platform has no share sheet.
      const isCancelled = error instanceof Error && error.name === "AbortError";
      // Closing the share sheet is the user's own choice and has no consequence; any other failure
      // falls back to copying the link.
      if (!isCancelled) await copy("Ссылка скопирована — отправь клиенту", "Скопируй ссылку вручную");
    }
  }

  const { signal } = host;
  elements.galleryCopyBtn.addEventListener("click", () => copy("Ссылка скопирована", "Скопируй вручную"), { signal });
  elements.galleryNativeShareBtn.addEventListener("click", shareCurrentGallery, { signal });

  // The title and address are set before the dialog opens, so no button can send the former
  // gallery's link. The dialog does not wait for the QR code; the returned promise does.
  return function openGalleryShare(token: string, title: string): Promise<void> {
    shownTitle = title;
    field.value = `${location.origin}/g/${token}`;
    paint(elements.galleryShareTitle, title ? typed(`«${title}»`) : html`Ссылка для клиента`);
    modal.open();
    return globals.renderQrToCanvas(elements.galleryQrCanvas, field.value);
  };
}
