/*
 * Drives the shifts board in a browser page against a server in the same process, so a test can
 * compare what the page shows with what the server has recorded. `mountScreen` gives the toasts, a
 * reload and a switch for the network; `server.switches` holds, refuses or loses chosen requests,
 * and `server.api` acts as another login. Records taken from the server are live objects: a test
 * keeps a slot and reads its fields again after a save. Offline tests follow the queue through
 * `TarkelPWA.queuedEntries`. Much of what happens is asynchronous, so steps wait for a visible
 * sign before they go on.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { nextPaint } from "../../lib/dom/first-frame";
import { globals } from "../../lib/globals";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { slotsOfWeek, slotsOn, templatesOf, weekOf } from "../../server/shifts/records";
import { mountScreen } from "../../tests/support/mount-screen";

const city = "severogorsk";
/**
 * Monday and Sunday of the week that opens by default, and the Monday after it. Bookings made by
 * the tests go to the Sunday.
 */
const [MONDAY, SUNDAY, NEXT_WEEK] = ["2026-07-13", "2026-07-19", "2026-07-20"];
const SAVE = { method: "POST", path: "/api/shift-slots" };
const CHANGED = "Запись изменена на сервере. Сверь данные и повтори";

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Gives undefined when nothing matches, and squeezes white space so that markup indentation does
 * not matter.
 */
const textOf = (selector: string) => all(selector)[0]?.textContent.replace(/\s+/g, " ").trim();
const until = (condition: () => unknown) => vi.waitUntil(condition);
/**
 * Waits for the element to exist, then calls its DOM click, which does not ask whether it is
 * visible or covered. `press` goes through the browser's locator instead.
 */
const click = async (selector: string) => (await vi.waitUntil(() => all(selector)[0])).click();
/**
 * Takes the last button of that name, since cards and dialogs can repeat a caption.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click({ timeout: 20_000 });
/**
 * The label only has to begin with the given text, so hints after it do not matter. The text
 * becomes a regular expression unescaped.
 */
const type = (label: string, text: string) =>
  page
    .getByLabelText(new RegExp(`^\\s*${label}`))
    .last()
    .fill(text, { timeout: 20_000 });
/**
 * Looks only inside an open dialog, and gives undefined when none is open or the field is absent.
 */
const typedIn = (name: string) => document.querySelector<HTMLInputElement>(`dialog[open] [name=${name}]`)?.value;
const homeOf = (server: InProcessServer) => cityByCode(server.world, city);
/**
 * `expect.unreachable` throws, so a missing slot fails the test here and the result needs no check
 * for undefined.
 */
const firstSlot = (server: InProcessServer) => slotsOn(homeOf(server), "2026-07-18")[0] ?? expect.unreachable();

/** Answers why it was refused. Otherwise the form has closed. */
async function save(form = "shiftSlot"): Promise<string | undefined> {
  const caption = all(`#${form}Receipt`)[0];
  // The observer has to be in place before the press. A receipt still marked refused from an
  // earlier save would otherwise be taken for the answer to this one. The receipt must already be
  // in the page: without it this promise does not settle.
  const said = new Promise(
    (resolve) => caption && new MutationObserver(resolve).observe(caption, { attributes: true }),
  );
  await click(`#${form}Form [type=submit]`);
  await said;
  const isRefused = () => caption?.dataset.state === "refused";
  // Either outcome ends the wait: a refusal leaves the form open with its reason, a success closes
  // it.
  await until(() => isRefused() || !all(`#${form}Dialog[open]`).length);
  return isRefused() ? caption?.textContent : undefined;
}

/** The form closes once the booking is on the device. */
async function book(name: string): Promise<void> {
  await click(`[data-sfb-day="${SUNDAY}"] button[data-add]`);
  await type("Имя", name);
  await click("#shiftSlotSave");
  // Also holds offline, where the booking is queued. A booking that the form itself refuses keeps
  // the dialog open, and this wait with it.
  await until(() => !all("dialog[open]").length);
}

/** The question's own button: the cards behind it have buttons of the same name. */
async function confirmDeletion(): Promise<void> {
  const find = () => all("dialog[open] button").find((button) => button.textContent.trim() === "Удалить");
  (await vi.waitUntil(find)).click();
}

/**
 * Chooses a status through the quick menu on the board, without opening the booking's form.
 */
async function setStatus(id: string, status: string): Promise<void> {
  await click(`[data-status-caret][data-id="${id}"]`);
  await click(`.shift-status-menu [data-status=${status}]`);
}

beforeEach(() => {
  // The week start lives in shared state and would carry over from the test before. Empty means
  // the running week.
  globals.state.shiftWeekStart = "";
  // One test narrows the window, so the wide size is set again for the next.
  return page.viewport(1440, 900);
});

