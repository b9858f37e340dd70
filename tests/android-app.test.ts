// What joins the page to the Android app, with a stand-in for the app, and the update of a page that people work in.
import { createHash } from "node:crypto";
import type { Locator, Page } from "@playwright/test";
import { WEB_VERSION } from "../lib/settings";
import { openInAndroidApp } from "./support/android-app";
import { type App, expect, test } from "./support/app";
import { cardOf, storedShift } from "./support/business-day";
import { untilServiceIsHere } from "./support/late-parts";
import { saw } from "./support/messages";

const VERA = "Вера Зимина";
const FIRST_CHECK_MS = 90_000;

/** The part that looks for updates comes after the first frame, and its time counts from then on. */
function untilOffered(app: App, offer: Locator): Promise<void> {
  // Each round moves the app's time on by another 90,000 ms and then gives the button three
  // seconds to show. A single jump would be lost if it came before the part that looks for updates
  // had begun to count, so the jump has to stay inside the repeated function.
  return expect(async () => {
    await app.fastForward(FIRST_CHECK_MS);
    await expect(offer).toBeVisible({ timeout: 3000 });
  }).toPass();
}

test("a newer build is offered, and takings that only the device has survive its reload", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  app.switches.publishBuild({ web: WEB_VERSION + 1 });
  // Cut off before the first fill, so that neither 6000 nor 6543 gets stored before the reload.
  // Awaiting the hit shows that a write was really tried and that the number is on the device
  // alone.
  const silence = app.switches.cut({ method: "WRITE", path: /work-day/ });
  const takings = cardOf(page, VERA).locator('[data-field="revenue"]');
  await takings.fill("6000");
  await silence.hit;
  const offer = page.getByRole("button", { name: "🔄 Вышло обновление — нажми, чтобы применить" });
  await untilOffered(app, offer);
  // Typed after the offer has come and just before the click, so the reload meets a number newer
  // than the one whose write has already been tried.
  await takings.fill("6543");
  await offer.click();
  // The old page has no such parameter in its address. Without this wait the next steps might
  // still look at the page from before the reload, where the number stands in the field anyway.
  await page.waitForURL(/[?&]web-update=\d+/);
  await app.booted(page);
  // The field may group its digits: both "6543" and "6 543" pass, and \s also takes a no-break
  // space.
  await expect(takings).toHaveValue(/^6\s?543$/);
  silence.off();
  // Nobody types again after the cut has ended. A minute of the app's time goes by, and the stored
  // shift has to reach 6543 from what the device kept.
  await app.fastForward(60_000);
  await expect.poll(() => storedShift(app, VERA).fields.revenue).toBe(6543);
});

test("a screen that is newer than the open page stays shut, and the update is offered at once", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await page.route(/\/payroll\.js/, async (route) => {
    const script = await (await route.fetch()).text();
    // The lookahead leaves all but the property name as it is: in a pattern like
    // {open:a=TarkelIsOutdated} only "open" becomes "added". A default counts only where the
    // property is missing, so asking for a name that the open page lacks brings TarkelIsOutdated
    // into play. Without the g flag just the first match changes.
    const body = script.replace(/\w+(?=:\w+=TarkelIsOutdated)/, "added");
    await route.fulfill({ contentType: "text/javascript", body });
  });
  app.expectError(/failed to load route module: payroll/);
  const offer = page.getByRole("button", { name: "🔄 Вышло обновление — нажми, чтобы применить" });
  // Who offers it comes after the first screen.
  await expect(async () => {
    // A retry would begin on #payroll, and going to the same hash again changes nothing. The way
    // through #today makes the page try the screen anew in each round.
    await page.goto("/#today");
    await page.goto("/#payroll");
    await expect(offer).toBeVisible({ timeout: 2000 });
  }).toPass();
  await saw(page, expect.stringContaining("Сначала примени обновление"));
});

test("the app gets the account by a link that works once, and a package with its digest", async ({ app }) => {
  // The digest is taken from the very bytes that the server gives out at apkUrl, so the two belong
  // together. The length of the same buffer is the size expected of the package below.
  const file = Buffer.from(await (await fetch(`${app.url}/assets/img/logo-192.png`)).arrayBuffer());
  const apkSha256 = createHash("sha256").update(file).digest("hex");
  app.switches.publishBuild({
    web: WEB_VERSION,
    apk: 53,
    apkVersionName: "1.9.14",
    apkUrl: "/assets/img/logo-192.png",
    apkSha256,
  });
  const android = await openInAndroidApp(app, "manager", { route: "settings" });
  const { page } = android;
  await page.getByRole("tab", { name: "Обновления" }).tap();
  await page.getByRole("button", { name: "Подключить виджеты" }).tap();
  await page.getByRole("button", { name: "Подключить аккаунт" }).tap();
  const transfer = page.getByRole("link", { name: "Передать аккаунт приложению" });
  // Read before the tap, because the same address is used a second time below, when it is already
  // spent.
  const link = (await transfer.getAttribute("href")) ?? "";
  await transfer.tap();
  await expect.poll(() => android.accounts).toEqual(["Ольга Громова"]);
  await android.take(link);
  // The second use adds no account, so the count stays at 1, and it is refused with 410, the HTTP
  // status for something that is gone.
  expect([android.accounts.length, android.refusals]).toEqual([1, [410]]);
  await page.getByRole("dialog").getByRole("button", { name: "Закрыть" }).tap();

  await page.getByRole("link", { name: "Обновить приложение (в один тап)" }).tap();
  await expect.poll(() => android.packages).toEqual([{ size: file.length, isSound: true }]);
  const offer = page.getByRole("button", { name: "📲 Обновление приложения 1.9.14 — установить" });
  await untilOffered(app, offer);
  await offer.tap();
  await expect.poll(() => android.packages.length).toBe(2);
});

