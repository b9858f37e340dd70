import type { Page } from "@playwright/test";

/** Runs in the page. */
function findFaults(leastTarget: number): string[] {
  const faults = new Set<string>();
  const root = document.querySelector("dialog[open]") ?? document.body;
  const width = document.documentElement.clientWidth;

  const nameOf = (element: Element) =>
    `<${element.localName} id="${element.id}" class="${element.className}"> ${element.textContent.trim().slice(0, 30)}`;

  function isShown(element: Element): boolean {
    if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return false;
    return !ancestry(element).some((link) => getComputedStyle(link).clipPath === "inset(50%)");
  }

  function ancestry(element: Element): Element[] {
    return element === root || !element.parentElement ? [element] : [element, ...ancestry(element.parentElement)];
  }

  function checkWord(word: string, lines: DOMRect[], holder: Element): void {
    const [first, last] = [lines[0], lines.at(-1)];
    if (!first?.width || !last) return;
    if (last.top >= first.bottom - 4) faults.add(`"${word}" breaks in ${nameOf(holder)}`);
    const links = ancestry(holder);
    // What hangs on the window is cut by nothing around it: the chat's button stands within an open dialog.
    const fixed = links.findIndex((link) => link !== root && getComputedStyle(link).position === "fixed");
    const frame = links
      .slice(0, fixed < 0 ? undefined : fixed + 1)
      .find((link) => link !== document.body && getComputedStyle(link).overflowX !== "visible");
    if (frame && frame !== root && /auto|scroll/.test(getComputedStyle(frame).overflowX)) return;
    const { left, right } = frame?.getBoundingClientRect() ?? { left: 0, right: width };
    if (first.left < left - 1 || first.right > right + 1) faults.add(`"${word}" is cut in ${nameOf(holder)}`);
  }

  /** A control is also hit through its label, and through a pseudo-element that reaches beyond it. */
  function targetSize(control: Element): number[] {
    const box = (control.closest("label") ?? control).getBoundingClientRect();
    const reaches = ["::before", "::after"].map((pseudo) => getComputedStyle(control, pseudo));
    return (["width", "height"] as const).map((side) =>
      Math.max(box[side], ...reaches.map((reach) => Number.parseFloat(reach[side]) || 0)),
    );
  }

  if (document.documentElement.scrollWidth > width) faults.add("the page scrolls sideways");

  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const holder = text.parentElement;
    if (!holder || !text.textContent?.trim() || !isShown(holder)) continue;
    for (const { 0: word, index } of text.textContent.matchAll(/[\p{L}\d\u00a0₽₸]+/gu)) {
      range.setStart(text, index);
      range.setEnd(text, index + word.length);
      checkWord(word, [...range.getClientRects()], holder);
    }
  }

  for (const control of root.querySelectorAll("a[href], button, input, select, textarea, summary, [role=button]")) {
    if (!isShown(control) || control.ariaHidden === "true") continue;
    const [across, down] = targetSize(control).map(Math.round);
    if (Math.min(across ?? 0, down ?? 0) < leastTarget) faults.add(`${nameOf(control)} is ${across}×${down}`);
  }
  return [...faults];
}

/**
 * What a person would see as broken in the page or in its open dialog: sideways scrolling, words cut or torn apart,
 * and targets too small for a finger (44 px) or a pointer (24 px).
 */
export async function layoutFaults(page: Page): Promise<string[]> {
  const isTouch = await page.evaluate(async () => {
    await document.fonts.ready;
    return matchMedia("(pointer: coarse)").matches;
  });
  return page.evaluate(findFaults, isTouch ? 44 : 24);
}
