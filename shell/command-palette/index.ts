import { closest } from "../../lib/dom/dom";
import { paint } from "../../lib/dom/paint";
import { publish } from "../../lib/publish";
import { borrowFocus, bridge, byId, nextFrame, type PaletteBridge, useBridge } from "./bridge";
import { buildCommands } from "./commands";
import { createContentSearch } from "./content-search";
import { disarmChord, handleGlobalHotkeys, type Overlays } from "./hotkeys";
import { hotkeysHtml } from "./markup";
import { navigateRoute, openNavItems, openSearchResult, openWorkDayAt, searchList } from "./navigation";
import { clearResults, moveSelection, paintResults, select, selectedRow } from "./results";

const search = createContentSearch(repaint);

let isWired = false;
let isOpen = false;
let query = "";
let returnFocus: (() => void) | undefined;

function repaint(): void {
  paintResults(query, buildCommands(openHotkeysHelp), search.present());
}

function renderResults(text: string): void {
  query = text.trim();
  search.schedule(isOpen ? query : "");
  repaint();
}

function showOverlay(overlay: HTMLElement, firstControl: HTMLElement | undefined): void {
  returnFocus = borrowFocus();
  overlay.hidden = false;
  firstControl?.focus();
}

function hideOverlay(overlay: HTMLElement | undefined): void {
  if (!overlay || overlay.hidden) return;
  overlay.hidden = true;
  returnFocus?.();
}

function open(): boolean {
  const [overlay, input] = [byId("cmdkOverlay"), byId<HTMLInputElement>("cmdkInput")];
  if (!overlay || !input || isOpen || bridge.getState?.().portalMode) return false;
  isOpen = true;
  disarmChord();
  closeHotkeysHelp();
  input.value = "";
  showOverlay(overlay, input);
  renderResults("");
  // A field that the palette took the focus from may save and repaint itself, and take it back.
  nextFrame(() => isOpen && input.focus());
  return true;
}

function close(): boolean {
  if (!isOpen) return false;
  isOpen = false;
  search.invalidate();
  clearResults();
  hideOverlay(byId("cmdkOverlay"));
  return true;
}

function toggle(): void {
  if (!close()) open();
}

function openHotkeysHelp(): boolean {
  const [overlay, grid] = [byId("hotkeysOverlay"), byId("hotkeysGrid")];
  if (!overlay || !grid) return false;
  close();
  paint(grid, hotkeysHtml(openNavItems()));
  if (overlay.hidden) showOverlay(overlay, byId("hotkeysClose"));
  return true;
}

function closeHotkeysHelp(): void {
  hideOverlay(byId("hotkeysOverlay"));
}

async function runActive(): Promise<void> {
  const row = selectedRow();
  if (row === "retry" || search.identityChanged()) return renderResults(query);
  if (!row) return;
  close();
  try {
    await row.run();
  } catch (error) {
    bridge.logError?.("cmdk action failed", error);
    bridge.showToast?.("Не удалось выполнить действие", "error");
  }
}

const INPUT_KEYS = new Map<string, (event: KeyboardEvent) => unknown>([
  ["Escape", close],
  ["ArrowDown", () => moveSelection(1)],
  ["ArrowUp", () => moveSelection(-1)],
  ["Tab", ({ shiftKey }) => moveSelection(shiftKey ? -1 : 1)],
  ["Home", () => select(0)],
  ["End", () => select(Number.POSITIVE_INFINITY)],
  ["Enter", runActive],
]);

const OVERLAYS: Overlays = {
  paletteIsOpen: () => isOpen,
  helpIsShown: () => byId("hotkeysOverlay")?.hidden === false,
  togglePalette: toggle,
  openHelp: openHotkeysHelp,
  closeHelp: closeHotkeysHelp,
};

function selectRowUnder(event: Event): boolean {
  const row = closest(event, ".cmdk-item");
  if (row) select(Number(row.dataset.idx));
  return row !== null;
}

function closeOnBackdrop(overlay: HTMLElement | undefined, dismiss: () => unknown): void {
  overlay?.addEventListener("mousedown", (event) => {
    if (event.target !== overlay) return;
    // The press itself would take away the focus that closing has just handed back.
    event.preventDefault();
    dismiss();
  });
}

function setup(): boolean {
  if (isWired) return true;
  const [overlay, input, list] = [byId("cmdkOverlay"), byId<HTMLInputElement>("cmdkInput"), byId("cmdkResults")];
  if (!overlay || !input || !list) return false;
  isWired = true;

  input.addEventListener("input", () => renderResults(input.value));
  input.addEventListener("keydown", (event) => {
    const action = INPUT_KEYS.get(event.key);
    if (action) event.preventDefault();
    action?.(event);
  });
  // The keys are heard by the input alone, so a press beside it must leave the focus there.
  overlay.addEventListener("mousedown", (event) => event.target === input || event.preventDefault());
  list.addEventListener("mousemove", selectRowUnder);
  list.addEventListener("click", (event) => selectRowUnder(event) && runActive());
  closeOnBackdrop(overlay, close);
  closeOnBackdrop(byId("hotkeysOverlay"), closeHotkeysHelp);
  byId("cmdkTrigger")?.addEventListener("click", open);
  byId("cmdkClose")?.addEventListener("click", close);
  byId("hotkeysClose")?.addEventListener("click", closeHotkeysHelp);
  bridge.getDocument?.().addEventListener("keydown", (event) => handleGlobalHotkeys(event, OVERLAYS), true);
  // «Назад» and a notification open another screen under them.
  addEventListener("hashchange", () => {
    close();
    closeHotkeysHelp();
  });
  return true;
}

const operations = {
  setup,
  toggle,
  open,
  close,
  renderResults,
  navigateRoute,
  searchList,
  openSearchResult,
  openWorkDayAt,
  openHotkeysHelp,
  closeHotkeysHelp,
};

function bind(next: PaletteBridge): typeof operations {
  search.invalidate();
  useBridge(next);
  return commandPalette;
}

export const commandPalette = publish("TarkelCommandPalette", { bind, ...operations });

declare global {
  var TarkelCommandPalette: typeof commandPalette | undefined;
}
