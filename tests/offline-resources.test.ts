/*
 * Queues a file and a command for a task while offline, closes the tab, and checks that the next
 * one sends both from the settings screen. The script is refused at first, which shows that a part
 * that cannot load leaves the entries waiting.
 */
import { createResourcesDomain } from "../server/testing/resources-domain";
import { expect, test } from "./support/app";

const { extra, applied } = createResourcesDomain();
const SCRIPT = { path: /offline\.resources.*\.js/ };

test.use({ serverOptions: { extra } });

test("a task's file and command outlive their tab, and the next start sends them with no screen open", async ({
  app,
}) => {
  const killed = await app.open("manager", { route: "settings" });
  expect(app.switches.requests(SCRIPT)).toEqual([]);
  const { tasks } = await killed.evaluate(async () => (await TarkelPWA?.readTasks("/api/tasks"))?.json());
  const device = killed.context();
  await device.setOffline(true);
  await killed.evaluate(async (shown) => {
    const upload = await TarkelPWA?.enqueueTaskFile(shown, new File(["photo"], "стенд.jpg"));
    // The upload has no server id yet, so the command refers to it by its client key: key k1 gives
    // local-k1.
    await TarkelPWA?.commandTask(shown, "submit", { photo_ids: [`local-${upload?.clientKey}`] });
  }, tasks[0]);
  await killed.close();
  await device.setOffline(false);

  const missing = app.switches.refuse(SCRIPT);
  const page = await app.openTab(killed, "settings");
  const errors = () => page.evaluate(async () => (await TarkelPWA?.queuedEntries())?.map(({ lastError }) => lastError));
  await expect.poll(errors).toEqual(Array(2).fill("Раздел не загрузился. Запись сохранена на устройстве"));
  missing.off();
  // The failed pass has to end before the clock moves on to the retry.
  await page.waitForFunction(() => !TarkelPWA?.OFFLINE.syncing);
  await app.fastForward(10_000);
  await expect.poll(errors).toEqual([]);
  // The submit names the photo, so the upload has to be applied first.
  expect(applied).toEqual(["upload стенд.jpg", "submit"]);
});
