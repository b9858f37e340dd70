/*
 * Keeps a floating button where a person put it, and lets it step aside or disappear for a while
 * without losing that place. The place is held as fractions and becomes pixels again at every
 * restore on a wide screen. Stepping aside and hiding first record how to undo themselves, so a
 * restore undoes them, lets the style sheet place the button, and only then applies the stored
 * place. While a drag is on, a restore does nothing.
 */
import { isNarrowScreen, isRendered } from "../../../lib/dom/dom";
import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStored, writeStoredJson } from "../../../lib/storage";
import { type Box, clamp, EDGES, freeArea, type Point, place, placeByStyleSheet } from "./geometry";

/** Fractions of the free area, so that a place survives a resize. */
interface FloatingPosition {
  x: number;
  y: number;
}

interface Avoidance {
  /** Where the launcher stood before it stepped aside. */
  desired: Box;
  hidden: boolean;
  undo: (() => void)[];
}

const STORAGE_PREFIX = "tarkel:floating-position:v1:";
const DRAG_HINT =
  "Перетащи · удерживай или нажми правой кнопкой для сброса. Клавиатура: Alt + стрелки; Alt + Home — сброс.";

function readPosition(id: string): FloatingPosition | undefined {
  const { x, y } = asRecord(readStoredJson(STORAGE_PREFIX + id));
  // The sum checks both numbers at once: an infinity or NaN in either makes it non-finite.
  if (typeof x !== "number" || typeof y !== "number" || !Number.isFinite(x + y)) return undefined;
  return { x: clamp(x, 0, 1), y: clamp(y, 0, 1) };
}

function keepStyle({ style }: HTMLElement, property: string): () => void {
  // The priority is kept as well, or an `!important` would be lost on the way back. A property
  // that was not set reads as empty, and setting it to empty removes it again.
  const [value, priority] = [style.getPropertyValue(property), style.getPropertyPriority(property)];
  return () => style.setProperty(property, value, priority);
}

function keepAttribute(element: Element, name: string): () => void {
  const value = element.getAttribute(name);
  return () => (value === null ? element.removeAttribute(name) : element.setAttribute(name, value));
}

export class Launcher {
  position: FloatingPosition | undefined;
  avoidance: Avoidance | undefined;
  dragging = false;
  /** The click that ends a drag or a long press is not meant for the button. */
  swallowClicksUntil = 0;

  constructor(readonly element: HTMLElement) {
    this.position = readPosition(element.id);
    element.classList.add("tarkel-floating-button");
  }

  get box(): DOMRect {
    return this.element.getBoundingClientRect();
  }

  /** Back to its own place: the stored one on a wide screen, else the style sheet's. */
  restore(): void {
    const { element, position } = this;
    if (this.dragging) return;
    // This must come before the placing: undone later, the kept edges would overwrite the new
    // ones.
    this.stopAvoiding();
    if (!isRendered(element)) return;
    placeByStyleSheet(element);
    const narrow = isNarrowScreen();
    for (const name of ["title", "aria-description"]) {
      if (narrow) element.removeAttribute(name);
      else element.setAttribute(name, DRAG_HINT);
    }
    if (narrow || !position) return;
    const { left, top, right, bottom } = freeArea(element);
    // With a free area from 10 to 310, an x of 0.5 puts the left edge at 160.
    place(element, { left: left + position.x * (right - left), top: top + position.y * (bottom - top) });
  }

  storePosition(): void {
    const { left, top, right, bottom } = freeArea(this.element);
    const { box } = this;
    // An area without width or height divides by 1 instead of 0.
    this.position = {
      x: (box.left - left) / Math.max(1, right - left),
      y: (box.top - top) / Math.max(1, bottom - top),
    };
    writeStoredJson(STORAGE_PREFIX + this.element.id, this.position);
  }

  forgetPosition(): void {
    // Cleared before the restore, which would otherwise put the button straight back.
    this.position = undefined;
    writeStored(STORAGE_PREFIX + this.element.id, null);
    this.restore();
  }

  /** Never touches the stored position. */
  stepAside(desired: Box, goal: Point): void {
    // A hidden button has to become visible again before it is moved, and only the undo list knows
    // its former styles and attributes.
    if (this.avoidance?.hidden) this.stopAvoiding();
    this.startAvoiding(desired);
    const { left, top } = this.box;
    if (Math.abs(left - goal.left) > 0.1 || Math.abs(top - goal.top) > 0.1) place(this.element, goal);
  }

  /** Not by `hidden`: that attribute says whether the button is available, and the sidebar rewrites it. */
  hideAside(desired: Box): void {
    const { element } = this;
    const avoidance = this.startAvoiding(desired);
    avoidance.hidden = true;
    for (const [property, value] of Object.entries({ visibility: "hidden", "pointer-events": "none" })) {
      avoidance.undo.push(keepStyle(element, property));
      element.style.setProperty(property, value, "important");
    }
    for (const [name, value] of Object.entries({ "aria-hidden": "true", tabindex: "-1" })) {
      avoidance.undo.push(keepAttribute(element, name));
      element.setAttribute(name, value);
    }
  }

  stopAvoiding(): void {
    for (const undo of this.avoidance?.undo ?? []) undo();
    this.avoidance = undefined;
  }

  private startAvoiding(desired: Box): Avoidance {
    // The first call wins. A second step aside keeps the edges and the box from before the first,
    // so the undo does not stop at a place in between.
    this.avoidance ??= { desired, hidden: false, undo: EDGES.map((edge) => keepStyle(this.element, edge)) };
    return this.avoidance;
  }
}