/**
 * Puts a link to an outside address into the page, answers that address with a page of the test's
 * own and taps it. It doesn't judge the outcome: the caller checks whether the app was given the
 * address or the page went there.
 */
async function addLink(app: App, page: Awaited<ReturnType<App["device"]>>, href: string): Promise<void> {
  await page.evaluate((address) => {
    // A second call on the same page would otherwise leave two elements with this id, and a
    // Playwright locator refuses to tap when it matches more than one.
    document.getElementById("outsideLink")?.remove();
    const link = Object.assign(document.createElement("a"), {
      id: "outsideLink",
      href: address,
      textContent: "Наружу",
    });
    link.style.cssText = "position:fixed;inset:80px auto auto 0;z-index:99;padding:20px";
    document.body.append(link);
  }, href);
  await page.route(`${href}**`, (route) => route.fulfill({ contentType: "text/html", body: "outside" }));
  await untilServiceIsHere(page, "launch-links.launch");
  await page.locator("#outsideLink").tap();
  await app.fastForward(1500);
}

test("the app takes links to messengers, not to a look-alike host; where it is too old, the page opens them", async ({
  app,
}) => {
  const android = await openInAndroidApp(app, "manager", { route: "tasks" });
  await addLink(app, android.page, "https://t.me/tarkel");
  await expect.poll(() => android.external).toEqual(["https://t.me/tarkel"]);
  await expect(android.page).toHaveURL(/#tasks$/);
  // This host merely begins with "t.me", so comparing only the start of the address would hand it
  // over too. The page has to go there itself, and the list of the app stays at one entry.
  await addLink(app, android.page, "https://t.me.evil.example/tarkel");
  await expect(android.page).toHaveURL("https://t.me.evil.example/tarkel");
  expect(android.external).toHaveLength(1);

  const old = await openInAndroidApp(app, "manager", { route: "tasks", build: 5, takesExternalLinks: false });
  await addLink(app, old.page, "https://t.me/tarkel");
  await expect(old.page).toHaveURL("https://t.me/tarkel");
});

test("what a widget asks for opens once, after the sign-in too, and leaves the rest of the address", async ({
  app,
}) => {
  const cards = (page: Page) => page.locator(".beta-row");
  const day = await app.open("manager", { route: "today" });
  await expect(cards(day).first()).toBeVisible();
  await expect(day.locator(".workday-row-place")).toHaveCount(0);
  // count() takes what is there at that moment and doesn't wait. The two checks above must come
  // first, or the later before + 1 would rest on a list that is still filling.
  const before = await cards(day).count();
  const { page } = await openInAndroidApp(app, "manager", {
    launch: { wopen: "exit", wcity: "severogorsk", keep: "1" },
  });
  await expect(cards(page)).toHaveCount(before + 1);
  // The two parameters of the widget are gone while keep=1 stays. The reload below therefore
  // starts from an address that no longer asks for a card.
  expect(page.url()).toBe(`${app.url}/?keep=1#today`);
  await page.reload();
  await app.booted(page);
  await app.fastForward(5000);
  // The day's draft has kept the empty card, and no second one has come.
  await expect(cards(page)).toHaveCount(before + 1);

  const signedOut = await app.device();
  // The request has to last through the sign-in form. Afterwards neither wopen nor add is left in
  // the address, only the screen.
  await signedOut.goto("/?wopen=expense&add=1");
  await signedOut.getByLabel("Логин").fill("manager");
  await signedOut.getByLabel("Пароль", { exact: true }).fill("demo");
  await signedOut.getByRole("button", { name: "Войти", exact: true }).click();
  await expect(signedOut.locator("#expenseDialog")).toBeVisible({ timeout: 20_000 });
  expect(signedOut.url()).toBe(`${app.url}/#finance`);
});

for (const [launch, shown] of [
  ["wopen=check", "#checkDialog"],
  ["wopen=addon-sale", "#addonSaleDialog"],
  ["wopen=tasks", "#myTasksDialog"],
]) {
  test(`a photographer's widget opens the cabinet by ${launch}`, async ({ app }) => {
    const page = await app.device("photographer", { phone: true });
    await page.goto(`/?${launch}`);
    await expect(page.locator(shown ?? "")).toBeVisible();
  });
}
