// The network's operations settings, as fields in four groups.
import type { Html } from "../../contracts/html";
import type { OpsSettings } from "../../contracts/rates";
import { html } from "../../lib/dom/html";

/**
 * Settings without cashPaceTargetMinor: that one gets no input here and is not part of what this
 * form sends.
 */
type Name = Exclude<keyof OpsSettings, "cashPaceTargetMinor">;

interface Group {
  title: string;
  note: string;
  /** `about` tells a field from its namesake to whoever does not see what it stands beside. */
  fields: [name: Name, label: string, about?: string][];
}

/**
 * Each title is also its fieldset's data-key, so titles have to differ from one another. Two
 * fields of the last group share the label «Бонус за это, ₽», and only their third item tells them
 * apart.
 */
const GROUPS: readonly Group[] = [
  {
    title: "Алерт «нет чеков»",
    note: "После первого чека дня без новых чеков N минут → сигнал руководителям города",
    fields: [
      ["checksSilenceMin", "Порог тишины, минут"],
      ["checksSilenceFrom", "Окно с, ч"],
      ["checksSilenceTill", "до, ч"],
    ],
  },
  {
    title: "Заводские %% нового города",
    note: "Применяются к городу, у которого ещё нет своих процентов (0 регионал → без регионала).",
    fields: [
      ["newCityAdminPct", "Админ, %"],
      ["newCityRegionalPct", "Регионал, %"],
    ],
  },
  {
    title: "Бонус за стажировку",
    note: "Предлагается после первой закрытой смены новичка и попадает в зарплату после одобрения",
    fields: [["traineeBonus", "Сумма, ₽ (0 = выключено)"]],
  },
  {
    title: "Бонус за N смен / за сбор в месяц",
    note: "0 выключает правило. Предлагается не чаще раза в месяц на человека, в зарплату — после одобрения",
    fields: [
      ["shiftsBonusN", "Порог смен за месяц"],
      ["shiftsBonusAmount", "Бонус за это, ₽", "Порог смен за месяц"],
      ["sborBonusRub", "Порог сбора за месяц, ₽"],
      ["sborBonusAmount", "Бонус за это, ₽", "Порог сбора за месяц, ₽"],
    ],
  },
];

/**
 * Taken from the groups that are drawn, so the form reads a field for each input and no other. A
 * name added to a group is drawn, read and sent without a second list to keep in step.
 */
export const OPERATION_FIELDS: readonly Name[] = GROUPS.flatMap(({ fields }) => fields.map(([name]) => name));

/**
 * The input's name is the setting's own key, by which the form reads it back. Its aria-label joins
 * label and `about`: «Бонус за это, ₽ · Порог смен за месяц». Without `about` the filter drops the
 * undefined part, and the label stands alone with no trailing dot.
 */
export function operationsHtml(settings: OpsSettings): Html {
  return html`<div class="rate-cards">${GROUPS.map(
    ({
      title,
      note,
      fields,
    }) => html`<fieldset class="card rate-card" data-key="${title}"><legend><b>${title}</b></legend>
      <p class="note">${note}</p>
      <div class="rate-ladder">${fields.map(
        ([name, label, about]) =>
          html`<label class="field rate-step"><span class="field-label">${label}</span><input class="input" name="${name}" value="${settings[name]}" inputmode="numeric" autocomplete="off" aria-label="${[label, about].filter(Boolean).join(" · ")}"></label>`,
      )}</div></fieldset>`,
  )}</div>`;
}
