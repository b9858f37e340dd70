// The sidebar's width: a stored choice on laptops, a passing overlay on tablets.
import { closest } from "../../lib/dom/dom";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { asRecord } from "../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../lib/storage";

const STORAGE_KEY = "tq:sidebar:v1";
const tablet = matchMedia("(min-width: 761px) and (max-width: 1100px)");
const laptop = matchMedia("(min-width: 1101px)");
const toggle = document.getElementById("sidebarModeToggle");

let compact = false;
let overlayOpen = false;

function apply(): void {
  // On a tablet the overlay decides, on a laptop the stored choice. At 900px with the overlay
  // closed this is true whatever `compact` says; at 600px neither query matches and it is false.
  const narrow = tablet.matches ? !overlayOpen : laptop.matches && compact;
  const label = narrow ? "Развернуть панель" : "Свернуть панель";
  document.documentElement.dataset.sidebarMode = compact ? "compact" : "expanded";
  document.body.classList.toggle("sidebar-narrow", narrow);
  document.body.classList.toggle("tablet-sidebar-open", overlayOpen);
  paint(toggle, narrow ? icon("panel-left-open") : icon("panel-left-close"));
  toggle?.setAttribute("aria-label", label);
  toggle?.setAttribute("title", label);
  toggle?.setAttribute("aria-expanded", String(!narrow));
}

function applyStored(): void {
  compact = asRecord(readStoredJson(STORAGE_KEY)).mode === "compact";
  apply();
}

function toggleWidth(): void {
  if (tablet.matches) {
    overlayOpen = !overlayOpen;
  } else {
    compact = !compact;
    // Spreads the stored record first, so that other fields under this key survive the write.
    writeStoredJson(STORAGE_KEY, { ...asRecord(readStoredJson(STORAGE_KEY)), mode: compact ? "compact" : "expanded" });
  }
  apply();
}

function closeOverlay(): void {
  if (!overlayOpen) return;
  overlayOpen = false;
  apply();
}

function followWidth(): void {
  // Does nothing when no overlay is open, yet the new width may still change `narrow`, hence the
  // second call.
  closeOverlay();
  apply();
}

/** An icon without its name gets the name as a tooltip. */
function nameEntry(event: Event): void {
  const entry = closest(event, ".nav-item");
  if (entry) entry.title = closest(event, ".sidebar-narrow") ? (entry.querySelector("span")?.textContent ?? "") : "";
}

toggle?.addEventListener("click", toggleWidth);
document.querySelector(".sidebar-nav")?.addEventListener("pointerover", nameEntry);
// Listens in the capture phase, so an element further down that stops the click cannot keep the
// overlay open.
document.addEventListener("click", (event) => closest(event, ".sidebar") || closeOverlay(), true);
document.addEventListener("keydown", ({ key }) => key === "Escape" && closeOverlay());
addEventListener("hashchange", closeOverlay);
// Fires for writes made in other tabs, so a width chosen there is taken over here.
addEventListener("storage", ({ key }) => key === STORAGE_KEY && applyStored());
// Hydration rewrites storage in this same tab, which raises no `storage` event here, so it has to
// be heard separately.
addEventListener("tarkel-user-prefs-hydrated", applyStored, true);
tablet.addEventListener("change", followWidth);
laptop.addEventListener("change", followWidth);
applyStored();
