import type { StillCurrent } from "../../contracts/globals/shell";
import { isEntryField } from "../../lib/dom/dom";
import { findInSight, partsInSight } from "../../lib/dom/in-sight";
import { handsRestFor, liveRefresh } from "./live-refresh";

/** A quiet reload never repaints under somebody's hands. */

const EDIT_GRACE_MS = 2500;

/** Both are kept current by the browser, which goes through the page for them only when the page has changed. */
const DIALOGS = document.getElementsByTagName("dialog");
/** The marks of the shared pieces: a popover, and whatever is being dragged. */
const MARKED = ["colcfg-pop", "block-dragging", "is-drag"].map((name) => document.getElementsByClassName(name));

/** Every reply asks twice, and a long evening leaves many closed dialogs. */
function isAnythingInUse(): boolean {
  const used: Element[] = [...DIALOGS].filter(({ open }) => open);
  for (const marked of MARKED) used.push(...[...marked].filter((element) => !element.hasAttribute("hidden")));
  return used.length > 0 && partsInSight().some((part) => used.some((element) => part.contains(element)));
}

function liveEditingIn(editSel: string | undefined): boolean {
  const focused = document.activeElement;
  return Boolean(editSel && isEntryField(focused) && focused.closest(editSel));
}

/** For a screen that names no edit containers, a field anywhere on the page holds it. */
export function isHeld(editSel: string | undefined): boolean {
  if (liveEditingIn(editSel || "body")) return true;
  if (!handsRestFor(EDIT_GRACE_MS)) return true;
  return isAnythingInUse();
}

/** Every reply asks for them several times, so they are searched for again only when the page has changed. */
function watchHosts(editSel: string | undefined) {
  if (!editSel) return { areSame: () => true, release: () => {} };
  let hasChanged = false;
  let isReleased = false;
  const observer = new MutationObserver(() => {
    hasChanged = true;
  });
  observer.observe(document, { subtree: true, childList: true, attributes: true });
  const hosts = findInSight<Element>(editSel);

  function areSame(): boolean {
    if (!observer.takeRecords().length && !hasChanged && !isReleased) return true;
    hasChanged = false;
    const now = findInSight<Element>(editSel ?? "");
    return now.length === hosts.length && now.every((host, index) => host === hosts[index]);
  }

  function release(): void {
    observer.disconnect();
    isReleased = true;
  }

  return { areSame, release };
}

/**
 * The check that a reload asks before it paints. Once it has said no, it never says yes again. It may still be asked
 * after its release, which only ends the watch over the page.
 */
export function captureCanApply(
  editSel: string | undefined,
  isCurrent: StillCurrent,
): { canContinue: StillCurrent; release(): void } {
  const { editedAt, edits } = liveRefresh;
  const hosts = watchHosts(editSel);
  const nothingWasEntered = () => liveRefresh.edits === edits && liveRefresh.editedAt === editedAt;

  let allowed = true;
  const canContinue = () => {
    allowed &&= isCurrent() && !document.hidden && nothingWasEntered() && !isHeld(editSel) && hosts.areSame();
    return allowed;
  };
  return { canContinue, release: hosts.release };
}
