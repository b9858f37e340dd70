// The formula as a form, and back.
import type { Html } from "../../../contracts/html";
import type { RatingFormula } from "../../../contracts/rating";
import type { Reply } from "../../../contracts/reply";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { componentLabel, FORMULA_LIMITS, formulaName, formulaSettings } from "../../../lib/domain/rating";
import { asNumber, asRecord, asText, mapValues } from "../../../lib/parse";
import type { Fields } from "../../../lib/screen/form-fields";
import { buttonHtml } from "../../../lib/screen/look/controls";

export const GROUPS = ["photographer", "leader"] as const;
const GROUP_TITLES = { photographer: "Фотограф", leader: "Руководитель города" };

export function parseFormula({ version, photographer, leader, minimums, eloHalfLifeDays }: Reply): RatingFormula {
  const given: Record<string, unknown> = { ...asRecord(minimums), eloHalfLifeDays };
  return {
    version: asText(version),
    photographer: mapValues(photographer, asNumber),
    leader: mapValues(leader, asNumber),
    ...formulaSettings((setting) => asNumber(given[setting]) || FORMULA_LIMITS[setting].usual),
  };
}

/** An empty weight is 0. */
export function typedFormula(fields: Fields, shown: RatingFormula): Omit<RatingFormula, "version"> {
  const typed = (name: string) => asNumber(fields.text(name));
  const weights = (group: (typeof GROUPS)[number]) =>
    Object.fromEntries(Object.keys(shown[group]).map((key) => [key, typed(`${group}.${key}`)]));
  return { photographer: weights("photographer"), leader: weights("leader"), ...formulaSettings(typed) };
}

function fieldHtml(label: string, marks: Record<string, string | number | boolean | undefined>): Html {
  return html`<label class="field"><span class="field-label">${label}</span><input class="input" type="number" inputmode="numeric" step="1"${marksHtml(marks)}></label>`;
}

export function formulaHtml(formula: RatingFormula, mayEdit: boolean): Html {
  const locked = marksHtml({ disabled: !mayEdit });
  const values: Record<string, number> = { ...formula.minimums, eloHalfLifeDays: formula.eloHalfLifeDays };
  const groups = GROUPS.map(
    (group) => html`<fieldset class="formula-group"${locked}>
      <legend><b>${GROUP_TITLES[group]}</b> <span class="note" data-rating-rule-sum="${group}"></span></legend>
      ${Object.entries(formula[group]).map(([key, value]) =>
        fieldHtml(componentLabel(key), {
          name: `${group}.${key}`,
          value,
          min: "0",
          max: 100,
          "data-rating-rule-weight": group,
        }),
      )}
    </fieldset>`,
  );
  const limits = Object.entries(FORMULA_LIMITS).map(([name, { label, least, most }]) =>
    fieldHtml(label, { name, value: values[name], min: least, max: most, required: true }),
  );
  return html`<div class="card toolbar">
      <div class="formula-version"><b>${formulaName(formula.version) || "—"}</b><p class="note">Автоматические последствия выключены: формула только объясняет и сортирует.</p></div>
      ${mayEdit && buttonHtml({ label: "Снимок периода", icon: "camera", marks: { "data-rating-snapshot": true } })}
    </div>
    ${groups}<fieldset class="formula-group"${locked}><legend><b>Достоверность</b></legend>${limits}</fieldset>`;
}
