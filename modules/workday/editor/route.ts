import type { WorkdayRow } from "../../../contracts/workday";
import { closest } from "../../../lib/dom/dom";
import { isRouteComplete, MAX_ROUTE_MOVES } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { cardAndRow, type FieldEdit, tidyTime } from "./controls";
import type { EditSteps } from "./edit-steps";

function blankPoint() {
  return { location_name: "", starts_at: "" };
}

/** The points to which a shift moves during the day. A route is sent only when every point is filled in. */
export function createRouteEdits(context: WorkdayContext, steps: EditSteps) {
  function noteChange(row: WorkdayRow): void {
    row._routeDraftDirty = true;
    steps.keepOnDevice();
    if (isRouteComplete(row.routePoints)) context.owners.rowCommands.scheduleRowSave(row);
  }

  function editRoutePoint(edit: FieldEdit): void {
    const { row, control } = edit;
    const index = Number(control.dataset.routeIndex);
    if (!Number.isInteger(index) || index < 0 || index >= MAX_ROUTE_MOVES) return;
    while (row.routePoints.length < index) row.routePoints.push(blankPoint());
    const point = row.routePoints[index] ?? blankPoint();
    row.routePoints[index] = point;
    const isTime = control.dataset.routeField === "time";
    point[isTime ? "starts_at" : "location_name"] = isTime ? tidyTime(context, edit) : control.value;
    noteChange(row);
    if (edit.committed) render(context);
  }

  function addPoint(row: WorkdayRow): void {
    const index = row.routePoints.length;
    if (index >= MAX_ROUTE_MOVES) {
      context.host.toast("В одном выходе можно указать максимум три точки.", "info");
      return;
    }
    row.routePoints.push(blankPoint());
    noteChange(row);
    render(context);
    const mayWrite = steps.captureEditorWrite();
    const field = `#betaList [data-row-id="${CSS.escape(row.id)}"] [data-route-field="location"][data-route-index="${index}"]`;
    context.setTimer(() => {
      if (mayWrite()) document.querySelector<HTMLElement>(field)?.focus({ preventScroll: true });
    }, 0);
  }

  function removePoint(row: WorkdayRow, index: number): void {
    if (!row.routePoints[index]) return;
    row.routePoints.splice(index, 1);
    noteChange(row);
    render(context);
  }

  /** Answers whether the click was on a route's button. */
  function handleRouteAction(event: Event): boolean {
    const button = closest(event, "[data-route-add], [data-route-remove]");
    if (!button) return false;
    const row = cardAndRow(event, context.state.rows)?.row;
    if (!row) return true;
    if (context.state.dayClosedPersisted) {
      context.view.notifyDayClosedOnce();
      return true;
    }
    context.demandWriteRight();
    if (button.hasAttribute("data-route-add")) addPoint(row);
    else removePoint(row, Number(button.dataset.routeRemove));
    return true;
  }

  return { editRoutePoint, handleRouteAction };
}
