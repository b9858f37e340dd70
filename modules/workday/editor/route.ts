import type { WorkdayRow } from "../../../contracts/workday";
import { closest } from "../../../lib/dom/dom";
import { isRouteComplete, MAX_ROUTE_MOVES } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { stopsOf } from "../route-stops";
import { cardAndRow, type FieldEdit, tidyTime } from "./controls";
import type { EditSteps } from "./edit-steps";

/** The points to which a shift moves during the day. A route is sent only when every point is filled in. */
export function createRouteEdits(context: WorkdayContext, steps: EditSteps) {
  function noteChange(row: WorkdayRow): void {
    row._routeDraftDirty = true;
    steps.keepOnDevice();
    if (isRouteComplete(row.routePoints)) context.parts.rowCommands.scheduleRowSave(row);
  }

  function editRoutePoint(edit: FieldEdit): void {
    const { row, control } = edit;
    const point = stopsOf(row).find(({ id }) => id === control.dataset.routeStop)?.point;
    if (!point) {
      if (edit.committed) context.host.toast("Этой точки в маршруте уже нет: коллега убрал её", "warn");
      return;
    }
    const isTime = control.dataset.routeField === "time";
    point[isTime ? "starts_at" : "location_name"] = isTime ? tidyTime(context, edit) : control.value;
    noteChange(row);
    if (edit.committed) render(context);
  }

  function addPoint(row: WorkdayRow): void {
    if (row.routePoints.length >= MAX_ROUTE_MOVES) {
      context.host.toast("В одном выходе можно указать максимум три точки.", "info");
      return;
    }
    row.routePoints.push({ location_name: "", starts_at: "" });
    noteChange(row);
    render(context);
    const mayWrite = steps.captureEditorWrite();
    const field = `#betaList [data-row-id="${CSS.escape(row.id)}"] [data-route-field="location"][data-route-stop="${stopsOf(row).at(-1)?.id}"]`;
    context.setTimer(() => {
      if (mayWrite()) document.querySelector<HTMLElement>(field)?.focus({ preventScroll: true });
    }, 0);
  }

  function removePoint(row: WorkdayRow, id: string): void {
    row.routePoints = stopsOf(row).flatMap((stop) => (stop.id === id ? [] : stop.point));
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
    else removePoint(row, button.dataset.routeRemove ?? "");
    return true;
  }

  return { editRoutePoint, handleRouteAction };
}