test("a booking is completed from the roster, checked, saved once however often it is saved, and deleted", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  const sunday = () => slotsOn(homeOf(server), SUNDAY);
  // The name suggestions come with the directory, which is read apart from the week. Without this
  // wait the name could be typed before there is anybody to match.
  await until(() => all("#shiftSlotNames option").length);
  await click(`[data-sfb-day="${SUNDAY}"] button[data-add]`);
  await type("Имя", "глеб орлов");
  // The match ignores case, and brings the directory's number along.
  expect(typedIn("phone")).toBe("+79005550104");
  // Twelve digits are one too many. The form refuses by itself, so no request may have gone out.
  await type("Телефон", "123456789012");
  await press("Сохранить");
  expect(textOf("#shiftSlotForm [data-form-problem]")).toBe("Некорректный номер телефона: нужно 10 или 11 цифр");
  expect(server.switches.requests(SAVE)).toEqual([]);

  // Eleven digits with brackets and dashes pass the same check.
  await type("Телефон", "8 (900) 111-22-33");
  expect(await save()).toBeUndefined();
  await click(`[data-chip][data-date="${SUNDAY}"]`);
  await type("Телефон", "9001112244");
  expect(await save()).toBeUndefined();
  expect(toasts).toEqual(["Человек добавлен в смену", "Изменения сохранены"]);
  // An array in toMatchObject must also agree in length, so this shows that the second save
  // changed the booking and did not add one. The name has taken the directory's spelling.
  expect(sunday()).toMatchObject([{ name: "Глеб Орлов", phone: "9001112244", employeeId: "104" }]);

  await click(`[data-chip][data-date="${SUNDAY}"]`);
  await press("Удалить");
  await until(() => !all("dialog[open]").length && !all(`[data-chip][data-date="${SUNDAY}"]`).length);
  expect(sunday()).toEqual([]);
});

// The waiting booking exists on the device alone, so opening it from the queue has to bring back
// its week without any reply from the server.
test("«Открыть» of a booking that waits leads from another week to its day, also without a network", async () => {
  const { setOnline } = await mountScreen("shifts", "manager");
  await click("#shiftNextWeek");
  await until(() => all(`[data-sfb-day="${NEXT_WEEK}"]`).length);
  // Goes there and back first, so that both weeks have been read before the network goes.
  await click("[data-week-now]");
  await until(() => all(`[data-sfb-day="${SUNDAY}"]`).length);
  setOnline(false);
  await book("Гость");
  await click("#shiftNextWeek");
  await until(() => all(`[data-sfb-day="${NEXT_WEEK}"]`).length);
  await click("#shiftQueue [data-queue-open]");
  // The reveal mark sits on the day itself, which proves both the change of week and the right
  // day.
  await until(() => all(`.is-revealed[data-sfb-day="${SUNDAY}"]`).length);
});

test("the directory's number follows the name in a booking, and a typed one stays", async () => {
  const server = startInProcess();
  const slot = firstSlot(server);
  // Changed before the screen is mounted, so the first read already brings it. The number is the
  // directory's own, written with spaces and dashes.
  Object.assign(slot, { name: "Глеб Орлов", phone: "+7 900 555-01-04" });
  await mountScreen("shifts", "manager", { server });
  await until(() => all("#shiftSlotNames option").length);
  await click(`[data-chip="${slot.id}"]`);
  const phones: unknown[] = [];
  // Four names in turn. Words after a comma still mean the same person, so the stored spelling of
  // the number stays. Another person brings their own number, a stranger empties the field, and
  // the first name again brings the number as the directory writes it.
  for (const name of ["Глеб Орлов, с 12:00", "Анна Ветрова", "Гость", "Глеб Орлов"]) {
    await type("Имя", name);
    await userEvent.tab();
    phones.push(typedIn("phone"));
  }
  expect(phones).toEqual(["+7 900 555-01-04", "+79005550101", "", "+79005550104"]);
  // A number typed by hand differs from the directory's, so a later change of name must leave it
  // alone.
  await type("Телефон", "9001112233");
  await type("Имя", "Анна Ветрова");
  expect(typedIn("phone")).toBe("9001112233");
});

test("a first name alone books the one who has it, and is asked about where there are two", async () => {
  const { server } = await mountScreen("shifts", "manager");
  await until(() => all("#shiftSlotNames option").length);
  await click(`[data-sfb-day="${SUNDAY}"] button[data-add]`);
  await type("Имя", "анна");
  await press("Сохранить");
  // Two people share the first name, so the form names both and does not choose.
  expect(textOf("#shiftSlotForm [data-form-problem]")).toContain("Анна Ветрова, Анна Миронова");
  // A surname alone is enough when one person has it, and «е» finds «ё».
  await type("Имя", "елкина");
  await userEvent.tab();
  expect(await save()).toBeUndefined();
  expect(slotsOn(homeOf(server), SUNDAY)).toMatchObject([
    { name: "Марья Ёлкина", employeeId: expect.stringMatching(/./) },
  ]);
});

// Another Анна is still in the directory under her full name. A card whose whole name is what was
// typed must win over that; otherwise the form would ask, and this person could not be booked at
// all.
test("whose card has no more than a first name is booked by it, beside others who are called so", async () => {
  const server = startInProcess();
  const card = homeOf(server).employees.find(({ fullName }) => fullName === "Анна Миронова") ?? expect.unreachable();
  card.fullName = "Анна";
  await mountScreen("shifts", "manager", { server });
  await until(() => all("#shiftSlotNames option").length);
  await book("Анна");
  await until(() => slotsOn(homeOf(server), SUNDAY).length);
  // The id decides here, since the name alone would not tell a link to the card from a stranger's
  // booking.
  expect(slotsOn(homeOf(server), SUNDAY)).toMatchObject([{ name: "Анна", employeeId: card.id }]);
});

