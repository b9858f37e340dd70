/*
 * Ranks the month's points and people by takings in two side-by-side columns. Both columns are
 * built from the same shifts, narrowed first to the chosen point or person if there is one, then
 * grouped by the key of the column's kind. Pressable rows carry data attributes that tell a point,
 * which acts as a filter, from a person, who opens a dossier. The day mode of the filter is not
 * consulted here.
 */
import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { sumCoverage, tidyDecimal } from "../../../lib/domain/analysis";
import { sumOf } from "../../../lib/domain/money";
import { groupedBy } from "../../../lib/grouped";
import { type RankedRow, rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { panelHtml } from "../../../lib/screen/look/panels";
import type { Scope } from "./filter";
import { shiftsIn } from "./filter";
import type { DaysView } from "./view";
import { exitsText, moneyText } from "./words";

/**
 * Applied after sorting, so the rows cut off are those with the lowest takings.
 */
const SHOWN = 8;

/** Those with the highest takings of the whole month, whatever kind of day is chosen. */
function rowsOf(shifts: readonly AnalysisShift[], kind: Scope["kind"], chosen: Scope | undefined): RankedRow[] {
  // The kind picks the grouping key, so the same shifts give either one row a point or one row a
  // person.
  return [...groupedBy(shifts, ({ pointKey, employeeKey }) => (kind === "point" ? pointKey : employeeKey))]
    .map(([key, own]) => ({ key, own, takings: sumOf(own, ({ revenue }) => revenue) }))
    .sort((one, other) => other.takings - one.takings)
    .slice(0, SHOWN)
    .map(({ key, own, takings }) => {
      // The rate comes from the coverage of the group's shifts taken together; null means there is
      // no rate to show, and the note says so instead of printing a zero.
      const { rate } = sumCoverage(own);
      const name = kind === "point" ? own[0]?.pointName : own[0]?.employeeName;
      // The kind is compared as well as the key, so a person whose key happens to equal a point's
      // is not marked as chosen.
      const isChosen = chosen?.kind === kind && chosen.key === key;
      const exits = exitsText(tidyDecimal(sumOf(own, (shift) => shift.exits)));
      return {
        label: name ? typed(name) : kind === "point" ? "Без точки" : "Без ФИО",
        value: takings,
        note: `${exits} · ${rate === null ? "время не учтено" : `${moneyText(rate)}/ч`}`,
        isCurrent: isChosen,
        press:
          kind === "point"
            ? { "data-key": key, "data-point": key, "aria-pressed": String(isChosen) }
            : { "data-key": key, "data-dossier": key, "aria-haspopup": "dialog" },
      };
    });
}

export function nameOfScope({ sheet, filter: { scope } }: Pick<DaysView, "sheet" | "filter">): string {
  // The name is read from the first shift in the scope. With no scope or no shifts the
  // destructuring gives undefined, and `||` then falls back to the general wording, as it does for
  // an empty name.
  const [shift] = scope ? shiftsIn(sheet, scope) : [];
  return (scope?.kind === "point" ? shift?.pointName : shift?.employeeName) || "Выбранный объект";
}

/** Nothing on a copy from the device: it has no shifts. */
export function peopleHtml(view: DaysView): Html | false {
  const { sheet, filter } = view;
  const { scope } = filter;
  const shifts = (sheet.pointShifts ?? []).filter(
    ({ pointKey, employeeKey }) => !scope || scope.key === (scope.kind === "point" ? pointKey : employeeKey),
  );
  // False instead of an empty panel, so the caller's template has nothing to draw.
  if (shifts.length === 0) return false;
  const column = (title: string, kind: Scope["kind"]) =>
    html`<section><h4 class="caption">${title}</h4>${rankedBarsHtml({ rows: rowsOf(shifts, kind, scope), tone: "info", format: moneyText })}</section>`;
  // With a scope the note names the other kind: a chosen point is followed by its people, a chosen
  // person by their points.
  return panelHtml({
    title: "Точки и люди · весь месяц",
    icon: "map-pin",
    note: html`<span>${
      scope
        ? html`${scope.kind === "point" ? "люди" : "точки"} — ${typed(nameOfScope(view))}`
        : "точка — фильтр · человек — досье"
    }</span>
      <span class="analysis-links"><a class="btn btn-quiet btn-sm" href="#points">Все точки</a><a class="btn btn-quiet btn-sm" href="#staff">Все люди</a></span>`,
    body: html`<div class="analysis-columns">${column("Точки", "point")}${column("Люди", "person")}</div>`,
    marks: { id: "analysisPeople" },
  });
}
