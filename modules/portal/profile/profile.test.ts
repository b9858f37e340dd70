import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { EmployeeRosterEntry } from "../../../contracts/directory";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";
import { drainOutbox, press, textOf } from "../checks/checks.fixture";

const WAITING = "Сохранено на устройстве · ожидает подтверждения сервера";
const CONFIRMED = "Отправленные контакты подтверждены сервером ✓";

const shown = (selector: string) => expect.poll(() => textOf(selector), { interval: 10, timeout: 20_000 });
const input = (id: string) => findElements({ [id]: "input" })[id] ?? expect.unreachable();

async function openProfile(server?: InProcessServer) {
  const mounted = await mountCabinet("profile", "photographer", { server });
  await shown("#profilePasswordLogin").toBe("@photographer");
  return mounted;
}

function save(button: string, texts: Record<string, string>): void {
  for (const [id, text] of Object.entries(texts)) {
    input(id).value = text;
    input(id).dispatchEvent(new Event("input", { bubbles: true }));
  }
  press(button);
}

async function rosterCard(server: InProcessServer) {
  const roster = await server
    .api("manager")
    .get<{ employees: EmployeeRosterEntry[] }>("/api/employees?city=severogorsk");
  return roster.body.employees.find(({ id }) => id === "101");
}

test("a refused edit stays in the form, and the corrected one takes its place and reaches roster and header", async () => {
  const { server } = await openProfile();
  save("#profileSaveBtn", { profileFullName: " Анна " });
  await shown("#profileStatus").toBe("Укажи фамилию и имя");
  save("#profileSaveBtn", { profileFullName: " Ветрова   Анна ", profileTelegram: "Gleb_Orlov" });
  await shown("#profileStatus").toBe("Этот Telegram уже указан у другого сотрудника");
  expect(input("profileFullName").value).toBe("Ветрова Анна");

  save("#profileSaveBtn", { profileTelegram: "https://t.me/anna_photo" });
  await shown("#profileStatus").toBe(CONFIRMED);
  await shown("#portalHello").toBe("Привет, Анна!");
  expect(await rosterCard(server)).toMatchObject({ full_name: "Ветрова Анна", telegram: "anna_photo" });
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("the VK id takes digits alone, and typing in its middle goes on there", async () => {
  await openProfile();
  const field = input("profileVk");
  await userEvent.fill(field, "id1234");
  expect(field.value).toBe("1234");
  field.setSelectionRange(1, 1);
  await userEvent.keyboard("x9");
  expect(field.value).toBe("19234");
});

test("what was changed elsewhere while one typed is overwritten only after one was told", async () => {
  const { server } = await openProfile();
  input("profileFullName").value = "Ветрова Аня";
  await server.api("photographer").post("/api/my/profile", { full_name: "Светлова Анна", vk_user_id: "77" });
  await globals.loadMyProfile?.();
  press("#profileSaveBtn");
  await shown("#profileStatus").toMatch(/^Запись изменена на сервере/);
  await shown("#portalProfileForm [data-theirs]").toContain("Светлова Анна");
  expect(input("profileVk").value).toBe("77");
  expect((await rosterCard(server))?.full_name).toBe("Светлова Анна");
  await globals.openDeviceQueue();
  expect(textOf("#deviceQueue")).toMatch(/Ветрова Аня.*Светлова Анна/);

  press("#profileSaveBtn");
  await shown("#profileStatus").toBe(CONFIRMED);
  expect((await server.api("photographer").get("/api/my/profile")).body.employee).toMatchObject({
    full_name: "Ветрова Аня",
    vk_user_id: 77,
  });
});

test.each([
  ["a VK id, which goes out directly,", { profileVk: "1234" }, { vk_user_id: 1234, telegram: "@anna_new" }],
  ["a handle, which waits in the outbox,", { profileTelegram: "@anna_photo" }, { telegram: "@anna_photo" }],
])("%s is saved at once over what a colleague has corrected beside it", async (_name, typed, kept) => {
  const { server } = await openProfile();
  const colleague = { full_name: "Светлова Анна", ...("profileVk" in typed && { telegram: "anna_new" }) };
  await server.api("photographer").post("/api/my/profile", colleague);
  save("#profileSaveBtn", typed);
  await expect.poll(() => textOf("#profileStatus"), { timeout: 20_000 }).toMatch(/✓$/);
  const stored = (await server.api("photographer").get("/api/my/profile")).body.employee;
  expect(stored).toMatchObject({ full_name: "Светлова Анна", ...kept });
  await expect
    .poll(() => [input("profileFullName").value, input("profileTelegram").value])
    .toEqual(["Светлова Анна", kept.telegram]);
});

test("after a start without a network the saved contacts can be edited, and the edit arrives", async () => {
  const { server } = await openProfile();
  server.switches.cut({ path: "/api/my/profile" });
  const { setOnline } = await mountCabinet("checks", "photographer", { server });
  setOnline(false);
  await globals.setPortalTab("profile");
  await shown("#profileStatus").toMatch(/^Сохранённые контакты · .* · VK изменяется онлайн$/);
  save("#profileSaveBtn", { profileFullName: "Ветрова Анна" });
  await shown("#profileStatus").toBe(WAITING);

  server.switches.heal();
  setOnline(true);
  await drainOutbox();
  await shown("#profileStatus").toBe(CONFIRMED);
  expect((await rosterCard(server))?.full_name).toBe("Ветрова Анна");
});

test("a new VK id goes out directly, and never waits on the device", async () => {
  const { setOnline } = await openProfile();
  setOnline(false);
  save("#profileSaveBtn", { profileVk: "id 12-34" });
  await shown("#profileStatus").toMatch(/^ID VK сохранён как намерение/);
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  setOnline(true);
  press("#profileSaveBtn");
  await shown("#profileStatus").toBe("Сохранено на сервере ✓");
  await expect.poll(() => globals.state.portalEmployee).toMatchObject({ vk_user_id: 1234 });
});

test("a VK id typed without a network is back in its field beside one, and goes out at the person's press", async () => {
  const { server, setOnline } = await openProfile();
  setOnline(false);
  save("#profileSaveBtn", { profileVk: "1234" });
  await shown("#profileStatus").toMatch(/^ID VK сохранён как намерение/);
  setOnline(true);
  await openProfile(server);
  await shown("#profileStatus").toBe("Этот ID VK введён без сети. Проверь и сохрани его");
  expect(input("profileVk").value).toBe("1234");
  press("#profileSaveBtn");
  await shown("#profileStatus").toBe("Сохранено на сервере ✓");
  const security = await globals.securityOffline();
  await expect.poll(() => security?.pendingIntent("vk-bind")).toBeNull();
});

test("a photo reaches colleagues and the roster, and can be removed", async () => {
  const { server } = await openProfile();
  const seenByColleague = async () => (await server.connect("photographer2")("/api/my/avatar?id=101")).status;
  await userEvent.upload(input("profileAvatarInput"), new File(["text"], "photo.png"));
  await shown("#profileAvatarStatus").toBe("Не удалось прочитать фото");

  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext("2d");
  await userEvent.upload(input("profileAvatarInput"), new File([await canvas.convertToBlob()], "photo.png"));
  await shown("#profileAvatarStatus").toBe("Фото сохранено на сервере ✓");
  expect(await seenByColleague()).toBe(200);
  expect((await rosterCard(server))?.avatar_version).toBeGreaterThan(0);

  await vi.waitUntil(() => globals.state.portalEmployee?.has_avatar);
  press("#profileAvatarRemove");
  await expect.poll(seenByColleague).toBe(204);
});

test("an outdated autumn answer gives way to the server's, whose revision the next save carries", async () => {
  const { server } = await openProfile();
  await expect.poll(() => input("autumnSelfShifts").value).toBe("0");
  await server.api("photographer").post("/api/my/autumn-status", { status: "stay", desiredShiftsPerWeek: 5 });
  save("#autumnSelfSave", { autumnSelfShifts: "2" });
  await shown("#autumnSelfSaveState").toMatch(/^График уже изменён/);
  expect(input("autumnSelfShifts").value).toBe("5");
  save("#autumnSelfSave", { autumnSelfShifts: "3" });
  await shown("#autumnSelfSaveState").toBe("Сохранено ✓");
  expect((await server.api("photographer").get("/api/my/autumn-status")).body.item).toMatchObject({
    status: "stay",
    desiredShiftsPerWeek: 3,
    revision: 2,
  });
});

test("what is changed in the autumn schedule while it is being saved stays, and goes with the next save", async () => {
  const { server } = await openProfile();
  await expect.poll(() => input("autumnSelfShifts").value).toBe("0");
  const held = server.switches.hold({ method: "POST", path: "/api/my/autumn-status" });
  save("#autumnSelfSave", { autumnSelfShifts: "2" });
  await held.hit;
  input("autumnSelfFrom").value = "14:00";
  input("autumnSelfFrom").dispatchEvent(new Event("input", { bubbles: true }));
  held.off();
  await shown("#autumnSelfSaveState").toBe("Есть несохранённые изменения");
  save("#autumnSelfSave", {});
  await shown("#autumnSelfSaveState").toBe("Сохранено ✓");
  expect((await server.api("photographer").get("/api/my/autumn-status")).body.item).toMatchObject({
    desiredShiftsPerWeek: 2,
    availableFrom: "14:00",
  });
  await userEvent.fill(input("autumnSelfFrom"), "15:00");
  expect(textOf("#autumnSelfSaveState")).toBe("Есть несохранённые изменения");
});

test("ending the other sessions counts what failed; a new password ends the rest", async () => {
  const server = startInProcess();
  const stranger = server.api("photographer");
  const { toasts } = await openProfile(server);
  const others = () => document.querySelectorAll("[data-session-revoke]").length;
  await expect.poll(others).toBe(2);
  server.switches.cut({ method: "POST", path: /revoke$/, times: 1 });
  press("#profileSecurityRevokeOthers");
  await expect.poll(others).toBe(1);
  expect(toasts).toContain("Завершено: 1, ошибок: 1");

  save("#profilePasswordSave", { profilePasswordNew: "12345678", profilePasswordRepeat: "12345678 " });
  await shown("#profilePasswordStatus").toBe("Пароли не совпадают");
  save("#profilePasswordSave", { profilePasswordRepeat: "12345678" });
  await shown("#profilePasswordStatus").toBe("Пароль сохранён ✓");
  await expect.poll(others).toBe(0);
  expect((await stranger.get("/api/my/profile")).status).toBe(401);
});

test("a preview shows the contacts, locks every form and asks for no sessions", async () => {
  const { server } = await mountCabinet("profile", "manager", { as: "101" });
  await expect.poll(() => input("profileFullName").value).toBe("Анна Ветрова");
  await shown("#profileSecurityList").toBe("Безопасность доступна только владельцу кабинета");
  expect(document.querySelector('[data-portal-view="profile"] form[id^="portal"] input:enabled')).toBeNull();
  expect(server.switches.requests({ path: /security|autumn/ })).toEqual([]);
});
