/*
 * Takes the network away from the workday in several ways and compares what the page says with
 * what the server has. The cloud tells of the connection, the chip counts what waits, and a dialog
 * lists it. Most tests queue commands offline, close the tab and only then restore the network, so
 * that the old page cannot send them; a new tab in the same browser context then finds the queue
 * on the device. The app's switches cut, hold or drop requests, and the stored day shows what has
 * arrived.
 */
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { type App, expect, test } from "./support/app";
import { button, openWorkday, storedDay, takingsOf, untilLatePartsAreHere } from "./support/business-day";

/**
 * Serves both to catch the plan's requests in the switches and to look them up among those the
 * server has seen.
 */
const PLAN = { method: "POST", path: "/api/work-day/plan" };
const VERA = "Вера Зимина";
const DANIYAR = "Данияр Касымов";
const SLOW = { timeout: 40_000 };

const chip = (page: Page) => page.locator("#pwaSyncChip");
/**
 * A page can hold more than one cloud, as the cabinet has its own, so only the visible one counts.
 */
const cloud = (page: Page) => page.locator("[data-pwa-connection-cloud]:visible");
const slash = (page: Page) => cloud(page).locator("[data-pwa-connection-slash]");
const queue = (page: Page) => page.getByRole("dialog", { name: "Очередь на устройстве" });

/** A plan, and shifts' takings that wait behind it. */
async function queueWork(page: Page, plan: number, takings: Record<string, number> = {}): Promise<void> {
  // Whatever the page loads late has to be there before the network goes, since it could not come
  // afterwards.
  await untilLatePartsAreHere(page);
  await page.context().setOffline(true);
  const shifts = Object.entries(takings).map(([name, sum]) => [takingsOf(page, name), sum] as const);
  // The plan is always first in the queue. With two shifts behind it the chip must read 1, 2 and 3
  // in turn.
  for (const [index, [field, sum]] of [[page.locator("#planInput"), plan] as const, ...shifts].entries()) {
    await field.fill(String(sum));
    // Leaving the field is what hands the value over. The count is awaited before the next field,
    // which keeps the order of the queue certain.
    await field.blur();
    await expect(chip(page)).toHaveText(`Офлайн · ${index + 1} в очереди`, SLOW);
  }
}

async function openLookSettings(page: Page): Promise<void> {
  await page.evaluate('switchSettingsTab("look")');
  await expect(page.getByRole("heading", { name: "Офлайн-доступ" })).toBeVisible();
}

/**
 * Changes the person but not the device: the cookies of a fresh sign-in elsewhere are put into
 * this tab's context, while its stored queue stays.
 */
async function signInInstead(app: App, tab: Page, login: string): Promise<Page> {
  await tab.context().addCookies(await (await app.device(login)).context().cookies());
  const page = await app.openTab(tab, "today");
  // A missing chip says nothing until the offline part has started, and callers check for just
  // that.
  await page.waitForFunction(() => TarkelPWA?.OFFLINE.initialized);
  return page;
}

test.beforeEach(({ app }) => app.switches.usePlainPlan());

test("the cloud alone says offline; the chip counts what waits and goes when all of it has arrived", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await expect(cloud(page)).toHaveAccessibleName("Онлайн");
  await expect(slash(page)).toBeHidden();
  await untilLatePartsAreHere(page);
  await page.context().setOffline(true);
  // Nothing waits yet, so the cloud changes and the chip stays away.
  await expect(slash(page)).toBeVisible();
  await expect(chip(page)).toBeHidden();

  await queueWork(page, 50_000, { [VERA]: 90_000, [DANIYAR]: 80_000 });
  // One plan and two shifts' takings make three.
  await expect(cloud(page)).toHaveAccessibleName("Офлайн · В очереди: 3");
  // One reply to the plan is lost, so the queue has to get past a command whose outcome it has not
  // heard.
  app.switches.dropReply({ ...PLAN, times: 1 });
  await page.context().setOffline(false);
  await expect(chip(page)).toHaveText("В очереди: 3");
  await expect(chip(page)).toHaveText("Синхронизировано", SLOW);
  await expect(chip(page)).toBeHidden();
  expect(storedDay(app).plan).toBe(50_000);
});

