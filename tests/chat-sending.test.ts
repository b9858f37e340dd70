/*
 * Writes three messages and an unfinished fourth without a network, kills the browser and starts
 * it again on the same profile. Two tabs then find the same saved messages, which have to arrive
 * in their order and once each, while the unfinished text is back in the field of both. The
 * server's list and the number of requests decide the outcome.
 */
import type { Page } from "@playwright/test";
import type { ChatMessagesReply } from "../contracts/chat";
import { type App, expect, test } from "./support/app";
import { kill, startOnDisk } from "./support/killed-browser";

const ROOM = "team:severogorsk";
const TEXTS = ["Первое", "Второе", "Третье"];

async function sentTexts(app: App): Promise<string[]> {
  const path = `/api/team-chat/rooms/${encodeURIComponent(ROOM)}/messages?limit=50`;
  const { items } = (await app.api("manager").get<ChatMessagesReply>(path)).body;
  // Leaves out the room's other messages but keeps repeats, so a text stored twice would make the
  // list longer than TEXTS.
  return items.map(({ body }) => body).filter((body) => TEXTS.includes(body));
}

async function openRoom(page: Page): Promise<void> {
  await page.locator(`[data-chat-room="${ROOM}"]`).click();
  await expect(page.getByRole("textbox", { name: "Сообщение" })).toBeVisible();
}

/** Runs in the page. */
function databaseTexts(): Promise<string> {
  return new Promise((resolve) => {
    const opening = indexedDB.open("tarkel-durable-records-v1");
    opening.onsuccess = () => {
      const all = opening.result.transaction("records").objectStore("records").getAll();
      all.onsuccess = () => resolve(JSON.stringify(all.result));
    };
  });
}

test("messages written without a network outlive a killed browser and arrive once, with two tabs open", async ({
  app,
}, info) => {
  const profile = info.outputPath("profile");
  const killed = await startOnDisk(app, profile, "chats");
  await openRoom(killed);
  await killed.context().setOffline(true);
  await expect(killed.getByText("Нет сети").first()).toBeVisible();
  const field = killed.getByRole("textbox", { name: "Сообщение" });
  for (const text of TEXTS) {
    await field.fill(text);
    await field.press("Enter");
    // Each text has to be seen waiting before the next is typed, which keeps the order that is
    // compared at the end.
    await expect(killed.locator(".tq-waiting").last()).toContainText(text);
  }
  await field.fill("Не дописано");
  // Only in the device's database is a text safe from a kill.
  await expect.poll(() => killed.evaluate(databaseTexts)).toContain("Не дописано");
  await kill(killed.context());

  // Slow enough for the second tab to find them on their way.
  const delay = app.switches.delay({ method: "POST", path: /\/messages$/ }, 700);
  const page = await startOnDisk(app, profile, "chats");
  try {
    const second = await page.context().newPage();
    await second.goto("/#chats");
    await openRoom(page);
    await openRoom(second);
    for (const tab of [page, second]) {
      await expect(tab.locator(".tq-feed")).toContainText("Третье");
      await expect(tab.locator(".tq-waiting")).toHaveCount(0);
      await expect(tab.getByRole("textbox", { name: "Сообщение" })).toHaveValue("Не дописано");
    }
    expect(await sentTexts(app)).toEqual(TEXTS);
    // Three texts, three requests. A repeat that the server recognised and dropped would not show
    // in the list above, only in this count.
    expect(delay.hits).toBe(TEXTS.length);
  } finally {
    await page.context().close();
  }
});