// Each booking closes its form while offline, so the second can be made before the first has been
// sent. Both arrive, in the order in which they were made.
test("whoever books one after the other without a network has booked them all", async () => {
  const { server, setOnline } = await mountScreen("shifts", "manager");
  setOnline(false);
  for (const name of ["Первый", "Второй"]) await book(name);
  setOnline(true);
  await until(() => slotsOn(homeOf(server), SUNDAY).length === 2);
  expect(slotsOn(homeOf(server), SUNDAY).map(({ name }) => name)).toEqual(["Первый", "Второй"]);
});

test("what is corrected in a booking while its edit waits follows that edit", async () => {
  const { server, toasts, setOnline } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  setOnline(false);
  await click(`[data-chip="${slot.id}"]`);
  await type("Телефон", "9001112233");
  await click("#shiftSlotSave");
  await until(() => all("#shiftSlotReceipt[data-state=waiting]").length);
  // A second save without a change adds nothing to the queue; the form says that the edit is
  // already there.
  await click("#shiftSlotSave");
  await until(() => toasts.includes("Предложение уже сохранено в очереди."));
  await type("Телефон", "9001112244");
  await click("#shiftSlotSave");
  // The correction is queued as a second entry behind the first. They must be sent in this order,
  // or the older number would end up on the server.
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 2);
  setOnline(true);
  await until(() => !all("dialog[open]").length);
  expect(slot.phone).toBe("9001112244");
});

// The mark is changed between the two rounds without a reload of the board, so the second label
// can appear only if the form asks for the marks anew.
test("whoever books somebody sees how they have marked the day by now", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const mark = (status: string) =>
    server.api("photographer").post("/api/my/availability", { day: SUNDAY, status, note: "после 15:00" });
  const shown = () => textOf("#shiftSlotMark:not([hidden])");
  await until(() => all("#shiftSlotNames option").length);
  for (const [status, label] of [
    ["unavailable", "Занят"],
    ["available", "Доступен"],
  ] as const) {
    await mark(status);
    await click(`[data-sfb-day="${SUNDAY}"] button[data-add]`);
    await type("Имя", "анна ветрова");
    await until(() => shown() === `Отметка на этот день ${label} после 15:00`);
    // A first name that two people share points to nobody, so the mark of the person typed before
    // must go.
    await type("Имя", "Анна");
    expect(shown()).toBeUndefined();
    await type("Имя", "");
    await type("Телефон", "");
    await click("#closeShiftSlotDialog");
  }
});

// The request lies in the next week while the board shows this one, so the tile has to count and
// open requests beyond the week on screen.
test("a photographer's request of another week is found by its tile, and answered", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  const request = slotsOfWeek(homeOf(server), NEXT_WEEK).find(({ status }) => status === "requested");
  const count = () => textOf("[data-sfb-tile=requests] strong");
  await until(() => count() === "1");
  await click("[data-sfb-tile=requests]");
  await click("[data-sfb-request]");
  await until(() => typedIn("name") === "Анна Ветрова");
  await userEvent.selectOptions(all("#shiftStatusSelect")[0] ?? expect.unreachable(), "confirmed");
  await save();
  expect(request?.status).toBe("confirmed");
  // Once confirmed, the slot is no longer a request, and the tile falls from 1 to 0.
  await until(() => count() === "0");

  // Made a request again directly in the server's record. The step to another week makes the board
  // read, which brings the tile back to 1.
  Object.assign(request ?? {}, { status: "requested" });
  await click("#shiftPrevWeek");
  await until(() => count() === "1");
  await click("[data-sfb-tile=requests]");
  // Deleted while the list of requests is open, so the press below lands on a row that the server
  // no longer has.
  await server.api("manager").send("DELETE", `/api/shift-slots/${request?.id}`, { city });
  await click("[data-sfb-request]");
  await until(() => toasts.includes("Этой заявки уже нет"));
});

test("a request that its photographer withdraws meanwhile says so, and is not booked by the next save either", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const request = slotsOfWeek(homeOf(server), NEXT_WEEK).find(({ status }) => status === "requested");
  await click("[data-sfb-tile=requests]");
  await click("[data-sfb-request]");
  await until(() => typedIn("name") === "Анна Ветрова");
  await userEvent.selectOptions(all("#shiftStatusSelect")[0] ?? expect.unreachable(), "confirmed");
  // Withdrawn while the manager has its form open with a new status chosen.
  expect((await server.api("photographer").send("DELETE", `/api/my/enroll/${request?.id}`)).status).toBe(200);
  // Counted after the withdrawal, so the comparison at the end shows whether a save has created a
  // booking.
  const before = slotsOfWeek(homeOf(server), NEXT_WEEK).length;
  // The second press matters: a form that forgot its slot after the first refusal would save the
  // same fields as a new booking. The title shows that it still edits.
  for (const _press of ["first", "next"]) {
    expect(await save()).toBe("Заявка отозвана · 16.07 18:42 · Анна Ветрова");
    expect(textOf("#shiftSlotTitle")).toBe("Запись на смену");
  }
  expect(slotsOfWeek(homeOf(server), NEXT_WEEK)).toHaveLength(before);
});

// The button is pressed every 20 ms until the dialog closes, which gives several presses while the
// first request is under way. One request may go out, and a repeated one must not show up as a
// message either.
test("further presses on «Удалить» wait for the first", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  await click(`[data-chip="${firstSlot(server).id}"]`);
  const button = await vi.waitUntil(() => all("#deleteShiftSlotButton:not([hidden])")[0]);
  await vi.waitUntil(
    () => {
      button.click();
      return !all("dialog[open]").length;
    },
    { interval: 20 },
  );
  expect([server.switches.requests({ method: "DELETE" }).length, toasts]).toEqual([1, []]);
});

