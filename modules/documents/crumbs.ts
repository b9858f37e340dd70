import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { chipHtml } from "../../lib/screen/look/controls";
import { cityChipHtml, type Look } from "./cards";

/** From the root to the open folder, and who sees what is put there. Nothing at the root. */
export function crumbsHtml(look: Look): Html {
  const { listing, view } = look;
  if (!view.folder) return html``;
  const path = (listing?.breadcrumb ?? []).map(({ id, name }) => {
    const step =
      id === view.folder
        ? html`<span aria-current="page" data-i18n-skip>${name}</span>`
        : html`<button type="button" data-docs-go="${id}" data-i18n-skip>${name}</button>`;
    return html`${icon("chevron-right")}${step}`;
  });
  return html`<button type="button" data-docs-go="">${icon("hard-drive")}Диск</button>${path}
    ${listing?.folder && (listing.folder.city ? cityChipHtml(look, listing.folder.city) : chipHtml("Общая для всех городов", "muted", "globe"))}`;
}
