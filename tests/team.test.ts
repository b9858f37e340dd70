/*
 * Drives one page through a rename: the card opened from the workday saves a new full name, the
 * workday's line shows it, and the document made on the goals route carries it in its file name.
 * The later steps rely on the name saved by the first.
 */
import { expect, test } from "./support/app";

test("the workday opens a person's card, and the team gives their document as a file", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await page.locator("[data-beta-toggle]").first().click();
  await page.locator("[data-beta-empcard]").first().click();
  const card = page.locator("#employeeDialog");
  await card.locator("[name=full_name]").fill("Ада Новикова");
  await card.getByRole("button", { name: "Сохранить" }).click();
  await expect(card.locator("[data-employee-pending]")).toHaveText("Карточка подтверждена сервером.");
  await page.keyboard.press("Escape");
  await expect(page.locator(".beta-line").first()).toContainText("Ада Новикова");

  await page.evaluate(() => location.assign("#goals"));
  await page.locator(".pass", { hasText: "Ада Новикова" }).getByRole("button", { name: "Документы" }).click();
  // The wait is set up before the click, because a download that begins before anyone listens
  // would be missed.
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Сформировать" }).click();
  expect((await download).suggestedFilename()).toBe("Договор ГПХ Ада Новикова.docx");
});
