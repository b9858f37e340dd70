import { isNarrowScreen, isRendered } from "../../../lib/dom/dom";
import { findInSight } from "../../../lib/dom/in-sight";
import { MODAL_DIALOG } from "../../../lib/dom/modal-dialog";
import { freeArea, GAP, isOnScreen, nearestFreeSpot, overlap, place, placeByStyleSheet } from "./geometry";
import type { Launcher } from "./launcher";
import type { PlacementMenu } from "./placement-menu";

/** What must never be covered, such as «Внести чек». Under a dialog there is none: that keeps the person from it anyway. */
export function actionsKeptClear(): HTMLElement[] {
  if (isNarrowScreen()) return [];
  // One search for both goes through the screen once.
  const found = findInSight(`${MODAL_DIALOG}, [data-kept-clear]`);
  return found.some((element) => element.matches(MODAL_DIALOG)) ? [] : found;
}

function holdsFocus({ element }: Launcher): boolean {
  const quickMenu = element.id === "contextFab" ? document.getElementById("globalQuickMenu") : null;
  return [element, quickMenu].some((part) => part?.contains(document.activeElement));
}

export function avoid(actions: readonly HTMLElement[], launchers: readonly Launcher[], menu: PlacementMenu): void {
  const shownActions = actions.filter(isOnScreen);
  const obstacles = shownActions.map((action) => action.getBoundingClientRect());

  for (const launcher of launchers) {
    if (!obstacles.length) launcher.stopAvoiding();
    if (!obstacles.length || launcher.dragging || !isRendered(launcher.element)) continue;
    const desired = launcher.avoidance?.desired ?? launcher.box;
    const others = launchers
      .filter((other) => other !== launcher && !other.avoidance?.hidden && isRendered(other.element))
      .map((other) => other.box);
    const blocked = [...obstacles, ...others];
    // The other launcher alone moves nobody; it only keeps a displaced one from going back.
    if (!(launcher.avoidance ? blocked : obstacles).some((box) => overlap(box, desired))) {
      launcher.stopAvoiding();
      continue;
    }

    const goal = nearestFreeSpot(desired, freeArea(launcher.element), blocked);
    if (goal) {
      launcher.stepAside(desired, goal);
    } else if (!launcher.avoidance?.hidden) {
      if (holdsFocus(launcher)) shownActions[0]?.focus({ preventScroll: true });
      launcher.hideAside(desired);
      if (menu.owner === launcher.element) menu.hide();
    }
  }
}

/** The quick-add menu opens beside the context button, wherever that stands. */
export function anchorQuickMenu(button: Launcher | undefined): void {
  const menu = document.getElementById("globalQuickMenu");
  if (!menu || !button) return;
  if (button.avoidance?.hidden) {
    if (!menu.hidden) menu.hidden = true;
    button.element.setAttribute("aria-expanded", "false");
    button.element.classList.remove("is-open");
  }
  if (menu.hidden) return;
  if (!button.position && !button.avoidance) {
    placeByStyleSheet(menu);
    return;
  }
  const { right, top, bottom } = button.box;
  const { width, height } = menu.getBoundingClientRect();
  const above = top - height - GAP;
  place(menu, { left: right - width, top: above >= freeArea(menu).top ? above : bottom + GAP });
}
