import { expect, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { chooseInto } from "../../../lib/screen/files/intake";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf } from "../../../server/hiring/records";
import { TEST_DATE } from "../../../server/in-process";
import { unitsOf } from "../../../server/inventory/records";
import { rulesOf } from "../../../server/tasks/records";
import { mountScreen } from "../../../tests/support/mount-screen";
import { agreeTo, at, cardsNamed, click, textOf, type } from "../team.fixture";
import { cardOfRow } from "./find";

const SAVE = { method: "POST", path: "/api/employees" };
const WAITS = "Карточка сохранена на устройстве — ждёт подтверждения сервера.";
const CONFIRMED = "Карточка подтверждена сервером.";
const LONG = { timeout: 20_000 };

const caption = () => textOf("#employeeCaption");
const typedIn = (name: string) => document.querySelector<HTMLInputElement>(`#employeeForm [name=${name}]`)?.value;

async function save(values: Record<string, string> = {}): Promise<void> {
  type("#employeeForm", values);
  await expect.poll(() => at("#employeeSubmit")?.ariaBusy).toBeNull();
  click("#employeeSubmit");
}

async function edit(id: string): Promise<void> {
  click(`[data-emp-id="${id}"] [data-team-action=edit]`);
  await expect.poll(() => at("#employeeDialog[open]")?.dataset.empId).toBe(id);
}

async function choosePhoto(): Promise<void> {
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext("2d")?.fillRect(0, 0, 8, 8);
  chooseInto(document.querySelector("#empAvaInput"), [
    new File([await canvas.convertToBlob()], "face.png", { type: "image/png" }),
  ]);
  await expect.poll(() => at('#empAvaPreview img[src^="data:"]')).not.toBeNull();
}

test("new people who are entered one after the other on a line that loses a reply get a card each, and their photo", async () => {
  const { server, toasts } = await mountScreen("team", "manager");
  await globals.openEmployeeDialog();
  await save({ full_name: "Ада Новикова", phone: "12345" });
  expect(textOf("#employeeForm [data-form-problem]")).toBe("Некорректный номер телефона: нужно 10 или 11 цифр");

  await choosePhoto();
  server.switches.dropReply({ ...SAVE, times: 1 });
  await save({ phone: "8 (900) 111-22-33" });
  await expect.poll(() => toasts).toContain(WAITS);
  expect(at("#employeeDialog[open]")).toBeNull();
  await globals.openEmployeeDialog();
  await save({ full_name: "Яна Белая" });
  await expect
    .poll(() => cardsNamed(server, "Ада Новикова"), LONG)
    .toMatchObject([{ phone: "8 (900) 111-22-33", has_avatar: true }]);
  await expect.poll(() => cardsNamed(server, "Яна Белая"), LONG).toHaveLength(1);
  await expect.poll(() => globals.findEmployeeByName("Ада Новикова")).not.toBeNull();
  await expect.poll(() => at("#tmbList .pass:first-child img")).not.toBeNull();
});

test("a new card that comes directly and whose answer was lost is found in the list, not sent again, and gets its photo", async () => {
  const { server } = await mountScreen("team", "manager");
  await globals.openEmployeeDialog();
  await choosePhoto();
  server.switches.dropReply({ ...SAVE, times: 1 });
  await save({ full_name: "Ада Новикова", vk_user_id: "vk.com/id77" });
  await expect.poll(() => at("#employeeDialog[open]"), LONG).toBeNull();
  await expect.poll(() => cardsNamed(server, "Ада Новикова"), LONG).toMatchObject([{ has_avatar: true }]);
  expect(server.switches.requests(SAVE)).toHaveLength(1);
});

