import type { ChatAttachment, ChatMessage, ChatSentReply } from "../../../contracts/chat";
import { isPauseOver, sleep, waitAtMost } from "../../../lib/async";
import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { ChatFailure } from "../service/requests";
import { NOBODY_READS } from "../view/words";
import { type ColdAccess, coldObstacle, confirmColdAccess, isOfOtherLogin, provesColdText } from "./cold";
import {
  batchPrefix,
  entryOf,
  isUnsettled,
  type Outgoing,
  parseEntry,
  type QueuedMessage,
  queuePrefix,
} from "./entries";

const RETRY_MS = 3000;
const LONGEST_PAUSE_MS = 60_000;
const COMMITTED = "committed";
/** How often and how far apart a pass over the queue is waited out. */
const [PASS_LOOKS, PASS_LOOK_MS] = [10, 50];

export interface Queue {
  /** Settles once what a killed browser has left in the database alone is here. */
  readonly restored: Promise<unknown>;
  /** What of a room waits on this device, oldest first: of its main feed, or of the thread under that message. */
  waiting(roomId: string, threadRootId?: number): readonly QueuedMessage[];
  /** The newest one that waits, by room, without answers in threads: for the list of rooms. A refused one comes first. */
  newest(): ReadonlyMap<string, QueuedMessage>;
  find(storageKey: string): QueuedMessage | undefined;
  /**
   * Puts a message on its way. It is shown as waiting at once and arrives exactly once, also after a reload. False when
   * the device has no room for it: then nothing is sent, and what was typed has to stay.
   */
  send(message: Outgoing): boolean;
  /** `send` for several messages: all of them or none. */
  sendAll(messages: readonly Outgoing[]): boolean;
  /** The message that goes once this upload has arrived. */
  awaiting(uploadId: string): QueuedMessage | undefined;
  allAwaiting(): readonly QueuedMessage[];
  /** Gives such a message its file. False when none waits for it. */
  attach(uploadId: string, file: ChatAttachment): boolean;
  /** Tries a message again now, with its old key. */
  retry(storageKey: string): void;
  /** Sends what is due. Cheap, so it may be called at any time. */
  flush(): Promise<void>;
  put(entry: QueuedMessage): boolean;
  remove(entry: QueuedMessage): void;
  /** Runs the work while no tab of this person sends. False when one does. */
  whileIdle(work: () => unknown): Promise<boolean>;
}

/** What an answer other than a success does to the message. */
export function afterFailure(entry: QueuedMessage, error: unknown, now = Date.now()): QueuedMessage {
  const { status, isTemporary } = error instanceof ChatFailure ? error : { status: 0, isTemporary: true };
  const attempts = (entry.attempts ?? 0) + 1;
  const isRefused = status >= 400 && !isTemporary;
  // Turned away before it was looked at, which says nothing about the attempt before it.
  const isUnread = [401, 403, 429].includes(status);
  return {
    ...entry,
    attempts,
    error: errorMessage(error),
    blocked: isRefused,
    ambiguous: isUnread ? entry.ambiguous === true : !isRefused,
    sendingAt: 0,
    nextTry: now + Math.min(RETRY_MS * 2 ** Math.min(attempts, 4), LONGEST_PAUSE_MS),
  };
}

/**
 * Every message leaves through this queue. It is on the device before it is sent and until the server has confirmed
 * it, and carries one key all that time. One tab of a person sends at a time.
 */
