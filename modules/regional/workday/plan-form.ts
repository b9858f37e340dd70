/** The plan of a city's day: a field, or the amount and its editor where the day plan's own commands keep it. */
import type { Html } from "../../../contracts/html";
import type { RegionalWorkday } from "../../../contracts/regional";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { currencySign } from "../../../lib/screen/money-field";
import { canAttachReceipt } from "../../../lib/screen/payments/rights";
import { theirsHtml } from "../../../lib/screen/theirs";
import type { Region } from "../context";
import { money } from "../format";

/** What the form's `data-draft` names, and a save reads. */
function planDraftKey(city: string, date: string): string {
  return `plan:${date}:${city}`;
}

interface PlanForm {
  city: string;
  /** The day's own: an open drawer's is not always the working date. */
  date: string;
  currencyCode: string;
  /** Absent while nobody has opened the date. */
  day: RegionalWorkday["day"];
  isCompact?: boolean;
}

export function planFormHtml({ drafts, host }: Region, { city, date, currencyCode, day, isCompact }: PlanForm): Html {
  const label = isCompact ? `План города, ${currencySign(currencyCode)}` : "План дня";
  const marks = html`data-key="plan" data-city="${city}" data-date="${date}" data-reg-day-plan`;
  if (day?.planManaged && day.status !== "closed") {
    const open = buttonHtml({
      label: "Открыть план",
      icon: "calendar-check",
      isSmall: true,
      marks: { "data-reg-open-plan": city, "data-date": date },
    });
    return html`<div class="region-plan" ${marks}><span class="note">${label}</span><b class="amount">${money(day.plan, currencyCode)}</b>${open}</div>`;
  }
  const key = planDraftKey(city, date);
  const { values, theirs } = drafts.shown(key, {
    revision: day?.revision ?? "",
    values: { plan: String(day?.plan ?? 0) },
  });
  const isClosed = day?.status === "closed";
  const isLocked = isClosed || !canAttachReceipt(host.state);
  return html`<form class="region-plan" data-draft="${key}" ${marks}>
    <label><span class="note">${label}</span><input class="input" name="plan" inputmode="decimal" autocomplete="off" placeholder="0" value="${values.plan}"${isLocked && html` disabled`}></label>
    ${
      isClosed
        ? html`<span class="note">${icon("lock")}День закрыт</span>`
        : html`<button class="btn btn-sm" type="submit"${isLocked && html` disabled`}>${isCompact ? "Сохранить" : "Сохранить план"}</button>`
    }
    ${theirs.plan !== undefined && html`<p class="field-theirs">${theirsHtml(theirs.plan, {}, { "data-reg-take": "plan" })}</p>`}
  </form>`;
}
