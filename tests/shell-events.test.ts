/*
 * Checks the shell by raw touch and by keys alone. `swipe` sends touch points through a DevTools
 * session, so the page meets a finger and not a mouse, and the first test uses it to show that a
 * gesture moves either the menu or the hiring kind. The second test leads the focus through the
 * skip link and the city menu. Each key there starts from the focus that the one before it left,
 * so the presses cannot change places.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

async function swipe(page: Page, from: number, to: number): Promise<void> {
  const input = await page.context().newCDPSession(page);
  const screen = await page.locator("#interviewsPage").boundingBox();
  const finger = (x: number) => [{ x, y: (screen?.y ?? 0) + 30 }];
  // Sent together: waiting for each answer on a busy machine would make it too slow for a swipe.
  await Promise.all([
    input.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: finger(from) }),
    input.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: finger((from + to) / 2) }),
    input.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: finger(to) }),
    input.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] }),
  ]);
}

test("on a hiring screen one finger moves the menu or the kind, never both", async ({ app }) => {
  const page = await app.open("manager", { route: "interviews", phone: true });
  // Stops `Date` at the page's present time while timers run on, so a slow machine adds no time
  // between touches for code that measures by `Date`.
  await page.clock.setFixedTime(await page.evaluate(() => Date.now()));
  const sidebar = page.locator(".sidebar");
  await swipe(page, 16, 150);
  await expect(sidebar).toHaveClass(/mobile-open/);
  await expect.poll(async () => (await sidebar.boundingBox())?.x).toBe(0);
  await swipe(page, 220, 60);
  await expect(sidebar).not.toHaveClass(/mobile-open/);
  await expect(page.locator("#navScrim")).toBeHidden();
  // This swipe went left by 160 px, the direction that leads to the leads below; with the menu
  // open it may only close the menu.
  await expect(page).toHaveURL(/#interviews$/);

  await swipe(page, 330, 150);
  await expect(page).toHaveURL(/#leads$/);
  await page.locator('#leadsPage [data-hire-kind="interviews"]').tap();
  await expect(page.locator("#interviewsPage")).toBeVisible();
  await expect(sidebar).not.toHaveClass(/mobile-open/);
});

test("the sidebar is skipped, and the city chosen, by keys alone", async ({ app }) => {
  const page = await app.open("admin");
  await page.locator(".skip-link").focus();
  await page.keyboard.press("Enter");
  await expect(page.locator("main.screens :focus")).toBeVisible();

  const button = page.locator("#citySwitcherButton");
  const options = page.locator("#citySwitcherMenu .city-switcher-option");
  await button.focus();
  // ArrowUp at index 0 and the last ArrowDown at index 1 stay where they are: the list does not
  // wrap round.
  for (const [key, index] of [
    ["ArrowDown", 0],
    ["ArrowUp", 0],
    ["ArrowDown", 1],
    ["ArrowDown", 1],
  ] as const) {
    await page.keyboard.press(key);
    await expect(options.nth(index)).toBeFocused();
  }
  await page.keyboard.press("Escape");
  await expect(options.first()).toBeHidden();
  await expect(button).toBeFocused();
  await expect(button).toHaveText("Северогорск");

  // Whether ArrowUp opens the list at index 0 or 1, ArrowDown then stands at 1, which Enter
  // chooses.
  for (const key of ["ArrowUp", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  await expect(button).toHaveText("Приморск");
  await expect(button).toBeFocused();
  await expect(button).toHaveAttribute("aria-expanded", "false");

  await page.keyboard.press("Enter");
  // It opens at the open city.
  await expect(options.nth(1)).toBeFocused();
  for (const _ of ["the first city", "the button", "before it"]) await page.keyboard.press("Shift+Tab");
  await expect(options.first()).toBeHidden();
});
