import { closest } from "./dom";

function show(button: Element, shown: boolean): void {
  button.parentElement?.querySelector("input")?.setAttribute("type", shown ? "text" : "password");
  button.setAttribute("aria-pressed", String(shown));
}

/** A click handler for the eye buttons inside password fields. */
export function togglePassword(event: Event): void {
  const button = closest(event, "[data-show-password]");
  if (button) show(button, button.getAttribute("aria-pressed") !== "true");
}

export function concealPasswords(root: ParentNode): void {
  for (const button of root.querySelectorAll("[data-show-password]")) show(button, false);
}
