/*
 * Takes a photographer's cabinet through lost networks, refused checks, sign-outs and a move to
 * another city, and checks that an entered sum is neither lost nor counted twice. The usual path
 * is to reach a known total, disturb the line with switches or the context's offline mode, enter
 * something, and restore the line. What reached the server is then read from the shift total, the
 * manager's workday or the request log. Other tests cover the manager's read-only look into a
 * cabinet and the styling of a tab.
 */
import type { Page } from "@playwright/test";
import type { RosterEmployee } from "../contracts/team";
import { sleep } from "../lib/async";
import { type App, expect, TEST_DATE, test } from "./support/app";
import { button, openWorkday, takingsOf } from "./support/business-day";
import { saw } from "./support/messages";

/**
 * Waiting for the total also proves that the list has been read, so a caller may cut the line
 * right after.
 */
async function openChecks(page: Page, total = /11\s400\s₽/): Promise<void> {
  await page.getByRole("button", { name: "Открыть меню" }).click();
  await page.locator("#portalTabs").getByRole("button", { name: "Чеки" }).click();
  await expect(page.locator("#checkShiftTotal")).toHaveText(total);
}

async function keepsCabinetFiles(): Promise<boolean> {
  // Runs inside the page, so it may use no name from the test module. The browser's resource log
  // gives the scripts fetched so far, and each must lie in some cache; ignoreSearch lets an entry
  // match whatever its query. With no script fetched it answers true.
  const files = performance.getEntriesByType("resource").filter(({ name }) => name.includes("/assets/js/"));
  return (await Promise.all(files.map(({ name }) => caches.match(name, { ignoreSearch: true })))).every(Boolean);
}

test("two checks entered without a network reach the manager's card once, after the page was closed", async ({
  app,
}) => {
  const manager = await openWorkday(app, "manager");
  const page = await app.open("photographer", { phone: true });
  const submit = page.getByRole("button", { name: "Пробить", exact: true });
  await openChecks(page);
  await page.context().setOffline(true);

  await page.locator("#checkAddBtn").click();
  await page.locator("#checkQuickRow").getByRole("button", { name: "+500" }).click();
  await submit.click();
  await saw(page, "Чек ожидает подтверждения · сохранён на устройстве");
  // Sooner it would be the second half of a double tap.
  await page.waitForTimeout(500);
  await page.locator("#checkAddBtn").click();
  await page
    .locator("#checkQuickRow")
    .getByRole("button", { name: /1\s000/ })
    .click();
  await page.locator("#checkQuickRow").getByRole("button", { name: "+100" }).click();
  await expect(page.locator("#checkAmountInput")).toHaveValue(/^1\s100$/);
  await submit.click();
  await expect(page.locator("#checkDialog")).toBeHidden();
  // The newest check comes first. Waiting checks stand in the list but are left out of the total,
  // which stays at 11 400.
  await expect(page.locator(".own-check.is-waiting")).toHaveText([/1\s100\s₽.*не подтверждён/s, /500\s₽/]);
  await expect(page.locator(".own-check.is-waiting").first()).toBeInViewport();
  await expect(page.locator("#checkShiftTotal")).toHaveText(/11\s400/);

  await page.close();
  // The context outlives its page and keeps the stored checks, so the new tab finds them once the
  // network is back.
  await page.context().setOffline(false);
  const reopened = await app.openTab(page);
  // 11 400 + 500 + 1 100 = 13 000; a check counted twice would overshoot this.
  await expect(reopened.locator("#checkShiftTotal")).toHaveText(/13\s000\s₽/);
  await expect(reopened.locator(".own-check.is-waiting")).toHaveCount(0);
  await manager.bringToFront();
  await expect(takingsOf(manager, "Анна Ветрова")).toHaveValue(/13\s?000/);
});

