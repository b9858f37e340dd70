/*
 * Drives the site over HTTP: signing in and out, several accounts on one device, password changes,
 * refused writes and the serving of built files. startSite writes a tiny client into a temporary
 * folder, starts a server of its own for the test and hands out browsers that each remember one
 * cookie. A browser made from another's cookie shows whether a session outlives the tab that held
 * it. Where the caller's address or the timing of a body matters, a test calls the server's fetch
 * directly.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { brotliCompressSync } from "node:zlib";
import { expect, onTestFinished, test, vi } from "vitest";
import type { AccountSwitchItem } from "../../contracts/device-accounts";
import { SIGN_IN_ENDED } from "../../lib/net/account-change";
import { createServer } from "../create-server";
import { hashPassword } from "../ground/passwords";
import { newToken, openSession } from "../ground/sessions";
import { type ListenOptions, listen } from "../node/listen";
import { siteFiles } from "../node/site-files";
import { withRemoteSwitches } from "../testing/remote-switches";
import { createTestServer } from "../testing/test-server";

/**
 * The cast gives the undefined default the full option type, so a test can pass its own storage to
 * the listener.
 */
async function startSite({ immutableAssets = false, data = undefined as ListenOptions["data"] } = {}) {
  const folder = mkdtempSync(join(tmpdir(), "tarkel-site-"));
  // secret.js really exists beside dist, so a 404 for it shows that the path was refused and not
  // merely absent. The bar in login.html lets tests tell the message from the login.
  const files = {
    "secret.js": "outside",
    "dist/index.html": "the app",
    "dist/login.html": "{{MESSAGE}}|{{LOGIN}}",
    "dist/password.html": "{{MESSAGE}}",
    "dist/app.js": "start()",
    "dist/app.js.br": brotliCompressSync("start()"),
    "dist/build.json": JSON.stringify({ immutableAssets }),
  };
  mkdirSync(join(folder, "dist"));
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  const crm = createTestServer({ site: siteFiles(join(folder, "dist")) });
  const server = withRemoteSwitches(crm);
  const { url, close } = await listen(server, { data });
  // The folder goes only after the server has closed. Registered as a hook, the cleanup also runs
  // when an expectation fails.
  onTestFinished(() => close().then(() => rmSync(folder, { recursive: true })));

  // Starts from the given cookie and then goes its own way: later changes in the browser it was
  // copied from do not reach it.
  function browser(cookie = "") {
    async function request(path: string, init: RequestInit = {}) {
      // Redirects are not followed, so tests see the 302 or 303 itself, with its Location and the
      // cookie set along with it.
      const response = await fetch(url + path, { ...init, redirect: "manual", headers: { ...init.headers, cookie } });
      // Keeps the name and value of the last cookie set, so "a=1; HttpOnly" becomes "a=1". A reply
      // that sets none leaves the current cookie in place.
      cookie = response.headers.getSetCookie().at(-1)?.split(";")[0] ?? cookie;
      return response;
    }
    return {
      request,
      // A function, because the cookie changes with later replies and a plain property would keep
      // the first one.
      cookie: () => cookie,
      submit: (path: string, form: Record<string, string>) =>
        request(path, { method: "POST", body: new URLSearchParams(form) }),
      post: (path: string, body: object) => request(path, { method: "POST", body: JSON.stringify(body) }),
      signedIn: async () => (await request("/api/me")).ok,
    };
  }
  return { crm, server, browser };
}

