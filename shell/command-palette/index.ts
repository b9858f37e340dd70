import { closest } from "../../lib/dom/dom";
import { paint } from "../../lib/dom/paint";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { buildCommands } from "./commands";
import { createContentSearch } from "./content-search";
import { disarmChord, handleGlobalHotkeys, type Overlays } from "./hotkeys";
import { hotkeysHtml } from "./markup";
import { openNavItems } from "./navigation";
import { clearResults, moveSelection, paintResults, select, selectedRow } from "./results";

const search = createContentSearch(repaint);

let isWired = false;
let isOpen = false;
let query = "";
/** Enter was pressed before the search had found anything. */
let isAwaited = false;
let returnFocus: (() => void) | undefined;

function repaint(): void {
  const content = search.present();
  paintResults(query, buildCommands(openHotkeysHelp), content);
  if (!isAwaited || content.loading) return;
  isAwaited = false;
  if (content.results.length) void runActive();
}

function byId<Found extends HTMLElement = HTMLElement>(id: string): Found | undefined {
  return document.querySelector<Found>(`#${id}`) ?? undefined;
}

/** Answers the function that hands the focus back to whoever has it now. */
function borrowFocus(): () => void {
  const owner = document.activeElement;
  return () => {
    if (owner instanceof HTMLElement && owner.isConnected) owner.focus({ preventScroll: true });
  };
}

function renderResults(text: string): void {
  query = text.trim();
  isAwaited = false;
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

export function open(): boolean {
  const [overlay, input] = [byId("cmdkOverlay"), byId<HTMLInputElement>("cmdkInput")];
  if (!overlay || !input || isOpen || state.portalMode) return false;
  isOpen = true;
  disarmChord();
  closeHotkeysHelp();
  input.value = "";
  showOverlay(overlay, input);
  renderResults("");
  // A field that the palette took the focus from may save and repaint itself, and take it back.
  requestAnimationFrame(() => isOpen && input.focus());
  return true;
}

export function close(): boolean {
  if (!isOpen) return false;
  isOpen = false;
  isAwaited = false;
  search.invalidate();
  clearResults();
  hideOverlay(byId("cmdkOverlay"));
  return true;
}

function toggle(): void {
  if (!close()) open();
}

export function openHotkeysHelp(): boolean {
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
  if (!row) {
    isAwaited = search.present().loading;
    return;
  }
  close();
  try {
    await row.run();
  } catch (error) {
    console.error("cmdk action failed", error);
    showToast("Не удалось выполнить действие", "error");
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

export function setupCommandPalette(): void {
  if (isWired) return;
  const [overlay, input, list] = [byId("cmdkOverlay"), byId<HTMLInputElement>("cmdkInput"), byId("cmdkResults")];
  if (!overlay || !input || !list) return;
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
  document.addEventListener("keydown", (event) => handleGlobalHotkeys(event, OVERLAYS), true);
  // «Назад» and a notification open another screen under them.
  addEventListener("hashchange", () => {
    close();
    closeHotkeysHelp();
  });
}
