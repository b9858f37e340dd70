/*
 * Turns clicks and month choices on the summary page into changes of the shared state and calls of
 * the bridge. The click rules form one ordered list: a rule that returns false leaves the click to
 * the rules below it, so their order is part of the behaviour. Both the step buttons and the month
 * list end in setSummaryMonth, which drops what was held for the old month before the new one is
 * loaded.
 */
import { type BridgeOf, choice, delegate, isOnControl, marked, repainting } from "../../lib/dom/delegate";
import { closest } from "../../lib/dom/dom";
import { addMonthsIso } from "../../lib/domain/calendar";
import { asText } from "../../lib/parse";
import { openCityDay } from "../../lib/screen/open-city-day";

/**
 * Names the bridge functions this module may call; the type of the bridge is derived from this
 * list, so a new call has to be added here first.
 */
export const SUMMARY_CALLS = [
  "getState",
  "cityDateIso",
  "selectCity",
  "openBusinessDate",
  "currentMonthStr",
  "loadSummary",
  "downloadSummaryCsv",
  "downloadSummaryXlsx",
  "sumbToggleSumMode",
  "sumbClearSelection",
  "sumbToggleCell",
  "sumbExpandAll",
  "sumbToggleDay",
  "handleShipmentClick",
  "renderSumbRace",
  "renderSummaryBeta",
  "renderSummaryKpis",
  "openHomebCityDrill",
] as const;

const FLASH_MS = 1300;

function flashDay({ dataset }: HTMLElement): void {
  const row = document.querySelector<HTMLElement>(`#summaryBody tr[data-date="${CSS.escape(dataset.date ?? "")}"]`);
  // A bar may stand for a day that has no row in the table; then there is nothing to scroll to.
  if (!row) return;
  row.scrollIntoView({ behavior: "smooth", block: "center" });
  row.classList.remove("row-flash");
  // Measuring between the two changes makes a repeated click start the animation again.
  row.getBoundingClientRect();
  row.classList.add("row-flash");
  setTimeout(() => row.classList.remove("row-flash"), FLASH_MS);
}

/**
 * Moves the selection within the table body: the old cell loses it first, and a click on the
 * selected cell just clears it. Clicks in a comment field leave the selection as it is.
 */
function selectCell(cell: HTMLElement, event: Event): void {
  if (closest(event, ".comment-edit")) return;
  const selected = document.querySelector("#summaryBody .is-selected");
  selected?.classList.remove("is-selected");
  if (selected !== cell) cell.classList.add("is-selected");
}

export function bindSummaryEvents(bridge: BridgeOf<typeof SUMMARY_CALLS>): void {
  // Taken once at binding, so the handlers count on this same object being changed in place and
  // not replaced.
  const state = bridge.getState();
  const changeBoard = repainting(state, () => bridge.renderSummaryBeta());
  const changeMonth = repainting(state, () => bridge.loadSummary(true));
  const changeRace = repainting(state, () => bridge.renderSumbRace());

  function setSummaryMonth(month: string): void {
    // Lets through months 01 to 12 in the form "2026-07"; an empty choice or "2026-13" is dropped.
    // The month already shown is not loaded again.
    if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(month) || month === state.summaryMonth) return;
    // Has to come before the change below, which sets the controller to null and so loses the
    // handle on the running read.
    state._summaryAbortController?.abort();
    // The month and the data held by city change together, so the load that follows cannot meet
    // July's marks under August's name.
    changeMonth({
      summaryMonth: month,
      summaryByCity: {},
      summaryTargetByCity: {},
      summaryDecadeTargetsByCity: {},
      summaryMarksByCity: {},
      summaryReceiptsByCity: {},
      summaryExpenseDetailsByKey: {},
      summaryExpenseDetailsLoading: {},
      summaryLoading: false,
      summaryError: false,
      prefetchStarted: false,
      _summaryAbortController: null,
      _summaryLoadingScope: null,
      _sumbEmptyOpen: false,
      _sumbShiftsKey: null,
      _sumbShiftsByDate: null,
    });
  }

  function stepMonth(step: number): void {
    // Without a chosen month the step starts from the current one, and failing that from the
    // city's date: "2026-07-15" gives "2026-07".
    const shown = state.summaryMonth || asText(bridge.currentMonthStr()) || bridge.cityDateIso().slice(0, 7);
    setSummaryMonth(addMonthsIso(shown, step));
  }

  // Returns whether the click was used for the sum. False lets a plain click go on to the shipment
  // and row rules, as a cell lies inside its row.
  function addToSum(cell: HTMLElement, event: MouseEvent): boolean {
    if (!(state.sumbSumMode || event.ctrlKey || event.metaKey || event.shiftKey)) return false;
    event.preventDefault();
    bridge.sumbToggleCell(cell);
    return true;
  }

  function drillInto(key: string): void {
    if (state.layoutEditing || !state.summary) return;
    // A second press on the same figure closes its details, while a press on another figure
    // switches to that one.
    state.summaryDrillKey = state.summaryDrillKey === key ? null : key;
    bridge.renderSummaryKpis(state.summary);
    if (!state.summaryDrillKey) return;
    // Looked up after the render, so the scroll goes to the details as they now stand.
    document.getElementById("summaryDrill")?.scrollIntoView({ behavior: "smooth", block: "nearest" });
  }

  // Shift or sum mode is settled before shipment marks, and those before the row. The row rule in
  // turn skips clicks on controls, so a button inside a row does not fold the day as well.
  delegate("click", "#summaryPage", [
    marked("data-sumb-prev", () => stepMonth(-1)),
    marked("data-sumb-next", () => stepMonth(1)),
    marked("data-sumb-csv", () => bridge.downloadSummaryCsv()),
    marked("data-sumb-xlsx", () => bridge.downloadSummaryXlsx()),
    marked("data-sumb-sum", () => bridge.sumbToggleSumMode()),
    marked("data-sumb-sumclear", () => bridge.sumbClearSelection()),
    [".sc-sel", addToSum],
    marked("data-sumb-race-metric", (metric) => changeRace({ _sumbRaceMetric: metric })),
    marked("data-sumb-race-city", (city) => bridge.openHomebCityDrill(city)),
    marked("data-sumb-future", () => changeBoard({ _sumbFutureOpen: !state._sumbFutureOpen })),
    ["#summaryPage", (_page, event) => bridge.handleShipmentClick(event) === true],
    marked("data-sumb-expand-all", () => bridge.sumbExpandAll()),
    marked("data-sumb-goto", (date) => openCityDay(bridge, state.summaryCity, date)),
    marked("data-sumb-toggle", (date) => bridge.sumbToggleDay(date)),
    [".sumb-trow[data-date]", ({ dataset }, event) => !isOnControl(event) && bridge.sumbToggleDay(dataset.date)],
    [".trend-bar[data-date]", flashDay],
    marked("data-kpi", drillInto),
    ["#summaryBody td", selectCell],
  ]);
  delegate("change", "#summaryPage", [choice("#summaryMonthSelect", ({ value }) => setSummaryMonth(value))]);
}
