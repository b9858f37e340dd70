/**
 * When the write of a form has left. Until then the form is preparing it: pictures are made smaller, a known phone is looked
 * for, a question is asked. Whoever takes the form away meanwhile takes what was typed along.
 */
const listeners = new Set<() => void>();

/** Each command calls it with its write in hand. */
export function noteDeparture(): void {
  for (const hear of listeners) hear();
  listeners.clear();
}

/** One form is submitted at a time, so the next write is its own. Until the returned function is called. */
export function onNextDeparture(hear: () => void): () => void {
  listeners.add(hear);
  return () => listeners.delete(hear);
}
