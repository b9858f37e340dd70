/*
 * Covers behaviour that many screens share: date fields, dialogs, pasted pictures, the floating
 * button, currency display, motion and translation. The tests are independent of one another and
 * mostly open a manager's page. Where a real gesture is hard to make, they build the event or a
 * small dialog inside the page and then check what the app did with it. The helpers at the top
 * type over a field, paste a file and switch the language.
 */
import type { Locator, Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";
import { openWorkday } from "./support/business-day";
import { untilLatePage } from "./support/late-parts";
import { saw } from "./support/messages";

/**
 * The old value is selected so that the first digit replaces it. The digits go in as single key
 * presses, as a field that formats while one types needs to see them.
 */
async function retype(field: Locator, digits: string): Promise<void> {
  await field.selectText();
  await field.pressSequentially(digits);
}

/**
 * Pastes a made-up file, with plain text beside it if any is given, and tells whether the page
 * handled the paste itself. The file is all zero bytes, so it serves only where name, type and
 * size decide.
 */
function pastePicture(target: Locator, picture: { name: string; type: string; bytes: number }, text = "") {
  return target.evaluate(
    (element, [{ name, type, bytes }, plain]) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([new Uint8Array(bytes)], name, { type }));
      if (plain) clipboardData.setData("text/plain", plain);
      // dispatchEvent returns false when a listener has called preventDefault, which needs the
      // event to be cancelable. True therefore means that the field may paste as usual.
      const left = element.dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
      );
      return left ? "left to the field" : "taken";
    },
    [picture, text] as const,
  );
}

function chooseLanguage(page: Page, language: string): Promise<unknown> {
  return page.evaluate((code) => TarkelI18n?.setLanguage(code), language);
}

test("a date is typed the Russian way and reaches the server only when it is real", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  const field = page.locator("[data-rudate-for=businessDate]");
  const message = page.locator(".date-control .rudate-error");
  // A set, because the page may read the same day more than once.
  const datesRead = new Set<string | null>();
  page.on("request", (request) => {
    const { pathname, searchParams } = new URL(request.url());
    if (pathname === "/api/work-day") datesRead.add(searchParams.get("date"));
  });
  await expect(field).toHaveValue("16.07.2026");

  // Eight digits make a complete date, but February has no 31st, so the complaint is about the day
  // and not about the length.
  await retype(field, "31022027");
  await field.press("Enter");
  await expect(message).toHaveText("Укажите существующую дату: дд.мм.гггг");
  // Only the day and the month are given. The field keeps them and shows blanks for the year, and
  // typing 2026 below goes on from there.
  await retype(field, "1407");
  await field.press("Enter");
  await expect(message).toHaveText("Введите дату полностью: дд.мм.гггг");
  await expect(field).toHaveValue("14.07.____");

  await field.pressSequentially("2026");
  await field.press("Enter");
  await expect(message).toBeHidden();
  // Apart from the starting day only 14 July was asked for, so neither refused entry reached the
  // server.
  await expect.poll(() => [...datesRead].filter((date) => date !== TEST_DATE)).toEqual(["2026-07-14"]);
});

test("a photo opened from a dialog lies above it, and Escape closes one thing at a time", async ({ app }) => {
  const page = await app.open("manager");
  await page.evaluate(() => {
    // A modal dialog lies in the browser's top layer, above anything that relies on z-index. The
    // lightbox has to get over it all the same.
    const markup = '<dialog id="album" class="dialog"><button>Другое</button><button>Миниатюра</button></dialog>';
    document.body.insertAdjacentHTML("beforeend", markup);
    const album = document.querySelector<HTMLDialogElement>("#album");
    album?.lastChild?.addEventListener("click", () =>
      Reflect.get(window, "openMediaLightbox")("/assets/img/pix-coin.png", "Чек"),
    );
    album?.showModal();
  });
  const thumbnail = page.getByRole("button", { name: "Миниатюра" });
  await thumbnail.click();
  // A click lands only on what lies on top.
  await page.getByRole("img", { name: "Чек" }).click();
  // The lightbox covers the whole window of 1440 by 900 and is not confined to the dialog it was
  // opened from.
  expect(await page.locator("#mediaLightbox").boundingBox()).toEqual({ x: 0, y: 0, width: 1440, height: 900 });

  await page.keyboard.press("Escape");
  await expect(page.locator("#mediaLightbox")).toBeHidden();
  // Closing the photo gives the focus back to the button that opened it, and the album is still
  // open for the second Escape.
  await expect(thumbnail).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(page.locator("#album")).toBeHidden();
});

