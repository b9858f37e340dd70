// Goes through every screen and its tabs in the page of a module test.
import { vi } from "vitest";
import { ROUTES } from "../../shell/routing/routes";

const pagesShown = () => [...document.querySelectorAll<HTMLElement>("[data-route-page]:not([hidden])")];
const within = (selector: string) =>
  pagesShown().flatMap((page) =>
    [...page.querySelectorAll<HTMLElement>(selector)].filter((each) => each.checkVisibility()),
  );

/** `look` is given the lines of what shows once it has settled. The settings, with their dozens of tabs, are left out. */
export async function seeEveryTab(
  open: (route: string) => Promise<unknown>,
  look: (lines: string[], route: string, tab?: string) => void,
): Promise<void> {
  async function settledLines(): Promise<string[]> {
    let last = "";
    const hasSettled = () => {
      const [before, now] = [
        last,
        pagesShown()
          .map(({ textContent }) => textContent)
          .join(),
      ];
      last = now;
      return before === now && within(".skeleton-wrap").length === 0;
    };
    await vi.waitUntil(hasSettled, { timeout: 20_000, interval: 150 });
    // Only the rendered text parts a line from the next.
    return pagesShown().flatMap((page) => Reflect.get(page, "innerText").split("\n"));
  }
  const tabs = () => [...(within("[role=tablist]")[0]?.querySelectorAll<HTMLElement>("[role=tab]") ?? [])];
  for (const route of Object.keys(ROUTES).filter((name) => name !== "settings")) {
    await open(route);
    look(await settledLines(), route);
    for (const place of tabs().keys()) {
      const tab = tabs()[place];
      if (!tab || tab.ariaSelected === "true") continue;
      tab.click();
      look(await settledLines(), route, tab.textContent?.trim());
    }
  }
}
