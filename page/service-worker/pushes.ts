// What the service worker makes of a push: a system notification, and at a tap the way to what it tells of.
import type { ChatPushBinding, ChatPushIdentify, ChatPushMessage, ChatPushOpen } from "../../contracts/chat";
import type { NotificationClickMessage, PushMessage } from "../../contracts/notifications";
import { ask } from "../../lib/net/ask";
import { versioned } from "../../lib/net/module-files";
import { asRecord, asText, parseJson } from "../../lib/parse";

interface Page {
  url: string;
  postMessage(message: unknown, transfer?: Transferable[]): void;
  focus(): Promise<unknown>;
}

interface WorkerEvent {
  waitUntil(work: Promise<unknown>): void;
}

declare const self: {
  addEventListener(type: "push", listener: (event: WorkerEvent & { data: { text(): string } | null }) => void): void;
  addEventListener(
    type: "notificationclick",
    listener: (event: WorkerEvent & { notification: Notification }) => void,
  ): void;
  addEventListener(type: "message", listener: (event: MessageEvent & WorkerEvent) => void): void;
  registration: { showNotification(title: string, options: object): Promise<void> };
  clients: { matchAll(options: object): Promise<Page[]>; openWindow(address: string): Promise<unknown> };
};

/** The binding outlives the worker, which the browser ends after every push. */
const BINDING_CACHE = "tarkel-chat-push";
const BINDING = "/chat-push-binding";
const ICON = versioned("/assets/img/logo-192.png");
/** A page that is drawing a long screen on a phone answers late; a frozen one never does. */
const PAGE_PATIENCE_MS = 3000;
/** Long enough for a room that has to be read first. The page itself tells the person of a failure. */
const OPENING_PATIENCE_MS = 15_000;

async function bind(binding: unknown): Promise<void> {
  const cache = await caches.open(BINDING_CACHE);
  await (binding ? cache.put(BINDING, new Response(JSON.stringify(binding))) : cache.delete(BINDING));
}

async function isBoundTo({ actorId, subscriptionId }: ChatPushBinding): Promise<boolean> {
  const kept = await caches.match(BINDING, { cacheName: BINDING_CACHE });
  const binding = asRecord(await kept?.json());
  return Boolean(actorId) && binding.actorId === actorId && binding.subscriptionId === subscriptionId;
}

/** The app itself, latest used first: the sign-in and a client's gallery stand at other addresses. */
async function openPages(): Promise<Page[]> {
  const pages = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  return pages.filter(({ url }) => new URL(url).pathname === "/");
}

function identify({ actorId, subscriptionId, roomId }: ChatPushMessage, page: Page) {
  const question: ChatPushIdentify = { type: "chat-push-identify", actorId, subscriptionId, roomId };
  return ask(page, question, PAGE_PATIENCE_MS);
}

async function showChatPush(push: ChatPushMessage): Promise<void> {
  if (!(await isBoundTo(push))) return;
  const answers = await Promise.all((await openPages()).map((page) => identify(push, page)));
  if (answers.some((answer) => answer?.matches === true && answer.visible === true)) return;
  // One notification a room, and each new message is heard.
  const tag = `tarkel-chat:${push.actorId}:${push.roomId}`;
  await self.registration.showNotification(push.title, {
    body: push.body,
    icon: ICON,
    tag,
    renotify: true,
    data: push,
  });
}

async function show(text: string): Promise<void> {
  const push = asRecord(parseJson(text));
  if (push.kind === "team_chat") return showChatPush(push as unknown as ChatPushMessage);
  const { id, title, body } = push as unknown as PushMessage;
  if (title) await self.registration.showNotification(title, { body, icon: ICON, tag: id, data: push });
}

/** The browser allows either a page to come forward or a new one to open, and only once for a tap. */
async function bringForward(page: Page): Promise<void> {
  await page.focus().catch(() => undefined);
}

async function openChat(push: ChatPushMessage): Promise<void> {
  const { actorId, subscriptionId, roomId, messageId } = push;
  for (const page of await openPages()) {
    if ((await identify(push, page))?.matches !== true) continue;
    const question: ChatPushOpen = { type: "chat-push-open", actorId, subscriptionId, roomId, messageId };
    const opened = ask(page, question, OPENING_PATIENCE_MS);
    // Not after the answer: a page in the background draws nothing.
    await bringForward(page);
    await opened;
    return;
  }
  const query = new URLSearchParams({ chatRoom: roomId, chatMessage: String(messageId), chatPushActor: actorId });
  await self.clients.openWindow(`/?${query}#chats`);
}

async function openRecord({ id, route = "", entity, city }: PushMessage): Promise<void> {
  const [page] = await openPages();
  if (!page) return void (await self.clients.openWindow(`/?${new URLSearchParams({ notif: id })}#${route}`));
  page.postMessage({ type: "notification-click", id, route, entity, city } satisfies NotificationClickMessage);
  await bringForward(page);
}

async function follow(data: unknown): Promise<void> {
  const { kind } = asRecord(data);
  if (kind === "team_chat") return openChat(data as ChatPushMessage);
  if (kind !== "team_chat_test") return openRecord(data as PushMessage);
  const [page] = await openPages();
  await (page ? bringForward(page) : self.clients.openWindow("/#chats"));
}

export function answerPushes(): void {
  self.addEventListener("push", (event) => event.waitUntil(show(asText(event.data?.text()))));
  self.addEventListener("notificationclick", (event) => {
    event.notification.close();
    event.waitUntil(follow(event.notification.data));
  });
  self.addEventListener("message", (event) => {
    const { type, binding } = asRecord(event.data);
    const [port] = event.ports;
    if (type === "chat-push-bind") event.waitUntil(bind(binding).then(() => port?.postMessage({ ok: true })));
  });
}
