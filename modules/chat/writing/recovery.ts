/*
 * Takes waiting messages out of the send queue on request: most kinds are merged into the draft of
 * their conversation, while polls, forwarded messages and stickers are set aside in durable
 * storage, from where they can be put back with their old key. In both directions the new place is
 * written first and the old one cleared only once that write has succeeded, so a full device loses
 * nothing. Taking back and resuming run inside `queue.whileIdle`, so that no send is under way
 * while an entry moves. The outcome goes to the person through `news`.
 */
import { stickerFromBody } from "../../../lib/domain/chat-stickers";
import { durableKeys, readDurable, writeDurable } from "../../../lib/durable-storage";
import type { ChatParts } from "../service/chat";
import type { Offer } from "../view/context";
import type { Draft, DraftPlace } from "./draft";
import type { Drafts } from "./draft-sync";
import { isUnsettled, MOST, parseEntry, type QueuedMessage, queuePrefix } from "./entries";
import type { Queue } from "./queue";

interface Recovery {
  /** Takes a waiting message back: into the draft, or, where a draft cannot hold it, aside. Says how it went. */
  takeBack(storageKey: string): Promise<void>;
  /** Polls and forwarded messages that were taken back and can still be sent. */
  stopped(): readonly QueuedMessage[];
  /** Sends such a message after all, with its old key. */
  resume(entry: QueuedMessage): Promise<void>;
}

type Told = [text: string, isError?: boolean, offer?: Offer];

/**
 * Of items with the same key the Map keeps the place of the first and the value of the last: a, b
 * and a newer a give the newer a, then b.
 */
const unique = <Item>(items: readonly Item[], keyOf: (item: Item) => string) => [
  ...new Map(items.map((item) => [keyOf(item), item])).values(),
];

/** The draft with the message in it, or why both do not fit into one. */
export function mergeIntoDraft(draft: Draft, entry: QueuedMessage): Draft | string {
  const files = unique([...draft.uploads, ...entry.attachments], ({ id }) => id);
  const isOtherReply = draft.reply && entry.reply && draft.reply.id !== entry.reply.id;
  if (files.length > MOST.files || isOtherReply)
    return "В текущем черновике другой ответ или слишком много файлов. Сохрани его перед возвратом сообщения.";
  const merged: Draft = {
    ...draft,
    body: [draft.body, entry.payload.body].filter((text) => text.trim()).join("\n\n"),
    reply: draft.reply ?? entry.reply,
    // The others come into the draft once they have arrived.
    uploads: files.filter(({ id }) => !entry.awaits?.includes(id)),
    uploadOrder: unique([...draft.uploadOrder, ...files.map(({ id }) => id)], String),
    requireAcknowledgement: draft.requireAcknowledgement || entry.payload.requireAcknowledgement === true,
    mentions: unique([...draft.mentions, ...entry.mentions], ({ id }) => id),
    cards: unique([...draft.cards, ...entry.cards], ({ ref }) => ref),
  };
  // Measured after joining, so the empty line between the texts counts too: 100 and 50 characters
  // make 152.
  const { body, mentions, cards } = merged;
  if (body.length > MOST.text || mentions.length > MOST.mentions || cards.length > MOST.cards)
    return "Текущий и возвращаемый черновики вместе превышают лимит текста, упоминаний или карточек. Сохрани текущий перед возвратом сообщения.";
  return merged;
}

