/*
 * Plays the security settings through a browser against the running app: the list of sessions, the
 * history of sign-ins and the passkeys. Most steps go from the page to the server and are then
 * checked from the other side, by a request with the ended session or by the records in app.world.
 * Passkeys need a device of their own, with a virtual fingerprint reader and a host name in place
 * of the bare address.
 */
import type { Page } from "@playwright/test";
import { passkeysOf } from "../server/passkeys/records";
import { type App, expect, test } from "./support/app";
import { layoutFaults } from "./support/layout";
import { saw } from "./support/messages";

/**
 * Starts from a page that shows the profile button. Without a tab the settings stay on the one
 * they open with, which lists the sessions.
 */
async function openSecurity(page: Page, tab?: string): Promise<void> {
  await page.locator("#profileButton").click();
  await page.locator("#openSecurity").click();
  if (tab) await page.locator(`[data-sec-tab="${tab}"]`).click();
}

/** A device with a fingerprint reader, signed in by password under the host name that passkeys need. */
async function deviceWithReader(app: App) {
  const page = await app.device();
  // The reader is made through the DevTools protocol, which ties these tests to Chromium.
  const cdp = await page.context().newCDPSession(page);
  await cdp.send("WebAuthn.enable");
  // An internal reader with resident keys can offer a passkey before a login is typed. It
  // recognises the finger until recognises(false) is called.
  const { authenticatorId } = await cdp.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "internal",
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
    },
  });
  // WebAuthn binds a passkey to a domain name and takes no IP address. Cookies belong to the host
  // too, so the password sign-in happens under this name.
  const site = app.url.replace("127.0.0.1", "localhost");
  await page.goto(`${site}/login`);
  await page.locator("#login").fill("manager");
  await page.locator("#password").fill("demo");
  await page.keyboard.press("Enter");
  await page.waitForURL((url) => url.pathname === "/");
  await app.booted(page);
  return {
    page,
    recognises: (isUserVerified: boolean) => cdp.send("WebAuthn.setUserVerified", { authenticatorId, isUserVerified }),
    async signInAgain() {
      // An app that is still there would go to the sign-in by itself, in the middle of this navigation.
      await page.goto("about:blank");
      // Shares its cookies with the page, so this ends the page's own session, while the reader
      // keeps its passkeys.
      await page.request.post(`${site}/logout`);
      await page.goto(`${site}/login`);
      await page.locator("#passkeySignIn").click();
    },
  };
}

test("a lost phone is signed out from the laptop, and the history shows it", async ({ app }) => {
  const phone = await app.open("manager", { phone: true });
  const laptop = await app.open("manager");
  await openSecurity(laptop);
  // A list of patterns checks number and order: the laptop's own session first, then the phone's
  // with its button. The s flag lets the dot cross line breaks.
  await expect(laptop.locator("#securitySessionsList .security-row")).toHaveText([/текущая.*эта сессия/s, /Выйти/]);

  // Announced before the session ends, because the phone's requests are refused from then on.
  app.expectError(/401/);
  await laptop.locator("[data-revoke]").click();
  await saw(laptop, "Сессия завершена");
  await expect(laptop.locator("#securitySessionsList .security-row")).toHaveCount(1);
  await expect(laptop.locator("#revokeAllButton")).toBeHidden();
  await laptop.locator('[data-sec-tab="logins"]').click();
  await expect(laptop.locator("#securityLoginsList .chip")).toHaveText(["активна", "завершена"]);

  // The phone's own cookies are tried, so this proves the end on the server and not just in the
  // laptop's list.
  expect((await phone.request.get("/api/me")).status()).toBe(401);
});

test("the hint promises everybody's sessions only to those who get them", async ({ app }) => {
  for (const [login, hint] of [
    ["owner", "всех пользователей"],
    ["admin", "команды твоих городов"],
  ] as const) {
    const page = await app.open(login);
    await openSecurity(page);
    await expect(page.locator("#securitySessionsHint")).toContainText(hint);
  }
});

