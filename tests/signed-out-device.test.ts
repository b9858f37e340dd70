// A phone is lost, a manager leaves, a laptop is shared: whoever is signed out reads nothing more on that device.
import type { Page } from "@playwright/test";
import { asRecord, asRecords, asText } from "../lib/parse";
import { openSession } from "../server/ground/sessions";
import { type App, expect, test } from "./support/app";
import { button } from "./support/business-day";

/**
 * Names the write that waits. The refusal, the later answer and the count of requests all match by
 * it, and the queue gets its path, so they speak of the same request.
 */
const COMMENTS = { method: "POST", path: "/api/tasks/5/action" };
/**
 * Route to open, and the piece of an API path that must turn up in the device's storage once that
 * screen's answer has been kept.
 */
const SCREENS = {
  payroll: "/api/payroll?",
  leads: "/api/leads",
  employees: "/api/employees",
  history: "/api/audit",
};

/** Everything that a script, or anybody with the browser's tools, can read on the device. */
function storedOn(page: Page): Promise<string> {
  // Joins both web storages and the records of all IndexedDB stores into one text, so that a plain
  // substring search tells whether something is left. The helper stands inside because `evaluate`
  // sends the function to the page as source, without the variables around it.
  return page.evaluate(async () => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const texts = [JSON.stringify([{ ...localStorage }, { ...sessionStorage }])];
    for (const { name = "" } of await indexedDB.databases()) {
      // Opened without a version, a database keeps the one it has, so looking at it starts no
      // upgrade.
      const database = await resultOf(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        texts.push(JSON.stringify(await resultOf(database.transaction(store).objectStore(store).getAll())));
      }
      // A connection left open would block the page when it deletes or upgrades this database.
      database.close();
    }
    return texts.join("\n");
  });
}

/** Has read the city's people, its payroll and its leads, and has left a note and a comment that waits. */
async function workAsOwner(app: App, page: Page) {
  // One screen after the other: the next hash is set only when the answer of the last one is in
  // storage, so that no read is cut off by leaving too early.
  for (const [route, path] of Object.entries(SCREENS)) {
    await page.evaluate((to) => {
      location.hash = to;
    }, route);
    await expect.poll(() => storedOn(page), { timeout: 20_000 }).toContain(path);
  }
  await page.evaluate(() => {
    localStorage.setItem("tq:shiftnote:severogorsk", "Долг Анне 4321");
    localStorage.setItem("tk:sum-changes-told", '["shipment 2026-07-10 18549"]');
  });
  await expect.poll(() => page.evaluate(() => localStorage.getItem("tarkel:prefs-unsent"))).toBeNull();

  // The names come from the server under another login, not from the page, so the search does not
  // depend on what the device happens to hold.
  const { body } = await app.api("manager").get("/api/employees?city=severogorsk");
  const people = asRecords(asRecord(body).employees);
  // Empty texts are dropped: every string includes the empty one, so it would count as found even
  // on a bare device.
  const traces = people.flatMap(({ full_name, phone }) => [asText(full_name), asText(phone)]).filter(Boolean);
  const secrets = [...traces, app.account("owner").fullName, "surplusBeside", "Долг Анне 4321", "18549"];
  const found = async () => {
    const stored = await storedOn(page);
    return secrets.filter((secret) => stored.includes(secret));
  };
  // All of them must be found first, or an empty result after the sign-out would prove nothing.
  // `filter` keeps the order, so the two lists can be compared as they are.
  expect(await found()).toEqual(secrets);
  return { found };
}