export function createRecovery({ actor, rooms, news, isReadOnly }: ChatParts, queue: Queue, drafts: Drafts): Recovery {
  const stoppedPrefix = `${queuePrefix(actor.id)}recovered:`;
  const stoppedKey = ({ payload }: QueuedMessage) => stoppedPrefix + payload.clientKey;

  function stopped(): QueuedMessage[] {
    return durableKeys(stoppedPrefix).flatMap((key) => parseEntry(readDurable(key), actor.id) ?? []);
  }

  const isStopped = (entry: QueuedMessage) => readDurable(stoppedKey(entry)) !== null;

  /**
   * Whoever wants it sent after all wants a new attempt, also after a refusal. It goes alone: the mark of those that it
   * was sent with went with the last of them.
   */
  function putBack({ batchKey: _, ...entry }: QueuedMessage): boolean {
    // The queue is written before the stopped record is cleared. If there is no room, the record
    // stays and the message can be resumed later.
    const isStored = queue.put({ ...entry, blocked: false, nextTry: 0 });
    if (isStored) writeDurable(stoppedKey(entry), null);
    return isStored;
  }

  function stop(entry: QueuedMessage): Told {
    if (!writeDurable(stoppedKey(entry), JSON.stringify(entry)).stored) {
      // Clears whatever the failed write may have left, so that `isStopped` does not answer yes
      // for a message that still stands in the queue.
      writeDurable(stoppedKey(entry), null);
      return ["Не удалось сохранить отменённую отправку: на устройстве нет места", true];
    }
    queue.remove(entry);
    // The offer may be used late or twice. Once the record is gone `isStopped` is false and
    // nothing is queued again.
    const undo = { label: "Отменить остановку", run: () => isStopped(entry) && putBack(entry) && queue.flush() };
    return ["Отправка остановлена. Исходное сообщение сохранено на этом устройстве.", false, undo];
  }

  function returnToDraft(entry: QueuedMessage): Told {
    const { threadRootId } = entry.payload;
    const place: DraftPlace = { roomId: entry.roomId, ...(threadRootId && { threadRootId }) };
    const before = drafts.of(place);
    const merged = mergeIntoDraft(before, entry);
    if (typeof merged === "string") return [merged, true];
    // A draft that could not be stored is set back to `before`; otherwise the text would stand in
    // the draft and in the queue, and could go out twice.
    if (!drafts.change(place, merged)) {
      drafts.change(place, before);
      return ["Не удалось надёжно сохранить черновик. Сообщение остаётся в очереди.", true];
    }
    queue.remove(entry);
    return ["Сообщение возвращено в черновик."];
  }

  function take(entry: QueuedMessage): Told {
    // Such a message may already be on the server. As a draft it could be sent again as a new one,
    // so it has to be settled first.
    if (isUnsettled(entry))
      return ["Результат отправки ещё не подтверждён. Нажми «Повторить» для проверки тем же ключом.", true];
    if (!rooms.of(entry.roomId)) return ["Нет доступа к исходной переписке. Сообщение остаётся в очереди.", true];
    // `mergeIntoDraft` carries over neither a poll nor a forward id, and a sticker's body would be
    // joined to typed text, so these are set aside whole.
    const isWhole = entry.payload.poll || entry.payload.forwardId || stickerFromBody(entry.payload.body);
    return isWhole ? stop(entry) : returnToDraft(entry);
  }

  return {
    async takeBack(storageKey) {
      const roomId = queue.find(storageKey)?.roomId ?? "";
      if (isReadOnly()) return;
      const isIdle = await queue.whileIdle(() => {
        // Read only now, when nobody can be sending it.
        const entry = queue.find(storageKey);
        if (entry) news.tell("said", roomId, ...take(entry));
      });
      if (!isIdle) news.tell("said", roomId, "Сейчас идёт отправка. Дождись подтверждения и повтори.", true);
    },
    stopped,
    async resume(entry) {
      const say = (text: string, isError = false) => news.tell("said", entry.roomId, text, isError);
      const isIdle = await queue.whileIdle(() => {
        if (!isStopped(entry)) return undefined;
        const held = queue.find(entry.storageKey);
        // The queue may hold another content under this storage key, which `putBack` would
        // overwrite. With an equal payload, putting it again changes nothing that is sent.
        if (held && JSON.stringify(held.payload) !== JSON.stringify(entry.payload))
          return say("Отправка с этим ключом уже изменена. Исходник сохранён.", true);
        return putBack(entry)
          ? say("Отправка возобновлена.")
          : say("Не удалось возобновить: на устройстве нет места", true);
      });
      if (isIdle) void queue.flush();
      else say("Сейчас идёт отправка. Повтори после подтверждения.", true);
    },
  };
}
