import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, type Page } from "@playwright/test";
import type { AxeResults, RunOptions } from "axe-core";
import { layoutFaults } from "./layout";

const AXE = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** What other checks or the browser itself see to. */
const LEFT_OUT = {
  // `layoutFaults` also counts a control's label and what a pseudo-element adds.
  "target-size": { enabled: false },
  // Chromium lets the keyboard into whatever scrolls and holds no control.
  "scrollable-region-focusable": { enabled: false },
};

function loadAxe(page: Page): Promise<unknown> {
  return page.evaluate(`globalThis.axe || (() => { ${AXE} })()`);
}

function run(page: Page, options: RunOptions): Promise<AxeResults["violations"]> {
  return page.evaluate(
    async (asked) => (await Reflect.get(window, "axe").run({ ...asked, resultTypes: ["violations"] })).violations,
    options,
  );
}

function setTheme(page: Page, name: string): Promise<void> {
  return page.evaluate((theme) => {
    document.documentElement.setAttribute("data-theme", theme);
    // Half-way between two themes nothing can be read.
    for (const change of document.getAnimations()) if (change instanceof CSSTransition) change.finish();
  }, name);
}

/** What keeps somebody from using the page as it stands: everything in its own theme, contrast in the other as well. */
async function accessibilityFaults(page: Page): Promise<string[]> {
  await loadAxe(page);
  const inOwnTheme = await run(page, { rules: LEFT_OUT });
  const theme = await page.evaluate(() => document.documentElement.dataset.theme ?? "dark");
  await setTheme(page, theme === "light" ? "dark" : "light");
  const inTheOther = await run(page, { runOnly: ["color-contrast"] });
  await setTheme(page, theme);
  return [...inOwnTheme, ...inTheOther]
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html.slice(0, 160)} ${node.failureSummary}`));
}

/** Runs in the page. */
function findNamesakes(): string[] {
  const axe = Reflect.get(window, "axe");
  const root = document.querySelector("dialog[open]") ?? document.body;
  axe.setup(root);
  const nameOf = (element: Element): string => axe.commons.text.accessibleText(element);
  /** What a screen reader tells of a place when the focus comes into it. */
  const placeOf = (around: Element): string => {
    if (around.matches("tr")) return around.querySelector("th")?.textContent.trim() ?? "";
    if (around.matches("h1, h2, h3, h4, h5, h6")) return around.textContent.trim();
    const isNamed = around.matches(
      "fieldset, [role=group], [role=region], [role=tablist], section, nav, aside, [role=dialog]",
    );
    return isNamed ? nameOf(around) : "";
  };

  const known = new Map<string, Element>();
  const faults = new Set<string>();
  for (const control of root.querySelectorAll<HTMLElement>(
    "a[href], button, input, select, textarea, summary, [role=button]",
  )) {
    if (control.tabIndex < 0 || !control.checkVisibility({ visibilityProperty: true })) continue;
    const words = [control.localName, nameOf(control)];
    for (let around = control.parentElement; around && around !== root; around = around.parentElement)
      words.unshift(placeOf(around));
    const called = words.filter(Boolean).join(" › ");
    const namesake = known.get(called);
    const leadsToTheSame =
      (control.matches("a") && control.getAttribute("href") === namesake?.getAttribute("href")) ||
      // A dialog's cross and its last button.
      (control.matches("[data-dialog-dismiss]") && namesake?.matches("[data-dialog-dismiss]"));
    if (namesake && !leadsToTheSame) faults.add(`two are called "${called}"`);
    known.set(called, control);
  }
  axe.teardown();
  return [...faults];
}

/**
 * Controls that whoever hears the page can't tell apart: mostly those of a list, whose rows don't say whose they are. A list is
 * found by that alone, however it is made.
 */
async function namesakes(page: Page): Promise<string[]> {
  await loadAxe(page);
  return page.evaluate(findNamesakes);
}

/** Runs in the page: whoever goes through it by Tab must see where they are. */
async function findCovered(): Promise<string[]> {
  const root = document.querySelector("dialog[open]") ?? document.body;
  const before = document.activeElement;
  const faults: string[] = [];
  const isCovered = (control: Element) => {
    const { left, top, width, height } = control.getBoundingClientRect();
    let cover = document.elementFromPoint(left + width / 2, top + height / 2);
    while (cover && !cover.contains(control) && !/sticky|fixed/.test(getComputedStyle(cover).position))
      cover = cover.parentElement;
    return Boolean(cover && !cover.contains(control));
  };
  root.dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", bubbles: true }));
  for (const control of root.querySelectorAll<HTMLElement>("a[href], button, input, select, textarea, summary")) {
    if (control.tabIndex < 0 || !control.checkVisibility({ visibilityProperty: true })) continue;
    control.focus();
    if (document.activeElement !== control || !isCovered(control)) continue;
    // The page frees it with the next frame.
    for (const _ of ["asked for", "drawn"]) await new Promise(requestAnimationFrame);
    if (document.activeElement === control && isCovered(control)) faults.push(control.outerHTML.slice(0, 160));
  }
  if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  if (before === document.body && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  scrollTo(0, 0);
  return faults;
}

/** Controls that a key leads to while a pinned bar lies over them. */
function covered(page: Page): Promise<string[]> {
  return page.evaluate(findCovered);
}

/** Runs in the page. */
async function findPinned(): Promise<string[]> {
  const faults = new Set<string>();
  const scroll = async (y: number) => {
    scrollTo(0, y);
    for (const _ of ["asked for", "drawn"]) await new Promise(requestAnimationFrame);
  };
  for (let y = innerHeight; y < document.documentElement.scrollHeight - 2 * innerHeight; y += 3 * innerHeight) {
    await scroll(y);
    const seen = new Map<Element, number>();
    for (let at = 4; at < innerHeight; at += 12) {
      const element = document.elementFromPoint(innerWidth / 2, at);
      if (element && !element.closest("#toast")) seen.set(element, element.getBoundingClientRect().top);
    }
    await scroll(y + 30);
    for (const [element, top] of seen)
      if (Math.abs(element.getBoundingClientRect().top - top) < 2) faults.add(element.outerHTML.slice(0, 160));
  }
  scrollTo(0, 0);
  return [...faults];
}

/** What stays where it is while the page goes on beneath: in a low window it leaves nothing to read. */
export function pinned(page: Page): Promise<string[]> {
  return page.evaluate(findPinned);
}

/** Nothing is cut or too small to hit, and everybody can use it. */
export async function expectSound(page: Page, what: string): Promise<void> {
  await expect.soft.poll(() => layoutFaults(page), what).toEqual([]);
  // A figure that is still counting up has not yet reached its name.
  await expect.soft.poll(() => accessibilityFaults(page), { message: what, timeout: 30_000 }).toEqual([]);
  await expect.soft.poll(() => namesakes(page), what).toEqual([]);
  await expect.soft.poll(() => covered(page), what).toEqual([]);
}
