/*
 * Turns the chat's system notifications on and off for one person in one browser, and answers the
 * service worker's questions about them. Three places have to agree: the server's subscription,
 * the worker's binding and the device record in the browser's storage. Connecting fills them in
 * that order, and a start with a stored record binds the worker again and reconnects if the
 * browser's endpoint has changed. Waits are followed by a check of the chat's signal wherever
 * going on could act for someone who has left.
 */
import type {
  ChatPushBind,
  ChatPushBinding,
  ChatPushKeyReply,
  ChatPushStatusReply,
  ChatPushSubscribeReply,
} from "../../../contracts/chat";
import { PUSH_ACTOR } from "../../../lib/domain/chat-link";
import { ask } from "../../../lib/net/ask";
import {
  CHAT_PUSH_DEVICE,
  currentSubscription,
  isPushSupported,
  readyWorker,
  subscribeBrowser,
  unsubscribeBrowser,
} from "../../../lib/net/browser-push";
import { versioned } from "../../../lib/net/module-files";
import { asRecord, asText } from "../../../lib/parse";
import { readStoredJson, writeStored, writeStoredJson } from "../../../lib/storage";
import type { Chat } from "../service/chat";
import { ChatFailure } from "../service/requests";
import type { PopupSurface } from "./popups";

const HEARTBEAT_MS = 60_000;
const WORKER_PATIENCE_MS = 4000;
const BIND_PATIENCE_MS = 2500;

/** One for the browser, whoever is signed in. It stays when the chat ends, so that the same person finds it again. */
interface PushDevice extends ChatPushBinding {
  endpoint: string;
}

function readDevice(): PushDevice {
  const { actorId, subscriptionId, endpoint } = asRecord(readStoredJson(CHAT_PUSH_DEVICE));
  return { actorId: asText(actorId), subscriptionId: asText(subscriptionId), endpoint: asText(endpoint) };
}

/**
 * Null releases the worker from whomever it was bound to. It rejects when no worker is active,
 * when no answer comes and when the answer is not ok, so a caller that goes on knows the binding
 * was accepted.
 */
async function bindWorker(binding: ChatPushBinding | null): Promise<void> {
  const { active } = await readyWorker(WORKER_PATIENCE_MS);
  if (!active) throw new Error("Обнови CRM, чтобы подготовить уведомления");
  const answer = await ask(active, { type: "chat-push-bind", binding } satisfies ChatPushBind, BIND_PATIENCE_MS);
  if (!answer) throw new Error("Обновление уведомлений ещё загружается. Повторите позже");
  if (answer.ok !== true) throw new Error("Не удалось связать уведомления с аккаунтом");
}

