// The order in which «Назад» and «Далее» walk through the fields on a phone.
import { draftKeyOf, editingField, type PlanField } from "../editing";
import { type DayPlanEditorState, mobile } from "../state";

const FIELDS = "[data-dp-row] :is(input, textarea, select), [data-dp-city-form] input, [data-dp-summary-form] textarea";
const FIRST_ON_PHONE = ["teamPlan", "pdCount", "pdPlan"];

export interface FieldPlace {
  field: PlanField;
  fields: PlanField[];
  index: number;
  isLast: boolean;
  /** The draft that the field writes to. */
  key: string;
  isOfRow: boolean;
}

function editingFields({ dialog }: DayPlanEditorState): PlanField[] {
  // What a closed <details> holds may still have a box.
  const isShown = (field: PlanField) => !field.closest("details:not([open])") && field.getClientRects().length > 0;
  const fields = [...dialog.querySelectorAll<PlanField>(FIELDS)].filter((field) => !field.disabled && isShown(field));
  if (!mobile()) return fields;
  const first = FIRST_ON_PHONE.flatMap((name) => fields.filter((field) => field.name === name));
  return [...new Set([...first, ...fields])];
}

/** Where the field being edited stands, if it is one of the order. */
export function fieldPlace(state: DayPlanEditorState): FieldPlace | undefined {
  const field = editingField(state);
  const key = field && draftKeyOf(field);
  if (!field || !key) return undefined;
  const fields = editingFields(state);
  const index = fields.indexOf(field);
  if (index < 0) return undefined;
  return {
    field,
    fields,
    index,
    key,
    isLast: index === fields.length - 1,
    isOfRow: key !== "city" && key !== "summary",
  };
}
