/*
 * Drives the search window and the hotkey help. Typed text goes through `renderResults`, which
 * keeps the query, schedules the content search and paints at once; `repaint` is also that
 * search's callback, so records join the commands when they arrive. Keys and the mouse move one
 * shared selection, and `runActive` runs it.
 */
import { closest } from "../../lib/dom/dom";
import { paint } from "../../lib/dom/paint";
import { showToast } from "../toast/toast";
import { buildCommands } from "./commands";
import { createContentSearch } from "./content-search";
import { handleGlobalHotkeys, type Overlays } from "./hotkeys";
import { hotkeysHtml } from "./markup";
import { openNavItems } from "./navigation";
import { byId, closeOnBackdrop, closeSearch, hideOverlay, isShown, showOverlay } from "./overlays";
import { clearResults, moveSelection, paintResults, select, selectedRow } from "./results";

const search = createContentSearch(repaint);

let isWired = false;
let query = "";
/** Enter was pressed before the search had found anything. */
let isAwaited = false;

const isOpen = () => isShown(byId("cmdkOverlay"));

/**
 * May be called after the window was closed, hence the first check. An Enter pressed too early
 * stays pending while loading lasts, then runs the selected row if records came, and is forgotten
 * if none did.
 */
function repaint(): void {
  if (!isOpen()) return;
  const content = search.present();
  paintResults(query, buildCommands(openHotkeysHelp), content);
  if (!isAwaited || content.loading) return;
  isAwaited = false;
  if (content.results.length) void runActive();
}

function renderResults(text: string): void {
  query = text.trim();
  // New text cancels an Enter that was meant for the previous text.
  isAwaited = false;
  search.schedule(query);
  repaint();
}

/** The window is open, and something may be typed in it already. */
export function startSearch(): void {
  bindCommandPalette();
  clearResults();
  renderResults(byId<HTMLInputElement>("cmdkInput")?.value ?? "");
}

export function openHotkeysHelp(): boolean {
  const [overlay, grid] = [byId("hotkeysOverlay"), byId("hotkeysGrid")];
  if (!overlay || !grid) return false;
  // Closing the search first returns the focus to the page, so `showOverlay` remembers the page's
  // element and not the search field.
  closeSearch();
  paint(grid, hotkeysHtml(openNavItems()));
  if (!isShown(overlay)) showOverlay(overlay, byId("hotkeysClose"));
  return true;
}

function closeHotkeysHelp(): void {
  hideOverlay(byId("hotkeysOverlay"));
}

async function runActive(): Promise<void> {
  const row = selectedRow();
  // Neither case runs a row: the same query is scheduled and painted again.
  if (row === "retry" || search.identityChanged()) return renderResults(query);
  if (!row) {
    isAwaited = search.present().loading;
    return;
  }
  // Closing hands the focus back, so it comes before the action, which may then move the focus
  // itself.
  closeSearch();
  try {
    await row.run();
  } catch (error) {
    console.error("cmdk action failed", error);
    showToast("Не удалось выполнить действие", "error");
  }
}

/**
 * Only the keys listed here lose their default action. `End` passes infinity because `select`
 * clamps it to the last row.
 */
const INPUT_KEYS = new Map<string, (event: KeyboardEvent) => unknown>([
  ["ArrowDown", () => moveSelection(1)],
  ["ArrowUp", () => moveSelection(-1)],
  ["Tab", ({ shiftKey }) => moveSelection(shiftKey ? -1 : 1)],
  ["Home", () => select(0)],
  ["End", () => select(Number.POSITIVE_INFINITY)],
  ["Enter", runActive],
]);

const OVERLAYS: Overlays = {
  paletteIsOpen: isOpen,
  helpIsShown: () => isShown(byId("hotkeysOverlay")),
  openHelp: openHotkeysHelp,
  closeHelp: closeHotkeysHelp,
};

/**
 * The answer lets a click between the rows run nothing.
 */
function selectRowUnder(event: Event): boolean {
  const row = closest(event, ".cmdk-item");
  if (row) select(Number(row.dataset.idx));
  return row !== null;
}

export function bindCommandPalette(): void {
  if (isWired) return;
  const [input, list] = [byId<HTMLInputElement>("cmdkInput"), byId("cmdkResults")];
  if (!input || !list) return;
  // Set only once both elements are found, so a call made too early can be repeated.
  isWired = true;

  input.addEventListener("input", () => renderResults(input.value));
  input.addEventListener("keydown", (event) => {
    const action = INPUT_KEYS.get(event.key);
    if (action) event.preventDefault();
    action?.(event);
  });
  list.addEventListener("mousemove", selectRowUnder);
  list.addEventListener("click", (event) => selectRowUnder(event) && runActive());
  closeOnBackdrop(byId("hotkeysOverlay"), closeHotkeysHelp);
  byId("hotkeysClose")?.addEventListener("click", closeHotkeysHelp);
  document.addEventListener("keydown", (event) => handleGlobalHotkeys(event, OVERLAYS), true);
  addEventListener("hashchange", closeHotkeysHelp);
}
