/*
 * Draws the small pieces that the attendance views share, and repaints a view without losing the
 * keyboard focus. Buttons carry their key in `data-ha-control`, by which a view finds the action
 * for a press.
 */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { stopAfter } from "./values";

export function controlHtml(key: string, label: string, isEnabled: boolean, look = ""): Html {
  return html`<button class="btn ${look}" type="button" data-key="${key}" data-ha-control="${key}" ${!isEnabled && "disabled"}>${label}</button>`;
}

export function unconfirmedHtml(error = ""): HtmlValue {
  return html`<span>${error}</span>${stopAfter(error)} <span>Результат не подтверждён.</span>`;
}

/** Every request disables the controls for a moment, and the browser takes the focus from a disabled one. */
export function createPainter(root: HTMLElement): (content: Html) => void {
  let focused: HTMLElement | undefined;
  return (content) => {
    const { activeElement, body } = document;
    // The memory lasts only while the focus has fallen to the body and the remembered control is
    // disabled. If the person has moved elsewhere, it is dropped, so the focus is not pulled back.
    if (activeElement instanceof HTMLElement && root.contains(activeElement)) focused = activeElement;
    else if (activeElement !== body || !focused?.matches(":disabled")) focused = undefined;
    patch(root, content);
    // Has no effect while the control is still disabled; the paint that enables it brings the
    // focus back.
    if (document.activeElement === body) focused?.focus({ preventScroll: true });
  };
}
