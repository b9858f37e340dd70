// The panel «Фильтры»: it closes on Escape and keeps the Tab key inside while it covers a phone.
import { closest, isNarrowScreen, isRendered } from "../../lib/dom/dom";

/**
 * `:enabled` leaves out disabled buttons, such as «Сбросить» with no filter chosen, which could
 * never hold the focus at the edge of the loop.
 */
const FOCUSABLE = "summary, button:enabled, input:enabled, select:enabled";

export function bindFilterPanel(root: HTMLElement, signal: AbortSignal) {
  const panelOf = () => root.querySelector<HTMLDetailsElement>("#historyFilterPanel");

  // Focus goes back to the summary, because the pressed button is hidden together with the closed
  // panel.
  function close(): void {
    panelOf()?.removeAttribute("open");
    panelOf()?.querySelector("summary")?.focus();
  }

  // A closed panel lets every key through. Escape is stopped here so that one press does not also
  // act on whatever listens above the root.
  function onKey(event: KeyboardEvent): void {
    const panel = panelOf();
    if (!panel?.open) return;
    if (event.key === "Escape") {
      event.preventDefault();
      event.stopPropagation();
      close();
    } else if (event.key === "Tab" && isNarrowScreen()) {
      const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isRendered);
      // With stops A, B and C, Tab on C leads to A and Shift+Tab on A leads to C; anywhere between
      // them the browser moves the focus itself.
      const [edge, other] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
      if (document.activeElement !== edge) return;
      event.preventDefault();
      other?.focus();
    }
  }

  function onPress(event: Event): void {
    // A press outside closes without touching the focus, which belongs to whatever was pressed.
    if (panelOf()?.open && !closest(event, "#historyFilterPanel")) panelOf()?.removeAttribute("open");
  }

  /** Of a chip that goes: to the one that takes its place. */
  function keepFocus(drop: () => void): void {
    // The place is read before `drop` and the chips are queried again after it, so `drop` must
    // repaint before it returns. Removing chip 1 of 0–2 focuses the new chip 1; removing the last
    // one falls to the new last, and with no chips left the summary takes the focus.
    const chips = () => [...root.querySelectorAll<HTMLElement>("[data-history-drop]")];
    const at = chips().findIndex((chip) => chip.matches(":focus"));
    drop();
    (chips()[at] ?? chips().at(-1) ?? panelOf()?.querySelector("summary"))?.focus();
  }

  root.addEventListener("keydown", onKey, { signal });
  document.addEventListener("pointerdown", onPress, { signal });
  return { close, keepFocus };
}
