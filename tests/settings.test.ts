/*
 * Walks through the settings screen as different roles: which tabs each role gets, the profile,
 * password and login forms, access to cities, the tour and help mode. A typical test opens the app
 * by login, acts through the visible controls, upsets the server with `app.switches` where a
 * failure matters, and then reads the result from the page, often after a reload or from a second
 * session. Small helpers at the top open the access dialog and fill in the password form. Time is
 * moved with `app.fastForward`, so that periodic refreshes come without real waiting. Errors a
 * step is bound to cause are announced with `app.expectError` before that step.
 */
import type { Page } from "@playwright/test";
import { expectSound } from "./support/accessibility";
import { expect, test } from "./support/app";
import { untilLatePage } from "./support/late-parts";
import { layoutFaults } from "./support/layout";
import { saw } from "./support/messages";
import { openSettingsTab } from "./support/views";

const OBSERVERS_TABS = ["Профиль", "Безопасность", "Оформление", "Уведомления", "Мои достижения", "Обновления"];
/**
 * `toSpliced` returns a copy with the extra tab at index 4, between «Уведомления» and «Мои
 * достижения», and leaves the observers' list as it is.
 */
const PERSONAL_TABS = OBSERVERS_TABS.toSpliced(4, 0, "Напоминания");
/**
 * The number is part of the tab's text and accessible name, and the role tests match both in full,
 * so other data for the test server would need another number here.
 */
const REGISTRATIONS_TAB = "Заявки 2";
const ACCESS_TAB = "Команда и доступы";
const SAVE_ACCESS = { path: "/api/admin/account-access" };

const accountRow = (page: Page, name: string) => page.locator(".access-row", { hasText: name });
const cityBox = (page: Page, title: string) => page.locator("#accessDialog").getByLabel(title);
const saveAccess = (page: Page) => page.getByRole("button", { name: "Сохранить доступ" }).click();

async function editAccess(page: Page, name: string): Promise<void> {
  await openSettingsTab(page, ACCESS_TAB);
  // Playwright refuses to click when a locator finds several elements, so the name must match a
  // single row and that row must have a single button.
  await accountRow(page, name).getByRole("button").click();
}

/**
 * `repeated` follows `next` unless given; a different value serves the case where the two do not
 * match.
 */
async function changePassword(page: Page, current: string, next: string, repeated = next): Promise<void> {
  const form = page.locator("#passwordForm");
  await form.locator("[name=currentPassword]").fill(current);
  await form.locator("[name=password]").fill(next);
  await form.locator("[name=passwordRepeat]").fill(repeated);
  await form.getByRole("button", { name: "Сменить пароль" }).click();
}

// Maps a login to its groups and their tabs in screen order, since `toHaveText` with a list checks
// count and order as well. An empty group name stands for tabs that are shown without groups.
for (const [login, groups] of [
  [
    "owner",
    {
      Личное: PERSONAL_TABS,
      Команда: [ACCESS_TAB, REGISTRATIONS_TAB, "Найм", "Академия", "Геймификация"],
      "Города и деньги": ["Города", "Ставки", "Допродажи", "Категории расходов"],
      Сервис: ["Интеграции", "Система"],
    },
  ],
  ["admin", { Личное: PERSONAL_TABS, Команда: [ACCESS_TAB, REGISTRATIONS_TAB, "Найм"], "Города и деньги": ["Города"] }],
  ["manager", { "": [...PERSONAL_TABS, REGISTRATIONS_TAB] }],
  ["regional", { Личное: PERSONAL_TABS, Команда: [ACCESS_TAB, REGISTRATIONS_TAB] }],
  ["observer", { Личное: OBSERVERS_TABS, Команда: [REGISTRATIONS_TAB], "Города и деньги": ["Города", "Ставки"] }],
] as const) {
  test(`${login} gets the role's tabs, many of them in groups, and each fits a phone`, async ({ app }) => {
    test.slow();
    // The stored tab is «users» for every role, so the first check also shows where a role without
    // the access tab lands: on «Профиль».
    const page = await app.open(login, { route: "settings", phone: true, storage: { "tk:settings-tab": "users" } });
    const named = Object.entries<readonly string[]>(groups);
    const hasAccess = named.some(([, tabs]) => tabs.includes(ACCESS_TAB));
    await expect(page.locator(".settings-tab.is-active")).toHaveText(hasAccess ? ACCESS_TAB : "Профиль");
    for (const [group, tabs] of named) {
      // With groups on, only the tabs of the chosen group are visible, so the group is tapped
      // before its tabs are compared. The manager's unnamed group has nothing to tap.
      if (group) await page.getByRole("group", { name: "Группы настроек" }).getByText(group).tap();
      await expect(page.locator(".settings-tab:visible")).toHaveText([...tabs]);
      for (const name of tabs) {
        await page.getByRole("tab", { name, exact: true }).tap();
        await expect(page.getByRole("tabpanel", { name, exact: true }).getByRole("heading").first()).toBeVisible();
        // Placeholders must be gone first, or the checks below would look at a tab that has not
        // yet got its content.
        await expect(page.locator("#settingsPage .skeleton-wrap:visible")).toHaveCount(0);
        // The owner's tabs go through `expectSound`, the other roles' through `layoutFaults`,
        // polled until the list is empty. The tab's name goes along with either check.
        if (login === "owner") await expectSound(page, name);
        else await expect.poll(() => layoutFaults(page), name).toEqual([]);
      }
    }
    // Drops the empty name, so the manager's list is empty.
    const names = named.map(([group]) => group).filter(Boolean);
    await expect(page.locator("[data-settings-group]:visible")).toContainText(names);
  });
}

