/*
 * Checks the director's screen where the network or the timing is against it: reading from the
 * device's copy, repeating an expense whose answer was lost, and marking transfers in quick
 * succession. The page is operated by hand, while the outcome is also read from the recorded
 * requests or from the server's own records. That shows what was really written, not only what the
 * screen claims.
 */
import { sleep } from "../lib/async";
import { directorExpensesOf } from "../server/director/records";
import { expect, test } from "./support/app";
import { saw } from "./support/messages";

test("without a network «Сводка» is the device's copy and takes no write, until the network is back", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "summary" });
  await page.locator('.nav-item[data-route="dir"]').click();
  const status = page.locator("#dirbSyncState");
  const turnover = page.locator('[data-dirb-value-key="hero.turnover"]');
  await page.getByRole("tab", { name: "Сводка" }).click();
  await expect(status).toHaveText(/^Обновлено/);
  const amount = (await turnover.textContent()) ?? "";
  // The copy has to be on the device before the network is cut, or there would be nothing to show
  // afterwards.
  await expect
    .poll(() => page.evaluate(() => TarkelOfflineReads?.getSaved("/api/dir-summary?month=2026-07")))
    .toBeTruthy();

  await page.context().setOffline(true);
  await expect(status).toHaveText(/^Сохранено на устройстве · данные \d\d:\d\d$/);
  // Leaving the screen and coming back makes it draw itself anew, with only the saved copy to draw
  // from. The amount must equal the one remembered from online.
  await page.locator('.nav-item[data-route="summary"]').click();
  await page.locator('.nav-item[data-route="dir"]').click();
  await expect(status).toHaveText(/^Сохранено на устройстве/);
  await expect(turnover).toHaveText(amount);

  // The frame's «+» has the same name, and is the only one in sight until the screen has changed.
  await page
    .getByRole("region", { name: "Дир", exact: true })
    .getByRole("button", { name: "Добавить", exact: true })
    .click();
  await page.getByRole("button", { name: /^Дир-расход/ }).click();
  await page.locator("#dirExpenseAmount").fill("500");
  await page.keyboard.press("Enter");
  await saw(page, "Доступ только для просмотра — обновите данные директора");
  await page.getByRole("tab", { name: "Сводка" }).click();

  await page.context().setOffline(false);
  await expect(status).toHaveText(/^Обновлено/);
  // The network is back by now, so this also shows that the refused expense was not kept and sent
  // later.
  expect(app.switches.requests({ method: "POST", path: /dir-/ })).toEqual([]);
});

test("an expense whose answer was lost is booked once, whatever the same person does on another device", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "dir" });
  async function enter(): Promise<void> {
    await page
      .getByRole("region", { name: "Дир", exact: true })
      .getByRole("button", { name: "Добавить", exact: true })
      .click();
    await page.getByRole("button", { name: /^Дир-расход/ }).click();
    await page.locator("#dirExpenseAmount").fill("7300");
    await page.keyboard.press("Enter");
  }
  // The server books the expense and only its answer is lost, once. With reading the list cut as
  // well, the page cannot find out what happened and has to say so.
  const lost = app.switches.dropReply({ method: "POST", path: "/api/dir-expenses", times: 1 });
  const unread = app.switches.cut({ method: "GET", path: "/api/dir-expenses" });
  await enter();
  await lost.hit;
  await saw(page, "Сервер не ответил, и проверить запись не удалось. Сверь список, прежде чем повторять");
  unread.off();

  // The second device writes to the preferences of the same account, and the poll waits until the
  // server has them. That write must not wipe out what lets the repeated expense be recognised.
  const other = await app.open("owner");
  await other.getByRole("button", { name: "Свернуть панель" }).click();
  await expect.poll(() => JSON.stringify(app.account("owner").prefs)).toContain("compact");
  await page.reload();
  await app.booted(page);
  await enter();
  await saw(page, "Такая запись уже была сохранена. Если это ещё одна, внеси её снова");
  expect(directorExpensesOf(app.world).filter(({ amount }) => amount === 7300)).toHaveLength(1);
});

test("transfers that are marked one after another leave those of the other cities confirmed", async ({ app }) => {
  const page = await app.open("owner", { route: "dir", serviceWorker: true });
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
  await page.getByRole("tab", { name: "Переводы" }).click();
  const marks = page.locator("#dirbShip").getByRole("switch");
  await expect(marks.first()).toBeEnabled();
  const unsent = await marks.count();
  // Nobody presses a row that has come only now.
  await sleep(500);
  // 61 were sent before, so the first press gives 62 of 79. Marked rows keep their places while
  // the pointer is over the list, which is why the place goes up by one each time.
  for (const [place, sent] of [62, 63, 64, 65].entries()) {
    await marks.nth(place).click();
    await expect(page.locator("#dirbShip")).toContainText(`Отправлено ${sent}/79`);
  }
  // They are folded once the hand has left them.
  await expect(marks).toHaveCount(unsent);
  // Taking the pointer to the corner lets the four marked rows fold away.
  await page.mouse.move(0, 0);
  await expect(marks).toHaveCount(unsent - 4);
});
