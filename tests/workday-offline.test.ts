// The workday through the real outbox, engine and server: what waits on the device arrives once, or can be resolved.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { activeChecks, liveShifts } from "../server/workday/records";
import { type App, expect, TEST_DATE, test } from "./support/app";
import {
  answer,
  button,
  cardOf,
  fieldOf,
  openWorkday,
  storedDay,
  storedShift,
  takingsOf,
  untilDayIsSaved,
  untilLatePartsAreHere,
} from "./support/business-day";
import { watchToasts } from "./support/messages";

const VERA = "Вера Зимина";
const KIRILL = "Кирилл Беляев";
const WAITS = "Сохранено на устройстве — ждёт подтверждения сервера";
/**
 * The pattern takes in shifts, plans and single checks, but not the list read at /api/checks?,
 * which has no slash after the word. WRITE covers several methods: the check test gets PATCH and
 * DELETE back under it.
 */
const COMMAND = { method: "WRITE", path: /^\/api\/(work-day\/(shift|plan)|checks\/)/ };
const SLOW = { timeout: 40_000 };

const chip = (page: Page) => page.locator("#pwaSyncChip");
const planNote = (page: Page) => page.locator("#planNote");
const checkLine = (page: Page, id: string) => page.locator(`#betaChecks [data-check-row="${id}"]`);
/**
 * Gives undefined, not 0, when TarkelPWA has no value, so a poll for an empty queue cannot pass
 * before there is a queue to ask.
 */
const waiting = (page: Page) => page.evaluate(async () => (await TarkelPWA?.queueRecords())?.length);
/**
 * Keeps digits alone, so "1 500 ₽" gives 1500. A minus sign or a decimal point would be lost, an
 * empty text gives 0 and null gives NaN.
 */
const digits = (text: string | null) => Number(text?.replace(/\D/g, ""));
/**
 * Lists the takings of all live shifts under the name. Comparing with [5000] therefore checks the
 * sum and also that the shift exists once; a double delivery would give [5000, 5000].
 */
const storedTakings = (app: App, name: string) =>
  liveShifts(storedDay(app)).flatMap(({ fields }) => (fields.employee_name === name ? fields.revenue : []));

/** Ready to start again without a network. */
async function openSaved(app: App, login: string): Promise<Page> {
  const page = await openWorkday(app, login, { serviceWorker: true });
  // A worker does not necessarily control the page that registered it, and without a controller an
  // offline reload would have nothing to answer it.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
  await untilDayIsSaved(page);
  return page;
}

/**
 * Both waits need the network, so they come before the cut. The cut is made on the context and
 * hits all its tabs, though the waits cover this page alone.
 */
async function goOffline(page: Page): Promise<void> {
  await untilDayIsSaved(page);
  await untilLatePartsAreHere(page);
  await page.context().setOffline(true);
}

/**
 * Works for pages that came from openSaved, since the service worker has to serve the reload.
 */
async function reloadOffline(app: App, page: Page): Promise<void> {
  await page.reload();
  await app.booted(page);
}

/**
 * Waits for the queue to grow by one, so it suits a plan that adds a record. One typed over a plan
 * still waiting in the same tab takes its place and leaves the count as it was; the first test
 * fills the field directly for that reason.
 */
async function queuePlan(page: Page, plan: number): Promise<void> {
  const before = (await waiting(page)) ?? 0;
  await page.locator("#planInput").fill(String(plan));
  await expect.poll(() => waiting(page)).toBe(before + 1);
}

/**
 * Changes the stored day directly, past the API, so it is called before a page opens and reads the
 * day.
 */
function makeClosable(app: App): void {
  storedDay(app).plan = 40_000;
  for (const { fields } of storedDay(app).shifts)
    Object.assign(fields, { location_name: "Причал", camera: "R6", end_time: "23:00" });
}

/**
 * Takes the last active check as the one just delivered, so the id must be read before another
 * check comes.
 */
function newCheck(app: App, amount: number): string {
  app.switches.deliverCheck({ employee: VERA, amount });
  return activeChecks(storedDay(app)).at(-1)?.id ?? "";
}

/**
 * The keys go to whatever has the focus, so this relies on the edit button putting the caret into
 * the amount, where typing replaces the old figure.
 */
async function typeAmount(page: Page, id: string, amount: string): Promise<void> {
  await checkLine(page, id).getByRole("button", { name: "Изменить чек" }).click();
  await page.keyboard.type(amount);
  await page.keyboard.press("Enter");
}

