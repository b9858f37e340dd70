/**
 * No stake is sent unreviewed, by a manager or from the cabinet.
 *
 *   const isCurrent = captureArenaContext(host);
 *   if (await confirmArenaTerms(host, { rows: [["Ставка", "500 ₽"]], action: "Поставить" }) && isCurrent()) send();
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import { closest } from "../dom/dom";
import { type HtmlValue, html } from "../dom/html";
import { ignoreOpeningPress } from "../dom/opening-press";
import { paint } from "../dom/paint";
import { actorRefOf } from "../domain/identity";
import { withFreeHands } from "./free-hands";
import { showQuestion } from "./kept-dialogs";
import "./arena-review.css";

type ReviewHost = Pick<Host, "state">;

export interface ArenaReview {
  title?: string;
  rows?: readonly (readonly [label: string, value: HtmlValue])[];
  consequence?: HtmlValue;
  action?: string;
}

export function isObserver({ state }: ReviewHost): boolean {
  return Boolean(globalThis.TarkelObserverMode?.isReadOnly()) || state.profile?.read_only_admin === true;
}

/** A stake must not be sent for another person, city or day than the one on which it was reviewed. */
export function captureArenaContext(host: ReviewHost): StillCurrent {
  const { state } = host;
  const actor = () => (state.profile ? actorRefOf(state.profile) : "");
  function context(): string {
    // The photographer's own record may arrive while they read the terms, and is no other person.
    const employee = String(state.portalEmployee?.id ?? state.profile?.employee_id);
    const cabinet = [state.portalAs, employee, state.portalDuelsDate];
    return JSON.stringify([actor(), state.summaryCity, state.date, ...cabinet, Boolean(state.profile?.testWrite)]);
  }
  const captured = context();
  return () => actor() !== "" && context() === captured && !isObserver(host);
}

/** True only for the action's button, pressed in the context in which the dialog was opened. */
export const confirmArenaTerms = withFreeHands(askForTerms);

function askForTerms(host: ReviewHost, review: ArenaReview): Promise<boolean> {
  const { title = "Проверь условия матча", rows = [], consequence = "", action = "Подтвердить" } = review;
  const stillCurrent = captureArenaContext(host);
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
  ignoreOpeningPress(dialog);
  showQuestion(dialog);

  return new Promise((resolve) => {
    function answer(confirmed: boolean): void {
      // Closing first lets the browser give the focus back.
      dialog.close();
      dialog.remove();
      resolve(confirmed && stillCurrent());
    }
    // It may only have come out from under a form.
    dialog.addEventListener("close", () => dialog.open || answer(false));
    dialog.addEventListener("click", (event) => {
      const button = closest<HTMLButtonElement>(event, "button");
      if (button) answer(button.value === "confirm");
    });
  });
}