test("whoever signs out over a check that waits is told of it, and it leaves at their next sign-in", async ({
  app,
}) => {
  const page = await app.open("photographer", { phone: true });
  await openChecks(page);
  // Here the network is up and the server refuses, which must leave the check waiting just as a
  // lost line does.
  const sick = app.switches.refuse({ method: "POST", path: "/api/my/check" });
  await page.locator("#checkAddBtn").click();
  await page.locator("#checkAmountInput").fill("650");
  await page.keyboard.press("Enter");
  await expect(page.locator(".own-check.is-waiting")).toHaveText(/650/);
  await page.getByRole("button", { name: "Открыть меню" }).click();
  const signOut = page.getByRole("link", { name: "Выйти из всех аккаунтов" });
  await page.context().setOffline(true);
  await signOut.click();
  await saw(page, expect.stringContaining("Выйти можно, когда она появится."));
  await page.context().setOffline(false);
  await signOut.click();
  await expect(page.locator("#confirmDialog")).toContainText("Не отправлено записей: 1.");
  await button(page, "Отмена").click();
  await signOut.click();
  await button(page, "Всё равно выйти").click();
  await page.waitForURL("/login");

  // Somebody who has left can never send it.
  const account = app.account("photographer");
  // The closed account makes the sign-in fail, so the login page itself has to report the check
  // that cannot leave.
  account.isClosed = true;
  const signIn = async () => {
    await page.getByLabel("Логин").fill("photographer");
    await page.getByLabel("Пароль", { exact: true }).fill("demo");
    await button(page, "Войти").click();
  };
  app.expectError(/400.*\/login/);
  await signIn();
  await expect(page.getByRole("alert")).toHaveText("Доступ закрыт. Обратись к руководителю");
  const unsent = page.getByRole("status");
  await expect(unsent).toContainText("Не отправлено с этого устройства: 1 чек.");
  // The count is shown to whoever opens the page but the sum is not: it stays folded away until
  // somebody asks.
  await expect(unsent.getByText(/650\s₽/), "anybody may hold the phone").toBeHidden();
  await unsent.getByText("Вход закрыт?").click();
  await expect(unsent.getByText(/650\s₽/)).toBeVisible();
  await expect(unsent).toContainText("Назови их менеджеру");

  account.isClosed = false;
  sick.off();
  await signIn();
  // 11 400 + 650 = 12 050, so the check left without being entered again.
  await openChecks(page, /12\s050\s₽/);
});

test("a manager looks into a cabinet, can write nothing there, and comes back to their own screen", async ({ app }) => {
  // The summary has a toast of its own, which may come late.
  const page = await app.open("manager", { route: "settings" });
  // The function is a page global, so the call is passed as source text; JSON.stringify turns the
  // id into a valid literal in it.
  await page.evaluate(`openEmployeePortalPreview(${JSON.stringify(app.account("photographer").employeeId)})`);
  await page.locator("#portalTabs").getByRole("button", { name: "Чеки" }).click();
  await expect(page.locator("#checkShiftTotal")).toHaveText(/11\s400\s₽/);
  await page.locator("#checkAddBtn").click();
  await saw(page, "Просмотр как фотограф — запись недоступна");
  await page.getByRole("link", { name: "Выйти из просмотра кабинета" }).click();
  await expect(page.locator(".app-shell")).toBeVisible();
});

test("started without a network, the cabinet shows the saved list and takes a check", async ({ app }) => {
  // The line may go before the worker has fetched the side blocks. The check must do without them.
  app.expectError(/ERR_FAILED .*\/assets\/js\//);
  const page = await app.open("photographer", { phone: true, serviceWorker: true });
  await openChecks(page);
  // These waits have to come before the cut: a reload without a line needs the worker in control,
  // the list saved, the employee known and the scripts cached.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await expect.poll(() => page.evaluate("TarkelOfflineOperations.whenReadSaved('/api/my/checks')")).toBe(true);
  await expect.poll(() => page.evaluate("Boolean(state.portalEmployee)")).toBe(true);
  await expect.poll(() => page.evaluate(keepsCabinetFiles)).toBe(true);
  const cut = app.switches.cut({});
  await page.context().setOffline(true);
  await page.reload();
  await expect(page.locator("#checkNotice")).toContainText("Сохранённые данные");
  await page.locator("#checkAddBtn").click();
  await page.locator("#checkAmountInput").fill("800");
  await page.keyboard.press("Enter");
  await saw(page, "Чек ожидает подтверждения · сохранён на устройстве");

  // Both barriers have to go before the check can leave; then 11 400 + 800 = 12 200.
  cut.off();
  await page.context().setOffline(false);
  await expect(page.locator("#checkShiftTotal")).toHaveText(/12\s200\s₽/);
  await expect(page.getByRole("img", { name: "Онлайн" })).toBeVisible();
});

test("on the board a saved check takes the place of the refusal before it", async ({ app }) => {
  app.expectError(/status of 400.*\/api\/my\/check/);
  const page = await app.open("photographer", { phone: true });
  await button(page, "Пробить чек").click();
  await page.locator("#checkAmountInput").fill("5000000");
  // The waiter is set up before the key press, or a quick answer could slip past it.
  const refused = page.waitForResponse((response) => response.status() === 400);
  await page.keyboard.press("Enter");
  await refused;
  await expect(page.locator("#checkSubmit")).toBeEnabled();
  // Typing goes to whatever has the focus, so the refusal must leave the field ready for a new
  // sum: 500, not digits added to 5000000.
  await page.keyboard.type("500");
  await page.keyboard.press("Enter");
  await saw(page, "Чек сохранён: 500 ₽");
});

test("goods are sold without a network by somebody who has opened only the board", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  // The goods must be saved before the line goes, since the sale form is first opened offline.
  await expect.poll(() => page.evaluate("TarkelOfflineOperations?.whenReadSaved('/api/my/addon-sales')")).toBe(true);
  await page.context().setOffline(true);
  await page.getByRole("button", { name: "Допродажа" }).click();
  await page.locator("[data-addon-select]").first().click();
  await page.locator("#addonSaleSubmit").click();
  await saw(page, "Допродажа ожидает подтверждения · сохранена на устройстве");
  await page.context().setOffline(false);
  const sales = () => app.switches.requests({ method: "POST", path: "/api/my/addon-sales" });
  await expect.poll(() => sales().map(({ status }) => status)).toEqual([200]);
});