// The server carries out the booking but its reply is dropped, so the page cannot know the outcome
// and keeps the entry. When it is sent again, the server must recognise it: one booking, not two.
test("a booking whose reply is lost waits, and exists once", async () => {
  const { server, toasts, setOnline } = await mountScreen("shifts", "manager");
  server.switches.dropReply({ ...SAVE, times: 1 });
  await book("Гость");
  await until(() => toasts.includes("Сохранено на устройстве — ждёт подтверждения сервера"));
  setOnline(false);
  // The clock moves on two minutes while offline, so the entry is an old one when the connection
  // returns.
  vi.setSystemTime(Date.now() + 120_000);
  setOnline(true);
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 0);
  expect(slotsOn(homeOf(server), SUNDAY)).toHaveLength(1);
});

test("the later of two managers is told, keeps what was typed, and can save again", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  await click(`[data-chip="${slot.id}"]`);
  await type("Телефон", "9001112233");
  // The colleague changes another field than the manager. The save is refused all the same,
  // because the booking is no longer the one the form was opened on.
  await server.api("admin").post(SAVE.path, { city, id: slot.id, status: "no_answer" });
  expect(await save()).toContain(CHANGED);
  await until(
    () => all(`[data-chip="${slot.id}"].st-no_answer`).length && all("dialog[open] [data-queue-remove]").length,
  );
  // The typed number is still in the form and has not reached the server.
  expect([typedIn("phone"), slot.phone === "9001112233"]).toEqual(["9001112233", false]);
  expect(await save()).toBeUndefined();
  // The second save carries the number over and leaves the colleague's status. The refused entry
  // must be gone from the queue, too.
  expect([slot.phone, slot.status, await globalThis.TarkelPWA?.queuedEntries()]).toEqual([
    "9001112233",
    "no_answer",
    [],
  ]);
});

// The menu offers a choice against the status it was opened on. A new phone number does not touch
// that choice, so a repaint must keep the menu; a new status makes it out of date.
test("a status menu shuts when a colleague has set that booking's status, and stays for any other change", async () => {
  const { server, reload } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  const change = (fields: object) => server.api("admin").post("/api/shift-slots", { city, id: slot.id, ...fields });
  const isOpen = () => all(".shift-status-menu").length === 1;
  await click(`[data-status-caret][data-id="${slot.id}"]`);
  await change({ phone: "9001112233" });
  await reload();
  expect(isOpen()).toBe(true);
  await change({ status: "quit" });
  await reload();
  expect(isOpen()).toBe(false);
});

test("a refused edit is over once its form is closed with the colleague's number taken", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  await click(`[data-chip="${slot.id}"]`);
  await type("Телефон", "9001112233");
  await server.api("admin").post(SAVE.path, { city, id: slot.id, phone: "9002220002" });
  expect(await save()).toContain(CHANGED);
  // Takes the colleague's number into the field, so nothing of the manager's own is left to save.
  await click("#shiftSlotForm .field-theirs button");
  expect(typedIn("phone")).toBe("9002220002");
  await click("#closeShiftSlotDialog");
  await until(() => !all("dialog[open]").length);
  // The refused entry is removed after the dialog has closed, so the queue is polled and not read
  // once.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("behind a waiting booking a doubled one is not queued, and a colleague's change stops no other", async () => {
  const { server, reload } = await mountScreen("shifts", "manager");
  // Holds the manager's requests alone; the admin's booking below passes.
  const held = server.switches.hold({ ...SAVE, login: "manager" });
  await book("Первый");
  await server.api("admin").post(SAVE.path, { city, name: "Второй", slot_date: SUNDAY, slot_time: "11:00" });
  await reload();
  // Not awaited, because the form refuses the doubled name and stays open. The call ends later,
  // when the corrected booking closes the dialog. The small first letter shows that names are
  // compared without regard to case.
  void book("второй");
  await until(() => textOf("#shiftSlotForm [data-form-problem]") === "Этот человек уже записан на это время");
  // The same form goes on with another name. It is queued behind the held booking, although the
  // day has changed on the server since.
  await type("Имя", "Третий");
  await click("#shiftSlotSave");
  await until(() => !all("dialog[open]").length);
  held.off();
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 0);
  // The refused double has left no trace: three bookings, one for each name.
  expect(slotsOn(homeOf(server), SUNDAY).map(({ name }) => name)).toEqual(["Второй", "Первый", "Третий"]);
});

test("offline, a booking's status and phone can be changed in turn, and neither takes the other back", async () => {
  const { server, setOnline, toasts } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  setOnline(false);
  await setStatus(slot.id, "no_answer");
  await click(`[data-chip="${slot.id}"]`);
  // The server still has the old status. The form shows the queued one, so saving the phone cannot
  // send the old status back.
  expect(typedIn("status")).toBe("no_answer");
  await type("Телефон", "9001112233");
  await click("#shiftSlotSave");
  await until(() => all("#shiftSlotReceipt[data-state=waiting]").length);
  await click("#closeShiftSlotDialog");
  await setStatus(slot.id, "callback");
  // Three entries for one booking: status, phone, status.
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 3);
  await until(() => all(`[data-chip="${slot.id}"].is-waiting`).length);
  await click("#shiftSelectButton");
  await click("#shiftClearWeekButton");
  // Clearing the week would delete a booking whose edits are still to be sent, so it is refused
  // until they have gone.
  expect(toasts).toContain("Правки этих смен ещё не отправлены. Повтори удаление, когда они уйдут");
  setOnline(true);
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 0);
  // Both fields hold their last value: the phone survives the later status, and `callback`
  // replaces `no_answer`.
  expect(slot).toMatchObject({ phone: "9001112233", status: "callback" });
});

