// Several people share a device. Whatever one of them typed must not be saved as another's.
import type { Page, Route } from "@playwright/test";
import { openSession } from "../server/ground/sessions";
import { type App, expect, test } from "./support/app";
import { cardOf, storedShift } from "./support/business-day";

const VERA = "Вера Зимина";
const ACCOUNTS = "/api/my/accounts";

/**
 * Looked up anew at each use, so it also finds the field after the page has been painted again.
 */
const revenueOf = (page: Page) => cardOf(page, VERA).locator('[data-field="revenue"]');
const notice = (page: Page) => page.getByText("Аккаунт на этом устройстве меняется");
const section = (page: Page) => page.getByRole("region", { name: "Аккаунты на этом устройстве" });

/** The manager's device, on which the photographer has just signed in too. */
async function addPhotographer(app: App): Promise<Page> {
  // Signing in through the link in the manager's own menu keeps the manager on the device, which a
  // new browser context would not.
  const page = await app.open("manager", { route: "home" });
  await page.locator("#profileButton").click();
  await section(page).getByRole("link", { name: "Добавить аккаунт" }).click();
  await page.getByLabel("Логин").fill("photographer");
  await page.getByLabel("Пароль", { exact: true }).fill("demo");
  await page.getByRole("button", { name: "Войти", exact: true }).click();
  await page.waitForURL(`${app.url}/`);
  await app.booted(page);
  return page;
}

/**
 * Needs a page of another account on a device where the manager is signed in too. The first
 * opening tests the keyboard: focus goes to the manager's entry, and Escape gives it back to the
 * toggle. The second makes the switch.
 */
async function returnToManager(app: App, page: Page): Promise<void> {
  const toggle = page.getByRole("button", { name: "Сменить аккаунт" });
  await toggle.click();
  await expect(page.getByRole("button", { name: "Переключиться на Ольга Громова" })).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(toggle).toBeFocused();
  await toggle.click();
  await page.getByRole("button", { name: "Переключиться на Ольга Громова" }).click();
  await expect(page.locator("#profileButton")).toBeVisible();
  await app.booted(page);
}

// The second tab still shows the manager after the first has become the photographer's. What is
// typed there has to stay on the device, reach no one else's records, and be sent once the manager
// is back.
test("takings typed in a second tab stay the manager's, whoever the first tab has switched to", async ({ app }) => {
  const page = await addPhotographer(app);
  await returnToManager(app, page);
  const second = await app.openTab(page, "today");
  await expect(revenueOf(second)).toBeVisible();

  await page.locator("#profileButton").click();
  await page.getByRole("button", { name: "Переключиться на Анна Ветрова" }).click();
  await expect(page.getByText("Привет, Анна!")).toBeVisible();
  await expect(notice(second)).toBeVisible();
  // Counts the writes so far, so that slice(before) leaves those made after the switch.
  const before = app.switches.requests({ method: "WRITE" }).length;
  await revenueOf(second).fill("6000");
  // Tries four ways to the server from the outdated tab: a fetch that outlives the page, a reading
  // fetch, an XMLHttpRequest and a beacon. The fetches get an answer with an error code, the
  // request throws on sending, and the beacon returns false. The async wrapper turns that throw
  // into a rejection whose name can be read.
  const refusals = await second.evaluate(async () => {
    const scripted = new XMLHttpRequest();
    scripted.open("POST", "/api/tasks");
    const direct = await fetch("/api/tasks", { method: "POST", body: "{}", keepalive: true });
    return [
      (await direct.json()).errorCode,
      // The answer would be the photographer's, on the manager's page.
      (await (await fetch("/api/me")).json()).errorCode,
      await (async () => scripted.send())().catch(({ name }) => name),
      navigator.sendBeacon("/api/tasks"),
    ];
  });
  expect(refusals).toEqual(["ACCOUNT_CHANGING", "ACCOUNT_CHANGING", "NetworkError", false]);
  // A minute for a delayed or repeated sending to show itself, before the absence of writes is
  // checked.
  await app.fastForward(60_000);
  await second.getByRole("button", { name: "Обновить страницу" }).click();
  await expect(second.getByText("Привет, Анна!")).toBeVisible();
  const written = app.switches.requests({ method: "WRITE" }).slice(before);
  expect(written.filter(({ path }) => /work-day|tasks/.test(path))).toEqual([]);
  expect(storedShift(app, VERA).fields.revenue).not.toBe(6000);

  await returnToManager(app, second);
  await second.evaluate(() => {
    location.hash = "#today";
  });
  // The amount may be shown with a space between the thousands, so the pattern allows one.
  await expect(revenueOf(second)).toHaveValue(/6\s?000/);
  await expect.poll(() => storedShift(app, VERA).fields.revenue).toBe(6000);
  const senders = app.switches.requests({ method: "WRITE", path: /work-day/ }).map(({ login }) => login);
  // A set ignores how often the manager wrote. An empty one would fail as well, so this also
  // proves that something was sent.
  expect(new Set(senders)).toEqual(new Set(["manager"]));
});

