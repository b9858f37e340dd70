/*
 * Moves through the app by menu, browser history, address, notification and reload, and checks
 * what the person then sees. A test opens the app in some role, makes its moves, and often hands
 * the result to one shared check that the address, the marked menu entry, the headings and the
 * single visible screen agree. Scroll tests start from a position set on a settled page, since
 * later content would shift it. Failures are staged by refusing or holding requests at the server,
 * and the passing of time by moving the app's clock. The closing test works inside the page
 * instead, wrapping fetch to compare the choice a read left under with the one finally shown.
 */
import type { Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";
import { untilSettled } from "./support/late-parts";
import { saw } from "./support/messages";

const menuEntry = (page: Page, route: string) => page.locator(`.nav-item[data-route="${route}"]`);
const scrollPosition = (page: Page) => page.evaluate(() => scrollY);

/**
 * Checks a finished move from four sides. Callers also use it as a waiting point before the next
 * move, because its assertions retry until the screen has changed.
 */
async function expectScreen(page: Page, route: string, title: string, eyebrow: string): Promise<void> {
  await expect(page.locator(".nav-item[aria-current=page]")).toHaveAttribute("data-route", route);
  // An array demands exactly these elements in document order, so the eyebrow comes before the
  // title here although the parameters run the other way.
  await expect(page.locator("#routeTitle, #routeEyebrow")).toHaveText([eyebrow, title]);
  await expect(page.locator("[data-route-page]:visible")).toHaveCount(1);
  // The leaderboard's address differs from its route name: "leaderboard" must end in
  // #leaderboard-beta, while "tasks" ends in #tasks. Only the end is anchored, so a query before
  // the hash is allowed.
  await expect(page).toHaveURL(new RegExp(`#${route === "leaderboard" ? "leaderboard-beta" : route}$`));
}

/** A short window on the real workday, scrolled once nothing more comes that could push its cards down. */
async function scrollWorkday(page: Page, top: number): Promise<void> {
  // A window 400 pixels high leaves enough page below it for the scroll to reach the wanted
  // position.
  await page.setViewportSize({ width: 1440, height: 400 });
  await page.locator("#betaList .beta-row").first().waitFor();
  await untilSettled(page);
  // Instant behaviour overrides any smooth scrolling in the styles, so the position can be read
  // right after. A page too short would clamp it, and the next line would fail here rather than
  // later in the test.
  await page.evaluate((top) => scrollTo({ top, behavior: "instant" }), top);
  expect(await scrollPosition(page)).toBe(top);
}

test("every entry of the menu opens its screen under its title", async ({ app }) => {
  // Triples the timeout, as 25 screens are opened one after another in a single page.
  test.slow();
  const page = await app.open("owner");
  const screens = [
    ["home", "Главная", "Командный центр"],
    ["today", "Северогорск", "Рабочий день"],
    ["summary", "Сводные", "Обзор региона"],
    ["dir", "Дир", "Сводная по всем городам"],
    ["regional", "Рег", "Региональный пульт"],
    ["approvals", "Одобрения", "Дирекция · все города"],
    ["shifts", "Смены", "График работы"],
    ["tasks", "Задачи", "Контроль исполнения"],
    ["chats", "Чаты", "Связь с командой"],
    ["duels", "Арена", "Арена фотографов и городов"],
    ["recruiting", "Найм по городам", "Рабочее место рекрутера"],
    ["interviews", "Северогорск", "Найм"],
    ["hiring", "Северогорск", "Кандидаты и собеседования в новом интерфейсе"],
    ["team", "Сотрудники", "Команда"],
    ["leaderboard", "Топ фотографов", "Дирекция · геймификация"],
    ["finance", "Расход", "Контроль"],
    ["payroll", "Зарплата", "Команда"],
    ["analysis", "Анализ", "Итоги и риски месяца"],
    ["history", "История изменений", "Контроль · доступные города"],
    ["integrity", "Центр расхождений", "Контроль честности · все города"],
    ["inventory", "Инвентаризация", "Склад"],
    ["documents", "Документы", "Хранилище"],
    ["galleries", "Галереи", "Активные клиентские галереи"],
    ["posts", "Посты", "Контент"],
    ["settings", "Настройки", "Управление"],
  ] as const;
  for (const [route, title, eyebrow] of screens) {
    await menuEntry(page, route).click();
    await expectScreen(page, route, title, eyebrow);
    // The visible option turns the assertion round when false: the date field must show on the
    // workday and the arena, and be hidden on every other screen of the list.
    await expect(page.locator("label:has(#businessDate)")).toBeVisible({
      visible: route === "today" || route === "duels",
    });
  }
  await expect(page).toHaveTitle("Настройки · Северогорск — Tarkel Operations");
});

test("Back and Forward walk the screens, and a refused address leaves no entry of its own", async ({ app }) => {
  const page = await app.open("manager", { route: "tasks" });
  await menuEntry(page, "payroll").click();
  await expectScreen(page, "payroll", "Зарплата", "Команда");
  // Only the hash differs, so this is a move within the loaded page, not a reload. The manager
  // ends on the summary instead of the requested screen.
  await page.goto("/#dir");
  await expectScreen(page, "summary", "Сводные", "Обзор региона");
  // History should now hold tasks, payroll, summary. Had the refused address kept an entry, this
  // step would land on it and not on payroll.
  await page.goBack();
  await expectScreen(page, "payroll", "Зарплата", "Команда");
  await page.goBack();
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  // Two steps in a row, from tasks past payroll to the summary, with no wait for the screen in
  // between.
  await page.goForward();
  await page.goForward();
  await expectScreen(page, "summary", "Сводные", "Обзор региона");
});

test("Back closes the tiles' editor that was left open", async ({ app }) => {
  const page = await app.open("manager", { route: "tasks" });
  await page.evaluate(() => location.assign("#staff"));
  await page.locator("#sbStripBtn").click();
  // Proves that the editor really was open, without which its absence at the end would mean
  // nothing.
  await expect(page.locator("#sbStrip .is-editing").first()).toBeVisible();
  await page.goBack();
  await expect(page.locator("#tasksPage")).toBeVisible();
  await page.goForward();
  // Waits until the tiles are drawn again; an empty strip would satisfy the count of zero below as
  // well.
  await expect(page.locator("#sbStrip .dash-block").first()).toBeVisible();
  await expect(page.locator("#sbStripPop, #sbStrip .is-editing").filter({ visible: true })).toHaveCount(0);
});

test("a tapped notification of another city or screen asks before it takes a half-typed payout away", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "payroll" });
  const [form, amount] = [page.locator("#payoutDialog"), page.locator("#payoutDialog [name=amount]")];
  const question = page.locator("#confirmDialog");
  // City and hash together tell whether a notification has moved the person, since either may
  // change without the other.
  const place = () => page.evaluate(() => [Reflect.get(window, "state").summaryCity, location.hash]);
  let stands = await place();
  // The two rounds separate the cases. The first link keeps the payroll screen and changes the
  // city, giving primorsk and #payroll; the second keeps primorsk and changes the screen, giving
  // primorsk and #team.
  for (const [linkRoute, city] of [
    ["payroll", "primorsk"],
    ["team", "primorsk"],
  ] as const) {
    const notification = { id: "", kind: "", title: "", body: "", createdAt: "", linkRoute, city };
    // With void, evaluate does not wait for what the function returns. The question it raises is
    // answered only by the clicks that follow, so waiting for it here could block the test.
    const tap = () => page.evaluate((each) => void Reflect.get(window, "followNotification")(each), notification);
    await page.locator("[data-payout-emp]").first().click();
    await amount.fill("555");
    await tap();
    // Refusing must leave the typed amount, the city and the address as they were; the same tap is
    // then repeated and accepted.
    await question.getByRole("button", { name: "Отмена" }).click();
    await expect(amount).toHaveValue("555");
    expect(await place()).toEqual(stands);
    await tap();
    await question.getByRole("button", { name: "Да" }).click();
    await expect(form).toBeHidden();
    await expect.poll(place).toEqual([city, `#${linkRoute}`]);
    // The place just reached is what the next round's refusal has to preserve.
    stands = await place();
  }
});