async function giveReason(page: Page, action: string): Promise<void> {
  await page.getByRole("dialog").getByRole("textbox").fill("ошибка в сумме");
  await page.getByRole("dialog").getByRole("button", { name: action }).click();
}

/**
 * The refused proposal goes after a second, confirming button. Escape then closes the queue, so
 * that later clicks reach the day beneath it.
 */
async function removeRefused(page: Page): Promise<void> {
  await chip(page).click();
  const queue = page.getByRole("dialog", { name: "Очередь на устройстве" });
  await expect(queue).toContainText("Ваш вариант сохранён; автоматическая перезапись остановлена.");
  await button(page, "Убрать отклонённое предложение").click();
  await button(page, "Убрать").click();
  await expect(queue).toContainText("В очереди ничего нет");
  await page.keyboard.press("Escape");
}

test.beforeEach(({ app }) => app.switches.usePlainPlan());

test("a shift and a plan that were made and changed offline outlive a reload, hold the day open, and arrive once", async ({
  app,
}) => {
  makeClosable(app);
  const page = await openSaved(app, "manager");
  await goOffline(page);
  await page.locator("#addRowButton").click();
  await page.locator('[data-field="employee"]:focus').fill(KIRILL);
  await page.keyboard.press("Tab");
  // The rest is typed behind the shift's first command, and takes its place.
  await expect.poll(() => waiting(page)).toBe(1);
  const rest = { location: "Причал", camera: "R6", startedAt: "10:00", endedAt: "18:00", revenue: "5000" };
  for (const [field, text] of Object.entries(rest)) await fieldOf(page, KIRILL, field).fill(text);
  await queuePlan(page, 60_000);
  await page.locator("#planInput").fill("50000");
  // Reads the plans out of the queued bodies. [50000] shows that the second plan replaced the
  // first instead of lining up behind it.
  const queuedPlans = () =>
    page.evaluate(async () =>
      (await TarkelPWA?.queueRecords())?.flatMap(({ path, body }) => (path.endsWith("plan") ? body.plan : [])),
    );
  await expect.poll(queuedPlans).toEqual([50_000]);

  await reloadOffline(app, page);
  await expect(takingsOf(page, KIRILL)).toHaveValue("5000");
  await expect(page.locator("#planInput")).toHaveValue("50000");
  await expect(cardOf(page, KIRILL)).toContainText(WAITS);
  await expect(planNote(page)).toHaveText(WAITS);
  const toasts = await watchToasts(page);
  await button(page, "Закрыть смену").click();
  await button(page, "Да").click();
  await toasts.saw(expect.stringContaining("Не все изменения рабочего дня подтверждены сервером"));
  // The shift and the plan still wait, and the attempt to close the day has queued nothing of its
  // own.
  expect(await waiting(page)).toBe(2);

  // Set before the network returns, so that it meets the first command sent. The device gets no
  // answer to that one and has to deliver it again, and the single entry in [5000] shows that the
  // repeat made no second shift. The hit count proves that a reply was really lost.
  const lost = app.switches.dropReply({ ...COMMAND, times: 1 });
  await page.context().setOffline(false);
  await expect.poll(() => storedTakings(app, KIRILL), SLOW).toEqual([5000]);
  await expect(chip(page)).toBeHidden(SLOW);
  await expect(page.locator(".workday-note")).toHaveCount(0);
  expect([lost.hits, storedDay(app).plan, storedDay(app).closedWith]).toEqual([1, 50_000, undefined]);
});