test.each([
  ["through the queue", {}],
  ["directly", { vk_user_id: "vk.com/id77" }],
])("whoever moves and promotes somebody in mid-shift, %s, reads what their shift keeps", async (_road, more) => {
  const { server, toasts } = await mountScreen("team", "owner");
  await edit(server.account("photographer").employeeId ?? "");
  await save({ city: "primorsk", level_code: "SSH", ...more });
  await expect
    .poll(() => toasts.join(), LONG)
    .toMatch(/Смена ещё идёт: Северогорск\. До её конца.*Сегодняшний выход остаётся «ПРО»/);
});

test("a photo that waits with its card outlives a reload, and a failure to send it is told", async () => {
  const first = await mountScreen("team", "manager");
  await edit("101");
  await choosePhoto();
  await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/employees?city=severogorsk");
  first.setOnline(false);
  await save();
  await expect.poll(caption).toBe(WAITS);
  await globalThis.TarkelOfflineOperations?.snapshots();

  first.server.switches.dropReply({ path: "/api/employees/set-avatars", times: 1 });
  const second = await mountScreen("team", "manager", { server: first.server });
  second.setOnline(true);
  await expect.poll(() => second.toasts.join(), LONG).toContain("Карточка сохранена, но фото не загрузилось");
});

test("a photo whose card was refused does not go unasked", async () => {
  const { server } = await mountScreen("team", "manager");
  await edit("101");
  const [card] = await cardsNamed(server, "Анна Ветрова");
  await server.api("admin").post(SAVE.path, { ...card, phone: "9002220002" });
  await choosePhoto();
  await save({ phone: "9001110001" });
  await expect.poll(() => at("#employeeForm [data-take-theirs=phone]"), LONG).not.toBeNull();
  click("#employeeForm [data-take-theirs=phone]");
  click("#employeeDialog [data-dialog-dismiss]");
  await agreeTo("Закрыть без сохранения?");
  await expect.poll(() => at("#employeeDialog[open]")).toBeNull();
});

test("an edit made offline is refused when a colleague's came first, and theirs stands", async () => {
  const { server, setOnline } = await mountScreen("team", "manager");
  await edit("101");
  setOnline(false);
  await save({ phone: "9001110001" });
  await expect.poll(caption).toBe(WAITS);
  const [card] = await cardsNamed(server, "Анна Ветрова");
  await server.api("admin").post(SAVE.path, { ...card, phone: "9002220002" });
  setOnline(true);
  await expect.poll(caption, LONG).toMatch(/^Запись изменена на сервере/);
  expect(textOf("#employeeForm .field-theirs")).toContain("9002220002");
  expect(await cardsNamed(server, "Анна Ветрова")).toMatchObject([{ phone: "9002220002" }]);

  click("#employeeDialog [data-dialog-dismiss]");
  await globals.loadTeam();
  await edit("101");
  await expect.poll(caption).toContain("Запись изменена");
  expect([typedIn("phone"), textOf("#employeeForm .field-theirs")]).toEqual([
    "9001110001",
    expect.stringMatching(/: 9002220002Взять$/),
  ]);
  click("#employeeForm [data-take-theirs=phone]");
  // With the colleague's number taken there is nothing left to send.
  click("#employeeDialog [data-dialog-dismiss]");
  await expect.poll(() => TarkelPWA?.queuedEntries()).toEqual([]);
  await edit("101");
  await save({ telegram: "anna_new" });
  await expect.poll(caption, LONG).toBe(CONFIRMED);
  expect(await cardsNamed(server, "Анна Ветрова")).toMatchObject([{ phone: "9002220002", telegram: "anna_new" }]);
});

test.each([
  ["through the queue", {}],
  ["directly", { vk_user_id: "vk.com/id77" }],
])("a save refused %s for a colleague's change shows it, and goes through at the next press", async (_road, more) => {
  const { server } = await mountScreen("team", "manager");
  await edit("101");
  const [card] = await cardsNamed(server, "Анна Ветрова");
  await server.api("admin").post(SAVE.path, { ...card, phone: "9002220002" });
  await save({ telegram: "anna_new", ...more });
  await expect.poll(() => textOf("#employeeDialog"), LONG).toContain("Запись изменена на сервере");
  await expect.poll(() => [typedIn("phone"), typedIn("telegram")], LONG).toEqual(["9002220002", "anna_new"]);
  await save();
  await expect
    .poll(() => cardsNamed(server, "Анна Ветрова"), LONG)
    .toMatchObject([{ phone: "9002220002", telegram: "anna_new" }]);
  await expect.poll(() => at("#employeeDialog[open] .field-theirs"), LONG).toBeNull();
});

