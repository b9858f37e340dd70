/** The arrows go round the open menu's entries. */
export function stepThroughMenu(menu: HTMLElement, event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  const items = [...menu.querySelectorAll<HTMLElement>("[role=menuitem]:not([hidden], :disabled)")];
  const here = items.findIndex((item) => item.matches(":focus"));
  event.preventDefault();
  // Without focus, down gives index 0 and up gives -1, the last entry. From the last of three, 3 %
  // 3 returns to 0.
  items.at((here < 0 && step < 0 ? here : here + step) % items.length)?.focus();
}
