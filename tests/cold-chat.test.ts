// «Чаты без связи», where neither the server nor a saved shell is there.
import type { Page } from "@playwright/test";
import type { ChatMessagesReply, ChatPeopleReply } from "../contracts/chat";
import { type App, expect, test } from "./support/app";
import { button } from "./support/business-day";
import { SLOW, startCold } from "./support/cold-start";

/**
 * The colon becomes %3A in the address below. That address serves for reading, for finding the
 * saved copy and for dropping a reply, so its spelling has to agree in all three.
 */
const TEAM = "team:severogorsk";
const MESSAGES = `/api/team-chat/rooms/${encodeURIComponent(TEAM)}/messages`;

/** As after a sign-out and the next person's sign-in on the same device, but before this page has heard of it. */
async function changeSession(app: App, page: Page, login: string): Promise<void> {
  // Signs the other person in on a separate device and copies the cookies over, replacing those of
  // the same name. The page isn't reloaded, so it still holds the former person's state while its
  // requests already go out as the new one.
  const other = await app.device(login);
  await page.context().addCookies(await other.context().cookies());
  await other.context().close();
}

/**
 * Asks the server as the manager, whoever holds the device. Repeats are kept, so a text that was
 * stored twice gives two entries, and the author's name shows under whom it went.
 */
async function sentTexts(app: App, texts: readonly string[]): Promise<string[]> {
  const { items } = (await app.api("manager").get<ChatMessagesReply>(`${MESSAGES}?limit=50`)).body;
  return items.filter(({ body }) => texts.includes(body)).map(({ body, author }) => `${author.name}: ${body}`);
}

/**
 * Dispatches the event directly, without Playwright's wait for the tab to be visible and
 * uncovered.
 */
const openChats = (page: Page) => page.locator('#portalTabs [data-portal-tab="chats"]').dispatchEvent("click");

const COLD_TEXTS = ["Буду через час", "Только своим"];

test("a photographer's texts wait on the device, arrive once after a lost reply, and never under somebody else", async ({
  app,
}) => {
  test.slow();
  const { items } = (await app.api("photographer").get<ChatPeopleReply>("/api/team-chat/people")).body;
  // Anyone but Anna will do: the direct chat gives the offline list a second room to switch to.
  const colleague = items.find(({ name }) => name !== "Анна Ветрова");
  await app.api("photographer").post("/api/team-chat/direct", { peerId: colleague?.id });
  const page = await app.open("photographer", { phone: true });
  await openChats(page);
  await page.getByText("Северогорск · команда").first().click();
  const saved = (address: string) => TarkelOfflineReads?.getSaved(address);
  // The outage may start only after these messages are saved on the device, as the offline chat is
  // later expected to show one of them.
  await expect.poll(() => page.evaluate(saved, `${MESSAGES}?limit=50`), SLOW).toBeTruthy();

  await expect
    .poll(() => page.evaluate(async () => (await TarkelPWA?.savedOwn("galleries"))?.savedAt), SLOW)
    .toBeTruthy();

  const outage = await startCold(app, page);
  // Visits two other workspaces and comes back, which has to leave the remaining buttons usable.
  for (const name of ["Профиль без связи", "Фото клиенту без связи"]) {
    await button(page, name).click();
    await page.getByRole("main", { name }).getByRole("button", { name: "Вернуться" }).click();
  }
  await button(page, "Чаты без связи").click();
  const chats = page.getByRole("main", { name: "Чаты без связи" });
  const rooms = chats.getByRole("combobox", { name: "Переписка" });
  const text = chats.getByLabel("Сообщение");
  const queue = chats.getByRole("button", { name: "Сохранить в очередь" });
  await expect(chats).toContainText("Отлично! Нужен второй фотограф?");
  await text.fill(COLD_TEXTS[0] ?? "");
  await rooms.selectOption(colleague?.name ?? "");
  // A draft belongs to its room: it is gone in the colleague's chat. Back in the team's room it is
  // queued without being typed again, so it must have returned.
  await expect(text).toHaveValue("");
  await rooms.selectOption("Северогорск · команда");
  await queue.click();
  await expect(chats).toContainText("Сообщение сохранено на телефоне");
  await expect(chats.locator(".queue-card")).toContainText("Сохранено на устройстве · ");

  // The server stores the message but the answer is lost once, so the device has to send it again.
  // One entry in the list below shows that the repeat was recognised.
  app.switches.dropReply({ method: "POST", path: MESSAGES, times: 1 });
  outage.off();
  await app.fastForward(20_000);
  await expect(chats.locator(".queue-card")).toHaveCount(0, SLOW);
  expect(await sentTexts(app, COLD_TEXTS)).toEqual(["Анна Ветрова: Буду через час"]);

  const secondOutage = app.switches.cut({ path: /^\/api\// });
  await text.fill(COLD_TEXTS[1] ?? "");
  await queue.click();
  await expect(chats.locator(".queue-card")).toContainText("Только своим");
  // Left unsent on purpose: the queued text and this draft both have to outlive the change of
  // person.
  await text.fill("Недописанное");
  await changeSession(app, page, "photographer2");
  secondOutage.off();
  await app.fastForward(20_000);
  // The workspace has to close by itself once the server is back and answers for somebody else.
  await expect(chats).toHaveCount(0, SLOW);
  await page.reload();
  await app.booted(page);
  await openChats(page);
  await expect(page.getByText("Анна: Буду через час")).toBeVisible();
  // "Только своим" is still missing here; it must not go out under the second photographer's name.
  expect(await sentTexts(app, COLD_TEXTS)).toEqual(["Анна Ветрова: Буду через час"]);

  await changeSession(app, page, "photographer");
  await page.reload();
  await app.booted(page);
  // Anna's return releases the waiting text, in its place after the first and still just once.
  await expect
    .poll(() => sentTexts(app, COLD_TEXTS), SLOW)
    .toEqual(["Анна Ветрова: Буду через час", "Анна Ветрова: Только своим"]);
  // Searches the whole storage as one string, so the test doesn't depend on the key that holds the
  // draft.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).toContain("Недописанное");
});