test("a wheel over a number that was just typed scrolls and leaves the number", async ({ app }) => {
  const page = await app.open("manager");
  await page.evaluate(() => {
    // The paragraph is 900 pixels high in a dialog of 200, so there is something to scroll.
    const markup =
      '<dialog id="count" style="height:200px"><input class="input" type="number" value="12"><p style="height:900px"></dialog>';
    document.body.insertAdjacentHTML("beforeend", markup);
    document.querySelector<HTMLDialogElement>("#count")?.showModal();
  });
  const [dialog, field] = [page.locator("#count"), page.locator("#count input")];
  // The click gives the field the focus; a browser may change a number under the wheel only while
  // the field has it.
  await field.click();
  await page.mouse.wheel(0, 100);
  // The scrolling is awaited first, otherwise the 12 could be read before the wheel had any
  // effect.
  await expect.poll(() => dialog.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  await expect(field).toHaveValue("12");
});

test("a screenshot pasted into a danger dialog becomes its proof", async ({ app }) => {
  const page = await app.open("manager", { route: "finance" });
  await untilLatePage(page);
  await page.locator("[data-action=delete]").first().click();
  const reason = page.locator("#dangerActionDialog textarea");
  const note = page.locator(".danger-proof-name");
  const screenshot = { name: "касса.png", type: "image/png", bytes: 2000 };

  // With text on the clipboard the paste belongs to the field, even though a picture comes along.
  // The same picture alone is taken as the proof.
  expect(await pastePicture(reason, screenshot, "текст из таблицы")).toBe("left to the field");
  expect(await pastePicture(reason, screenshot)).toBe("taken");
  await expect(note).toHaveText("Прикреплено: касса.png");
  // 25 MB is above the limit of 20 named in the message. After this file and the GIF the first
  // screenshot must still be attached.
  await pastePicture(reason, { ...screenshot, name: "большой.png", bytes: 25 * 1024 * 1024 });
  await saw(page, "Файл больше 20 МБ");
  await pastePicture(reason, { name: "кот.gif", type: "image/gif", bytes: 2000 });
  await saw(page, "Только PNG, JPG или PDF");
  await expect(note).toHaveText("Прикреплено: касса.png");
});

test("a pasted screenshot reaches the open task: beside the manager's list, and in the photographer's own", async ({
  app,
}) => {
  // Unlike pastePicture this uses a real PNG from the app's own assets, as the result is looked
  // for among the task's pictures.
  async function pasteScreenshot(page: Page, place: string): Promise<void> {
    await page.locator(place).evaluate(async (element) => {
      const clipboardData = new DataTransfer();
      const picture = await (await fetch("/assets/img/logo-192.png")).blob();
      clipboardData.items.add(new File([picture], "image.png", { type: "image/png" }));
      element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    });
  }
  const desk = await app.open("manager", { route: "tasks" });
  await untilLatePage(desk);
  await desk.locator("[data-tbx-queue=all]").click();
  await desk.locator(".board-open", { hasText: "Сдать старые рамки" }).click();
  await expect(desk.getByRole("button", { name: "Прикрепить фото или файл" })).toBeVisible();
  // Pasted on the body, outside any field, so the page itself has to find the task that is open
  // beside the list.
  await pasteScreenshot(desk, "body");
  await expect(desk.locator(".inspector .task-pictures img")).toHaveCount(1);

  const phone = await app.open("photographer", { phone: true });
  await untilLatePage(phone);
  // void drops the result of the call, so evaluate neither waits for it nor tries to send it back.
  await phone.evaluate("void openMyTasksDialog()");
  const card = phone.locator("#myTasksDialog .tsk-card", { hasText: "Сдать старые рамки" });
  await card.locator("[data-tsk-toggle]").tap();
  // The target is the dialog's heading and not the card. The picture goes to the task that was
  // unfolded just before.
  await pasteScreenshot(phone, "#myTasksDialog h2");
  // Two, because the manager's picture from the desk is already on the same task.
  await expect(card.locator(".task-pictures img")).toHaveCount(2);
});

test("the context button stays where it was dragged, goes back by Alt+Home, and still clicks", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  await untilLatePage(page);
  const button = page.locator("#contextFab");
  // Rounded, since a box may have fractions of a pixel that would break an exact comparison.
  const corner = async () => {
    const { x = 0, y = 0 } = (await button.boundingBox()) ?? {};
    return { x: Math.round(x), y: Math.round(y) };
  };
  const menu = page.getByRole("menu", { name: "Быстро добавить" });
  const home = await corner();

  // The button is gripped 20 pixels inside its corner, so letting go at 620, 320 leaves the corner
  // at 600, 300.
  await page.mouse.move(home.x + 20, home.y + 20);
  await page.mouse.down();
  await page.mouse.move(620, 320, { steps: 5 });
  await page.mouse.up();
  await expect.poll(corner).toEqual({ x: 600, y: 300 });
  // A drag also ends with the button of the mouse going up over the element, and that must not
  // count as a click that opens the menu.
  await expect(menu).toBeHidden();

  await page.reload();
  await app.booted(page);
  await expect.poll(corner).toEqual({ x: 600, y: 300 });
  await button.click();
  await expect(menu.getByRole("menuitem")).toHaveCount(8);
  // The menu starts to the left of the button's new place.
  expect((await menu.boundingBox())?.x).toBeLessThan(600);
  await menu.getByRole("menuitem", { name: "Лид" }).click();
  await expect(page.locator("#leadDialog")).toBeVisible();
  await expect(menu).toBeHidden();
  await page.keyboard.press("Escape");
  await button.press("Alt+Home");
  // The corner was measured before the drag, so this compares with the original place and not with
  // a fixed number.
  await expect.poll(corner).toEqual(home);
});