export function createQueue(chat: ChatParts): Queue {
  const { host, actor, request, rooms, feeds, news, signal, isReadOnly } = chat;
  const prefix = queuePrefix(actor.id);
  const lockName = `tarkel:team-chat:queue:${actor.id}`;
  let isBusy = false;
  let isWanted = false;

  /** A stopped message keeps the key that it had here, so it is not found under its own. */
  function find(storageKey: string): QueuedMessage | undefined {
    const entry = parseEntry(readDurable(storageKey), actor.id);
    return entry?.storageKey === storageKey ? entry : undefined;
  }

  function entries(): QueuedMessage[] {
    return durableKeys(prefix)
      .flatMap((key) => find(key) ?? [])
      .sort((one, other) => one.createdAt.localeCompare(other.createdAt));
  }

  function put(entry: QueuedMessage): boolean {
    const { stored } = writeDurable(entry.storageKey, JSON.stringify(entry));
    news.tell("queue", entry.roomId);
    return stored;
  }

  function remove(entry: QueuedMessage): void {
    writeDurable(entry.storageKey, null);
    const { batchKey } = entry;
    if (batchKey && !entries().some((other) => other.batchKey === batchKey)) writeDurable(batchKey, null);
    news.tell("queue", entry.roomId);
  }

  function sendAll(messages: readonly Outgoing[]): boolean {
    const at = Date.now();
    const batchKey = messages.length > 1 ? batchPrefix(actor.id) + newClientKey() : undefined;
    const added = messages.map((message, index) => ({
      ...entryOf(actor.id, message),
      createdAt: new Date(at + index).toISOString(),
      ...(batchKey && { batchKey }),
    }));
    const isStored = added.every(put) && (!batchKey || writeDurable(batchKey, COMMITTED).stored);
    if (!isStored) {
      for (const entry of added) remove(entry);
      return false;
    }
    // What was said of the message before would now be read as said of this one.
    for (const { roomId } of messages) news.tell("said", roomId, "");
    void flush();
    return true;
  }

  const allAwaiting = () => entries().filter(({ awaits }) => awaits?.length);
  const awaiting = (uploadId: string) => allAwaiting().find(({ awaits }) => awaits?.includes(uploadId));

  function attach(uploadId: string, file: ChatAttachment): boolean {
    const entry = awaiting(uploadId);
    if (!entry) return false;
    const attachments = entry.attachments.map((each) => (each.id === uploadId ? file : each));
    const awaits = entry.awaits?.filter((id) => id !== uploadId);
    const payload = { ...entry.payload, attachmentIds: attachments.map(({ id }) => id) };
    // What another of its files has met still holds.
    put({ ...entry, attachments, awaits, payload, ...(!awaits?.length && { error: "", blocked: false }) });
    void flush();
    return true;
  }

  /** What the server shows under the message's key has arrived, whatever became of the answer. */
  function confirm(messages: readonly ChatMessage[]): void {
    const own = messages.filter(({ actorId, clientKey }) => actorId === actor.id && clientKey);
    if (!own.length) return;
    for (const entry of entries()) {
      const { roomId, payload } = entry;
      if (own.some((message) => message.roomId === roomId && message.clientKey === payload.clientKey)) remove(entry);
    }
  }

  function accept(entry: QueuedMessage, message: ChatMessage): void {
    remove(entry);
    feeds.merge([message]);
    const room = rooms.of(entry.roomId);
    if (room && !message.threadRootId && message.id > (room.lastMessage?.id ?? 0))
      rooms.put({ ...room, lastMessage: message });
    news.tell("said", entry.roomId, room?.peer?.hasLeft ? NOBODY_READS : "Сообщение отправлено");
  }

  /** Answers whether the room's next message may follow. */
  async function deliver(entry: QueuedMessage): Promise<boolean> {
    const sending = { ...entry, ambiguous: isUnsettled(entry), sendingAt: Date.now() };
    // A killed browser must know afterwards that this one may have gone out.
    await writeDurable(entry.storageKey, JSON.stringify(sending)).kept;
    if (signal.aborted) return false;
    news.tell("queue", entry.roomId);
    try {
      const path = `/rooms/${encodeURIComponent(entry.roomId)}/messages`;
      const reply = await request<ChatSentReply>(path, { ...entry.payload, writtenAt: entry.writtenAt });
      if (!reply.message?.id)
        throw new ChatFailure("Сервер не подтвердил сообщение. Повтор сохранит ключ отправки.", 0);
      if (entry.coldScope && !provesColdText(entry, reply))
        throw new ChatFailure("Подтверждение сообщения неполное. Исходный текст и ключ сохранены.", 0);
      accept(entry, reply.message);
      return true;
    } catch (error) {
      // The mark of the attempt stays: nobody has heard how it ended.
      if (signal.aborted || !find(entry.storageKey)) return false;
      const failed = afterFailure(sending, error);
      put(failed);
      news.tell("said", entry.roomId, failed.error ?? "", true);
      return false;
    }
  }

  function isDue({ batchKey, blocked, nextTry = 0 }: QueuedMessage): boolean {
    return !blocked && isPauseOver(nextTry, LONGEST_PAUSE_MS) && (!batchKey || readDurable(batchKey) === COMMITTED);
  }

  /** What keeps a message from going now, as its record is to say it. */
  function obstacleOf(entry: QueuedMessage, access: ColdAccess | undefined): Partial<QueuedMessage> | undefined {
    const cold = entry.coldScope ? coldObstacle(entry, access) : undefined;
    if (cold || rooms.of(entry.roomId)) return cold;
    return { blocked: true, error: "Доступ к переписке отсутствует" };
  }

  /**
   * In each room and in each thread strictly in order: one that cannot go now holds back those behind it. An answer that
   * was refused shows in its thread alone, and the room's own messages would wait for it with no reason in sight. Nor does
   * a text wait for the large photo before it.
   */
  async function sendDue(): Promise<void> {
    const held = new Set<string>();
    const due = entries().filter((entry) => !isOfOtherLogin(entry));
    const isColdDue = due.some((entry) => entry.coldScope && isDue(entry));
    const access = isColdDue ? await confirmColdAccess(chat) : undefined;
    for (const { storageKey, roomId, payload } of due) {
      if (signal.aborted || !navigator.onLine) return;
      const line = `${roomId} ${payload.threadRootId ?? ""}`;
      // Another tab may have sent, changed or taken it back since.
      const entry = find(storageKey);
      const isOfOtherScope = entry?.coldScope && access?.catalog.valid() && access.catalog.scope !== entry.coldScope;
      if (!entry || entry.awaits?.length || held.has(line) || isOfOtherScope) continue;
      const obstacle = isDue(entry) ? obstacleOf(entry, access) : {};
      if (obstacle?.error) put({ ...entry, sendingAt: 0, ambiguous: isUnsettled(entry), ...obstacle });
      // Nobody can look at that room, where it would be said.
      if (obstacle?.blocked && !rooms.of(roomId))
        host.toast("Сообщение не отправлено: доступ к переписке отсутствует", "warn");
      if (obstacle || !(await deliver(entry))) held.add(line);
    }
  }

  async function withLock(work: () => unknown): Promise<boolean> {
    // Absent where the page is not served securely.
    if (!navigator.locks) {
      await work();
      return true;
    }
    return navigator.locks.request(lockName, { ifAvailable: true }, async (lock) => {
      if (lock) await work();
      return lock !== null;
    });
  }

  async function flush(): Promise<void> {
    isWanted = true;
    if (isBusy || isReadOnly()) return;
    isBusy = true;
    try {
      while (isWanted && !signal.aborted) {
        isWanted = false;
        await withLock(sendDue);
      }
    } finally {
      isBusy = false;
    }
  }

  /** Every poll goes over the queue, and is done at once where nothing is due. Only one that sends turns work away. */
  async function whileIdle(work: () => unknown): Promise<boolean> {
    for (let look = 0; look < PASS_LOOKS && !signal.aborted; look++) {
      if (!isBusy && (await withLock(work))) return true;
      await sleep(PASS_LOOK_MS);
    }
    return false;
  }

  const restored = waitAtMost(restoreDurable(prefix), RETRY_MS);

  async function restore(): Promise<void> {
    isBusy = true;
    await restored;
    isBusy = false;
    if (signal.aborted) return;
    for (const { roomId } of entries()) news.tell("queue", roomId);
    await flush();
  }

  /** Another tab has changed the queue. */
  function onStorage({ key }: StorageEvent): void {
    if (!key?.startsWith(prefix)) return;
    const roomId = key.slice(prefix.length).split(":")[0] ?? "";
    news.tell("queue", decodeURIComponent(roomId));
  }

  news.on("messages", confirm);
  news.on("synced", flush);
  addEventListener("storage", onStorage, { signal });
  void restore();

  return {
    waiting(roomId, threadRootId = 0) {
      const isThere = ({ payload, ...entry }: QueuedMessage) =>
        entry.roomId === roomId && (payload.threadRootId ?? 0) === threadRootId;
      return entries().filter((entry) => isThere(entry) && !isOfOtherLogin(entry));
    },
    newest() {
      const shown = entries().filter((entry) => !entry.payload.threadRootId && !isOfOtherLogin(entry));
      const refused = shown.filter(({ blocked }) => blocked);
      return new Map([...shown, ...refused].map((entry) => [entry.roomId, entry]));
    },
    find,
    send: (message) => sendAll([message]),
    sendAll,
    restored,
    awaiting,
    allAwaiting,
    attach,
    retry(storageKey) {
      const entry = find(storageKey);
      if (entry) put({ ...entry, blocked: false, nextTry: 0 });
      void flush();
    },
    flush,
    put,
    remove,
    whileIdle,
  };
}