test("the menu's «Профиль и настройки» opens the profile, whichever tab was open last", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  // «settings» covers the menu being used on the settings screen itself, «tasks» coming from
  // another one. Each round first opens «Оформление», so that the profile is not simply the tab
  // left open.
  for (const from of ["settings", "tasks"]) {
    await openSettingsTab(page, "Оформление");
    await page.locator(`.nav-item[data-route=${from}]`).click();
    await page.locator("#profileButton").click();
    await page.locator("#openProfileSettings").click();
    await expect(page.locator("#profileForm")).toBeVisible();
  }
});

test("the phone bar keeps at least two sections", async ({ app }) => {
  const page = await app.open("manager", { route: "settings", phone: true });
  await openSettingsTab(page, "Оформление");
  // The locator is looked up anew at each use, so after a tap `first()` is the first section that
  // is still checked.
  const pinned = page.locator(".mobile-nav-pins input:checked");
  await pinned.first().tap();
  await expect(pinned).toHaveCount(2);
  // The first tap went from three sections to two; this one would leave one, so the note appears
  // and the bar still shows two.
  await pinned.first().tap();
  await expect(page.locator("[data-mobile-nav-note]")).toHaveText("Оставь минимум 2 раздела");
  await expect(page.locator(".tabbar-item[data-route]")).toHaveCount(2);
});

test("a new name and photo reach the sidebar and outlive a reload", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  await expect(page.locator(".sidebar-user-text")).toHaveText(/Ольга Громова\s*Северогорск/);
  // Two letters labelled as PNG: the type passes for an image, but the bytes cannot be decoded.
  await page.locator("#avatarInput").setInputFiles({ name: "a.png", mimeType: "image/png", buffer: Buffer.from("no") });
  await saw(page, "Не удалось обработать фото");
  await page.locator("#avatarInput").setInputFiles("assets/img/logo-192.png");
  await expect(page.locator("#avatarPending")).toBeVisible();
  // The tags are there to be shown as typed. If the sidebar took them for markup, its text would
  // be «Ольга Белова» and the comparison below would fail.
  await page.getByLabel("Имя и фамилия").fill("Ольга <b>Белова</b>");

  const down = app.switches.cut({ path: "/api/profile" });
  await page.getByRole("button", { name: "Сохранить профиль" }).click();
  await expect(page.locator("#profileForm").getByRole("alert")).toContainText("Сервер не ответил");
  down.off();
  // Leaves the tab and returns after the failed save. Nothing is filled in again before the next
  // save, so the name and the photo have to survive both.
  await openSettingsTab(page, "Оформление");
  await openSettingsTab(page, "Профиль");
  await page.getByRole("button", { name: "Сохранить профиль" }).click();
  await expect(page.locator("#sidebarUserName")).toHaveText("Ольга <b>Белова</b>");

  await page.reload();
  // An image that failed to load has a natural width of 0, so this also proves that the saved
  // photo can be fetched and decoded.
  await expect(page.locator("#sidebarUserAvatar img")).toHaveJSProperty("naturalWidth", 256);
  await page.getByRole("button", { name: "Убрать" }).click();
  await page.getByRole("button", { name: "Сохранить профиль" }).click();
  await expect(page.locator("#sidebarUserAvatar img")).toHaveCount(0);
});

