/*
 * Builds the personal plan block that stands under the shift's takings. The plan's state is
 * checked first, then whether there is a target or an exit to show; failing either, one line of
 * text replaces the block. Otherwise the target is followed by notes and one entry per exit.
 */
import type { Html } from "../../../contracts/html";
import type { PlannedExit, PortalPersonalPlan } from "../../../contracts/portal-today";
import { html, typed } from "../../../lib/dom/html";
import { fmtRub } from "../cabinet";

/**
 * Amounts in the plan are in hundredths, so 150000 is passed on as 1500.
 */
const money = (minor: number) => fmtRub(minor / 100);

function withoutPlanHtml(text: string): Html {
  return html`<div class="personal-plan"><p class="portal-line"><span>Личный план</span><span>${text}</span></p></div>`;
}

/**
 * An exit's own target is shown only among several, since a single one would stand right below the
 * plan's sum.
 */
function exitHtml(exit: PlannedExit, isOneOfSeveral: boolean): Html {
  const { startTime, endTime, locationName } = exit;
  // A booking has no end.
  const hours = endTime ? `${startTime || "—"} — ${endTime}` : startTime;
  return html`<div class="portal-person">
    <p><b>${hours || "Время уточняется"}</b><span class="note">${locationName ? typed(locationName) : "Точка уточняется"}</span></p>
    <p><span>${exit.statusLabel || "По плану"}</span>${isOneOfSeveral && exit.targetDefined && html`<b>${money(exit.targetMinor)}</b>`}</p>
  </div>`;
}

export function personalPlanHtml(plan: PortalPersonalPlan | undefined): Html {
  if (!plan) return html``;
  const { effectiveTargetMinor: target, rows } = plan;
  if (plan.state === "unavailable") return withoutPlanHtml("Не удалось обновить план");
  // A plan with exits but no target still goes on, and says that the sum isn't set.
  if (target === null && !rows.length) return withoutPlanHtml("На сегодня план ещё не назначен");
  const isOfShift = plan.effectiveSource === "shift";
  // With a shift target of 500000 and a schedule of 450000, the heading shows 5000 and the note
  // 4500.
  const differs = isOfShift && plan.targetDefined && plan.targetMinor !== target;
  return html`<div class="personal-plan" role="group" aria-label="Личный план на сегодня">
    <p class="portal-line"><span>${isOfShift ? "Личный план смены" : "Личный план на сегодня"}</span><b>${target === null ? "Сумма не задана" : money(target)}</b></p>
    ${plan.ambiguous && html`<p class="note">В плане несколько выходов. Уточни свой выход у руководителя.</p>`}
    ${differs && html`<p class="note">В расписании — ${money(plan.targetMinor)}. В смене сохранён план выхода.</p>`}
    ${rows.map((exit) => exitHtml(exit, rows.length > 1))}
  </div>`;
}
