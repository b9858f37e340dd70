/*
 * Compares what three tabs of one browser hear when two hiring changes are published, one from a
 * tab with BroadcastChannel and one from a tab without it. The signals are collected in one list
 * per tab, in the order they came.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

test("a hiring change reaches every tab exactly once, also one without a broadcast channel", async ({ app }) => {
  const first = await app.open("recruiter");
  const second = await app.openTab(first);
  const old = await first.context().newPage();
  // Must be registered before goto, so that the channel is gone before the page's own scripts look
  // for it.
  await old.addInitScript(() => Reflect.deleteProperty(window, "BroadcastChannel"));
  await old.goto("/");
  await app.booted(old);
  const tabs = [first, second, old];
  const heard = tabs.map((): unknown[] => []);
  for (const [index, tab] of tabs.entries()) {
    await tab.exposeFunction("hear", (signal: unknown) => heard[index]?.push(signal));
    await tab.evaluate(() => {
      TarkelHiringSync?.subscribe(({ action, remote }) => Reflect.get(window, "hear")([action, remote]));
    });
  }
  const publish = async (tab: Page, action: string, count: number) => {
    await tab.evaluate((action) => TarkelHiringSync?.publish({ action }), action);
    // Waits only for enough signals. That none came twice is settled by the exact comparison at
    // the end, where remote is false just for the tab that published.
    await expect.poll(() => heard.every((signals) => signals.length >= count)).toBe(true);
  };

  await publish(first, "created", 1);
  await publish(old, "moved", 2);
  expect(heard).toEqual([
    [
      ["created", false],
      ["moved", true],
    ],
    [
      ["created", true],
      ["moved", true],
    ],
    [
      ["created", true],
      ["moved", false],
    ],
  ]);
});
