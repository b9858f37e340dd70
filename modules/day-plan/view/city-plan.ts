// The city's target as an equation, its comparison with the personal plans, and the offer to recalculate it.
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { componentValues } from "../city-form";
import { editable, pdCountValue } from "../state";
import { currencySign, money } from "../values";
import { cityTotal, componentAmounts, compositionPreview } from "./city-values";
import {
  inputHtml,
  invalidMark,
  type LoadedEditor,
  labelledHtml,
  saveLabelHtml,
  theirsNoteHtml,
  withUnit,
} from "./parts";

/**
 * Settles on one note, in order of weight: a stored target below the ПД plan, then a ПД amount
 * without a head count, and otherwise a neutral hint about the personal plans.
 */
function helpHtml(state: LoadedEditor): Html {
  const { cityPlan, calculation } = state.plan;
  // Both figures are stored ones, so they are compared only while the form has no draft; with
  // typing under way they would judge a target that is being replaced. A stored 100 against a ПД
  // plan of 150 warns, while 150 against 150 does not.
  if (!state.drafts.has("city") && cityPlan.defined && cityPlan.amountMinor < calculation.pd.amountMinor) {
    return html`<p class="note tone-warn" role="status">Сохранённый итог меньше плана ПД. Уточните суммы.</p>`;
  }
  // An unreadable or zero ПД amount asks for no head count. With a real amount, a count of 0 is
  // treated like a missing one.
  return componentAmounts(state).pd && !pdCountValue(state)
    ? html`<p class="note tone-warn">Укажите количество людей в плане ПД.</p>`
    : html`<p class="note">Личные планы сотрудников меняются ниже.</p>`;
}

/**
 * Builds the form from draft texts where there are any, so a redraw in the middle of typing keeps
 * what was entered. The input names matter beyond this form: field-order.ts looks up teamPlan,
 * pdCount and pdPlan by name to put them first on a phone.
 */
function equationHtml(state: LoadedEditor): Html {
  const { plan, pending } = state;
  // Needs both an editable day and the server's permission. The same flag disables the inputs and
  // withholds the calculate button.
  const isEnabled = editable(state) && plan.capabilities.canSetCityPlan;
  const texts = componentValues(state);
  // The caller's marks are spread last, so they win over the disabled and invalid marks if a key
  // is given twice.
  const field = (name: string, value: string, marks: Marks) =>
    inputHtml(name, value, { disabled: !isEnabled, ...invalidMark(state, "city", name), ...marks });
  const amount = (name: string, value: string, spoken: string) =>
    withUnit(field(name, value, { inputmode: "decimal", placeholder: "0", "aria-label": spoken }), currencySign(plan));
  const theirs = (name: string) => theirsNoteHtml(state, "city", name);
  // The fallback tests for a missing draft value and not for an empty one: a field the user has
  // just cleared stays empty instead of jumping back to the stored count. Without a draft, a
  // stored null reads as 0.
  const count = state.drafts.get("city")?.values.pdCount ?? String(plan.calculation.pd.count ?? 0);
  const countField = field("pdCount", count, { inputmode: "numeric", maxlength: 3, "aria-label": "Количество ПД" });
  // The same command also exists without a mode in its payload, and such a pending save must not
  // lock the button. The command name alone would therefore be too broad a test.
  const isCalculating = pending?.body.command === "set_plan_components" && "mode" in pending.body.payload;
  const calculate = { "data-dp-calculate": true, disabled: isCalculating };
  // An output element is a live region by default, so aria-live is turned off to keep a screen
  // reader from announcing the total as it changes. The folded summary carries the same
  // data-dp-total mark and also takes its figure from cityTotal, which keeps the two in agreement.
  return html`<form class="dp-city-form" data-dp-city-form>
    <div class="dp-equation">
      ${labelledHtml("Количество ПД", [withUnit(countField, "чел."), theirs("pdCount")], "dp-count")}
      ${labelledHtml("План команды", [amount("teamPlan", texts.team, "План команды"), theirs("teamPlan")], "dp-team")}
      <span class="dp-sign" aria-hidden="true">+</span>
      ${labelledHtml("План ПД · общая сумма", [amount("pdPlan", texts.pd, "План ПД"), theirs("pdPlan")], "dp-pd")}
      <span class="dp-sign" aria-hidden="true">=</span>
      ${labelledHtml("План города", html`<output class="figure-hero" data-dp-total aria-live="off">${money(cityTotal(state), plan)}</output>`, "dp-total")}
    </div>
    <div class="dp-city-help">
      ${helpHtml(state)}
      ${isEnabled && buttonHtml({ label: "Рассчитать по составу", icon: "calculator", kind: "quiet", isSmall: true, marks: calculate })}
    </div>
  </form>`;
}

