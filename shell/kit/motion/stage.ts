import { isRendered } from "../../../lib/dom/dom";
import { findInSight } from "../../../lib/dom/in-sight";
import { EXCLUDED, HIDDEN, OVERLAY } from "./vocabulary";

export interface Effect {
  classes: readonly string[];
  ms: number;
  event: string;
}

export function isVisible(element: Element): boolean {
  if (element.closest(HIDDEN)) return false;
  const { visibility, opacity } = getComputedStyle(element);
  const { width, height } = element.getBoundingClientRect();
  return visibility !== "hidden" && opacity !== "0" && width > 0 && height > 0;
}

function coversPage(overlay: Element): boolean {
  if (overlay.matches("dialog:not([open])") || !isVisible(overlay)) return false;
  const { left, top, right, bottom } = overlay.getBoundingClientRect();
  return right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
}

export function announce(element: Element, type: string, detail?: object): void {
  element.dispatchEvent(new CustomEvent(type, { bubbles: true, detail }));
}

/** The root, then its descendants in document order. */
export function elementsUnder(root: Element, limit: number): Element[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT);
  const elements: Element[] = [];
  for (let node: Node | null = root; node instanceof Element && elements.length < limit; node = walker.nextNode()) {
    elements.push(node);
  }
  return elements;
}

interface Beginning {
  mayPlay(): boolean;
  play(): void;
  drop(): void;
}

/** What every kind of feedback shares: whether it may run, where, and the classes that are in flight. */
export class Stage {
  enabled = false;
  /** The last settled route; in the cabinet "portal:" and the view. */
  route = "";
  page: Element | undefined;
  typedAt = Number.NEGATIVE_INFINITY;
  private readonly inFlight = new Map<Element, () => void>();
  /** What one round of changes has called for, until its frame. */
  private beginning: Set<Beginning> | undefined;
  private overlayOpen: boolean | undefined;

  isOnPage(element: Element): boolean {
    return this.page?.contains(element) ?? false;
  }

  /** Reads styles and boxes, so one answer serves all the effects that begin in a frame. */
  isOverlayOpen(): boolean {
    if (this.overlayOpen === undefined) {
      const overlays = findInSight(`${OVERLAY}, [popover]:not(.toast)`);
      this.overlayOpen = document.body.matches(".nav-open, .portal-nav-open") || overlays.some(coversPage);
      setTimeout(() => {
        this.overlayOpen = undefined;
      });
    }
    return this.overlayOpen;
  }

  /** For flashes and reveals: in plain sight, and not being typed into. */
  isEligible(element: Element): boolean {
    const quiet = this.isOnPage(element) && !element.closest(EXCLUDED) && !element.contains(document.activeElement);
    return quiet && isRendered(element) && !this.isOverlayOpen();
  }

  /** The classes come a frame later, so that a repeated effect starts its animation again. */
  pulse(element: Element, { classes, ms, event }: Effect, detail?: object, stillWanted = () => true): void {
    const isThere = () => this.enabled && element.isConnected && !element.hasAttribute("hidden");
    if (!isThere()) return;
    this.endPulse(element);
    element.classList.remove(...classes);

    let timer: number | undefined;
    const endOnOwnAnimation = ({ target }: Event) => target === element && this.endPulse(element);
    const effect: Beginning = {
      mayPlay: () => isThere() && stillWanted(),
      play: () => {
        element.classList.add(...classes);
        element.addEventListener("animationend", endOnOwnAnimation);
        timer = window.setTimeout(() => this.endPulse(element), ms);
        announce(element, event, detail);
      },
      drop: () => this.endPulse(element),
    };
    const together = this.beginTogether();
    together.add(effect);
    this.inFlight.set(element, () => {
      together.delete(effect);
      clearTimeout(timer);
      element.removeEventListener("animationend", endOnOwnAnimation);
      element.classList.remove(...classes);
    });
  }

  /** All are asked about first: a question after a class was added would lay out the page once more. */
  private beginTogether(): Set<Beginning> {
    if (this.beginning) return this.beginning;
    const effects = new Set<Beginning>();
    this.beginning = effects;
    queueMicrotask(() => {
      this.beginning = undefined;
    });
    requestAnimationFrame(() => {
      const asked = [...effects].map((effect) => ({ effect, mayPlay: effect.mayPlay() }));
      effects.clear();
      for (const { effect, mayPlay } of asked) mayPlay ? effect.play() : effect.drop();
    });
    return effects;
  }

  endPulse(element: Element): void {
    this.inFlight.get(element)?.();
    this.inFlight.delete(element);
  }

  endAllPulses(): void {
    for (const element of this.inFlight.keys()) this.endPulse(element);
  }
}
