// A browser has one push subscription. The bell and the chat share it.
import { waitAtMost } from "../async";
import { isPackagedApp } from "../installed-app";
import { asRecord } from "../parse";
import { readStoredJson, writeStored } from "../storage";
import { b64urlToBuf } from "./base64url";

/** For whom the chat has registered this browser. */
export const CHAT_PUSH_DEVICE = "tarkel:chat-push:device:v1";

export function isPushSupported(): boolean {
  const hasWorkers = isSecureContext && "serviceWorker" in navigator;
  return !isPackagedApp() && hasWorkers && "PushManager" in globalThis && "Notification" in globalThis;
}

/** At a first visit the worker is still being installed, and where that fails it never comes. */
export async function readyWorker(patienceMs: number): Promise<ServiceWorkerRegistration> {
  const registration = await waitAtMost(navigator.serviceWorker.ready, patienceMs);
  if (!registration) throw new Error("Уведомления ещё не готовы. Обнови CRM и повтори проверку");
  return registration;
}

/** Waits for no worker. */
export async function currentSubscription(): Promise<PushSubscription | null> {
  const registration = await navigator.serviceWorker.getRegistration().catch(() => undefined);
  return (await registration?.pushManager.getSubscription().catch(() => null)) ?? null;
}

export function subscribeBrowser({ pushManager }: ServiceWorkerRegistration, key: string): Promise<PushSubscription> {
  return pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: b64urlToBuf(key) });
}

export async function unsubscribeBrowser(subscription: PushSubscription | null): Promise<void> {
  await subscription?.unsubscribe().catch(() => undefined);
}

/** While it still knows who asks. It also ends a registration whose browser subscription cannot be reached any more. */
async function endChatPushAtServer(): Promise<void> {
  const { actorId, subscriptionId } = asRecord(readStoredJson(CHAT_PUSH_DEVICE));
  if (!subscriptionId) return;
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ subscriptionId, expectedActorId: actorId });
  await fetch("/api/team-chat/push/unsubscribe", { method: "POST", headers, body }).catch(() => undefined);
}

/** Whoever signs out gets no more pushes here, not even those that are on their way, and leaves none to read. */
export async function endPushes(): Promise<void> {
  const ending = endChatPushAtServer();
  writeStored(CHAT_PUSH_DEVICE, null);
  navigator.clearAppBadge?.().catch(() => undefined);
  if (!isPushSupported()) return ending;
  const registration = await navigator.serviceWorker.getRegistration();
  registration?.active?.postMessage({ type: "chat-push-bind", binding: null });
  await unsubscribeBrowser(await currentSubscription());
  for (const shown of (await registration?.getNotifications()) ?? []) shown.close();
  await ending;
}