test("the page needs a session, which signing in opens and signing out ends", async () => {
  const { browser } = await startSite();
  const laptop = browser();
  expect((await laptop.request("/")).headers.get("Location")).toBe("/login");
  // Any path ending in .html is sent back to "/", so the page cannot be fetched around its session
  // check.
  expect((await laptop.request("/index.html")).status).toBe(302);

  // The login carries both markup and a template mark. The markup must come back escaped, and the
  // mark must stay plain text: the page is filled in one pass that does not look again at what it
  // inserted.
  const refused = await laptop.submit("/login", { login: '"><b>{{MESSAGE}}', password: "demo" });
  expect(await refused.text()).toBe("Неверный логин или пароль|&quot;&gt;&lt;b&gt;{{MESSAGE}}");
  expect((await laptop.submit("/login", { login: "manager", password: "wrong" })).status).toBe(400);

  // Spaces around the login and its capital letter do not matter.
  const accepted = await laptop.submit("/login", { login: " Manager ", password: "demo" });
  expect(accepted.headers.getSetCookie().at(-1)).toMatch(/HttpOnly.*SameSite=Lax/);
  expect(await (await laptop.request("/")).text()).toBe("the app");

  // Taken before the sign-out, so it still presents the old token afterwards.
  const copy = browser(laptop.cookie());
  // A link on another page, in a message or typed by hand.
  for (const site of ["cross-site", "none", ""]) {
    // An empty header counts as absent, which leaves the decision to the Referer, and none is sent
    // here. In all three cases the link only leads to the question, and the session stays open.
    expect((await laptop.request("/logout", { headers: { "Sec-Fetch-Site": site } })).headers.get("Location")).toBe(
      "/?leave",
    );
  }
  expect(await copy.signedIn()).toBe(true);
  await laptop.request("/logout", { headers: { "Sec-Fetch-Site": "same-origin" } });
  expect(await copy.signedIn()).toBe(false);
  // That the access has changed is not for another tab of whoever has just signed out.
  const asked = await Promise.all([laptop, copy].map(({ request }) => request(`/login?${SIGN_IN_ENDED}`)));
  // The laptop lost its token when it signed out, so the notice does not apply and it is
  // redirected to the plain page. The copy still sends the ended token and gets the page with 200.
  expect(asked.map(({ status }) => status)).toEqual([302, 200]);
});

// The save rejects with a plain Error, but refusalText rethrows everything except a Refusal. The
// text can reach the form only if the failure has been turned into one on its way to the route.
test("who signs in while the disk is full reads so on the page", async () => {
  const save = () => Promise.reject(new Error("no space left"));
  vi.spyOn(console, "error").mockReturnValue();
  const { browser } = await startSite({ data: { save, saveSoon() {}, isBehind: () => true } });
  const refused = await browser().submit("/login", { login: "manager", password: "demo" });
  expect(await refused.text()).toBe("Сервер не смог сохранить запись на свой диск. Повтори позже|manager");
});

