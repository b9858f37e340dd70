/*
 * Draws chat messages and carries out what is clicked on them. `html` notes each message in
 * `drawn` under its id before drawing it, and the click handlers, which get little more than an id
 * from the page, find the message there again. Menus are put together from the entries built here
 * and those of `additions`. Changes such as reactions, pins and votes go out through `edits`,
 * while lists of readers and notices go through the view. `additions` need the finished `messages`
 * object, so they are created after it.
 */
import type { ChatMessage, ChatReadersReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { copyText } from "../../../lib/dom/clipboard";
import { html, typed } from "../../../lib/dom/html";
import { stickerFromBody } from "../../../lib/domain/chat-stickers";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { openDirect } from "../rooms/people";
import { isLacking } from "../service/requests";
import { actorHtml } from "../view/avatar";
import type { ChatView } from "../view/context";
import type { MenuItem } from "../view/menu";
import { isPhoto, momentText, previewText } from "../view/words";
import type { Composer } from "../writing/composer";
import { createMessageAdditions, MESSAGE_COMMANDS, type MessageAddition, type MessageMenu } from "./additions";
import { bindAudio } from "./audio";
import { type MessageLook, messageHtml } from "./message";

/**
 * The menu offers them in this order. The sign itself is what gets sent and compared with
 * `reaction.emoji`, so it has to match exactly.
 */
const REACTIONS = ["👍", "❤️", "🔥", "😂", "👏", "🙏"];

/** More than can be in the page at once. */
const MOST_DRAWN = 1000;

/**
 * A whole `ChatMessage` fits as well, which is how the strip of pins passes a pin on.
 */
export interface MessageTarget {
  id: number;
  /** Of an answer in a thread. */
  threadRootId?: number;
}

/** Draws messages and does what their controls ask for, wherever in the chat they stand. */
export interface Messages {
  /**
   * Also notes the message for `find` and for the controls inside the HTML.
   */
  html(message: ChatMessage, look?: MessageLook): Html;
  /** As it was last drawn. */
  find(id: number): ChatMessage | undefined;
  /**
   * Does nothing for a deleted message.
   */
  openMenu(message: ChatMessage, anchor: HTMLElement): void;
}

/**
 * `composerFor` may give nothing: answering then has no effect, while editing still begins but
 * moves no focus.
 */
interface MessagesOptions {
  /** In which composer that message is answered and edited. */
  composerFor(message: ChatMessage): Composer | undefined;
  /** Brings another message into sight. */
  jump(target: MessageTarget): unknown;
}

export function createMessages(view: ChatView, { composerFor, jump }: MessagesOptions): Messages {
  const { chat, root, signal } = view;
  const { host, actor, edits } = chat;
  // A `Map` keeps the order of insertion, so the first key is the message drawn longest ago.
  const drawn = new Map<number, ChatMessage>();
  // Kept apart from the HTML, so that a message which was unfolded is drawn unfolded again at the
  // next repaint.
  const unfolded = new Set<number>();
  // Empty until the end of this function. `html` and `openMenu` read the variable at each call and
  // so see the full list later.
  let additions: readonly MessageAddition[] = [];

  const messages: Messages = {
    html(message, look = {}) {
      // Setting an existing key would leave it at its old place, so it is taken out first. After
      // 1, 2, 3 and then 1 again the order is 2, 3, 1, and 2 is the next to go.
      drawn.delete(message.id);
      drawn.set(message.id, message);
      // A call adds one entry at most, so dropping one is enough: at 1001 the oldest key goes. The
      // destructuring takes just the first key.
      const [oldest] = drawn.size > MOST_DRAWN ? drawn.keys() : [];
      if (oldest) drawn.delete(oldest);
      // Text from an unfinished edit is drawn in place of the body, while `drawn` keeps the
      // message as it was given. An empty new text still counts as under way, hence the comparison
      // with `undefined` and the `??` below.
      const newText = message.deletedAt ? undefined : edits.underWay(message.id);
      const context = {
        ownId: actor.id,
        isReadOnly: chat.isReadOnly(),
        isUnfolded: unfolded.has(message.id),
        isUnderWay: newText !== undefined,
        additions,
      };
      return messageHtml({ ...message, body: newText ?? message.body }, look, context);
    },
    find: (id) => drawn.get(id),
    openMenu,
  };

  // Asks for the opposite of what the message shows: if 👍 is already marked as mine, `on` is false
  // and the reaction is taken back.
  function react(message: ChatMessage, emoji: string): unknown {
    const isMine = message.reactions.some((reaction) => reaction.emoji === emoji && reaction.mine);
    return edits.act(message, "react", { emoji, on: !isMine });
  }

  // Where the body is empty, the preview text is copied instead.
  async function copy(message: ChatMessage): Promise<void> {
    if (await copyText(message.body || previewText(message))) view.notice("Текст скопирован");
    else view.notice("Браузер не разрешил скопировать текст", true);
  }

  async function remove(message: ChatMessage): Promise<void> {
    const question = "Удалить сообщение?\nОно исчезнет у всех участников вместе с файлами.";
    const isSure = await host.confirm(question, { okLabel: "Удалить", danger: true });
    // The view may have ended while the question stood open, so the signal is looked at again
    // after the answer.
    if (isSure && !signal.aborted) await edits.remove(message);
  }

  function edit(message: ChatMessage): void {
    const { roomId, threadRootId } = message;
    // The key `threadRootId` is left out for a message of the feed instead of being passed as
    // undefined.
    edits.begin({ roomId, ...(threadRootId && { threadRootId }) }, message);
    composerFor(message)?.focus();
  }

  // The dialog opens at once with a waiting line. Its `content` is a function that reads `list`
  // anew, so assigning `list` and repainting is enough to show the answer or the error.
  async function showReaders({ id, readBy }: ChatMessage, isAcknowledgement = false): Promise<void> {
    let list: Html = html`<p class="note">Загружаю…</p>`;
    view.dialog.show({
      title: isAcknowledgement ? "Ознакомились" : "Кто прочитал",
      content: () => html`<div class="tq-readers">${list}</div>`,
    });
    try {
      const { items } = await chat.request<ChatReadersReply>(`/messages/${id}/readers`);
      // With three readers of whom one has acknowledged, the list of acknowledgements shows that
      // one, and the list of readers shows all three.
      const shown = items.filter(({ acknowledged }) => acknowledged || !isAcknowledgement);
      list = shown.length
        ? html`${shown.map(
            (reader) =>
              html`<p data-key="${reader.id}">${actorHtml(reader)}<b>${typed(reader.name)}</b><span class="note">${
                reader.acknowledged && !isAcknowledgement && html`<span>Ознакомился</span> · `
              }${momentText(reader.readAt)}</span></p>`,
          )}`
        : html`<p class="note">Пока никто</p>`;
    } catch (error) {
      // The message itself names some of them.
      list =
        isLacking(error) && !isAcknowledgement && readBy.length
          ? html`${readBy.map((reader) => html`<p data-key="${reader.id}">${actorHtml(reader)}<b>${typed(reader.name)}</b></p>`)}`
          : html`<p class="tone-bad">${errorMessage(error)}</p>`;
    }
    view.dialog.repaint();
  }

  // A condition that fails leaves a falsy value in place of the entry, and `openMenu` filters
  // those out.
  function ownMenu(message: ChatMessage): MessageMenu {
    // Only an explicit `false` forbids writing. While the room is not known, the entries are
    // offered.
    const canWrite = !chat.isReadOnly() && view.room()?.canWrite !== false;
    const { pinned, canEdit, canDelete, body, attachments } = message;
    // Text can be copied unless it is a sticker. Without text, copying is offered only if nothing
    // is attached, and then takes the preview.
    return {
      reply: canWrite && { label: "Ответить", icon: "reply", run: () => composerFor(message)?.reply(message) },
      readers: { label: "Кто прочитал", icon: "eye", run: () => showReaders(message) },
      copy: (body ? !stickerFromBody(body) : !attachments.length) && {
        label: "Скопировать текст",
        icon: "copy",
        run: () => copy(message),
      },
      pin: canWrite && {
        label: pinned ? "Открепить" : "Закрепить",
        icon: pinned ? "pin-off" : "pin",
        // Sends the opposite of the state that the label was chosen by.
        run: () => edits.act(message, "pin", { pinned: !pinned }),
      },
      edit: canWrite && canEdit && { label: "Изменить", icon: "pencil", run: () => edit(message) },
      delete: canWrite && canDelete && { label: "Удалить", icon: "trash", isDanger: true, run: () => remove(message) },
    };
  }

  function openMenu(message: ChatMessage, anchor: HTMLElement): void {
    if (message.deletedAt) return;
    const menus = [ownMenu(message), ...additions.map((addition) => addition.menu?.(message) ?? {})];
    // The order comes from `MESSAGE_COMMANDS`, not from the menus. Where several menus fill the
    // same command, the own entry stands first and those of the additions follow.
    const items = MESSAGE_COMMANDS.flatMap((command) => menus.map((menu) => menu[command]));
    const quick = chat.isReadOnly()
      ? []
      : REACTIONS.map((emoji) => ({ label: emoji, run: () => react(message, emoji) }));
    view.menu.open(
      anchor,
      items.filter((item): item is MenuItem => Boolean(item)),
      quick,
    );
  }

  /** Runs with the message that the control's mark names. */
  function about(run: (message: ChatMessage, rest: string, control: HTMLElement, event: MouseEvent) => unknown) {
    return (value: string, control: HTMLElement, event: MouseEvent) => {
      // The mark reads `id:rest`. "12:3" gives message 12 and "3", and "12:a:b" gives "a:b",
      // because the remaining parts are joined again. If the message is no longer in `drawn`,
      // nothing runs.
      const [id = "", ...rest] = value.split(":");
      const message = drawn.get(Number(id));
      return message && run(message, rest.join(":"), control, event);
    };
  }

  const ACTS: Readonly<Record<string, (message: ChatMessage, control: HTMLElement) => unknown>> = {
    actions: openMenu,
    // The wrapper drops the second argument. Passed on directly, the control would arrive as
    // `isAcknowledgement` and, being truthy, open the other list.
    readers: (message) => showReaders(message),
    "ack-list": (message) => showReaders(message, true),
  };

  // Here the name comes first and the id second, the reverse of what `about` reads. An unknown
  // name or id has no effect.
  function act(value: string, control: HTMLElement): unknown {
    const [name = "", id = ""] = value.split(":");
    const message = drawn.get(Number(id));
    return message && ACTS[name]?.(message, control);
  }

  /** A finger has no pointer to rest on a message: a tap on it opens the menu. */
  function tap(message: ChatMessage, _rest: string, bubble: HTMLElement, event: MouseEvent): void {
    // A selection that is not collapsed means that the finger has marked text, and a menu would
    // get in the way of that.
    const isText = getSelection()?.isCollapsed === false;
    const isFinger = event instanceof PointerEvent && event.pointerType === "touch";
    if (isFinger && !isText) openMenu(message, bubble);
  }

  // `id` names the attachment, and the message is found from the element around it. The index
  // counts photos alone: among a document, photo A and photo B, a press on B gives 1. An id that
  // is not found falls back to the first photo.
  function showPhoto(id: string, control: HTMLElement): unknown {
    const messageId = Number(control.closest<HTMLElement>("[data-message-id]")?.dataset.messageId);
    const photos = drawn.get(messageId)?.attachments.filter(isPhoto) ?? [];
    const items = photos.map(({ url, name }) => ({ url, name }));
    return globals.showReceiptGallery({
      items,
      i: Math.max(
        0,
        photos.findIndex((photo) => photo.id === id),
      ),
    });
  }

  /** The button stays where the reader has pressed it. */
  function fold(value: string, button: HTMLElement): void {
    const scroller = button.closest<HTMLElement>("[data-chat-place=feed], .tq-discussion-messages");
    const before = button.getBoundingClientRect().top;
    const id = Number(value);
    // `delete` tells whether the id was there, so this one call folds the message and also says
    // which way the press went.
    const isFolding = unfolded.delete(id);
    if (!isFolding) unfolded.add(id);
    view.repaint();
    // If the button stood at 500 and folding brings it to 100, `scrollTop` changes by -400 and the
    // button is at 500 again. This relies on the repaint keeping the same button element, since a
    // detached one measures as zero.
    if (isFolding && scroller) scroller.scrollTop += button.getBoundingClientRect().top - before;
  }

  // One's own profile and a read-only chat open no menu.
  function offerProfile(peerId: string, control: HTMLElement): void {
    if (peerId !== actor.id && !chat.isReadOnly())
      view.menu.open(control, [
        { label: "Написать лично", icon: "message-square", run: () => openDirect(view, peerId) },
      ]);
  }

  additions = createMessageAdditions(view, messages, jump);
  bindAudio(root, (text) => view.notice(text, true), signal);
  // Each key answers to the data attribute of that name: `data-poll-vote="12:3"` becomes a vote
  // for option 3 of message 12. A jump whose thread is missing or 0 gets `undefined` and so leads
  // to the feed.
  bindActions(
    host,
    root,
    {
      click: {
        act,
        "chat-jump": (id, { dataset }) => jump({ id: Number(id), threadRootId: Number(dataset.thread) || undefined }),
        "chat-fold": fold,
        "chat-photo": showPhoto,
        profile: offerProfile,
        "poll-vote": about((message, option) => edits.act(message, "vote", { optionId: Number(option) })),
        acknowledge: about((message) => edits.act(message, "acknowledge", {})),
        react: about(react),
        "chat-bubble": about(tap),
      },
    },
    signal,
  );
  return messages;
}