test("a second press before a colleague's change shows replaces nothing", async () => {
  const { server, toasts } = await mountScreen("team", "manager");
  await edit("101");
  const [card] = await cardsNamed(server, "Анна Ветрова");
  await server.api("admin").post(SAVE.path, { ...card, phone: "9002220002" });
  const refusal = server.switches.holdReply(SAVE);
  await save({ phone: "9001110001" });
  await refusal.hit;
  const held = server.switches.holdReply({ method: "GET", path: SAVE.path });
  refusal.off();
  await held.hit;
  click("#employeeSubmit");
  held.off();
  await expect.poll(() => toasts.at(-1), LONG).toContain("Проверь её и сохрани ещё раз");
  expect(textOf("#employeeForm .field-theirs")).toMatch(/: 9002220002Взять$/);
  expect(await cardsNamed(server, "Анна Ветрова")).toMatchObject([{ phone: "9002220002" }]);
});

test("a save of a card that a colleague has moved finds it in its new city, and goes through at the next press", async () => {
  const { server } = await mountScreen("team", "owner");
  await edit("101");
  const [card] = await cardsNamed(server, "Анна Ветрова");
  await server.api("admin").post(SAVE.path, { ...card, city: "primorsk" });
  await save({ phone: "9001110001" });
  await expect.poll(() => typedIn("city"), LONG).toBe("primorsk");
  await save();
  await expect
    .poll(() => cardsNamed(server, "Анна Ветрова", "primorsk"), LONG)
    .toMatchObject([{ phone: "9001110001" }]);
});

test("a save of a card that a colleague has deleted says that it is gone, and makes no other", async () => {
  const { server } = await mountScreen("team", "manager");
  const { body } = await server
    .api("owner")
    .post<{ id: string }>(SAVE.path, { city: "severogorsk", full_name: "Ада Новикова", status: "active" });
  await globals.loadTeam();
  await edit(body.id);
  await server.api("admin").send("DELETE", `${SAVE.path}/${body.id}`);
  for (const phone of ["9001110001", "9001110002"]) {
    await save({ phone });
    await expect.poll(() => textOf("#employeeForm [data-form-problem]"), LONG).toContain("Этой записи больше нет");
  }
  expect([typedIn("phone"), await cardsNamed(server, "Ада Новикова")]).toEqual(["9001110002", []]);
});

test("a card opened again while its edit waits goes on from that edit", async () => {
  const { server, setOnline } = await mountScreen("team", "manager");
  await edit("101");
  setOnline(false);
  await save({ phone: "9001110001" });
  await expect.poll(caption).toBe(WAITS);
  click("#employeeDialog [data-dialog-dismiss]");
  const [older] = await cardsNamed(server, "Анна Ветрова");
  await globals.openEmployeeDialog(older);
  type("#employeeForm", { level_code: "SSH" });
  await expect.poll(() => typedIn("phone")).toBe("9001110001");
  await save();
  setOnline(true);
  await expect
    .poll(() => cardsNamed(server, "Анна Ветрова"), LONG)
    .toMatchObject([{ phone: "9001110001", level_code: "SSH" }]);
});