test("on a page that has stood open overnight a button leads to the new day's shifts", async ({ app }) => {
  const page = await app.open("manager", { route: "team" });
  // Waits for presence, not visibility, and the click below is dispatched directly, so the button
  // need not be on view.
  await page.locator("[data-tmb-today]").first().waitFor({ state: "attached" });
  // The clock moves only after the button exists, so the button was drawn while the old day still
  // ran.
  await app.setClock("2026-07-17T09:00:00+03:00");
  await page.locator("[data-tmb-today]").first().dispatchEvent("click");
  await expect(page.locator("#businessDate")).toHaveValue("2026-07-17");
});

test("Back and Forward also pass a screen that keeps its filters in the query", async ({ app }) => {
  const page = await app.open("admin", { route: "tasks" });
  await menuEntry(page, "integrity").click();
  // The screen writes its filters into the address after opening. Going back before that would not
  // test whether the rewrite added a history entry.
  await expect(page).toHaveURL(/\?.*#integrity/);
  await page.goBack();
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  await page.goForward();
  await expect(page.locator("#integrityPage")).toBeVisible();
});

test("a screen whose style sheet does not come says so, and opens at the next click", async ({ app }) => {
  const page = await app.open("owner", { route: "tasks" });
  // One matcher serves both the refusal and the count at the end, so the two cannot drift apart.
  const sheet = { path: /\/settings\.css/ };
  const blocked = app.switches.refuse(sheet, 404);
  await menuEntry(page, "settings").click();
  await saw(page, "Не удалось открыть раздел «Настройки». Проверь соединение и повтори.");
  // After the failure the person stays on the old screen, with its address and menu mark restored.
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  app.expectError(/\[router\] failed to load route module: settings/);

  blocked.off();
  await menuEntry(page, "settings").click();
  await expectScreen(page, "settings", "Настройки", "Управление");
  await menuEntry(page, "tasks").click();
  await menuEntry(page, "settings").click();
  await expectScreen(page, "settings", "Настройки", "Управление");
  // One refused request and one successful one. Returning to the settings for the second time must
  // not ask for the sheet again.
  expect(app.switches.requests(sheet)).toHaveLength(2);
});

test("a style sheet that hangs is given up after eight seconds", async ({ app }) => {
  const page = await app.open("manager", { route: "tasks" });
  app.expectError(/Таймаут загрузки стилей/);
  const held = app.switches.hold({ path: /\/settings\.css/ });
  await menuEntry(page, "settings").click();
  // The request must be under way before the clock jumps, or the eight seconds might pass before
  // the timeout had been set.
  await held.hit;
  await app.fastForward(8000);
  await saw(page, expect.stringContaining("Не удалось открыть раздел «Настройки»"));
  // The link that never loaded must also be gone from the document.
  await expect(page.locator("link[href*='settings.css']")).toHaveCount(0);
});

test("Back returns to where a screen was scrolled, a link opens it at the top", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await scrollWorkday(page, 240);
  await page.goto("/#tasks");
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  await page.goBack();
  // Polled, because the position may be restored only after the screen is already showing.
  await expect.poll(() => scrollPosition(page)).toBe(240);

  await page.goForward();
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  // The workday has just been restored to 240, but opened from the menu it must start at 0: the
  // remembered position belongs to history moves.
  await menuEntry(page, "today").click();
  await expectScreen(page, "today", "Северогорск", "Рабочий день");
  await expect.poll(() => scrollPosition(page)).toBe(0);
});

