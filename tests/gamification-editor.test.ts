/*
 * Exercises the gamification tab of the settings: what a save writes, who gets the tab, how it
 * fits a phone, and how the settings recover when their script cannot be fetched. A save is judged
 * by the server's own records and by a reload as well as by the message on the page.
 */
import { gamificationOf } from "../server/gamification/records";
import { expect, test } from "./support/app";
import { layoutFaults } from "./support/layout";
import { messagesOf, saw } from "./support/messages";
import { openSettingsTab } from "./support/views";

const SCRIPT = { path: "/assets/js/settings.js" };

test("the owner adds an achievement, and it is there after a reload", async ({ app }) => {
  const page = await app.open("owner", { route: "settings" });
  await openSettingsTab(page, "Геймификация");
  await page.getByRole("tab", { name: "Руководители" }).click();
  await page.getByRole("button", { name: "Добавить достижение" }).click();
  // Typed into whatever has the focus, so this passes only if adding a row puts the cursor in its
  // name field.
  await page.keyboard.type("Полный состав");
  // Resolved anew at each use: after the reload the same locator finds the row that was drawn from
  // the stored settings.
  const row = page.locator('[data-gamif-row="cityLead"]').last();
  await row.getByLabel("Условие").selectOption("Фотографов за день");
  await row.getByLabel("Порог").fill("12");
  await page.locator("#gamifSaveButton").click();

  await expect(page.locator("#gamifHint")).toHaveText("Сохранено ✓");
  await saw(page, "Геймификация сохранена 🎮");
  // The code comes from the label, in lower case with an underscore for the space. The emoji and
  // the empty description are filled in without being entered, and the typed "12" is stored as a
  // number.
  expect(gamificationOf(app.world).roleAchievements.cityLead.at(-1)).toEqual({
    code: "полный_состав",
    label: "Полный состав",
    emoji: "🏆",
    desc: "",
    rule: { type: "max_exits", value: 12 },
  });

  await page.reload();
  // The settings tab is not opened again, so the reload itself must lead back to it. The 5 in the
  // name is part of the tab's label.
  await page.getByRole("tab", { name: "Руководители 5" }).click();
  await expect(row.getByLabel("Название")).toHaveValue("Полный состав");
});

test("whoever may not approve has no tab, and the editor asks nothing", async ({ app }) => {
  const page = await app.open("admin", { route: "settings" });
  // A tab that is visible comes first, to show that the settings are drawn. On a blank page the
  // hidden one would pass too.
  await expect(page.locator("#securityTabBtn")).toBeVisible();
  await expect(page.locator("#gamifTabBtn")).toBeHidden();
  expect(app.switches.requests({ path: "/api/gamif-config" })).toEqual([]);
});

test("without its script the settings say so once, and open at the next click when it is back", async ({ app }) => {
  app.expectError(/failed to load route module: settings/);
  // The outage starts before the page is opened, so the script cannot have been loaded already.
  const outage = app.switches.cut(SCRIPT);
  const page = await app.open("owner", { route: "summary" });
  const settings = page.locator('.nav-item[data-route="settings"]');
  const refusal = "Не удалось открыть раздел «Настройки». Проверь соединение и повтори.";

  await settings.click();
  await saw(page, refusal);
  await expect(page).toHaveURL(/#summary$/);
  await expect(page.locator("#settingsPage")).toBeHidden();

  outage.off();
  await settings.click();
  await openSettingsTab(page, "Геймификация");
  await expect(page.getByRole("heading", { name: "Достижения фотографов" })).toBeVisible();
  // None after a reload, so it also shows that there was none.
  expect((await messagesOf(page)).filter((text) => text === refusal)).toHaveLength(1);
  // The failed attempt and the successful one together must leave a single script element.
  await expect(page.locator("script[data-tarkel-settings]")).toHaveCount(1);
});

test("on a phone all six tabs fit", async ({ app }) => {
  const page = await app.open("owner", { route: "settings", phone: true });
  await openSettingsTab(page, "Геймификация");
  const tabs = page.locator("[data-gamif-editor-tab]");
  // The count is awaited before the loop, because all() does not wait and would run over however
  // many tabs are there.
  await expect(tabs).toHaveCount(6);
  for (const tab of await tabs.all()) {
    await tab.tap();
    await expect.poll(() => layoutFaults(page)).toEqual([]);
  }
});
