/*
 * Checks that the Home page takes in a new check without a reload, and that its figures come back
 * from the device when the API is cut.
 */
import { expect, TEST_DATE, test } from "./support/app";

test("Home follows a check by itself, and shows the same figures after a reload without a network", async ({ app }) => {
  const page = await app.open("manager", { route: "home" });
  const takings = page.locator(".homeb-takings");
  await expect(takings).toHaveText("42 050 ₽");
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  await expect(takings).toHaveText("42 750 ₽");
  for (const path of ["/api/dashboard", "/api/my-day"]) {
    // The copy is looked up by its full address, query included. Both copies must hold 42050 + 700
    // = 42750 before the API goes.
    const saved = () => page.evaluate((url) => TarkelOfflineReads?.getSaved(url), `${path}?date=${TEST_DATE}&ago=0`);
    await expect.poll(async () => JSON.stringify(await saved())).toContain("42750");
  }

  await expect.poll(() => page.evaluate(() => TarkelPWA?.snapshotRow("identity"))).toBeTruthy();
  const figures = await page.locator("#homebHero").innerText();
  app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await expect(page.locator("#homeSyncState")).toHaveText("Офлайн · сохранённые данные");
  // The figures were read as rendered text, so they are compared in the same way.
  await expect(page.locator("#homebHero")).toHaveText(figures, { useInnerText: true });
});
