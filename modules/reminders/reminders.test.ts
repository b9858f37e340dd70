/*
 * Browser tests that drive the reminders tab of the settings screen against a server in the same
 * process, checking both what the page paints and what that server stores. Apart from the
 * observer's test, each begins with openReminders, which mounts the screen and waits for a painted
 * list; small helpers then read rows, fill labelled fields and press buttons. Handing the first
 * mount's server to a second mount plays a reload: the server's data stays while the screen is
 * built anew. Lost network, slow answers and refusals are switched on between steps, so the order
 * of the steps is part of what is tested.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { NotificationsReply } from "../../contracts/notifications";
import type { RemindersReply } from "../../contracts/reminders";
import { DAY_MS } from "../../lib/durations";
import { globals } from "../../lib/globals";
import { find } from "../../page/page.fixture";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";

const listed = () => [...document.querySelectorAll("#remList .rem-row")].map(({ textContent }) => textContent);
/**
 * The first listed row that holds the text, with each run of white space folded into one space,
 * since the row's template breaks lines between its parts. It is undefined when no row matches,
 * which the tests use to show that a reminder is not listed.
 */
const lineOf = (text: string) =>
  listed()
    .find((row) => row?.includes(text))
    ?.replace(/\s+/g, " ")
    .trim();
/**
 * An empty string stands both for a missing block and for one that holds nothing.
 */
const waiting = () => document.querySelector("#remOfflineActions")?.textContent ?? "";
const typedText = () => find<HTMLInputElement>("#remText").value;
/**
 * The name has to match exactly because button names overlap: "Убрать" is also how "Убрать
 * отклонённое предложение" begins. Of several matches the first on the page is pressed.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).first().click();
const type = (name: string, text: string) => page.getByLabelText(name, { exact: true }).fill(text);
/**
 * The callers click through `?.`, so a missing row or button makes no error at the click; it shows
 * up in the expectation that follows.
 */
const control = (text: string, mark: string) =>
  [...document.querySelectorAll(".rem-row")].find((row) => row.textContent?.includes(text))?.querySelector(mark);

async function openReminders(server?: InProcessServer, isOnline = true) {
  const mounted = await mountScreen("settings", "manager", { server });
  // The screen is mounted online and loses the network before the tab is opened, so the list
  // awaited below has to appear without a connection.
  if (!isOnline) mounted.setOnline(false);
  await page.getByRole("tab", { name: "Напоминания" }).click();
  await expect.poll(listed).not.toHaveLength(0);
  // Asks the server directly, past the page, so it also answers while the page itself is set
  // offline.
  const stored = async () => (await mounted.server.api("manager").get<RemindersReply>("/api/reminders")).body.items;
  return { ...mounted, stored };
}

test("each kind says when it fires, and a blank text goes nowhere", async () => {
  const { stored } = await openReminders();
  // The one full match fixes the order of the parts: text, schedule, repeats left, next time. The
  // checks below look at the schedule of other kinds, and a disabled reminder shows its state
  // where the next time would stand.
  expect(lineOf("график")).toBe("Собрать график на неделю Еженедельно · Пт 12:00 · осталось 6 · след. 17.07 12:00");
  expect(lineOf("аренду")).toContain("Ежемесячно · 31-го 10:30");
  expect(lineOf("точки")).toContain("Каждые 120 мин · выключено");
  await type("Текст", "  ");
  await press("Создать");
  expect(find("#reminderForm [data-form-problem]").textContent).toBe("Введи текст напоминания");
  // Five is the number the server starts with, so an unchanged count means that the refused form
  // created nothing.
  expect(await stored()).toHaveLength(5);
});

test("after a reload without a network a reminder waits, is listed once and fires in the bell", async () => {
  const { server } = await openReminders();
  const { setOnline, toasts, stored } = await openReminders(server, false);
  await type("Текст", "Проверить принтер");
  await press("Создать");
  // The `s` flag lets the dot cross line breaks between the reminder's text and its status.
  await expect.poll(waiting).toMatch(/Проверить принтер.*ожидает отправки/s);
  expect(toasts).toContain("Сохранено на устройстве. Подтверждение сервера — в очереди");
  expect(lineOf("принтер")).toBeUndefined();

  setOnline(true);
  // Neither a kind nor a time was typed, so this row comes from the form's defaults.
  await expect.poll(() => lineOf("принтер")).toContain("Ежедневно · 09:00");
  await expect.poll(waiting).toBe("");
  expect((await stored()).filter(({ text }) => text === "Проверить принтер")).toHaveLength(1);
  // A full day forward passes 09:00 once whatever the hour at which the test runs, so the daily
  // reminder must have fired by then.
  server.switches.setClock(server.world.now() + DAY_MS);
  const { items } = (await server.api("manager").get<NotificationsReply>("/api/notifications")).body;
  expect(items.map(({ body }) => body).join()).toContain("Проверить принтер");
});