test("whoever signs out right after typing takings is told that they are not sent yet", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  // With the reply held back, the record counts as not sent for as long as the question needs.
  const saving = app.switches.holdReply({ method: "WRITE", path: /work-day/ });
  await revenueOf(page).fill("6000");
  // A scripted click works on a link that is not in view, so no menu has to be opened first.
  await page.evaluate(() => document.querySelector<HTMLElement>('a[href="/logout"]')?.click());
  await expect(page.locator("#confirmDialog")).toContainText("Не отправлено записей: 1.");
  await page.locator("#confirmDialog").getByRole("button", { name: "Отмена" }).click();
  saving.off();
  // Staying must not lose the amount: it arrives once the reply is let through.
  await expect.poll(() => storedShift(app, VERA).fields.revenue).toBe(6000);
});

test("whoever changes the account before all was sent is asked, as at signing out, and may stay", async ({ app }) => {
  const page = await openBeside(app, "manager", "photographer");
  // The note can be queued but not delivered, which gives the question its one unsent record.
  const outage = app.switches.refuse({ method: "POST", path: "/api/summary-notes" });
  await page.evaluate(() =>
    TarkelPWA?.enqueueSummaryNote({
      city: "severogorsk",
      date: "2026-07-16",
      note: "Дождь",
      expectedNote: null,
      clientKey: "note-0001",
    }),
  );
  await page.getByRole("button", { name: "Переключиться на Анна Ветрова" }).click();
  const question = page.locator("#confirmDialog");
  await expect(question).toContainText("Не отправлено записей: 1.");
  await question.getByRole("button", { name: "Отмена" }).click();
  outage.off();
  await app.fastForward(60_000);
  // If TarkelPWA were missing the length would be undefined, which is not 0, so the check cannot
  // pass by accident.
  await expect.poll(() => page.evaluate(async () => (await TarkelPWA?.queuedEntries())?.length)).toBe(0);
});

test("a check that is being typed when the account changes waits for the one who types it", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  const other = await app.openTab(page);
  const dialog = page.locator("#checkDialog");
  await page.locator("[data-check-add]:visible").first().click();
  await dialog.getByLabel("Сумма чека").fill("1700");
  // The storage event reaches the other tabs of an origin and not the one that writes, so the
  // change is made in the second tab.
  await other.evaluate(() => localStorage.setItem("tarkel:account-changing", "somebody-else"));
  await expect(notice(page)).toBeVisible();
  await page.getByRole("button", { name: "Обновить страницу" }).click();
  // The button would reload the page, but an open check holds it back, and the amount typed is
  // still there.
  await expect(dialog).toBeVisible();
  await expect(dialog.getByLabel("Сумма чека")).toHaveValue(/1\s?700/);
});

test("a foreign page's link to the way out asks first, and signs nobody out", async ({ app }) => {
  const page = await app.open("manager", { route: "home" });
  // Answers the foreign address from the test itself, so no request leaves the machine. It has to
  // be set up before the page goes there.
  await page.route("https://foreign.example/", (route) =>
    route.fulfill({ contentType: "text/html", body: `<a href="${app.url}/logout">Приз</a>` }),
  );
  await page.goto("https://foreign.example/");
  await page.getByRole("link").click();
  const question = page.locator("#confirmDialog");
  await expect(question).toContainText("Выйти из всех аккаунтов на этом устройстве?");
  await question.getByRole("button", { name: "Отмена" }).click();
  // The question belonged to the link. After cancelling, a reload must neither ask again nor find
  // the session gone.
  await page.reload();
  await app.booted(page);
  await expect(question).toBeHidden();
  expect((await page.request.get("/api/me")).status()).toBe(200);
});

