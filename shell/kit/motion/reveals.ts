/*
 * Holds marked items back until they scroll into view, then gives each a class for a short time
 * and announces it. Items pass from queue through one shared observer to reveal, which asks again
 * whether the item is eligible, since an overlay may have opened or the route changed while it
 * waited.
 */
import { BoundedMemory, semanticKey } from "./keys";
import { announce, type Stage } from "./stage";
import { LIMITS } from "./vocabulary";

const REVEAL_MS = 480;
const LAST_STAGGER_STEP = 7;

export function isRevealItem(element: Element): boolean {
  return element.hasAttribute("data-motion-item") && Boolean(element.id || element.getAttribute("data-motion-key"));
}

/** Marked items enter once, when they first scroll into view. */
export class Reveals {
  private readonly seenKeys = new BoundedMemory();
  private readonly revealed = new WeakSet<Element>();
  private readonly waiting = new Map<Element, number>();
  private observer: IntersectionObserver | undefined;

  constructor(private readonly stage: Stage) {}

  /** Of nested items only the innermost reveal. */
  queue(items: readonly Element[]): void {
    // An element contains itself, so without the comparison every item would drop out.
    const innermost = items.filter((item) => !items.some((other) => other !== item && item.contains(other)));
    for (const [index, item] of innermost.entries()) {
      if (this.revealed.has(item) || this.waiting.has(item) || !this.stage.isEligible(item)) continue;
      if (this.waiting.size < LIMITS.waitingReveals) this.awaitSight(item, index);
      else this.reveal(item, index);
    }
  }

  /**
   * The disconnected observer is kept, and awaitSight uses it again.
   */
  forgetWaiting(): void {
    this.observer?.disconnect();
    this.waiting.clear();
  }

  private awaitSight(item: Element, index: number): void {
    this.observer ??= new IntersectionObserver((entries) => this.revealSighted(entries), { threshold: 0.08 });
    this.waiting.set(item, index);
    this.observer.observe(item);
  }

  private revealSighted(entries: readonly IntersectionObserverEntry[]): void {
    // An observer also reports items that are out of sight, first of all soon after observe; those
    // go on waiting.
    for (const { target } of entries.filter((entry) => entry.isIntersecting)) {
      this.reveal(target, this.waiting.get(target) ?? 0);
      // Removed even if reveal refused it, so a later queue call can take the item up again.
      this.waiting.delete(target);
      this.observer?.unobserve(target);
    }
  }

  private reveal(item: Element, index: number): void {
    const { stage } = this;
    if (!(item instanceof HTMLElement) || !stage.enabled || !stage.isEligible(item)) return;
    // A repaint makes a new element that the WeakSet does not know; the key still recognises the
    // item.
    if (!this.seenKeys.isNew(semanticKey(item, "reveal", stage.route))) return;
    this.revealed.add(item);
    // The tenth item has index 9 but is styled with 7, so long lists do not stagger ever later.
    // The event still carries 9.
    item.style.setProperty("--motion-index", String(Math.min(index, LAST_STAGGER_STEP)));
    item.classList.add("motion-reveal");
    announce(item, "tarkel:motion-reveal", { route: stage.route, index });
    setTimeout(() => {
      item.classList.remove("motion-reveal");
      item.style.removeProperty("--motion-index");
    }, REVEAL_MS);
  }
}
