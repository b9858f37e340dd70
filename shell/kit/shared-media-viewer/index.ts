/*
 * Shows one picture, or a gallery that goes round in a circle, in a single box that moves into the
 * open dialog if there is one. Each picture shown gets a new Viewing, held in `active`; the next
 * one aborts the scope of the last and so drops its listeners. An ordinary close goes through
 * closeMediaLightbox, which starts the fade and leaves the rest to finish. When the dialog, the
 * address or the page changes, finish runs at once.
 */
import type { ShipGallery } from "../../../contracts/media";
import { closest, controlsOf } from "../../../lib/dom/dom";
import { elements } from "../../state";
import {
  cycleFocus,
  dialogInFront,
  focusInside,
  focusIsInOtherDialog,
  homeOf,
  launcherCanTakeFocus,
  returnHome,
  surroundingsHold,
  type Viewing,
} from "./viewing";

const FADE_MS = 180;

let active: Viewing | undefined;
let closeTimer: number | undefined;
let controlsWired = false;

/** The address also becomes a link's target, and it comes from records that people fill in. */
function pictureAddress(src: string): string | undefined {
  try {
    const { href } = new URL(src, document.baseURI);
    // The scheme is tested after resolving, as the browser will read it: "/receipts/1" gets the
    // page's own scheme, while " JaVa\nScript:alert(1)" turns into javascript: and is refused. A
    // blank src would resolve to the page itself, so it is ruled out separately.
    return src.trim() && /^(https?:|blob:|data:image\/)/i.test(href) ? href : undefined;
  } catch {
    return undefined;
  }
}

function isCurrent(viewing: Viewing): boolean {
  return viewing === active && surroundingsHold(viewing);
}

function hide(...parts: (HTMLElement | undefined)[]): void {
  for (const part of parts) if (part) part.hidden = true;
}

function paintGalleryControls(gallery?: ShipGallery): void {
  const { mediaLightboxPrev, mediaLightboxNext, mediaLightboxCount } = elements;
  for (const control of [mediaLightboxPrev, mediaLightboxNext, mediaLightboxCount])
    if (control) control.hidden = !gallery || gallery.items.length < 2;
  if (gallery) mediaLightboxCount?.replaceChildren(`${gallery.i + 1} / ${gallery.items.length}`);
}

