import type { ShiftContent } from "../../../contracts/workday";
import { isControl } from "../../../lib/dom/patch-fields";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { FIRST_DAY_LEVEL } from "../../../lib/domain/workday-row";
import { everyFieldOf } from "../../../lib/every-field";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { buildOnSeen } from "../merge/shown-version";
import { isSameAmount } from "../row-codec/compare";
import { cardAndRow, type FieldEdit } from "./controls";
import type { EditSteps } from "./edit-steps";
import { clearReferral } from "./referral";

const MONEY_FIELDS = ["revenue", "bonus", "plan"] as const;

/** A card's sections and its place in the list depend on these. */
const SHAPING_FIELDS = ["status", "startedAt", "endedAt"] as const;

/** The fields that a row takes just as they are typed, and those that have an editor of their own. */
const [PLAIN_FIELDS] = everyFieldOf<ShiftContent>()([
  [...MONEY_FIELDS, ...SHAPING_FIELDS, "location", "camera", "category", "phone", "telegram"],
  [
    ...(["employee", "employee_id", "trainee", "trainee_employee_id"] as const),
    ...(["referral_enabled", "referrer_employee_id", "referrer_name", "routePoints"] as const),
  ],
]);

function isOneOf<Name extends string>(names: readonly Name[], name: string | undefined): name is Name {
  return names.some((candidate) => candidate === name);
}

/** A field may show «5 000» for the row's "5000"; leaving it is no new amount. */
function showsAmount(shown: string, held: string): boolean {
  return shown === held || (isMoneyText(held) && isSameAmount(shown, held));
}

/**
 * For `beforeinput`. The field with the caret keeps its text when a check or a colleague changes the takings, so
 * the person is about to type over a sum that they have never seen.
 */
export function noteUnseenTakings({ state }: WorkdayContext, event: Event): void {
  const control = event.target;
  if (!isControl(control) || control.dataset.field !== "revenue") return;
  const row = cardAndRow(event, state.rows)?.row;
  if (row && !showsAmount(control.value, row.revenue)) buildOnSeen(row, parseMoney(control.value));
}

export function editPlainField(context: WorkdayContext, steps: EditSteps, edit: FieldEdit, value: string): void {
  const { row, control, committed } = edit;
  const { field } = control.dataset;
  if (!isOneOf(PLAIN_FIELDS, field)) return;
  const unchanged =
    value === row[field] || (committed && isOneOf(MONEY_FIELDS, field) && showsAmount(value, row[field]));
  if (!unchanged) {
    row[field] = value;
    if (field === "revenue" || field === "bonus") row._dirtyMoney = { ...row._dirtyMoney, [field]: true };
    if (field === "status") {
      row._levelTouched = true;
      if (value !== FIRST_DAY_LEVEL) clearReferral(row);
    }
    steps.commit(row);
  }
  // Also without a new value: a select has handed it over already, with its input event.
  if (committed && isOneOf(SHAPING_FIELDS, field)) render(context, { persistDraft: false });
}
