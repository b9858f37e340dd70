import { isPauseOver } from "../../../lib/async";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint, paintText } from "../../../lib/dom/paint";
import { renderWorkdayReceipt } from "../late";
import { elements, host, state } from "../page";
import { closedDayWords } from "./closed-day";

const CLOSED_NOTICE_PAUSE_MS = 4000;

let closedNoticeAt = Number.NEGATIVE_INFINITY;

/** One stands in the toolbar, one at the end of the phone's page. */
export function closeButtons(): HTMLButtonElement[] {
  return [...document.querySelectorAll<HTMLButtonElement>("[data-close-shift]")];
}

function setCloseButtonClosed(closed: boolean): void {
  for (const button of closeButtons()) {
    if (!paintText(button, closed ? "Смена закрыта" : "Закрыть смену")) continue;
    button.classList.toggle("is-closed", closed);
    button.setAttribute("aria-disabled", String(closed));
  }
}

/** Runs after every live read, so it touches the page only where something differs. */
export function updateDayStatusBadge(status: string | null | undefined, storedShifts: number): void {
  const badge = elements.dayStatus;
  if (!badge) return;
  const closed = status === "closed";
  const saved = !closed && storedShifts > 0;
  paint(badge, closed ? html`${icon("circle-check")}Смена закрыта` : saved ? html`Сохранена` : html`Черновик`);
  badge.classList.toggle("is-closed", closed);
  badge.classList.toggle("is-saved", saved);
  elements.workdayClosed.toggleAttribute("hidden", !closed);

  setCloseButtonClosed(closed);
  elements.reopenShiftButton.toggleAttribute("hidden", !(closed && state.profile?.can_approve));
  renderWorkdayReceipt();
}

/** The editor calls this for every keystroke on a closed day. */
export function notifyDayClosedOnce(): void {
  if (!isPauseOver(closedNoticeAt + CLOSED_NOTICE_PAUSE_MS, CLOSED_NOTICE_PAUSE_MS)) return;
  closedNoticeAt = Date.now();
  host.toast(closedDayWords(state, "День закрыт. Нажми «Открыть смену», чтобы вносить правки."));
}
