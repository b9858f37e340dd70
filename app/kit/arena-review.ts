/*
 * Asks the person to confirm a stake in a modal dialog, and answers yes only if the situation is
 * still the one they saw. `captureContext` notes actor, place, day and cabinet before the dialog
 * opens, and `confirm` runs the check it returned when the answer comes. Both are published as one
 * global. `bindDuelEntry` stands apart: it adds the document-wide click listener that leads to the
 * creation of a duel.
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import { closest } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { globals } from "../../lib/globals";
import { publish } from "../../lib/publish";
import "./duel-entry";
import { state } from "../state";

interface Review {
  title?: string;
  rows?: readonly (readonly [label: string, value: string | number])[];
  consequence?: string;
  action?: string;
}

function actorKey(): string {
  return globalThis.TarkelDayPlanBridge?.getActorKey() ?? "";
}

/**
 * JSON keeps the parts apart, so that neighbouring values cannot run together: "1", "23" and "12",
 * "3" give different keys, while plain joining would give 123 for both.
 */
function arenaKey(): string {
  const place = [globals.currentCity(), state.summaryCity, state.date];
  const cabinet = [state.portalAs, state.portalEmployee?.id ?? "", state.portalDuelsDate ?? ""];
  return JSON.stringify([actorKey(), ...place, ...cabinet, Boolean(state.profile?.testWrite)]);
}

/** A stake must not be sent for another person, city or day than the one on which it was reviewed. */
function captureContext(): StillCurrent {
  const [actor, key] = [actorKey(), arenaKey()];
  const readOnly = () => globalThis.TarkelObserverMode?.isReadOnly() || globals.__tarkelMe?.read_only_admin === true;
  // An unknown actor is refused even if the key has not changed. Read-only mode is asked about at
  // each call, so it also counts when it begins while the dialog is open.
  return () => actor !== "" && arenaKey() === key && !readOnly();
}

function confirm(review: Review = {}): Promise<boolean> {
  const { title = "Проверь условия матча", rows = [], consequence = "", action = "Подтвердить" } = review;
  const stillCurrent = captureContext();
  const dialog = Object.assign(document.createElement("dialog"), { className: "dialog arena-review" });
  dialog.setAttribute("aria-label", title);
  paint(
    dialog,
    html`<div class="dialog-body">
      <h3 class="title">${title}</h3>
      <dl>${rows.map(([label, value]) => html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>
      <p class="caption">${consequence}</p>
      <footer class="actions">
        <button type="button" class="btn" value="back" autofocus>Назад</button>
        <button type="button" class="btn btn-main" value="confirm">${action}</button>
      </footer>
    </div>`,
  );
  document.body.append(dialog);
  dialog.showModal();

  return new Promise((resolve) => {
    function answer(confirmed: boolean): void {
      // Closing first lets the browser give the focus back.
      dialog.close();
      dialog.remove();
      resolve(confirmed && stillCurrent());
    }
    // Covers Escape as well. The `close()` in `answer` fires this event too, but only after the
    // promise has been resolved, and a second `resolve` changes nothing.
    dialog.addEventListener("close", () => answer(false));
    dialog.addEventListener("click", (event) => {
      const button = closest<HTMLButtonElement>(event, "button");
      // A click beside the buttons finds none and leaves the dialog open.
      if (button) answer(button.value === "confirm");
    });
  });
}

export const arenaReview = publish("TarkelArenaReview", { captureContext, confirm });

/** Opens the creation of a duel even when the arena's own listener missed the click. */
export function bindDuelEntry(): void {
  // The flag is kept on the shared globals. Without it a second call would add another listener,
  // and one click would be handled twice.
  if (globals.__tarkelDuelEntrySafetyNetBound) return;
  globals.__tarkelDuelEntrySafetyNetBound = true;
  document.addEventListener("click", (event) => globals.handleDuelEntryClick(event));
}

declare global {
  var TarkelArenaReview: typeof arenaReview | undefined;
}
