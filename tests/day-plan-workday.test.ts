// The day plan and the workday write one day: its target, and whether it may be closed.
import { planOf } from "../server/day-plan/plans";
import { nameOfRow } from "../server/day-plan/records";
import { runningDay } from "../server/workday/days";
import { expect, test } from "./support/app";
import { button, closePlanEditor, openWorkday, storedDay } from "./support/business-day";

/**
 * For what arrives in a browser by way of the server, or after several requests, and may outlast
 * the default wait.
 */
const SLOW = { timeout: 40_000 };

test("a target typed in the editor reaches the widget and the workday, also in a second browser", async ({ app }) => {
  // Both pages are open before the change, so the owner's has to learn of it without a reload.
  const [manager, owner] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "owner")]);
  await expect(owner.locator(".dp-widget")).toContainText("Одобрен регионалом", SLOW);
  await button(manager, "Изменить").click();
  const editor = manager.locator("#dayPlanDialog");
  await editor.locator("[name=teamPlan]").fill("50 000");
  await editor.locator("[name=pdPlan]").fill("5 000");
  await editor.locator("[name=pdCount]").fill("1");

  for (const page of [manager, owner]) {
    // 50 000 for the team and one time 5 000 make 55 000. `\s` also matches the non-breaking
    // spaces used in amounts.
    await expect(page.locator(".dp-widget-summary")).toContainText(/55\s000\s₽\s*Нужно одобрить заново/, SLOW);
    await expect(page.locator(".hero-line")).toContainText("76%");
  }
  expect(storedDay(app).plan).toBe(55_000);
});

test("closing with an absentee opens the roster; without that row the day closes and the next plan opens", async ({
  app,
}) => {
  // The first attempt to close is refused with 422, which would otherwise count as an unexpected
  // error.
  app.expectError(/422/);
  const [, , city] = app.world.cities;
  if (!city) throw new Error("The world has no third city");
  const day = runningDay(app.world, city);
  // Shifts without an end get one, and those that have one keep it. That leaves the person without
  // a shift as the obstacle to closing.
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  // The last row of this city's plan is the one nobody has come for. Its name is taken from the
  // server's records, to be looked for in the message and on the buttons.
  const absentee = planOf(city, day.date).rows.at(-1);
  const name = absentee ? nameOfRow(city, absentee) : "";
  const page = await openWorkday(app, "owner");
  await page.locator("#citySwitcherButton").click();
  await page.locator("#citySwitcherMenu").getByRole("option", { name: city.title }).click();
  await expect(page.locator(".dp-widget")).toContainText(city.title, SLOW);
  await expect(page.locator(".beta-row")).toHaveCount(day.shifts.length);
  const editor = page.locator("#dayPlanDialog");
  async function closeDay(): Promise<void> {
    await button(page, "Закрыть смену").click();
    await button(page, "Да").click();
  }

  await closeDay();
  await expect(page.locator("#toast")).toContainText(`В плане есть люди без выхода: ${name}.`, SLOW);
  await button(page, `Убрать ${name} из плана`).click();
  await button(page, "Убрать").click();
  // The row must be gone before the editor is closed, or the second attempt could meet the same
  // refusal.
  await expect(editor.getByText(name)).toHaveCount(0, SLOW);
  await closePlanEditor(page);

  await closeDay();
  await expect(editor).toContainText("День закрыт. Подготовим следующую смену", SLOW);
  await expect(page.locator("#dayStatus")).toHaveText("Смена закрыта");
});
