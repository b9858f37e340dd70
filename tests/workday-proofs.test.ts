// Receipts of a closed day, bot checks that wait for a decision, and a manager's own checks.

import type { Locator, Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { deliveriesOf } from "../server/workday/delivery-inbox";
import { type App, expect, TEST_DATE, test } from "./support/app";
import { button, openWorkday, storedDay, YESTERDAY } from "./support/business-day";
import { saw, watchToasts } from "./support/messages";

/**
 * The picture the receipt tests upload, as base64 text. The first test expects a natural width of
 * 1 once it is shown, so a replacement of another width would break those assertions.
 */
const PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";

test("a receipt is attached once although its answer was lost, can be seen, and is deleted", async ({ app }) => {
  const page = await openWorkday(app, "owner");
  const card = page.locator('[data-receipt-kind="shipment"]');
  const dialog = page.locator("#receiptsDialog");
  // Reads the stored day anew on each call and does not wait. Each use therefore comes after an
  // assertion that has already waited for the card to show the result.
  const stored = () => storedDay(app, YESTERDAY).payments.shipment.receipts;
  // The refusal is in place before the day is changed, so the reads of the new day meet it. It
  // lasts until failing.off().
  const failing = app.switches.refuse({ path: "/api/shipment-marks" }, 500);
  // The day's side reads leave after its first paint and ask for the receipts again. Healed before that,
  // the card would recover by itself and leave nothing to retry.
  const sideReads = page.waitForRequest((request) =>
    request.url().includes(`/city-duels?city=severogorsk&date=${YESTERDAY}`),
  );
  // The wait for the side reads was started above, before this click. Started afterwards, it could
  // miss the request and hang.
  await button(page, "Предыдущий день").click();
  await sideReads;
  await expect.poll(() => page.evaluate("state.workdayReceiptLoad?.status")).toBe("error");
  await expect(card).toContainText("Не удалось проверить чек");
  await card.locator("summary").click();
  failing.off();
  await button(page, "Повторить").click();

  // The upload is sent but the page cannot read the answer, so it has to treat the receipt as
  // unconfirmed. The retry below then sends a file that may already be stored.
  const lost = app.switches.garbleReply({ method: "POST", path: "/api/shipment-receipt" });
  // Not awaited here: the chooser opens only after the next click, and waiting first would block
  // the test.
  const choosing = page.waitForEvent("filechooser");
  await card.getByRole("button", { name: "Прикрепить чек" }).click();
  // One acceptable file and one of a refused type go in together. The text file must be turned
  // down with its reason without holding back the picture.
  await (await choosing).setFiles([
    { name: "перевод.png", mimeType: "image/png", buffer: Buffer.from(PNG, "base64") },
    { name: "заметка.txt", mimeType: "text/plain", buffer: Buffer.from("не чек") },
  ]);
  await expect(card).toContainText("Загрузка не подтверждена");
  await expect(dialog).toContainText("заметка.txt · Только PNG, JPG или PDF");
  lost.off();
  await button(page, "Повторить оставшиеся").click();
  await expect(card).toContainText("Чек прикреплён");
  await expect(dialog.locator("img")).toHaveJSProperty("naturalWidth", 1);
  // Two uploads of the picture and one refused file leave one stored receipt. A retry taken for a
  // new file would give 2.
  expect(stored()).toHaveLength(1);

  const thumbnail = dialog.getByRole("link", { name: "перевод.png" });
  await thumbnail.click();
  await expect(dialog.locator("#mediaLightboxImg")).toHaveJSProperty("naturalWidth", 1);
  // Escape has to close the picture and leave the receipts dialog open, because the dialog's own
  // close button is pressed next.
  await page.keyboard.press("Escape");
  await expect(thumbnail).toBeFocused();

  await dialog.getByLabel("Закрыть").click();
  await button(page, "Удалить чек").click();
  await page.locator("#confirmOkBtn").click();
  await expect(card).toContainText("Чек пока не прикреплён");
  expect(stored()).toEqual([]);
});

test("the regional manager pastes and drops the payout's receipts, and a colleague's card follows", async ({ app }) => {
  const [regional, manager] = await Promise.all([openWorkday(app, "regional"), openWorkday(app, "manager")]);
  const cardOn = (page: Page) => page.locator('[data-receipt-kind="regional"]');
  // Both pages must stand on the same day before anything is attached. The manager's page is not
  // touched or reloaded after this.
  await Promise.all([regional, manager].map((page) => button(page, "Предыдущий день").click()));
  await expect(cardOn(manager)).toContainText("Прикрепляет регионал или уполномоченный руководитель");
  await cardOn(regional).locator("summary").click();
  // The button opens the dialog and the system's file chooser. The chooser is awaited and left
  // unused, since the files come by paste and drop.
  await Promise.all([regional.waitForEvent("filechooser"), button(regional, "Прикрепить чек").click()]);

  // The callback runs inside the browser, where this module's constants do not exist. PNG is
  // therefore handed over as an argument.
  await regional.locator("#receiptsDialog").evaluate((dialog, png) => {
    const carrying = (content: BlobPart, name: string, type: string) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([content], name, { type }));
      return transfer;
    };
    // atob returns one character per byte, so the character codes are the file's bytes. Passing
    // the string itself to File would encode it as UTF-8 and spoil bytes above 127.
    const picture = Uint8Array.from(atob(png), (letter) => letter.charCodeAt(0));
    const init = { bubbles: true, cancelable: true };
    // Both pastes and the drop are dispatched in one go, with no wait between them, so a later
    // file arrives before an earlier one can have finished uploading.
    for (const clipboardData of [
      carrying(picture, "1.png", "image/png"),
      carrying("%PDF", "2.pdf", "application/pdf"),
    ]) {
      dialog.dispatchEvent(new ClipboardEvent("paste", { ...init, clipboardData }));
    }
    dialog.dispatchEvent(new DragEvent("drop", { ...init, dataTransfer: carrying(picture, "3.png", "image/png") }));
  }, PNG);

  await expect(regional.locator("#receiptsDialog")).toContainText("Прикреплено: 3");
  const { payments } = storedDay(app, YESTERDAY);
  // The stored order must be the order of arrival, even though the three files came at once.
  expect(payments.regional.receipts.map(({ name }) => name)).toEqual(["1.png", "2.pdf", "3.png"]);
  expect(payments.shipment.receipts).toEqual([]);
  // Given an array, toHaveText also checks the number of elements. The manager's card thus has a
  // single button, for opening, and none for attaching or deleting.
  await expect(cardOn(manager).locator("button")).toHaveText(["Открыть · 3"]);
});

