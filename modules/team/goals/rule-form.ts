/*
 * Wires the form that sets a bonus rule and sends it by PUT together with the chosen selection. On
 * submit, createForm takes the object that readRule builds from the fields and hands it to send;
 * after success the reward is emptied and the caller's saved callback runs. One sync function fits
 * the employee list, the employee field and the reward label to the current view and selects. It
 * runs on changes inside the form and is also returned, so that the caller can run it when the
 * view has new data.
 */
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { isMoneyText } from "../../../lib/domain/money";
import { byName } from "../../../lib/domain/people";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import type { Fields } from "../../../lib/screen/form-fields";
import type { GoalsView, Selection } from "./month";

/** As a fraction. Unlike a sum it is not rounded: «2,5» is 0.025. */
function readPercent(fields: Fields): number {
  const text = fields.text("reward").replace(/[\s%]/g, "");
  // The exponent is written into the text, so no division follows: «2,5» becomes "2.5e-2" and
  // reads as 0.025. Empty text becomes "0e-2", which is 0, and isMoneyText on the bare text then
  // decides whether that passes.
  const fraction = Number(`${text.replace(",", ".") || 0}e-2`);
  return isMoneyText(text) && Number.isFinite(fraction) ? fraction : fields.refuse("Введи процент цифрами", "reward");
}

function readRule(fields: Fields) {
  const [scope, rewardKind] = [fields.text("scope"), fields.text("rewardKind")];
  // Any scope but employee spreads false, which adds nothing, so the body then has no employeeId
  // at all.
  return {
    scope,
    ...(scope === "employee" && { employeeId: fields.text("employeeId", "Выбери сотрудника") }),
    metric: fields.text("metric"),
    rewardKind,
    reward: rewardKind === "percent" ? readPercent(fields) : fields.money("reward"),
    enabled: fields.checked("enabled"),
  };
}

/** Answers with the function that brings the form up to date. */
export function createRuleForm(host: Host, chosen: Selection, view: () => GoalsView, saved: () => unknown): () => void {
  const elements = findElements({
    goalsRuleForm: "form",
    goalsRuleScope: "select",
    goalsRuleEmpWrap: "element",
    goalsRuleEmployee: "select",
    goalsRuleKind: "select",
    goalsRuleRewardLabel: "element",
    goalsRuleReward: "input",
  });
  const command = createCommand(host, { failure: "Не удалось сохранить правило", keyField: false });

  function syncGoalsRuleForm(): void {
    const { employees, sign } = view();
    const select = elements.goalsRuleEmployee;
    // Read before the options are patched, since replacing them can change what is selected.
    const before = select.value;
    patch(
      select,
      html`${byName(employees, ({ name }) => name).map(({ employeeId: id, name }) => html`<option data-key="${id}" value="${id}">${name}</option>`)}`,
    );
    // An employee who has left the list is not put back, because a value without an option would
    // leave the select blank.
    if (employees.some(({ employeeId }) => employeeId === before)) select.value = before;
    elements.goalsRuleEmpWrap.hidden = elements.goalsRuleScope.value !== "employee";
    paintText(
      elements.goalsRuleRewardLabel,
      elements.goalsRuleKind.value === "percent" ? "Размер, % (напр. 10)" : `Размер, ${sign}`,
    );
  }

  createForm(host, elements.goalsRuleForm, {
    read: readRule,
    // The rule is spread last, so its own fields win over any of the same name in the selection.
    send: (rule) => command.send({ method: "PUT", path: "/api/goals/bonus-rules", body: { ...chosen, ...rule } }),
    success: "Правило сохранено",
    done() {
      elements.goalsRuleReward.value = "";
      return saved();
    },
  });
  // Change events bubble, so one listener on the form covers both the scope and the kind select.
  elements.goalsRuleForm.addEventListener("change", syncGoalsRuleForm, { signal: host.signal });
  return syncGoalsRuleForm;
}
