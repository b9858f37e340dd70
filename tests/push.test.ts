// System notifications, from the server's signed and encrypted post to the real service worker. Chromium has no push service
// here, so the page's subscribing goes to one of our own.
import type { Worker } from "@playwright/test";
import { HOSTS } from "../lib/settings";
import { subscriptionsOf } from "../server/push/subscriptions";
import { createPushService } from "../server/testing/push-service";
import { type App, test as base, expect } from "./support/app";
import { saw } from "./support/messages";

type PushService = ReturnType<typeof createPushService>;

/**
 * Each test gets its own push service, and the server is started with that service's transport, so
 * whatever the server posts ends up in the service that the test holds.
 */
const test = base.extend<{ service: PushService }>({
  service: ({ browser: _browser }, use) => use(createPushService()),
  serverOptions: ({ service }, use) => use({ push: service.transport }),
});

interface Kept {
  endpoint: string;
}

/** The subscription is the browser's: it outlives the page. A browser without a window also refuses every notification. */
function replaceSubscribing(): void {
  // This function is serialised and run inside the page, so it may use nothing from the module
  // around it. The page needs newSubscription exposed to subscribe, and forgetSubscription to
  // unsubscribe. The permission is a read-only property, hence defineProperty instead of an
  // assignment.
  Object.defineProperty(Notification, "permission", { get: () => "granted" });
  Notification.requestPermission = async () => "granted";
  const KEY = "test:subscription";
  // With nothing stored, the text "null" is parsed, so the answer is null and not an exception.
  const read = (): Kept | null => JSON.parse(localStorage.getItem(KEY) ?? "null");
  function subscriptionOf(json: Kept): PushSubscription {
    const unsubscribe = async () => {
      localStorage.removeItem(KEY);
      await Reflect.get(globalThis, "forgetSubscription")(json.endpoint);
      return true;
    };
    return { ...json, options: {}, toJSON: () => json, unsubscribe } as unknown as PushSubscription;
  }
  PushManager.prototype.getSubscription = async () => {
    const kept = read();
    return kept && subscriptionOf(kept);
  };
  PushManager.prototype.subscribe = async (options) => {
    const bytes = [...new Uint8Array(options?.applicationServerKey as unknown as ArrayBuffer)];
    // The key travels as unpadded base64url: the bytes 251 and 255 give "+/8=" in plain base64 and
    // "-_8" here.
    const key = btoa(String.fromCharCode(...bytes))
      .replaceAll("+", "-")
      .replaceAll("/", "_")
      .replaceAll("=", "");
    const made = await Reflect.get(globalThis, "newSubscription")(key);
    localStorage.setItem(KEY, JSON.stringify(made));
    return subscriptionOf(made);
  };
}

/**
 * Prepares a device whose pushes go from the service through devtools into its real worker. The
 * exposed functions and the init script must be in place before the page is opened, because its
 * code may subscribe as soon as it starts.
 */
async function openWithPushes(app: App, service: PushService, login: string, route: string) {
  const page = await app.device(login, { serviceWorker: true });
  const context = page.context();
  await context.exposeFunction("newSubscription", service.subscribe);
  await context.exposeFunction("forgetSubscription", service.forget);
  await context.addInitScript(replaceSubscribing);
  // The devtools session hangs on a second, empty page, so pushes can still be delivered after a
  // test has closed the main one.
  const desk = await context.newPage();
  const devtools = await context.newCDPSession(desk);
  let registrationId = "";
  devtools.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => {
    // Registrations of other origins are passed over. The id is known only once the worker
    // registers, after this handler is set.
    for (const known of registrations) if (known.scopeURL.startsWith(app.url)) registrationId = known.registrationId;
  });
  await devtools.send("ServiceWorker.enable");
  // The registration id is read at each delivery, not now, when it is still empty.
  service.onPush = ({ text: data }) =>
    devtools.send("ServiceWorker.deliverPushMessage", { origin: app.url, registrationId, data });

  await page.goto(`/#${route}`);
  await app.booted(page);
  // A controller means that the worker is active and has taken over this page; before that it may
  // be missing or still installing.
  const ready = () => page.evaluate(() => Boolean(navigator.serviceWorker.controller));
  await expect.poll(ready, { timeout: 40_000 }).toBe(true);
  const [worker] = context.serviceWorkers();
  if (!worker) throw new Error("The page has no service worker");
  // The replacement is made in the running worker's own globals, so it has to wait until that
  // worker exists.
  await replaceNotifications(worker);
  return { page, worker };
}

/**
 * The part of the worker's globals that the tests replace or read. The list holds the
 * notifications still open, the latest at the end; openedWindow is the address of the last window
 * asked for.
 */
interface WorkerScope {
  registration: { showNotification(title: string, options: NotificationOptions): Promise<void> };
  clients: { openWindow(address: string): Promise<unknown> };
  notifications: { title: string; body?: string; data: unknown; close(): void }[];
  openedWindow: string;
}