// The manager queues a status, a phone and a second status, and a colleague changes the booking
// before they are sent. The rows differ in the colleague's status, which in one is the very status
// the manager chose, and in whether the form is opened after the refusals or while the last entry
// is still under way.
test.each([
  ["another status", "early", "once all is refused"],
  ["the same status", "confirmed", "once all is refused"],
  ["another status", "early", "while the status is still on its way"],
])(
  "a refused text comes back with the status that was chosen after it, where a colleague has set %s (%s), %s",
  async (_what, theirs, when) => {
    const { server, setOnline, toasts } = await mountScreen("shifts", "manager");
    const slot = firstSlot(server);
    setOnline(false);
    await setStatus(slot.id, "no_answer");
    await click(`[data-chip="${slot.id}"]`);
    await type("Телефон", "9001112233");
    await click("#shiftSlotSave");
    await until(() => all("#shiftSlotReceipt[data-state=waiting]").length);
    await click("#closeShiftSlotDialog");
    await setStatus(slot.id, "confirmed");
    await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length === 3);
    await server.api("admin").post(SAVE.path, { city, id: slot.id, status: theirs });
    // Stops the manager's third save, the later status, so that the form can be opened before it
    // is answered.
    const last = server.switches.hold({ ...SAVE, login: "manager", nth: 3 });
    setOnline(true);
    await last.hit;
    const isAllRefused = async () =>
      (await globalThis.TarkelPWA?.queuedEntries())?.every(({ status }) => status === "failed");
    const endAll = async () => {
      last.off();
      await until(isAllRefused);
    };
    // The third row skips this and opens the form with the request still held. In the other rows
    // the later call finds the queue already refused and passes at once.
    if (when === "once all is refused") await endAll();
    await until(() => toasts.some((text) => text.includes("Запись изменена на сервере")));
    await until(() => all(`[data-chip="${slot.id}"].st-${theirs}`).length);
    await click(`[data-chip="${slot.id}"]`);
    // The form gathers the manager's own changes from several entries: the phone from the second,
    // the status from the third.
    expect([typedIn("phone"), typedIn("status")]).toEqual(["9001112233", "confirmed"]);
    await until(() => all("#shiftSlotReceipt[data-state=refused]").length);
    await endAll();
    await click("#shiftSlotSave");
    await until(() => !all("dialog[open]").length);
    // One save settles what three entries carried, and the queue ends empty.
    expect(slot).toMatchObject({ phone: "9001112233", status: "confirmed" });
    await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  },
);

test.each([
  ["saved as one, and take back nothing of theirs", true],
  ["given up as one", false],
])("two texts that a colleague's status has stopped come back, and are %s", async (_what, isSaved) => {
  const { server, setOnline } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  // Copied now, because the slot is the server's live record and its fields may change by the time
  // they are compared.
  const { phone, name } = slot;
  setOnline(false);
  // Two separate edits, each saved and closed while offline, so the queue holds them as two
  // entries.
  for (const [label, text] of [
    ["Телефон", "9001112233"],
    ["Имя", "Зоя Гостева"],
  ] as const) {
    await click(`[data-chip="${slot.id}"]`);
    await type(label, text);
    await click("#shiftSlotSave");
    await until(() => all("#shiftSlotReceipt[data-state=waiting]").length);
    await click("#closeShiftSlotDialog");
  }
  await server.api("admin").post(SAVE.path, { city, id: slot.id, status: "early" });
  setOnline(true);
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.some(({ status }) => status === "failed"));
  await until(() => all(`[data-chip="${slot.id}"].st-early`).length);
  await click(`[data-chip="${slot.id}"]`);
  await until(() => all("#shiftSlotReceipt[data-state=refused]").length);
  // The form brings both texts back together, so one press decides about both.
  await click(isSaved ? "#shiftSlotSave" : "#closeShiftSlotDialog");
  // Giving up typed text asks for confirmation; saving does not.
  if (!isSaved) await click("#confirmOkBtn");
  await until(() => !all("dialog[open]").length);
  // Either way the colleague's status stays. Saved, both texts are on the booking; given up, it
  // has the phone and name from before.
  expect(slot).toMatchObject({
    ...(isSaved ? { phone: "9001112233", name: "Зоя Гостева" } : { phone, name }),
    status: "early",
  });
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a board that stays open goes on with the new week, unless somebody has moved it", async () => {
  const { reload } = await mountScreen("shifts", "manager");
  // The clock passes into the next week while the board is open, as it does on a screen left
  // running over the weekend.
  vi.setSystemTime(Date.parse(`${NEXT_WEEK}T09:00:00Z`));
  await reload();
  // A booking of the new week shows that the reload has moved the board, not merely read the old
  // week again.
  await until(() => all(`[data-chip][data-date="2026-07-21"]`).length);
  // Stepping back is a choice, so the next reload must leave the board there, although that week
  // is over.
  await click("#shiftPrevWeek");
  await until(() => all(`[data-chip][data-date="2026-07-18"]`).length);
  await reload();
  expect(globals.state.shiftWeekStart).toBe(MONDAY);
});

