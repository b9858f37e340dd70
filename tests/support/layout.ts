import type { Page } from "@playwright/test";

/** Runs in the page. */
function findFaults({ leastTarget, atEnd }: { leastTarget: number; atEnd: boolean }): string[] {
  const faults = new Set<string>();
  const root = document.querySelector("dialog[open]") ?? document.body;
  const width = document.documentElement.clientWidth;

  const nameOf = ({ localName, id, classList, textContent }: Element) =>
    `${id ? `#${id}` : [localName, ...classList].slice(0, 3).join(".")} «${textContent.trim().replace(/\s+/g, " ").slice(0, 30)}»`;

  /** Answers `found` for the nearest link of the chain up to the root; asked of thousands of words, so kept. */
  function lookUp<Found>(found: (link: Element) => Found | undefined) {
    const known = new Map<Element, Found | undefined>();
    return function ask(element: Element): Found | undefined {
      if (known.has(element)) return known.get(element);
      const isLast = element === root || !element.parentElement;
      const answer = found(element) ?? (isLast ? undefined : ask(element.parentElement as Element));
      known.set(element, answer);
      return answer;
    };
  }

  const isHidden = lookUp((link) => getComputedStyle(link).clipPath === "inset(50%)" || undefined);
  const floating = lookUp((link) => (link !== root && getComputedStyle(link).position === "fixed" ? link : undefined));
  /** What cuts the element. What hangs on the window is cut by nothing around it: the chat's button stands within an open dialog. */
  const frameOf = lookUp((link) => {
    const { overflowX, position } = getComputedStyle(link);
    if (link !== document.body && overflowX !== "visible") return { link, scrolls: /auto|scroll/.test(overflowX) };
    return link !== root && position === "fixed" ? { link: undefined, scrolls: false } : undefined;
  });

  const isShown = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && !isHidden(element);

  const pinned = lookUp((link) => (/fixed|sticky/.test(getComputedStyle(link).position) ? link : undefined));

  /** Words, and the buttons and icons that would hide one. */
  const drawn: { element: Element; isWord: boolean; left: number; right: number; top: number; bottom: number }[] = [];

  function addDrawn(element: Element, box: DOMRect, isWord = false): void {
    if (pinned(element) || !element.checkVisibility({ contentVisibilityAuto: true })) return;
    // A line is higher than its letters.
    const air = isWord ? box.height / 4 : 1;
    let { left, right } = box;
    let [top, bottom] = [box.top + air, box.bottom - air];
    for (let link = frameOf(element)?.link; link; link = frameOf(link.parentElement ?? root)?.link) {
      const frame = link.getBoundingClientRect();
      [left, right] = [Math.max(left, frame.left), Math.min(right, frame.right)];
      [top, bottom] = [Math.max(top, frame.top), Math.min(bottom, frame.bottom)];
    }
    if (right - left > 4 && bottom > top)
      drawn.push({ element, isWord, left: left + 1, right: right - 1, top, bottom });
  }

  function checkOverlaps(): void {
    drawn.sort((a, b) => a.top - b.top);
    for (const [place, upper] of drawn.entries()) {
      for (let next = place + 1; next < drawn.length; next += 1) {
        const lower = drawn[next];
        if (!lower || lower.top >= upper.bottom) break;
        if (!(upper.isWord || lower.isWord) || upper.left >= lower.right || lower.left >= upper.right) continue;
        if (upper.element.contains(lower.element) || lower.element.contains(upper.element)) continue;
        faults.add(`${nameOf(upper.element)} and ${nameOf(lower.element)} lie on each other`);
      }
    }
  }

  function isCut({ left, right }: DOMRect, holder: Element): boolean {
    const { link, scrolls } = frameOf(holder) ?? {};
    if (scrolls && link !== root) return false;
    const frame = link?.getBoundingClientRect() ?? { left: 0, right: width };
    return left < frame.left - 1 || right > frame.right + 1;
  }

  /** At the page's end, what a floating button or bar covers can't be scrolled free. A toast goes by itself. */
  function checkCover(box: DOMRect, holder: Element): void {
    if (!atEnd) return;
    const [x, y] = [box.left + box.width / 2, box.top + box.height / 2];
    const cover = document.elementFromPoint(x, y);
    const floats = cover && floating(cover);
    if (!floats || floats === floating(holder) || floats.matches(".toast")) return;
    if (floats.getBoundingClientRect().top < innerHeight / 2) return;
    if (document.elementsFromPoint(x, y).includes(holder)) faults.add(`${nameOf(holder)} lies under ${nameOf(floats)}`);
  }

  /** A number that ends at an edge, or under a column that stays, reads as a smaller one. */
  function checkNumber(text: string, { left, right, top, bottom }: DOMRect, holder: Element): void {
    const y = (top + bottom) / 2;
    if (!/\d/.test(text) || right - left < 8 || y < 0 || y > innerHeight) return;
    // A finger moves a wide table. A field in it is a frame of its own.
    const place = holder.matches("input") ? (holder.parentElement ?? holder) : holder;
    if (innerWidth <= 1100 && frameOf(place)?.scrolls) return;
    const [start, end] = [left + 2, right - 2].map((x) => {
      const cover = document.elementFromPoint(x, y);
      const pin = cover && pinned(cover);
      return document.elementsFromPoint(x, y).includes(holder) && (!pin || pin.contains(holder));
    });
    if (start !== end) faults.add(`"${text}" shows in part in ${nameOf(holder)}`);
  }

  const pen = document.createElement("canvas").getContext("2d");

  /** What is typed is no text of the page, so its place follows from the field's. */
  function checkTyped(field: HTMLInputElement): void {
    const { value } = field;
    if (!pen || !/^[\d\s−-]*\d$/.test(value) || !/text|search|tel|number/.test(field.type)) return;
    const { font, textAlign, paddingLeft, paddingRight, color } = getComputedStyle(field);
    // Another element shows what stands in it.
    if (/, 0\)/.test(color)) return;
    pen.font = font;
    const { width } = pen.measureText(value);
    const box = field.getBoundingClientRect();
    const [from, to] = [box.left + 1 + Number.parseFloat(paddingLeft), box.right - 1 - Number.parseFloat(paddingRight)];
    if (width > to - from + 1)
      faults.add(`"${value}" is longer than its field in ${nameOf(field.parentElement ?? field)}`);
    const left = /right|end/.test(textAlign) ? to - width : textAlign === "center" ? (from + to - width) / 2 : from;
    const place = new DOMRect(left, box.top, width, box.height);
    checkNumber(value, place, field);
    addDrawn(field, place, true);
  }

  function checkWord(word: string, lines: DOMRect[], holder: Element): void {
    const [first, last] = [lines[0], lines.at(-1)];
    if (!first?.width || !last) return;
    if (last.top >= first.bottom - 4) faults.add(`"${word}" breaks in ${nameOf(holder)}`);
    if (isCut(first, holder)) faults.add(`"${word}" is cut in ${nameOf(holder)}`);
    checkCover(first, holder);
    checkNumber(word, first, holder);
    addDrawn(holder, first, true);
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

  for (const heading of root.querySelectorAll("h1, h2, h3, h4")) {
    const { scrollHeight, clientHeight, scrollWidth, clientWidth } = heading;
    const isClipped = getComputedStyle(heading).overflowX !== "visible" && isShown(heading);
    if (isClipped && (scrollHeight > clientHeight + 2 || scrollWidth > clientWidth + 1))
      faults.add(`the end of ${nameOf(heading)} is left out`);
  }

  for (const strip of root.querySelectorAll(".strip")) {
    // A phone's tiles are swiped, upright and sideways.
    if (width > 760 && innerHeight > 480 && isShown(strip) && strip.scrollWidth > strip.clientWidth + 1)
      faults.add(`figures of ${nameOf(strip)} lie behind its edge`);
    const tiles = [...strip.querySelectorAll(".tile")].filter(isShown).map((tile) => tile.getBoundingClientRect());
    const isBelow = (tile?: DOMRect, before?: DOMRect) => tile && before && tile.top >= before.bottom;
    const [last, before, third] = tiles.toReversed();
    // On a phone several may need the whole width for their controls.
    if (isBelow(last, before) && !isBelow(before, third)) faults.add(`the last tile of ${nameOf(strip)} stands alone`);
  }

  for (const control of root.querySelectorAll("a[href], button, input, select, textarea, summary, [role=button]")) {
    if (!isShown(control) || control.ariaHidden === "true") continue;
    const [across, down] = targetSize(control).map(Math.round);
    if (Math.min(across ?? 0, down ?? 0) < leastTarget) faults.add(`${nameOf(control)} is ${across}×${down}`);
    if (control instanceof HTMLInputElement) checkTyped(control);
    const box = control.getBoundingClientRect();
    if (isCut(box, control)) faults.add(`${nameOf(control)} sticks out`);
    checkCover(box, control);
    const { backgroundColor, borderTopWidth, borderTopColor } = getComputedStyle(control);
    const shows = (colour: string) => !/, 0\)|transparent/.test(colour);
    if (
      !control.matches("input, select, textarea") &&
      (shows(backgroundColor) || (borderTopWidth !== "0px" && shows(borderTopColor)))
    )
      addDrawn(control, box);
  }
  checkOverlaps();
  return [...faults];
}

/** Runs in the page: what scrolls goes to its end, all within each other. */
function scrollToEnd(): Promise<unknown> {
  for (const element of document.querySelectorAll("body *")) {
    if (element.scrollHeight <= element.clientHeight + 1) continue;
    if (/auto|scroll/.test(getComputedStyle(element).overflowY)) element.scrollTop = element.scrollHeight;
  }
  scrollTo(0, document.documentElement.scrollHeight);
  return new Promise(requestAnimationFrame);
}

/**
 * What a person would see as broken in the page or in its open dialog: sideways scrolling, words cut or torn apart,
 * controls out of reach, and targets too small for a finger (44 px) or a pointer (24 px). `atEnd` scrolls down first,
 * and also finds what floating buttons cover there.
 */
export async function layoutFaults(page: Page, { atEnd = false } = {}): Promise<string[]> {
  const isTouch = await page.evaluate(async () => {
    await document.fonts.ready;
    return matchMedia("(pointer: coarse)").matches;
  });
  if (atEnd) await page.evaluate(scrollToEnd);
  return page.evaluate(findFaults, { leastTarget: isTouch ? 44 : 24, atEnd });
}
