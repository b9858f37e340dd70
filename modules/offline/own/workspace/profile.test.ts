/*
 * Drives the profile workspace in a real page against a test server: contacts are edited offline,
 * queued, and checked against what the server holds. A shared opening step waits for the saved
 * profile before it cuts the network. The tests change the server behind the page's back, spoil a
 * reply, fill the device or move the clock, and then look at the fields, the status line, the
 * waiting cards and the stored name. The thread through them is that each edit stands on known
 * contacts, and that a typed text survives refusals, conflicts and a closed page.
 */
import { expect, test, vi } from "vitest";
import { page as screen } from "vitest/browser";
import { DAY_MS } from "../../../../lib/durations";
import { globals } from "../../../../lib/globals";
import { find } from "../../../../page/page.fixture";
import { mountScreen } from "../../../../tests/support/mount-screen";
import { fillDevice } from "../../resources/resources.fixture";

const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();
/**
 * Looked up at each use, because closing and reopening the workspace builds a new field.
 */
const nameField = () => find<HTMLInputElement>("#ownOfflineWorkspace [name=full_name]");
const typeName = (text: string) => screen.getByLabelText("Фамилия и имя").fill(text);
const said = () => document.querySelector("#ownOfflineWorkspace .cold-status")?.textContent;
const waiting = () => document.querySelector("#ownOfflineWorkspace .cold-waiting")?.textContent;
const patience = { timeout: 20_000 };

async function openProfile() {
  const mounted = await mountScreen("offline.own-workspace", "photographer");
  const pwa = globalThis.TarkelPWA;
  if (!pwa) throw new Error("The page has no offline layer");
  await pwa.rememberActor();
  await vi.waitUntil(() => pwa.savedOwn("profile"), patience);
  mounted.setOnline(false);
  expect(await globals.openOwnOffline?.("profile")).toBe(true);
  const api = mounted.server.api("photographer");
  const stored = async () => (await api.get<{ employee: { full_name: string } }>("/api/my/profile")).body.employee;
  return { ...mounted, pwa, stored };
}

test("a refused name stays in its field; an edit that met others' contacts is compared, and then goes through", async () => {
  const { server, setOnline, stored } = await openProfile();
  // The workspace is already open, and a second one over it is refused.
  expect(await globals.openOwnOffline?.("profile")).toBe(false);
  await typeName("Анна");
  await press("Сохранить на телефоне");
  await expect.poll(said).toBe("Это действие нельзя безопасно сохранить офлайн");
  expect(nameField().value).toBe("Анна");

  // The extra spaces check that the queue keeps the name tidied: the waiting card is expected to
  // show "Анна Морская".
  await typeName("  Анна   Морская ");
  await press("Сохранить на телефоне");
  await expect.poll(said).toContain("Сохранено на телефоне");
  // A waiting edit also locks the form, so no second edit can be typed on contacts that are still
  // in question.
  await expect
    .poll(() => [waiting(), nameField().matches(":disabled")])
    .toEqual([expect.stringContaining("Анна Морская"), true]);
  // The server's contacts move on while the edit waits, so the edit stands on an outdated version
  // and meets a conflict when it is sent.
  await server.api("photographer").post("/api/my/profile", { full_name: "Анна Лесная", telegram: "@lesnaya" });

  setOnline(true);
  await screen.getByRole("button", { name: "Вернуть правку в черновик" }).click(patience);
  await expect.poll(() => [nameField().matches(":disabled"), nameField().value]).toEqual([false, "Анна Морская"]);
  await press("Сверить с сервером");
  await expect.poll(() => find("[data-own-compared]").textContent, patience).toContain("Анна Лесная");
  // Without this step the edit would still name the old contacts as its base. Applying swaps the
  // base and leaves the typed name alone.
  await press("Применить мой вариант к этой версии");
  await press("Сохранить на телефоне");
  await expect.poll(async () => (await stored()).full_name, patience).toBe("Анна Морская");
});

test("a reply that is none confirms no contacts, and leaves the kept copy", async () => {
  const { server, setOnline, pwa } = await openProfile();
  await typeName("Анна Морская");
  // The reply comes, but cannot be read as a profile. That has to count as no answer, not as empty
  // contacts.
  server.switches.garble({ path: "/api/my/profile" });
  setOnline(true);
  await press("Сверить с сервером");
  await expect.poll(said, patience).toBe("Текущая версия профиля не подтверждена");
  // The failed comparison must not have written over the device's copy, which still has the first
  // name.
  expect((await pwa.savedOwn("profile"))?.value.employee.full_name).toBe("Анна Ветрова");
});

test("what was typed is there again, for the same person and no longer than a day", async () => {
  const { pwa } = await openProfile();
  await typeName("Анна Новая");
  await press("Вернуться");
  await expect.poll(() => document.getElementById("ownOfflineWorkspace")).toBeNull();
  expect(await globals.openOwnOffline?.("profile")).toBe(true);
  expect(nameField().value).toBe("Анна Новая");
  // One millisecond past the day is enough for the copy to be out of date. The open page then
  // closes by itself, and a new one is refused.
  vi.setSystemTime(Date.now() + DAY_MS + 1);
  await expect.poll(() => document.getElementById("ownOfflineWorkspace"), patience).toBeNull();
  expect(await globals.openOwnOffline?.("profile")).toBe(false);
  // The draft row outlives the copy: it is out of reach while no workspace opens, but not deleted.
  expect(await pwa.snapshotRow(`own-draft|${pwa.ownScope()}|profile`)).toBeDefined();
});

test("an edit typed as soon as the one before has arrived stands on it", async () => {
  const { setOnline, stored } = await openProfile();
  await typeName("Анна Первая");
  await press("Сохранить на телефоне");
  await expect.poll(said).toContain("Сохранено на телефоне");
  setOnline(true);
  await expect.poll(async () => (await stored()).full_name, patience).toBe("Анна Первая");
  // Polled every millisecond to catch the form as soon as it unlocks, before the contacts have
  // been read again in the background.
  await expect.poll(() => nameField().matches(":disabled"), { ...patience, interval: 1 }).toBe(false);
  nameField().focus();
  // Focus, value and event come in one go, without a wait between them, so that no refresh can
  // slip in before the edit counts as typed.
  nameField().value = "Анна Вторая";
  nameField().dispatchEvent(new Event("input", { bubbles: true }));
  await press("Сохранить на телефоне");
  // The empty waiting text matters as much as the name: a second edit that still stood on the
  // contacts before the first would be left there as a conflict.
  await expect.poll(async () => [(await stored()).full_name, waiting()], patience).toEqual(["Анна Вторая", ""]);
});

test("on a full phone the comparison, too, shows what the server says now", async () => {
  const { server, setOnline } = await openProfile();
  await server.api("photographer").post("/api/my/profile", { full_name: "Анна Лесная" });
  // Aimed at draft rows: the comparison writes a draft before it asks the server, and that write's
  // failure must not stop it.
  fillDevice((row) => row.id.startsWith("own-draft"));
  setOnline(true);
  await press("Сверить с сервером");
  await expect.poll(() => find("[data-own-compared]").textContent, patience).toContain("Анна Лесная");
});

test("a phone without room for a draft still lets its person go", async () => {
  await openProfile();
  fillDevice();
  await typeName("Анна Морская");
  await expect.poll(said).toBe("Черновик не сохранён. Текст остаётся в поле");
  await press("Вернуться");
  // Agrees to lose the text. The question comes up because the last draft write failed.
  await press("Да");
  await expect.poll(() => document.getElementById("ownOfflineWorkspace")).toBeNull();
});
