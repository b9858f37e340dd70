/*
 * Drives the offline chat workspace in a real browser, from the online room to the queue and back.
 * Each test starts with `openOffline`, which first lets the online chat leave its saved rooms on
 * the device and only then cuts the network. The tests then watch the field, the status line,
 * local storage and, for sending, what reached the server.
 */
import { expect, test, vi } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import { DAY_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { find, messagesOf, openTeamRoom, TEAM } from "../chat.fixture";
import { DRAFT_PREFIX } from "./draft";

/**
 * The default wait is too short for steps that hang on the workspace's own look every five
 * seconds.
 */
const patience = { timeout: 20_000 };

const field = () => find<HTMLTextAreaElement>("#coldChatText");
const said = () => document.getElementById("coldChatStatus")?.textContent;
const send = () => screen.getByRole("button", { name: "Сохранить в очередь" }).click();
const isOpen = () => document.getElementById("chatOfflineWorkspace") !== null;

async function enterRoom(id: string): Promise<void> {
  await screen.getByRole("combobox", { name: "Переписка" }).selectOptions(id);
}

async function openOffline(login = "photographer") {
  const mounted = await openTeamRoom(login);
  await globalThis.TarkelPWA?.rememberActor();
  const { profile } = mounted.chat.host.state;
  // The workspace opens only over a saved catalogue, so going offline before this wait ends would
  // make `hasOpened` a matter of timing.
  await vi.waitUntil(() => profile && globalThis.TarkelOfflineReads?.getChatCatalog(profile), patience);
  mounted.setOnline(false);
  return { ...mounted, hasOpened: await globals.openChatOffline?.() };
}

test("each room keeps its draft; a text that the device refused keeps its key, and goes out once", async () => {
  const { server, hasOpened, setOnline } = await openOffline();
  // The second call finds the workspace already open and answers false.
  expect([hasOpened, await globals.openChatOffline?.()]).toEqual([true, false]);
  await enterRoom(TEAM);
  await userEvent.fill(field(), "Иду к фонтану");
  await enterRoom("group:1");
  expect(field().value).toBe("");
  await enterRoom(TEAM);
  expect(field().value).toBe("Иду к фонтану");

  // The replacement serves one call only, so the call inside it reaches the real function. The
  // text does get queued, yet the form hears of a failure and must try again under the same key.
  const refusal = vi.spyOn(globals, "queueOfflineText").mockImplementationOnce(async (text) => {
    await globals.queueOfflineText(text);
    throw new Error("Память занята");
  });
  await send();
  await expect.poll(said).toBe("Память занята");
  expect(field().value).toBe("Иду к фонтану");
  await send();
  await expect.poll(said).toBe("Сообщение сохранено на телефоне");
  refusal.mockRestore();
  const cards = [...document.querySelectorAll("#chatOfflineWorkspace .queue-card")];
  // Two attempts leave one card, since the second was queued under the key of the first.
  expect(cards.map((card) => card.checkVisibility())).toEqual([true]);

  setOnline(true);
  await vi.waitFor(async () => {
    const texts = (await messagesOf(server)).map(({ body }) => body);
    expect(texts.filter((text) => text === "Иду к фонтану")).toHaveLength(1);
  });
});

test("what another tab has typed for the room is shown, and never replaced by a field that nobody touched here", async () => {
  await openOffline();
  await enterRoom(TEAM);
  await userEvent.fill(field(), "Иду");
  const key = Object.keys(localStorage).find((name) => name.startsWith(DRAFT_PREFIX) && name.endsWith("severogorsk"));
  const typeElsewhere = (text: string) => {
    const kept = JSON.parse(localStorage.getItem(key ?? "") ?? "");
    // A write from the same tab fires no storage event, which is why the test dispatches one
    // itself further down.
    localStorage.setItem(key ?? "", JSON.stringify({ ...kept, body: text }));
  };
  await enterRoom("group:1");
  await enterRoom(TEAM);
  // The field was only restored, not typed in, so leaving the room must not write the older «Иду»
  // over this.
  typeElsewhere("Иду к фонтану");
  await enterRoom("group:1");
  await enterRoom(TEAM);
  expect(field().value).toBe("Иду к фонтану");
  typeElsewhere("Иду к причалу");
  dispatchEvent(new StorageEvent("storage", { key }));
  expect(field().value).toBe("Иду к причалу");

  await userEvent.clear(field());
  await send();
  await expect.poll(said).toBe("Напиши сообщение");
});

test("a phone without room for a draft still lets its person go", async () => {
  await openOffline();
  const { setItem } = Storage.prototype;
  // Only draft keys are refused. Everything else goes to the real method, which was taken aside
  // before the spy replaced it.
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    if (key.startsWith(DRAFT_PREFIX)) throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, text);
  });
  await userEvent.fill(field(), "Иду к фонтану");
  await expect.poll(said).toContain("Текст остаётся в поле");
  await screen.getByRole("button", { name: "Вернуться" }).click();
  // The draft could not be kept, so leaving asks first, and this answer gives the text up.
  await screen.getByRole("button", { name: "Да", exact: true }).click();
  await expect.poll(isOpen).toBe(false);
});

test("after a day it closes and opens no more, but what was typed stays", async () => {
  await openOffline();
  await userEvent.fill(field(), "Вчерашнее");
  // Without fake timers this moves only the date, so intervals still run in real time and the next
  // look finds the catalogue too old.
  vi.setSystemTime(Date.now() + DAY_MS + 1);
  await expect.poll(isOpen, patience).toBe(false);
  expect(await globals.openChatOffline?.()).toBe(false);
  expect(JSON.stringify(localStorage)).toContain("Вчерашнее");
});

test("an observer writes nothing here", async () => {
  // `openOffline` has already waited for a saved catalogue, so the refusal is not for want of one.
  expect((await openOffline("observer")).hasOpened).toBe(false);
});
