// A browser that is killed writes nothing more: only what its database had completed is on the disk.
import { type BrowserContext, chromium, type Page } from "@playwright/test";
import { launchOptions } from "../../scripts/chromium.mjs";
import type { App } from "./app";

/** The app in a browser of its own, whose data lies in that folder. */
export async function startOnDisk(app: App, profile: string, route: string, login = "manager"): Promise<Page> {
  const context = await chromium.launchPersistentContext(profile, { ...launchOptions(), baseURL: app.url });
  await context.clock.install({ time: app.world.now() });
  await context.addCookies(await (await app.device(login)).context().cookies());
  const page = await context.newPage();
  await page.goto(`/#${route}`);
  await app.booted(page);
  return page;
}

/** At once, with everything that it had not written yet. */
export async function kill(context: BrowserContext): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  const processes = (await session?.send("SystemInfo.getProcessInfo"))?.processInfo ?? [];
  const closed = context.waitForEvent("close");
  // Frozen first, so that none of them sees another die and tidies up.
  for (const signal of ["SIGSTOP", "SIGKILL"]) {
    for (const { id } of processes.toReversed()) process.kill(id, signal);
  }
  await closed;
}
