/*
 * Routes clicks in the shift list and its tools, and changes of the business date, to bridge
 * functions. Filters, sorting and folding are written to the shared `state` first and then drawn
 * by a render call, while add-on, check and employee actions go straight to the bridge.
 */
import { closest } from "../../../lib/dom/dom";
import { type BridgeOf, delegate, field, flip, isOnControl, type Rule } from "../../../lib/dom/delegate";

export const WORKDAY_CALLS = [
  "getState",
  "openBusinessDate",
  "renderBeta",
  "renderBetaView",
  "handleRouteAction",
  "handleTableClick",
  "handleChecksBoardClick",
  "changeAddonIssue",
  "openAddonCorrection",
  "openEmpCardForRow",
] as const;

function rowIdOf(element: HTMLElement): string {
  return element.closest<HTMLElement>("[data-row-id]")?.dataset.rowId ?? "";
}

export function bindWorkdayEvents(bridge: BridgeOf<typeof WORKDAY_CALLS>): void {
  // Read once at binding, so the handlers rely on the bridge keeping this same object.
  const state = bridge.getState();

  function filterShifts({ dataset }: HTMLElement): void {
    state._betaShiftFilter = dataset.betaShiftFilter ?? "all";
    bridge.renderBeta();
  }

  function sortShifts({ dataset }: HTMLElement): void {
    state._betaSort = dataset.betaSort ?? "";
    bridge.renderBeta();
  }

  /** The view of only the finished shifts is always unfolded; folding it returns to all shifts. */
  function foldFinished(): void {
    // Has to be worked out before the filter is reset below: with the filter at "closed" the
    // result is `true`, whatever the flag was.
    state._betaClosedCollapsed = state._betaShiftFilter === "closed" || !state._betaClosedCollapsed;
    state._betaShiftFilter = "all";
    bridge.renderBeta();
  }

  function foldCard(inside: HTMLElement): void {
    flip(state._betaOpen, rowIdOf(inside));
    bridge.renderBetaView({ summaryOnly: true });
  }

  function foldAllCards(): void {
    // Takes only the direct children of the list. With two of three cards open `allOpen` is false,
    // so all three are opened; the next click folds them.
    const ids = [...document.querySelectorAll<HTMLElement>("#betaList > [data-row-id]")].map(rowIdOf);
    const allOpen = ids.every((id) => state._betaOpen.has(id));
    for (const id of ids) state._betaOpen[allOpen ? "delete" : "add"](id);
    bridge.renderBeta();
  }

  function issueAddon(button: HTMLElement): void {
    void bridge.changeAddonIssue(
      rowIdOf(button),
      button.dataset.addonIssue ?? "",
      button.dataset.addonDelta ?? 0,
      button,
    );
  }

  function deleteAddonSale({ dataset }: HTMLElement): void {
    bridge.openAddonCorrection(dataset.addonDelete ?? "");
    // The focus waits for a later task, after the correction form has been requested; without such
    // a field nothing happens.
    setTimeout(() => document.getElementById("addonCorrectionReason")?.focus());
  }

  function openEmployeeCard({ dataset }: HTMLElement): void {
    // Looked up at the time of the click; an id that is no longer in `rows` opens nothing.
    const row = state.rows.find(({ id }) => id === dataset.betaEmpcard);
    if (row) bridge.openEmpCardForRow(row);
  }

  const filterRule: Rule = ["[data-beta-shift-filter]", filterShifts];
  // The order matters: specific buttons stand before `.beta-line`, which contributes `false` on a
  // control or a revision chip instead of folding, and the table handler comes last.
  delegate("click", "#betaList", [
    filterRule,
    ["[data-beta-closed-toggle]", foldFinished],
    ["#betaList", (_list, event) => bridge.handleRouteAction(event)],
    ["[data-addon-issue]", issueAddon],
    ["[data-addon-correct]", ({ dataset }) => bridge.openAddonCorrection(dataset.addonCorrect ?? "")],
    ["[data-addon-delete]", deleteAddonSale],
    [
      "[data-edit-check-adm], [data-delete-check-adm], [data-apply-rev]",
      (_button, event) => bridge.handleChecksBoardClick(event),
    ],
    ["[data-beta-empcard]", openEmployeeCard],
    ["[data-beta-toggle]", foldCard],
    // On a touch screen the whole line acts as the chevron.
    [".beta-line", (line, event) => !isOnControl(event) && !closest(event, "[data-rev-chip]") && foldCard(line)],
    ["#betaList", (_list, event) => bridge.handleTableClick(event)],
  ]);
  delegate("click", "#betaTools", [filterRule, ["[data-beta-sort]", sortShifts], ["[data-beta-expand]", foldAllCards]]);
  delegate("change", "#businessDate", [field("input", ({ value }) => bridge.openBusinessDate(value))]);
}
