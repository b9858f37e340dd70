/*
 * Follows the app from the sign-in to its first screen, for several accounts and through starts
 * that go wrong. Failures are switched on through `app.switches` ahead of the step that is to meet
 * them, and taken off again where a recovery is to be shown. Its log of requests tells what was
 * asked and how often, which the screen alone would not show. Where a start is not meant to
 * finish, the page is opened with `booted: false`, so that the test can look at the phase in which
 * it stopped.
 */
import { expect, test } from "./support/app";
import { openWorkday, storedShift, takingsOf } from "./support/business-day";
import { saw } from "./support/messages";

const FAILURE = "Не удалось загрузить CRM";

test("a signed-out visitor signs in and lands on the summary of the own city", async ({ app }) => {
  const page = await app.device();
  await page.goto("/");
  await expect(page).toHaveURL(/\/login/);
  await page.locator("[name=login]").fill("manager");
  await page.locator("[name=password]").fill("demo");
  await page.keyboard.press("Enter");
  await expect(page.locator("#summaryPage")).toBeVisible();
  // The splash must be gone from the document, not just hidden.
  await expect(page.locator("#bootSplash")).toHaveCount(0);
  await expect(page).toHaveTitle("Сводные · Северогорск — Tarkel Operations");
});

for (const [login, shell] of Object.entries({
  owner: "#summaryPage",
  admin: "#summaryPage",
  manager: "#summaryPage",
  regional: "#summaryPage",
  observer: "#summaryPage",
  recruiter: "#recruitingPage",
  photographer: "#portalRoot",
  photographer2: "#portalRoot",
})) {
  test(`${login} lands in ${shell}`, async ({ app }) => {
    const page = await app.open(login);
    await expect(page.locator(shell)).toBeVisible();
    // The city list belongs to the managers' shell: a recruiter's start must ask for it, a
    // photographer's must not ask even once.
    expect(app.switches.requests({ path: "/api/cities" }).length > 0).toBe(shell !== "#portalRoot");
  });
}

for (const [login, shell] of [
  ["manager", "#summaryPage"],
  ["photographer", "#portalRoot"],
] as const) {
  test(`a browser of 2022 signs in and opens ${shell}: what it lacks stops no other part`, async ({ app }) => {
    const page = await app.device();
    // An init script runs ahead of the page's own scripts in each document, so the sign-in page
    // and the app after it both start without these features.
    await page.addInitScript(() => {
      // Each name is paired with the object that holds it itself, because deleting reaches no
      // inherited property. A name that the browser does not have does no harm.
      const young: [owner: object, names: string][] = [
        [Array.prototype, "toSorted toReversed toSpliced with"],
        [AbortSignal, "any timeout"],
        [URL, "canParse"],
        [Response, "json"],
        [Element.prototype, "checkVisibility"],
        [HTMLElement.prototype, "popover showPopover hidePopover togglePopover"],
        [Navigator.prototype, "locks userActivation connection"],
        [globalThis, "BroadcastChannel Notification requestIdleCallback scheduler Temporal"],
      ];
      for (const [owner, names] of young) for (const name of names.split(" ")) Reflect.deleteProperty(owner, name);
    });
    await page.goto("/");
    await page.locator("[name=login]").fill(login);
    await page.locator("[name=password]").fill("demo");
    await page.keyboard.press("Enter");
    // A digit, a space and the rouble sign: a sum has been drawn, so data came through and not
    // just an empty shell. `\s` matches a non-breaking space too.
    await expect(page.locator(shell)).toContainText(/\d\s₽/);
  });
}

test("a failing profile read shows the failure screen, and «Повторить» opens the app", async ({ app }) => {
  const outage = app.switches.refuse({ path: "/api/me" }, 500);
  const page = await app.open("manager", { booted: false });
  await expect(page.getByRole("alert")).toContainText(FAILURE);
  await expect(page.locator("[data-boot-phase]")).toHaveText("Проверка входа");
  // Nothing was saved for offline use here, so this way is refused. The screen must survive that
  // and still offer «Повторить», which works once the refusal is off.
  await page.getByRole("button", { name: "Офлайн-режим" }).click();
  await expect(page.locator("[data-boot-phase]")).toContainText("Нет действующего сохранённого доступа");
  outage.off();
  await page.getByRole("button", { name: "Повторить" }).click();
  await expect(page.locator("#summaryPage")).toBeVisible();
});

test("a profile read slower than the early limit is asked for once more", async ({ app }) => {
  // Only the first request is held, and it is not let go in this test. The start can therefore
  // finish only through a second one, and the count of 2 shows that it asked no further.
  app.switches.hold({ path: "/api/me", times: 1 });
  const page = await app.open("manager");
  await expect(page.locator("#summaryPage")).toBeVisible();
  expect(app.switches.requests({ path: "/api/me" })).toHaveLength(2);
});

