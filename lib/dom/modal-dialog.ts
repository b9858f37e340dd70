/** A dialog that keeps the page behind it out of reach. Browsers of early 2022 throw at that name. */
export const MODAL_DIALOG = CSS.supports("selector(:modal)") ? "dialog:modal" : "dialog[open]";
