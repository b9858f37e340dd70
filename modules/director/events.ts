/*
 * Turns clicks, key presses and changes inside the director's page into changes of the shared
 * state and calls on a bridge. Handlers are attached to the page and matched by the controls' data
 * attributes, whose values carry the id, city, date or mode to act on. A handler that keeps a
 * choice writes it to the state first and asks for the drawing afterwards, since the drawing
 * functions are not given the new value. Reads, writes and dialogs are left to the bridge.
 */
import {
  type BridgeOf,
  delegate,
  field,
  flip,
  isActivationKey,
  isOnControl,
  marked,
  repainting,
} from "../../lib/dom/delegate";
import { addMonthsIso } from "../../lib/domain/calendar";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { openCityDay } from "../../lib/screen/open-city-day";
import { chooseComparison, chooseView } from "../../lib/screen/remembered-views";
import { bindOwnersSplit, OWNERS_SPLIT_CALLS } from "./owners-split";

/**
 * The bridge's type is derived from these exact names, so a call used by a new handler has to be
 * listed here too.
 */
export const DIRECTOR_CALLS = [
  ...OWNERS_SPLIT_CALLS,
  "cityDateIso",
  "selectCity",
  "openBusinessDate",
  "askConfirm",
  "loadDir",
  "ensureDirPrev",
  "scrollTodayIntoView",
  "renderDir",
  "renderDirBeta",
  "renderDirTable",
  "renderDirbRace",
  "renderDirbDirExpense",
  "renderDirbOpenDrawers",
  "editDirExpense",
  "deleteDirExpense",
  "dirbAddMenu",
  "dirbSaveSettle",
  "dirbEditSettle",
  "dirbToggleDay",
  "mclOpenDialog",
  "mclReopen",
  "mclLoad",
  "mclState",
] as const;

/**
 * A negative amount counts as activity as well: a transfer of -1 keeps the day among the active
 * ones.
 */
function isActiveDay(day: Record<string, unknown>, today: string): boolean {
  const hasMoney = [day.oborot, day.transfer, day.dirExpense].some((amount) => asNumber(amount) !== 0);
  return hasMoney || (Array.isArray(day.openCities) && day.openCities.length > 0) || day.date === today;
}

/** A button is pressed by the browser itself. */
function pressByKey(control: HTMLElement, event: KeyboardEvent): void {
  // A button is left out because its own click would come on top of this one and run the handler
  // twice. For other elements the default is stopped, as Space would also scroll the page.
  if (!isActivationKey(event) || control.matches("button")) return;
  event.preventDefault();
  control.click();
}