test("a reminder that is being typed gives way to another one only when it may", async () => {
  await openReminders();
  const edit = () => control("кассу", "[data-rem-edit]")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await type("Текст", "Позвонить в типографию");
  edit();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  find("#confirmCancelBtn").click();
  // Read at once, without polling: a declined confirmation must leave the typed text as it was.
  expect(typedText()).toBe("Позвонить в типографию");
  edit();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  find("#confirmOkBtn").click();
  await expect.poll(typedText).toBe("Сверить кассу с чеками");
});

test("an edit keeps the reminder's own clock, and the next new one goes by the device's", async () => {
  const { stored } = await openReminders();
  control("кассу", "[data-rem-edit]")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await expect.poll(typedText).toBe("Сверить кассу с чеками");
  await type("Время", "20:15");
  await press("Сохранить изменения");
  await expect.poll(() => lineOf("кассу")).toContain("20:15");

  // An edit is opened and abandoned just before a new reminder is created. If the form held on to
  // the abandoned edit, the new reminder would take over its offset of -180 instead of the
  // device's.
  control("типографию", "[data-rem-edit]")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await press("Отменить правку");
  await type("Текст", "Новое");
  await press("Создать");
  await expect.poll(() => lineOf("Новое")).toBeDefined();
  const offsets = Object.fromEntries(
    (await stored()).map(({ text, offlineState }) => [text, offlineState.tzOffsetMin]),
  );
  // Offsets are counted as getTimezoneOffset does, in minutes that local time lies behind UTC, so
  // -180 means three hours ahead. The new reminder's value is computed here because it depends on
  // the machine that runs the test.
  expect(offsets).toMatchObject({
    "Сверить кассу с чеками": -180,
    "Позвонить в типографию": -180,
    Новое: new Date().getTimezoneOffset(),
  });
});

test("what another device changed meanwhile is shown beside the own change, and nothing is overwritten", async () => {
  const { server, setOnline, stored } = await openReminders();
  setOnline(false);
  control("кассу", "[data-rem-toggle]")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await expect.poll(waiting).toContain("Напоминание · toggle");
  const there = (await stored()).find(({ text }) => text.includes("кассу"));
  const body = { text: "Сверить обе кассы", kind: "daily", timeHm: "21:00", tzOffsetMin: -180 };
  // Posting past the page plays the other device: the toggle queued above still rests on the state
  // before this edit.
  await server.api("manager").post(`/api/reminders/${there?.id}/edit`, body);

  setOnline(true);
  await expect.poll(waiting).toContain("На сервере: Сверить обе кассы");
  // Both halves matter: the other device's text is in place, and `enabled` is still true, so the
  // queued toggle was not applied over it.
  expect((await stored()).find(({ id }) => id === there?.id)).toMatchObject({ text: body.text, enabled: true });
  await press("Убрать отклонённое предложение");
  await press("Убрать");
  await expect.poll(() => lineOf("обе кассы")).toContain("21:00");
  expect(waiting()).toBe("");
});

test("what the server has refused stands in nobody's way: the reminder can be deleted", async () => {
  const { server, setOnline, stored, toasts } = await openReminders();
  // "касс" fits both the first text, "Сверить кассу с чеками", and the later "Обе кассы", so the
  // same helper finds the row before and after the change elsewhere.
  const tap = (mark: string) => control("касс", mark)?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  const there = (await stored()).find(({ text }) => text.includes("кассу"));
  const changeElsewhere = (timeHm: string) =>
    server
      .api("manager")
      .post(`/api/reminders/${there?.id}/edit`, { text: "Обе кассы", kind: "daily", timeHm, tzOffsetMin: -180 });
  // The page has not read this change yet, so the toggle that follows names an outdated state and
  // is turned down while online. The second round below repeats this offline, which leaves a
  // refused entry waiting.
  await changeElsewhere("21:00");
  tap("[data-rem-toggle]");
  await expect.poll(() => toasts).toEqual(["Напоминание изменено на сервере"]);
  await expect.poll(() => lineOf("касс")).toContain("21:00");

  setOnline(false);
  tap("[data-rem-toggle]");
  await expect.poll(waiting).toContain("Напоминание · toggle");
  await changeElsewhere("22:00");
  setOnline(true);
  await expect.poll(waiting).toContain("На сервере: Обе кассы");
  await globals.loadReminders();
  tap("[data-rem-del]");
  find("#confirmOkBtn").click();
  await expect.poll(async () => (await stored()).some(({ id }) => id === there?.id)).toBe(false);
  // Deleting the reminder also has to clear the refused entry that was waiting for it.
  await expect.poll(waiting).toBe("");
});

