import type { ShipGallery } from "../../../contracts/media";
import { controlsOf } from "../../../lib/dom/dom";

/** One showing of the viewer. */
export interface Viewing {
  box: HTMLElement;
  /** The open modal dialog that the viewer lies in; anywhere else it would be under that dialog. */
  owner: HTMLDialogElement | null;
  /** Gets the focus back. */
  launcher: Element | null;
  home: Home;
  gallery: ShipGallery | undefined;
  fragment: string;
  closing: boolean;
  /** Ends every reaction of this showing. */
  scope: AbortController;
}

interface Home {
  parent: ParentNode | null;
  next: ChildNode | null;
  hadTabIndex: boolean;
}

export function homeOf(box: HTMLElement): Home {
  return { parent: box.parentNode, next: box.nextSibling, hadTabIndex: box.hasAttribute("tabindex") };
}

export function returnHome({ box, home }: Viewing): void {
  const parent = home.parent?.isConnected ? home.parent : document.body;
  const next = home.next?.parentNode === parent ? home.next : null;
  if (box.parentNode !== parent || box.nextSibling !== next) parent.insertBefore(box, next);
  if (!home.hadTabIndex) box.removeAttribute("tabindex");
}

function openDialogAround(element: Element | null): HTMLDialogElement | null {
  return element?.closest<HTMLDialogElement>("dialog[open]") ?? null;
}

/** A repaint can leave the focus on the body while a modal dialog is open; its backdrop still tells it. */
export function dialogInFront(): HTMLDialogElement | null {
  return openDialogAround(document.activeElement) ?? openDialogAround(document.elementFromPoint(0, 0));
}

export function surroundingsHold({ box, owner, fragment }: Viewing): boolean {
  const ownerShown = !owner || (owner.open && !owner.hidden);
  return box.isConnected && box.closest("dialog") === owner && ownerShown && location.hash === fragment;
}

export function focusIsInOtherDialog({ owner }: Viewing): boolean {
  const dialog = openDialogAround(document.activeElement);
  return dialog !== null && dialog !== owner;
}

export function launcherCanTakeFocus(viewing: Viewing): boolean {
  const { launcher } = viewing;
  if (!launcher?.isConnected || launcher.closest("[hidden]")) return false;
  return launcher.closest("dialog") === viewing.owner && !focusIsInOtherDialog(viewing);
}

export function focusInside(box: HTMLElement): void {
  const [first] = controlsOf(box);
  if (!first && !box.hasAttribute("tabindex")) box.tabIndex = -1;
  (first ?? box).focus({ preventScroll: true });
}

export function cycleFocus(box: HTMLElement, backwards: boolean): void {
  const controls = controlsOf(box);
  const position = controls.findIndex((control) => control.contains(document.activeElement));
  const next = backwards ? controls.at(Math.max(position, 0) - 1) : controls[(position + 1) % controls.length];
  if (next) next.focus({ preventScroll: true });
  else focusInside(box);
}
