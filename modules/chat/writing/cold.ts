// Texts that were written while the app was open from its saved copies, before anybody could check the sign-in.
import type { ChatMessageBody, ChatRoomsReply, ChatSentReply } from "../../../contracts/chat";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { actingProfile } from "../../../lib/acting-profile";
import { isPrincipal } from "../../../lib/domain/identity";
import { readDurable, writeDurable } from "../../../lib/durable-storage";
import type { ChatParts } from "../service/chat";
import { ROOMS } from "../service/requests";
import { MOST, newEntry, parseEntry, type QueuedMessage } from "./entries";

const ACTOR_ID = /^(e:[\w.:-]{1,80}|t:[1-9]\d*|a:[0-9a-f]{32})$/;
const ROOM_ID = /^[\w:-]{1,160}$/;
const CLIENT_KEY = /^[A-Za-z\d-]{16,100}$/;
const CHANGED = "Локальный доступ к переписке изменился";

export interface OfflineText {
  actorId: string;
  roomId: string;
  body: string;
  /** Kept with the text until it is changed, so that the same text is accepted once. */
  clientKey: string;
  /** Of the saved list of rooms under which it was written. */
  scope: string;
  sessionPrincipal: string;
  /** Whether that list and the page that shows it still hold. */
  valid(): boolean;
}

function isSound({ actorId, roomId, body, clientKey, scope, sessionPrincipal, valid }: OfflineText): boolean {
  const isText = body.trim() !== "" && body.length <= MOST.text && scope !== "";
  const isNamed = ACTOR_ID.test(actorId) && ROOM_ID.test(roomId) && CLIENT_KEY.test(clientKey);
  return isText && isNamed && isPrincipal(sessionPrincipal) && valid();
}

/** Puts such a text into its writer's queue. Throws what the person is to read. */
export function queueOfflineText(text: OfflineText): QueuedMessage {
  if (globalThis.TarkelOfflineAccess?.isEnabled() === false)
    throw new Error("Офлайн-доступ выключен. Текст сохранён в черновике");
  if (!isSound(text)) throw new Error(CHANGED);
  const { actorId, roomId, clientKey, scope, sessionPrincipal } = text;
  const payload: ChatMessageBody = {
    body: text.body.trim(),
    clientKey,
    mentionActorIds: [],
    cardRefs: [],
    offlineTextProtocol: 1,
    expectedSessionPrincipal: sessionPrincipal,
  };
  const entry: QueuedMessage = { ...newEntry(actorId, roomId, payload), coldScope: scope };
  const held = parseEntry(readDurable(entry.storageKey), actorId);
  if (held) {
    if (held.coldScope === scope && JSON.stringify(held.payload) === JSON.stringify(payload)) return held;
    throw new Error("Ключ сообщения уже занят другим текстом");
  }
  if (!writeDurable(entry.storageKey, JSON.stringify(entry)).stored) {
    writeDurable(entry.storageKey, null);
    throw new Error("Не хватает места для очереди. Весь черновик сохранён, отправка не началась.");
  }
  return entry;
}

/** Written under another login of the same person: it waits for that one and holds nothing back. */
export function isOfOtherLogin({ coldScope, payload }: QueuedMessage): boolean {
  const principal = globalThis.TarkelPWA?.actingPrincipal() ?? "";
  return coldScope !== undefined && payload.expectedSessionPrincipal !== principal;
}

/** What the server itself has just said of the writer's rooms. */
export interface ColdAccess {
  catalog: ColdChatCatalog;
  roomIds: readonly string[];
}

/** Nothing when it cannot be confirmed now. */
export async function confirmColdAccess(chat: ChatParts): Promise<ColdAccess | undefined> {
  const { actor, request, signal, end } = chat;
  const profile = actingProfile();
  const principal = globalThis.TarkelPWA?.actingPrincipal() ?? "";
  const reply = await request<ChatRoomsReply>(ROOMS).catch(() => undefined);
  if (!reply || !profile || signal.aborted) return undefined;
  if (reply.actor.id !== actor.id || reply.sessionPrincipal !== principal) {
    end();
    return undefined;
  }
  let catalog: ColdChatCatalog | null | undefined;
  try {
    await globalThis.TarkelPWA?.rememberActor(() => !signal.aborted);
    catalog = await globalThis.TarkelOfflineReads?.getChatCatalog(profile);
  } catch (error) {
    // The account has just changed, or the device's database is full: all other messages go out nevertheless.
    console.warn("[chat] the access to texts written offline was not confirmed", error);
  }
  if (!catalog || catalog.actorId !== actor.id || catalog.sessionPrincipal !== principal) return undefined;
  return { catalog, roomIds: reply.items.map(({ id }) => id) };
}

/** Why such a text cannot go now; empty when it can. `blocked` waits for the person, the others for the next pass. */
export function coldObstacle(entry: QueuedMessage, access: ColdAccess | undefined): Partial<QueuedMessage> | undefined {
  const { payload, roomId } = entry;
  if (payload.offlineTextProtocol !== 1 || !isPrincipal(payload.expectedSessionPrincipal ?? ""))
    return { blocked: true, error: "Версия записи пока не поддерживается. Сообщение сохранено" };
  if (!access?.catalog.valid())
    return { nextTry: Date.now() + 3000, error: "Ожидается подтверждение исходного аккаунта и доступа" };
  if (!access.roomIds.includes(roomId)) return { blocked: true, error: "Доступ к переписке отсутствует" };
  return undefined;
}

/** The server has to name the very message, its writer and the login. */
export function provesColdText({ actorId, roomId, payload }: QueuedMessage, reply: ChatSentReply): boolean {
  const { message, offlineTextProtocol, sessionPrincipal } = reply;
  const isSame = message?.actorId === actorId && message.roomId === roomId && message.clientKey === payload.clientKey;
  return isSame && offlineTextProtocol === 1 && sessionPrincipal === payload.expectedSessionPrincipal;
}
