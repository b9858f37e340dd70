/*
 * Brings pasted files to the screens that take them. `configurePasting` gives the clipboard module
 * its access to the page, the state and the upload handlers, and the published
 * `bindClipboardScreenshotUploads` has it listen once the late page is there. Until then
 * `keepEarlyPaste` holds on to pasted files and dispatches the paste anew afterwards, which relies
 * on the order of the callbacks on `latePage`.
 */
import { callGlobal } from "../../lib/bridge";
import { expose, globals } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { state } from "../state";

/** Looked up at the moment of the paste, so that a screen which loads later is still reached. */
function screenHandler(name: string): (...args: unknown[]) => void {
  return (...args) => void callGlobal(name, ...args);
}

function setAddonProductPhoto(file: File): void {
  // Looked up at each paste, since the product editor may arrive later; until it does, the person
  // is asked to try again.
  const setPhoto = globals.frontendApiFunction("TarkelAddonProducts", "setAddonProductPhoto");
  if (setPhoto) setPhoto(file);
  else globals.showToast("Редактор товара ещё загружается. Повтори через секунду.", "warn");
}

export function configurePasting(): void {
  globalThis.TarkelClipboardUploads?.configure({
    getDocument: () => document,
    // Called anew by the module whenever it needs the state, so the four fields are those of that
    // moment and not of the start.
    getState: () => {
      const { route, portalMode, portalTab, _shipHoverDate: shipHoverDate } = state;
      return { route, portalMode, portalTab, shipHoverDate };
    },
    getElements: () => ({
      addonProductForm: document.getElementById("addonProductForm"),
      addonProductPhoto: document.querySelector<HTMLInputElement>("#addonProductPhoto"),
    }),
    getFileConstructor: () => File,
    getDataTransferConstructor: () => DataTransfer,
    getEventConstructor: () => Event,
    // Only a literal `true` permits it. An `undefined`, as from a handler that returns nothing,
    // counts as a no.
    canAttachShipmentReceipt: () => callGlobal("canAttachReceipt") === true,
    taskAttachFromInput: screenHandler("tskAttachFromInput"),
    taskAddShots: screenHandler("tskAddShots"),
    taskAttachFilesToTask: screenHandler("tskAttachFilesToTask"),
    bugReportAddFiles: screenHandler("bugReportAddFiles"),
    postAddFiles: screenHandler("postAddFiles"),
    finbUploadFiles: screenHandler("finbUploadFiles"),
    uploadExpenseReceiptFile: screenHandler("uploadExpenseReceiptFile"),
    invAuditPhotosUpload: screenHandler("invAuditPhotosUpload"),
    handleAvatarFile: screenHandler("handleAvatarFile"),
    uploadGalleryPhotos: screenHandler("uploadGalleryPhotos"),
    resizeEmployeeAvatar: screenHandler("resizeEmployeeAvatar"),
    setAddonProductPhoto,
  });
}

/** A clipboard can be read only at the moment of the paste. What comes before the part that places it is pasted again then. */
function keepEarlyPaste({ target, clipboardData, defaultPrevented }: ClipboardEvent): void {
  // The files are copied out at once, because the event's clipboard data can no longer be read
  // when its dispatch is over.
  const files = [...(clipboardData?.files ?? [])];
  // A paste that carries text is left to the browser even if files come with it, and so is one
  // that another listener has already handled.
  if (!files.length || defaultPrevented || clipboardData?.getData("text/plain")) return;
  void latePage.then(() => {
    const again = new DataTransfer();
    for (const file of files) again.items.add(file);
    // It has to bubble to reach listeners on the document from the element where the paste was
    // made.
    target?.dispatchEvent(new ClipboardEvent("paste", { clipboardData: again, bubbles: true, cancelable: true }));
  });
}

expose({
  bindClipboardScreenshotUploads() {
    document.addEventListener("paste", keepEarlyPaste);
    // This callback is registered before an early paste can add its own, so it runs first. By the
    // time a kept paste is dispatched again, the early listener is gone and the module is bound;
    // otherwise `keepEarlyPaste` would catch its own event.
    void latePage.then(() => {
      document.removeEventListener("paste", keepEarlyPaste);
      globalThis.TarkelClipboardUploads?.bind();
    });
  },
});