test("without the city list a manager is warned and goes on; a recruiter cannot", async ({ app }) => {
  // Stands for both accounts. The manager's start finishes with a warning, while the recruiter's
  // stops in the phase that loads the cities, hence `booted: false` there.
  app.switches.refuse({ path: "/api/cities" }, 500);
  app.expectError(/Нет доступного города для найма/);
  const manager = await app.open("manager");
  await saw(manager, expect.stringContaining("Часть данных не загрузилась"));
  const recruiter = await app.open("recruiter", { booted: false });
  await expect(recruiter.locator("[data-boot-phase]")).toHaveText("Загрузка городов");
});

test("a lost style sheet is asked for again, and a lost script says so at once", async ({ app }) => {
  // Lost once, so the second request gets through. The sidebar's computed position shows that the
  // sheet was applied, not merely fetched.
  app.switches.refuse({ path: /^\/styles\.css/, times: 1 }, 500);
  const page = await app.open("manager");
  await expect(page.locator(".sidebar")).toHaveCSS("position", /sticky|fixed/);

  app.switches.refuse({ path: /\/page\.js/ }, 500);
  // Returns as soon as the new document begins to arrive. The 15 s below are thus counted from
  // there and end before the guard's 20 s, so the message must come from the lost script itself.
  await page.reload({ waitUntil: "commit" });
  // The guard's own patience is 20 s.
  await expect(page.locator("[data-boot-phase]")).toHaveText("Загрузка интерфейса", { timeout: 15_000 });
});

test("a module of the page that fails as it starts does not take the others with it", async ({ app }) => {
  app.expectError(/no sidebar/);
  const page = await app.device("manager");
  await page.addInitScript(() => {
    const usual = matchMedia;
    // One query gets a list whose `matches` throws when it is read; the others work as usual. A
    // getter put on the list itself hides the one it inherits, so the failure comes inside the
    // module that asks for this width.
    globalThis.matchMedia = (query) => {
      const list = usual.call(window, query);
      const fail = () => {
        throw new Error("no sidebar");
      };
      return query === "(min-width: 1101px)" ? Object.defineProperty(list, "matches", { get: fail }) : list;
    };
  });
  await page.goto("/#tasks");
  await app.booted(page);
  await expect(page.locator("#tasksPage")).toBeVisible();
});

test("a first screen that does not load gives way to the summary", async ({ app }) => {
  app.switches.refuse({ path: /settings\.css/ }, 500);
  app.expectError(/failed to load route module/);
  const page = await app.device("manager");
  // Waiting for the commit alone lets the test look for the message from the start, while the
  // route is still failing to load.
  await page.goto("/#settings", { waitUntil: "commit" });
  await saw(page, expect.stringContaining("Не удалось открыть раздел «Настройки»"));
  await expect(page).toHaveURL(/#summary$/);
});

test("a photographer without the cabinet's script never sees the managers' shell", async ({ app }) => {
  app.switches.refuse({ path: /portal\.js/ }, 404);
  const page = await app.open("photographer", { booted: false });
  await expect(page.locator("[data-boot-phase]")).toHaveText("Кабинет фотографа");
  // The managers' shell must stay hidden even though the cabinet that should take its place cannot
  // load.
  await expect(page.locator(".app-shell")).toBeHidden();
});

test("a revoked session leads to the sign-in", async ({ app }) => {
  const page = await app.open("manager");
  app.expectError(/401/);
  app.switches.revokeSessions("manager");
  // The live refresh is the next to ask.
  await expect(page).toHaveURL(/\/login/);
});

test("whose typed sum still waits hears of it on the sign-in page, and it goes out after the next sign-in", async ({
  app,
}) => {
  // Covers both the refused save and the 401 that follows the ended session.
  app.expectError(/50[03]|401/);
  const sick = app.switches.refuse({ method: "POST", path: "/api/work-day/shift" }, 503);
  const page = await openWorkday(app, "manager");
  await takingsOf(page, "Вера Зимина").fill("6000");
  // The sum must have been sent and refused before the session ends; otherwise there might be
  // nothing waiting for the sign-in page to tell of.
  await sick.hit;
  app.switches.revokeSessions("manager");
  await expect(page).toHaveURL(/\/login/);
  await expect(page.getByRole("status")).toContainText("Не отправлено с этого устройства: правки за 16 июля.");
  // Mended before the sign-in, so that the waiting sum can go out by itself afterwards. Nothing is
  // typed a second time.
  sick.off();
  await page.locator("[name=login]").fill("manager");
  await page.locator("[name=password]").fill("demo");
  await page.keyboard.press("Enter");
  // Looks at the shift as the app has stored it, not at the field on the page, which would show
  // 6000 even if nothing had been sent.
  await expect.poll(() => storedShift(app, "Вера Зимина").fields.revenue).toBe(6000);
});

test("changing the own password during a running read keeps the person signed in", async ({ app }) => {
  const page = await app.open("manager");
  app.expectError(/401/);
  // The query sets this read apart from the page's own reads of the cities, both for holding it
  // and for counting it.
  const slowRead = app.switches.hold({ path: /^\/api\/cities\?overlap/, times: 1 });
  // Not awaited: it has to be under way while the password changes. Awaiting it here would hang,
  // as its answer is held until `off`.
  const read = page.evaluate(() => fetch("/api/cities?overlap").then(({ status }) => status));
  await slowRead.hit;
  const changed = await page.evaluate(() =>
    fetch("/api/me/password", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ currentPassword: "demo", password: "новый-пароль-1", passwordRepeat: "новый-пароль-1" }),
    }).then(({ status }) => status),
  );
  slowRead.off();
  expect([changed, await read]).toEqual([200, 200]);
  // The held read went out with the old session and got 401, then was repeated and got 200. The
  // caller of `fetch` sees just the 200.
  expect(app.switches.requests({ path: /\?overlap/ }).map(({ status }) => status)).toEqual([401, 200]);
  await page.reload();
  await expect(page.locator("#summaryPage")).toBeVisible();
});