test("a second press stands on the first, although the list could not be read in between", async () => {
  const { server, stored } = await openReminders();
  const toggle = () => control("кассу", "[data-rem-toggle]")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  const isOn = async () => (await stored()).find(({ text }) => text.includes("кассу"))?.enabled;
  // The toggle's request is held and the list read is set to fail before the request is let go. In
  // any other order the list could be read in between, and the second press would no longer rest
  // on the first one's result alone.
  const held = server.switches.hold({ path: /reminders\/.*\/toggle/ });
  toggle();
  await held.hit;
  const failing = server.switches.refuse({ method: "GET", path: "/api/reminders" }, 500);
  held.off();
  // Reads of the list fail at this point, so the new state cannot have come from one.
  await expect.poll(() => lineOf("кассу")).toContain("выключено");
  failing.off();
  toggle();
  await expect.poll(isOn).toBe(true);
  await expect.poll(waiting).toBe("");
});

test("whoever corrects, switches off or deletes a reminder before its last change is answered is not refused", async () => {
  const { server, stored, toasts } = await openReminders();
  // The beginning "Сверить кас" is shared by the original text, the misspelt correction and the
  // final one, so the row is found throughout.
  const tap = (mark: string) => control("Сверить кас", mark)?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  const title = () => find("#remFormTitle").textContent;
  const kept = async () => (await stored()).find(({ text }) => text.includes("Сверить кас"));
  // Each POST to the reminders takes 300 ms, which lets the next press come before the previous
  // change is answered.
  server.switches.delay({ method: "POST", path: /reminders/ }, 300);
  tap("[data-rem-edit]");
  await expect.poll(title).toBe("Изменить напоминание");
  await type("Текст", "Сверить касу");
  await type("Время", "20:15");
  await press("Сохранить изменения");
  await expect.poll(title).toBe("Новое напоминание");
  tap("[data-rem-edit]");
  await expect.poll(typedText).toBe("Сверить касу");
  await type("Текст", "Сверить кассу вечером");
  tap("[data-rem-toggle]");
  await press("Сохранить изменения");
  // The delayed changes may be answered one after another, so the poll is given more time than its
  // default second.
  await expect
    .poll(kept, { timeout: 5000 })
    .toMatchObject({ text: "Сверить кассу вечером", timeHm: "20:15", enabled: false });
  tap("[data-rem-toggle]");
  tap("[data-rem-del]");
  find("#confirmOkBtn").click();
  await expect.poll(kept, { timeout: 5000 }).toBeUndefined();
  expect([waiting(), toasts.filter((text) => /на сервере|другими данными/.test(text))]).toEqual(["", []]);
});

test("a draft is there again after a reload; without a read of the last 24 hours nothing is taken offline", async () => {
  const { server } = await openReminders();
  await type("Текст", "Недописанное");
  // The remount waits until the draft is on the device; started earlier, it could find nothing to
  // restore.
  await expect
    .poll(async () => (await globalThis.TarkelPWA?.readDeviceDraft("reminders", ""))?.fields.remText)
    .toBe("Недописанное");
  const { setOnline } = await openReminders(server);
  await expect.poll(typedText).toBe("Недописанное");
  expect(find("#remHint").textContent).toBe("Черновик восстановлен на устройстве");

  setOnline(false);
  // One minute past 24 hours puts the last read just outside the period in which work is taken
  // offline.
  vi.setSystemTime(Date.now() + DAY_MS + 60_000);
  await press("Создать");
  await expect
    .poll(() => find("#reminderForm [data-form-problem]").textContent)
    .toContain("сначала войдите с интернетом");
});

test("a hotspot's page in the place of the profile says nothing of the person: the kept list stays, and so does the offline work", async () => {
  const { server } = await openReminders();
  // The answer is a success with an empty object, so only its content, not its status, can show
  // that no person was named.
  server.switches.refuse({ path: "/api/me" }, 200, {});
  await globals.refreshReminders({});
  expect(find("#remNotice").textContent).toContain("Сохранённые данные");
  expect([listed().length, globalThis.TarkelPWA?.OFFLINE.paused]).toEqual([5, false]);
});

test("an observer has no such tab", async () => {
  await mountScreen("settings", "observer", { server: startInProcess() });
  expect(find("#remindersTabBtn").hidden).toBe(true);
});