test("a left screen takes neither room nor pasted pictures, and no screen reader lists it", async ({ app }) => {
  const page = await app.open("owner", { route: "documents" });
  // A listener that takes the picture cancels the paste, dispatchEvent then returns false, and the
  // negation makes that true. The event carries a PNG file, as a real paste of a screenshot would.
  const isPictureTaken = () =>
    page.evaluate(() => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["1"], "image.png", { type: "image/png" }));
      const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
      return !document.body.dispatchEvent(paste);
    });
  // Polled, as the screen may attach its listener a little after it appears. Once this holds, the
  // single reading after leaving is meaningful.
  await expect.poll(isPictureTaken).toBe(true);
  const top = (id: string) => page.locator(id).evaluate((screen) => screen.getBoundingClientRect().top);
  const before = await top("#documentsPage");

  await menuEntry(page, "posts").click();
  await expectScreen(page, "posts", "Посты", "Контент");
  expect(await isPictureTaken()).toBe(false);
  // Equal distances from the top show that the left screen takes up no height above the new one.
  expect(await top("#postsPage")).toBe(before);
  // One that nobody has opened yet is no different.
  await page.evaluate("void loadWorkdayScreenModule()");
  await expect(page.locator("#todayPage")).toBeAttached();
  // Role queries skip what is hidden from assistive technology, and the assertion needs a single
  // match, so a second exposed screen would fail it.
  await expect(page.getByRole("region").and(page.locator("[data-route-page]"))).toHaveId("postsPage");
});