function take(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function finish(viewing: Viewing, giveFocusBack = false): void {
  // A late timer or event of an earlier showing stops here and cannot close its successor.
  if (viewing !== active) return;
  const { box, launcher } = viewing;
  // Must be asked before the clean-up: isCurrent needs `active` still set and the box still inside
  // its owner.
  const focusGoesBack = giveFocusBack && isCurrent(viewing) && launcherCanTakeFocus(viewing);
  viewing.scope.abort();
  active = undefined;
  clearTimeout(closeTimer);
  box.classList.remove("open");
  hide(box, elements.mediaLightboxError);
  paintGalleryControls();
  elements.mediaLightboxImg?.removeAttribute("src");
  returnHome(viewing);
  if (focusGoesBack && launcher instanceof HTMLElement) launcher.focus({ preventScroll: true });
}

function closeMediaLightbox(): void {
  const viewing = active;
  if (!viewing || viewing.closing) return;
  paintGalleryControls();
  viewing.closing = true;
  viewing.box.classList.remove("open");
  // The viewing stays in `active` during the fade, so that a new show can take over its home and
  // cancel this timer.
  closeTimer = window.setTimeout(() => finish(viewing, true), FADE_MS);
}

function handleKey(viewing: Viewing, event: KeyboardEvent): void {
  if (!isCurrent(viewing)) {
    // The key is not taken here, so the page still gets it.
    finish(viewing);
  } else if (event.key === "Escape") {
    take(event);
    closeMediaLightbox();
  } else if (event.key === "Tab") {
    take(event);
    cycleFocus(viewing.box, event.shiftKey);
  } else if (["ArrowLeft", "ArrowRight"].includes(event.key) && viewing.gallery) {
    event.preventDefault();
    step(event.key === "ArrowLeft" ? -1 : 1);
  }
}

function hook(viewing: Viewing): void {
  const { box, owner, scope } = viewing;
  const first = { capture: true, signal: scope.signal };

  function keepFocusInside(): void {
    if (!isCurrent(viewing) || focusIsInOtherDialog(viewing)) finish(viewing);
    else if (!box.contains(document.activeElement)) focusInside(box);
  }

  function closeInsteadOfOwner(event: Event): void {
    // Escape also asks the modal dialog to close; that request is spent on the viewer. A cancel
    // from something inside the dialog, such as a file field, passes.
    if (event.target !== owner || !isCurrent(viewing)) return;
    take(event);
    closeMediaLightbox();
  }

  document.addEventListener("keydown", (event) => handleKey(viewing, event), first);
  document.addEventListener("focusin", keepFocusInside, first);
  owner?.addEventListener("cancel", closeInsteadOfOwner, first);
  // A close is reported late, possibly after the same dialog was opened again.
  owner?.addEventListener("close", () => owner.open || finish(viewing), first);
  for (const type of ["hashchange", "pagehide"]) addEventListener(type, () => finish(viewing), first);

  const observer = new MutationObserver((changes) => {
    // A change of `open` counts even if the dialog is open again by now, which isCurrent would not
    // notice.
    if (changes.some(({ attributeName }) => attributeName === "open") || !isCurrent(viewing)) finish(viewing);
  });
  observer.observe(document.documentElement, { childList: true, subtree: true });
  if (owner) observer.observe(owner, { attributeFilter: ["open", "hidden"] });
  scope.signal.addEventListener("abort", () => observer.disconnect());
}

function showPicture(viewing: Viewing, image: HTMLImageElement, src: string, name: string): void {
  const { mediaLightboxError: note, mediaLightboxDownload: download } = elements;
  const address = pictureAddress(src);

  function showOutcome(failed: boolean): void {
    if (viewing.closing) return;
    image.hidden = failed;
    if (note) note.hidden = !failed;
  }

  // Until the browser reports, the address decides: a refused one shows the note at once.
  showOutcome(!address);
  image.alt = name;
  image.addEventListener("load", () => showOutcome(false), { signal: viewing.scope.signal });
  image.addEventListener("error", () => showOutcome(true), { signal: viewing.scope.signal });
  if (address) image.src = address;
  if (download) Object.assign(download, { href: address ?? "#", download: name, hidden: !address });
}

function show(src: string, name: string, gallery?: ShipGallery): void {
  const { mediaLightbox: box, mediaLightboxImg: image } = elements;
  if (!box || !image) return;
  wireControls();
  const previous = active;
  const focused = document.activeElement;
  // With the focus in the box, this is a step from the previous picture. Its launcher is carried
  // on, or the focus would later go back to a button of the viewer itself.
  const stepsFrom = box.contains(focused) ? previous : undefined;
  if (stepsFrom && !isCurrent(stepsFrom)) {
    finish(stepsFrom);
    return;
  }

  // Only the listeners end here. A full finish would hide the box and send it home between two
  // pictures.
  previous?.scope.abort();
  clearTimeout(closeTimer);
  const viewing: Viewing = {
    box,
    owner: dialogInFront(),
    launcher: stepsFrom ? stepsFrom.launcher : focused,
    home: previous?.home ?? homeOf(box),
    gallery,
    fragment: location.hash,
    closing: false,
    scope: new AbortController(),
  };
  active = viewing;
  paintGalleryControls(gallery);

  if (!viewing.owner) returnHome(viewing);
  else if (viewing.owner.lastChild !== box) viewing.owner.append(box);
  showPicture(viewing, image, src, name);
  box.hidden = false;
  hook(viewing);

  // Moving the box drops the focus. The control that was used gets it back, so that pressing Enter
  // again steps on.
  const usedControl = controlsOf(box).find((control) => control === focused);
  if (usedControl) usedControl.focus({ preventScroll: true });
  else if (!box.contains(document.activeElement)) focusInside(box);
  // The class waits for a frame in which the box is no longer hidden, so that a transition has a
  // closed state to start from.
  requestAnimationFrame(() => {
    if (isCurrent(viewing) && !viewing.closing) box.classList.add("open");
  });
}

export function openMediaLightbox(src: string, name = ""): void {
  show(src, name);
}

export function showReceiptGallery(gallery: ShipGallery): void {
  const item = gallery.items[gallery.i];
  if (item) show(item.url, item.name, gallery);
}

/** Past the last picture comes the first. */
function step(delta: -1 | 1): void {
  if (!active?.gallery || active.closing) return;
  const { items, i } = active.gallery;
  // The length is added because % keeps the minus sign: from 0 of 3 to the left, (0 - 1 + 3) % 3 =
  // 2.
  showReceiptGallery({ items, i: (i + delta + items.length) % items.length });
}

function wireControls(): void {
  const { mediaLightbox: box, mediaLightboxPrev, mediaLightboxNext } = elements;
  if (controlsWired || !box) return;
  // Wired once for the page's life; a second time would make one click step twice.
  controlsWired = true;

  const stepBy = (delta: -1 | 1) => (event: Event) => {
    event.stopPropagation();
    step(delta);
  };
  mediaLightboxPrev?.addEventListener("click", stepBy(-1));
  mediaLightboxNext?.addEventListener("click", stepBy(1));
  box.addEventListener("click", ({ target }) => target === box && closeMediaLightbox());
  document.addEventListener(
    "click",
    (event) => {
      if (!closest(event, "#mediaLightboxClose, [data-media-lightbox-close]")) return;
      take(event);
      closeMediaLightbox();
    },
    true,
  );
}