test("the cabinet opens only tabs that it has, and its view takes part in the motion feedback", async ({ app }) => {
  const page = await app.open("photographer");
  const view = page.locator("[data-portal-view=today-beta]");
  await expect(view).toBeVisible();
  // Leaves the key of the latest motion event on window, where the test can poll for it. It has to
  // listen before the row is inserted.
  await page.evaluate(`addEventListener("tarkel:row-motion", ({ detail }) => (window.newRow = detail.key))`);
  await view.evaluate((element) => element.insertAdjacentHTML("beforeend", '<p data-motion-row="7">Чек</p>'));
  // The row only says 7; the rest of the key comes from the cabinet and the view that the row was
  // added to.
  await expect.poll(() => page.evaluate("window.newRow")).toBe("portal:today-beta:7");

  // An unknown tab leaves the state at today, and the view that was showing stays.
  expect(await page.evaluate("setPortalTab('nowhere').then(() => state.portalTab)")).toBe("today");
  await expect(view).toBeVisible();
});

test("a selection dragged out of a dialog keeps it open; a click beside it closes it", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await page.locator("[data-workday-manual-check-open]").click();
  const dialog = page.locator("dialog[open]");
  // The press begins in a field and ends beside the dialog. The browser then sends the click to
  // their common ancestor, the dialog itself, just as it does for a click on the backdrop, so the
  // target alone cannot tell the two apart.
  await dialog.locator("input:visible").first().hover();
  await page.mouse.down();
  await page.mouse.move(20, 400);
  await page.mouse.up();
  expect(await dialog.count()).toBe(1);
  await page.mouse.click(20, 400);
  await expect(dialog).toHaveCount(0);
});

test("with coins on, the settings still offer roubles by name", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  await page.getByRole("tab", { name: "Оформление" }).click();
  await page.getByRole("button", { name: "Пиксы" }).click();
  await expect(page.locator("html")).toHaveAttribute("data-currency-display", "pix");
  // No coin unit may replace a word in this pane, or the button for going back could not be found
  // as "Рубли".
  await expect(page.locator("[data-settings-pane=look] .tarkel-currency-unit")).toHaveCount(0);
  await page.getByRole("button", { name: "Рубли" }).click();
  await expect(page.locator("html")).toHaveAttribute("data-currency-display", "rub");
});

test("a phone's short title is translated like the long one", async ({ app }) => {
  const page = await app.open("owner", { route: "history", phone: true });
  // Two entries are enough, and placing them by hand before the language is chosen keeps the test
  // independent of the real dictionary.
  const texts = { "История изменений": "Change history", История: "History" };
  await page.evaluate((own) => Reflect.set(window, "TarkelTexts", { "i18n-en": own }), texts);
  await chooseLanguage(page, "en");
  await expect(page.locator("#routeTitle")).toHaveText("Change history");
  await expect(page.locator("#routeTitle")).toHaveAttribute("data-mobile-title", "History");
  // The short title must come back too, although it is kept in an attribute and not in the visible
  // text.
  await chooseLanguage(page, "ru");
  await expect(page.locator("#routeTitle")).toHaveAttribute("data-mobile-title", "История");
});