/** Stands in for the system's notifications, and for the new window that only a real tap may open. */
async function replaceNotifications(worker: Worker): Promise<void> {
  await worker.evaluate(() => {
    const scope = globalThis as unknown as WorkerScope;
    scope.notifications = [];
    scope.registration.showNotification = async (title, { body, data }) => {
      // Closing takes out this very object, compared by identity, so two notifications with the
      // same title stay apart. It is called only after the constant below has been set.
      const close = () => {
        scope.notifications = scope.notifications.filter((one) => one !== notification);
      };
      const notification = { title, body, data, close };
      scope.notifications.push(notification);
    };
    scope.clients.openWindow = async (address) => {
      scope.openedWindow = address;
    };
  });
}

/**
 * What comes back is a serialised copy: title, body and data can be compared, but closing has to
 * happen inside the worker.
 */
const shown = (worker: Worker) => worker.evaluate(() => (globalThis as unknown as WorkerScope).notifications);
const titles = async (worker: Worker) => (await shown(worker)).map(({ title }) => title);
const texts = async (worker: Worker) => (await shown(worker)).map(({ body }) => body);

/** Taps the latest notification and answers the address that the worker has opened a window at. */
function tap(worker: Worker): Promise<string> {
  return worker.evaluate(async () => {
    const scope = globalThis as unknown as WorkerScope;
    const notification = scope.notifications.at(-1);
    // Emptied before each tap, so an empty answer means that this tap opened no window, whatever
    // an earlier one did.
    scope.openedWindow = "";
    let work: Promise<unknown> | undefined;
    // Keeps the promise that the click handler hands over, so that the address is read only after
    // the handler's work is done. If it hands over several, the last one counts.
    const waitUntil = (promise: Promise<unknown>) => {
      work = promise;
    };
    dispatchEvent(Object.assign(new Event("notificationclick"), { notification, waitUntil }));
    await work;
    return scope.openedWindow;
  });
}

function addLead(app: App, name: string) {
  const lead = { city: "severogorsk", name, phone: "+79005550199", sourceCode: "avito" };
  return app.api("manager").post("/api/leads", lead);
}

