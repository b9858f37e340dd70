/*
 * Follows a failed script load through to the offer of an update: the watcher hears of the missing
 * script, reads the published version and puts its button above the screen.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fetchScript } from "../../lib/net/fetch-script";
import { WEB_VERSION } from "../../lib/settings";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";
import watcher from "./watcher.entry";

test("a screen whose script is gone with a release has the update offered at once", async () => {
  const { server, host } = await mountScreen("settings", "manager");
  // The offers stand outside the screen, so they are removed here lest a later test find them.
  onTestFinished(() => document.getElementById("updateOffers")?.remove());
  // The listeners must be on before the script fails, or the event passes unheard.
  await watcher.mount(host).start?.();
  server.switches.publishBuild({ web: WEB_VERSION + 1 });
  await expect(fetchScript("gone")).rejects.toThrow("gone");
  await vi.waitFor(() => expect(document.getElementById("buildToast")?.textContent).toContain("Вышло обновление"));

  const offer = document.getElementById("buildToast") ?? expect.unreachable();
  // Nothing of the screen lies under it.
  const screen = find("main.screens").getBoundingClientRect();
  // The button's lower edge may touch the screen's upper edge but not cross it.
  expect(offer.getBoundingClientRect().bottom).toBeLessThanOrEqual(screen.top);
});
