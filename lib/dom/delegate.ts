import { closest } from "./dom";

/** A selector and what a click on its nearest carrier does. A handler that answers `false` passes the event on. */
type Rule<Kind extends Event = MouseEvent> = readonly [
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
  signal?: AbortSignal,
): void {
  const listener = (event: DocumentEventMap[Type]) => {
    if (!closest(event, screen)) return;
    for (const [selector, handle] of rules) {
      const carrier = closest(event, selector);
      if (carrier && handle(carrier, event) !== false) return;
    }
  };
  document.addEventListener(type, listener, { signal });
}

/** The rule of an input field; it always ends the handling. */
export function field(selector: string, handle: (input: HTMLInputElement) => unknown): Rule<Event> {
  return [selector, (input) => input instanceof HTMLInputElement && void handle(input)];
}

/** Answers whether the set holds the key afterwards. */
export function flip(keys: Set<string>, key: string): boolean {
  return !keys.delete(key) && Boolean(keys.add(key));
}
