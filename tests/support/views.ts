// How the tests that go over the whole app walk through it. A new screen is found here without being named.
import { expect, type Page } from "@playwright/test";
import { findEntries } from "../../scripts/build/entries";
import { readSources } from "../../scripts/build/sources";

export const routes = findEntries(readSources(["modules", "shell"]), () => {}).flatMap(
  ({ lists }) => lists.routes ?? [],
);

export async function loaded(page: Page): Promise<void> {
  await expect(page.locator("main.screens .skeleton-wrap:visible")).toHaveCount(0);
}

/** Opens the screen's other tabs one by one, and answers their names. */
export async function* otherTabs(page: Page): AsyncGenerator<string> {
  const tabs = page.locator("main.screens [role=tablist]:visible").first().getByRole("tab");
  const states = await tabs.evaluateAll((all) => all.map((tab) => tab.ariaSelected));
  // By their place: a tab's count may change.
  for (const [place, tab] of (await tabs.all()).entries()) {
    if (states[place] === "true") continue;
    await tab.click();
    await expect(tab).toHaveAttribute("aria-selected", "true");
    await loaded(page);
    yield (await tab.textContent()) ?? "";
  }
}

/** A tab of the settings, which whoever has many finds in a group. */
export async function openSettingsTab(page: Page, name: string): Promise<void> {
  await page.locator(".settings-tab.is-active").waitFor();
  const tab = page.getByRole("tab", { name, exact: true, includeHidden: true });
  const group = page.locator(`[data-settings-group=${await tab.getAttribute("data-group")}]`);
  if (await group.isVisible()) await group.click();
  await tab.click();
}