test("a figure of the day flashes when it changes", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await expect(page.locator("#betaStrip")).toContainText("выходов");
  await untilLatePage(page);
  // A flash is over quickly. The attribute stays on the figure that sent the event and can still
  // be found later.
  await page.evaluate(`addEventListener("tarkel:kpi-motion", ({ target }) => target.setAttribute("data-flashed", ""))`);
  // Changes are read once a frame: two paints within one would count as one.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await page.evaluate("TarkelWorkdayScreen.setRowTakings(state.rows[0].id, 99000)");
  await expect(page.locator("#betaStrip .figure-hero[data-flashed]")).toBeVisible();
});

test("after English and coins the workday is exactly as before", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  const strip = page.locator("#betaStrip");
  await expect(strip).toContainText(/\d+\sвыходов/);
  await chooseLanguage(page, "en");
  await expect(strip).toContainText(/\d+\sshifts/);

  // In one turn, so that no clock ticks in between.
  const { before, coins, after } = await page.evaluate(() => {
    // The page's markup as one string, so a leftover attribute or wrapper shows up as well as a
    // changed word.
    const shown = () => document.querySelector("[data-route-page=today]")?.innerHTML;
    // As another tab's choice.
    function show(currency: string): void {
      // A browser sends the storage event only to other documents, so this page has to be told by
      // hand.
      localStorage.setItem("tk:currency-display", currency);
      dispatchEvent(new StorageEvent("storage", { key: "tk:currency-display" }));
    }
    TarkelI18n?.setLanguage("ru");
    // Taken after English has already been shown once and undone; the next round adds the coins.
    const before = shown();
    TarkelI18n?.setLanguage("en");
    show("pix");
    const coins = document.querySelectorAll("#betaStrip .tarkel-currency-unit").length;
    TarkelI18n?.setLanguage("ru");
    show("rub");
    return { before, coins, after: shown() };
  });
  // Shows that the coins really were on the strip. If the switch had done nothing, the comparison
  // below would pass for no reason.
  expect(coins).toBeGreaterThan(0);
  expect(after).toBe(before);
});

test("a dictionary is downloaded only when chosen, and then kept on the device", async ({ app }) => {
  const page = await app.open("manager", { route: "today", serviceWorker: true });
  const downloads = () => app.switches.requests({ path: /i18n-/ }).map(({ path }) => path);
  // The test goes on only when the service worker controls the page, as requests made before that
  // would not pass through it.
  await expect
    .poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller)), { timeout: 40_000 })
    .toBe(true);
  expect(downloads()).toEqual([]);

  // The account's copy of the preferences decides after a reload.
  const stored = page.waitForResponse((reply) => reply.request().postData()?.includes("kk") === true);
  await chooseLanguage(page, "kk");
  await stored;
  await expect(page.locator("#betaStrip")).toContainText("шығу");
  await page.reload();
  await expect(page.locator("#betaStrip")).toContainText("шығу");
  expect(downloads()).toEqual(expect.arrayContaining(["/assets/js/i18n-kk.js", "/assets/js/i18n-kk-workday.js"]));
  // Compares the list with itself after removing repeats and other languages. A second download
  // after the reload would make it longer than the right side, and so would a dictionary other
  // than Kazakh.
  expect(downloads()).toEqual([...new Set(downloads())].filter((path) => path.includes("i18n-kk")));
});

test("a dictionary that does not arrive leaves Russian, says so, and comes with the network", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await expect(page.locator("#betaStrip")).toContainText("выходов");
  // The answer succeeds but is empty, so the script loads without bringing a dictionary. It
  // applies once, and the next request gets the real file.
  await page.route("**/i18n-en.js*", (route) => route.fulfill({ contentType: "text/javascript", body: "" }), {
    times: 1,
  });
  await chooseLanguage(page, "en");
  await saw(page, "Не удалось загрузить перевод. Проверь соединение и повтори.");
  // Only the event is sent; the language is not chosen again. The page must remember the choice
  // that failed and fetch it now.
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await expect(page.locator("#betaStrip")).toContainText("shifts");
});
