// System notifications, from the server's signed and encrypted post to the real service worker. Chromium has no push service
// here, so the page's subscribing goes to one of our own.
import type { Worker } from "@playwright/test";
import { createPushService } from "../server/testing/push-service";
import { type App, test as base, expect } from "./support/app";

type PushService = ReturnType<typeof createPushService>;

const test = base.extend<{ service: PushService }>({
  service: ({ browser: _browser }, use) => use(createPushService()),
  serverOptions: ({ service }, use) => use({ push: service.transport }),
});

interface Kept {
  endpoint: string;
}

/** The subscription is the browser's: it outlives the page. A browser without a window also refuses every notification. */
function replaceSubscribing(): void {
  Object.defineProperty(Notification, "permission", { get: () => "granted" });
  Notification.requestPermission = async () => "granted";
  const KEY = "test:subscription";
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
    const key = btoa(String.fromCharCode(...bytes))
      .replaceAll("+", "-")
      .replaceAll("/", "_")
      .replaceAll("=", "");
    const made = await Reflect.get(globalThis, "newSubscription")(key);
    localStorage.setItem(KEY, JSON.stringify(made));
    return subscriptionOf(made);
  };
}

async function openWithPushes(app: App, service: PushService, login: string, route: string) {
  const page = await app.device(login, { serviceWorker: true });
  const context = page.context();
  await context.exposeFunction("newSubscription", service.subscribe);
  await context.exposeFunction("forgetSubscription", service.forget);
  await context.addInitScript(replaceSubscribing);
  const desk = await context.newPage();
  const devtools = await context.newCDPSession(desk);
  let registrationId = "";
  devtools.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => {
    for (const known of registrations) if (known.scopeURL.startsWith(app.url)) registrationId = known.registrationId;
  });
  await devtools.send("ServiceWorker.enable");
  service.onPush = ({ text: data }) =>
    devtools.send("ServiceWorker.deliverPushMessage", { origin: app.url, registrationId, data });

  await page.goto(`/#${route}`);
  await app.booted(page);
  const ready = () => page.evaluate(() => Boolean(navigator.serviceWorker.controller));
  await expect.poll(ready, { timeout: 40_000 }).toBe(true);
  const [worker] = context.serviceWorkers();
  if (!worker) throw new Error("The page has no service worker");
  await replaceNotifications(worker);
  return { page, worker };
}

interface WorkerScope {
  registration: { showNotification(title: string, options: NotificationOptions): Promise<void> };
  clients: { openWindow(address: string): Promise<unknown> };
  notifications: { title: string; data: unknown; close(): void }[];
  openedWindow: string;
}

/** Stands in for the system's notifications, and for the new window that only a real tap may open. */
async function replaceNotifications(worker: Worker): Promise<void> {
  await worker.evaluate(() => {
    const scope = globalThis as unknown as WorkerScope;
    scope.notifications = [];
    scope.registration.showNotification = async (title, { data }) => {
      const close = () => {
        scope.notifications = scope.notifications.filter((one) => one !== notification);
      };
      const notification = { title, data, close };
      scope.notifications.push(notification);
    };
    scope.clients.openWindow = async (address) => {
      scope.openedWindow = address;
    };
  });
}

const titles = (worker: Worker) =>
  worker.evaluate(() => (globalThis as unknown as WorkerScope).notifications.map(({ title }) => title));

/** Taps the latest notification and answers the address that the worker has opened a window at. */
function tap(worker: Worker): Promise<string> {
  return worker.evaluate(async () => {
    const scope = globalThis as unknown as WorkerScope;
    const notification = scope.notifications.at(-1);
    scope.openedWindow = "";
    let work: Promise<unknown> | undefined;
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
  await expect.poll(() => app.switches.requests({ path: "/api/push/subscribe" }).length).toBe(1);
  await addLead(app, "Вера");
  await expect.poll(() => titles(worker)).toEqual(["Новый лид: Вера"]);
  expect(await tap(worker)).toBe("");
  await expect(page).toHaveURL(/#leads/);

  await page.close();
  await addLead(app, "Олег");
  await expect.poll(() => titles(worker)).toEqual(["Новый лид: Олег"]);
  const address = await tap(worker);
  expect(address).toMatch(/^\/\?notif=.+#leads$/);

  const last = await app.openTab(page, "summary");
  await last.locator("#profileButton").click();
  await last.getByRole("menuitem", { name: "Выйти" }).click();
  await expect(last).toHaveURL(/\/login$/);
  expect(await last.evaluate(() => localStorage.getItem("test:subscription"))).toBeNull();
  await addLead(app, "Инна");
  await last.waitForTimeout(300);
  expect(await titles(worker)).toEqual([]);
});

test("a chat push is shown to its person alone, not in its open room, and a tap opens the message", async ({
  app,
  service,
}) => {
  const { page, worker } = await openWithPushes(app, service, "manager", "chats");
  await page.locator("[data-chat-room]", { hasText: "команда" }).first().click();
  await page.locator("[data-act=details]").click();
  await page.locator("[data-chat-push]").click();
  await expect(page.getByText("Уведомления включены 🔔")).toBeVisible();
  await expect(page.locator("[data-chat-push]")).toBeChecked();

  let written = 0;
  async function write(body: string): Promise<void> {
    const path = `/api/team-chat/rooms/${encodeURIComponent("team:severogorsk")}/messages`;
    await app.api("photographer").post(path, { body, clientKey: `push-test-${++written}` });
    await expect.poll(() => handled.length).toBe(written);
  }
  // The worker has seen a push through once the browser's answer is there.
  const handled: string[] = [];
  const { onPush } = service;
  service.onPush = async (push) => {
    await onPush?.(push);
    await page.context().pages()[0]?.waitForTimeout(500);
    handled.push(push.text);
  };

  await write("В открытой комнате");
  expect(await titles(worker)).toEqual([]);

  await page.evaluate("location.hash = 'summary'");
  await expect(page.locator("#teamChatDockLauncher")).toBeVisible();
  await write("На другом экране");
  expect(await titles(worker)).toEqual(["Анна Ветрова"]);
  expect(await tap(worker)).toBe("");
  await expect(page.locator("#teamChatDock .tq-feed")).toContainText("На другом экране");

  await page.close();
  await write("Без страницы");
  const address = new URL(await tap(worker), app.url);
  expect(Object.fromEntries(address.searchParams)).toEqual({
    chatRoom: "team:severogorsk",
    chatMessage: expect.stringMatching(/^\d+$/),
    chatPushActor: expect.stringMatching(/^t:/),
  });
  const last = service.received.at(-1);
  const foreign = JSON.stringify({ ...last?.message, actorId: "t:999" });
  if (last) await service.onPush({ ...last, text: foreign });
  expect(await titles(worker)).toEqual([]);
});
