import type { Page } from "@playwright/test";
import { sleep } from "../../lib/async";
import { dayOf } from "../../server/workday/days";
import type { Day, Shift } from "../../server/workday/records";
import { type App, expect, type OpenOptions, TEST_DATE } from "./app";

export const YESTERDAY = "2026-07-15";

/** The server's own record of a day: a test may prepare it before the page opens, and look at it afterwards. */
export function storedDay(app: App, date = TEST_DATE, code = "severogorsk"): Day {
  const city = app.world.cities.find((known) => known.code === code);
  if (!city) throw new Error(`no city ${code}`);
  return dayOf(city, date);
}

export function storedShift(app: App, name: string): Shift {
  const shift = storedDay(app).shifts.find(({ fields }) => fields.employee_name === name);
  if (!shift) throw new Error(`${name} has no shift today`);
  return shift;
}

export async function openWorkday(app: App, login: string, options?: OpenOptions): Promise<Page> {
  const page = await app.open(login, { route: "today", ...options });
  await expect(page.locator("#dayStatus")).toHaveText("Сохранена");
  await expect(page.locator(".beta-row").first()).toBeVisible();
  // The first cards come alone, the others a frame later.
  await expect(page.locator(".workday-row-place")).toHaveCount(0);
  return page;
}

/** Answers the question in a card. Nobody has read it sooner. */
export async function answer(page: Page, name: string, choice: string | RegExp): Promise<void> {
  const button = cardOf(page, name).getByRole("button", { name: choice });
  await expect(button).toBeVisible();
  await sleep(500);
  await button.click();
}

/** It opens by itself after a day is closed. */
export async function closePlanEditor(page: Page): Promise<void> {
  await page.locator("#dayPlanDialog").getByRole("button", { name: "Закрыть план" }).click();
  await expect(page.locator("#dayPlanDialog")).toBeHidden();
}

export async function closeTheDay(page: Page): Promise<void> {
  await button(page, "Закрыть смену").click();
  await button(page, "Да").click();
  await closePlanEditor(page);
  await expect(page.locator("#dayStatus")).toHaveText("Смена закрыта");
}

export function cardOf(page: Page, name: string) {
  return page.locator(".beta-row", { has: page.locator(".workday-name", { hasText: name }) });
}

export function button(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true });
}

export function fieldOf(page: Page, name: string, field: string) {
  return cardOf(page, name).locator(`[data-field="${field}"]`);
}

export function takingsOf(page: Page, name: string) {
  return fieldOf(page, name, "revenue");
}

/** The day's dialogs, periods and corrections follow its first frame in several files. The last thing that they do is this mark. */
export async function untilLatePartsAreHere(page: Page): Promise<void> {
  await expect(page.locator("#bandBlocksBtn[data-wired]")).toBeAttached();
}

/** The day is stored in the background, a moment after it is shown. */
export async function untilDayIsSaved(page: Page): Promise<void> {
  const isSaved = () =>
    page.evaluate(
      (date) => TarkelOfflineOperations?.whenReadSaved(`/api/work-day?city=severogorsk&date=${date}`),
      TEST_DATE,
    );
  await expect.poll(isSaved).toBe(true);
}
