/*
 * Checks what the game adds around ordinary work: a celebration of a special amount, achievements
 * in the profile and sounds for checks. The workday tests hold the stored shift against the toasts
 * that were shown, so a celebration can neither repeat nor stand in the way of a save unnoticed.
 * The sound test replaces the browser's playback with a recorder and compares durations.
 */
import { expect, test } from "./support/app";
import { button, openWorkday, storedShift, takingsOf } from "./support/business-day";
import { saw, watchToasts } from "./support/messages";

const NAME = "Софья Лунина";

test("takings of 4444 are celebrated once, and the game is not fetched before", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const toasts = await watchToasts(page);
  // The global is missing as long as the game script has not run, so this has to be asked before
  // the first amount is typed.
  expect(await page.evaluate(() => globalThis.TarkelGamificationLive)).toBeUndefined();
  await takingsOf(page, NAME).fill("4444");
  // It shows for two seconds, and `expect` looks less often.
  await page.getByRole("status", { name: "Красивое число" }).waitFor();

  await takingsOf(page, NAME).fill("4450");
  // The stored 4450 is awaited first. Looking for a second celebration before the change has gone
  // through would find none and prove nothing.
  await expect.poll(() => storedShift(app, NAME).fields.revenue).toBe(4450);
  await expect(page.locator(".game-egg")).toHaveCount(0);
  expect(await toasts.shown()).toEqual(["✨ Красивое число"]);
});

test("a game that cannot be fetched leaves the save alone", async ({ app }) => {
  app.expectError(/game/);
  const page = await openWorkday(app, "manager");
  const toasts = await watchToasts(page);
  await page.route(/\/game\.js/, (route) => route.abort());
  // The listener is set up before the amount is typed and awaited after it, or the warning could
  // pass unheard.
  const warned = page.waitForEvent("console", (message) => message.text().includes("game failed to load"));
  await takingsOf(page, NAME).fill("4444");
  await warned;
  await expect(page.locator("#dayStatus")).toHaveText("Сохранена");
  expect([storedShift(app, NAME).fields.revenue, await toasts.shown()]).toEqual([4444, []]);
});

test("«Мои достижения» shows a manager what is earned and what comes next", async ({ app }) => {
  const page = await app.open("manager");
  await page.locator("#profileButton").click();
  await page.getByRole("menuitem", { name: "Мои достижения" }).click();
  // The pattern also fixes the order: what is earned stands before the next goals. Its s flag lets
  // the gaps span line breaks.
  await expect(page.locator("#roleAchievementsCard")).toHaveText(
    /Руководитель города.*Северогорск.*Получено.*Месяц у руля.*Следующие цели.*Год у руля/s,
  );
  await saw(page, expect.stringContaining("Новое достижение"));
});

test("with the sound on, a photographer hears their own check and one that came another way", async ({ app }) => {
  const page = await app.open("photographer");
  const sounds: number[] = [];
  await page.exposeFunction("noteSound", (seconds: number) => sounds.push(Math.round(seconds * 10) / 10));
  await page.evaluate(() => {
    // Written as a function and not as an arrow, because the duration is read from the source node
    // that start is called on. Nothing is played.
    AudioBufferSourceNode.prototype.start = function (this: AudioBufferSourceNode) {
      // A source that never really started throws when it is stopped, so stop is made to do
      // nothing.
      AudioScheduledSourceNode.prototype.stop = () => {};
      Reflect.get(globalThis, "noteSound")(this.buffer?.duration);
    };
  });
  await page.waitForFunction(() => globalThis.TarkelGamificationLive);
  await page.locator("#portalTabs").getByRole("button", { name: "Чеки" }).click();
  await page.locator("#checkAddBtn").click();
  await page.locator("#checkSoundToggle").click();
  await expect(page.locator("#checkSoundToggle")).toHaveAttribute("aria-pressed", "true");
  await page.locator("#checkAmountInput").fill("500");
  await button(page, "Пробить").click();
  await expect.poll(() => sounds).toEqual([0.6]);

  // While its last reads are under way the page leaves a tick out, and the list after it comes too late to sound.
  const untilRead = async (path: RegExp) => (await page.waitForResponse(path)).finished();
  // Unchanged lists in between, for longer than a list may follow another.
  await expect(async () => {
    // Emptied in place, since the exposed callback keeps pushing to this same array. Without it a
    // retry would still hold sounds of the attempt before.
    sounds.length = 0;
    // The two zeros deliver nothing and only let the lists be read unchanged. The third round
    // brings the check of 2500.
    for (const amount of [0, 0, 2500]) {
      if (amount) app.switches.deliverCheck({ employee: "Анна Ветрова", amount });
      // Both waits begin before the clock is moved, so that a quick reply is not missed.
      const lastReads = Promise.all([/my\/checks-log/, /my\/earnings-live/].map(untilRead));
      await app.fastForward(15_000);
      await lastReads;
    }
    await expect.poll(() => sounds, { timeout: 5000 }).toEqual([0.9]);
  }).toPass();
});