/** The first one's page, with the others signed in on the device too and the profile menu open. */
async function openBeside(app: App, own: string, ...others: string[]): Promise<Page> {
  const page = await app.device(own);
  // Read before the loop opens more sessions, while the last one is still the page's own. Sharing
  // its device puts the others into the same list of accounts.
  const device = app.world.sessions.at(-1)?.device;
  for (const login of others) openSession(app.world, app.account(login), "", "127.0.0.1", device);
  // Loaded after the sessions exist, so that the page finds the others from the start.
  await page.goto("/#home");
  await app.booted(page);
  await page.locator("#profileButton").click();
  return page;
}

/**
 * A harmless write that shows whether a page may still write: below, 200 means that it may and 503
 * that it is stopped.
 */
const savePrefs = (page: Page) =>
  page.evaluate(async () => (await fetch("/api/user-prefs", { method: "POST", body: '{"prefs":{}}' })).status);

test("a tab that is busy while the account changes writes for its own person, not for the next", async ({ app }) => {
  // What its manager's page had asked for before the change may be answered by the photographer's rights.
  app.expectError(/403 .*\/api\/nav-counts/);
  const page = await openBeside(app, "manager", "photographer");
  const second = await app.openTab(page, "home");
  const busy = app.switches.delay({ path: "/edge-health" }, 1000);
  // Not awaited here, because the switch has to happen while the tab is stuck. The synchronous
  // request blocks its script for the second that the answer is delayed, so it cannot hear of the
  // change before it writes.
  const report = second.evaluate(async () => {
    const blocking = new XMLHttpRequest();
    blocking.open("GET", "/edge-health", false);
    blocking.send();
    await fetch("/api/my/bug-report", { method: "POST", body: '{"message":"Не сохраняется"}' });
  });
  // The switch must not come before the tab is blocked, or the test would show nothing.
  await expect.poll(() => busy.hits).toBe(1);
  await page.getByRole("button", { name: "Переключиться на Анна Ветрова" }).click();
  await expect(page.getByText("Привет, Анна!")).toBeVisible();
  await report;
  // Exactly one report, under the login of the person whose tab it was.
  expect(app.switches.requests({ path: "/api/my/bug-report" }).map(({ login }) => login)).toEqual(["manager"]);
});

/**
 * Runs inside the page through evaluate, so it may use globals but nothing from this module.
 */
const savedPerson = async () => (await TarkelPWA?.snapshotRow("identity"))?.actorRef;

/**
 * A second tab has read whose it is, and its script comes when the first has become the photographer's: by the tab's
 * clock `laterMs` later, however slow the test is.
 */
async function startDuringSwitch(page: Page, laterMs: number): Promise<Page> {
  const second = await page.context().newPage();
  // The handler keeps the route without answering, so the script stays pending until continue is
  // called on it.
  const script = new Promise<Route>((resolve) => second.route("**/page.js*", resolve));
  // Waiting starts before the navigation, or a quick answer could be missed.
  const profile = second.waitForResponse("**/api/me");
  // The load event cannot come while the script is held, so going on at commit avoids a deadlock.
  await second.goto("/#home", { waitUntil: "commit" });
  // The tab must have the whole answer about the manager before the first tab switches, or it
  // would simply start as the photographer's.
  await (await profile).finished();
  await page.getByRole("button", { name: "Переключиться на Анна Ветрова" }).click();
  await expect(page.getByText("Привет, Анна!")).toBeVisible();
  // Waits until the first tab has saved its new person on the device, since the later checks ask
  // whether the second overwrites that.
  await expect.poll(() => page.evaluate(savedPerson)).toMatch(/^emp:/);
  await second.evaluate((later) => {
    // Keeps the real clock under another name, as the replacement would otherwise call itself. It
    // then adds laterMs to the time that the tab's script reads.
    const now = Date.now.bind(Date);
    Date.now = () => now() + later;
  }, laterMs);
  await (await script).continue();
  return second;
}