test("the saved start-up opens from the failure screen without asking the server who is signed in", async ({ app }) => {
  const page = await app.open("manager");
  // Saves who is signed in, which is what the offline button needs. Without it the button answers
  // that there is no saved access, as in the test with the failing profile.
  await page.evaluate(() => TarkelOfflineReads?.rememberIdentity());
  app.switches.refuse({ path: /^\/api\// }, 500);
  await page.reload();
  await page.getByRole("button", { name: "Офлайн-режим" }).click();
  await expect(page.locator("#summaryPage")).toBeVisible();
  await expect(page).toHaveTitle("Сводные · Северогорск — Tarkel Operations");
});

test("a choice made just before a reload follows the person to another device", async ({ app }) => {
  const laptop = await app.open("manager");
  await laptop.locator("#themeToggle").click();
  // Follows the click at once, with no wait for the choice to be saved: the reload must not lose
  // it.
  await laptop.reload();
  await app.booted(laptop);
  await expect(laptop.locator("html")).toHaveAttribute("data-theme", "light");
  // A second device shares no storage with the first, so the theme can reach it only through the
  // server.
  const phone = await app.open("manager", { phone: true });
  await expect(phone.locator("html")).toHaveAttribute("data-theme", "light");
});

test("the map library comes from our own origin and passes its integrity check", async ({ app }) => {
  const page = await app.open("manager");
  // Nothing of the library may be asked for at the start; it is loaded when the function below is
  // called.
  expect(app.switches.requests({ path: /vendor/ })).toEqual([]);
  // `L` is the library's global, and `heatLayer` shows that the plugin for it has run as well.
  const loaded = await page.evaluate(async () => [
    await TarkelEnsureMapAssets(),
    typeof Reflect.get(window, "L").heatLayer,
  ]);
  expect(loaded).toEqual([true, "function"]);
});

test("the preloaded profile serves a quick start, but not one whose scripts came after another sign-in", async ({
  app,
}) => {
  const manager = await app.open("manager");
  // Exactly one: the start used the preloaded answer instead of asking again.
  expect(app.switches.requests({ path: /^\/api\/me$/ })).toHaveLength(1);

  const page = await app.device("owner");
  // Holds the page's script until the owner's profile has been asked for, the second such request
  // after the manager's. Then the cookies become the manager's and 15 s pass on the page's clock
  // before the script goes on. The preloaded answer now belongs to someone else.
  await page.route("**/page.js*", async (script) => {
    await expect.poll(() => app.switches.requests({ path: /^\/api\/me$/ })).toHaveLength(2);
    await page.context().addCookies(await manager.context().cookies());
    await app.fastForward(15_000);
    await script.continue();
  });
  await page.goto("/", { waitUntil: "commit" });
  await app.booted(page);
  // The profile in use must be that of the cookies, not the owner's, which came first.
  expect(await page.evaluate("state.profile.accountId")).toBe(await manager.evaluate("state.profile.accountId"));
});

test("markup that was smuggled into a page runs nothing, which fails any test that does not expect it", async ({
  app,
}) => {
  const page = await app.open("manager");
  // Listens before the markup goes in, so that the message cannot slip by.
  const reported = page.waitForEvent("console", (message) => message.type() === "error");
  app.expectError(/violates the following Content Security Policy/);
  await page.evaluate(() => {
    // The source is an empty text, not an image, so loading it fails and would run the handler. A
    // title of "run" would show that the policy had let it through.
    document.body.insertAdjacentHTML("beforeend", '<img src="data:," onerror="document.title = `run`">');
  });
  expect((await reported).text()).toContain("Content Security Policy");
  expect(await page.title()).not.toBe("run");
});
