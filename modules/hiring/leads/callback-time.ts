/*
 * Turns one shared dialog into a question that can be awaited. Opening it stores the resolver of a
 * new promise in `settle`; submitting the form, skipping, or closing the dialog then calls it. A
 * promise keeps its first answer, so later calls of the same resolver change nothing, and the code
 * depends on that.
 */
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { cityWallClock } from "../../../lib/domain/dates";
import { HOUR_MS } from "../../../lib/durations";
import { serverNow } from "../../../lib/net/server-clock";
import { createModal } from "../../../lib/screen/modal";

/** The prompt answers "YYYY-MM-DDTHH:MM" on the city's clock, "" for a call without a time, and null when cancelled. */
export function createCallbackPrompt(host: Host): (existing: string | null) => Promise<string | null> {
  const { callbackAtDialog, callbackAtForm, callbackAtInput, callbackAtSkip } = findElements({
    callbackAtDialog: "dialog",
    callbackAtForm: "form",
    callbackAtInput: "input",
    callbackAtSkip: "button",
  });
  const { signal } = host;
  let settle: ((answer: string | null) => void) | undefined;
  const modal = createModal(host, callbackAtDialog, { closed: () => settle?.(null) });

  function answer(event: Event, time: string): void {
    event.preventDefault();
    // Has to come before the close, whose callback answers null and would otherwise win over the
    // time.
    settle?.(time);
    modal.close();
  }
  callbackAtForm.addEventListener("submit", (event) => answer(event, callbackAtInput.value), { signal });
  // A date field keeps Enter to itself, and here nothing else is asked.
  function saveByEnter(event: KeyboardEvent): void {
    if (event.key !== "Enter" || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    event.stopPropagation();
    callbackAtForm.requestSubmit();
  }
  callbackAtForm.addEventListener("keydown", saveByEnter, { signal, capture: true });
  callbackAtSkip.addEventListener("click", (event) => answer(event, ""), { signal });

  return (existing) => {
    // A question still waiting is answered as cancelled, so its caller does not hang.
    settle?.(null);
    const soon = cityWallClock(host.city.timezone(), new Date(serverNow() + HOUR_MS));
    // "2026-07-16 15:30:00" becomes "2026-07-16T15:30", the form the input takes. Only null brings
    // the suggestion of an hour from now; an empty string leaves the field empty.
    callbackAtInput.value = existing?.replace(" ", "T").slice(0, 16) ?? `${soon.date}T${soon.time}`;
    modal.open();
    return new Promise((resolve) => {
      settle = resolve;
    });
  };
}
