// A read-only page over everything that the device has kept. It fetches nothing and sends nothing.
import "./viewer.css";
import type { ListedRead, SavedReadsView } from "../../../../contracts/saved-reads";
import { closest } from "../../../../lib/dom/dom";
import { html } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { validTime } from "../time";
import { frameHtml, NO_SECTIONS, sectionButton, sectionHtml } from "./markup";
import { searchStatus, searchText } from "./search";

/**
 * The list is filtered once typing has paused for this long, not on every key.
 */
const TYPING_PAUSE_MS = 150;
/**
 * The least gap between the field and the edges of the visible area.
 */
const EDGE_PX = 12;

/** An on-screen keyboard shrinks the visible part of the page, and may cover the very field that called it. */
function keepVisibleWhileFocused(field: HTMLElement, signal: AbortSignal): void {
  // Both the field's rectangle and offsetTop are measured from the layout viewport, so they
  // compare directly. With an offset of 0 and a visible height of 400, a field whose bottom is at
  // 395 passes the limit of 388 and is scrolled to the centre.
  function reveal(): void {
    if (document.activeElement !== field) return;
    const { top, bottom } = field.getBoundingClientRect();
    const from = visualViewport?.offsetTop ?? 0;
    const to = from + (visualViewport?.height ?? innerHeight);
    if (top < from + EDGE_PX || bottom > to - EDGE_PX) field.scrollIntoView({ block: "center" });
  }
  field.addEventListener("focus", reveal);
  // The window and the visual viewport outlive the dialog, so these listeners need the signal to
  // be removed.
  addEventListener("resize", reveal, { signal });
  visualViewport?.addEventListener("resize", reveal, { signal });
}

function createDialog({ notice, close, signal }: SavedReadsView): HTMLDialogElement {
  const dialog = Object.assign(document.createElement("dialog"), {
    id: "tarkel-offline-saved-view",
    className: "saved-reads",
    role: "dialog",
    ariaModal: "true",
    ariaLabel: "Сохранённые разделы",
  });
  paint(dialog, frameHtml(notice));
  // Read before showModal moves the focus, so that it can be given back when the viewer goes.
  const focusedBefore = document.activeElement;
  dialog.addEventListener("close", close);
  // The search field would otherwise spend the first Escape on clearing itself.
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    // Stops the browser's own handling of the key, leaving the view's close as the one way out.
    event.preventDefault();
    close();
  };
  // Capturing on the window puts this ahead of listeners on the field and the dialog.
  addEventListener("keydown", closeOnEscape, { signal, capture: true });
  // The dialog is taken down here, on abort, whichever route led to it. The close handlers only
  // call the view's close.
  signal.addEventListener("abort", () => {
    dialog.remove();
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
  });
  return document.body.appendChild(dialog);
}

/**
 * Returns true once the dialog is open, and false when access no longer holds or the view was
 * aborted before it could be shown.
 */
export function showViewer(view: SavedReadsView): boolean {
  const { entries, signal } = view;
  if (signal.aborted || !view.holds()) return false;
  const dialog = createDialog(view);
  const part = (name: string) => dialog.querySelector(`[data-saved-${name}]`);
  const field = dialog.querySelector("input");
  if (!field) return false;
  // Built once for each entry, so that typing does not walk all the saved data again.
  const texts = new Map(entries.map((entry) => [entry, searchText(entry)]));
  let shown = view.first;
  let typing: ReturnType<typeof setTimeout> | undefined;

  function filter(): void {
    clearTimeout(typing);
    if (!view.holds()) view.close();
    // The signal is checked after the call to close, so that a view which has just been aborted is
    // not painted.
    if (signal.aborted) return;
    const query = field?.value.trim().toLocaleLowerCase("ru") ?? "";
    // Validity is tested at every run, so an entry that expires while the viewer is open drops out
    // of the list. An empty query is contained in every text and therefore matches all valid
    // entries.
    const matches = entries.filter((entry) => validTime(entry.savedAt) && texts.get(entry)?.includes(query));
    paint(part("navigation"), html`${matches.map((entry) => sectionButton(entry, entry === shown))}`);
    paintText(part("search-status"), searchStatus(query, matches.length));
  }

  function show(entry: ListedRead | undefined): void {
    // An expired entry closes the whole viewer instead of being drawn. Without an entry, the
    // notice about no sections is painted.
    if (!view.holds() || (entry && !validTime(entry.savedAt))) view.close();
    if (signal.aborted) return;
    shown = entry;
    paint(part("content"), entry ? sectionHtml(entry) : NO_SECTIONS);
    // Marks the button in place, so that choosing a section neither rebuilds the list nor loses
    // the focus on the button.
    for (const button of dialog.querySelectorAll<HTMLElement>("[data-saved-section]")) {
      button.ariaPressed = String(button.dataset.savedSection === entry?.path);
    }
  }

  field.addEventListener("input", () => {
    clearTimeout(typing);
    typing = setTimeout(filter, TYPING_PAUSE_MS);
  });
  part("close")?.addEventListener("click", view.close);
  part("reconnect")?.addEventListener("click", () => location.reload());
  part("clear")?.addEventListener("click", () => {
    field.value = "";
    // Called directly, without the typing pause; filter also cancels a run that is still waiting.
    filter();
    field.focus();
  });
  part("navigation")?.addEventListener("click", (event) => {
    const path = closest(event, "[data-saved-section]")?.dataset.savedSection;
    if (!path) return;
    show(entries.find((entry) => entry.path === path));
    // Under a long list of sections the chosen one would open out of sight.
    part("content")?.firstElementChild?.scrollIntoView({ block: "nearest" });
  });
  keepVisibleWhileFocused(field, signal);

  // The buttons have to exist before show can mark the pressed one.
  filter();
  show(shown);
  // Either call may have found that access is gone or the first entry has expired.
  if (signal.aborted) return false;
  dialog.showModal();
  // Starts the reader at the heading. Otherwise showModal would leave the focus on a control.
  dialog.querySelector("h1")?.focus();
  return true;
}