test("a check is lowered and deleted while others keep arriving, and a second browser follows", async ({ app }) => {
  const id = newCheck(app, 1500);
  const [page, colleague] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  const toasts = await watchToasts(page);
  // Reads three figures that should move together: the sum of the checks, one shift's takings and
  // the cash revenue. The tests below compare them with their state before, when the check of 1500
  // was already counted.
  const figures = async (of: Page) => [
    digits((await of.locator(".workday-checks-summary").textContent())?.split("·")[1] ?? ""),
    Number(await takingsOf(of, VERA).inputValue()),
    digits(await of.locator("[data-workday-cash-revenue]").textContent()),
  ];
  await expect(checkLine(page, id)).toBeVisible();
  await untilLatePartsAreHere(page);
  const before = await figures(page);
  const moved = (by: number) => before.map((figure) => figure + by);

  // Zero is not taken as a correction: the check stays at 1500, and the list of commands at the
  // end holds no trace of it.
  await typeAmount(page, id, "0");
  await expect(checkLine(page, id)).toContainText(/1\s500/);
  await checkLine(page, id).getByRole("button", { name: "Изменить чек" }).click();
  await page.keyboard.type("12");
  newCheck(app, 1000);
  const reads = () => app.switches.requests({ path: /^\/api\/checks\?/, login: "manager" }).length;
  const readsBefore = reads();
  // Asks for two further reads of the feed while "12" stands half typed. The "00" typed afterwards
  // must still complete it to 1200, so a repaint may take neither the text nor the caret.
  await expect.poll(reads, SLOW).toBeGreaterThan(readsBefore + 1);
  await page.keyboard.type("00");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog")).toContainText(/Уменьшить сумму чека\?.*1\s500\s₽ → 1\s200\s₽/s);
  newCheck(app, 1000);
  await giveReason(page, "Уменьшить чек");
  await toasts.saw(expect.stringContaining("Чек исправлен · "));
  // Two new checks add 2000, and lowering 1500 to 1200 takes off 300.
  for (const each of [page, colleague]) await expect.poll(() => figures(each), SLOW).toEqual(moved(2000 - 300));
  // The last check may have moved the rows only now, and nobody presses one sooner.
  await sleep(500);
  await checkLine(page, id).getByRole("button", { name: "Удалить чек" }).click();
  await giveReason(page, "Удалить чек");
  await expect(checkLine(colleague, id).locator("[data-check-amount]")).toHaveCSS(
    "text-decoration-line",
    "line-through",
  );
  // Deleting removes the whole check, so the figures lose its original 1500 and not the earlier
  // 300 as well: 2000 − 1500 = 500 above the start.
  await expect.poll(() => figures(page), SLOW).toEqual(moved(2000 - 1500));
  await expect(checkLine(page, id).getByRole("button")).toHaveCount(0);
  expect(app.switches.requests(COMMAND).map(({ method }) => method)).toEqual(["PATCH", "DELETE"]);
});

test("a correction that a colleague's has overtaken is refused, removed, and then the day closes", async ({ app }) => {
  makeClosable(app);
  app.expectError(/409/);
  const id = newCheck(app, 1500);
  const [page, colleague] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  await expect(checkLine(page, id)).toBeVisible();
  await goOffline(page);
  await typeAmount(page, id, "1600");
  await typeAmount(colleague, id, "1700");
  // The colleague's 1700 must be stored before the network returns. Otherwise the queued 1600
  // could arrive first and be accepted, and nothing would be refused.
  await expect.poll(() => activeChecks(storedDay(app)).find((check) => check.id === id)?.amount).toBe(1700);

  await page.context().setOffline(false);
  await expect(chip(page)).toHaveText("Не отправлено: 1 · нажми, чтобы открыть");
  await removeRefused(page);
  await expect(checkLine(page, id)).toContainText(/1\s700/);
  await button(page, "Закрыть смену").click();
  await button(page, "Да").click();
  await expect.poll(() => storedDay(app).closedWith).toBeTruthy();
});

test("a shift that a colleague changed meanwhile asks which version to keep, and holds back no plan", async ({
  app,
}) => {
  app.expectError(/409/);
  const [page, colleague] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  await goOffline(page);
  await takingsOf(page, VERA).fill("7000");
  await expect(cardOf(page, VERA)).toContainText(WAITS);
  await queuePlan(page, 61_000);
  await takingsOf(colleague, VERA).fill("6000");
  await colleague.locator("#planInput").fill("55000");
  // Both of the colleague's values have to be on the server first, so that the queued shift and
  // plan meet a changed day when they arrive.
  await expect.poll(() => [storedTakings(app, VERA), storedDay(app).plan]).toEqual([[6000], 55_000]);

  await page.context().setOffline(false);
  await expect(cardOf(page, VERA)).toContainText("Сбор изменил коллега");
  // The questions must come back after a reload, which shows that the unresolved versions are kept
  // on the device and not just on the screen.
  await page.reload();
  await expect(page.locator("#saveState")).toHaveText("⚠ НЕ сохранено в базу", SLOW);
  await expect(planNote(page)).toContainText(/на сервере 55\s000/);
  await expect(cardOf(page, VERA)).toContainText(/На сервере 6\s000\s₽, у тебя 7\s000\s₽/);
  await answer(page, VERA, /Взять 6\s000/);
  // Typed with a space, yet stored as 61000. Typing the plan again settles its conflict, while the
  // shift's is settled by the answer above.
  await page.locator("#planInput").fill("61 000");
  await expect.poll(() => [storedTakings(app, VERA), storedDay(app).plan]).toEqual([[6000], 61_000]);
  await expect(page.locator(".workday-note")).toHaveCount(0);
});