test.describe("bot checks", () => {
  /** Nobody presses a row sooner that has moved. */
  const READ_MS = 500;
  // Counts the stored checks of the city the board tests select. The tests compare it with an
  // earlier count, so they do not depend on how many checks the day starts with.
  const checkCount = (app: App) => storedDay(app, TEST_DATE, "primorsk").checks.length;

  async function openBoard(app: App): Promise<Page> {
    const page = await openWorkday(app, "owner");
    await page.evaluate("selectCity('primorsk')");
    // Waits until the board is filled. These totals come from the prepared data, so adding or
    // removing an incident there fails every test that calls openBoard.
    await expect(page.locator("[data-delivery-board] > summary")).toContainText("6 требуют решения · 1 в обработке");
    return page;
  }

  // Returns right after the press, without waiting for the outcome. The caller has to wait for a
  // toast or a change on the page before it reads storage.
  async function answerPrompt(page: Page, reason: string): Promise<void> {
    await page.locator("dialog[open] textarea").fill(reason);
    await page.locator("dialog[open] .btn-main").click();
  }

  test("on a laptop they leave the day's checks in sight, and an unfolded one moves nothing", async ({ app }) => {
    const page = await openBoard(app);
    await page.setViewportSize({ width: 1366, height: 768 });
    const first = page.locator("[data-guard-key] > summary").first();
    // Bounding boxes are measured from the viewport. Scrolling now keeps the click below from
    // scrolling the page and shifting both boxes.
    await first.scrollIntoViewIfNeeded();
    const before = await Promise.all([page.locator("#betaChecksContent").boundingBox(), first.boundingBox()]);
    expect(before[0]?.height).toBeGreaterThan(100);
    await first.click();
    await expect(button(page, "Одобрить").first()).toBeVisible();
    expect(await Promise.all([page.locator("#betaChecksContent").boundingBox(), first.boundingBox()])).toEqual(before);
  });

  test("a sender's checks are approved together; a failure says how far it got, and the next press goes on from there", async ({
    app,
  }) => {
    const page = await openBoard(app);
    const toasts = await watchToasts(page);
    const before = checkCount(app);
    for (const summary of await page.locator("[data-guard-key]:visible > summary").all()) await summary.click();

    // With two checks behind the button, the first request goes through and the second is refused,
    // hence 1 of 2 in the toast.
    app.switches.refuse({ path: "/api/check-guard/action", nth: 2 }, 422, { ok: false, error: "Не принято" });
    await button(page, "Одобрить 2").first().click();
    await answerPrompt(page, "Суммы сверены");
    await toasts.saw("Не принято · одобрено 1 из 2");
    // The prompt stays open with the reason kept, so the second press needs no retyping.
    await expect(page.locator("dialog[open] textarea")).toHaveValue("Суммы сверены");
    await page.locator("dialog[open] .btn-main").click();
    await toasts.saw("Одобрено чеков: 2");
    await expect(button(page, "Одобрить 2")).toHaveCount(0);
    // The first press recorded one check and the second the remaining one. Starting over from the
    // first could have given 3.
    expect(checkCount(app)).toBe(before + 2);
  });

  test("a sender's checks are approved together although a colleague has decided one of them meanwhile", async ({
    app,
  }) => {
    // The colleague's decision makes one approval end in a conflict, which the browser reports as
    // an error. It is announced here as expected.
    app.expectError(/status of 409/);
    const page = await openBoard(app);
    const toasts = await watchToasts(page);
    const before = checkCount(app);
    for (const summary of await page.locator("[data-guard-key]:visible > summary").all()) await summary.click();
    const together = button(page, "Одобрить 2").first();
    const card = page.locator("[data-guard-key]", { has: together }).first();
    const eventKey = (await card.getAttribute("data-guard-key")) ?? "";
    // The prompt is opened before the colleague rejects the check, so the page confirms a list
    // that is already out of date.
    await together.click();
    await app.api("owner").post("/api/check-guard/action", { eventKey, action: "reject", reason: "Не его чек" });
    await answerPrompt(page, "Суммы сверены");
    await toasts.saw("Одобрено чеков: 1 · остальные уже разобраны");
    await expect(page.locator("dialog[open]")).toHaveCount(0);
    expect(checkCount(app)).toBe(before + 1);
  });

  test("a check that is approved by itself is counted, and named", async ({ app }) => {
    const page = await openBoard(app);
    const toasts = await watchToasts(page);
    const before = checkCount(app);
    const check = page.locator("[data-guard-key]", { hasText: "450" });
    await check.locator("summary").first().click();
    // The exact name keeps the button for a sender's whole group, such as "Одобрить 2", from
    // matching.
    await check.getByRole("button", { name: "Одобрить", exact: true }).click();
    await answerPrompt(page, "Суммы сверены");
    await toasts.saw(expect.stringContaining("Чек проверен и записан в деньги · "));
    expect(checkCount(app)).toBe(before + 1);
  });

  test("blocking, unblocking, rejecting and noting a check move no money", async ({ app }) => {
    const page = await openBoard(app);
    const toasts = await watchToasts(page);
    const before = checkCount(app);
    const stranger = page.locator("[data-guard-key]", { hasText: "Гость 4417" });
    const observed = page.locator("[data-guard-key].is-observed");
    // The outcome is a plain string or a matcher such as stringContaining, hence the unknown type.
    // Waiting for its toast keeps one decision from running into the next.
    async function decide(card: Locator, action: string, done: unknown): Promise<void> {
      await sleep(READ_MS);
      await card.getByRole("button", { name: action }).click();
      await answerPrompt(page, "Сверено с чатом");
      await toasts.saw(done);
    }

    await stranger.locator("summary").first().click();
    await expect(stranger.getByRole("button", { name: "Одобрить" })).toHaveCount(0);
    await expect(stranger).toContainText("Этот чек некому записать.");
    await decide(stranger, "Заблокировать отправителя", "Отправитель заблокирован");
    await expect(stranger).toContainText("Блокировка до");
    await decide(stranger, "Снять блокировку", "Блокировка снята");
    await expect(stranger).not.toContainText("Блокировка до");
    // Rejecting comes last because it takes the card off the board, and the steps before it need
    // the card.
    await decide(stranger, "Отклонить чек", expect.stringContaining("Чек отклонён · "));
    await page.locator('[data-incident-filter="recorded"]').click();
    await sleep(READ_MS);
    await observed.locator("summary").first().click();
    await decide(observed, "Проверено", "Проверка зафиксирована");

    // The count includes hidden elements, so both cards must be gone from the page and not just
    // filtered out.
    await expect(stranger.or(observed)).toHaveCount(0);
    expect(checkCount(app)).toBe(before);
  });

  test("a message that can never become a check is closed with a note", async ({ app }) => {
    const page = await openBoard(app);
    const message = page.locator('[data-delivery-id="3"]');
    await message.locator("summary").first().click();
    await message.getByRole("button", { name: "Закрыть событие" }).click();
    await answerPrompt(page, "Не наш отправитель");
    await expect(message).toHaveCount(0);
    expect(deliveriesOf(storedDay(app, TEST_DATE, "primorsk").city)[2]).toMatchObject({ note: "Не наш отправитель" });
    // Its notice still opens it. Whoever entered the check once more would double the money.
    await page.evaluate(`openCheckDeliveryIncident({ id: 3, city: "primorsk" })`);
    await expect(page.locator("#checkDeliveryDialog")).toContainText("Событие уже закрыто.");
    // A negative assertion passes at once on a dialog that is still empty. The line above makes
    // sure the text has arrived.
    await expect(page.locator("#checkDeliveryDialog")).not.toContainText("Внеси чек");
  });

  test("a check that missed its day is recorded with today's date, against the server's proof", async ({ app }) => {
    const page = await openBoard(app);
    const dialog = page.locator("#checkDeliveryDialog");
    const before = checkCount(app);
    await page.locator('[data-delivery-id="1"] > summary').click();
    await button(page, "Разобрать чек").click();

    // Confirms without a reason first, which must be refused, then with one. Run a second time, it
    // also requires that the reason field is empty again.
    async function record(): Promise<void> {
      await button(page, "Записать сегодняшней датой").click();
      await button(page, "Подтвердить запись").click();
      await expect(dialog).toContainText("Укажите причину записи");
      await dialog.locator("textarea").fill("Пришёл после закрытия");
      await button(page, "Подтвердить запись").click();
    }

    // A successful status with a bare ok carries no proof of the record, so the dialog must not
    // report success.
    const bareOk = app.switches.refuse({ path: "/api/check-delivery-inbox/record-today" }, 200, { ok: true });
    await record();
    await expect(dialog).toContainText("Сервер не подтвердил запись в CRM.");
    await expect(button(page, "Открыть рабочий день")).toBeDisabled();
    bareOk.off();
    await button(page, "Обновить состояние").click();
    await record();
    await expect(dialog).toContainText("Чек записан 16.07.2026.");
    expect(checkCount(app)).toBe(before + 1);
  });

  test("a paused check is processed again, and its card changes its group without folding", async ({ app }) => {
    const page = await openBoard(app);
    const card = page.locator('[data-delivery-id="2"]');
    await card.locator("summary").first().click();
    await button(page, "Разобрать чек").click();
    await button(page, "Повторить обработку").click();
    await expect(page.locator("#checkDeliveryDialog")).toContainText("Запись в CRM ещё не подтверждена.");
    await page.keyboard.press("Escape");
    // The card is hidden by the filter but still exists. Below, its button is visible without
    // another click on the summary, which shows it stayed unfolded.
    await expect(card).toBeHidden();
    await page.locator('[data-incident-filter="recorded"]').click();
    await expect(card.getByRole("button", { name: "Разобрать чек" })).toBeVisible();
  });

  test("a notice opens its city and date from another screen; a foreign city changes nothing", async ({ app }) => {
    const page = await app.open("admin", { route: "tasks" });
    // The incident is written into the expression as JSON, and the page function's result comes
    // back: false for a refused city, true for an opened one.
    const open = (incident: object) => page.evaluate(`openCheckDeliveryIncident(${JSON.stringify(incident)})`);
    expect(await open({ city: "aksai" })).toBe(false);
    await saw(page, "Город недоступен для вашего профиля.");

    // The stray space and the capital letter are deliberate: the city must be recognised all the
    // same.
    expect(await open({ id: 1, city: " Primorsk", businessDate: YESTERDAY, focusOnly: true })).toBe(true);
    await expect(page).toHaveURL(/#today$/);
    await expect(page.locator("#businessDate")).toHaveValue(YESTERDAY);
    await expect(button(page, "Разобрать чек")).toBeInViewport();
  });
});

test("a manager's own check whose answer was lost is recorded once", async ({ app }) => {
  const page = await app.open("manager");
  const amount = page.locator("#photogAmount");
  const before = storedDay(app).checks.length;
  await page.locator("#profileButton").click();
  await page.getByRole("menuitem", { name: "Режим фотографа" }).click();

  // An amount with a dot before three digits is refused, neither taken as 1.5 nor as 1500.
  await amount.fill("1.500");
  await amount.press("Enter");
  await expect(page.getByText("Сумма чека — число больше нуля")).toBeVisible();

  const lost = app.switches.garbleReply({ path: "/api/photographer/check" });
  // A zero-width space and an ordinary space inside the number are ignored, so this is 1500.
  await amount.fill("1\u200b 500");
  await amount.press("Enter");
  await saw(page, expect.stringContaining("Нет подтверждения сервера"));
  lost.off();
  // Sends the same amount again after the unreadable answer. The field is emptied once the check
  // is confirmed.
  await button(page, "Пробить чек").click();
  await expect(amount).toHaveValue("");
  await amount.fill("500.9");
  await button(page, "Пробить чек").click();

  // The newest check comes first, and 500.9 loses its fraction instead of being rounded to 501.
  // The average is (1500 + 500) / 2 = 1000; a doubled first check would make it about 1167.
  await expect(page.locator("#photogChecks b")).toHaveText(["500 ₽", "1 500 ₽"]);
  await expect(page.locator("#photogAvg")).toHaveText("1 000 ₽");
  expect(storedDay(app).checks).toHaveLength(before + 2);
});

test("a late answer to an own check is not shown as another city's figures", async ({ app }) => {
  const page = await app.open("admin");
  const toasts = await watchToasts(page);
  await page.evaluate("openPhotographerDialog()");
  await page.locator("#photogCity").selectOption("primorsk");
  const held = app.switches.holdReply({ path: "/api/photographer/check" });
  await page.locator("#photogAmount").fill("700");
  await button(page, "Пробить чек").click();
  // Waits until the check has been sent. Closing the dialog earlier could leave no answer to
  // arrive late.
  await held.hit;
  await page.keyboard.press("Escape");
  await page.evaluate("openPhotographerDialog()");
  await expect(page.locator("#photogCity")).toHaveValue("severogorsk");
  // Shift reads are held from here on, so a fresh read cannot cover up figures wrongly taken from
  // the late answer.
  app.switches.hold({ path: "/api/photographer/shift" });
  held.off();
  await toasts.saw("Чек 700 ₽ · смена 700 ₽");
  // The toast still reports the 700, while the reopened dialog, now on the other city, keeps its
  // own total of 0.
  await expect(page.locator("#photogTotalVal")).toHaveText("0 ₽");
});