test("a screen that comes back wears a look chosen meanwhile at once, without fading over to it", async ({ app }) => {
  const page = await app.open("owner", { route: "tasks" });
  await expect(page.locator("#tasksPage .board-row .btn").first()).toBeVisible();
  await menuEntry(page, "posts").click();
  await page.getByRole("button", { name: "Светлая тема" }).click();
  // Waits until the switch of theme is over, so that its own transitions cannot be counted below.
  await expect(page.locator("html:not([data-look-changes])")).toHaveAttribute("data-theme", "light");

  const fading = await page.locator("#tasksPage").evaluate(async (screen) => {
    let count = 0;
    // The event bubbles, so one listener on the screen hears the transitions of everything inside
    // it. It is attached before the hash changes, so none is missed.
    screen.addEventListener("transitionrun", () => count++);
    location.hash = "tasks";
    while (screen.matches("[hidden]")) await new Promise(requestAnimationFrame);
    // Transitions start when styles are next computed, so a few frames are allowed after the
    // screen is unhidden.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    return count;
  });
  expect(fading).toBe(0);
});

test("the app reopens on the last screen, city and position, and the next morning on the new day", async ({ app }) => {
  const page = await app.open("admin", { route: "today", storage: { tkr_city: "primorsk" } });
  await scrollWorkday(page, 240);
  // What the start would go by without the memory of this very person.
  await page.evaluate(() => localStorage.setItem("tkr_city", "severogorsk"));

  async function reopen(moment: string): Promise<void> {
    // Leaving the document first makes the next goto a true start. That goto has no hash, so the
    // screen, the city and the position have to come from what was remembered.
    await page.goto("about:blank");
    await app.setClock(moment);
    await page.goto("/");
    await app.booted(page);
    await expectScreen(page, "today", "Приморск", "Рабочий день");
  }

  // Late on the same evening the date stays and the scroll returns; the reopening on the next
  // morning must bring the new date.
  await reopen(`${TEST_DATE}T23:30:00+03:00`);
  await expect(page.locator("#businessDate")).toHaveValue(TEST_DATE);
  await expect.poll(() => scrollPosition(page)).toBe(240);
  await expect.poll(() => page.evaluate(() => Reflect.get(window, "state").salaryRatesCity)).toBe("primorsk");
  await reopen("2026-07-17T09:00:00+03:00");
  await expect(page.locator("#businessDate")).toHaveValue("2026-07-17");
});

test("unconfirmed takings keep the workday open while the server can be reached, but not without a network", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "today" });
  // The server answers, but with a refusal. This differs from the offline case further down, where
  // no answer can come at all.
  app.switches.refuse({ method: "WRITE", path: "/api/work-day/shift" }, 400, {
    ok: false,
    error: "Сервер не принял выход",
  });
  await page.locator("#betaList .beta-row").first().click();
  await page.locator('#betaList [data-field="revenue"]:visible').first().fill("98765");
  await menuEntry(page, "tasks").click();
  await saw(page, expect.stringContaining("Раздел не переключён"));
  await expectScreen(page, "today", "Северогорск", "Рабочий день");

  await page.context().setOffline(true);
  await menuEntry(page, "tasks").click();
  await expectScreen(page, "tasks", "Задачи", "Контроль исполнения");
  // Leaving is acceptable offline because the typed figure is still kept on the device.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).toContain("98765");
});

// Such a read is neither kept on the device nor answered by it, and the screen's own check may drop it.
test("nothing that a screen reads as it opens leaves under another choice than it then shows", async ({ app }) => {
  test.slow();
  const page = await app.open("owner");
  await untilSettled(page);
  const strays = await page.evaluate(async () => {
    const call = (name: string) => Reflect.get(globalThis, name)();
    const send = globalThis.fetch;
    const state = Reflect.get(globalThis, "state");
    // Each entry records the route and the scope key at the moment of sending, before any later
    // change of choice can alter them.
    let asked: { address: string; route: string; shown: string }[] = [];
    globalThis.fetch = (input, init) => {
      const address = String(input instanceof Request ? input.url : input);
      asked.push({ address, route: state.route, shown: call("liveRouteScopeKey") });
      return send(input, init);
    };
    const found: string[] = [];
    for (const route of Object.keys(Reflect.get(globalThis, "ROUTES"))) {
      // Replacing the state fires no hashchange, so the route has to be applied by hand.
      history.replaceState(null, "", `#${route}`);
      // Until then the last screen's late reads may still leave.
      const opening = call("applyRoute");
      await call("waitForLatestRoute");
      await opening;
      await call("firstLoads");
      const shown = call("liveRouteScopeKey");
      // A stray is a read sent on this route under a key other than the final one. If a screen
      // asks with one city and then settles on another, that first address is reported with its
      // route. Reads sent while another route was still current are left out.
      const strays = asked.filter((read) => read.route === state.route && read.shown !== shown);
      found.push(...strays.map(({ address }) => `${route}: ${address}`));
      // Starts the next screen with an empty record, so a read is judged against one final choice
      // only.
      asked = [];
    }
    return found;
  });
  expect(strays).toEqual([]);
});
