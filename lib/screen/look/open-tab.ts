import { nextPaint } from "../../dom/first-frame";

/**
 * On a phone the tabs are wider than the window: the open one is brought to the middle. After the frame, when the screen has
 * painted its choice, and nothing has to be laid out for it.
 */
export async function revealOpenTab(tabs: Element | null | undefined): Promise<void> {
  await nextPaint();
  const tab = tabs?.querySelector("[aria-selected=true]");
  if (!tabs?.clientWidth || !tab) return;
  const [own, view] = [tab.getBoundingClientRect(), tabs.getBoundingClientRect()];
  if (own.left < view.left || own.right > view.right) {
    tabs.scrollLeft += own.left - view.left - (view.width - own.width) / 2;
  }
}