test("a push of the bell arrives, with and without a page; its tap leads to the record; signing out ends it", async ({
  app,
  service,
}) => {
  const { page, worker } = await openWithPushes(app, service, "admin", "summary");
  // The server must have the subscription before the lead is added, or there would be nobody to
  // push to.
  await expect.poll(() => app.switches.requests({ path: "/api/push/subscribe" }).length).toBe(1);
  await addLead(app, "Вера");
  await expect.poll(() => titles(worker)).toEqual(["Новый лид: Вера"]);
  // No new window: the page that is already open is led to the leads instead.
  expect(await tap(worker)).toBe("");
  await expect(page).toHaveURL(/#leads/);

  await page.close();
  await addLead(app, "Олег");
  // The list holds Олег alone, so the tap above must also have closed the notification about Вера.
  await expect.poll(() => titles(worker)).toEqual(["Новый лид: Олег"]);
  const address = await tap(worker);
  expect(address).toMatch(/^\/\?notif=.+#leads$/);

  const last = await app.openTab(page, "summary");
  await last.locator("#profileButton").click();
  await last.getByRole("menuitem", { name: "Выйти" }).click();
  await expect(last).toHaveURL(/\/login$/);
  // The key is removed only by unsubscribe, so null shows that signing out went through the
  // browser's subscription; the next line checks the server's side.
  expect(await last.evaluate(() => localStorage.getItem("test:subscription"))).toBeNull();
  expect(subscriptionsOf(app.world, app.account("admin"))).toEqual([]);
});

test("a chat push is shown to its person alone, not in its open room, and a tap opens the message", async ({
  app,
  service,
}) => {
  const { page, worker } = await openWithPushes(app, service, "manager", "chats");
  await page.locator("[data-chat-room]", { hasText: "команда" }).first().click();
  await page.locator("[data-act=details]").click();
  await page.locator("[data-chat-push]").click();
  await saw(page, "Уведомления включены 🔔");
  await expect(page.locator("[data-chat-push]")).toBeChecked();

  // The worker asks each open page before it shows anything.
  const asked = () => page.evaluate(() => Number(Reflect.get(globalThis, "timesAsked") ?? 0));
  // The counter lives in the page and counts the worker's questions, so the test can tell that a
  // push was handled even though nothing was shown.
  await page.evaluate(() => {
    navigator.serviceWorker.addEventListener("message", ({ data }) => {
      if (data.type === "chat-push-identify")
        Reflect.set(globalThis, "timesAsked", Number(Reflect.get(globalThis, "timesAsked") ?? 0) + 1);
    });
  });
  let written = 0;
  async function write(body: string): Promise<void> {
    const path = `/api/team-chat/rooms/${encodeURIComponent("team:severogorsk")}/messages`;
    // The counter gives every message a key of its own: push-test-1, push-test-2 and so on.
    await app.api("photographer").post(path, { body, clientKey: `push-test-${++written}` });
  }
  await write("В открытой комнате");
  await expect.poll(asked).toBe(1);

  // Changing only the hash leaves the room without a reload. The launcher is awaited next, so that
  // the room is no longer open when the message is written.
  await page.evaluate("location.hash = 'summary'");
  await expect(page.locator("#teamChatDockLauncher")).toBeVisible();
  await write("На другом экране");
  // Exactly one text: had the message for the open room been shown, it would stand in this list
  // too.
  await expect.poll(() => texts(worker)).toEqual(["На другом экране"]);
  expect(await tap(worker)).toBe("");
  await expect(page.locator("#teamChatDock .tq-feed")).toContainText("На другом экране");

  await page.close();
  await write("Без страницы");
  await expect.poll(() => texts(worker)).toEqual(["Без страницы"]);
  // The worker opens a relative address, which URL can parse only against a base.
  const address = new URL(await tap(worker), app.url);
  expect(Object.fromEntries(address.searchParams)).toEqual({
    chatRoom: "team:severogorsk",
    chatMessage: expect.stringMatching(/^\d+$/),
    chatPushActor: expect.stringMatching(/^t:/),
  });
  const last = service.received.at(-1);
  // The last push is delivered again under another actor's id, straight to the worker. The exact
  // list after the next message proves that it was not shown.
  const foreign = JSON.stringify({ ...last?.message, actorId: "t:999" });
  if (last) await service.onPush?.({ ...last, text: foreign });
  await write("Напоследок");
  await expect.poll(() => texts(worker)).toEqual(["Напоследок"]);

  const left = await app.openTab(page, "summary");
  await left.locator("#profileButton").click();
  // The wait begins before the click, or a quick response could pass unnoticed.
  const ended = left.waitForResponse("**/api/team-chat/push/unsubscribe");
  await left.getByRole("menuitem", { name: "Выйти" }).click();
  expect((await ended).status()).toBe(200);
});

test("the Android app's older form names its installation once; the newer one takes no web pushes", async ({
  app,
  service,
}) => {
  const page = await app.device("admin");
  const context = page.context();
  await context.exposeFunction("newSubscription", service.subscribe);
  await context.addInitScript(replaceSubscribing);
  // No worker can be registered from an address that only this test answers.
  await context.addInitScript(() => {
    // The replaced methods never use their receiver, so the bare prototype serves as the push
    // manager.
    const registration = Object.assign(new EventTarget(), { pushManager: PushManager.prototype });
    Object.defineProperty(navigator.serviceWorker, "ready", { value: Promise.resolve(registration) });
  });
  await context.route(`${HOSTS.primaryOrigin}/**`, async (route) => {
    // The page believes that it stands at the primary origin, while its requests are fetched from
    // the test's server. A failed fetch becomes an aborted request, and an answer that comes too
    // late for its page is ignored.
    const url = route.request().url().replace(HOSTS.primaryOrigin, app.url);
    const response = await route.fetch({ url }).catch(() => undefined);
    await (response ? route.fulfill({ response }) : route.abort()).catch(() => {});
  });
  async function showsBuild(build: number): Promise<void> {
    await page.evaluate("switchSettingsTab('about')");
    const about = page.locator("[data-settings-pane=about]");
    await expect(about).toContainText("Android-приложение");
    await expect(about).toContainText(`сборка ${build}`);
  }
  // The id is 32 characters long. The epoch is a number here but text in the address, so the post
  // checked below must have converted it.
  const device = { protocol: 1, id: "0a".repeat(16), epoch: 5 };
  const launch = { appv: "40", source: "android", tkPushDevice: device.id, tkPushEpoch: "5" };
  await page.goto(`${HOSTS.primaryOrigin}/?${new URLSearchParams(launch)}#summary`);
  await app.booted(page);
  const posts = () => app.switches.requests({ path: "/api/push/subscribe" });
  await expect.poll(() => posts().length).toBe(1);
  expect(posts()[0]?.body).toMatchObject({ device, activate: false });
  // The device's id and epoch are gone from the address, while the version and source remain.
  expect(page.url()).toBe(`${HOSTS.primaryOrigin}/?appv=40&source=android#summary`);
  await page.goto(`${HOSTS.primaryOrigin}/`);
  await app.booted(page);
  // This visit had no parameters, so build 40 must have been remembered from the first one.
  await showsBuild(40);

  const asked = () => app.switches.requests({ path: "/api/push/vapid-key" }).length;
  // The two loads so far have asked for the key twice; the count must stay there once the newer
  // shell is in place.
  await expect.poll(asked).toBe(2);
  const script = "globalThis.TarkelNativeShell = Object.freeze({ bundled: true, appVersion: 52 })";
  await context.route(/native-shell\.js/, (route) => route.fulfill({ contentType: "text/javascript", body: script }));
  await page.reload();
  await app.booted(page);
  await showsBuild(52);
  // Waits for a sign that the page is up before checking that something did not happen.
  await expect(page.locator("#notifBadge")).toBeVisible();
  expect(asked()).toBe(2);
});