test("a tab that is still starting when the account changes writes for nobody, and leaves the device to the next person", async ({
  app,
}) => {
  // What it reads while it starts is answered by the photographer's rights.
  app.expectError(/403 .*\/api\//);
  const page = await openBeside(app, "manager", "photographer");
  // A clock set back by a minute keeps the answer about the manager from looking old, however long
  // the steps took, so the tab starts with it.
  const second = await startDuringSwitch(page, -60_000);
  await app.booted(second);
  await expect(notice(second)).toBeVisible();
  expect(await savePrefs(second)).toBe(503);
  // The saved person is still the photographer, so the late tab has not put the manager back.
  expect(await second.evaluate(savedPerson)).toMatch(/^emp:/);
});

test("a tab whose script was so long in coming that it asks again who is signed in works for that person", async ({
  app,
}) => {
  const page = await openBeside(app, "manager", "photographer");
  // Ten seconds on the tab's clock make the first answer too old to start with, so it asks again
  // and hears of the photographer.
  const second = await startDuringSwitch(page, 10_000);
  await expect(second.getByText("Привет, Анна!")).toBeVisible();
  expect(await savePrefs(second)).toBe(200);
  await expect(notice(second)).toBeHidden();
});

test("a switch without an answer says so, and the page writes nothing more", async ({ app }) => {
  const page = await openBeside(app, "manager", "photographer");
  const held = app.switches.holdReply({ path: `${ACCOUNTS}/switch` });
  await page.getByRole("button", { name: "Переключиться на Анна Ветрова" }).click();
  // Waits until the request has reached the server, so that the time below runs while an answer is
  // due.
  await held.hit;
  await expect(section(page).getByRole("status")).toHaveText("Переключаем аккаунт…");
  await app.fastForward(15_000);
  const status = "Ответ не подтверждён. Обновите страницу для проверки текущего аккаунта.";
  await expect(section(page).getByRole("status")).toHaveText(status);
  await expect(page.getByRole("button", { name: "Переключиться на Анна Ветрова" })).toBeEnabled();
  await expect(notice(page)).toBeVisible();
  // Without an answer the page cannot know whose session it has, so it stops writing although it
  // still shows the manager.
  expect(await savePrefs(page)).toBe(503);
  held.off();
});

test("forgetting a colleague leaves the page at work; forgetting oneself opens the next account, or the sign-in", async ({
  app,
}) => {
  const page = await openBeside(app, "manager", "photographer", "observer");
  const forget = async (name: string) => {
    await page.getByRole("button", { name: `Убрать аккаунт ${name} с этого устройства` }).click();
    await page.locator("#confirmOkBtn").click();
  };
  const observer = app.account("observer").fullName;
  // Someone else's account goes first: two entries remain and the page can still write. Removing
  // the page's own then hands it to the photographer, the one left.
  await forget(observer);
  await expect(section(page).getByRole("listitem")).toHaveCount(2);
  expect(await savePrefs(page)).toBe(200);
  await forget("Ольга Громова");
  await expect(page.getByText("Привет, Анна!")).toBeVisible();

  // Whoever may change nothing else may still do this.
  const alone = await openBeside(app, "observer");
  // The name is left open, since one account means one such button. With several the locator would
  // match more than once and fail.
  await alone.getByRole("button", { name: /^Убрать аккаунт/ }).click();
  await expect(alone.locator("#confirmDialog")).toContainText("Текущий аккаунт будет закрыт.");
  await alone.locator("#confirmOkBtn").click();
  await alone.waitForURL(`${app.url}/login`);
});

test("a page that began without a network has the device's accounts once there is one", async ({ app }) => {
  const page = await app.device("manager");
  const outage = app.switches.cut({ path: ACCOUNTS });
  await page.goto("/");
  await app.booted(page);
  // One attempt has to fail before the outage ends, or the list might come from an ordinary first
  // request.
  await expect.poll(() => app.switches.requests({ path: ACCOUNTS }).length).toBeGreaterThan(0);
  outage.off();
  // Time for the page to ask again by itself, as nothing here reloads it.
  await app.fastForward(20_000);
  await page.locator("#profileButton").click();
  await expect(section(page).getByRole("button", { name: "Ольга Громова — текущий аккаунт" })).toBeVisible();
});