export function bindDirectorEvents(bridge: BridgeOf<typeof DIRECTOR_CALLS>): void {
  const state = bridge.getState();
  const changeBoard = repainting(state, () => bridge.renderDirBeta());

  function stepMonth(step: number): void {
    // With no month chosen, the step starts from the city's current one: "2026-07-16" is cut to
    // "2026-07", and a step of -1 gives "2026-06".
    state.dirMonth = addMonthsIso(state.dirMonth || bridge.cityDateIso().slice(0, 7), step);
    bridge.loadDir(true);
  }

  function chooseRaceMode(mode: string): void {
    // Any mode other than the two named falls back to turnover, so an unknown mark cannot reach
    // the state.
    state._dirbRaceMode = mode === "net" || mode === "margin" ? mode : "oborot";
    bridge.renderDirbRace();
  }

  function openCitySummary(city: string): void {
    if (!city) return;
    // The choice of the city is not awaited, so the address changes at once, whether or not the
    // city is accepted later.
    if (city !== state.summaryCity) void bridge.selectCity(city);
    location.hash = "#summary-beta";
  }

  function foldExpenseForm(): void {
    state._dirbDirExpAdd = !state._dirbDirExpAdd;
    bridge.renderDirbDirExpense();
    // The focus is set after the drawing, so that it goes to the field as it now stands in the
    // page. Folding the form moves no focus.
    if (state._dirbDirExpAdd) document.getElementById("dirExpenseAmount")?.focus();
  }

  function editExpense(id: string, { dataset }: HTMLElement): void {
    const { dirExpenseDate: date = "", dirExpenseAmount: amount, dirExpenseComment: comment = "" } = dataset;
    bridge.editDirExpense({ id, date, amount: asNumber(amount), comment });
  }

  async function deleteExpense(id: string, { dataset }: HTMLElement): Promise<void> {
    // A missing amount or comment drops out together with its separator. An amount of 500 with the
    // comment «такси» reads «500 ₽ · такси», and with neither the question has no brackets.
    const amount = dataset.dirExpenseAmount && `${dataset.dirExpenseAmount} ₽`;
    const details = [amount, dataset.dirExpenseComment].filter(Boolean).join(" · ");
    const question = details
      ? `Удалить дир-расход (${details})? Это изменит дележ владельцев.`
      : "Удалить дир-расход? Это изменит дележ владельцев.";
    if (await bridge.askConfirm(question)) bridge.deleteDirExpense(id);
  }

  function editPayment(id: string, { dataset }: HTMLElement): void {
    // An empty mode becomes "add" just like a missing one, while an empty label or comment is
    // passed on as it is.
    bridge.dirbEditSettle(
      Number(id),
      asNumber(dataset.amt),
      dataset.label ?? "",
      dataset.mode || "add",
      dataset.comment ?? "",
    );
  }

  /** Folding takes the hidden days along, so that none comes back open. */
  function foldAllDays(): void {
    const today = bridge.cityDateIso();
    const days = asRecords(asRecord(state.dirSummary).days);
    const shown = days.filter((day) => state._dirbShowEmpty || isActiveDay(day, today)).map((day) => asText(day.date));
    const open = state._dirbOpen ?? new Set();
    // Only the shown days decide whether this press folds or unfolds. The check of the length is
    // needed because `every` is true for an empty list.
    const allOpen = shown.length > 0 && shown.every((date) => open.has(date));
    // With 01 and 03 shown and a hidden 02 open, the first press opens 01, 02 and 03, and the next
    // one empties the set.
    changeBoard({ _dirbOpen: new Set(allOpen ? [] : [...open, ...shown]) });
  }

  function foldTableDay({ dataset }: HTMLElement): void {
    state._dirOpenDays ??= new Set();
    flip(state._dirOpenDays, dataset.dirDay ?? "");
    bridge.renderDirTable();
  }

  function scrollToToday(): void {
    const table = document.getElementById("dirTableScroll");
    const row = table?.querySelector("tr.is-today");
    if (!table || !row) return;
    // A table that overflows by more than 4 pixels scrolls within itself. Otherwise it has nothing
    // to scroll, and the page is moved to the row instead.
    if (table.scrollHeight > table.clientHeight + 4) bridge.scrollTodayIntoView(table);
    else row.scrollIntoView({ behavior: "smooth", block: "center" });
  }

  async function compareMonths({ checked }: HTMLInputElement): Promise<void> {
    chooseComparison(state, checked);
    bridge.renderDir();
    if (!checked) return;
    // The first drawing shows the switch's new position without waiting for the read. `allSettled`
    // lets a failed read through, so the second drawing takes place either way.
    await Promise.allSettled([bridge.ensureDirPrev()]);
    bridge.renderDir();
  }

  // The row entries ignore a click that fell on a control inside the row, as that control has its
  // own action and the day would fold as well. A view choice is drawn only when it differs from
  // the current one, which `chooseView` tells by its result.
  delegate("click", "#dirPage", [
    marked("data-dirb-prev", () => stepMonth(-1)),
    marked("data-dirb-next", () => stepMonth(1)),
    marked("data-dirb-race-mode", chooseRaceMode),
    marked("data-dirb-race-city", openCitySummary),
    marked("data-dirb-direxp-add", foldExpenseForm),
    marked("data-dir-expense-edit", editExpense),
    marked("data-dir-expense-delete", deleteExpense),
    marked("data-dirb-expand-all", foldAllDays),
    marked("data-dirb-toggle-empty", () => changeBoard({ _dirbShowEmpty: !state._dirbShowEmpty })),
    ...bindOwnersSplit(bridge),
    marked("data-dirb-settle-save", (partner) => bridge.dirbSaveSettle(partner)),
    marked("data-mcl-close", () => bridge.mclOpenDialog()),
    marked("data-mcl-reopen", () => bridge.mclReopen()),
    marked("data-mcl-retry", () => bridge.mclLoad(asRecord(bridge.mclState()).month, true)),
    marked("data-dirb-add-open", () => bridge.dirbAddMenu()),
    marked("data-dirb-settle-edit", editPayment),
    marked("data-dirb-go-day", (city, { dataset }) => openCityDay(bridge, city, dataset.dirbGoDate)),
    marked(
      "data-dirb-metric",
      (metric) => chooseView(state, "_dirbDrillMetric", metric) && bridge.renderDirbOpenDrawers(),
    ),
    marked("data-dirb-toggle", (date) => bridge.dirbToggleDay(date)),
    [".dirb-trow[data-date]", ({ dataset }, event) => !isOnControl(event) && bridge.dirbToggleDay(dataset.date)],
    marked("data-dir-density", (density) => chooseView(state, "dirDensity", density) && bridge.renderDir()),
    marked("data-dir-group", (grouping) => chooseView(state, "dirGroup", grouping) && bridge.renderDir()),
    ["tr.has-drill[data-dir-day]", (row, event) => !isOnControl(event) && foldTableDay(row)],
    ["#dirTodayJump", scrollToToday],
  ]);
  // A key press ends in a click on the same element, so the city is opened by the click handler
  // above and needs no second path.
  delegate("keydown", "#dirPage", [["[data-dirb-race-city]", pressByKey]]);
  delegate("change", "#dirPage", [field("#dirCompare", compareMonths)]);
}
