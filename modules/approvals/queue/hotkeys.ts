// The board is worked from the keyboard. Keys go by their place, so the Russian layout serves as well.
import { closest, isEntryField, isRendered } from "../../../lib/dom/dom";

export type Hotkey = "reset" | "next" | "previous" | "approve" | "reject" | "pick" | "undo";

const HOTKEYS: Readonly<Record<string, Hotkey>> = {
  Escape: "reset",
  KeyJ: "next",
  ArrowDown: "next",
  KeyK: "previous",
  ArrowUp: "previous",
  KeyA: "approve",
  KeyD: "reject",
  KeyX: "pick",
  KeyZ: "undo",
};

export function hotkeyOf(event: KeyboardEvent): Hotkey | undefined {
  const { altKey, ctrlKey, metaKey, defaultPrevented, target, code, repeat } = event;
  if (altKey || ctrlKey || metaKey || defaultPrevented || isEntryField(target) || closest(event, ".menu")) return;
  const overlays = document.querySelectorAll("dialog[open], [aria-modal=true]");
  if ([...overlays].some(isRendered)) return;
  const hotkey = HOTKEYS[code];
  // A key that is held down would decide card after card, and only three of them can be taken back.
  return repeat && hotkey !== "next" && hotkey !== "previous" ? undefined : hotkey;
}