test("a changed password keeps this device's tabs and the colleagues in, and ends the other device", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "settings" });
  const secondTab = await app.openTab(page, "summary");
  // Two more sessions: one of the same account, which has to end with the change, and one of
  // another account, which must not.
  const [otherDevice, colleague] = [app.api("manager"), app.api("admin")];
  const problem = page.locator("#passwordForm").getByRole("alert");
  await changePassword(page, "demo", "новый пароль", "другой пароль");
  await expect(problem).toHaveText("Пароли не совпадают");
  app.expectError(/400.*me\/password/);
  await changePassword(page, "wrong", "новый пароль");
  await expect(problem).toHaveText("Текущий пароль указан неверно");
  // After a wrong current password the focus returns to the field that has to be corrected.
  await expect(page.locator("#ownPasswordCurrent")).toBeFocused();

  // Both tabs have a read on its way with the old cookie.
  const reads = app.switches.hold({ path: "/api/cities", login: "manager" });
  app.expectError(/401/);
  // The promises are kept and not awaited here: the requests are held until `reads.off()`, so
  // waiting now would never end.
  const statuses = [page, secondTab].map((one) =>
    one.evaluate(async () => (await fetch("/api/cities", { cache: "no-store" })).status),
  );
  // Both reads must have reached the server before the password changes, or they might go out with
  // the new cookie and prove nothing.
  await expect.poll(() => reads.hits).toBe(2);
  await changePassword(page, "demo", "новый пароль");
  await saw(page, expect.stringContaining("Пароль изменён"));
  await expect(page.locator("#ownPasswordNew")).toHaveValue("");
  reads.off();

  // Requests that left before the change are still answered with 200, so neither tab is thrown out
  // to the sign-in.
  expect(await Promise.all(statuses)).toEqual([200, 200]);
  await expect(secondTab).toHaveURL(/#summary$/);
  expect([(await otherDevice.get("/api/me")).status, (await colleague.get("/api/me")).status]).toEqual([401, 200]);
});

test("an observer changes the own login, but not the name", async ({ app }) => {
  const page = await app.open("observer", { route: "settings" });
  await expect(page.getByLabel("Имя и фамилия")).not.toBeEditable();
  const form = page.locator("#loginForm");
  // Filled in once for both attempts, so the form has to keep the password after the refusal of a
  // taken login.
  await form.locator("[name=currentPassword]").fill("demo");
  app.expectError(/409.*me\/login/);
  const change = async (login: string) => {
    await form.getByLabel("Логин для входа").fill(login);
    await form.getByRole("button", { name: "Сменить логин" }).click();
  };
  await change("owner");
  await expect(form.getByRole("alert")).toHaveText("Этот логин уже занят");
  // Typed with capitals and expected back as «pavel.d» after the reload, so the login is stored in
  // lower case.
  await change("Pavel.D");
  await saw(page, "Логин изменён");
  await page.reload();
  await expect(form.getByLabel("Логин для входа")).toHaveValue("pavel.d");
});

test("an administrator gives and takes a city, and the person's open app follows within a minute", async ({ app }) => {
  const manager = await app.open("manager", { route: "today" });
  const page = await app.open("admin", { route: "settings" });
  await editAccess(page, "Ольга Громова");
  // The list is exact: an administrator is offered these two cities and no others, though the data
  // has more.
  await expect(page.locator("#accessDialog .choice")).toHaveText(["Северогорск", "Приморск"]);
  await expect(page.locator("#accessRole")).toBeHidden();
  await cityBox(page, "Приморск").check();
  await saveAccess(page);
  await expect(accountRow(page, "Ольга Громова")).toContainText("Приморск");
  // A row without a button is one this administrator can see but not edit.
  await expect(accountRow(page, "Виктор Лерант").getByRole("button")).toHaveCount(0);
  await app.fastForward(60_000);
  await saw(manager, "Доступ к новому городу выдан");

  // Reads that are made before the page learns of it are refused.
  app.expectError(/403/);
  await editAccess(page, "Ольга Громова");
  await cityBox(page, "Северогорск").uncheck();
  // The loss is spelled out while the dialog is still open, before anything is saved.
  await expect(page.locator("#accessOutcome")).toContainText("Потеряет доступ: Северогорск");
  await saveAccess(page);
  await expect(accountRow(page, "Ольга Громова")).not.toContainText("Северогорск");
  await app.fastForward(60_000);
  // The manager's app was open in the city that is taken away, so it has to move to the one that
  // remains.
  await expect(manager.locator("#citySwitcherLabel")).toHaveText("Приморск");
});