test("a refused command can be removed without a network, and what waits behind it stays in sight", async ({ app }) => {
  app.expectError(/409/);
  const first = await openWorkday(app, "manager");
  await untilLatePartsAreHere(first);
  // What has left once stays as it is, and the next plan hangs on it.
  const cut = app.switches.cut(PLAN);
  await first.locator("#planInput").fill("61000");
  await first.locator("#planInput").blur();
  // The request must have been on its way before the network goes, or the command would count as
  // one that has never left.
  await cut.hit;
  await first.context().setOffline(true);
  // The cut ends only when the page is offline, so that the plan cannot slip through in between.
  cut.off();
  await expect(chip(first)).toHaveText("Офлайн · 1 в очереди", SLOW);
  await first.locator("#planInput").fill("62000");
  await first.locator("#planInput").blur();
  await expect(chip(first)).toHaveText("Офлайн · 2 в очереди", SLOW);
  // The day changes on the server behind the manager's back, so the queued 61 000 rests on a state
  // that is gone and is refused.
  await app.api("admin").post(PLAN.path, { day_id: storedDay(app).id, plan: 55_000 });
  await first.close();
  await first.context().setOffline(false);
  // The workday itself would settle the plan.
  const page = await app.openTab(first, "settings");
  // Either wording will do: one counts the refusal among two, the other counts both as not sent.
  await expect(chip(page)).toHaveText(/Ошибок: 1 из 2 · открыть|Не отправлено: 2 · нажми, чтобы открыть/);
  // The dialog must be in the page before the network is taken away again, since it is opened
  // offline.
  await page.locator("#deviceQueueDialog").waitFor({ state: "attached" });

  await page.context().setOffline(true);
  await chip(page).click();
  const [refused] = await queue(page).getByRole("group").all();
  await expect(queue(page).getByRole("group")).toHaveCount(2);
  await expect(queue(page)).toContainText("Ваш вариант сохранён; автоматическая перезапись остановлена.");
  await (refused ?? queue(page)).getByRole("button", { name: "Убрать отклонённое предложение" }).first().click();
  // The sum shows that the older command is the one being removed. The \s also matches the
  // non-breaking spaces of formatted numbers.
  await expect(page.locator("#confirmDetail")).toHaveText(/^План рабочего дня · 61\s000\s₽ · [\d.]+$/);
  await button(page, "Убрать").click();
  await expect(queue(page).getByRole("group")).toHaveCount(1);
  await expect(queue(page)).toContainText(/62\s000\s₽/);
  await page.context().setOffline(false);
  // The second plan was built on the refused one, and going online does not push it through: the
  // admin's 55 000 stays.
  await expect(queue(page)).toContainText("Ваш вариант сохранён; автоматическая перезапись остановлена.", SLOW);
  expect(storedDay(app).plan).toBe(55_000);
});

test("what was queued for a city that was taken away is never sent, but is shown and can be removed", async ({
  app,
}) => {
  const first = await openWorkday(app, "manager");
  await queueWork(first, 61_000, { [VERA]: 90_000 });
  await first.close();
  await first.context().setOffline(false);
  // The city is taken away while no tab is open, so the next one learns of it at its start.
  app.account("manager").cities = ["primorsk"];
  const page = await app.openTab(first, "settings");
  await expect(chip(page)).toHaveText("Не отправлено: 2 · нажми, чтобы открыть");

  await chip(page).click();
  await expect(queue(page)).toContainText("Права или города аккаунта изменились");
  await expect(button(page, "Повторить отправку")).toHaveCount(0);
  // Both are removed from the top, plan first, as each removal moves the next one up.
  for (const named of [/61\s000\s₽ · [\d.]+$/, /Вера Зимина/]) {
    await button(page, "Убрать отклонённое предложение").first().click();
    await expect(page.locator("#confirmDetail")).toHaveText(named);
    await button(page, "Убрать").click();
  }
  await expect(queue(page)).toContainText("В очереди ничего нет");
  // An empty dialog could merely hide them, so the stored records are read too.
  expect(await page.evaluate(() => TarkelPWA?.queueRecords())).toEqual([]);
  expect(app.switches.requests(PLAN)).toEqual([]);
});

test("the next person sees no chip, and its owner's two tabs both see it go", async ({ app }) => {
  const first = await openWorkday(app, "manager");
  await queueWork(first, 61_000);
  await first.close();
  await first.context().setOffline(false);
  const admin = await signInInstead(app, first, "admin");
  await expect(cloud(admin)).toHaveAccessibleName("Онлайн");
  await expect(chip(admin)).toBeHidden();
  // The manager's plan must not go out under the admin's name.
  expect(app.switches.requests(PLAN)).toEqual([]);
  await admin.close();

  const { revision } = storedDay(app);
  // While the plan is held, both tabs have time to show that it waits.
  const held = app.switches.hold(PLAN);
  const tabs = [await signInInstead(app, first, "manager"), await app.openTab(first, "today")];
  for (const tab of tabs) await expect(chip(tab)).toHaveText("Синхронизация · 1 в очереди");
  held.off();
  for (const tab of tabs) await expect(chip(tab)).toBeHidden(SLOW);
  // The revision has grown by exactly one: two open tabs did not store the same plan twice.
  expect(storedDay(app)).toMatchObject({ plan: 61_000, revision: revision + 1 });
});

