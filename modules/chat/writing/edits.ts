import type {
  ChatMessage,
  ChatMessageActions,
  ChatMessageReply,
  ChatMessagesReply,
  ChatThreadReply,
} from "../../../contracts/chat";
import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asRecord, asText, errorMessage, parseJson } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrite, followWrites } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import type { ChatParts } from "../service/chat";
import { CHAT_API } from "../service/requests";
import { type DraftPlace, isSamePlace } from "./draft";
import type { Drafts } from "./draft-sync";

const entityKeyOf = ({ id }: ChatMessage) => `chat-message:${id}`;
const WAITS = "Изменение сохранено на устройстве и ожидает подтверждения.";

interface Edit {
  readonly message: ChatMessage;
  readonly text: string;
  /** Why the server has not taken it. It waits beside the composer until its person decides. */
  readonly refusal?: string;
}

type PlacedEdit = Edit & { place: DraftPlace };

type DirectAction = Exclude<keyof ChatMessageActions, "edit" | "delete">;

interface Edits {
  /** The message that is being edited there. Its text never touches the draft, which comes back afterwards. */
  of(place: DraftPlace | undefined): Edit | undefined;
  begin(place: DraftPlace, message: ChatMessage): void;
  type(place: DraftPlace, text: string): void;
  end(place: DraftPlace): void;
  /** Ends the edit at once: what is typed next is another message. */
  save(place: DraftPlace): Promise<void>;
  /** The new text of a message, until the server has answered. */
  underWay(messageId: number): string | undefined;
  refusedIn(place: DraftPlace): Edit | undefined;
  /** Opens a refused edit again, or gives it up. */
  settle(place: DraftPlace, choice: "again" | "drop"): void;
  /** Deletes a message for everybody. Ask before. */
  remove(message: ChatMessage): Promise<unknown>;
  /** Pins, reacts, votes or acknowledges. False when it failed; the person has been told. */
  act<Action extends DirectAction>(
    message: ChatMessage,
    action: Action,
    body: ChatMessageActions[Action],
  ): Promise<boolean>;
}