test("a recruiter's open app gets a new city too, without waiting for the live refresh", async ({ app }) => {
  const page = await app.open("recruiter");
  await untilLatePage(page);
  // Turns the live refresh off by emptying its tick, so the new city can only arrive some other
  // way. The wait above comes first because the object has to exist before it is changed.
  await page.evaluate("liveRefresh.tick = () => {}");
  app.switches.grantCity("recruiter", "aksai");
  await app.fastForward(60_000);
  await expect(page.locator("#citySwitcherMenu")).toContainText("Аксай");
});

test("a lost reply is repeated under its key, and a colleague's change is shown instead of overwritten", async ({
  app,
}) => {
  const page = await app.open("admin", { route: "settings" });
  const owner = await app.open("owner", { route: "settings" });
  await editAccess(page, "Лидия Нестерова");
  // Both dialogs are opened before either saves, so the owner's is out of date as soon as the
  // administrator's change is in.
  await editAccess(owner, "Лидия Нестерова");

  // The server carries out the save and only the reply is lost, so the dialog cannot tell whether
  // the change was made.
  const lost = app.switches.dropReply(SAVE_ACCESS);
  await cityBox(page, "Приморск").uncheck();
  await saveAccess(page);
  await expect(page.locator("#accessDialog").getByRole("alert")).toContainText("Сервер не ответил");
  lost.off();
  // The same save goes out again. It has to end in success and not in a conflict with the
  // administrator's own first attempt.
  await saveAccess(page);
  await saw(page, "Доступ сохранён");

  app.expectError(/409.*account-access/);
  await cityBox(owner, "Аксай").check();
  await saveAccess(owner);
  await expect(owner.locator("#accessDialog").getByRole("alert")).toContainText("Доступ уже изменил кто-то другой");
  // After the conflict the dialog shows the colleague's state: «Приморск» is off. The owner's own
  // tick is gone with the old state, so «Аксай» is checked once more below.
  await expect(cityBox(owner, "Приморск")).not.toBeChecked();
  await cityBox(owner, "Аксай").check();
  await saveAccess(owner);
  await saw(owner, "Доступ сохранён");
  // Holds both changes: «primorsk» stays removed by the administrator and «aksai» is added by the
  // owner.
  expect(app.account("recruiter").cities).toEqual(["severogorsk", "aksai"]);

  await expect(async () => {
    await app.fastForward(11_000);
    // «Аксай» is not among this administrator's cities, so the row gives it as a number. The short
    // timeout lets `toPass` move on to the next jump of the clock quickly.
    await expect(accountRow(page, "Лидия Нестерова")).toContainText("Других городов: 1", { timeout: 2000 });
  }).toPass();
});

test("the list recovers from a failed read, and Back under its dialog leaves a usable page", async ({ app }) => {
  const page = await app.open("owner", { route: "summary" });
  // Set before the settings are opened, so that the first read of the list already fails.
  const down = app.switches.refuse({ path: "/api/admin/staff-credentials" }, 500);
  await page.locator(".nav-item[data-route=settings]").click();
  await openSettingsTab(page, ACCESS_TAB);
  const retry = page.locator("#accessProblem").getByRole("button", { name: "Повторить" });
  // The live refresh would retry by itself; it rests while a field has the focus.
  await page.getByLabel("Найти аккаунт").fill("селезнева");
  await expect(retry).toBeVisible();
  down.off();
  await retry.click();
  await expect(page.locator(".access-row strong")).toHaveText(["Оксана Селезнёва"]);

  await editAccess(page, "Оксана Селезнёва");
  await page.goBack();
  // A click waits until the element can receive it, so a dialog or backdrop left behind by Back
  // would make this step fail.
  await page.locator(".nav-item[data-route=tasks]").click();
  await expect(page.locator("#routeTitle")).toHaveText("Задачи");
});

