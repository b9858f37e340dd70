import { isEntryField } from "../../lib/dom/dom";
import { state } from "../state";
import { navigateRoute, openNavItems } from "./navigation";

export interface Overlays {
  paletteIsOpen(): boolean;
  helpIsShown(): boolean;
  openHelp(): void;
  closeHelp(): void;
}

const CHORD_MS = 1200;

/** "g" was pressed, and the next letter names a screen. */
let chord: { timer: ReturnType<typeof setTimeout> } | undefined;

function disarmChord(): void {
  clearTimeout(chord?.timer);
  chord = undefined;
}

/** By the key's place, so that the hotkeys work on the Russian layout too. */
function physicalLetter({ code, key }: KeyboardEvent): string {
  return (/^Key([A-Z])$/.exec(code)?.[1] ?? key).toLowerCase();
}

function isTyping(event: KeyboardEvent): boolean {
  return isEntryField(event.target) || isEntryField(document.activeElement);
}

/** What the key does, or nothing when it is left to the page. */
function hotkeyAction(event: KeyboardEvent, overlays: Overlays): (() => unknown) | undefined {
  const letter = physicalLetter(event);
  const withCommandKey = event.ctrlKey || event.metaKey;
  // A typed character means nothing else, and to look for open dialogs takes a large page a while.
  if (event.key.length === 1 && !withCommandKey && isTyping(event)) return undefined;
  if (document.querySelector("dialog[open]")) return undefined;
  if (overlays.paletteIsOpen()) return undefined;
  // The help has one control. Tab would take the focus to the covered page, where Enter presses unseen buttons.
  if (overlays.helpIsShown() && event.key === "Tab") return () => document.getElementById("hotkeysClose")?.focus();
  if (overlays.helpIsShown()) return event.key === "Escape" ? overlays.closeHelp : undefined;
  if (state.portalMode || isTyping(event) || withCommandKey || event.altKey) return undefined;
  if (event.key === "?") return overlays.openHelp;
  if (chord) {
    disarmChord();
    const screen = openNavItems().find((item) => item.letter === letter);
    return screen && (() => navigateRoute(screen.route));
  }
  if (letter !== "g") return undefined;
  return () => {
    chord = { timer: setTimeout(disarmChord, CHORD_MS) };
  };
}

export function handleGlobalHotkeys(event: Event, overlays: Overlays): void {
  // The browser's autofill sends a "keydown" that is no key press and has no key.
  const action = event instanceof KeyboardEvent && hotkeyAction(event, overlays);
  if (!action) return;
  event.preventDefault();
  action();
}