test("a card opened from a list that is older than its last edit does not take that edit back", async () => {
  const { server } = await mountScreen("team", "manager");
  const [older] = await cardsNamed(server, "Анна Ветрова");
  await edit("101");
  await save({ phone: "9001110001" });
  await expect.poll(caption, LONG).toBe(CONFIRMED);
  click("#employeeDialog [data-dialog-dismiss]");
  await globals.openEmployeeDialog(older);
  type("#employeeForm", { level_code: "SSH" });
  await expect.poll(() => typedIn("phone")).toBe("9001110001");
  await save();
  await expect
    .poll(() => cardsNamed(server, "Анна Ветрова"), LONG)
    .toMatchObject([{ phone: "9001110001", level_code: "SSH" }]);
});

test("a dismissal needs the network and a yes, and signs the photographer out", async () => {
  const { server, setOnline, toasts } = await mountScreen("team", "manager");
  const cabinet = server.api("photographer2");
  await globals.openEmpCardByName("тимур садыков");
  setOnline(false);
  await save({ status: "fired" });
  await expect
    .poll(caption)
    .toBe("Предложение осталось в открытой форме. Изменение статуса требует подключения и подтверждения.");
  setOnline(true);
  await save();
  await agreeTo("Этот статус закроет доступ сотрудника к CRM");
  await expect.poll(() => toasts).toContain("Сотрудник сохранён");
  expect([at("#employeeDialog[open]"), (await cabinet.get("/api/me")).status]).toEqual([null, 401]);
});

test("the question before a dismissal names what the person has in hand, and what will stop without them", async () => {
  const { server } = await mountScreen("team", "manager");
  const city = cityByCode(server.world, "severogorsk");
  const [rule] = rulesOf(server.world).filter(({ employeeId }) => employeeId);
  const [unit] = unitsOf(city);
  if (!rule || !unit) return expect.unreachable();
  unit.employeeId = rule.employeeId;
  await edit(rule.employeeId);
  await save({ status: "fired" });
  await expect.poll(() => textOf("#confirmDialog[open]"), LONG).toContain(unit.name);
  const person = city.employees.find(({ id }) => id === rule.employeeId);
  expect(textOf("#confirmDialog")).toMatch(new RegExp(`${person?.fullName}\\. Ещё не выплачено: [\\d ]+ ₽\\.`));
  expect(textOf("#confirmDialog")).toContain("Открытые задачи: «Заказать фотобумагу».");
  expect(textOf("#confirmDialog")).toContain("Регулярные задачи остановятся: «Сверить инвентарь точки».");
});

test("access that was opened again is closed again, also after a press that got no answer", async () => {
  const { server, toasts } = await mountScreen("team", "manager");
  const account = server.world.accounts.find(({ login }) => login === "photographer2") ?? expect.unreachable();
  await globals.openEmpCardByName("тимур садыков");
  async function revoke(): Promise<void> {
    toasts.length = 0;
    click("#empRevokeAccessBtn");
    await agreeTo("Закрыть доступ сотрудника к CRM?");
    await expect.poll(() => toasts).toHaveLength(1);
    expect(account.isClosed).toBe(true);
  }
  server.switches.dropReply({ path: /revoke-access$/, times: 1 });
  await revoke();
  account.isClosed = false;
  await revoke();
});

test("a name that the named city lacks opens in the city that has it", async () => {
  const { toasts } = await mountScreen("team.employee", "admin");
  await globals.openEmpCardByName("Анна Ветрова", "primorsk");
  expect([at("#employeeDialog[open]")?.dataset.empId, typedIn("city")]).toEqual(["101", "severogorsk"]);
  await globals.openEmpCardByName("Оксана Селезнёва");
  expect(toasts).toEqual(["Карточки в справочнике нет"]);
});

test("over a card in which somebody types no late one opens, and a wanted one only once that may go", async () => {
  const { server } = await mountScreen("team.employee", "manager");
  const open = (employeeId: string) =>
    globalThis.TarkelDayPlanBridge?.openEmployeeById({ employeeId, city: "severogorsk" });
  const held = server.switches.hold({ path: /employees\?city=severogorsk$/, times: 1 });
  const late = open("101");
  await held.hit;
  await open("102");
  type("#employeeForm", { phone: "+79990000000" });
  held.off();
  await late;
  expect([typedIn("full_name"), typedIn("phone")]).toEqual(["Тимур Садыков", "+79990000000"]);

  click("#employeeDialog h2");
  const wanted = open("101");
  await agreeTo("Закрыть без сохранения?");
  await wanted;
  expect(typedIn("full_name")).toBe("Анна Ветрова");
});