export function renderCityPlanForm(state: LoadedEditor): Html {
  const { plan } = state;
  const { team, pd } = componentAmounts(state);
  // A missing target or a failed city save forces the section open, whatever the user folded,
  // because the fields needing attention would otherwise be hidden. Fields in a closed section
  // also drop out of the phone's field order.
  const open = state.planExpanded || !plan.cityPlan.defined || state.failure?.id === "city";
  return html`<details class="dp-city" data-dp-city-plan${marksHtml({ open })}>
    <summary>
      <b class="dp-city-title">План города</b>
      <small class="note">Команда ${money(team, plan)} · ПД ${pdCountValue(state) ?? "—"} чел. / ${money(pd, plan)}</small>
      ${saveLabelHtml(state, "city")}
      <strong class="amount" data-dp-total>${money(cityTotal(state), plan)}</strong>
      ${icon("chevron-down", "fold-mark")}
    </summary>
    ${equationHtml(state)}
  </details>`;
}

/**
 * Unsaved drafts outside the city form are checked first: the personal sum comes from the stored
 * calculation, so the difference may be out of date until they are saved. A null difference and a
 * zero one share the neutral sentence.
 */
function comparisonNote({ drafts }: LoadedEditor, difference: number | null): string {
  if ([...drafts.keys()].some((key) => key !== "city")) return "Личные суммы обновятся после автосохранения строк.";
  if (!difference) return "ПД учитываются отдельно от команды.";
  return difference > 0
    ? "Эта часть цели ещё не распределена по сотрудникам."
    : "Личные планы выше цели команды. Общая цель не изменена.";
}

/**
 * Sets the team amount, typed or stored, against the stored sum of personal plans. A target of 500
 * with personal plans of 300 shows +200 as not yet distributed; a target of 300 with plans of 500
 * shows −200.
 */
export function comparisonHtml(state: LoadedEditor): Html {
  const { plan } = state;
  const target = componentAmounts(state).team;
  const personal = plan.calculation.team.personalMinor;
  // An unreadable team amount must stay null, since subtracting from null would count it as 0 and
  // show a false shortage.
  const difference = target === null ? null : target - personal;
  // The sign is written here and the amount passed without its own, so a negative figure gets one
  // minus. Zero would come out as a minus too, which is why the next line handles it first.
  const signed = (minor: number) => (minor > 0 ? "+" : "−") + money(Math.abs(minor), plan);
  const differenceText = difference === null ? "—" : difference === 0 ? "нет" : signed(difference);
  const figure = (label: string, value: string, isMarked = false) =>
    html`<div><span class="note">${label}</span> <b class="amount${isMarked && " tone-warn"}">${value}</b></div>`;
  // This forecast is built from personal plans and not from the typed target. It is null while the
  // expected ПД count differs from the number of named ones, and the text then asks for the roster
  // to be filled in.
  const composition = compositionPreview(state);
  const afterwards = composition
    ? `После расчёта: ${money(composition.team, plan)} команда + ${money(composition.pd, plan)} ПД = ${money(composition.total, plan)}`
    : "После расчёта: для ожидаемых ПД сначала укажите состав; фиксированные суммы сохраняются.";
  return html`<section class="dp-comparison" data-dp-comparison aria-label="Цель и личные планы">
    ${figure("Цель команды", money(target, plan))}
    ${figure("Личные планы", money(personal, plan))}
    ${figure("Разница", differenceText, Boolean(difference))}
    <div class="dp-comparison-notes note"><p>${comparisonNote(state, difference)}</p><p>${afterwards}</p></div>
  </section>`;
}

/**
 * Asks for confirmation by showing the stored target beside the proposed total. The typed draft
 * plays no part in it, and the markup changes nothing by itself: the two buttons just carry the
 * marks for applying or cancelling.
 */
export function calculationPreviewHtml({ plan, calculationConfirm: preview }: LoadedEditor): HtmlValue {
  if (!preview) return false;
  return html`<section class="dp-calculation dp-prompt" aria-label="Предпросмотр расчёта">
    <div class="dp-prompt-text">
      <strong>Пересчитать цель города?</strong>
      <p class="figure">${money(plan.cityPlan.amountMinor, plan)} → ${money(preview.total, plan)}</p>
      <p>Команда ${money(preview.team, plan)} + ПД ${money(preview.pd, plan)}. Личные суммы не меняются.</p>
    </div>
    <div class="dp-prompt-actions">
      ${buttonHtml({ label: "Применить расчёт", kind: "main", marks: { "data-dp-calculate-confirm": true } })}
      ${buttonHtml({ label: "Оставить прежнюю цель", marks: { "data-dp-calculate-cancel": true } })}
    </div>
  </section>`;
}
