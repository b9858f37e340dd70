import { expect, test } from "./support/app";

test("without a network «Сводка» is the device's copy and says from when, until the network is back", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "dir" });
  const status = page.locator("#dirbSyncState");
  const turnover = page.locator('[data-dirb-value-key="hero.turnover"]');
  await page.getByRole("tab", { name: "Сводка" }).click();
  await expect(status).toHaveText(/^Обновлено/);
  const amount = (await turnover.textContent()) ?? "";
  await expect
    .poll(() => page.evaluate(() => TarkelOfflineReads?.getSaved("/api/dir-summary?month=2026-07")))
    .toBeTruthy();

  await page.context().setOffline(true);
  await expect(status).toHaveText(/^Сохранено на устройстве · данные \d\d:\d\d$/);
  await page.locator('.nav-item[data-route="tasks"]').click();
  await page.locator('.nav-item[data-route="dir"]').click();
  await expect(status).toHaveText(/^Сохранено на устройстве/);
  await expect(turnover).toHaveText(amount);

  await page.context().setOffline(false);
  await expect(status).toHaveText(/^Обновлено/);
});