test("whoever hires somebody who has a card from before is asked before a second one is made", async () => {
  const { server } = await mountScreen("team.employee", "manager");
  const former = cityByCode(server.world, "severogorsk").employees.find(({ status }) => status === "fired");
  if (!former) throw new Error("Nobody has left");
  former.phone = "+7 900 555-77-66";
  await globals.openEmployeeDialog({ full_name: "Ада Новикова", phone: "89005557767" });
  server.switches.refuse({ ...SAVE, times: 1 }, 422, { ok: false, error: "Профиль VK не найден" });
  await save({ level_code: "P", vk_user_id: "ada" });
  await expect.poll(() => textOf("#employeeForm [data-form-problem]")).toBe("Профиль VK не найден");
  await save({ phone: "89005557766", vk_user_id: "" });
  await agreeTo(
    `Сотрудник с таким телефоном уже есть: ${former.fullName} · Уволен. Всё равно создать вторую карточку?`,
  );
  await expect.poll(() => cardsNamed(server, "Ада Новикова"), LONG).toHaveLength(1);
});

test("a second card with the very same name in the city is asked about", async () => {
  const { server } = await mountScreen("team.employee", "manager");
  await globals.openEmployeeDialog({ full_name: "анна  ветрова", phone: "" });
  await save({ level_code: "P" });
  await agreeTo(
    "Сотрудник с таким именем уже есть: Анна Ветрова · +7 900 555-01-01 · Активен. Всё равно создать вторую карточку?",
  );
  await expect.poll(() => cardsNamed(server, "анна ветрова"), LONG).toHaveLength(1);
});

test("whoever declines the second card hires from the first one, and reaches them under the new number", async () => {
  const { server, toasts } = await mountScreen("team.employee", "manager");
  const city = cityByCode(server.world, "severogorsk");
  const former = city.employees.find(({ status }) => status === "fired") ?? expect.unreachable();
  const interview = interviewsOf(city).find(({ status }) => status === "completed") ?? expect.unreachable();
  const { fullName, level } = former;
  const candidate = { full_name: fullName.toUpperCase(), hired_at: TEST_DATE, level_code: "P", status: "active" };
  await globals.openEmployeeDialog({ ...candidate, telegram: "@new", _hiringInterviewId: interview.id });
  await save({ birth_date: "1999-03-04", phone: "89001112233" });
  await expect.poll(() => textOf("#confirmDialog[open]"), LONG).toContain("Всё равно создать вторую карточку?");
  click("#confirmCancelBtn");
  await expect.poll(() => textOf("#employeeDialog h2"), LONG).toBe(fullName);
  expect(["full_name", "phone", "telegram", "level_code", "status", "hired_at", "birth_date"].map(typedIn)).toEqual([
    fullName,
    "89001112233",
    "@new",
    level,
    "active",
    TEST_DATE,
    "1999-03-04",
  ]);
  await save();
  await expect.poll(() => toasts, LONG).toContainEqual(expect.stringMatching(/^Сотрудник оформлен из собеседования/));
  const cards = city.employees.filter((each) => each.fullName.toUpperCase() === fullName.toUpperCase());
  expect([interview.employeeId, former.status, former.phone, cards]).toEqual([
    former.id,
    "active",
    "89001112233",
    [former],
  ]);
});

