// What a click in the card list and its tool row does.
import { closest } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";
import { errorMessage } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { changeAddonIssue, handleChecksBoardClick, openAddonCorrection } from "./late";
import { elements, engine, host, state } from "./page";
import { paintBoard } from "./view/board";

/**
 * The search starts at the element itself, so a card yields its own id. Outside a card the answer
 * is an empty string.
 */
function rowIdOf(element: HTMLElement): string {
  return element.closest<HTMLElement>("[data-row-id]")?.dataset.rowId ?? "";
}

/**
 * The change goes into the shared state first, because the repaint is given no arguments and takes
 * the view from there.
 */
function showList(view: Partial<typeof state>): void {
  Object.assign(state, view);
  paintBoard();
}

/** The view of only the finished shifts is always unfolded; folding it returns to all shifts. */
function foldFinished(): void {
  // With the filter on "closed" this gives true whatever the flag was, so the finished shifts
  // fold. With another filter the flag simply flips: true becomes false and they unfold. Either
  // way the filter ends at "all".
  const collapsed = state._betaShiftFilter === "closed" || !state._betaClosedCollapsed;
  showList({ _betaClosedCollapsed: collapsed, _betaShiftFilter: "all" });
}

function foldCard(inside: HTMLElement): void {
  // Set.delete answers true only if the id was there, so one call both closes an open card and
  // tells that a closed one must be added.
  if (!state._betaOpen.delete(rowIdOf(inside))) state._betaOpen.add(rowIdOf(inside));
  paintBoard({ summaryOnly: true });
}

function foldAllCards(): void {
  // Only direct children count, so a nested element that carries a row id is not taken for a card.
  const ids = [...elements.betaList.querySelectorAll<HTMLElement>(":scope > [data-row-id]")].map(rowIdOf);
  // One closed card is enough to make the press mean "open". With two of three open, all three end
  // up open, and the next press closes them. Ids of cards not in the list stay as they were.
  const allOpen = ids.every((id) => state._betaOpen.has(id));
  for (const id of ids) state._betaOpen[allOpen ? "delete" : "add"](id);
  paintBoard();
}

async function deleteAddonSale(saleId: string): Promise<void> {
  // The focus waits until the opening has finished; if the opening fails, this line is never
  // reached.
  await openAddonCorrection(saleId);
  elements.addonCorrectionReason.focus();
}

async function deleteRow(rowId: string): Promise<void> {
  // The failure ends here as a toast, so the promise given to the action binding still resolves.
  await engine.deleteRow(rowId).catch((error) => host.toast(errorMessage(error, "Не удалось удалить выход"), "error"));
}

/** As if it had been chosen from the field's own list. */
function chooseName(name: string, button: HTMLElement): void {
  const field = button.closest("[data-row-id]")?.querySelector<HTMLInputElement>('[data-field="employee"]');
  if (!field) return;
  field.value = name;
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

/** On a touch screen the whole line acts as the chevron. */
function foldByLine(event: Event): void {
  const line = closest(event, ".beta-line");
  if (line && !closest(event, "input, select, button, a, label, summary")) foldCard(line);
}

/**
 * Connects the card list and its tool row to their actions. Both containers share the same filter
 * handler, and each action name must match the one in the drawn markup.
 */
export function wireCardClicks(): void {
  const { betaList, workdayTools } = elements;
  // The parameter is named like the state field so that the shorthand object is already the patch
  // for showList; renaming it would write to another field.
  const filter = (_betaShiftFilter: string) => showList({ _betaShiftFilter });
  const editCheck = (_id: string, _button: HTMLElement, event: Event) => handleChecksBoardClick(event);
  // The engine gets the click first. Only when it answers with something falsy may the click fold
  // the card, so one press does not do both.
  betaList.addEventListener("click", (event) => engine.handleRouteAction(event) || foldByLine(event));
  bindActions(host, betaList, {
    click: {
      "beta-shift-filter": filter,
      "beta-closed-toggle": foldFinished,
      "beta-toggle": (_value, button) => foldCard(button),
      "beta-empcard": (rowId) => globals.openEmpCardForRow(rowId),
      "delete-row": deleteRow,
      "workday-set-takings": (sum, button) => engine.setRowTakings(rowIdOf(button), Number(sum)),
      "workday-person": chooseName,
      "drop-unknown-name": engine.dropUnknownName,
      "addon-issue": (product, button) =>
        changeAddonIssue(rowIdOf(button), product, button.dataset.addonDelta ?? 0, button),
      "addon-correct": openAddonCorrection,
      "addon-delete": deleteAddonSale,
      "edit-check-adm": editCheck,
      "delete-check-adm": editCheck,
    },
  });
  bindActions(host, workdayTools, {
    click: {
      "beta-shift-filter": filter,
      "beta-sort": (_betaSort) => showList({ _betaSort }),
      "beta-expand": foldAllCards,
    },
  });
}
