/** A dialog that keeps the page behind it out of reach. Browsers of early 2022 throw at that name. */
export const MODAL_DIALOG = CSS.supports("selector(:modal)") ? "dialog:modal" : "dialog[open]";

/** The one over all others. It has the focus, wherever it stands in the page. */
export function topDialog(): Element | undefined {
  return document.activeElement?.closest(MODAL_DIALOG) ?? [...document.querySelectorAll(MODAL_DIALOG)].at(-1);
}
