/*
 * Checks that a chat message, once edited or deleted, also disappears from what other devices have
 * saved. Two readers open the room until the text is found in their browser storage, and then the
 * author changes the message through the API. One reader stays in the app on another screen and is
 * checked after each change; the other has left the app and is checked only when it returns after
 * both.
 */
import type { Page } from "@playwright/test";
import type { ChatMessagesReply } from "../contracts/chat";
import { type App, expect, test } from "./support/app";
import { SLOW } from "./support/cold-start";

const MESSAGES = `/api/team-chat/rooms/${encodeURIComponent("team:severogorsk")}/messages`;

/** Looks through everything that the device keeps, wherever the app has put it. */
function holds(page: Page, text: string): Promise<boolean> {
  return page.evaluate(async (sought) => {
    const kept: unknown[] = [Object.values(localStorage), Object.values(sessionStorage)];
    for (const { name = "" } of await indexedDB.databases()) {
      const opening = indexedDB.open(name);
      await new Promise((resolve) => opening.addEventListener("success", resolve));
      const stores = [...opening.result.objectStoreNames];
      for (const store of stores) {
        const reading = opening.result.transaction(store).objectStore(store).getAll();
        await new Promise((resolve) => reading.addEventListener("success", resolve));
        kept.push(reading.result);
      }
      // A connection left open would hold up the app if it wanted to upgrade or delete this
      // database.
      opening.result.close();
    }
    return JSON.stringify(kept).includes(sought);
  }, text);
}

async function readRoom(app: App, login: string, text: string): Promise<Page> {
  const page = await app.open(login, { route: "chats" });
  await page.locator("[data-chat-room]", { hasText: "Северогорск · команда" }).first().click();
  await expect.poll(() => holds(page, text), SLOW).toBe(true);
  return page;
}

test("what was changed or taken back leaves every other device, also one that was off then", async ({ app }) => {
  test.slow();
  const author = app.api("photographer");
  await author.post(MESSAGES, { body: "Пароль от сейфа 4711", clientKey: "secret-key-1" });
  const { items } = (await author.get<ChatMessagesReply>(`${MESSAGES}?limit=50`)).body;
  const message = `/api/team-chat/messages/${items.at(-1)?.id}`;
  const working = await readRoom(app, "manager", "4711");
  // Only the hash changes, so the app goes on running, but the room is no longer on the screen
  // when the edit comes.
  await working.evaluate("location.hash = 'summary'");
  const off = await readRoom(app, "owner", "4711");
  // This unloads the app while its storage stays in the browser context, so the old text is still
  // on the device at the return.
  await off.goto("about:blank");

  await author.post(`${message}/edit`, { body: "Пароль у Ольги" });
  await app.fastForward(20_000);
  await expect.poll(() => holds(working, "4711"), SLOW).toBe(false);
  // The room that was read last can still be read without a network.
  await expect
    .poll(async () => {
      await app.fastForward(10_000);
      return holds(working, "Пароль у Ольги");
    }, SLOW)
    .toBe(true);

  await author.post(`${message}/delete`, {});
  await app.fastForward(20_000);
  await expect.poll(() => holds(working, "Пароль у Ольги"), SLOW).toBe(false);
  await off.goto("/#summary");
  await app.booted(off);
  await expect.poll(() => holds(off, "4711"), SLOW).toBe(false);
});
