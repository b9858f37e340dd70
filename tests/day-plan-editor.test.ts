/*
 * Edits tomorrow's plan in its dialog and compares what the page says with what the server holds.
 * `openTomorrow` leads from the widget into the editor, the small locators read its rows and
 * status, and `savedRoster` asks the API separately, so a "saved" text alone proves nothing. The
 * server may lag behind the page, hence the polling.
 */
import type { Page } from "@playwright/test";
import type { DayPlanReply } from "../contracts/day-plan";
import { type App, expect, test } from "./support/app";
import { button, openWorkday, storedDay } from "./support/business-day";

const SAVED = "Изменения сохранены";

const editorOf = (page: Page) => page.locator("#dayPlanDialog");
const statusOf = (page: Page) => editorOf(page).locator("[data-dp-status]");
const noteOf = (page: Page, place: number) => editorOf(page).locator("[data-dp-row] [name=note]").nth(place);

async function openTomorrow(page: Page): Promise<void> {
  await page.locator("[data-dp-widget-date]", { hasText: "Завтра" }).click();
  await expect(page.locator("#dayPlanKpiHost")).toContainText("План на завтра");
  await page.locator("[data-dp-open]").click();
  await expect(editorOf(page).getByRole("heading", { name: "План на завтра" })).toBeVisible();
}

async function savedRoster(app: App) {
  const path = "/api/operations/day-plan?city=severogorsk&date=tomorrow";
  return (await app.api("manager").get<DayPlanReply>(path)).body.roster;
}

test("whoever is led to the city's plan finds it unfolded on a phone, too", async ({ app }) => {
  // Emptied before the page opens, so that closing the shift leads to the missing plan instead of
  // going through.
  storedDay(app).plan = 0;
  const page = await openWorkday(app, "manager", { phone: true });
  await button(page, "Закрыть смену").tap();
  await expect(editorOf(page).locator("[name=teamPlan]")).toBeFocused();
});

test("on a phone a person is added and filled in field by field", async ({ app }) => {
  const page = await app.open("manager", { route: "today", phone: true });
  await openTomorrow(page);
  const editor = editorOf(page);
  await editor.locator("footer [data-dp-focus-add]").tap();
  await editor.getByRole("button", { name: /Кирилл Беляев/ }).tap();
  await editor.getByLabel("Кирилл Беляев: начало").tap();
  // The end has followed the start and is passed over.
  for (const text of ["930", "", "Причал", "4500"]) {
    await page.keyboard.type(text);
    await editor.locator("[data-dp-field-next]").tap();
  }
  await expect(statusOf(page)).toHaveText(SAVED);
  // The added person is the last of the roster. "930" is read as 09:30, the end passed over with
  // an empty entry stays at 14:30, and 4500 is stored in hundredths as 450 000.
  await expect
    .poll(async () => (await savedRoster(app)).at(-1))
    .toMatchObject({
      plannedStartLocal: "09:30",
      plannedEndLocal: "14:30",
      locationName: "Причал",
      targets: { minimumMinor: 450_000 },
    });
});

test("two rows edited offline outlive a reload without a network, and arrive when it is back", async ({ app }) => {
  const page = await app.open("manager", { route: "today", serviceWorker: true });
  page.on("dialog", (question) => question.accept());
  // Without a network the reload further down can only be answered by a service worker, and only
  // once it controls the page.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
  await openTomorrow(page);
  await noteOf(page, 2).fill("Ещё в сети");
  await noteOf(page, 2).blur();
  await expect(statusOf(page)).toHaveText(SAVED);

  // The third row was saved first, so the editor is known to work online. The two edits made from
  // here on exist on the device alone until the network returns.
  await page.context().setOffline(true);
  await noteOf(page, 0).fill("Первая");
  await noteOf(page, 1).fill("Вторая");
  await expect(statusOf(page)).toHaveText("Изменение в очереди · ожидает подтверждения сервера");
  await page.reload();
  await app.booted(page);
  await openTomorrow(page);
  await expect(noteOf(page, 1)).toHaveValue("Вторая");

  await page.context().setOffline(false);
  await expect(statusOf(page)).toHaveText(SAVED);
  const notes = async () => (await savedRoster(app)).slice(0, 2).map(({ note }) => note);
  await expect.poll(notes).toEqual(["Первая", "Вторая"]);
});