async function moveToPrimorsk(app: App): Promise<void> {
  const director = app.api("owner");
  const { employees } = (await director.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
  const card = employees.find(({ id }) => id === app.account("photographer").employeeId);
  // The whole card is sent back with only the city replaced, so the other fields keep their
  // values.
  await director.post("/api/employees", { ...card, city: "primorsk" });
  await director.post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await app.fastForward(90_000);
}

test("whoever's shift has ended after a move goes on in the new city, with the next sum that they are typing", async ({
  app,
}) => {
  app.expectError(/409 .*\/api\/my\/check/);
  const page = await app.open("photographer", { phone: true });
  await openChecks(page);
  // Nothing tells the page of the move before the next sum is being typed.
  const unanswered = app.switches.refuse({ method: "GET", path: /^\/api\/(me|my\/(profile|galleries))$/ });
  await moveToPrimorsk(app);

  const amount = page.getByLabel("Сумма чека");
  // The page still believes in the old city, so this check is refused with 409 and must stay in
  // the list, marked as belonging elsewhere.
  await page.locator("#checkAddBtn").click();
  await amount.fill("1200");
  await page.keyboard.press("Enter");
  await expect(page.locator(".own-check.is-waiting")).toHaveText(/1\s200\s₽.*в другом аккаунте или городе/s);
  await page.locator("#checkAddBtn").click();
  await amount.fill("1300");
  // Released while 1300 stands in the form: the page learns of the move, renews itself and has to
  // carry the half-typed sum across.
  unanswered.off();
  await app.fastForward(15_000);
  await saw(page, "Эту сумму ты набирал, когда страница обновилась. Проверь её и нажми «Пробить».");
  await expect(amount).toHaveValue(/^1\s300$/);
  // An Enter that comes as the form opens was meant for something else.
  await sleep(800);
  await page.keyboard.press("Enter");
  // The new city begins from zero, so the total is 1 300 and not 11 400 + 1 300. The waiting 1 200
  // is not carried into it either.
  await expect(page.locator("#checkShiftTotal")).toHaveText(/^1\s300/);
  await expect(page.locator(".own-check.is-waiting")).toHaveText(/1\s200\s₽/);
});

test("a phone that hears of a move from the own profile takes the next check in the new city", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  await openChecks(page);
  // The lookahead spares only /api/me and /api/my/profile, so /api/my/checks is refused. The login
  // limits this to the phone, and the owner's read of the employees in moveToPrimorsk still works.
  const others = { method: "GET", path: /^\/api\/(?!me$|my\/profile$)/, login: "photographer" };
  const unanswered = app.switches.refuse(others);
  await moveToPrimorsk(app);
  const profileRead = page.waitForResponse(/my\/profile/);
  await page.getByRole("button", { name: "Открыть меню" }).click();
  await page.locator("#portalTabs").getByRole("button", { name: "Профиль" }).click();
  // finished waits for the body and not just the headers, so the profile is complete before the
  // other reads are allowed.
  await (await profileRead).finished();
  unanswered.off();
  await expect(page.locator("#portalRoot")).toContainText("Приморск");
  await openChecks(page, /^0/);
  await page.locator("#checkAddBtn").click();
  await page.getByLabel("Сумма чека").fill("1300");
  await page.keyboard.press("Enter");
  await expect(page.locator("#checkShiftTotal")).toHaveText(/^1\s300/);
});

test("a tab that another area draws looks the same when the cabinet begins with it", async ({ app }) => {
  const page = await app.open("photographer2", { phone: true });
  const lesson = page.locator("[data-acad-lesson].portal-entry");
  const look = () =>
    lesson.evaluate((entry) =>
      ["display", "padding", "gap"].map((name) => getComputedStyle(entry).getPropertyValue(name)),
    );
  // A dispatched event needs no visible target, so the menu may stay closed.
  await page.locator("#portalTabs [data-portal-tab=academy]").dispatchEvent("click");
  await expect(lesson).toBeAttached();
  const before = await look();
  await page.reload();
  await expect(lesson).toBeAttached();
  // Asking for flex keeps two equally unstyled looks from passing as a match.
  expect([before[0], await look()]).toEqual(["flex", before]);
});
