/** A badge that counts what waits. It shows nothing at 0. */
export function paintCount(badge: HTMLElement | null | undefined, count: number): void {
  if (!badge) return;
  badge.hidden = count <= 0;
  const text = count > 99 ? "99+" : String(count);
  badge.textContent = badge.hidden ? "" : text;
}
