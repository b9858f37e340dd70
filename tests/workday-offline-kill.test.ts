// A browser that is killed writes nothing more: only what its database had completed is on the disk.
import { type BrowserContext, chromium, type Page } from "@playwright/test";
import { launchOptions } from "../scripts/chromium.mjs";
import { type App, expect, test } from "./support/app";
import { cardOf, storedShift, takingsOf, untilDayIsSaved } from "./support/business-day";

const VERA = "Вера Зимина";

async function start(app: App, profile: string): Promise<Page> {
  const context = await chromium.launchPersistentContext(profile, { ...launchOptions(), baseURL: app.url });
  await context.clock.install({ time: app.world.now() });
  await context.addCookies(await (await app.device("manager")).context().cookies());
  const page = await context.newPage();
  await page.goto("/#today");
  await app.booted(page);
  return page;
}

async function kill(context: BrowserContext): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  const processes = (await session?.send("SystemInfo.getProcessInfo"))?.processInfo ?? [];
  const closed = context.waitForEvent("close");
  // Frozen first, so that none of them sees another die and tidies up.
  for (const signal of ["SIGSTOP", "SIGKILL"]) {
    for (const { id } of processes.toReversed()) process.kill(id, signal);
  }
  await closed;
}

test("takings that were called saved on the device outlive a killed browser", async ({ app }, info) => {
  const profile = info.outputPath("profile");
  const killed = await start(app, profile);
  await untilDayIsSaved(killed);
  await killed.context().setOffline(true);
  // The first sum is in the outbox. The second waits behind it, in the draft alone.
  for (const takings of ["6000", "7777"]) {
    await takingsOf(killed, VERA).fill(takings);
    await expect(cardOf(killed, VERA).getByRole("status")).toBeHidden();
    await expect(cardOf(killed, VERA)).toContainText("Сохранено на устройстве");
  }
  await kill(killed.context());

  const page = await start(app, profile);
  try {
    await expect(takingsOf(page, VERA)).toHaveValue("7777");
    await expect.poll(() => storedShift(app, VERA).fields.revenue, { timeout: 20_000 }).toBe(7777);
  } finally {
    await page.context().close();
  }
});
