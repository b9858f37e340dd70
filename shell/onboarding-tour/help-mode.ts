// Help mode lights up every ⓘ hint on screen.

import { isRendered } from "../../lib/dom/dom";
import { readStored, writeStored } from "../../lib/storage";
import { showToast } from "../toast/toast";

const HELP_MODE_KEY = "tkr_help_mode";

let wired = false;

function applyHelpMode(on: boolean): void {
  document.body.classList.toggle("help-mode", on);
  document.getElementById("helpToggle")?.setAttribute("aria-pressed", String(on));
  const checkbox = document.querySelector<HTMLInputElement>("#lookHelpMode");
  if (checkbox) checkbox.checked = on;
}

/**
 * Without `force` it flips what the body's class says; the stored value only counts at the next
 * start. Answers the new state.
 */
export function toggleHelpMode(force?: boolean): boolean {
  const on = force ?? !document.body.classList.contains("help-mode");
  applyHelpMode(on);
  writeStored(HELP_MODE_KEY, on ? "1" : "0");
  if (!on) return false;
  const hints = [...document.querySelectorAll(".ui-hint")].filter(isRendered).length;
  showToast(
    hints
      ? `Подсказки подсвечены (${hints}) — нажми на ⓘ за пояснением`
      : "Подсказки появятся на аналитических экранах — нажми на ⓘ",
  );
  return true;
}

export function bindHelpMode(): void {
  if (wired) return;
  wired = true;
  // Applied directly, because `toggleHelpMode` would show its toast at a start and store the value
  // again.
  applyHelpMode(readStored(HELP_MODE_KEY) === "1");
  // The wrapper keeps the click event from arriving as `force`, where it would count as "on" at
  // each click.
  document.getElementById("helpToggle")?.addEventListener("click", () => toggleHelpMode());
}
