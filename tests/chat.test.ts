/*
 * Drives the team chat in real browser pages, with a second person writing where a message has to
 * arrive from outside. The `app` fixture opens signed-in pages, moves their clock and records
 * their requests. The helpers above the tests find a room, read an unread badge and send a text.
 * Several steps rest on earlier ones: a place, scroll offset or draft is noted first and compared
 * after the chat has moved between dock, page and dialog.
 */
import { expect, type Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { test } from "./support/app";
import { saw } from "./support/messages";

/**
 * `hasText` matches part of the text, so "команда" finds "Северогорск · команда"; `.first()` keeps
 * a click from failing when several rooms match.
 */
const room = (page: Page, title: string) => page.locator("[data-chat-room]", { hasText: title }).first();
const unread = (page: Page, place: string) => page.locator(`${place} [data-chat-unread]`).first();

/**
 * Returns once the feed shows the text, so callers may act on the message at once. The check takes
 * any occurrence, so a text already in the feed would pass before the new one lands.
 */
async function say(page: Page, text: string): Promise<void> {
  await page.locator(".tq-composer textarea").first().fill(text);
  // On a phone Enter begins a new line.
  await page.locator(".tq-composer [aria-label^='Отправить']").click();
  await expect(page.locator(".tq-feed")).toContainText(text);
}

test("a message pops up on any screen and opens there, in the dock", async ({ app }) => {
  const manager = await app.open("manager", { route: "summary" });
  // What was written before the first look is no news.
  const looks = () => app.switches.requests({ path: "/api/team-chat/events", login: "manager" }).length;
  // This counts requests, not replies; Anna is opened after the first one is recorded.
  await expect.poll(looks).toBeGreaterThan(0);
  const anna = await app.open("photographer", { phone: true });
  // A string is evaluated in the page's own global scope, so the type checker doesn't see
  // `setPortalTab`.
  await anna.evaluate("setPortalTab('chats')");
  await room(anna, "команда").click();
  await say(anna, "Нужна вспышка");

  await app.fastForward(10_000);
  const popup = manager.locator(".tq-chat-popup");
  await expect(popup).toContainText("Нужна вспышка");
  // Both are counted anew with the message, one after the other.
  const counts = () =>
    Promise.all(["#teamChatDockLauncher", "#sidebar"].map((place) => unread(manager, place).textContent()));
  // Equal badge texts collapse in the set: "3" and "3" give size 1, "3" and "2" give 2 and another
  // try. Which number it is stays unchecked.
  await expect.poll(async () => new Set(await counts()).size).toBe(1);

  await popup.getByRole("button", { name: /Открыть чат/ }).click();
  const dock = manager.getByRole("dialog", { name: "Мини-чат" });
  await expect(dock.locator(".tq-feed")).toContainText("Нужна вспышка");
  // Count 0 asks that the popup has left the document, not that it is merely hidden.
  await expect(popup).toHaveCount(0);

  // The same chat goes along to its page, and comes back.
  await dock.locator("textarea").first().fill("Сейчас при");
  await dock.getByRole("button", { name: "Развернуть" }).click();
  // This is another textarea than the one filled above, so the unsent draft itself has to travel.
  await expect(manager.locator("#teamChatRoot textarea").first()).toHaveValue("Сейчас при");
  await expect(dock).toBeHidden();
  await expect(manager.locator("#teamChatDockLauncher")).toBeHidden();
  // Changing the hash moves to another screen without reloading the document.
  await manager.evaluate("location.hash = 'summary'");
  await expect(manager.locator("#teamChatDockLauncher")).toBeVisible();
});

test("an address opens its message once; one that names none says so", async ({ app }) => {
  const { body } = await app
    .api("manager")
    .get<{ items: { id: string; lastMessage: { id: number } }[] }>("/api/team-chat/rooms?includeMembers=0");
  const [first] = body.items;
  const page = await app.device("manager");
  // Room ids hold a colon, as in "team:severogorsk", hence the encoding.
  await page.goto(`/?chatRoom=${encodeURIComponent(first?.id ?? "")}&chatMessage=${first?.lastMessage.id}#chats`);
  await expect(page.locator(`[data-message-id="${first?.lastMessage.id}"]`)).toBeVisible();
  // With the query gone, a reload has no message left to open again.
  await expect.poll(() => new URL(page.url()).search).toBe("");

  // The query differs from the current address, so this is a full page load and not just a hash
  // change.
  await page.goto("/?chatRoom=x&chatMessage=0#chats");
  await saw(page, "Не удалось определить исходное сообщение");
  await expect.poll(() => new URL(page.url()).search).toBe("");
});

test("the dock goes into an open dialog with its place, and under one that was opened out of it", async ({ app }) => {
  const page = await app.open("manager", { route: "team" });
  const launcher = page.locator("#teamChatDockLauncher");
  // Taken before anything opens, as the reference for where the launcher has to be inside the
  // dialog.
  const place = await launcher.boundingBox();
  await launcher.click();
  await room(page, "команда").click();
  const feed = page.locator("#teamChatDock .tq-feed");
  await expect(feed).toContainText("На Причале пусто");
  // Returns the offset read back after the change, since the browser stops at the top: 1000
  // becomes 400, but 450 becomes 0. An element that is taken out and put in elsewhere normally
  // loses its scroll position.
  const scrolled = await feed.evaluate((element) => {
    element.scrollTop -= 600;
    return element.scrollTop;
  });

  await page.evaluate("openEmployeeDialog()");
  await expect(page.locator("dialog[open] > #teamChatDock")).toBeVisible();
  await expect.poll(() => feed.evaluate(({ scrollTop }) => scrollTop)).toBe(scrolled);
  // The shortcut folds the dock into its launcher here, and unfolds it again once the dialog is
  // closed.
  await page.keyboard.press("Alt+Shift+KeyM");
  await expect(page.locator("dialog[open] > #teamChatDockLauncher")).toBeVisible();
  // Where it was, and the dialog's cross is free.
  await expect.poll(() => launcher.boundingBox()).toEqual(place);
  // A dialog without a box gives 0, which fails the comparison below. With a launcher at 10 that
  // is 40 high, the dialog has to start below 50.
  const { y = 0 } = (await page.locator("#employeeDialog").boundingBox()) ?? {};
  expect(y).toBeGreaterThan((place?.y ?? 0) + (place?.height ?? 0));
  await page.locator("#employeeDialog").evaluate((dialog: HTMLDialogElement) => dialog.close());

  await page.keyboard.press("Alt+Shift+KeyM");
  // A locator is looked up again at each use, so this means whichever message is last at that
  // moment, also in the final check.
  const message = feed.locator("[data-message-id]").last();
  await message.hover();
  // The conversation has slid as it opened.
  await sleep(500);
  await message.getByRole("button", { name: "Действия с сообщением" }).click();
  await page.getByRole("menuitem", { name: "Создать задачу" }).click();
  const form = page.locator("#taskDialog");
  await expect(form).toBeVisible();
  // The form was called from the dock's own menu, so the dock stays a child of the body and isn't
  // moved into the dialog as before.
  await expect(page.locator("body > #teamChatDock")).toBeVisible();

  await form.locator("[data-tsk-asg-search]").click();
  await form.locator("[data-tsk-asg]").first().click();
  await form.locator("[data-rudate-for=taskDue]").fill("20.07.2026");
  await form.getByRole("button", { name: "Поручить" }).click();
  await expect(message.locator("[data-chat-task]")).toContainText("Новая");
});

test("on a phone the dock's own question stands over it, and its answer counts", async ({ app }) => {
  const page = await app.open("manager", { route: "summary", phone: true });
  await page.locator("#teamChatDockLauncher").tap();
  await room(page, "команда").tap();
  await say(page, "Удали меня");
  // On a phone a tap on the message brings up its menu; the desktop test needs a hover and a
  // button for that.
  await page.locator(".tq-message", { hasText: "Удали меня" }).last().tap();
  await page.getByRole("menuitem", { name: "Удалить" }).tap();
  // The menu item and the confirming button share a name, so the search is limited to the open
  // dialog.
  await page.locator("dialog[open]").getByRole("button", { name: "Удалить" }).tap();
  await expect(page.locator("#teamChatDock .tq-feed")).not.toContainText("Удали меня");
});
