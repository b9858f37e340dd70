/*
 * Fills a test page with the project's real markup and styles, read through the test runner
 * because a browser page cannot open files itself.
 */
import { commands } from "vitest/browser";

/** Makes the real partials, or an area's files by their path, the test page's whole body. */
export async function showPartials(...names: string[]): Promise<void> {
  // A bare name such as menu becomes page/partials/menu.html. The order of the names is kept,
  // whichever file is read first.
  const partials = await Promise.all(
    names.map((name) => commands.readFile(name.endsWith(".html") ? name : `page/partials/${name}.html`)),
  );
  document.body.innerHTML = partials.join("");
}

export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const element = document.querySelector<Found>(selector);
  if (!element) throw new Error(`The page has no ${selector}`);
  return element;
}

export async function addStyles(...names: string[]): Promise<void> {
  const sheets = await Promise.all(names.map((name) => commands.readFile(`assets/${name}.css`)));
  document.head.appendChild(document.createElement("style")).append(...sheets);
}
