export const NARROW_SCREEN = "(max-width: 760px)";

export function isNarrowScreen(): boolean {
  return matchMedia(NARROW_SCREEN).matches;
}

/** The nearest element at or above an event's target that matches: the start of every delegated handler. */
export function closest<Found extends Element = HTMLElement>(event: Event, selector: string): Found | null {
  return event.target instanceof Element ? event.target.closest<Found>(selector) : null;
}
