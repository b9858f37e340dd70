// What works where neither the server nor a saved shell is there: the workspaces behind the failure screen's button.
import type { Page } from "@playwright/test";
import type { LeadsReply } from "../contracts/hiring";
import type { RemindersReply } from "../contracts/reminders";
import type { TaskListReply } from "../contracts/tasks";
import { DAY_MS } from "../lib/durations";
import { expect, test } from "./support/app";
import { button } from "./support/business-day";
import { SLOW, startCold } from "./support/cold-start";

/**
 * Just the part of the profile reply that these tests read.
 */
interface OwnProfile {
  employee: { full_name: string };
}

const NO_SAVED_ACCESS = "Нет действующего сохранённого доступа. Подключись к интернету и повтори.";

/**
 * Sets the hash inside the page, so the running app changes screens without a reload. Waiting for
 * the selector makes sure that the screen has drawn its data before the next step.
 */
async function visit(page: Page, route: string, untilShown: string): Promise<void> {
  await page.evaluate((name) => {
    location.hash = name;
  }, route);
  await expect(page.locator(untilShown).first()).toBeVisible(SLOW);
}

/**
 * Waits until the device holds a saved copy of this address. Going offline sooner would leave the
 * offline forms without the data they are built from.
 */
const untilSaved = (page: Page, address: string) =>
  expect.poll(() => page.evaluate((url) => TarkelOfflineReads?.getSaved(url), address), SLOW).toBeTruthy();

test("a manager adds a lead, a task and a reminder, and the server has each of them once", async ({ app }) => {
  test.slow();
  const page = await app.open("manager", { route: "leads" });
  // The leads have to be loaded before the page moves on, or the visit would leave nothing behind
  // for the outage.
  await expect(page.locator("#hireSegLeads")).toContainText("45 в воронке");
  await visit(page, "tasks", ".board-row");
  // The offline task form offers people to tick, and they come from this saved list.
  await untilSaved(page, "/api/tasks/assignees");
  await visit(page, "settings", "[data-route-page=settings] [role=tab]");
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
  // Setting `value` from a script fires no event, so the bubbling `input` event is sent by hand
  // for the form to notice the date.
  await task.locator("[name=due_date]").evaluate((field: HTMLInputElement) => {
    field.value = "2026-07-20";
    field.dispatchEvent(new Event("input", { bubbles: true }));
  });
  await task.getByRole("button", { name: "Сохранить на телефоне" }).click();
  await expect(task).toContainText("Сохранено на телефоне, ожидает отправки");
  await expect(work).toContainText("Проверить штатив");
  // Closes the task form, which stays open after saving, to get back to the workspace's buttons.
  await page.keyboard.press("Escape");

  await work.getByRole("button", { name: "Личные напоминания" }).click();
  const reminders = page.getByRole("main", { name: "Личные напоминания" });
  await reminders.getByLabel("Текст", { exact: true }).fill("Забрать плёнку");
  await reminders.getByRole("button", { name: "Создать" }).click();
  await expect(reminders).toContainText("Сохранено на устройстве · ");
  await reminders.getByRole("button", { name: "Вернуться" }).click();

  // The first post of the lead reaches the server but its answer is lost. The device has to repeat
  // it, and the server must not make a second lead of it.
  app.switches.dropReply({ method: "POST", path: "/api/leads", times: 1 });
  outage.off();
  await work.getByRole("button", { name: "Повторить вход" }).click();
  await app.booted(page);
  const api = app.api("manager");
  // Gathers the three kinds in a fixed order and keeps the texts made here. A missing record or a
  // second copy changes the list, so one comparison covers both arrival and uniqueness.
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

/**
 * Expects the workspace's buttons on screen and ends on the profile. The last line waits for the
 * new name beside the login, which shows that the change was taken on the device, not that the
 * server has it.
 */
async function changeName(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "Профиль без связи" }).click();
  const profile = page.getByRole("main", { name: "Профиль без связи" });
  await profile.getByLabel("Фамилия и имя").fill(name);
  await profile.getByRole("button", { name: "Сохранить на телефоне" }).click();
  await expect(profile).toContainText(`${name} · @`);
}

/**
 * Waits for the saved profile to carry this very name; an older copy from before a change doesn't
 * pass.
 */
const untilKept = (page: Page, name: string) =>
  expect
    .poll(() => page.evaluate(async () => (await TarkelPWA?.savedOwn("profile"))?.value.employee.full_name), SLOW)
    .toBe(name);

test("a photographer's contacts are changed from the saved cabinet, and from the workspace that stands in for it", async ({
  app,
}) => {
  test.slow();
  const page = await app.open("photographer");
  // Reads the name from the server, so the polls below pass only after the change has been sent.
  const stored = async () => (await app.api("photographer").get<OwnProfile>("/api/my/profile")).body.employee.full_name;
  await untilKept(page, "Анна Ветрова");
  // Only the API is cut, so the reload still brings up the full cabinet. The second half of the
  // test uses a cold start, where the workspace has to do the same job.
  const outage = app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await app.booted(page);
  await page.getByText("Работа без связи").click();
  await changeName(page, "Анна Морская");
  outage.off();
  await expect.poll(stored, SLOW).toBe("Анна Морская");

  await page.reload();
  await app.booted(page);
  // The cold start below works from the saved copy, so the first change has to be in it before the
  // connection goes.
  await untilKept(page, "Анна Морская");
  const second = await startCold(app, page);
  await expect(page.getByRole("main", { name: "Смены без связи" })).toBeVisible();
  await changeName(page, "Анна Лесная");
  second.off();
  await expect.poll(stored, SLOW).toBe("Анна Лесная");
});