test("a device keeps several accounts apart, and its keys open nothing on another one", async () => {
  const { crm, browser } = await startSite();
  const [phone, stranger] = [browser(), browser()];
  // With add=1 the account joins those already on the device; the plain path, used near the end,
  // replaces them.
  const submit = (login: string, path = "/login?add=1") => phone.submit(path, { login, password: "demo" });
  const accounts = async (): Promise<{ enabled: boolean; items: AccountSwitchItem[] }> =>
    (await phone.request("/api/my/accounts")).json();
  // A star marks the active account.
  const logins = async () => (await accounts()).items.map(({ username, active }) => username + (active ? "*" : ""));
  // Keys are always read from the phone, whichever device then sends them. That is how the
  // stranger below comes to present a key that belongs to another device.
  const keyOf = async (login: string) => (await accounts()).items.find(({ username }) => username === login)?.key;
  const ask = async (device: typeof phone, action: string, login: string) => {
    const reply = await device.post(`/api/my/accounts/${action}`, { key: await keyOf(login) });
    return [reply.status, await reply.json()];
  };

  await submit("photographer");
  expect((await accounts()).enabled).toBe(false);
  await submit("manager");
  await submit("observer");
  // Signing in twice to the same account must not list it twice.
  await submit("observer");
  expect(await logins()).toEqual(["photographer", "manager", "observer*"]);
  // A failed attempt leaves the device as it was: the list checked after the switch still has the
  // same three accounts.
  expect((await phone.submit("/login?add=1", { login: "owner", password: "wrong" })).status).toBe(400);
  expect(await ask(phone, "switch", "photographer")).toEqual([200, { ok: true }]);
  expect([await logins(), (await accounts()).enabled]).toEqual([["photographer*", "manager", "observer"], true]);

  await stranger.submit("/login", { login: "manager2", password: "demo" });
  expect((await ask(stranger, "switch", "manager"))[0]).toBe(404);
  // Must change nothing on the phone: manager is still listed below, while observer is gone
  // because its sessions were revoked.
  await ask(stranger, "forget", "manager");
  crm.switches.revokeSessions("observer");
  expect(await logins()).toEqual(["photographer*", "manager"]);
  // A manager without any city left has their other account here, too.
  crm.switches.takeCity("manager", "severogorsk");
  expect((await accounts()).enabled).toBe(true);

  // Read before the active account is forgotten, to show that the reply names the account that
  // takes over.
  const managerKey = await keyOf("manager");
  expect(await ask(phone, "forget", "photographer")).toEqual([200, { ok: true, nextKey: managerKey }]);
  expect(await logins()).toEqual(["manager*"]);
  await submit("admin");
  // One cookie from before the switch and one from after it. Switching leaves both valid, while
  // signing out ends the sessions of both accounts.
  const copies = [browser(phone.cookie())];
  await ask(phone, "switch", "manager");
  copies.push(browser(phone.cookie()));
  expect(await Promise.all(copies.map((copy) => copy.signedIn()))).toEqual([true, true]);
  await phone.request("/logout", { method: "POST" });
  expect(await Promise.all(copies.map((copy) => copy.signedIn()))).toEqual([false, false]);

  await submit("manager");
  await submit("admin");
  await submit("regional", "/login");
  expect(await logins()).toEqual(["regional*"]);
  // With no other account left there is no nextKey, and the device is signed out.
  expect(await ask(phone, "forget", "regional")).toEqual([200, { ok: true }]);
  expect(await phone.signedIn()).toBe(false);
});

test("a new password keeps this device and the colleagues signed in, and nobody else", async () => {
  const { browser } = await startSite();
  const [laptop, phone, colleague] = [browser(), browser(), browser()];
  await laptop.submit("/login", { login: "manager", password: "demo" });
  await phone.submit("/login", { login: "manager", password: "demo" });
  await colleague.submit("/login", { login: "admin", password: "demo" });
  // Holds the token from before the change. The laptop itself goes on with a new cookie, so the
  // old one must stop working even though it came from the same device.
  const oldCookie = browser(laptop.cookie());

  // No login is sent in the first attempt, and the check for a switched account lets a form
  // without one pass. The wrong password is thus the only reason for the refusal.
  const form = { currentPassword: "wrong", newPassword: "длинный пароль", repeatPassword: "длинный пароль" };
  const refused = await laptop.submit("/account/password", form);
  expect([refused.status, await refused.text()]).toEqual([400, "Текущий пароль указан неверно"]);
  // Another tab has switched the account since the form was opened, and both have the same first password.
  const foreign = await laptop.submit("/account/password", { ...form, currentPassword: "demo", login: "admin" });
  expect(await foreign.text()).toContain("На этом устройстве вошёл другой человек");
  await laptop.submit("/account/password", { ...form, currentPassword: "demo", login: "manager" });

  // In order: the device that made the change, another account, another device of the same
  // account, and the replaced cookie.
  const devices = [laptop, colleague, phone, oldCookie];
  expect(await Promise.all(devices.map((device) => device.signedIn()))).toEqual([true, true, false, false]);
  expect((await phone.submit("/login", { login: "manager", password: "demo" })).status).toBe(400);
  expect((await phone.submit("/login", { login: "manager", password: form.newPassword })).status).toBe(303);
  expect((await browser().submit("/login", { login: "admin", password: "demo" })).status).toBe(303);
});

