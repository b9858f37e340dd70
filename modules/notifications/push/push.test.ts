/*
 * Tests two things: which launch parameters name the app's installation, and how the settings'
 * switch behaves from the click to the server. The switch tests run the real entry against a
 * server in the same process, while openSwitch replaces what the browser would supply: worker,
 * subscription and permission. They then click the painted checkbox and read toasts, text and
 * recorded requests.
 */
import { expect, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { b64urlToBuf } from "../../../lib/net/base64url";
import { HOSTS } from "../../../lib/settings";
import { startInProcess } from "../../../server/in-process";
import { createPushService } from "../../../server/testing/push-service";
import { mountScreen } from "../../../tests/support/mount-screen";
import { launchedDevice } from "./device";

/**
 * "0a" sixteen times gives 32 lowercase hex digits; the case with capital letters shows that the
 * same digits in upper case are refused.
 */
const ID = "0a".repeat(16);
const LAUNCH = { appv: "40", source: "android", tkPushDevice: ID, tkPushEpoch: "5" };
const known = (epoch: number, id = ID) => ({ protocol: 1, id, epoch }) as const;

// Each row changes the whole launch, names what is stored already and gives what is taken. The
// epoch counts only within one id: 5 after a stored 6 is refused for the same id, but taken when
// the stored id is another.
test.each([
  ["a whole launch", {}, undefined, known(5)],
  ["an older launch of the same installation", {}, known(6), undefined],
  ["another installation, whatever its epoch", {}, known(6, "0b".repeat(16)), known(5)],
  ["an app without pushes", { appv: "35" }, undefined, undefined],
  ["an unknown source", { source: "web" }, undefined, undefined],
  ["capital letters", { tkPushDevice: ID.toUpperCase() }, undefined, undefined],
  ["a leading zero", { tkPushEpoch: "05" }, undefined, undefined],
])("the app's installation is taken from its launch: %s", (_case, change, stored, taken) => {
  expect(launchedDevice(new URLSearchParams({ ...LAUNCH, ...change }), stored)).toEqual(taken);
});

// Built from a list of pairs, because an object cannot hold the same key twice.
test("a parameter given twice is no launch", () => {
  expect(launchedDevice(new URLSearchParams([...Object.entries(LAUNCH), ["tkPushDevice", ID]]))).toBeUndefined();
});

/** This browser can neither ask for permission nor subscribe. */
async function openSwitch(permission: NotificationPermission) {
  const service = createPushService();
  const server = startInProcess({ push: service.transport });
  // Shared by getSubscription, subscribe and unsubscribe, so that the code under test sees its own
  // earlier steps.
  let subscription: object | null = null;
  const pushManager = {
    getSubscription: async () => subscription,
    async subscribe() {
      const { publicKey } = (await server.api("manager").get<{ publicKey: string }>("/api/push/vapid-key")).body;
      const json = await service.subscribe(publicKey);
      const unsubscribe = async () => {
        subscription = null;
      };
      // The device compares this key with the server's. Without it the second click would fall
      // back on the stored key, which a refused registration leaves empty, and would end the
      // subscription and make a new one.
      const applicationServerKey = b64urlToBuf(publicKey).buffer;
      subscription = { ...json, options: { applicationServerKey }, toJSON: () => json, unsubscribe };
      return subscription;
    },
  };
  const registration = { pushManager } as unknown as ServiceWorkerRegistration;
  vi.spyOn(navigator.serviceWorker, "getRegistration").mockResolvedValue(registration);
  vi.spyOn(navigator.serviceWorker, "ready", "get").mockResolvedValue(registration);
  // Stays "default" until requestPermission is called, so the first paint finds a permission
  // nobody has asked for.
  let present: NotificationPermission = "default";
  vi.spyOn(Notification, "permission", "get").mockImplementation(() => present);
  vi.spyOn(Notification, "requestPermission").mockImplementation(async () => {
    present = permission;
    return permission;
  });
  const { toasts } = await mountScreen("notifications.push", "manager", { server });
  const place = document.createElement("div");
  document.body.append(place);
  // Resolves after the server's key is there and the switch is painted, so the tests can look for
  // the field at once.
  await globals.mountPushSwitch(place);
  const field = () => place.querySelector<HTMLInputElement>("input");
  const posts = (path: string) => server.switches.requests({ path: `/api/push/${path}` });
  return { server, toasts, place, field, posts, subscribed: () => subscription !== null };
}

test("the switch brings pushes and takes them away, and a refused registration leaves it off", async () => {
  const { server, toasts, place, field, posts, subscribed } = await openSwitch("granted");
  expect(place.textContent).toContain("Разрешение ещё не запрошено");
  // Only the post is refused: the browser has its subscription by then and keeps it for the second
  // attempt.
  const refusal = server.switches.refuse({ path: "/api/push/subscribe" }, 500);
  field()?.click();
  await vi.waitFor(() => expect(toasts).toHaveLength(1));
  expect(toasts[0]).not.toContain("включены");
  refusal.off();

  // The error toast comes before the switch is released, and a click on a disabled checkbox does
  // nothing, hence the wait.
  await vi.waitFor(() => expect(field()?.disabled).toBe(false));
  expect(field()?.checked).toBe(false);
  field()?.click();
  await vi.waitFor(() => expect(toasts).toContain("Пуш-уведомления включены 🔔"));
  await vi.waitFor(() => expect([field()?.checked, field()?.disabled]).toEqual([true, false]));
  expect(place.textContent).toContain("✅ Подписка активна");

  field()?.click();
  await vi.waitFor(() => expect(toasts).toContain("Пуши выключены на этом устройстве"));
  await vi.waitFor(() => expect(place.textContent).toContain("Выключено на этом устройстве."));
  // The single post comes from switching off; the second attempt reused the subscription and ended
  // none.
  expect([subscribed(), posts("unsubscribe").length]).toEqual([false, 1]);
});

test("a blocked permission says where it is given", async () => {
  const { toasts, place, field } = await openSwitch("denied");
  field()?.click();
  // The toast and the painted text come from two different constants, so both are checked.
  await vi.waitFor(() => expect(toasts[0]).toContain(`${new URL(HOSTS.primaryOrigin).host} → Разрешить`));
  await vi.waitFor(() => expect(place.textContent).toContain("⛔ Заблокировано."));
  expect(field()?.checked).toBe(false);
});
