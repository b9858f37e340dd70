/*
 * Drives the command palette as a person would: it is opened by Ctrl+K or from the top bar, typed
 * into, and judged by the screen, city, focus or message that follows. Steps within a test build
 * on each other, so the city chosen by one command is the starting point of the next. Trouble on
 * the network is set through `app.switches` and lifted in mid-test to see the recovery.
 */
import type { Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";
import { layoutFaults } from "./support/layout";

/**
 * Waits for the focus before typing, because the keys go to whatever has it and the first letters
 * would otherwise be lost to the page. It does not wait for results; the caller does.
 */
async function search(page: Page, text: string): Promise<void> {
  await page.keyboard.press("Control+k");
  await expect(page.locator("#cmdkInput")).toBeFocused();
  await page.keyboard.type(text);
}

const option = (page: Page, text: string | RegExp) => page.locator(".cmdk-item", { hasText: text });

test("Ctrl+K runs commands: a screen, a city, the list of hotkeys", async ({ app }) => {
  const page = await app.open("admin");
  await search(page, "рд");
  await page.keyboard.press("Enter");
  await expect(page.locator("body")).toHaveAttribute("data-mono-route", "today");

  await search(page, "primorsk");
  await page.keyboard.press("Enter");
  await expect(page.locator("#citySwitcherLabel")).toContainText("Приморск");

  await search(page, "горяч");
  await page.keyboard.press("Enter");
  await expect(page.locator("#hotkeysGrid")).toContainText("Командная палитра");
  await page.keyboard.press("Tab");
  await expect(page.locator("#hotkeysClose")).toBeFocused();
  for (const key of ["Escape", "g", "s"]) await page.keyboard.press(key);
  await expect(page.locator("#routeTitle")).toHaveText("Сводные");
});

test("what is typed before the search has come is searched for, and one that does not come gives way", async ({
  app,
}) => {
  // Held before the page opens, so that no request slips past, and let go only after the word is
  // typed. The search has to pick up "ветр" without another key.
  const { off } = app.switches.hold({ path: /page-late/ });
  const page = await app.open("manager");
  await search(page, "ветр");
  off();
  await expect(option(page, "Анна Ветрова").first()).toBeVisible();

  const line = app.switches.refuse({ path: /page-late/ }, 503);
  // The open page already has what was held, so only a reload makes it ask again and meet the 503.
  await page.reload();
  await app.booted(page);
  await search(page, "ветр");
  await expect(page.locator("#toast")).toContainText("Поиск не загрузился");
  await expect(page.locator("#cmdkOverlay")).toBeHidden();
  line.off();
});

test("«Найти лид» puts the person into the field, also where the list is still to be read", async ({ app }) => {
  const page = await app.open("admin");
  await search(page, "найти лид");
  await page.keyboard.press("Enter");
  await expect(page.locator("#leadsSearch")).toBeFocused();
});

test("it finds people and tasks through the server and opens them in their city", async ({ app }) => {
  const page = await app.open("admin");
  await search(page, "ветрова");
  await expect(page.locator(".cmdk-group-title")).toHaveText(["Сотрудники", "Смены", "Прочее"]);
  await option(page, "+7 900 555-01-01").click();
  await expect(page.locator("#tmbList h3")).toHaveText(["Анна Ветрова"]);

  await search(page, "стажировк");
  // The s flag lets `.*` run over line breaks between the task's title and its city.
  await option(page, /Провести стажировку новичка.*Приморск/s).click();
  await expect(page).toHaveURL(/#tasks$/);
  await expect(page.locator("#citySwitcherLabel")).toContainText("Приморск");

  // Moves the workday to another date while the city is still Приморск. The chosen shift then has
  // to bring back both its own date and its own city.
  await page.evaluate(() => Reflect.get(window, "openBusinessDate")("2026-07-10"));
  await search(page, "ветрова");
  await option(page, "Выход").click();
  await expect(page.locator("#businessDate")).toHaveValue(TEST_DATE);
  await expect(page.locator("#citySwitcherLabel")).toContainText("Северогорск");
  await expect(page.locator("#betaList .beta-row")).toHaveCount(9);
});

test("a refused search says so, leaves the commands usable and can be repeated", async ({ app }) => {
  const page = await app.open("manager");
  const refusal = app.switches.refuse({ path: "/api/search" }, 403);
  await search(page, "ан");
  await expect(page.locator(".cmdk-empty")).toHaveText("Нет доступа к поиску. Проверьте права и повторите поиск.");
  // "ан" matches this command as well, which must stay listed although the server refused its
  // part.
  await expect(option(page, "Анализ")).toBeVisible();

  refusal.off();
  await page.getByRole("button", { name: "Повторить поиск по данным" }).click();
  await expect(option(page, "Анна Миронова")).toBeVisible();
  await expect(page.locator("#cmdkInput")).toBeFocused();
});

test("on a phone it opens from the top bar, fits, and closes without pressing what lies under it", async ({ app }) => {
  const page = await app.open("owner", { phone: true });
  await page.locator("#cmdkTrigger").tap();
  await page.keyboard.type("садыков");
  await expect(option(page, "Выход")).toBeVisible();
  // A panel still sliding in would be measured at a passing position, so its animations are
  // awaited first.
  await page.locator(".cmdk").evaluate((panel) => Promise.all(panel.getAnimations().map(({ finished }) => finished)));
  await expect.poll(() => layoutFaults(page)).toEqual([]);

  const tab = await page.locator(".bottom-tabbar > *").first().boundingBox();
  // Tapped by coordinates, since a locator would wait for the covered tab to become reachable. The
  // tap may only close the overlay; falling through to the tab would show as #home in the address.
  await page.touchscreen.tap((tab?.x ?? 0) + 30, (tab?.y ?? 0) + 30);
  await expect(page.locator("#cmdkOverlay")).toBeHidden();
  await expect(page).not.toHaveURL(/#home/);
});

for (const login of ["recruiter", "photographer"]) {
  test(`${login} has no palette`, async ({ app }) => {
    const page = await app.open(login);
    await page.keyboard.press("Control+k");
    await expect(page.locator("#cmdkOverlay")).toBeHidden();
    await expect(page.locator("#cmdkTrigger")).toBeHidden();
  });
}