test("after a day nothing opens and what waits stays; an observer reads what was saved and changes nothing", async ({
  app,
}) => {
  const page = await app.open("photographer");
  await untilKept(page, "Анна Ветрова");
  await startCold(app, page);
  await changeName(page, "Анна Морская");
  // The saved access is tied to time: after a whole day the offline mode has to refuse, although
  // the change made before is still waiting.
  await app.setClock(app.world.now() + DAY_MS);
  await expect(page.getByText("Локальные записи сохранены")).toBeVisible();
  await page.getByRole("button", { name: "Повторить вход" }).click();
  await button(page, "Офлайн-режим").click();
  await expect(page.getByText(NO_SAVED_ACCESS)).toBeVisible();
  // Exactly one record: the expired access neither dropped the change of name nor doubled it.
  expect(await page.evaluate(async () => (await TarkelPWA?.queueRecords())?.length)).toBe(1);

  // The cold start above cut the connection, and the observer needs a working one to load and save
  // the tasks first.
  app.switches.heal();
  const observer = await app.open("observer", { route: "tasks" });
  await expect(observer.locator(".board-row").first()).toBeVisible(SLOW);
  // The saved identity is waited for as well, because the tasks on screen don't show that the
  // device has finished storing it.
  await expect
    .poll(() => observer.evaluate(async () => (await TarkelPWA?.snapshotRow("resource-identity"))?.id))
    .toBeTruthy();
  await startCold(app, observer);
  const tasks = observer.getByRole("dialog", { name: "Задачи без связи" });
  await tasks.locator("summary").first().click();
  // An array asks for these buttons in this order and no others, so a button to take or finish the
  // task would fail here. The task is unfolded first to bring out whatever it offers.
  await expect(tasks.getByRole("button")).toHaveText(["Закрыть", "Другие разделы", "Задачи", "Документы"]);
  await tasks.getByRole("button", { name: "Закрыть" }).click();
  await expect(observer.getByRole("button", { name: "Повторить вход" })).toBeVisible();
});

test("with neither network nor server, a photographer does a task from the cabinet, and the manager sees it done once", async ({
  app,
}) => {
  test.slow();
  // The page's own files will be out of reach too, so the service worker has to supply them after
  // the reload.
  const page = await app.open("photographer", { serviceWorker: true });
  await page.waitForFunction(() => TarkelPWA?.OFFLINE.offlineUiReady, undefined, SLOW);
  await expect
    .poll(() => page.evaluate(async () => (await TarkelPWA?.snapshotRow("resource-identity"))?.id), SLOW)
    .toBeTruthy();
  // An empty filter cuts everything, not just the API as in the tests above.
  const outage = app.switches.cut({});
  await page.reload();
  await app.booted(page);
  await page.getByText("Работа без связи").click();
  await page.getByRole("button", { name: "Задачи без связи" }).click();

  const task = page.locator("[data-saved-task]").filter({ hasText: "Оформить стенд у фонтана" });
  await task.locator("summary").click();
  await task.getByRole("button", { name: "Взять в работу" }).click();
  // Both ticks are counted on the server later, as the 2 in the expected result; the attached
  // picture is the 1.
  for (const name of ["Забрать примеры", "Повесить свет"]) await task.getByLabel(name).check();
  await task.getByLabel("Файлы или фото").setInputFiles("assets/img/logo-192.png");
  await task.getByRole("button", { name: "Сдать на проверку" }).click();
  // The device shows the task as handed in but unconfirmed, since nothing has reached the server
  // yet.
  await expect(task).toContainText("Сдан · ожидает подтверждения");

  outage.off();
  // While the task isn't found, the empty object gives three undefined values and the poll simply
  // tries again.
  const stored = async () => {
    const { tasks } = (await app.api("manager").get<TaskListReply>("/api/tasks")).body;
    const { status, checklist_done, photos } = tasks.find(({ title }) => title.startsWith("Оформить стенд")) ?? {};
    return [status, checklist_done, photos?.length];
  };
  await expect.poll(stored, SLOW).toEqual(["review", 2, 1]);
});

test("a cabinet that has been open for days, and was looked at in between, still starts without a network", async ({
  app,
}) => {
  test.slow();
  const page = await app.open("photographer", { serviceWorker: true, phone: true });
  await page.waitForFunction(() => TarkelPWA?.OFFLINE.offlineUiReady, undefined, SLOW);
  // Two rounds of 15 hours make 30, more than the day after which saved access is refused. Without
  // a renewal in between, the start at the end would find it expired.
  for (let day = 0; day < 2; day++) {
    await app.fastForward(15 * 3_600_000);
    // Stands for the person looking at the page again, which has to make it confirm the profile
    // with the server.
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
    // Without that renewal the age would be at least 54,000,000 ms after 15 hours, far above the
    // hour allowed here.
    await expect.poll(() => page.evaluate("Date.now() - state.authenticatedProfileAt"), SLOW).toBeLessThan(3_600_000);
  }
  app.switches.cut({});
  await page.reload();
  await app.booted(page);
  // A control of the cabinet itself has to appear, so a failure screen or a bare workspace would
  // not pass.
  await expect(page.locator("[data-check-add]:visible").first()).toBeVisible(SLOW);
});
