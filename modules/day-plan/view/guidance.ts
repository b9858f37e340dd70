// Warns when the plan, the team or the interviews fall short.
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { editable } from "../state";
import { dateText, integer, isActiveRow, money } from "../values";
import { componentAmounts, interviewCount, isFirstDayRow } from "./city-values";
import { type LoadedEditor, outwardHtml } from "./parts";

/**
 * One warning in two lengths: the notice stands in the folded summary, the detail inside it.
 */
interface Shortfall {
  notice: string;
  detail: string;
}

/**
 * The limit for both exits and interviews. The detail texts spell the number out themselves, so
 * they have to be changed together with it.
 */
const RECOMMENDED = 5;

/**
 * Compares the target with the city's average over closed days. It stays silent when there is no
 * target, no available history or not a single day in it.
 */
function lowPlan(state: LoadedEditor): Shortfall | undefined {
  const { plan } = state;
  const stored = plan.cityPlan.defined ? plan.cityPlan.amountMinor : null;
  // While the form has a draft, the typed sum is judged. It is null if either amount is
  // unreadable, and then no warning appears, even if the stored target is low.
  const compared = state.drafts.has("city") ? componentAmounts(state).sum : stored;
  const history = plan.historicalCityHint;
  if (compared === null || !history?.available || integer(history.days) <= 0) return undefined;
  // Written as a negation so that an average that is missing or not a number also ends here
  // without a warning. A target equal to the average passes.
  if (!(compared < history.averageMinor)) return undefined;
  const period = `${dateText(history.fromDate)} — ${dateText(history.toDate)}`;
  return {
    notice: "Низкий план",
    detail: `План ${money(compared, plan)} — средний сбор города ${money(history.averageMinor, plan)}. Закрытых дней: ${integer(history.days)} · ${period}.`,
  };
}

function shortfalls(state: LoadedEditor): Shortfall[] {
  // First-day people are left out: a roster of six active rows with two of them first-day gives 4
  // and a warning.
  const team = state.plan.roster.filter((row) => isActiveRow(row) && !isFirstDayRow(row)).length;
  // An unknown number of interviews is taken as sufficient, so missing data raises no alarm; a
  // known 0 does.
  const interviews = interviewCount(state.plan) ?? RECOMMENDED;
  const fewExits = {
    notice: `Мало выходов: ${team}`,
    detail: `В команде ${team} из 5 рекомендуемых сотрудников, без учёта ПД.`,
  };
  const fewInterviews = {
    notice: `Мало собеседований: ${interviews}`,
    detail: `Собеседований ${interviews} из 5 рекомендуемых.`,
  };
  // Empty arrays stand for shortfalls that do not apply and vanish in the flattening.
  return [
    lowPlan(state) ?? [],
    team < RECOMMENDED ? fewExits : [],
    interviews < RECOMMENDED ? fewInterviews : [],
  ].flat();
}

/**
 * Nothing is shown for a read-only day, where the advice could not be followed, or when nothing
 * falls short. The fold is restored from the state, so a redraw does not close it.
 */
export function hiringGuidance(state: LoadedEditor): HtmlValue {
  const found = editable(state) ? shortfalls(state) : [];
  if (!found.length) return false;
  return html`<section class="dp-guidance panel" data-dp-guidance aria-label="План требует внимания">
    <details data-dp-guidance-details${marksHtml({ open: state.guidanceExpanded })}>
      <summary>
        ${icon("triangle-alert", "tone-warn")}
        <span class="dp-shortfalls">${found.map(({ notice }) => html`<b>${notice}</b>`)}</span>
        ${icon("chevron-down", "fold-mark")}
      </summary>
      ${found.map(({ detail }) => html`<p>${detail}</p>`)}
      <p>Найдите дополнительные выходы и назначьте собеседования.</p>
    </details>
    <div class="toolbar" role="group" aria-label="Усилить команду">
      ${outwardHtml("Сотрудники", "data-dp-employees")}${outwardHtml("Найм", "data-dp-hiring")}
    </div>
  </section>`;
}