// The second login has no account, yet gets the same answers throughout, even with the password
// that lets the first one in after the wait.
test.each(["manager", "nobody"])(
  "after ten wrong passwords in a minute «%s» waits, whatever comes next",
  async (login) => {
    const { crm, browser } = await startSite();
    const signIn = async (name: string, password: string) => {
      const reply = await browser().submit("/login", { login: name, password });
      return reply.status === 303 ? "in" : (await reply.text()).split("|")[0];
    };
    // Sent all at once, so the limit must also hold for attempts that are still being checked: of
    // 12 guesses exactly 10 are judged and 2 are told to wait.
    const guesses = await Promise.all(Array.from({ length: 12 }, (_, guess) => signIn(login, `guess ${guess}`)));
    const [wrong, wait] = [
      "Неверный логин или пароль",
      "Слишком много неверных паролей. Подожди минуту и попробуй снова",
    ];
    // Replies may come in any order. Sorting puts the refusals first, since "Н" precedes "С".
    expect(guesses.sort()).toEqual([...Array(10).fill(wrong), wait, wait]);
    // Other spelling of the login falls under the same count, and the right password does not lift
    // the wait. Another login from the same address is not affected.
    expect([await signIn(` ${login.toUpperCase()}`, "demo"), await signIn("admin", "demo")]).toEqual([wait, "in"]);
    // Moves the server's clock by the full minute, so the test need not wait for it.
    crm.switches.setClock(crm.world.now() + 60_000);
    expect(await signIn(login, "demo")).toBe(login === "manager" ? "in" : wrong);
  },
);

test("a sign-in with the old password does not slip through while the password changes", async () => {
  const { crm, browser } = await startSite();
  const [account, phone] = [crm.account("manager"), browser()];
  const [oldHash, newHash] = [await account.password, hashPassword("длинный пароль")];
  // A placeholder until the promise below is built. Its executor runs at once, so release is the
  // real resolver before anything calls it.
  let release = (_hash: typeof oldHash) => {};
  // Holds the sign-in at the point where it awaits the stored hash, for as long as the test needs.
  account.password = new Promise((resolve) => {
    release = resolve;
  });
  const attempt = phone.submit("/login", { login: "manager", password: "demo" });
  await expect.poll(() => crm.switches.requests({ path: "/login" })).toHaveLength(1);
  // The request has been registered by now; the pause gives its handler time to reach the held
  // hash.
  await setTimeout(50);
  // The order matters: the new hash is in place before the old one is released. The attempt then
  // finds "demo" matching the old hash and must still be refused, because the account no longer
  // has that hash.
  account.password = newHash;
  release(oldHash);
  expect([(await attempt).status, await phone.signedIn()]).toEqual([400, false]);
});

test("a write whose session ends while its body arrives is refused", async () => {
  const server = createServer({ demoPassword: "demo" });
  const sessions = server.world.accounts.map((account) => openSession(server.world, account, "", ""));
  const session = sessions.find(({ account }) => account.login === "photographer");
  if (!session) throw new Error("the world has no photographer");
  const bytes = new TextEncoder().encode(JSON.stringify({ password: "чужой пароль", password_repeat: "чужой пароль" }));
  // The test keeps the writing end, so the request starts with its headers while the body is still
  // to come.
  const line = new TransformStream<Uint8Array, Uint8Array>();
  const init = {
    method: "POST",
    headers: { "Content-Length": `${bytes.length}` },
    body: line.readable,
    duplex: "half",
  };
  const reply = server.fetch(new Request("http://localhost/api/my/password", init), {
    address: "",
    cookieJar: { token: newToken(session) },
  });
  // Lets the request get past its first session check before the session ends. Revoked any
  // earlier, it would be refused without the body mattering.
  await setTimeout(50);
  session.revoked = true;
  // pipeTo also closes the line, which completes the body and lets the handler go on to its
  // answer.
  await new Blob([bytes]).stream().pipeTo(line.writable);
  expect((await reply).status).toBe(401);
});