test("a hire whose interview was not linked keeps its key, and with changed fields names the person it made", async () => {
  const { server, host } = await mountScreen("team.employee", "manager");
  const request = vi.spyOn(host.transport, "request");
  server.switches.refuse(SAVE, 200, { ok: true, employee: { id: "77" } });
  await globals.openEmployeeDialog({ full_name: "Ада Новикова", _hiringInterviewId: "5" });
  await save();
  expect(textOf("#employeeForm [data-form-problem]")).toBe("Выбери уровень: по нему считается зарплата");
  for (const telegram of ["", "", "ada"]) {
    await save({ telegram, level_code: "N" });
    await expect
      .poll(() => textOf("#employeeForm [data-form-problem]"))
      .toBe("Сотрудник сохранён, но связь с собеседованием не создана");
  }
  const [first, again, changed] = request.mock.calls.flatMap(([, init]) =>
    init?.body ? JSON.parse(String(init.body)) : [],
  );
  expect([again, first.id, changed.id]).toEqual([first, undefined, "77"]);
});

test("a candidate whose card was deleted after a hire without an answer is hired anew", async () => {
  const { server } = await mountScreen("team.employee", "manager");
  const interviews = interviewsOf(cityByCode(server.world, "severogorsk"));
  const interview = interviews.find(({ employeeId }) => !employeeId) ?? expect.unreachable();
  async function hire(): Promise<void> {
    await globals.openEmployeeDialog({ full_name: "Ада Новикова", _hiringInterviewId: interview.id });
    await save({ level_code: "N" });
    await expect.poll(() => interview.employeeId).toBeTruthy();
  }
  server.switches.dropReply({ ...SAVE, times: 1 });
  await hire();
  await server.api("manager").send("DELETE", `/api/employees/${interview.employeeId}`);
  expect(interview.employeeId).toBe("");
  await mountScreen("team.employee", "manager", { server });
  await hire();
  expect(await cardsNamed(server, "Ада Новикова")).toHaveLength(1);
});

test("a repeated hire makes no second card because the device's older list does not have the first", async () => {
  const { server, host, toasts } = await mountScreen("team.employee", "manager");
  const directory = "/api/employees?city=severogorsk&projection=directory";
  const readIt = async () => {
    await host.transport.request(directory);
    return globalThis.TarkelOfflineReads?.whenReadSaved(directory);
  };
  // Not before the page's start has ended.
  await expect.poll(readIt).toBe(true);
  const interviews = interviewsOf(cityByCode(server.world, "severogorsk"));
  const interview = interviews.find(({ employeeId }) => !employeeId) ?? expect.unreachable();
  await globals.openEmployeeDialog({ full_name: "Ада Новикова", _hiringInterviewId: interview.id });
  server.switches.dropReply({ ...SAVE, times: 1 });
  await save({ level_code: "N" });
  await expect.poll(() => textOf("#employeeForm [data-form-problem]")).toBeTruthy();
  server.switches.cut({ method: "GET", path: "/api/employees" });
  await save();
  await expect
    .poll(() => toasts)
    .toContainEqual(expect.stringMatching(/^Сотрудник оформлен из собеседования · Входа ещё нет: логин даёт /));
  expect(server.switches.requests(SAVE)).toHaveLength(2);
});

const BLANKS = { phone: "", telegram: "", vk_user_id: null, level_code: "", status: "active", has_avatar: false };
const whole = (id: string, full_name: string) => ({
  id,
  full_name,
  ...BLANKS,
  hired_at: "",
  birth_date: "",
  doc_expiry: "",
});
const ENTRIES = [whole("1", "Анна"), whole("2", "Анна"), whole("3", "Вера"), { id: "4", full_name: "Глеб", ...BLANKS }];

test.each([
  [{ id: "9", name: "Вера" }, "Карточка не найдена"],
  [{ id: "", name: "анна" }, "Карточка неоднозначна"],
  [{ id: "4", name: "Глеб" }, "Карточка неполная"],
])("the workday's row %j opens no card: %s", (row, reason) => {
  expect(() => cardOfRow(ENTRIES, row, "a")).toThrow(reason);
});
