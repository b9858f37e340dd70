// The network's operations settings, as fields in four groups.
import type { Html } from "../../contracts/html";
import type { OpsSettings } from "../../contracts/rates";
import { html } from "../../lib/dom/html";

type Name = Exclude<keyof OpsSettings, "cashPaceTargetMinor">;

interface Group {
  title: string;
  note: string;
  fields: [name: Name, label: string][];
}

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
      ["shiftsBonusAmount", "Бонус за это, ₽"],
      ["sborBonusRub", "Порог сбора за месяц, ₽"],
      ["sborBonusAmount", "Бонус за это, ₽"],
    ],
  },
];

export const OPERATION_FIELDS: readonly Name[] = GROUPS.flatMap(({ fields }) => fields.map(([name]) => name));

export function operationsHtml(settings: OpsSettings): Html {
  return html`<div class="rate-cards">${GROUPS.map(
    ({
      title,
      note,
      fields,
    }) => html`<fieldset class="card rate-card" data-key="${title}"><legend><b>${title}</b></legend>
      <p class="note">${note}</p>
      <div class="rate-ladder">${fields.map(
        ([name, label]) =>
          html`<label class="field rate-step"><span class="field-label">${label}</span><input class="input" name="${name}" value="${settings[name]}" inputmode="numeric" autocomplete="off"></label>`,
      )}</div></fieldset>`,
  )}</div>`;
}