test("an observer ends their own other sessions; without a network the list says so and comes back", async ({
  app,
}) => {
  // A second session of the same person, the one that is counted and refused at the end.
  const elsewhere = app.api("observer");
  // The app has to be loaded before the network goes, or there would be no page to say so.
  const page = await app.open("observer", { route: "settings" });
  await page.context().setOffline(true);
  await openSecurity(page);
  await expect(page.locator("#securitySessionsList")).toContainText("Нет сети — проверь подключение и повтори");
  await page.context().setOffline(false);
  await page.locator('[data-sec-retry="sessions"]').click();

  await page.locator("#revokeAllButton").click();
  await page.getByRole("button", { name: "Да", exact: true }).click();
  await saw(page, "Завершено сессий: 1");
  expect((await elsewhere.get("/api/me")).status).toBe(401);
});

test("a passkey is added, signs in without the password, and stops working when deleted", async ({ app }) => {
  const { page, signInAgain } = await deviceWithReader(app);
  await openSecurity(page, "passkeys");
  await expect(page.locator("#passkeyList")).toContainText("Пока нет ни одного устройства.");
  await page.locator("#passkeyAddBtn").click();
  await saw(page, "Устройство привязано. Теперь можно входить по отпечатку.");
  await expect(page.locator("#passkeyList")).toContainText("Ещё не использовался");

  await signInAgain();
  // No login was typed, so the name shows that the passkey alone told who signs in.
  await expect(page.locator("#sidebarUserName")).toContainText("Громова");
  await app.booted(page);
  await openSecurity(page, "passkeys");
  await expect(page.locator("#passkeyList")).toContainText("Последний вход: 16 июл.");
  await page.locator("[data-passkey-del]").click();
  await page.locator("dialog[open]").getByRole("button", { name: "Удалить" }).click();
  await saw(page, "Устройство удалено");

  // Deleting removes the server's record but not the key in the reader, which still answers. The
  // refusal therefore comes from the server's check.
  app.expectError(/400.*login\/verify/);
  await signInAgain();
  await expect(page.locator(".sign-in-message")).toHaveText("Это устройство не привязано. Войди по паролю");
});

test("a finger that is not recognised, and a refusal of the server, register nothing", async ({ app }) => {
  const { page, recognises } = await deviceWithReader(app);
  await openSecurity(page, "passkeys");
  // Refuses one answer, so the first attempt fails at the server after the reader has agreed, and
  // the second fails at the reader.
  app.switches.refuse({ path: "/auth/passkey/register/verify", times: 1 }, 400, { ok: false });
  await page.locator("#passkeyAddBtn").click();
  await saw(page, "Не удалось привязать устройство");

  await recognises(false);
  await page.locator("#passkeyAddBtn").click();
  await saw(page, "Привязка отменена или не подтверждена");
  await expect(page.locator("#passkeyAddBtn")).toBeEnabled();
  // Neither failure may leave a record, whatever the page has said.
  expect(passkeysOf(app.world)).toEqual([]);
});

test("on a phone every list fits, and a bare address offers no passkeys", async ({ app }) => {
  // Signs three people in beforehand, so that the lists have rows whose width can go wrong.
  for (const login of ["owner", "admin", "photographer"]) app.api(login);
  const page = await app.open("owner", { route: "settings", phone: true });
  await page.locator("#securityTabBtn").tap();
  // Words that appear once a tab has its content. The layout is measured after them, not on an
  // empty panel.
  const lists = { sessions: "Оксана Селезнёва", logins: "Анна Ветрова", passkeys: "временно недоступен на сервере" };
  for (const [tab, words] of Object.entries(lists)) {
    await page.locator(`[data-sec-tab="${tab}"]`).tap();
    await expect(page.locator(`[data-sec-panel="${tab}"]`)).toContainText(words);
    await expect.poll(() => layoutFaults(page)).toEqual([]);
  }
  // This page was opened without the change to localhost, so there is nothing to add a passkey to.
  await expect(page.locator("#passkeyAddBtn")).toBeHidden();
});
