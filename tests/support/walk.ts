// Leads a test through a screen: every tab, and whatever a button has brought there.
import { expect, type Page } from "@playwright/test";
import { USUAL_FORMS } from "./openers";
import { loaded, otherTabs } from "./views";

/** Ends when the page has asked for nothing for a moment. */
export function watchTraffic(page: Page): () => Promise<void> {
  let open = 0;
  page.on("request", () => open++);
  for (const end of ["requestfinished", "requestfailed"] as const) page.on(end as "requestfinished", () => open--);
  return async () => {
    const until = Date.now() + 3000;
    for (let quiet = 0; quiet < 3 && Date.now() < until; quiet = open > 0 ? 0 : quiet + 1)
      await new Promise((resolve) => setTimeout(resolve, 25));
  };
}

interface Opener {
  kind: string;
  x: number;
  y: number;
}

/** Runs in the page: the next button of these. */
function findOpener({ says, pressed }: { says: string; pressed: string[] }): Opener | undefined {
  for (const button of document.querySelectorAll<HTMLElement>("main.screens button:enabled, main.screens summary")) {
    const label = (button.ariaLabel ?? button.textContent).trim();
    const marks = button.getAttributeNames().filter((name) => name.startsWith("data-"));
    const kind = `${marks.join()} ${label.split(/\s/)[0]}`;
    if (!new RegExp(says).test(label) || pressed.includes(kind)) continue;
    if (button.closest("[role=tablist]") || !button.checkVisibility({ visibilityProperty: true })) continue;
    button.scrollIntoView({ block: "center", behavior: "instant" });
    const { left, top, width, height } = button.getBoundingClientRect();
    return { kind, x: left + width / 2, y: top + height / 2 };
  }
  return undefined;
}

/** One that is still saving what was typed stays open until it has. */
export async function closeDialogs(page: Page): Promise<void> {
  const [dialogs, discard] = [page.locator("dialog[open]"), page.locator("#confirmDialog[open] #confirmOkBtn")];
  async function leftAfterEscape(): Promise<number> {
    if (await discard.count()) await discard.click();
    else if (await dialogs.count()) await page.keyboard.press("Escape");
    return dialogs.count();
  }
  await expect.poll(leftAfterEscape).toBe(0);
}

/** Calls the visitor in every view of the route, and once more for whatever a button has brought there. */
export async function walk(
  page: Page,
  route: string,
  visit: (view: string) => Promise<void>,
  says = USUAL_FORMS,
): Promise<void> {
  const settled = watchTraffic(page);
  const pressed: string[] = [];

  async function lookAround(view: string): Promise<void> {
    await settled();
    await visit(view);
    for (;;) {
      const opener = await page.evaluate(findOpener, { says, pressed });
      if (!opener) return;
      pressed.push(opener.kind);
      await page.mouse.click(opener.x, opener.y);
      await settled();
      const isHere = await page.evaluate((name) => document.body.dataset.monoRoute === name, route);
      if (isHere) await visit(`${view}, ${opener.kind}`);
      await closeDialogs(page);
      if (!isHere) await goTo();
    }
  }

  async function goTo(): Promise<void> {
    await page.evaluate((name) => void location.assign(`#${name}`), route);
    await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
    await loaded(page);
  }

  await goTo();
  await lookAround(route);
  for await (const tab of otherTabs(page)) await lookAround(`${route}, ${tab.trim()}`);
}

/** Runs in the page. A headless browser never hides a tab, so the page is told. */
export function lookAway(): void {
  for (const hidden of [true, false]) {
    Object.defineProperty(document, "hidden", { configurable: true, value: hidden });
    Object.defineProperty(document, "visibilityState", { configurable: true, value: hidden ? "hidden" : "visible" });
    document.dispatchEvent(new Event("visibilitychange", { bubbles: true }));
  }
}
