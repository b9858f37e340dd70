/*
 * Queues one task comment with the network off and watches when it leaves: on reconnecting, on a
 * retry timer, or at a later start by its owner. Switches stand in for the server's answers, and
 * their request log tells how often and as whom it was sent.
 */
import type { Page } from "@playwright/test";
import { type App, expect, test } from "./support/app";
import { saw } from "./support/messages";

const COMMENTS = { method: "POST", path: "/api/tasks/5/action" };

const waiting = (page: Page) => page.evaluate(async () => (await TarkelPWA?.queueRecords())?.length);

async function queueOffline(app: App): Promise<Page> {
  const page = await app.open("manager", { route: "settings" });
  await page.context().setOffline(true);
  await page.evaluate(
    (path) => TarkelPWA?.queueWrite(path, { action: "comment", client_key: "comment-1" }),
    COMMENTS.path,
  );
  return page;
}

test("a queued write leaves when the network returns, and again by the timer when the server was away", async ({
  app,
}) => {
  const page = await queueOffline(app);
  const away = app.switches.refuse(COMMENTS);
  await page.context().setOffline(false);
  // A set timer shows that the try on reconnecting failed. Only then does the good answer replace
  // the refusal, and five seconds on the clock bring the next try.
  await expect.poll(() => page.evaluate(() => TarkelPWA?.OFFLINE._retryTimer)).not.toBeNull();
  away.off();
  const back = app.switches.refuse(COMMENTS, 200, { ok: true });
  await app.fastForward(5000);
  await saw(page, "Отложенная запись синхронизирована");
  // On a slow machine there is time for more than one try while the server is away.
  expect([await waiting(page), away.hits > 0, back.hits]).toEqual([0, true, 1]);
});

test("it outlives its tab, is not sent for the next person, and leaves at its owner's next start", async ({ app }) => {
  app.switches.refuse(COMMENTS, 200, { ok: true });
  const killed = await queueOffline(app);
  const device = killed.context();
  await killed.close();
  await device.setOffline(false);
  async function signIn(login: string): Promise<Page> {
    // Only the cookies change, so another person is signed in over the same device storage, where
    // the queued write still lies.
    await device.addCookies(await (await app.device(login)).context().cookies());
    const page = await app.openTab(killed, "settings");
    await page.waitForFunction(() => TarkelPWA?.OFFLINE.initialized);
    // Its own pass comes with the code for it, after the first frame.
    await page.evaluate(() => TarkelPWA?.flushQueue());
    await page.waitForFunction(() => !TarkelPWA?.OFFLINE.syncing);
    return page;
  }
  expect(await waiting(await signIn("admin"))).toBe(1);
  expect(await waiting(await signIn("manager"))).toBe(0);
  // The flush under admin left the record in place, so one request under the owner's login is the
  // whole log.
  expect(app.switches.requests(COMMENTS).map(({ login }) => login)).toEqual(["manager"]);
});
