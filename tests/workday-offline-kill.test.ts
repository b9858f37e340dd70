/*
 * Types two sums into one shift without a network, kills the browser and starts it again on the
 * same profile directory. The later sum must then stand on the screen and reach the server. Before
 * the kill, the card has to say that the takings are kept on the device.
 */
import { expect, test } from "./support/app";
import { cardOf, storedShift, takingsOf, untilDayIsSaved } from "./support/business-day";
import { kill, startOnDisk } from "./support/killed-browser";

const VERA = "Вера Зимина";

test("takings that were called saved on the device outlive a killed browser", async ({ app }, info) => {
  const profile = info.outputPath("profile");
  const killed = await startOnDisk(app, profile, "today");
  await untilDayIsSaved(killed);
  await killed.context().setOffline(true);
  // The first sum is in the outbox. The second waits behind it, in the draft alone.
  for (const takings of ["6000", "7777"]) {
    await takingsOf(killed, VERA).fill(takings);
    await expect(cardOf(killed, VERA).getByRole("status")).toBeHidden();
    await expect(cardOf(killed, VERA)).toContainText("Сохранено на устройстве");
  }
  await kill(killed.context());

  // Being offline was a setting of the killed context, so this start has the network and can
  // deliver.
  const page = await startOnDisk(app, profile, "today");
  try {
    await expect(takingsOf(page, VERA)).toHaveValue("7777");
    await expect.poll(() => storedShift(app, VERA).fields.revenue).toBe(7777);
  } finally {
    await page.context().close();
  }
});
