/*
 * Keeps the set of ticked messages of one chat view and shows it as a bar with the count and as a
 * checkbox beside each message that can be ticked. The first tick creates the set for the present
 * room stay, and the end of that stay drops it. Clicks reach toggle, forward or end, while news
 * about messages goes through refresh. Whatever changes which messages are ticked ends in paint,
 * which redraws the bar and has the view repaint.
 */
import type { ChatMessage } from "../../../contracts/chat";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import type { MessageAddition } from "../reading/additions";
import type { Messages } from "../reading/messages";
import type { ChatView, RoomStay } from "../view/context";
import { forwardMessages } from "./forward";

const MOST_SELECTED = 50;

interface Selection {
  stay: RoomStay;
  /** By id, as they are now: the feed may have dropped them. */
  messages: Map<number, ChatMessage>;
}

/** Several messages of the open room are ticked and then forwarded together. One alone needs no ticks. */
export function createSelection(view: ChatView, drawn: Messages): MessageAddition {
  const { chat, root, signal } = view;
  const bar = view.place("selection");
  // Undefined means that nobody is selecting. An empty map still counts as selecting: the bar
  // stays, with 0 and a disabled forward button.
  let selection: Selection | undefined;

  function paint(): void {
    const { size = 0 } = selection?.messages ?? {};
    root.classList.toggle("tq-selecting", selection !== undefined);
    patch(
      bar,
      html`${
        selection &&
        html`<button class="btn btn-quiet btn-icon" type="button" aria-label="Отменить выбор" data-selection="end">${icon("x")}</button>
        <p role="status">Выбрано: ${size}</p>
        <button class="btn btn-main" type="button" data-selection="forward"${size === 0 && html` disabled`}>${icon("forward")}<span>Переслать</span></button>`
      }`,
    );
    view.repaint();
  }

  function end(): void {
    if (!selection) return;
    selection = undefined;
    paint();
  }

  function begin(stay: RoomStay): Selection {
    const begun: Selection = { stay, messages: new Map() };
    // The comparison keeps the end of an earlier stay from clearing a selection begun since. Once
    // the view itself is aborted, nothing is painted any more.
    stay.signal.addEventListener("abort", () => selection === begun && !signal.aborted && end());
    return begun;
  }

  function toggle(message: ChatMessage): void {
    const stay = view.stay();
    if (chat.isReadOnly() || message.deletedAt || !stay) return;
    selection ??= begin(stay);
    const { messages } = selection;
    // Map.delete returns true only if the id was there, so this one call both tests and unticks.
    // It comes before the limit: with 50 ticked, a ticked message can still be taken out, and only
    // a 51st brings the notice.
    if (messages.delete(message.id)) {
      // Taken out.
    } else if (messages.size < MOST_SELECTED) {
      messages.set(message.id, message);
    } else {
      view.notice(`Можно выбрать до ${MOST_SELECTED} сообщений.`, true);
    }
    paint();
  }

  function forward(): void {
    // The map holds the order of ticking, so it is sorted by id: ticks on 9, 4, 7 are forwarded as
    // 4, 7, 9.
    const messages = [...(selection?.messages.values() ?? [])].sort((one, other) => one.id - other.id);
    if (messages.length) forwardMessages(view, messages, end);
  }

  function refresh(news: readonly ChatMessage[]): void {
    const known = news.filter(({ id }) => selection?.messages.has(id));
    // An edited message replaces the copy held here, so that its present text is forwarded. Only a
    // deletion changes the count, so only that repaints.
    for (const message of known) {
      if (message.deletedAt) selection?.messages.delete(message.id);
      else selection?.messages.set(message.id, message);
    }
    if (known.some(({ deletedAt }) => deletedAt)) paint();
  }

  function toggleById(id: string): void {
    // The id comes from a data attribute as a string, while messages are keyed by number.
    const message = drawn.find(Number(id));
    if (message) toggle(message);
  }

  chat.news.on("messages", refresh, signal);
  bindActions(chat.host, bar, { click: { selection: (act) => (act === "end" ? end() : forward()) } }, signal);
  bindActions(chat.host, root, { click: { "select-message": toggleById } }, signal);

  return {
    classes: ({ id }) => selection?.messages.has(id) === true && "tq-selected",
    beside: (message) =>
      selection !== undefined &&
      !message.threadRootId &&
      html`<button class="tq-select-message" type="button" role="checkbox" aria-label="Выбрать сообщение" aria-checked="${String(selection.messages.has(message.id))}" data-select-message="${message.id}">${icon("check")}</button>`,
    menu: (message) =>
      chat.isReadOnly()
        ? {}
        : {
            forward: { label: "Переслать", icon: "forward", run: () => forwardMessages(view, [message]) },
            select: !message.threadRootId && { label: "Выбрать", icon: "list-checks", run: () => toggle(message) },
          },
  };
}