/** Changes of messages that are already sent. */
export function createEdits(chat: ChatParts, drafts: Drafts): Edits {
  const { host, actor, request, feeds, news, signal } = chat;
  const command = createCommand(host, { failure: "Не удалось изменить сообщение" });
  const edits = new Map<string, PlacedEdit>();
  const prefix = `tarkel:team-chat:edit:v1:${encodeURIComponent(actor.id)}:`;
  const sent = new Map<number, string>();
  const keyOf = ({ roomId, threadRootId }: DraftPlace) => `${prefix}${roomId} ${threadRootId ?? ""}`;
  const refusedKey = (place: DraftPlace, { id }: ChatMessage) => `${keyOf(place)} ${id}`;
  /** What is on its way, until somebody has heard how it ends. */
  const sentPrefix = `tarkel:team-chat:sent-edit:v1:${encodeURIComponent(actor.id)}:`;
  const sentKey = ({ id }: ChatMessage) => `${sentPrefix}${id}`;

  /** A changed text outlives the page, until it is in the outbox. */
  function set(place: DraftPlace, edit: Edit | undefined, key = keyOf(place)): void {
    if (edit) edits.set(key, { ...edit, place });
    else edits.delete(key);
    const text = edit && edit.text !== edit.message.body ? JSON.stringify({ ...edit, place }) : null;
    if (text !== readDurable(key)) writeDurable(key, text);
    news.tell("draft", place);
  }

  const isEdit = (value: object): value is PlacedEdit => "message" in value && "text" in value && "place" in value;

  /** Another tab has gone on with what this one only shows. */
  function followTab({ key, oldValue, newValue }: StorageEvent): void {
    const shown = edits.get(key ?? "");
    if (!shown || JSON.stringify(shown) !== oldValue) return;
    const next = asRecord(parseJson(newValue));
    set(shown.place, isEdit(next) ? next : undefined, key ?? "");
  }

  async function restore(): Promise<void> {
    await restoreDurable(prefix);
    for (const key of signal.aborted ? [] : durableKeys(prefix)) {
      const edit = asRecord(parseJson(readDurable(key)));
      if (!edits.has(key) && isEdit(edit)) set(edit.place, edit, key);
    }
    await restoreDurable(sentPrefix);
    for (const key of signal.aborted ? [] : durableKeys(sentPrefix)) {
      const edit = asRecord(parseJson(readDurable(key)));
      if (isEdit(edit)) followSent(edit);
    }
  }

  const say = ({ roomId }: { roomId: string }, text: string, isError = false) =>
    news.tell("said", roomId, text, isError);

  async function act(message: ChatMessage, action: keyof ChatMessageActions, body: object): Promise<boolean> {
    try {
      const reply = await request<ChatMessageReply>(`/messages/${message.id}/${action}`, body);
      feeds.merge([reply.message]);
      return true;
    } catch (error) {
      if (!signal.aborted) say(message, errorMessage(error), true);
      return false;
    }
  }

  /**
   * One's own text and its deletion wait on the device until the server's receipt, also online. Answers why the device has not
   * taken it; empty when it has.
   */
  async function propose(
    message: ChatMessage,
    action: "edit" | "delete",
    body: object,
    ended: (write: FollowedWrite) => unknown,
  ): Promise<string> {
    const outcome = await command.send({
      path: `${CHAT_API}/messages/${message.id}/${action}`,
      body: { ...body, expectedActorId: actor.id },
      about: message.id,
      offline: {
        domain: "chat",
        operation: `chat.message.${action}`,
        city: "personal",
        current: message._offlineCurrent,
        entityKey: entityKeyOf(message),
      },
    });
    if (outcome.kind === "queued") {
      const told = { toast: (text: string) => say(message, text), signal };
      void tellEnding(told, outcome.key, { waits: WAITS });
      followWrite(host, outcome.key, (write) => write.state !== "waiting" && ended(write), signal);
    }
    return isFailed(outcome) ? outcome.message : "";
  }

  async function readAgain({ roomId, id, threadRootId }: ChatMessage): Promise<ChatMessage | undefined> {
    const stretch = threadRootId ? `thread?messageId=${threadRootId}&limit=50` : `context?messageId=${id}&limit=1`;
    const path = `/rooms/${encodeURIComponent(roomId)}/${stretch}`;
    const reply = await request<ChatMessagesReply | ChatThreadReply>(path).catch(() => undefined);
    const current = reply?.items.find((message) => message.id === id);
    if (current) feeds.merge([current]);
    return current;
  }

  /** Answers what the server holds now, with which the next attempt compares. */
  async function endOf(message: ChatMessage, write: FollowedWrite): Promise<ChatMessage> {
    if (write.state === "refused") {
      // Before that the same text would pass for the write that was refused.
      await globalThis.TarkelPWA?.discardRejected(write.entry);
      return (await readAgain(message)) ?? message;
    }
    const { message: changed }: Partial<ChatMessageReply> =
      write.state === "confirmed" ? chat.deletions.clean(asRecord(write.reply)) : {};
    if (changed) feeds.merge([changed]);
    return changed ?? message;
  }

  /** A page that was left before the server had answered. */
  function followSent(edit: PlacedEdit): void {
    const filter = { entityKey: entityKeyOf(edit.message), operation: "chat.message.edit" };
    followWrites({ signal }, filter, (writes) => {
      for (const write of writes)
        if (write.state === "refused") void finish({ ...edit, text: asText(write.body.body) }, write);
      if (!writes.some(({ state, body }) => state === "waiting" && body.body === edit.text.trim())) forgetSent(edit);
    });
  }

  /** Unless the message has been edited again since. */
  function forgetSent({ message, text }: PlacedEdit): void {
    const key = sentKey(message);
    if (asRecord(parseJson(readDurable(key))).text === text) writeDurable(key, null);
  }

  async function finish(edit: PlacedEdit, write: FollowedWrite): Promise<void> {
    const { place, message, text } = edit;
    if (write.state === "refused") set(place, { message, text, refusal: write.message }, refusedKey(place, message));
    forgetSent(edit);
    const current = await endOf(message, write);
    if (sent.get(message.id) === text) sent.delete(message.id);
    news.tell("queue", message.roomId);
    for (const [key, edit] of edits)
      if (edit.message.id === message.id && current !== message) set(edit.place, { ...edit, message: current }, key);
    if (write.state === "confirmed") say(message, "Сообщение изменено");
  }

  async function save(place: DraftPlace): Promise<void> {
    const edit = edits.get(keyOf(place));
    const body = edit?.text.trim();
    if (!edit || !body) return;
    const { message, text } = edit;
    const record = readDurable(keyOf(place));
    sent.set(message.id, text);
    writeDurable(sentKey(message), JSON.stringify(edit));
    edits.delete(keyOf(place));
    news.tell("queue", message.roomId);
    news.tell("draft", place);
    const refusal = await propose(message, "edit", { body }, (write) => finish(edit, write));
    if (signal.aborted) return;
    if (refusal) {
      sent.delete(message.id);
      news.tell("queue", message.roomId);
      set(place, { message, text, refusal }, refusedKey(place, message));
      forgetSent(edit);
    }
    // Until here it would have come back with the next page.
    if (readDurable(keyOf(place)) === record) writeDurable(keyOf(place), null);
  }

  /** Nothing can be edited that is gone. What was typed for it stays in the field, as a new message. */
  function endFor({ place, message, text }: PlacedEdit): void {
    set(place, undefined);
    if (!text.trim() || text.trim() === message.body.trim()) return;
    const draft = drafts.of(place).body;
    drafts.change(place, { body: [draft, text].filter((part) => part.trim()).join("\n\n") });
    say(message, "Сообщение удалено. Набранный текст остаётся в поле.");
  }

  function onMessages(messages: readonly ChatMessage[]): void {
    const deleted = new Set(messages.flatMap(({ id, deletedAt }) => (deletedAt ? [id] : [])));
    for (const edit of edits.values()) if (deleted.has(edit.message.id) && !edit.refusal) endFor(edit);
  }

  const refusedIn = (place: DraftPlace) =>
    [...edits.values()].find((edit) => edit.refusal && isSamePlace(edit.place, place));

  news.on("messages", onMessages);
  addEventListener("storage", followTab, { signal });
  void restore();

  return {
    of: (place) => place && edits.get(keyOf(place)),
    begin(place, seen) {
      // The menu may have been opened before one's last change of it was confirmed.
      const message = feeds.find(seen.id) ?? seen;
      set(place, { message, text: sent.get(message.id) ?? message.body });
    },
    type(place, text) {
      const edit = edits.get(keyOf(place));
      if (edit) set(place, { ...edit, text });
    },
    end: (place) => set(place, undefined),
    save,
    underWay: (messageId) => sent.get(messageId),
    refusedIn,
    settle(place, choice) {
      const edit = refusedIn(place);
      if (!edit) return;
      set(place, undefined, refusedKey(place, edit.message));
      const message = feeds.find(edit.message.id) ?? edit.message;
      if (choice === "drop") return;
      if (message.deletedAt) endFor(edit);
      else set(place, { message, text: edit.text });
    },
    async remove(message) {
      if (message.actorId !== actor.id) return act(message, "delete", {});
      const refusal = await propose(message, "delete", {}, async (write) => {
        if (write.state === "refused") say(message, write.message, true);
        await endOf(message, write);
      });
      if (refusal && !signal.aborted) say(message, refusal, true);
      return undefined;
    },
    act,
  };
}