/** System notifications of new messages, for this person in this browser. */
export function createPush(chat: Chat) {
  const { actor, host, request, signal } = chat;
  // Settled once, when the chat starts; the listeners, the timer and the settings' switch all
  // depend on it.
  const isOffered = PUSH_ACTOR.test(actor.id) && isPushSupported() && !chat.isReadOnly();
  let isEnabling = false;

  // Reads the storage afresh at each call. A record of another person, or one without a
  // subscription, counts as none but is left where it is.
  const ownDevice = () => {
    const device = readDevice();
    return device.actorId === actor.id && device.subscriptionId ? device : undefined;
  };

  function demandSamePerson(): void {
    if (signal.aborted) throw new Error("Аккаунт изменился");
  }

  /** The worker may still be installing itself; then it is bound to nobody anyway. */
  function bindQuietly(binding: ChatPushBinding | null): void {
    bindWorker(binding).catch(() => undefined);
  }

  // Only a visible tab reports. It is also called when visibility changes, so a person who comes
  // back is reported at once and not up to a minute later.
  function beat(): void {
    const device = ownDevice();
    if (device && !document.hidden)
      request("/push/heartbeat", { subscriptionId: device.subscriptionId }).catch(() => undefined);
  }

  /** The server keeps this browser for another person: only a new subscription can be this one's. */
  async function subscribe(worker: ServiceWorkerRegistration, publicKey: string) {
    const present = await worker.pushManager.getSubscription();
    const { actorId } = readDevice();
    // With a record of "e:5" and "e:6" signed in, the present subscription is dropped and a new
    // one made. Without a record nobody can tell whose it is, so it is kept and the server
    // decides.
    const isOthers = present !== null && actorId !== "" && actorId !== actor.id;
    if (isOthers) await unsubscribeBrowser(present);
    demandSamePerson();
    const kept = isOthers ? null : present;
    const subscription = kept ?? (await subscribeBrowser(worker, publicKey));
    const post = (own: PushSubscription) =>
      request<ChatPushSubscribeReply>("/push/subscribe", { subscription: own.toJSON() });
    try {
      return { subscription, reply: await post(subscription) };
    } catch (error) {
      // Just this one refusal leads to a second try with a renewed subscription. Any other error
      // goes to the caller, and so does a refusal of the second try.
      if (!(error instanceof ChatFailure) || error.code !== "push_actor_changed") throw error;
    }
    await unsubscribeBrowser(subscription);
    // Dropping the old subscription took time; a person who has left meanwhile must not get a new
    // one.
    demandSamePerson();
    const renewed = await subscribeBrowser(worker, publicKey);
    return { subscription: renewed, reply: await post(renewed) };
  }

  async function connect(): Promise<void> {
    const { publicKey } = await request<ChatPushKeyReply>("/push/prepare-key", {});
    const worker = await readyWorker(WORKER_PATIENCE_MS);
    const { subscription, reply } = await subscribe(worker, publicKey);
    const binding = { actorId: actor.id, subscriptionId: reply.subscriptionId };
    await bindWorker(binding);
    demandSamePerson();
    // Written last, so that a failure at any earlier step leaves the former record untouched and a
    // half-made connection is not taken for a working one.
    writeStoredJson(CHAT_PUSH_DEVICE, { ...binding, endpoint: subscription.endpoint });
  }

  // The checks that need no server come first. After them the browser's endpoint must equal the
  // recorded one, and the server must list the same subscription as enabled. A failed request
  // rejects instead of answering false.
  async function isEnabled(): Promise<boolean> {
    const device = ownDevice();
    if (!isOffered || !device || Notification.permission !== "granted") return false;
    const subscription = await currentSubscription();
    if (subscription?.endpoint !== device.endpoint) return false;
    const { subscriptions } = await request<ChatPushStatusReply>("/push/status");
    return subscriptions.some(({ id, enabled }) => id === device.subscriptionId && enabled === 1);
  }

  async function resume(): Promise<void> {
    const device = ownDevice();
    // Without a record of this person the worker is released, so it does not stay bound to whoever
    // was here before.
    bindQuietly(device ? { actorId: device.actorId, subscriptionId: device.subscriptionId } : null);
    if (!device || Notification.permission !== "granted") return;
    beat();
    // The bell has renewed the browser's one subscription.
    const subscription = await currentSubscription();
    // If the record holds endpoint A and the browser now has B, connecting again registers B and
    // records it. With no subscription at all nothing is renewed here.
    if (subscription && subscription.endpoint !== device.endpoint) await connect();
  }

  if (isOffered) {
    resume().catch(() => undefined);
    const timer = setInterval(beat, HEARTBEAT_MS);
    document.addEventListener("visibilitychange", beat, { signal });
    // The interval does not know the signal and has to be stopped by hand; the visibility listener
    // goes by itself.
    signal.addEventListener("abort", () => {
      clearInterval(timer);
      bindQuietly(null);
    });
  }

  return {
    isOffered,
    isEnabled,
    /** Only from a press: the browser may have to ask. */
    async enable(): Promise<void> {
      if (isEnabling) throw new Error("Обновление уведомлений уже выполняется");
      isEnabling = true;
      try {
        // Comes before any other wait, because browsers may ignore the question once the press is
        // no longer fresh.
        const permission = await Notification.requestPermission();
        demandSamePerson();
        if (permission !== "granted") throw new Error("Разрешите уведомления для CRM в настройках браузера");
        await connect();
      } finally {
        isEnabling = false;
      }
    },
    /** The browser's subscription stays: the bell uses it too. */
    async disable(): Promise<void> {
      const device = ownDevice();
      // The server goes first: if it fails, the record stays and still names the subscription to
      // end at the next try.
      if (device) await request("/push/unsubscribe", { subscriptionId: device.subscriptionId });
      await bindWorker(null);
      writeStored(CHAT_PUSH_DEVICE, null);
    },
    async test(): Promise<void> {
      if (!(await isEnabled())) throw new Error("Сначала включи уведомления на этом устройстве");
      const worker = await readyWorker(WORKER_PATIENCE_MS);
      demandSamePerson();
      // Shown by the worker directly, with no push from the server, so it proves only that this
      // device can display one. The tag is the same each time, so a repeated test replaces the
      // last one.
      await worker.showNotification("Tarkel · Проверка уведомлений", {
        body: "Если видишь это уведомление, показ на устройстве работает. Это локальная проверка.",
        icon: versioned("/assets/img/logo-192.png"),
        tag: `tarkel-chat-test:${actor.id}`,
        data: { kind: "team_chat_test", actorId: actor.id, route: "chats" },
      });
    },
    /** The service worker asks before it shows a push, and again when one is tapped. */
    answer(surface: PopupSurface): void {
      async function open(roomId: string, messageId: number): Promise<boolean> {
        const isOpen = await surface.reveal({ roomId, messageId }).catch(() => false);
        if (!isOpen && !signal.aborted) host.toast("Сообщение недоступно", "error");
        // The signal is looked at again because the person may have signed out while the message
        // was being brought up.
        return isOpen && !signal.aborted;
      }
      async function hear({ data, ports: [port] }: MessageEvent): Promise<void> {
        const { type, actorId, subscriptionId, roomId, messageId } = asRecord(data);
        const device = ownDevice();
        // Both must fit: the same person may have an older subscription whose pushes still arrive.
        const matches = device !== undefined && actorId === actor.id && subscriptionId === device.subscriptionId;
        if (type === "chat-push-identify") {
          // A tab that is merely open is not enough: it must have the focus and show the very room
          // of the push.
          const visible = matches && !document.hidden && document.hasFocus() && surface.roomInSight() === roomId;
          port?.postMessage({ matches, visible });
        }
        // A push that does not match is answered with false at once, and no room is opened for it.
        if (type === "chat-push-open")
          port?.postMessage({ opened: matches && (await open(asText(roomId), Number(messageId))) });
      }
      if (isOffered) navigator.serviceWorker.addEventListener("message", (event) => void hear(event), { signal });
    },
  };
}
