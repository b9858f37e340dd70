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
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(`globalThis.axe || (() => { ${AXE} })()`);
  const inOwnTheme = await run(page, { rules: LEFT_OUT });
  const theme = await page.evaluate(() => document.documentElement.dataset.theme ?? "dark");
  await setTheme(page, theme === "light" ? "dark" : "light");
  const inTheOther = await run(page, { runOnly: ["color-contrast"] });
  await setTheme(page, theme);
  return [...inOwnTheme, ...inTheOther]
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html.slice(0, 160)} ${node.failureSummary}`));
}

/** Nothing is cut or too small to hit, and everybody can use it. */
export async function expectSound(page: Page, what: string): Promise<void> {
  await expect.soft.poll(() => layoutFaults(page), what).toEqual([]);
  // A figure that is still counting up has not yet reached its name.
  await expect.soft.poll(() => accessibilityFaults(page), { message: what, timeout: 30_000 }).toEqual([]);
}
