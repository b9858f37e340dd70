// What of a scrolled list of messages the person has before them.

/** So near its end a list follows what arrives. */
export const FOLLOWS_PX = 90;
const FOUND_MS = 1600;

/** From the top of the list: negative when the message begins above. */
export function offsetIn(list: Element, entry: Element): number {
  return entry.getBoundingClientRect().top - list.getBoundingClientRect().top;
}

/** The first message that is at least partly visible, other than the one with the id `skippedId`. */
export function firstInSight(list: Element, skippedId?: number): HTMLElement | undefined {
  const { top, bottom } = list.getBoundingClientRect();
  return [...list.querySelectorAll<HTMLElement>("[data-message-id]")].find((entry) => {
    const box = entry.getBoundingClientRect();
    return entry.dataset.messageId !== String(skippedId) && box.bottom > top && box.top < bottom;
  });
}

/** Shows which message was looked for. */
export function flash(entry: Element): void {
  entry.classList.add("tq-highlight");
  setTimeout(() => entry.classList.remove("tq-highlight"), FOUND_MS);
}
