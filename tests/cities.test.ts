/*
 * Checks which city a page works in, and that its label, reads, money and plan follow that city.
 * Most tests choose a city in the switcher and wait for the label, as the click itself does not
 * wait for the switch to finish. The server side is steered through `app.switches`, which grants
 * or takes cities, refuses or holds requests and ends sessions. Pages learn of such changes at
 * their next read, so the clock is moved on before the result is looked for.
 */
import type { Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";
import { untilLatePage } from "./support/late-parts";
import { saw } from "./support/messages";

const cityLabel = (page: Page) => page.locator("#citySwitcherLabel");

/**
 * Returns right after the click on the option. A caller that needs the new city in place has to
 * wait for its label or its requests.
 */
async function chooseCity(page: Page, title: string): Promise<void> {
  await page.locator("#citySwitcherButton").click();
  await page.locator("#citySwitcherMenu").getByRole("option", { name: title }).click();
}

test("the chosen city names the page and is asked for in every later read", async ({ app }) => {
  const page = await app.open("admin", { route: "today" });
  await chooseCity(page, "Приморск");
  await expect(cityLabel(page)).toHaveText("Приморск");
  await expect(page).toHaveTitle("Рабочий день · Приморск — Tarkel Operations");
  // The reads follow the switch at their own pace, so the latest request to each path is polled.
  // The path doubles as the failure message and tells which read kept the old city.
  for (const path of ["/api/work-day", "/api/checks", "/api/salary-rates", "/api/nav-counts", "/api/live-cursor"]) {
    await expect
      .poll(() => app.switches.requests({ method: "GET", path }).at(-1)?.query, path)
      .toContain("city=primorsk");
  }
});

// Both logins go through the same steps, each as a test of its own.
for (const login of ["recruiter", "regional"]) {
  test(`another tab's city is not this one's after a reload, a start without a network or another sign-in: ${login}`, async ({
    app,
  }) => {
    const page = await app.open(login, { route: "leads" });
    await chooseCity(page, "Приморск");
    await expect(cityLabel(page)).toHaveText("Приморск");
    // The second tab picks its city later than the first, so a choice shared by both tabs would
    // show up as "Северогорск" in the first.
    const other = await app.openTab(page, "leads");
    await chooseCity(other, "Северогорск");
    await expect(cityLabel(other)).toHaveText("Северогорск");

    // Waits for the start to finish before reading the label, so it can follow a reload as well as
    // a sign-in.
    async function staysInCity(): Promise<void> {
      await app.booted(page);
      await expect(cityLabel(page)).toHaveText("Приморск");
    }
    await page.reload();
    await staysInCity();
    // Cuts the API alone; the page's own files still load, and the city has to come from what the
    // browser keeps.
    const cut = app.switches.cut({ path: /^\/api\// });
    await page.reload();
    await staysInCity();
    cut.off();

    // It is left last, and where a person was last is where a sign-in leads.
    await other.goto("about:blank");
    // Announced before the sessions end, because reads are answered with 401 from then on.
    app.expectError(/401/);
    app.switches.revokeSessions(login);
    await app.fastForward(60_000);
    await page.waitForURL("/login");
    await page.locator("#login").fill(login);
    await page.locator("#password").fill("demo");
    await page.keyboard.press("Enter");
    // Screens are named in the hash and the login address has none, so a hash means that the
    // sign-in went through.
    await page.waitForURL(/#/);
    await staysInCity();
  });
}

test("salary rates that hang do not hold a switch up", async ({ app }) => {
  const page = await app.open("admin");
  // Held only after the start, so the switch is what meets the hanging request. It is not released
  // within the test.
  app.switches.hold({ path: "/api/salary-rates" });
  await chooseCity(page, "Приморск");
  await expect(cityLabel(page)).toHaveText("Приморск");
});

test("a city that is granted shows up within a minute, and one that is taken away is left", async ({ app }) => {
  const page = await app.open("manager", { route: "team" });
  await untilLatePage(page);
  // The grant changes the server alone; the page finds out during the minute that passes next.
  app.switches.grantCity("manager", "zarechye");
  await app.fastForward(60_000);
  await saw(page, "Доступ к новому городу выдан");
  await chooseCity(page, "Заречье");
  await expect(cityLabel(page)).toHaveText("Заречье");

  // Reads that are made before the page learns of it are refused.
  app.expectError(/403/);
  app.switches.takeCity("manager", "zarechye");
  await app.fastForward(60_000);
  // The manager stood in the city that was taken, so the page has to fall back to one that is
  // left.
  await expect(cityLabel(page)).toHaveText("Северогорск");
});

test("a start without the city list goes on, and finds the person's city by itself", async ({ app }) => {
  // Refused before the page opens, so the very first read of the list already fails.
  const down = app.switches.refuse({ path: "/api/cities" }, 500);
  // The stored city is what the label has to show once the list arrives a minute later.
  const page = await app.open("admin", { storage: { tkr_city: "primorsk" } });
  await saw(page, "Часть данных не загрузилась. Интерфейс доступен, повтори обновление.");
  await expect(page.locator("#citySwitcher")).toBeHidden();
  down.off();
  await app.fastForward(60_000);
  await expect(cityLabel(page)).toHaveText("Приморск");
  // A list that comes late makes every city in it new to the page, which must not be announced as
  // a grant.
  await expect(page.locator("#toast")).not.toHaveText("Доступ к новому городу выдан");
});

test("the hiring entry shows the city's counts right after the start", async ({ app }) => {
  const page = await app.open("manager");
  const { body } = await app.api("manager").get(`/api/nav-counts?city=severogorsk&date=${TEST_DATE}`);
  // Guards the comparison below: with a count of zero the badge would prove little.
  expect(body.leadsNew).toBeGreaterThan(0);
  await expect(page.locator("#leadsNavBadge")).toHaveText(String(body.leadsNew));
});

test("a board's link leads to another city's day in that city's money, and only that day's new plan is taken", async ({
  app,
}) => {
  const page = await app.open("owner");
  // `evaluate` passes a single argument, so name and detail travel in one object and have to be
  // serialisable. The event is dispatched on the window.
  const announce = (name: string, detail: object) =>
    page.evaluate((event) => dispatchEvent(new CustomEvent(event.name, { detail: event.detail })), { name, detail });

  // The spaces and capitals are deliberate: " AKSAI " still has to open the city known as "aksai".
  await announce("tarkel:network-open-city", { city: " AKSAI ", businessDate: "2026-07-10" });
  await expect(page.locator("#routeTitle")).toHaveText("Аксай");
  await expect(page.locator("#businessDate")).toHaveValue("2026-07-10");
  await expect(page.locator("#betaList")).toContainText("₸");

  await announce("tarkel:day-plan-open-city", { city: "primorsk", date: TEST_DATE });
  await expect(page.locator("#businessDate")).toHaveValue(TEST_DATE);
  await expect(page.locator("#betaList")).toContainText("₽");

  // Otherwise the next live read would bring the server's own plan back.
  await app.switches.hold({ path: "/api/live-cursor" }).hit;
  // Amounts are in hundredths, so 1250 is shown as 12.5.
  const planOf = (city: string, amountMinor: number) => ({ city, businessDate: TEST_DATE, cityPlan: { amountMinor } });
  await announce("tarkel:day-plan-updated", planOf("primorsk", 1250));
  // Sent last on purpose: if the page took plans of other cities, the field would end at 99 and
  // not at 12.5.
  await announce("tarkel:day-plan-updated", planOf("aksai", 9900));
  await expect(page.locator("#planInput")).toHaveValue("12.5");
});