test("a session that was ended from elsewhere opens nothing without a network, and what waits still leaves", async ({
  app,
}) => {
  const page = await app.open("owner");
  const { found } = await workAsOwner(app, page);
  // Set before the comment is queued, so that it cannot leave while the owner is still signed in.
  const away = app.switches.refuse(COMMENTS);
  await page.evaluate(
    (path) => TarkelPWA?.queueWrite(path, { action: "comment", client_key: "comment-1" }),
    COMMENTS.path,
  );
  app.expectError(/401/);
  // An open page would leave for the sign-in by itself, just when the test does.
  await page.goto("about:blank");
  // Done while the tab shows a blank page, so the device first hears of it at the next opening.
  app.switches.revokeSessions("owner");
  await page.goto("/");
  await expect(page).toHaveURL("/login");
  await expect(page.getByRole("alert")).toHaveText("Твой доступ изменился. Войди ещё раз");
  await expect(page.locator("#unsentChecks")).toContainText("записей: 1");
  // The copies are gone while the line above still counts one waiting record: clearing must spare
  // the queue.
  await expect.poll(found).toEqual([]);

  const outage = app.switches.cut({ path: /^\/api\// });
  // With the API cut, the page itself is answered from the built file on disk, so the shell opens
  // and has to decide by what the device holds.
  const shell = `${process.env.DIST_DIR ?? "dist"}/index.html`;
  await page.route("/", (route) => route.fulfill({ path: shell }));
  await page.goto("/#payroll");
  await button(page, "Офлайн-режим").click();
  await expect(page.getByText("Нет действующего сохранённого доступа")).toBeVisible();
  expect(await found()).toEqual([]);

  outage.off();
  away.off();
  // The comment is now answered with a made-up success. It stands before the sign-in, since the
  // queue may go out as soon as the owner is back.
  app.switches.refuse(COMMENTS, 200, { ok: true });
  await page.unroute("/");
  await page.goto("/login");
  await page.getByLabel("Логин").fill("owner");
  await page.getByLabel("Пароль", { exact: true }).fill("demo");
  await button(page, "Войти").click();
  await page.waitForURL(`${app.url}/`);
  await app.booted(page);
  // The last request must carry the owner's login: the comment went out under the new session, not
  // merely sometime before.
  await expect.poll(() => app.switches.requests(COMMENTS).at(-1)?.login, { timeout: 20_000 }).toBe("owner");
  // `found` was empty after the sign-out, so this note had left the device; it must come back
  // under the same key.
  await expect.poll(() => page.evaluate(() => localStorage.getItem("tq:shiftnote:severogorsk"))).toBe("Долг Анне 4321");
});

test("whoever is signed out while typing reads why, and finds the text again", async ({ app }) => {
  const page = await app.open("manager", { route: "finance" });
  await page.evaluate("openExpenseDialog('expense')");
  // A locator is looked up anew at each use, so the same one serves the dialog that is opened
  // after the next sign-in.
  const comment = page.getByRole("dialog").getByLabel("Комментарий");
  await comment.fill("Штатив для Причала");
  app.expectError(/401/);
  app.switches.revokeSessions("manager");
  // Moves the page's clock by a minute, so that its own timers make it ask the server and meet the
  // 401.
  await app.fastForward(60_000);
  await page.waitForURL("/login");
  await expect(page.getByRole("alert")).toHaveText("Твой доступ изменился. Войди ещё раз, набранное сохранено");
  await page.getByLabel("Логин").fill("manager");
  await page.getByLabel("Пароль", { exact: true }).fill("demo");
  await button(page, "Войти").click();
  await page.waitForURL(`${app.url}/`);
  await app.booted(page);
  await page.evaluate("location.hash = 'finance'");
  await page.evaluate("openExpenseDialog('expense')");
  await expect(comment).toHaveValue("Штатив для Причала");
});

test("nothing of a person stays after «Выйти»", async ({ app }) => {
  const page = await app.open("owner");
  const { found } = await workAsOwner(app, page);
  await page.locator("#profileButton").click();
  await page.getByRole("menuitem", { name: "Выйти" }).click();
  await page.waitForURL("/login");
  await expect.poll(found).toEqual([]);
});

test("an account that is removed from the device takes its copies along, and leaves the next person theirs", async ({
  app,
}) => {
  const page = await app.device("owner");
  // Read straight after the owner's device was made, while that session is still the last. The
  // admin's session gets the same device, which puts both accounts into one profile menu.
  const device = app.world.sessions.at(-1)?.device;
  openSession(app.world, app.account("admin"), "", "127.0.0.1", device);
  await page.goto("/");
  await app.booted(page);
  await workAsOwner(app, page);

  // Looks up one account's saved leads under a key such as `a:7|/api/leads?city=severogorsk`, for
  // an account id of 7. The id is asked through that login's own API client, so it does not matter
  // who is signed in on the page.
  const leadsOf = async (login: string) => {
    const { accountId } = asRecord(asRecord((await app.api(login).get("/api/me")).body).user);
    return page.evaluate((path) => TarkelPWA?.snapshotRow(path), `a:${accountId}|/api/leads?city=severogorsk`);
  };
  const owner = app.account("owner").fullName;
  await page.locator("#profileButton").click();
  await button(page, `Переключиться на ${app.account("admin").fullName}`).click();
  await page.waitForURL(`${app.url}/`);
  await app.booted(page);
  await page.goto("/#leads");
  await expect.poll(() => leadsOf("admin"), { timeout: 20_000 }).toBeTruthy();
  // Both copies must be there side by side before the removal, or the checks after it could pass
  // without anything having been told apart.
  expect(await leadsOf("owner")).toBeTruthy();

  await page.locator("#profileButton").click();
  await button(page, `Убрать аккаунт ${owner} с этого устройства`).click();
  await page.locator("#confirmOkBtn").click();
  await expect.poll(() => leadsOf("owner")).toBeUndefined();
  expect(await leadsOf("admin")).toBeTruthy();
  // This text was among the secrets that `workAsOwner` found on the device, so its absence shows
  // that more than the leads row went.
  expect(await storedOn(page)).not.toContain("surplusBeside");
});
