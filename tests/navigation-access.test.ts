/*
 * Opens the app under one login after another and checks which screens that login can reach by tab
 * bar, by sidebar and by a typed hash, then that a person's choices about the sidebar, the theme
 * and notes belong to the account and not to the device. The menu is read as a list of routes,
 * which the tests compare in part, as a whole or joined into a string. Tests with two devices open
 * the same login twice, and wait until the first one's write is answered or stands in the
 * account's preferences before they rely on it.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

/**
 * Only these routes are compared per role, so a new entry outside the list leaves the table below
 * as it is. "goals" is in none of its rows, and a menu that shows it fails.
 */
const GUARDED = ["dir", "regional", "approvals", "recruiting", "history", "integrity", "goals"];

/**
 * Reads what is visible at this moment and does not wait, so a caller polls wherever the menu may
 * still be changing. A link without a route gives an empty string and keeps its place in the list.
 */
function menuRoutes(page: Page): Promise<string[]> {
  return page.locator(".nav-item:visible").evaluateAll((links) => links.map((link) => link.dataset.route ?? ""));
}

// The entries stand in the order of the menu, since they are compared as a list and not as a set.
for (const [login, entries, tabs] of [
  ["manager", ["history"], ["День", "Смены", "Задачи", "Ещё"]],
  ["admin", ["history", "integrity"], ["День", "Задачи", "Сводные", "Ещё"]],
  ["regional", ["regional", "recruiting", "history", "integrity"], ["Регион", "Задачи", "Смены", "Ещё"]],
  ["observer", ["dir", "regional", "approvals", "history", "integrity"], ["Главная", "Дир", "Одобрения", "Ещё"]],
  [
    "owner",
    ["dir", "regional", "approvals", "recruiting", "history", "integrity"],
    ["Главная", "Дир", "Одобрения", "Ещё"],
  ],
] as const) {
  test(`${login} gets the role's tab bar, and «Ещё» opens the role's menu`, async ({ app }) => {
    const page = await app.open(login, { phone: true, route: "tasks" });
    await expect(page.locator(".tabbar-item")).toHaveText([...tabs]);
    await page.getByRole("link", { name: "Ещё" }).tap();
    await expect(page.locator(".sidebar")).toBeVisible();
    // The menu opens in place: the hash is still the one that the page was opened with.
    await expect(page).toHaveURL(/#tasks$/);
    const guarded = async () => (await menuRoutes(page)).filter((route) => GUARDED.includes(route));
    await expect.poll(guarded).toEqual(entries);

    await page.locator(".nav-item[data-route=team]").tap();
    await expect(page.locator("#teamPage")).toBeVisible();
    await expect(page.locator(".sidebar")).toBeHidden();
  });
}

test("a link to a screen that is not the manager's opens the summary", async ({ app }) => {
  const page = await app.open("manager", { route: "dir" });
  await expect(page).toHaveURL(/#summary$/);
  await page.getByRole("link", { name: "Задачи" }).click();
  await expect(page.locator("#routeTitle")).toHaveText("Задачи");
  // Where only the hash differs, the browser keeps the document, so here the running app has to
  // turn the route away, not its start.
  await page.goto("/#approvals");
  await expect(page).toHaveURL(/#summary$/);
  await expect(page.locator("#routeEyebrow")).toHaveText("Обзор региона");
  await expect(page.locator(".nav-item.active")).toHaveText("Сводные");
  await expect(page.getByText("Дирекция", { exact: true })).toBeHidden();
});

test("the sidebar follows its owner to a second device, and an observer has no «+»", async ({ app }) => {
  const page = await app.open("manager", { route: "tasks" });
  const choose = async (route: string, action: string) => {
    await page.locator(`.nav-item[data-route=${route}]`).hover();
    await page.locator(`[data-nav-item-control=${route}]`).click();
    await page.getByRole("menuitem", { name: action }).click();
  };
  await choose("chats", "Поднять выше");
  await choose("payroll", "Скрыть пункт");
  await choose("finance", "Все настройки");
  await expect(page.getByRole("checkbox", { name: "Главная" })).toBeDisabled();
  await page.getByText("При наведении").click();
  // The wait begins before the press, since a reply that came earlier would be missed. Moving and
  // hiding may write too, hence the look into the body; a request without one counts as no match.
  const stored = page.waitForResponse((reply) => reply.request().postData()?.includes("auto") === true);
  await page.getByRole("button", { name: "Готово" }).click();
  await stored;

  const second = await app.open("manager", { route: "tasks" });
  const routes = async () => (await menuRoutes(second)).join(" ");
  // A joined string checks the neighbours alone: "chats" now stands right behind "shifts",
  // whatever the rest of the menu holds.
  await expect.poll(routes).toContain("shifts chats tasks duels");
  expect(await routes()).not.toContain("payroll");
  const sidebar = second.locator(".sidebar");
  const widths = async () => [(await sidebar.boundingBox())?.width, (await second.locator("main").boundingBox())?.x];
  // The pointer must be off the sidebar, or it would be measured in its unfolded state.
  await second.mouse.move(700, 400);
  await expect.poll(widths).toEqual([60, 60]);
  await sidebar.hover();
  // The sidebar grows from 60 to 232 pixels while the left edge of the main part stays at 60, so
  // it lies over the screen and pushes nothing aside.
  await expect.poll(widths).toEqual([232, 60]);

  const observer = await app.open("observer", { route: "tasks" });
  await expect(observer.locator("#contextFab")).toBeHidden();
});

test("the open screen's entry is in sight in the sidebar", async ({ app }) => {
  const page = await app.open("owner", { route: "documents" });
  // The window is low on purpose: the entries must not all fit, or "home" would be in sight
  // without any scrolling.
  await page.setViewportSize({ width: 1280, height: 600 });
  const entry = (route: string) => page.locator(`.nav-item[data-route=${route}]`);
  await expect(entry("documents")).toBeInViewport({ ratio: 1 });
  await expect(entry("home")).not.toBeInViewport();
  await page.goto("/#home");
  await expect(entry("home")).toBeInViewport({ ratio: 1 });
});

test("a recruiter stays within hiring", async ({ app }) => {
  const page = await app.open("recruiter", { route: "today" });
  await expect(page).toHaveURL(/#recruiting$/);
  await expect.poll(() => menuRoutes(page)).toEqual(["recruiting", "interviews", "leads"]);
  await page.locator(".nav-item[data-route=leads]").click();
  await expect(page.locator(".nav-item.active")).toHaveText("Лиды");
  await page.locator("#profileButton").click();
  await expect(page.getByRole("menuitem")).toHaveText(["Сменить пароль", "Выйти из всех аккаунтов"]);

  await page.setViewportSize({ width: 390, height: 844 });
  await expect(page.locator(".tabbar-item:visible")).toHaveText(["Города", "Найм", "Лиды"]);
});

test("a photographer sees the cabinet and nothing of the manager's shell", async ({ app }) => {
  const page = await app.open("photographer", { phone: true, route: "today" });
  await expect(page.locator("#portalRoot")).toBeVisible();
  await expect(page.locator(".app-shell")).toBeHidden();
  // An empty list means something only because the cabinet is already on the screen by now.
  expect(app.switches.requests({ path: /^\/api\/work-day/ })).toEqual([]);
});

test("the theme and the narrow sidebar follow the person to another device", async ({ app }) => {
  const page = await app.open("manager");
  // The two lookaheads want both words in one body, in either order. A write that knows of the
  // narrow sidebar alone does not end the wait.
  const saved = page.waitForResponse(
    (reply) =>
      reply.url().endsWith("/api/user-prefs") && /^(?=.*compact)(?=.*light)/.test(reply.request().postData() ?? ""),
  );
  await page.getByRole("button", { name: "Свернуть панель" }).click();
  await page.getByRole("button", { name: "Светлая тема" }).click();
  await saved;

  const other = await app.open("manager");
  await expect(other.locator("body")).toHaveCSS("background-color", "rgb(244, 245, 247)");
  await expect(other.locator(".sidebar")).toHaveCSS("width", "60px");
});

test("what one device notes or folds takes nothing away that the same person has written on the other", async ({
  app,
}) => {
  // Both pages are open before anything is written, so the second one starts without the note.
  const [laptop, other] = [
    await app.open("manager", { route: "finance" }),
    await app.open("manager", { route: "finance" }),
  ];
  const noteOf = (page: Page) => page.locator("[data-note-key^='tq:finnote:']");
  const kept = () => JSON.stringify(app.account("manager").prefs);
  await noteOf(laptop).fill("Сдать кассу");
  await expect.poll(kept).toContain("Сдать кассу");

  // The second device now writes a preference of its own. If it sent back all that it had loaded
  // at its start, the note would be lost here.
  await other.getByRole("button", { name: "Свернуть панель" }).click();
  await expect.poll(kept).toContain("compact");
  expect(kept()).toContain("Сдать кассу");

  await noteOf(other).fill("Позвонить");
  // The field was filled with one line, and the laptop's line comes back beneath it: both texts
  // are kept, the newer one first.
  await expect(noteOf(other)).toHaveValue("Позвонить\nСдать кассу");
  // The preferences are searched as JSON, where a line break is written as a backslash and an n;
  // the raw string spells just that.
  await expect.poll(kept).toContain(String.raw`Позвонить\nСдать кассу`);
});

test("on a tablet the sidebar opens over the screen and closes with the choice", async ({ app }) => {
  const page = await app.open("manager");
  await page.setViewportSize({ width: 900, height: 1100 });
  await page.getByRole("button", { name: "Развернуть панель" }).click();
  await expect(page.locator(".sidebar")).toHaveCSS("width", "232px");
  // The top bar still begins at 60 while the sidebar is 232 wide, so the screen has not moved.
  expect((await page.locator(".topbar").boundingBox())?.x).toBe(60);
  await page.getByRole("link", { name: "Задачи" }).click();
  await expect(page.locator(".sidebar")).toHaveCSS("width", "60px");
});