test.each([
  ["removed from the board's card", true],
  ["left there", false],
])("after a refused quick status, %s, the next one counts among the risks", async (_way, isRemoved) => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  const { id, name } = firstSlot(server);
  const risks = () => Number(textOf("[data-sfb-tile=risk] strong"));
  const before = risks();
  // The board has not read this status yet, so the quick choice below is made against an old one
  // and refused.
  await server.api("admin").post(SAVE.path, { city, id, status: "early" });
  await setStatus(id, "no_answer");
  // The message names the person, the status that the colleague has set and the one that was not
  // saved.
  const told = `${name}: коллега поставил «Готов подойти пораньше», а «Не берёт трубку (>2ч)» не сохранено`;
  await until(() => toasts.includes(told) && all(`[data-chip="${id}"].st-early`).length);
  await until(() => all("#shiftQueue [data-queue-remove]").length);
  // The board's card shows both sides: the refused status and, after the dot, the one that stands.
  expect(textOf("#shiftQueue")).toMatch(/Статус: Не берёт трубку \(>2ч\).* · Готов подойти пораньше/);
  // Both ways must lead to the same end: a refused entry left in the queue may not hold up the
  // next status or be counted beside it.
  if (isRemoved) {
    await click("#shiftQueue [data-queue-remove]");
    await press("Убрать");
    await until(() => all("#shiftQueue[hidden]").length);
  }

  await setStatus(id, "no_answer");
  await until(() => all(`[data-chip="${id}"].st-no_answer`).length && firstSlot(server).status === "no_answer");
  // With `no_answer` in place of `early` the risk tile gains exactly one, and the queue card
  // disappears even where nobody removed it.
  await until(() => risks() === before + 1 && all("#shiftQueue[hidden]").length);
  await click("[data-sfb-tile=risk]");
  expect(all("#sfbTileRows li")).toHaveLength(before + 1);
});

test("a week that could not be read shows an error, no days, and cannot be cleared", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  // Refuses just the reads whose address names the next week, so the current one stays readable.
  const fault = server.switches.refuse({ path: /shift-slots.*2026-07-20/ }, 500);
  // Selection is switched on first, to show that it does not outlive the change to a week that
  // failed.
  await click("#shiftSelectButton");
  await click("#shiftNextWeek");
  await until(() => all("#shiftNotice [data-error-retry]").length);
  // An unread week is not an empty one: no days, a dash in place of a zero, and the error in the
  // notice, not in a toast.
  expect([textOf("#shiftGrid"), textOf("[data-sfb-tile=total] strong"), toasts]).toEqual(["", "—", []]);
  // Two matches are expected, one for each part of the selector: the clear button is disabled, and
  // the page has left selection.
  expect(all("#shiftClearWeekButton:disabled, #shiftboardPage:not(.is-selecting)")).toHaveLength(2);

  fault.off();
  await press("Повторить");
  const counts = () => [MONDAY, NEXT_WEEK].map((monday) => slotsOfWeek(homeOf(server), monday).length);
  // Taken before the deletion, because both counts are read from the live records.
  const [thisWeek, nextWeek] = counts();
  await press("Очистить неделю");
  await expect.element(page.getByText(`Будет удалено смен: ${nextWeek}.`)).toBeVisible();
  await press("Да");
  await until(() => !all("[data-chip]").length);
  // The week that failed is now empty, and the one before it is untouched.
  expect(counts()).toEqual([thisWeek, 0]);
});

test("a selection is deleted as a whole, in whatever order it was chosen", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  const ids = slotsOfWeek(homeOf(server), MONDAY).map(({ id }) => id);
  await click("#shiftSelectButton");
  // While selecting, a press on a booking means choosing it, so the buttons for adding and for the
  // status are not drawn.
  expect(all("#shiftGrid :is([data-add], [data-status-caret])")).toEqual([]);
  // The last booking is chosen before the first, the reverse of their order in the records.
  for (const id of [ids.at(-1), ids[0]]) await click(`[data-chip="${id}"]`);
  await click("#shiftDeleteSelectedButton");
  await press("Удалить");
  await until(() => toasts.includes("Удалено: 2") && !all(".is-selecting").length);
  // With the first and last gone, what remains is the middle of the list in its old order.
  expect(slotsOfWeek(homeOf(server), MONDAY).map(({ id }) => id)).toEqual(ids.slice(1, -1));

  await click("#shiftSelectButton");
  await click(`[data-chip="${ids[1]}"]`);
  const held = server.switches.hold({ path: "/api/shift-slots/bulk-delete" });
  await click("#shiftDeleteSelectedButton");
  await press("Удалить");
  // Chosen while the deletion of another booking is still held. When that one ends, this choice
  // must stay: selection remains on, and the count is 1.
  await click(`[data-chip="${ids[2]}"]`);
  held.off();
  await until(() => toasts.includes("Удалено: 1"));
  expect(textOf(".is-selecting #shiftSelectedCount")).toBe("1");
});

