import { isControl } from "../../../lib/dom/patch-fields";
import { normalizeCamera } from "../../../lib/domain/cameras";
import { globals } from "../../../lib/globals";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { type Control, cardAndRow, type FieldEdit, putBack, setValue, tidyTime } from "./controls";
import { createEditSteps } from "./edit-steps";
import { createHandover } from "./handover";
import { awaitsCommit, createPeopleEdits, noteBeside } from "./people";
import { editPlainField } from "./plain-fields";
import { createReferralEdits } from "./referral";
import { createRouteEdits } from "./route";

export function createEditor(context: WorkdayContext) {
  const steps = createEditSteps(context);
  const handover = createHandover(context, steps);
  const people = createPeopleEdits(context, steps, handover);
  const referral = createReferralEdits(context, steps);
  const route = createRouteEdits(context, steps);

  function commitCamera(control: Control): void {
    setValue(control, normalizeCamera(control.value));
    globals.rememberCamera(control.value);
  }

  /** Choosing the old level again is a choice too: the save in flight must not settle it. */
  function noteLevelChoice({ row }: FieldEdit): void {
    const { rowCommands } = context.parts;
    rowCommands.recordStatusInteraction(row);
    if (rowCommands.hasPending(row.id)) rowCommands.scheduleRowSave(row);
  }

  function applyEdit(edit: FieldEdit): void | Promise<void> {
    const { field, routeField, time24 } = edit.control.dataset;
    if (routeField) return route.editRoutePoint(edit);
    if (field === "employee") return people.editPhotographer(edit);
    if (field === "trainee") return people.editTrainee(edit);
    if (field === "referral_enabled") return referral.editReferralBox(edit);
    if (field === "referrer_employee_id") return referral.editReferrer(edit);
    if (field === "status") noteLevelChoice(edit);
    if (field === "camera" && edit.committed) commitCamera(edit.control);
    editPlainField(context, steps, edit, time24 === undefined ? edit.control.value : tidyTime(context, edit));
  }

  function addRow(): void {
    const { state, view, parts } = context;
    if (state.dayClosedPersisted) {
      view.notifyDayClosedOnce();
      return;
    }
    context.demandWriteRight();
    const row = parts.codec.newRow();
    noteBeside(context, row);
    state.rows.push(row);
    state._betaShiftFilter = "all";
    state._betaClosedCollapsed = false;
    steps.markDirty();
    render(context);
    view.focusLastWorkdayRow();
  }

  /** For the input, change and focusout events of the card list. Rejects when the person may not write. */
  async function handleTableInput(event: Event): Promise<void> {
    const control = event.target;
    const place = cardAndRow(event, context.state.rows);
    if (!place || !isControl(control) || !control.matches("[data-field], [data-route-field]")) return;
    if (event.type === "focusout" && !awaitsCommit(place.row, control.dataset.field)) return;
    const edit = { ...place, control, committed: event.type !== "input" };
    if (context.state.dayClosedPersisted) {
      putBack(edit);
      context.view.notifyDayClosedOnce();
      return;
    }
    context.demandWriteRight();
    await applyEdit(edit);
  }

  return {
    addRow,
    markDirty: steps.markDirty,
    invalidatePendingEdits: steps.invalidatePendingEdits,
    autofillFromEmployee: people.autofillFromEmployee,
    settlePerson: people.settlePerson,
    dropUnknownName: people.dropUnknownName,
    handleRouteAction: route.handleRouteAction,
    handleTableInput,
  };
}
