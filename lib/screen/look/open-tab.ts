/** On a phone the tabs are wider than the window: the open one is brought to the middle. False while they are hidden. */
export function revealOpenTab(tabs: Element | null | undefined): boolean {
  const tab = tabs?.querySelector("[aria-selected=true]");
  if (!tabs?.clientWidth || !tab) return false;
  const [own, view] = [tab.getBoundingClientRect(), tabs.getBoundingClientRect()];
  if (own.left < view.left || own.right > view.right) {
    tabs.scrollLeft += own.left - view.left - (view.width - own.width) / 2;
  }
  return true;
}
