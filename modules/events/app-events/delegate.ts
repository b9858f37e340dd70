import { closest } from "../../../lib/dom";

/** A selector and what a click on its nearest carrier does. A handler that answers `false` passes the event on. */
export type Rule<Kind extends Event = MouseEvent> = readonly [
  selector: string,
  handle: (carrier: HTMLElement, event: Kind) => unknown,
];

/**
 * One listener for a whole screen; the first rule that takes the event wins. It sits on the document, so the
 * screen's markup may be painted at any time.
 */
export function delegate<Type extends keyof DocumentEventMap>(
  type: Type,
  screen: string,
  rules: readonly Rule<DocumentEventMap[Type]>[],
): void {
  document.addEventListener(type, (event) => {
    if (!closest(event, screen)) return;
    for (const [selector, handle] of rules) {
      const carrier = closest(event, selector);
      if (carrier && handle(carrier, event) !== false) return;
    }
  });
}
