/*
 * Exercises the workday's checks in a browser page, against a server whose answers a test can
 * drop, hold or garble and to which it can deliver checks. The helpers open a settled day, work
 * the manual check form and ask the API as the owner, so a test can compare what the page shows
 * with what is stored. A switch is set before the action that it is to affect, and turned off when
 * the page should get its answer or recover.
 */
import type { Page } from "@playwright/test";
import type { DayChecksSnapshot } from "../contracts/checks";
import type { WorkDayReply } from "../contracts/workday-api";
import { OWNERS } from "../lib/settings";
import { type App, expect, TEST_DATE, test } from "./support/app";
import { cardOf, takingsOf } from "./support/business-day";
import { saw } from "./support/messages";

const DAY = `city=severogorsk&date=${TEST_DATE}`;
const MANUAL_CHECK = { method: "POST", path: "/api/checks/manual" };
const VERA = "Вера Зимина";

/**
 * Returns once the layout and the checks have settled. The summary must read 54 first, so that a
 * later 55 can be put down to the test's own check.
 */
async function openDay(app: App, login = "manager"): Promise<Page> {
  const page = await app.open(login, { route: "today" });
  // The checks come first, and the form offers only who is on a card.
  await expect(page.locator(".beta-row").first()).toBeVisible();
  // The late cards move what stands below them, and a forced click does not wait for that.
  await expect(page.locator(".workday-row-place")).toHaveCount(0);
  await expect(page.locator(".workday-checks-summary")).toContainText("54 чека");
  return page;
}

/**
 * Asks the server and not the page, and as the owner whoever drives the page, so a check that is
 * shown but not stored, or stored twice, comes to light. Equal amounts are kept apart: two checks
 * of 1500 give two entries.
 */
async function checksOf(app: App, name: string): Promise<number[]> {
  const { body } = await app.api("owner").get<DayChecksSnapshot>(`/api/checks?${DAY}`);
  return body.items.filter((check) => check.employeeName === name).map((check) => check.amount);
}

/**
 * Gives one entry for each shift under that name, so a person who came out twice is found twice.
 */
async function shiftsOf(app: App, name: string) {
  const { body } = await app.api("owner").get<WorkDayReply>(`/api/work-day?${DAY}`);
  return body.shifts.filter((shift) => shift.employee_name === name);
}

/**
 * Locators are looked up anew at each use, so one object serves before the dialog opens, while it
 * is open and after it has closed.
 */
function manualCheck(page: Page) {
  const dialog = page.getByRole("dialog", { name: "Внести чек" });
  const choice = dialog.getByRole("combobox");
  const amount = dialog.getByLabel("Сумма чека");
  return {
    dialog,
    choice,
    amount,
    hint: dialog.getByRole("status"),
    open: () => page.locator("[data-workday-manual-check-open]").click({ force: true }),
    submit: () => dialog.getByRole("button", { name: "Внести чек" }).click(),
    async fill(label: string, sum: string): Promise<void> {
      // The option is found by a part of its text and chosen by its value. The label has to fit a
      // single option, or the lookup fails as ambiguous; for a person with two shifts it therefore
      // carries the start time as well.
      await choice.selectOption(await choice.locator("option", { hasText: label }).getAttribute("value"));
      await amount.fill(sum);
    },
  };
}

test("a manual check whose reply was lost is found among the day's and counts once; the next one counts too", async ({
  app,
}) => {
  const page = await openDay(app);
  const form = manualCheck(page);
  // The write arrives and its answer does not, so the page has to find out by reading whether the
  // check was stored.
  const lost = app.switches.dropReply(MANUAL_CHECK);
  await form.open();
  // Typed with a space and a decimal comma: 1 500,4 becomes 1500 in the takings, in the list and
  // on the server.
  await form.fill(VERA, "1 500,4");
  await form.submit();
  await expect(form.dialog).toBeHidden();
  await saw(page, "Сервер не ответил, но запись дошла. Чек 1 500 ₽ добавлен: Вера Зимина");
  lost.off();
  await expect(takingsOf(page, VERA)).toHaveValue("1500");
  await expect(page.locator("#betaChecks .workday-check-row").first()).toHaveText(/Вера Зимина\s+CRM\s+1\s500\s₽/);
  expect(await checksOf(app, VERA)).toEqual([1500]);

  // The next customer may have been somebody else's.
  await form.open();
  await expect(form.choice).toHaveValue("");
  await form.fill(VERA, "1500");
  await page.keyboard.press("Enter");
  // An equal sum for the same person is still a second check: 1500 + 1500 = 3000. The search that
  // recovered the first one must not take the second for a repeat.
  await expect(takingsOf(page, VERA)).toHaveValue("3000");
  expect(await checksOf(app, VERA)).toEqual([1500, 1500]);
});

