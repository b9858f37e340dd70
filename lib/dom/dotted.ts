import type { Html } from "../../contracts/html";
import { type HtmlValue, html } from "./html";

/** «a · b · c» that goes to the next line only between its parts, and never begins or ends a line with a dot. */
export function dotted(parts: string | readonly HtmlValue[]): Html {
  const [first, ...others] = typeof parts === "string" ? parts.split(" · ") : parts;
  return html`<span class="dotted"><span>${first}</span>${others.map(
    (part) => html` <span><span class="dot-between">·</span> ${part}</span>`,
  )}</span>`;
}