test("a link from another screen opens a city's people at the person it names", async ({ app }) => {
  const open = (page: Page, intent = {}, city = "zarechye") =>
    page.evaluate(([code, asked]) => Reflect.get(window, "openTeamAccessCity")(code, asked), [city, intent]);
  const page = await app.open("owner", { route: "today" });
  expect(await open(page, { personPrincipal: `a:${app.account("regional").accountId}` })).toBe(true);
  await expect(page.locator(".access-row strong")).toHaveText([
    "Виктор Лерант",
    "Роман Юрьев",
    "Глеб Зорвика",
    "Павел Демидов",
  ]);
  // The list holds everyone in the city; the person named in the intent is marked by the focus,
  // not by a filter.
  await expect(accountRow(page, "Роман Юрьев")).toBeFocused();
  await expect(page.locator("#citySwitcherLabel")).toHaveText("Заречье");
  expect(await open(page, { section: "hiring" }, "primorsk")).toBe(true);
  await expect(page.locator(".access-row strong")).toHaveText(["Лидия Нестерова"]);

  const regional = await app.open("regional", { route: "today" });
  // The regional login has the access tab, but this call is still turned down: it returns false
  // and a message says why.
  expect(await open(regional)).toBe(false);
  await saw(regional, "Этот раздел недоступен в текущем режиме доступа");
});

test("a newcomer is only invited to the tour, walks it by keys and is not asked again", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  const card = page.locator(".tour-card");
  await expect(page.locator("#tourInvitation")).toBeVisible();
  await expect(card).toHaveCount(0);
  await page.getByRole("button", { name: "Пройти тур по CRM" }).click();
  await expect(card.locator("[data-tour-track]")).toHaveText(["Где что находится", "Рабочий день"]);
  await card.getByRole("button", { name: "Рабочий день" }).click();
  await expect(page).toHaveURL(/#today$/);
  // One Enter per step; the fifth, on «Готово», closes the card.
  for (const title of ["Цифры дня", "Выходы", "Сохранение", "Чеки за день", "Готово"]) {
    await expect(card.getByRole("heading")).toHaveText(title);
    // Ratio 1 requires the whole card on screen, not just a part of it.
    await expect(card).toBeInViewport({ ratio: 1 });
    await page.keyboard.press("Enter");
  }
  await expect(card).toHaveCount(0);

  await page.reload();
  await app.booted(page);
  // Gives a delayed invitation time to appear; without the jump the check could pass just because
  // it came too early.
  await app.fastForward(1000);
  await expect(page.locator("#tourInvitation")).toBeHidden();
});

test("the administrators' track opens its tab, and Escape ends it", async ({ app }) => {
  const page = await app.open("admin", { route: "settings" });
  // Starts from another tab, so that the row checked below can only be visible if the track itself
  // opened the access tab.
  await openSettingsTab(page, "Оформление");
  await page.locator("#lookTourBtn").click();
  await page.locator(".tour-card").getByRole("button", { name: ACCESS_TAB }).click();
  await expect(accountRow(page, "Ольга Громова")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.locator(".tour-card, .tour-ring")).toHaveCount(0);
});

test("a pasted picture becomes the pending photo", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  // `evaluate` does not wait for the screen, and a paste sent before the form is there might find
  // nobody to take it.
  await expect(page.locator("#profileForm")).toBeVisible();
  await page.evaluate(async () => {
    const clipboardData = new DataTransfer();
    const picture = await (await fetch("/assets/img/logo-192.png")).blob();
    clipboardData.items.add(new File([picture], "image.png", { type: "image/png" }));
    // The event bubbles, so a listener on `document` or `window` gets it as well as one on the
    // body.
    document.body.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect(page.locator("#avatarPreview img")).toHaveJSProperty("naturalWidth", 256);
});

test("help mode is one switch in two places and outlives a reload", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  await openSettingsTab(page, "Оформление");
  await page.locator("#profileButton").click();
  await page.locator("#helpToggle").click();
  await saw(page, "Подсказки появятся на аналитических экранах — нажми на ⓘ");
  await page.reload();
  // Switched on in the profile menu and read here from the settings, so the two controls share one
  // stored value.
  await expect(page.locator("#lookHelpMode")).toBeChecked();
  await page.locator("#lookHelpMode").uncheck();
  // The way back is checked in the other direction: switched off in the settings and read from the
  // menu's button.
  await expect(page.locator("#helpToggle")).toHaveAttribute("aria-pressed", "false");
  await expect(page.locator("body")).not.toHaveClass(/help-mode/);
});