test("the form names what is missing, and neither closes nor sends twice while a check is on its way", async ({
  app,
}) => {
  const page = await openDay(app);
  const form = manualCheck(page);
  await form.open();
  await form.submit();
  await expect(form.hint).toHaveText("Выбери сотрудника из текущего рабочего дня.");
  // The middle character is a letter and not a zero. The form refuses such a text and does not
  // pick the digits out of it.
  await form.fill(VERA, "5о0");
  await form.submit();
  await expect(form.hint).toHaveText("Укажи сумму чека больше нуля.");
  await expect(form.amount).toHaveAttribute("aria-invalid", "true");

  // Only the answer is kept back. The check itself is stored, which is why the takings can already
  // read 500 while the form still waits.
  const held = app.switches.holdReply(MANUAL_CHECK);
  await form.amount.fill("500");
  await form.amount.press("Enter");
  await held.hit;
  // This second Enter, the four presses of Escape and the click beside the dialog all fall into
  // the time of waiting. The single request counted at the end shows that none of them sent the
  // check again.
  await form.amount.press("Enter");
  for (let presses = 0; presses < 4; presses++) await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  await expect(form.dialog).toBeVisible();
  await expect(takingsOf(page, VERA)).toHaveValue("500");
  await expect(form.hint).toHaveText("Сохраняю чек и проверяю запись…");
  held.off();
  await expect(form.dialog).toBeHidden();
  expect(app.switches.requests(MANUAL_CHECK)).toHaveLength(1);
});

test("a colleague closes the day under a check that is being entered: the form says so, and so does its button", async ({
  app,
}) => {
  const page = await openDay(app);
  const form = manualCheck(page);
  await form.open();
  await form.fill(VERA, "700");
  // Closed through the API, past the page, so the open form has to learn of it without any press
  // of its own.
  await app.api("owner").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  // A manager can't open it again.
  const who = `День закрыт — открыть для правок может только владелец или ${OWNERS.partner}.`;
  await expect(form.hint).toHaveText(who);
  // What was typed outlives the closing, although it can't be sent now.
  await expect(form.amount).toHaveValue("700");
  await expect(form.dialog.getByRole("button", { name: "Внести чек" })).toBeDisabled();
  await page.keyboard.press("Escape");
  await expect(form.dialog).toBeHidden();
  // The closed day moves the button, and a forced click does not wait for it to stand still.
  const opener = page.locator("[data-workday-manual-check-open]");
  await expect(opener).toHaveAccessibleDescription(who);
  await expect(opener).toHaveAccessibleName(/^Внести чек/);
  // The press is answered with the same reason that describes the button, and no form opens.
  await form.open();
  await saw(page, who);
  await expect(form.dialog).toBeHidden();
});

test("an observer's check is never sent", async ({ app }) => {
  const page = await openDay(app, "observer");
  // Fills the form in the DOM, where disabled controls don't stand in the way, and submits it by
  // an event. dispatchEvent returns false when a listener has cancelled the event, so false means
  // that the page heard it and stopped it. A missing form would give undefined and fail as well.
  const isHeard = await page.evaluate(() => {
    const form = document.querySelector<HTMLFormElement>("#workdayManualCheckForm");
    form?.querySelector("select")?.options[1]?.toggleAttribute("selected", true);
    form?.querySelector("input")?.setAttribute("value", "500");
    return form?.dispatchEvent(new Event("submit", { cancelable: true }));
  });
  expect(isHeard).toBe(false);
  await expect(page.locator("#workdayManualCheckAmount")).toBeDisabled();
  expect(app.switches.requests(MANUAL_CHECK)).toEqual([]);
});

test("a photographer's first check brings their card along", async ({ app }) => {
  const page = await openDay(app);
  app.switches.deliverCheck({ employee: "Кирилл Беляев", amount: 900 });
  // The last digit of the time and the number of minutes are left open, for the test fixes
  // neither.
  await expect(cardOf(page, "Кирилл Беляев").locator(".beta-sub")).toHaveText(/1 чек\s*18:4\d · \d мин/);
  await expect(takingsOf(page, "Кирилл Беляев")).toHaveValue("900");
});

