/** On a phone the bar is wider than the window: the open tab is brought to its middle. False while the bar is hidden. */
export function revealOpenTab(bar: Element): boolean {
  const track = bar.querySelector(".tabs");
  const tab = track?.querySelector("[aria-selected=true]");
  if (!track?.clientWidth || !tab) return false;
  const [own, view] = [tab.getBoundingClientRect(), track.getBoundingClientRect()];
  if (own.left < view.left || own.right > view.right) {
    track.scrollLeft += own.left - view.left - (view.width - own.width) / 2;
  }
  return true;
}
