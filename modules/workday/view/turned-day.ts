/*
 * Paints the card of a new day for the date that `globals.turnedTo()` answers, and hides its place
 * when there is none.
 */
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { newDayHtml } from "../../../lib/screen/look/new-day";
import { elements } from "../page";

export function paintTurnedDay(): void {
  const date = globals.turnedTo();
  elements.workdayTurned.hidden = !date;
  patch(elements.workdayTurned, html`${date && newDayHtml(date, "data-open-date")}`);
}
