// What works where neither the server nor a saved shell is there: the workspaces behind the failure screen's button.
import type { Page } from "@playwright/test";
import type { LeadsReply } from "../contracts/hiring";
import type { RemindersReply } from "../contracts/reminders";
import { type App, expect, test } from "./support/app";
import { button } from "./support/business-day";

const SLOW = { timeout: 60_000 };

/** The page starts anew without a server, and the shell that the device keeps for that is gone. */
async function startCold(app: App, page: Page) {
  await page.evaluate(
    () =>
      new Promise<void>((done, fail) => {
        const opening = indexedDB.open("tarkel-scoped-reads-v1");
        opening.onsuccess = () => {
          const change = opening.result.transaction("meta", "readwrite");
          change.objectStore("meta").delete("startup");
          change.oncomplete = () => done();
          change.onerror = () => fail(change.error);
        };
      }),
  );
  const outage = app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await button(page, "Офлайн-режим").click();
  return outage;
}

async function visit(page: Page, route: string, untilShown: string): Promise<void> {
  await page.evaluate((name) => {
    location.hash = name;
  }, route);
  await expect(page.locator(untilShown).first()).toBeVisible(SLOW);
}

const untilSaved = (page: Page, address: string) =>
  expect.poll(() => page.evaluate((url) => TarkelOfflineReads?.getSaved(url), address), SLOW).toBeTruthy();

test("a manager adds a lead, a task and a reminder, and the server has each of them once", async ({ app }) => {
  test.slow();
  const page = await app.open("manager", { route: "leads" });
  await expect(page.locator("#hireSegLeads")).toContainText("45 в воронке");
  await visit(page, "tasks", ".board-row");
  await untilSaved(page, "/api/tasks/assignees");
  await visit(page, "settings", "[role=tab]");
  await page.getByRole("tab", { name: "Напоминания" }).click();
  await expect(page.locator(".rem-row").first()).toBeVisible();

  const outage = await startCold(app, page);
  const work = page.getByRole("main", { name: "Работа без связи" });
  await work.getByRole("button", { name: "Новый лид" }).click();
  const lead = page.locator("#leadForm");
  await lead.getByRole("button", { name: "Avito" }).click();
  await lead.locator("[name=name]").fill("Зоя Ким");
  await lead.getByRole("button", { name: "Сохранить" }).click();
  await expect(work).toContainText("Зоя Ким");

  await work.getByRole("button", { name: "Создать задачу" }).click();
  const task = page.locator("#offlineTaskForm");
  await task.locator("[name=title]").fill("Проверить штатив");
  await task.locator("[name=assignees]").first().check();
  await task.locator("[name=due_date]").evaluate((field: HTMLInputElement) => {
    field.value = "2026-07-20";
    field.dispatchEvent(new Event("input", { bubbles: true }));
  });
  await task.getByRole("button", { name: "Сохранить на телефоне" }).click();
  await expect(work).toContainText("Проверить штатив");
  await page.keyboard.press("Escape");

  await work.getByRole("button", { name: "Личные напоминания" }).click();
  const reminders = page.getByRole("main", { name: "Личные напоминания" });
  await reminders.getByLabel("Текст", { exact: true }).fill("Забрать плёнку");
  await reminders.getByRole("button", { name: "Создать" }).click();
  await expect(reminders).toContainText("Сохранено на устройстве · ожидает отправки");
  await reminders.getByRole("button", { name: "Вернуться" }).click();

  app.switches.dropReply({ method: "POST", path: "/api/leads", times: 1 });
  outage.off();
  await work.getByRole("button", { name: "Повторить вход" }).click();
  await app.booted(page);
  const api = app.api("manager");
  const listed = async () => {
    const { leads } = (await api.get<LeadsReply>("/api/leads?city=severogorsk")).body;
    const { tasks } = (await api.get<{ tasks: { title: string }[] }>("/api/tasks")).body;
    const { items } = (await api.get<RemindersReply>("/api/reminders")).body;
    return [
      ...leads.map(({ name }) => name),
      ...tasks.map(({ title }) => title),
      ...items.map(({ text }) => text),
    ].filter((text) => ["Зоя Ким", "Проверить штатив", "Забрать плёнку"].includes(text));
  };
  await expect.poll(listed, SLOW).toEqual(["Зоя Ким", "Проверить штатив", "Забрать плёнку"]);
});