test("the queue waits out another person, and its owner's two tabs deliver everything once", async ({ app }) => {
  const id = newCheck(app, 1500);
  const first = await openWorkday(app, "manager");
  await expect(checkLine(first, id)).toBeVisible();
  // Read after the check came, so its 1500 is already inside. Correcting it to 1600 later leaves
  // the takings 100 higher.
  const takings = storedShift(app, VERA).fields.revenue;
  await goOffline(first);
  await typeAmount(first, id, "1600");
  await first.locator("#addRowButton").click();
  await first.locator('[data-field="employee"]:focus').fill(KIRILL);
  await takingsOf(first, KIRILL).fill("5000");
  // Two records: the correction and the new shift, whose name and takings travel as one. The plan
  // then makes a third.
  await expect.poll(() => waiting(first)).toBe(2);
  await queuePlan(first, 61_000);
  // The context outlives its closed page and keeps the queue, so later tabs opened in it find the
  // same records.
  const device = first.context();
  await first.close();
  await device.setOffline(false);
  // Copies the cookies of a separate sign-in into this context, which changes the account and
  // leaves the device's storage alone.
  const signIn = async (login: string) => device.addCookies(await (await app.device(login)).context().cookies());

  await signIn("admin");
  const admin = await app.openTab(first, "today");
  // Waits until the queue has started and is idle. Checked sooner, the empty list of commands
  // would prove nothing.
  await admin.waitForFunction(() => TarkelPWA?.OFFLINE.initialized && !TarkelPWA.OFFLINE.syncing);
  await expect(cardOf(admin, VERA)).toBeVisible();
  await expect(chip(admin)).toBeHidden();
  await expect(cardOf(admin, KIRILL)).toHaveCount(0);
  expect(app.switches.requests(COMMAND)).toEqual([]);
  await admin.close();

  await signIn("manager");
  // The tabs open together, so both find the full queue and may try to send it. The exact figures
  // at the end would show a shift or a correction applied twice.
  for (const tab of await Promise.all([app.openTab(first, "today"), app.openTab(first, "today")])) {
    await expect.poll(() => waiting(tab), SLOW).toBe(0);
    await expect.poll(() => tab.evaluate("hasPendingWorkdayWrites()"), SLOW).toBe(false);
    await expect(takingsOf(tab, KIRILL)).toHaveValue("5000");
  }
  expect([storedTakings(app, KIRILL), storedTakings(app, VERA), storedDay(app).plan]).toEqual([
    [5000],
    [takings + 100],
    61_000,
  ]);
});

test("an observer reads the saved day, which says that it is one, and can command nothing", async ({ app }) => {
  const id = newCheck(app, 1500);
  const page = await openSaved(app, "observer");
  await expect(checkLine(page, id)).toBeVisible();
  await goOffline(page);
  await reloadOffline(app, page);
  await expect(page.locator("#saveState")).toHaveText("Нет связи — сохранённая копия дня");
  await expect(takingsOf(page, VERA)).toHaveValue(String(storedShift(app, VERA).fields.revenue));
  await expect(checkLine(page, id)).toBeVisible();
  await expect(page.locator("[data-edit-check-adm], [data-delete-check-adm]")).toHaveCount(0);

  // The expected amount is in minor units: 150000 stands for the check's 1500.
  const body = { amount: 1600, expected_amount_minor: 150_000, check_id: id };
  const command = {
    operation: "check.edit",
    city: "severogorsk",
    current: null,
    entityKey: `workday:${storedDay(app).id}`,
  };
  // Goes past the screen, where the buttons are absent, and asks the page's own code to send the
  // command. It must refuse by itself; the direct API call below then shows that the server
  // refuses too, with 403.
  await expect(
    page.evaluate(
      (sent) =>
        TarkelOfflineOperations?.request(
          `/api/checks/${sent.body.check_id}`,
          { method: "PATCH", body: sent.body },
          sent.command,
        ),
      { body, command },
    ),
  ).rejects.toThrow("Запись недоступна для текущего аккаунта");
  expect((await app.api("observer").send("PATCH", `/api/checks/${id}`, body)).status).toBe(403);
});