test("the settings prepare the day for offline work and find a point among what is saved", async ({ app }) => {
  app.expectError(/404/);
  const page = await app.open("manager", { route: "settings" });
  await openLookSettings(page);
  await button(page, "Подготовить офлайн").click();
  await button(page, "Подготовить").click();
  await expect(page.getByText("Рабочий день · Готово")).toBeVisible(SLOW);
  await expect(page.getByText("Подготовка завершена.")).toBeVisible(SLOW);
  await page.keyboard.press("Escape");
  await button(page, "Сохранённые разделы").click();
  await page.getByRole("searchbox", { name: /по сохранённым/ }).fill("набережная");
  await expect(page.getByRole("button", { name: /Точки города/ })).toBeVisible();
});

test("with offline access off nothing opens offline, yet the queue goes out and commands work online", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await queueWork(page, 61_000);
  // The network comes back while the plan's path stays cut, so the queue is still full when
  // offline access is switched off.
  app.switches.cut(PLAN);
  await page.context().setOffline(false);
  const settings = await app.openTab(page, "settings");
  await page.close();
  await openLookSettings(settings);
  await settings.getByLabel("Работать без интернета").uncheck();
  await expect(settings.getByText("Офлайн-доступ выключен. Очередь сохранена")).toBeVisible();
  await button(settings, "Сохранённые разделы").click();
  await expect(settings.getByText("Нет доступных сохранённых разделов.")).toBeVisible();

  // Only the API is cut. The page itself can still load and say why it has nothing to show.
  app.switches.cut({ path: /^\/api\// });
  await settings.reload();
  await button(settings, "Офлайн-режим").click();
  await expect(settings.getByText("Офлайн-доступ выключен на этом устройстве.")).toBeVisible();
  await settings.close();

  app.switches.heal();
  // Moves the clock on by a minute, so that the test need not sit through waits of that length.
  await app.fastForward(60_000);
  const online = await app.openTab(page, "today");
  await expect.poll(() => storedDay(app).plan, SLOW).toBe(61_000);
  await expect(chip(online)).toBeHidden(SLOW);
  await online.locator("#planInput").fill("63000");
  await expect.poll(() => storedDay(app).plan, SLOW).toBe(63_000);

  // This check is in no day that the device has saved.
  app.switches.deliverCheck({ employee: "Вера Зимина", amount: 1500 });
  // Reads the last check anew on each call, so the poll at the end sees the changed amount. The
  // row's locator takes the id once and stays with it.
  const check = () => storedDay(app).checks.at(-1);
  const line = online.locator(`#betaChecks [data-check-row="${check()?.id}"]`);
  await line.hover(SLOW);
  // Nobody presses a row that has come only now.
  await sleep(500);
  await line.getByRole("button", { name: "Изменить чек" }).click();
  // The keys go to whatever has the focus, so the press must have put it into the amount, and the
  // old value has to give way: 1700, not 15001700.
  await online.keyboard.type("1700");
  await online.keyboard.press("Enter");
  await expect.poll(() => check()?.amount, SLOW).toBe(1700);
});

test("a start from the saved identity says offline until the profile is back, and renews the outbox's identity", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  // Without a saved identity this is NaN, which is greater than nothing, so the poll goes on until
  // there is one.
  const rememberedAt = () => page.evaluate(async () => Number((await TarkelPWA?.snapshotRow("identity"))?.savedAt));
  await expect.poll(rememberedAt).toBeGreaterThan(0);
  await page.evaluate(() => TarkelOfflineReads?.savedEntries());
  const before = await rememberedAt();
  // With the API cut, the reload can get no profile and has to start from what the device
  // remembers.
  app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await app.booted(page);
  await expect(slash(page)).toBeVisible();
  app.switches.heal();
  await app.fastForward(30_000);
  await expect(cloud(page)).toHaveAccessibleName("Онлайн", SLOW);
  await expect.poll(rememberedAt).toBeGreaterThan(before);
});

test("a page that was left keeps its queue for its owner, and reloads when the page cache brings it back", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await queueWork(page, 61_000);
  // The event is made by hand, so the page believes it was left but can still be looked at.
  await page.evaluate(() => dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true })));
  await page.context().setOffline(false);
  // The network is back, yet the page that was left sends nothing by itself.
  await expect(chip(page)).toHaveText("Записи сохранены · войди в тот же аккаунт для отправки");
  await page.evaluate(() => dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true })));
  await expect.poll(() => storedDay(app).plan, SLOW).toBe(61_000);
});

test("the cabinet has a cloud of its own", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  await page.context().setOffline(true);
  await expect(page.locator("#portalRoot [data-pwa-connection-cloud]")).toHaveAccessibleName("Офлайн");
  await expect(slash(page)).toBeVisible();
});
