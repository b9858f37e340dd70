/**
 * Tells a form that its write has been sent. Between the press and that moment pictures are made smaller, or a question is
 * asked: if the form closed then, what was typed would be lost.
 */
const listeners = new Set<() => void>();

/** Each command calls it when it sends a write, unless that is a file which another write will name. */
export function noteDeparture(): void {
  for (const hear of listeners) hear();
  listeners.clear();
}

/**
 * One form is submitted at a time, so the next write is taken for its own: also one that another part of the page sends just
 * then. The returned function stops listening.
 */
export function onNextDeparture(hear: () => void): () => void {
  listeners.add(hear);
  return () => listeners.delete(hear);
}