test("when the network goes right after a save, the older saved day takes nothing back", async ({ app }) => {
  const page = await openSaved(app, "manager");
  // From here on the page cannot read the day again, so the copy saved on the device stays older
  // than the sums typed next.
  app.switches.cut({ method: "GET", path: new RegExp(`^/api/work-day\\?.*${TEST_DATE}`) });
  await takingsOf(page, VERA).fill("9000");
  await page.locator("#addRowButton").click();
  await page.locator('[data-field="employee"]:focus').fill(KIRILL);
  await takingsOf(page, KIRILL).fill("5000");
  await takingsOf(page, KIRILL).blur();
  await expect.poll(() => [storedTakings(app, VERA), storedTakings(app, KIRILL)]).toEqual([[9000], [5000]]);
  await page.context().setOffline(true);
  // First the open page is checked, then one started afresh from what the device holds. The order
  // matters, since the reload discards the page's memory.
  for (const reloads of [false, true]) {
    if (reloads) await reloadOffline(app, page);
    await expect(page.locator("#saveState")).toHaveText("Нет связи — сохранённая копия дня");
    await expect(takingsOf(page, VERA)).toHaveValue("9000");
    await expect(takingsOf(page, KIRILL)).toHaveValue("5000");
  }
});

test("a plan that is stuck in the network does not win over the one typed back", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const { plan } = storedDay(app);
  const stuck = app.switches.hold({ ...COMMAND, times: 1 });
  await page.locator("#planInput").fill("70000");
  // The first plan must really be held before the next is typed; otherwise the two could merge in
  // the queue and nothing would arrive late.
  await stuck.hit;
  await queuePlan(page, plan);
  await app.fastForward(35_000);
  await expect.poll(() => waiting(page), SLOW).toBe(0);
  // Released after the queue has emptied, so the old 70000 arrives last. It is answered with 200
  // like the others, yet the stored plan must stay as it was typed back.
  stuck.off();
  await expect.poll(() => app.switches.requests(COMMAND).every(({ status }) => status === 200)).toBe(true);
  expect(storedDay(app).plan).toBe(plan);
  await expect(page.locator("#planInput")).toHaveValue(String(plan));
});

for (const isQueued of [true, false]) {
  test(`of two offline tabs' plans the newer stands, ${isQueued ? "queued" : "only in the draft"}`, async ({ app }) => {
    const older = await openWorkday(app, "manager");
    const newer = await app.openTab(older, "today");
    // goOffline looks after the older tab alone, so the newer one's saved day is awaited
    // separately, while there is still a network.
    await untilDayIsSaved(newer);
    await goOffline(older);
    await queuePlan(older, 61_000);
    // Without queuePlan nothing is awaited in the outbox, and the newer plan has to survive
    // through the draft. Both tabs are then left before the network returns, so a fresh tab must
    // sort out which plan stands.
    if (isQueued) await queuePlan(newer, 62_000);
    else await newer.locator("#planInput").fill("62000");
    await newer.goto("about:blank");
    await older.goto("about:blank");
    await older.context().setOffline(false);
    const page = await app.openTab(older, "today");
    await expect.poll(() => storedDay(app).plan, SLOW).toBe(62_000);
    await expect.poll(() => page.evaluate("hasPendingWorkdayWrites()"), SLOW).toBe(false);
    await expect(page.locator("#planInput")).toHaveValue("62000");
  });
}

test("a full device says so, keeps what was typed, and sends it when the network is back", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await goOffline(page);
  // Makes the outbox alone fail as if the disk were full, while other stores go on writing. The
  // replacement is a plain function because it needs the store as its this. It lasts as long as
  // the page, so the sums are delivered at the end although the outbox still refuses them.
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    const outbox = TarkelPWA?.OFFLINE.STORE;
    IDBObjectStore.prototype.put = function (this: IDBObjectStore, row) {
      if (this.name === outbox) throw new DOMException("", "QuotaExceededError");
      return put.call(this, row);
    };
  });
  await takingsOf(page, VERA).fill("9000");
  await page.locator("#planInput").fill("61000");
  await expect(cardOf(page, VERA)).toContainText(
    "Память устройства заполнена. Новые данные не сохранены; очередь и черновики не удалены",
  );
  await page.context().setOffline(false);
  await expect.poll(() => [storedTakings(app, VERA), storedDay(app).plan], SLOW).toEqual([[9000], 61_000]);
});
