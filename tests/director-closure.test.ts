/*
 * Follows a blocked month closure from its dialog to the workday that is still open.
 */
import { expect, test } from "./support/app";

test("the open day that holds up a closure leads to its city's workday", async ({ app }) => {
  const page = await app.open("owner", { route: "dir" });
  await page.getByRole("tab", { name: "Финансы" }).click();
  await page.getByRole("button", { name: "Закрыть Июнь 2026" }).click();
  const dialog = page.locator("#mclDialog");
  await expect(dialog).toContainText("Сначала закрой дни (1)");
  await expect(dialog.getByRole("button", { name: "Закрыть месяц" })).toBeDisabled();
  // Listened for before the click, so that a quick request is not missed. The lookaheads accept
  // the city and the date in either order.
  const dayRead = page.waitForRequest(/\/api\/work-day\?(?=.*city=zarechye)(?=.*date=2026-06-24)/);
  await dialog.getByRole("button", { name: "Заречье 24.06" }).click();
  await dayRead;
  await expect(page).toHaveURL(/#today/);
  await expect(page.locator("#businessDate")).toHaveValue("2026-06-24");
  await expect(page.locator(".beta-row").first()).toBeVisible();
});
