import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { Look } from "./cards";

/** From the root to the open folder. Nothing at the root. */
export function crumbsHtml({ listing, view }: Look): Html {
  if (!view.folder) return html``;
  const path = (listing?.breadcrumb ?? []).map(({ id, name }) => {
    const step =
      id === view.folder
        ? html`<span aria-current="page" data-i18n-skip>${name}</span>`
        : html`<button type="button" data-docs-go="${id}" data-i18n-skip>${name}</button>`;
    return html`${icon("chevron-right")}${step}`;
  });
  return html`<button type="button" data-docs-go="">${icon("hard-drive")}Диск</button>${path}`;
}
