import { closest } from "./dom";
import { topDialog } from "./modal-dialog";

export const TEXT_FIELD =
  "textarea, [contenteditable]:not([contenteditable=false]), input:not([type=file], [type=checkbox], [type=radio], [type=button], [type=submit])";

/**
 * The pictures of a paste. Spreadsheets and editors copy a picture of the selection beside its text: a text field
 * then takes the text, and there is nothing to attach.
 */
export function pastedPictures(event: ClipboardEvent): File[] {
  const clipboard = event.clipboardData;
  if (!clipboard || (closest(event, TEXT_FIELD) && clipboard.getData("text/plain"))) return [];
  const isPicture = ({ type }: { type: string }) => type.startsWith("image/");
  const pictures = [...clipboard.items].filter(isPicture).flatMap((item) => item.getAsFile() ?? []);
  return pictures.length ? pictures : [...clipboard.files].filter(isPicture);
}

const GENERIC_NAME = /^(?:(?:image|clipboard|blob)(?:\.[a-z0-9]+)?)?$/i;
const EXTENSIONS: Readonly<Record<string, string>> = { "image/jpeg": "jpg", "image/webp": "webp" };

/** Every screenshot is called "image.png"; a list of attachments needs names that tell them apart. */
export function namedScreenshots(pictures: readonly File[], NamedFile = File): File[] {
  const stamp = new Date().toISOString().replace(/[-:]/g, "").replace("T", "-").slice(0, 15);
  return pictures.map((picture, index) => {
    if (!GENERIC_NAME.test(picture.name)) return picture;
    const position = pictures.length > 1 ? `-${index + 1}` : "";
    const name = `screenshot-${stamp}${position}.${EXTENSIONS[picture.type] ?? "png"}`;
    return new NamedFile([picture], name, { type: picture.type });
  });
}

/** For a page without the clipboard's interface, such as one served over plain HTTP. */
function copyBySelection(text: string): boolean {
  const field = Object.assign(document.createElement("textarea"), { value: text, readOnly: true });
  field.style.cssText = "position:fixed;left:-100vw";
  const focused = document.activeElement;
  // Behind a modal dialog nothing can be selected, and the old text would stay.
  (topDialog() ?? document.body).append(field);
  field.select();
  const isCopied = document.activeElement === field && document.execCommand("copy");
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  field.remove();
  return isCopied;
}

/** Answers whether the text is really there. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyBySelection(text);
  }
}