test.each(["the selection", "the week"])(
  "%s that a colleague has changed is deleted once it was seen as it is",
  async (what) => {
    const { server, toasts } = await mountScreen("shifts", "manager");
    const slots = slotsOfWeek(homeOf(server), MONDAY);
    const { id } = slots[0] ?? expect.unreachable();
    // The number expected in the closing toast: the whole week, or the one chosen booking.
    const count = what === "the week" ? slots.length : 1;
    if (what === "the selection") {
      await click("#shiftSelectButton");
      await click(`[data-chip="${id}"]`);
    }
    const remove = async () => {
      await click(what === "the week" ? "#shiftClearWeekButton" : "#shiftDeleteSelectedButton");
      await click("#confirmDialog[open] #confirmOkBtn");
    };
    // The board still shows the old status, so the first attempt would delete something the
    // manager has not seen.
    await server.api("admin").post(SAVE.path, { city, id, status: "no_answer" });
    await remove();
    // The first attempt ends in a message and in the new status on the board. From then on the
    // booking was seen as it is, and the second attempt may delete it.
    await until(() => all(`[data-chip="${id}"].st-no_answer`).length && toasts.length);
    await remove();
    await until(() => toasts.length > 1);
    expect(toasts.at(-1)).toBe(`Удалено: ${count}`);
  },
);

test("correcting a request's phone keeps it a request", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const request = slotsOfWeek(homeOf(server), NEXT_WEEK).find(({ status }) => status === "requested");
  await click("#shiftNextWeek");
  await click(`[data-chip="${request?.id}"]`);
  // The form has to offer the request's own status. Without it the field would fall to another
  // one, and saving a phone number would confirm or change the request.
  expect(textOf("#shiftStatusSelect :checked")).toBe("на подтверждении");
  await type("Телефон", "9001112233");
  await save();
  expect(request).toMatchObject({ status: "requested", phone: "9001112233" });
});

test("a new template saved twice is one template, and applying it replaces the norm alone", async () => {
  const { server, toasts } = await mountScreen("shifts", "manager");
  const home = homeOf(server);
  const booked = slotsOfWeek(home, MONDAY).length;
  await press("Шаблоны");
  await press("Новый шаблон");
  await type("Название", "Проба");
  // A cell takes 20 at most: 25 is refused in the form, 20 is accepted.
  await type("Вс 12:00", "25");
  await click("#shiftTemplateForm [type=submit]");
  await until(() => textOf("#shiftTemplateForm [data-form-problem]") === "Не больше 20");
  await type("Вс 12:00", "20");
  expect(await save("shiftTemplate")).toBeUndefined();
  // Two templates exist beforehand, so the third is the new one.
  await until(() => all("#shiftTemplatesList [data-template-edit]").length === 3);
  all("#shiftTemplatesList [data-template-edit]")[2]?.click();
  await type("Пн 11:00", "1");
  expect(await save("shiftTemplate")).toBeUndefined();
  // Weekdays count from Monday as 0, so Sunday is 6.
  const cells = [
    { weekday: 0, slotTime: "11:00", capacity: 1 },
    { weekday: 6, slotTime: "12:00", capacity: 20 },
  ];
  // Skipping the first two leaves exactly one template with both cells: the second save went to
  // the same record.
  expect(templatesOf(home).slice(2)).toMatchObject([{ name: "Проба", cells }]);

  // Two cells with 1 and 20 places make 21.
  await until(() => textOf("#shiftTemplatesList")?.includes("2 ячейки · мест: 21"));
  await press("Применить");
  await press("Да");
  await until(() => toasts.includes("Норма недели задана: 2 ячейки"));
  // Applying writes the cells as the week's norm, while the number of bookings stays as it was.
  expect([weekOf(home, MONDAY).norm, slotsOfWeek(home, MONDAY).length]).toEqual([cells, booked]);
  await press("Удалить");
  // The press before opened the question; the deletion goes ahead from the button inside it.
  await confirmDeletion();
  await until(() => all("[data-template]").length === 2);
});

// Both edits are made offline, so the second form can get the new name only from the queue. Had it
// begun with the server's copy, the second save would carry the old name and take the first edit
// back.
test("a template that is opened again over its waiting edit begins with that one", async () => {
  const { server, setOnline } = await mountScreen("shifts", "manager");
  const template = templatesOf(homeOf(server))[0] ?? expect.unreachable();
  const edit = () => click(`[data-template-edit="${template.id}"]`);
  const saveOffline = async () => {
    await click("#shiftTemplateForm [type=submit]");
    await until(() => all("#shiftTemplateReceipt")[0]?.dataset.state === "waiting");
  };
  await press("Шаблоны");
  await until(() => all("[data-template]").length);
  setOnline(false);
  await edit();
  await type("Название", "Лето");
  await saveOffline();
  await press("Отмена");
  await press("Шаблоны");
  await edit();
  await until(() => typedIn("name") === "Лето");
  await type("Вс 12:00", "3");
  await saveOffline();
  setOnline(true);
  // Sends the queue now, without waiting for its own next attempt.
  await globalThis.TarkelPWA?.flushQueue();
  await until(() => template.cells.some(({ weekday, capacity }) => weekday === 6 && capacity === 3));
  expect(template.name).toBe("Лето");
});

