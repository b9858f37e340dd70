import type {
  ChatMessage,
  ChatMessageActions,
  ChatMessageReply,
  ChatMessagesReply,
  ChatThreadReply,
} from "../../../contracts/chat";
import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asRecord, errorMessage, parseJson } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrite } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import type { ChatParts } from "../service/chat";
import { CHAT_API } from "../service/requests";
import type { DraftPlace } from "./draft";
import type { Drafts } from "./draft-sync";

const WAITS = "Изменение сохранено на устройстве и ожидает подтверждения.";

interface Edit {
  readonly message: ChatMessage;
  readonly text: string;
}

type PlacedEdit = Edit & { place: DraftPlace };

type DirectAction = Exclude<keyof ChatMessageActions, "edit" | "delete">;

interface Edits {
  /** The message that is being edited there. Its text never touches the draft, which comes back afterwards. */
  of(place: DraftPlace | undefined): Edit | undefined;
  begin(place: DraftPlace, message: ChatMessage): void;
  type(place: DraftPlace, text: string): void;
  end(place: DraftPlace): void;
  save(place: DraftPlace): Promise<void>;
  /** Deletes a message for everybody. Ask before. False when it was refused at once. */
  remove(message: ChatMessage): Promise<boolean>;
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
  const keyOf = ({ roomId, threadRootId }: DraftPlace) => `${prefix}${roomId} ${threadRootId ?? ""}`;

  /** A changed text outlives the page, until it is in the outbox. */
  function keep(place: DraftPlace, edit: Edit | undefined): void {
    const text = edit && edit.text !== edit.message.body ? JSON.stringify({ ...edit, place }) : null;
    if (text !== readDurable(keyOf(place))) writeDurable(keyOf(place), text);
  }

  function set(place: DraftPlace, edit: Edit | undefined): void {
    if (edit) edits.set(keyOf(place), { ...edit, place });
    else edits.delete(keyOf(place));
    keep(place, edit);
    news.tell("draft", place);
  }

  const isEdit = (value: object): value is PlacedEdit => "message" in value && "text" in value && "place" in value;

  /** Another tab has gone on with what this one only shows. */
  function followTab({ key, oldValue, newValue }: StorageEvent): void {
    const shown = edits.get(key ?? "");
    if (!shown || JSON.stringify(shown) !== oldValue) return;
    const next = asRecord(parseJson(newValue));
    set(shown.place, isEdit(next) ? next : undefined);
  }

  async function restore(): Promise<void> {
    await restoreDurable(prefix);
    for (const key of signal.aborted ? [] : durableKeys(prefix)) {
      const edit = asRecord(parseJson(readDurable(key)));
      if (!edits.has(key) && isEdit(edit)) set(edit.place, edit);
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

  /** One's own text and its deletion wait on the device until the server's receipt, also online. */
  async function propose(
    message: ChatMessage,
    action: "edit" | "delete",
    body: object,
    ended: (write: FollowedWrite) => void,
  ): Promise<boolean> {
    const outcome = await command.send({
      path: `${CHAT_API}/messages/${message.id}/${action}`,
      body: { ...body, expectedActorId: actor.id },
      about: message.id,
      offline: {
        domain: "chat",
        operation: `chat.message.${action}`,
        city: "personal",
        current: message._offlineCurrent,
        entityKey: `chat-message:${message.id}`,
      },
    });
    if (signal.aborted || outcome.kind === "ignored") return false;
    if (isFailed(outcome)) {
      say(message, outcome.message, true);
      return false;
    }
    if (outcome.kind === "queued") {
      const told = { toast: (text: string) => say(message, text), signal };
      void tellEnding(told, outcome.key, { waits: WAITS });
      followWrite(
        host,
        outcome.key,
        (write) => (write.state === "refused" ? refused(message, write) : ended(write)),
        signal,
      );
    }
    return true;
  }

  async function readAgain({ roomId, id, threadRootId }: ChatMessage): Promise<ChatMessage | undefined> {
    const stretch = threadRootId ? `thread?messageId=${threadRootId}&limit=50` : `context?messageId=${id}&limit=1`;
    const path = `/rooms/${encodeURIComponent(roomId)}/${stretch}`;
    const reply = await request<ChatMessagesReply | ChatThreadReply>(path).catch(() => undefined);
    const current = reply?.items.find((message) => message.id === id);
    if (current) feeds.merge([current]);
    return current;
  }

  /** What was typed is still in the field, and the next attempt compares with the message as it is now. */
  async function refused(message: ChatMessage, { entry, ...write }: Extract<FollowedWrite, { state: "refused" }>) {
    say(message, write.message, true);
    await globalThis.TarkelPWA?.discardRejected(entry);
    const current = await readAgain(message);
    for (const { place, text, ...edit } of edits.values())
      if (current && edit.message.id === message.id) set(place, { message: current, text });
  }

  function messageOf({ reply }: Extract<FollowedWrite, { state: "confirmed" }>): ChatMessage | undefined {
    const { message }: Partial<ChatMessageReply> = chat.deletions.clean(asRecord(reply));
    return message;
  }

  async function save(place: DraftPlace): Promise<void> {
    const edit = edits.get(keyOf(place));
    const submitted = edit?.text ?? "";
    if (!edit || !submitted.trim()) return;
    const { message } = edit;
    const isUnderWay = await propose(message, "edit", { body: submitted.trim() }, (write) => {
      const now = edits.get(keyOf(place));
      if (write.state !== "confirmed") return undefined;
      const changed = messageOf(write);
      if (changed) feeds.merge([changed]);
      if (now?.message.id !== message.id) return undefined;
      if (now.text !== submitted && changed) {
        set(place, { message: changed, text: now.text });
        return say(message, "Изменения сохранены. Новый текст остаётся в поле.");
      }
      set(place, undefined);
      return say(message, "Сообщение изменено");
    });
    if (isUnderWay && edits.get(keyOf(place)) === edit) keep(place, undefined);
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
    for (const edit of edits.values()) if (deleted.has(edit.message.id)) endFor(edit);
  }

  news.on("messages", onMessages);
  addEventListener("storage", followTab, { signal });
  void restore();

  return {
    of: (place) => place && edits.get(keyOf(place)),
    begin: (place, message) => set(place, { message, text: message.body }),
    type(place, text) {
      const edit = edits.get(keyOf(place));
      if (edit) set(place, { ...edit, text });
    },
    end: (place) => set(place, undefined),
    save,
    async remove(message) {
      if (message.actorId !== actor.id) return act(message, "delete", {});
      return propose(message, "delete", {}, (write) => {
        const changed = write.state === "confirmed" && messageOf(write);
        if (changed) feeds.merge([changed]);
      });
    },
    act,
  };
}
