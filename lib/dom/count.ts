/** A badge that counts what waits. It shows nothing at 0. */
export function paintCount(badge: HTMLElement | null | undefined, count: number): void {
  if (!badge) return;
  // Most refreshes bring the same number, and leave the badge alone.
  badge.toggleAttribute("hidden", count <= 0);
  const text = count <= 0 ? "" : count > 99 ? "99+" : String(count);
  if (badge.textContent !== text) badge.textContent = text;
}