test("a second shift, picked by Telegram handle, has its own checks and none of the first one's", async ({ app }) => {
  const name = "Анна Ветрова";
  const [first] = await shiftsOf(app, name);
  const page = await openDay(app);
  // The option's value is the handle and its label the name, so a handle typed in capitals must
  // still end as the name in the field.
  await expect(page.locator(`#employeeNamesList option[value="${first?.telegram}"]`)).toHaveAttribute("label", name);
  // Only who has had time to see the first one means a second.
  await page.waitForTimeout(500);
  await page.getByRole("button", { name: "Добавить выход" }).first().click();
  const nameField = page.locator('.beta-row.open [data-field="employee"]');
  await expect(nameField).toBeFocused();
  await page.keyboard.type(`${first?.telegram}`.toUpperCase());
  await page.keyboard.press("Tab");
  await expect(nameField).toHaveValue(name);
  await expect(page.locator('.beta-row.open [data-field="phone"]')).toHaveValue(`${first?.phone}`);
  await page.locator('.beta-row.open [data-field="startedAt"]').fill("1830");
  await page.keyboard.press("Tab");
  // 1830 is typed without a colon and stored as 18:30. The form below names the second shift by
  // that time, so the test goes on only when the server has it.
  await expect
    .poll(async () => (await shiftsOf(app, name)).map((shift) => shift.start_time))
    .toEqual(["11:00", "18:30"]);

  const form = manualCheck(page);
  await form.open();
  await form.fill(`${name} · 18:30`, "700");
  await form.submit();
  // The first shift keeps its 14 checks and 11 400, and the second gets one check and 700. With
  // each sum equal to its own checks, neither shift is listed as a mismatch.
  await expect(cardOf(page, name).locator(".beta-sub-checks")).toHaveText(["14 чеков", "1 чек"]);
  await expect(page.locator("#checksMismatch")).not.toContainText(name);
  expect((await shiftsOf(app, name)).map((shift) => shift.revenue)).toEqual([11_400, 700]);
});

test("while the checks cannot be read the confirmed ones stay, marked, and recover by themselves", async ({ app }) => {
  const page = await openDay(app);
  // Garbled before the check is delivered, so the page can't read the news: the summary stays at
  // 54 and moves to 55 only after the reads are whole again.
  const broken = app.switches.garble({ method: "GET", path: "/api/checks" });
  app.switches.deliverCheck({ employee: VERA, amount: 600 });
  const status = page.locator("[data-workday-checks-state]");
  await expect(status).toHaveText("Не удалось обновить чеки · последние подтверждённые");
  await expect(page.locator(".workday-checks-summary")).toContainText("54 чека");
  broken.off();
  await expect(page.locator(".workday-checks-summary")).toContainText("55 чеков");
  await expect(status).toBeHidden();
});

test("the pickers follow the city, and are still filled after its settings change", async ({ app }) => {
  const page = await openDay(app, "owner");
  const offered = (name: string) => page.locator(`#employeeNamesList option[value="${name}"]`);
  const points = page.locator("#pointNamesList option");
  await expect(offered(VERA)).toHaveCount(1);
  await expect(offered("Олег Тихонов")).toHaveCount(0);

  const [city] = (await app.api("owner").get<{ cities: { id: string }[] }>("/api/cities")).body.cities;
  const changed = await app.api("owner").send("PATCH", `/api/cities/${city?.id}`, { admin_pct: 0.25 });
  expect(changed.status).toBe(200);
  // Loads the cities again, after which both pickers must still have their options.
  await page.evaluate("refreshCities()");
  await expect(offered(VERA)).toHaveCount(1);
  await expect(points.first()).toBeAttached();

  await page.evaluate('selectCity("primorsk")');
  await expect(offered(VERA)).toHaveCount(0);
  // An empty list would also lack the name, so at least one option has to be there.
  await expect(page.locator("#employeeNamesList option").first()).toBeAttached();
});

test("on a phone a tap at the lower edge of a check's pencil corrects that check", async ({ app }) => {
  const page = await app.open("manager", { route: "today", phone: true });
  const card = cardOf(page, "Анна Ветрова");
  await card.locator("[data-beta-toggle]").first().tap();
  const check = card.locator("[data-check-row]").nth(1);
  // The position counts from the button's upper left corner. A forced tap lands on that point
  // whatever lies on top, so the focus in this row's field shows that the row itself received it.
  await check
    .getByRole("button")
    .first()
    .tap({ position: { x: 22, y: 41 }, force: true });
  await expect(check.getByRole("textbox")).toBeFocused();
});
