import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { noticeHtml } from "../../../lib/screen/look/panels";
import { elements } from "../page";

/** Whoever works through the morning closes last night in peace, but must see that the next check belongs to a new day. */
export function paintTurnedDay(): void {
  const date = globals.turnedTo();
  const actions = html`<button class="btn btn-sm" type="button" data-open-date="${date}">Открыть ${dayAndMonth(date)}</button>`;
  const notice = noticeHtml({ icon: "sun", text: "Начался новый рабочий день", actions });
  elements.workdayTurned.hidden = !date;
  patch(elements.workdayTurned, html`${date && notice}`);
}
