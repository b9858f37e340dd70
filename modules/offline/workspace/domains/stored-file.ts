/*
 * Builds a small panel of save, open and remove buttons for one file and puts it into a given
 * place. A click goes through run, which performs the matching deed, writes a message to the
 * status line when there is one, and then asks isKept again to decide which buttons show. An
 * opened copy lives as long as its handle: the current one is held in shown, and revoking it takes
 * down the element that displays it.
 */
import type { StoredFileHandle } from "../../../../contracts/stored-files";
import { html } from "../../../../lib/dom/html";
import { paintText } from "../../../../lib/dom/paint";
import { errorMessage } from "../../../../lib/parse";
import { buttonHtml } from "../../../../lib/screen/look/controls";
import type { Desk } from "../desk";

type Deed = "save" | "open" | "remove";

export interface FileTexts {
  /** The buttons, and what is said once each has worked. */
  labels: Record<Deed, string>;
  done: Record<Deed, string>;
  failure: string;
  /** A link in place of the picture, for what the browser cannot show. */
  download(mime: string): { label: string; extension: string };
}

interface FileActions {
  isKept(): Promise<boolean>;
  save(): Promise<unknown>;
  open(): Promise<StoredFileHandle | null>;
  remove(): Promise<unknown>;
}

function viewOf({ mime, url, title }: StoredFileHandle, { download }: FileTexts): HTMLElement {
  const [family, type] = mime.split("/");
  // HEIC and HEIF pictures fall through to the link: "image/heic" splits into "image" and "heic",
  // which the pattern excludes.
  if (family === "image" && !/^hei[cf]/.test(type ?? "")) {
    return Object.assign(document.createElement("img"), { src: url, alt: title });
  }
  if (family === "video" || family === "audio") {
    // Nothing is decoded before the person plays it.
    return Object.assign(document.createElement(family), { src: url, controls: true, preload: "none", title });
  }
  const { label, extension } = download(mime);
  // Only the title is lowercased, so the extension must come in lowercase: with ".pdf", "Scan.PDF"
  // stays as it is and "scan" becomes "scan.pdf".
  const name = title.toLowerCase().endsWith(extension) ? title : title + extension;
  const link = Object.assign(document.createElement("a"), { href: url, download: name, className: "btn" });
  link.textContent = label;
  return link;
}

/** A file that the device may keep: save, open and remove, with the opened copy under the buttons. */
export function addFileControls(place: Element, desk: Desk, texts: FileTexts, files: FileActions): void {
  const box = Object.assign(document.createElement("div"), { className: "stack offline-file" });
  const buttons = (["save", "open", "remove"] as const).map((deed) =>
    buttonHtml({ label: texts.labels[deed], marks: { "data-deed": deed } }),
  );
  box.innerHTML = html`<div class="toolbar">${buttons}</div><p class="note" role="status"></p><div></div>`.markup;
  const view = box.lastElementChild;
  let shown: StoredFileHandle | undefined;

  async function open(): Promise<boolean> {
    const handle = await files.open();
    if (!handle || !view) return false;
    // The desk may have moved on while the file was being opened. Nothing else here holds the new
    // handle yet, so it is revoked on the spot, and the copy in shown is left alone.
    if (!desk.current() || !view.isConnected || !handle.valid()) {
      handle.revoke();
      return false;
    }
    shown?.revoke();
    shown = handle;
    const element = viewOf(handle, texts);
    view.replaceChildren(element);
    // The callback closes over its own element, so a late revoke of an older handle cannot take
    // down a newer view.
    handle.onRevoke(() => {
      if (element instanceof HTMLMediaElement) element.pause();
      element.removeAttribute("src");
      element.remove();
    });
    // Passed without its object, so revoke must not depend on "this". It must also bear repeated
    // calls: remove leaves shown set, and the next open revokes that handle again.
    desk.onRelease(handle.revoke);
    return true;
  }

  const deeds: Record<Deed, () => Promise<boolean>> = {
    // A falsy result from files.save counts as not done, and no message follows.
    save: async () => Boolean(await files.save()),
    open,
    async remove() {
      await files.remove();
      shown?.revoke();
      view?.replaceChildren();
      return true;
    },
  };

  /** A copy can be opened or removed only where there is one. */
  async function offer(): Promise<void> {
    const isKept = await files.isKept().catch(() => false);
    // When kept, save gives true === true and hides while the other two show; when not kept, or
    // when isKept rejects, it is the reverse.
    for (const button of box.querySelectorAll("button")) button.hidden = (button.dataset.deed === "save") === isKept;
  }

  async function run(deed: Deed, button: HTMLButtonElement): Promise<void> {
    const say = (text: string) => desk.current() && paintText(box.querySelector("[role=status]"), text);
    button.disabled = true;
    try {
      if (await deeds[deed]()) say(texts.done[deed]);
    } catch (error) {
      say(errorMessage(error, texts.failure));
    }
    // Reached after a failure too, since the catch above swallows the error.
    button.disabled = false;
    await offer();
  }

  for (const button of box.querySelectorAll("button")) {
    const deed = (["save", "open", "remove"] as const).find((name) => name === button.dataset.deed);
    if (deed) button.addEventListener("click", () => void run(deed, button));
  }
  void offer();
  place.append(box);
}
