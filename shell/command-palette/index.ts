// The search opens at once, and its field takes what is typed. What it finds follows the first frame, as do the other hotkeys.
import { latePage } from "../../lib/net/late-page";
import { later } from "../../lib/net/later";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { byId, closeOnBackdrop, closeSearch, hideOverlay, isShown, showOverlay } from "./overlays";

const palette = () => import("./palette");
const bindCommandPalette = later(palette, "bindCommandPalette");
const startSearch = later(palette, "startSearch");

const FAILED = "Поиск не загрузился. Проверь соединение и повтори";

/** Ends when it finds what is typed. */
export async function openSearch(): Promise<void> {
  const [overlay, input] = [byId("cmdkOverlay"), byId<HTMLInputElement>("cmdkInput")];
  if (!overlay || !input || isShown(overlay) || state.portalMode) return;
  hideOverlay(byId("hotkeysOverlay"));
  input.value = "";
  showOverlay(overlay, input);
  // A field that the search took the focus from may save and repaint itself, and take it back.
  requestAnimationFrame(() => isShown(overlay) && input.focus());
  await startSearch().catch(() => closeSearch() && showToast(FAILED, "error"));
}

/** By the key's place, so that it works on the Russian layout, too. */
const isSearchKey = ({ ctrlKey, metaKey, code }: KeyboardEvent) => (ctrlKey || metaKey) && code === "KeyK";

function onKey(event: KeyboardEvent): void {
  if (!isSearchKey(event) || document.querySelector("dialog[open]")) return;
  event.preventDefault();
  if (!closeSearch()) void openSearch();
}

export function setupCommandPalette(): void {
  const [overlay, input] = [byId("cmdkOverlay"), byId("cmdkInput")];
  byId("cmdkTrigger")?.addEventListener("click", openSearch);
  byId("cmdkClose")?.addEventListener("click", closeSearch);
  closeOnBackdrop(overlay, closeSearch);
  // The keys are heard by the field alone, so a press beside it must leave the focus there.
  overlay?.addEventListener("mousedown", (event) => event.target === input || event.preventDefault());
  input?.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    closeSearch();
  });
  // «Назад» and a notification open another screen under it.
  addEventListener("hashchange", closeSearch);
  document.addEventListener("keydown", onKey, true);
  void latePage.then(() => bindCommandPalette());
}
