import { closest } from "./dom";

const TEXT_FIELD =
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