// The last row has an origin unlike the server's own address, as happens behind a proxy. There the
// browser's "same-origin" settles it, while "same-site" in the first row is not enough.
test.each([
  [{ Origin: "http://127.0.0.1:1", "Sec-Fetch-Site": "same-site" }, 403],
  [{ Origin: "null" }, 403],
  [{ Origin: "https://behind-a-proxy.test", "Sec-Fetch-Site": "same-origin" }, 200],
])("a write from a page with %j is answered %i", async (headers, status) => {
  const laptop = (await startSite()).browser();
  await laptop.submit("/login", { login: "manager", password: "demo" });
  const reply = await laptop.request("/api/user-prefs", { method: "POST", headers, body: '{"prefs":{}}' });
  expect(reply.status).toBe(status);
});

test("files come compressed, are validated by their tag and never from outside the build", async () => {
  const { request } = (await startSite()).browser();
  // fetch unpacks the body by itself, so the text is readable while the header still shows that it
  // travelled compressed.
  const script = await request("/app.js?v=1", { headers: { "Accept-Encoding": "br" } });
  expect([await script.text(), script.headers.get("Content-Encoding")]).toEqual(["start()", "br"]);
  const headers = { "Accept-Encoding": "br", "If-None-Match": script.headers.get("ETag") ?? "" };
  expect((await request("/app.js?v=1", { headers })).status).toBe(304);
  // The slashes are encoded because a plain "/../" would be resolved by the URL parser before the
  // request is sent.
  for (const path of ["/..%2fsecret.js", "/..%5csecret.js"]) expect((await request(path)).status).toBe(404);
});

// The long lifetime takes both a build marked immutable and a version in the address; either one
// alone still means asking again.
test.each([
  [false, "/app.js?v=1", "no-cache"],
  [true, "/app.js", "no-cache"],
  [true, "/app.js?v=1", "public, max-age=31536000, immutable"],
])("with immutable assets %s, %s is cached as %s", async (immutableAssets, path, rule) => {
  const { request } = (await startSite({ immutableAssets })).browser();
  expect((await request(path)).headers.get("Cache-Control")).toBe(rule);
});

test("the switches answer on loopback only, and a dropped reply leaves its write applied", async () => {
  const { server, browser } = await startSite();
  // The caller's address, passed beside the request, is what puts it outside loopback.
  const fromOutside = new Request("http://crm.test/__test/heal", { method: "POST" });
  expect((await server.fetch(fromOutside, { address: "192.0.2.7" })).status).toBe(404);

  const laptop = browser();
  await laptop.submit("/login", { login: "manager", password: "demo" });
  // Once only, so the reading request below gets its reply and can show that the write took
  // effect.
  await laptop.post("/__test/drop-reply", { path: "user-prefs", times: 1 });
  // fetch reports a broken connection as a TypeError, so the client cannot tell that its write was
  // applied.
  await expect(laptop.post("/api/user-prefs", { prefs: { "tk:prefs": "{}" } })).rejects.toThrow(TypeError);
  expect(await (await laptop.request("/api/user-prefs")).json()).toEqual({ ok: true, prefs: { "tk:prefs": "{}" } });
});

test("any status but active signs a photographer out and closes their sign-in until they are active again", async () => {
  const { crm, browser } = await startSite();
  const [phone, office] = [browser(), browser()];
  const signIn = () => phone.submit("/login", { login: "photographer2", password: "demo" });
  const card = { id: crm.account("photographer2").employeeId, full_name: "Тимур Садыков" };
  await signIn();
  await office.submit("/login", { login: "manager", password: "demo" });
  await office.post("/api/employees", { ...card, status: "paused" });
  // The password is still right, so the status alone closes the sign-in. The next check shows that
  // the session opened earlier has ended too.
  expect(await (await signIn()).text()).toContain("Доступ закрыт");
  expect(await phone.signedIn()).toBe(false);
  await office.post("/api/employees", { ...card, status: "active" });
  await signIn();
  expect(await phone.signedIn()).toBe(true);
});
