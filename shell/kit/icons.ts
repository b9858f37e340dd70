import { NARROW_SCREEN } from "../../lib/dom/dom";
import { drawnIcons, iconKey } from "../../lib/dom/icon";
import { publish } from "../../lib/publish";

/** The build's choice from the icon set: only the shapes whose names the sources use, as markup. */
declare const __ICON_SHAPES__: string;

const SHAPES: Record<string, string | undefined> = JSON.parse(__ICON_SHAPES__);
const PLACEHOLDER = "i[data-icon]:empty";
const FRAME = `viewBox="0 0 24 24" width="18" height="18" fill="none" stroke="currentColor" stroke-width="1.75"
  stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"`;

function drawIcon(placeholder: Element): SVGElement | undefined {
  const name = placeholder.getAttribute("data-icon") ?? "";
  const shape = SHAPES[iconKey(name)];
  if (!shape) return undefined;
  // In one piece: element by element and attribute by attribute it takes a slow phone three times as long.
  const easel = document.createElement("div");
  easel.innerHTML = `<svg ${FRAME}>${shape}</svg>`;
  const svg = easel.firstElementChild as SVGElement;
  svg.remove();
  for (const { name: attribute, value } of placeholder.attributes) svg.setAttribute(attribute, value);
  svg.setAttribute("class", [...new Set(["icon", `icon-${name}`, ...placeholder.classList])].join(" "));
  return svg;
}

// Every card repeats the same few icons, and a copy costs far less than a drawing.
const drawn = new Map<string, SVGElement | undefined>();

function replacePlaceholder(placeholder: Element): void {
  const markup = placeholder.outerHTML;
  const svg = drawn.get(markup) ?? drawIcon(placeholder);
  drawn.set(markup, svg);
  if (!svg) return;
  const own = svg.cloneNode(true) as SVGElement;
  placeholder.replaceWith(own);
  drawnIcons.set(placeholder, own);
}

/** Turns the placeholders under `root` into icons and touches nothing else. */
export function hydrateIcons(root: ParentNode | null = document): void {
  if (root instanceof Element && root.matches(PLACEHOLDER)) replacePlaceholder(root);
  else root?.querySelectorAll(PLACEHOLDER).forEach(replacePlaceholder);
}

/** For the first frame: most icons stand in dialogs and menus that nobody has opened, and a laptop has no tab bar. */
export function hydrateShownIcons(): void {
  const unseen = `[hidden], dialog:not([open])${matchMedia(NARROW_SCREEN).matches ? "" : ", .bottom-tabbar"}`;
  for (const placeholder of document.querySelectorAll(PLACEHOLDER)) {
    if (!placeholder.closest(unseen)) replacePlaceholder(placeholder);
  }
}

/** An area brings the shapes that the page does not use itself. */
export function addIcons(shapes: object): void {
  Object.assign(SHAPES, shapes);
  drawn.clear();
}

/** For `lib/`, which may not import the shell, and the areas. */
const icons = publish("TarkelIcons", { hydrate: hydrateIcons, add: addIcons });

declare global {
  var TarkelIcons: typeof icons | undefined;
}
