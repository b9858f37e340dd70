import type { Html } from "../../contracts/html";
import { html } from "./html";

/** A placeholder that `paint` or `TarkelIcons.hydrate` turns into the icon. */
export function icon(name: string, className = ""): Html {
  return html`<i data-icon="${name}"${className && html` class="${className}"`} aria-hidden="true"></i>`;
}

/** By placeholder, the icon that took its place. Its shape may arrive long after whoever drew it has gone on. */
export const drawnIcons = new WeakMap<Node, SVGElement>();

/** "layout-grid" is kept in the icon set as LayoutGrid. */
export function iconKey(name: string): string {
  return name.replace(
    /(\w)(\w*)(?:-|\s*)/g,
    (_run, first: string, rest: string) => first.toUpperCase() + rest.toLowerCase(),
  );
}