test("the status menu is worked by keys, and an observer has none", async () => {
  const { server } = await mountScreen("shifts", "manager");
  const { id } = firstSlot(server);
  await click(`[data-status-caret][data-id="${id}"]`);
  await userEvent.keyboard("{Escape}");
  // Escape removes the menu and puts the focus back on the booking's button, so the keys that
  // follow start from there.
  expect([all(".shift-status-menu"), all(":focus")[0]?.dataset.id]).toEqual([[], id]);
  await userEvent.keyboard("{Enter}{Home}{ArrowUp}{Enter}");
  // The keys open the menu, move in it and choose; one save has to come of it.
  await until(() => server.switches.requests(SAVE).length === 1);
  await mountScreen("shifts", "observer", { server });
  // The button is in the page for an observer as well, but hidden. An empty list would fail here.
  expect(all(`[data-status-caret][data-id="${id}"]`).map((caret) => caret.checkVisibility())).toEqual([false]);
});

test("an unchanged reload touches nothing, and a colleague's booking arrives with the next", async () => {
  const { server, reload } = await mountScreen("shifts", "manager");
  // The levels come with the directory, which repaints the grid. The observer starts after that,
  // so it records the reload alone.
  await until(() => all("#shiftGrid .level").length);
  const changes: MutationRecord[] = [];
  const grid = all("#shiftGrid")[0] ?? expect.unreachable();
  new MutationObserver((records) => changes.push(...records)).observe(grid, {
    subtree: true,
    childList: true,
    attributes: true,
  });
  // The board compares by what it draws: a reload with the same data must not replace or rewrite a
  // node, or focus and scrolling could suffer.
  expect(await reload()).toBe(true);
  // A photo marks itself when it has loaded or failed.
  expect(changes.filter(({ target }) => !(target instanceof HTMLImageElement))).toEqual([]);
  await server.api("admin").post(SAVE.path, { city, name: "Гость", slot_date: SUNDAY, slot_time: "12:00" });
  await reload();
  // The booking was made without a number, and its card says so.
  expect(textOf(`[data-chip][data-date="${SUNDAY}"]`)).toContain("нет тел.");
});

// Thirty more bookings make the Sunday taller than the window. Part of them is drawn; the rest
// waits as hidden text until the scrolling comes near.
test("a day longer than the window draws its first lines; scrolling near their end brings the rest, under the day's name", async () => {
  const { server, reload } = await mountScreen("shifts", "manager");
  const before = all(`[data-chip][data-date="${SUNDAY}"]`).length;
  for (let number = 1; number <= 30; number++) {
    const entry = { city, name: `Гость ${number}`, slot_date: SUNDAY, slot_time: "12:00" };
    await server.api("admin").post(SAVE.path, entry);
  }
  scrollTo(0, 0);
  await reload();
  const drawn = () => all(`[data-chip][data-date="${SUNDAY}"]`);
  // The browser tells what is near the window only after a frame.
  for (const _frame of [1, 2]) await nextPaint();
  // Sixteen cards are drawn, while the last guest is in a block marked `hidden=until-found`, where
  // the browser's page search can still find the name.
  expect([drawn().length, textOf("[hidden=until-found]")]).toEqual([16, expect.stringContaining("Гость 30")]);
  drawn().at(-1)?.scrollIntoView();
  await expect.poll(() => drawn().length).toBe(before + 30);
  expect(all("[hidden=until-found]")).toEqual([]);
  // Checked in a wide and a narrow window. With the last card at the bottom edge, the day's
  // heading must still be in view.
  for (const [width, height] of [
    [1440, 900],
    [390, 844],
  ] as const) {
    await page.viewport(width, height);
    drawn().at(-1)?.scrollIntoView({ block: "end" });
    await nextPaint();
    // A missing heading leaves `top` undefined, which fails the comparison below.
    const { top } = all(`[data-sfb-day="${SUNDAY}"] h2`)[0]?.getBoundingClientRect() ?? {};
    expect(top, `at a width of ${width}`).toBeGreaterThanOrEqual(0);
  }
});

test("after an edit that was refused once its form had closed, the next status brings its text back, and both are saved", async () => {
  const { server, setOnline, toasts } = await mountScreen("shifts", "manager");
  const slot = firstSlot(server);
  await click(`[data-chip="${slot.id}"]`);
  await type("Телефон", "9001112233");
  setOnline(false);
  await click("#shiftSlotSave");
  await until(() => all("#shiftSlotReceipt[data-state=waiting]").length);
  // Closed while the edit waits, so no form is there to show the refusal. It is told by a toast.
  await click("#closeShiftSlotDialog");
  await until(() => !all("#shiftSlotDialog[open]").length);
  await server.api("admin").post(SAVE.path, { city, id: slot.id, phone: "9002220002" });
  setOnline(true);
  await expect.poll(() => toasts).toContain(CHANGED);

  // The status is chosen in the menu, yet the form opens by itself: the refused number would
  // otherwise stay behind unseen.
  await setStatus(slot.id, "early");
  await until(() => all("#shiftSlotReceipt[data-state=refused]").length);
  // The form joins the manager's number with the status just chosen, and shows the colleague's
  // number with its author beside the field.
  expect([typedIn("phone"), typedIn("status"), textOf("#shiftSlotForm .field-theirs")]).toEqual([
    "9001112233",
    "early",
    expect.stringMatching(/^Оксана Селезнёва, .*: 9002220002Взять$/),
  ]);
  expect(await save()).toBeUndefined();
  // One save settles the refused edit and the new status together.
  expect(slot).toMatchObject({ phone: "9001112233", status: "early" });
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});
