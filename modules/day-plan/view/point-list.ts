// The list under a row's point field, and the summary of who stands where.
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { rowElement } from "../editing";
import { type DayPlanEditorState, pointOptions } from "../state";
import { isActiveRow } from "../values";
import { pointGroups } from "./hours";
import type { LoadedEditor } from "./parts";
import { shownValues } from "./row-values";

/**
 * Option ids add an index to this one, as in dayPlanPoints-r1-0 for row r1. comboboxMarks and
 * pointListHtml each build that form, so the two must change together.
 */
export function pointListId(rowId: string): string {
  return `dayPlanPoints-${rowId}`;
}

export function comboboxMarks(state: DayPlanEditorState, rowId: string): Record<"field" | "toggle" | "list", Marks> {
  const picker = state.pointPicker?.id === rowId ? state.pointPicker : null;
  // The index can point past the end once the options get fewer. With 3 options, 0 to 2 name a
  // highlighted option; -1 or 3 gives no aria-activedescendant, which would otherwise refer to an
  // element that is not there.
  const hasHighlight = picker !== null && picker.index >= 0 && picker.index < pointOptions(state).length;
  const toggle = { "aria-expanded": String(picker !== null), "aria-controls": pointListId(rowId) };
  const highlighted = hasHighlight && `${pointListId(rowId)}-${picker.index}`;
  return {
    toggle,
    field: { role: "combobox", "aria-autocomplete": "list", ...toggle, "aria-activedescendant": highlighted },
    list: { hidden: !picker },
  };
}

function whyNoPoints({ pointsLoading, pointsError, directory }: DayPlanEditorState): string {
  if (pointsLoading) return "Загружаю точки города…";
  if (pointsError) return "Список не загрузился. Точку можно написать вручную.";
  // Tells a directory with no points from one whose points merely do not match what was typed.
  return directory?.points.length
    ? "Совпадений нет — можно оставить свою точку"
    : "В справочнике пока нет точек — напишите свою";
}

/** `chosen` is what the row's field holds. */
export function pointListHtml(state: DayPlanEditorState, rowId: string, chosen: string): Html {
  const { pointPicker } = state;
  // Empty markup, not an early exit without content: fillRows patches it into the list, which
  // clears the options of a picker that has closed.
  if (pointPicker?.id !== rowId) return html``;
  const options = pointOptions(state).map((name, index) => {
    // The two marks are independent: aria-selected follows the value in the field, data-active the
    // picker's highlight, which positionPointList scrolls into view.
    const marks = { "aria-selected": String(name === chosen), "data-active": index === pointPicker.index };
    return html`<button type="button" role="option" tabindex="-1" id="${pointListId(rowId)}-${index}" data-key="${name}" data-dp-point-pick="${name}"${marksHtml(marks)}>${typed(name)}${name === chosen && icon("check")}</button>`;
  });
  return options.length ? html`${options}` : html`<p class="note">${whyNoPoints(state)}</p>`;
}

/** By the free space on either side of the field, in pixels. */
export function listPlacement(above: number, below: number): { opensAbove: boolean; maxHeight: number } {
  // The list opens upwards only when there is under 200 below and more above. With 400 above and
  // 150 below it opens above, capped at 240; with 100 above and 150 below it stays below at 140.
  // It never gets less than 44, even where the space is smaller.
  const opensAbove = below < 200 && above > below;
  return { opensAbove, maxHeight: Math.max(44, Math.min(240, (opensAbove ? above : below) - 10)) };
}

/** Within the part of the editor's body that the on-screen keyboard leaves visible. */
export function positionPointList(state: DayPlanEditorState): void {
  const list =
    state.pointPicker && rowElement(state, state.pointPicker.id)?.querySelector<HTMLElement>("[data-dp-point-list]");
  const body = state.dialog.querySelector("[data-dp-body]")?.getBoundingClientRect();
  const field = list?.parentElement?.getBoundingClientRect();
  if (!list || !body || !field) return;
  const viewportTop = visualViewport?.offsetTop ?? 0;
  // The usable area is where the body and the visual viewport overlap. For a body from 100 to 700
  // and a viewport of 400 at offset 0, it runs from 100 to 400; a field from 300 to 340 then has
  // 200 above and 60 below, so the list opens above at 190px.
  const top = Math.max(body.top, viewportTop);
  const bottom = Math.min(body.bottom, viewportTop + (visualViewport?.height ?? innerHeight));
  const { opensAbove, maxHeight } = listPlacement(field.top - top, bottom - field.bottom);
  list.toggleAttribute("data-above", opensAbove);
  list.style.maxHeight = `${maxHeight}px`;
  // Comes after the height is set, since that height decides which options are scrolled out of
  // sight.
  list.querySelector("[data-active]")?.scrollIntoView({ block: "nearest" });
}

export function pointsSummaryHtml(state: LoadedEditor): HtmlValue {
  // Grouped by shownValues, which fillRows also reads for a row's point, so the summary and the
  // rows work from the same values.
  const rows = state.plan.roster.filter(isActiveRow).map((row) => shownValues(state, row));
  const groups = pointGroups(rows, state.directory?.mainNames);
  if (!groups.length) return false;
  const buttons = groups.map(
    ({ name, ids, label, unknown }) => html`<button class="dp-choice" type="button" data-dp-point-row="${ids[0]}">
      <b>${name}</b><small>Людей: ${ids.length} · ${label}${unknown > 0 && ` · без времени: ${unknown}`}</small>
    </button>`,
  );
  // The open state comes from pointsExpanded, so that a repaint draws the summary as the state has
  // it. Each button inside carries only the first id of its group.
  return html`<details class="dp-points" data-dp-points-summary${marksHtml({ open: state.pointsExpanded })}>
    <summary class="btn btn-quiet btn-sm">${icon("map-pin")}По точкам <b>${groups.length}</b>${icon("chevron-down", "fold-mark")}</summary>
    <div class="dp-choices">${buttons}</div>
  </details>`;
}
