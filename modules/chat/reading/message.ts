/*
 * Builds the markup of one message from the message itself, its look among its neighbours and the
 * reader's context. messageHtml puts the parts together; each helper draws one part, and several
 * return false when the message has nothing for it. No clicks are handled here: the buttons carry
 * data attributes with the ids that a handler needs. Additions can put their own markup beside the
 * bubble, under a file or at the bubble's end, and add classes to the entry.
 */
import type { ChatAcknowledgement, ChatCard, ChatMessage, ChatPoll, ChatReaction } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { actorHtml } from "../view/avatar";
import { clockTime, momentText, previewHtml } from "../view/words";
import type { MessageAddition } from "./additions";
import { bodyHtml, mentionsHtml } from "./body";
import { attachmentsHtml } from "./files";

/** How a message stands among its neighbours. */
export interface MessageLook {
  /** By the same person as the one before, within some minutes: without the name. */
  continues?: boolean;
  /** The next one continues it: the photo stands beside the last of them. */
  isContinued?: boolean;
  /** Between two people everybody knows who writes. */
  isDirect?: boolean;
}

/**
 * What the message does not say by itself: who is reading, what they may do, and how this message
 * stands on their screen.
 */
interface MessageContext {
  ownId: string;
  isReadOnly: boolean;
  /**
   * Matters only for a text that isLong finds too long; bodyHtml ignores it for others.
   */
  isUnfolded: boolean;
  /** Its text has been changed, and the server has not answered yet. */
  isUnderWay: boolean;
  /**
   * Drawn in this order in each of their places. On a deleted message only those with `outlives`
   * remain.
   */
  additions: readonly MessageAddition[];
}

/**
 * The button carries both the quoted message's id and its thread root, so a handler can tell an
 * answer in a thread from a message of the feed.
 */
function quoteHtml({ reply }: Pick<ChatMessage, "reply">): Html | false {
  if (!reply) return false;
  const { id, threadRootId, author } = reply;
  return html`<button class="tq-quote" type="button" data-chat-jump="${id}" data-thread="${threadRootId}"><b>${typed(author.name)}</b>${previewHtml(reply)}</button>`;
}

/**
 * An unavailable card is a plain paragraph without `data-chat-card`, so it cannot be pressed and
 * shows neither title nor note.
 */
function cardHtml({ ref, type, title, note, available }: ChatCard): Html {
  if (!available) return html`<p class="tq-card" data-key="${ref}">${icon("lock")}<span>Карточка недоступна</span></p>`;
  // Each card type needs its entry here; a type without one would leave the icon without a name.
  const name = { day_plan: "calendar-days", employee: "user", payout: "wallet" }[type];
  return html`<button class="tq-card" type="button" data-key="${ref}" data-chat-card="${ref}">${icon(name)}<span><b data-i18n-skip>${title || "Карточка CRM"}</b>${note && html`<span class="note">${note}</span>`}</span></button>`;
}

/** Ranked bars. A later vote takes the place of the earlier one. */
function pollHtml(id: number, { question, options, votes }: ChatPoll, isReadOnly: boolean): Html {
  const option = ({ id: choice, text, votes: count, mine }: ChatPoll["options"][number]) => {
    // `votes` is the poll's total and `count` this option's part: 2 of 8 give 25%. Without votes
    // the share is 0, as dividing by zero would put NaN into the style. Shares are rounded one by
    // one, so three options with one vote each show 33% and add up to 99.
    const share = votes ? Math.round((count / votes) * 100) : 0;
    return html`<button class="tq-option" type="button" data-key="${choice}" data-poll-vote="${id}:${choice}" data-requires-write="shown" aria-pressed="${String(mine)}" style="--share:${share}%"${
      isReadOnly && html` disabled`
    }><span data-i18n-skip>${text}</span>${mine && icon("check")}<b>${count}</b></button>`;
  };
  return html`<div class="tq-poll" role="group" aria-label="Опрос"><b>${typed(question)}</b>${options.map(option)}<span class="note">Голосов: ${votes}</span></div>`;
}

/**
 * The button comes first: it is shown while `required` is set and the room can be written in.
 * Otherwise the person's own mark appears if `mine` is set, and failing that nothing but the
 * count.
 */
function acknowledgementHtml(message: ChatMessage, asked: ChatAcknowledgement, isReadOnly: boolean): Html {
  const { required, mine, count, total } = asked;
  return html`<div class="tq-important">${icon("badge-check")}<button class="tq-plain" type="button" data-act="ack-list:${message.id}"><b>Важное сообщение</b><span class="note">Ознакомились: ${count} из ${total}</span></button>${
    required && !isReadOnly
      ? html`<button class="btn btn-sm" type="button" data-acknowledge="${message.id}" data-requires-write>Ознакомился</button>`
      : mine && html`<span class="tone-good">${icon("check")}<span>Ты ознакомился</span></span>`
  }</div>`;
}

function reactionsHtml(id: number, reactions: readonly ChatReaction[], isReadOnly: boolean): Html | false {
  if (!reactions.length) return false;
  // The emoji is the key within the message, and together with the message id it tells the handler
  // what to toggle, as in "12:👍".
  return html`<div class="tq-reactions" data-i18n-skip>${reactions.map(
    ({ emoji, count, mine, names }) =>
      html`<button type="button" data-key="${emoji}" data-react="${id}:${emoji}" aria-pressed="${String(mine)}" title="${names.join(", ")}"${
        isReadOnly ? html` disabled` : html` data-requires-write`
      }>${emoji} <span>${count}</span></button>`,
  )}</div>`;
}

function metaHtml(message: ChatMessage, isOwn: boolean, isUnderWay: boolean): Html {
  const { createdAt, writtenAt, editedAt, pinned, readByCount } = message;
  const sent = readByCount
    ? html`<span class="tq-read" role="img" aria-label="Прочитали: ${readByCount}" title="Прочитали: ${readByCount}">${icon("check-check")}</span>`
    : html`<span role="img" aria-label="Отправлено">${icon("check")}</span>`;
  // A change still on its way outweighs the read mark: even a message read by five people shows
  // the clock until the server answers. With nobody counted as a reader it shows the single check.
  const state = isUnderWay
    ? html`<span role="img" aria-label="Ожидает отправки" title="Ожидает отправки">${icon("clock")}</span>`
    : sent;
  // The sending state is for one's own messages only; the time and the other marks are for
  // everyone's.
  return html`<span class="tq-meta note">${pinned && icon("pin")}${editedAt && html`<span>изменено</span> `}${writtenAt && html`<span>написано ${momentText(writtenAt).toLowerCase()}</span> · `}<time datetime="${createdAt}">${clockTime(createdAt)}</time>${isOwn && state}</span>`;
}

function forwardedHtml({ forwardedFrom }: ChatMessage): Html | false {
  if (!forwardedFrom) return false;
  return html`<p class="tq-forwarded note">${icon("forward")}<span>Переслано от</span> ${typed(forwardedFrom.author.name)}</p>`;
}

/** One message. Its bubble is the same in the feed and in a thread. */
export function messageHtml(message: ChatMessage, look: MessageLook, context: MessageContext): Html {
  const { id, eventId, actorId, author, deletedAt, attachments, cards, poll, acknowledgement, reactions } = message;
  const { ownId, isReadOnly, isUnfolded, isUnderWay, additions } = context;
  const isOwn = actorId === ownId;
  // The same filtered list serves the classes and all three places below, so an addition that does
  // not outlive deletion leaves no trace in any of them.
  const added = deletedAt ? additions.filter(({ outlives }) => outlives) : additions;
  const marks = classes(
    "tq-entry",
    look.continues && "tq-follows",
    deletedAt && "tq-deleted",
    ...added.map((addition) => addition.classes?.(message)),
  );
  // In a run of three messages by another person, the first has the name and the last the photo.
  // The author's span stays in the other two, only empty; one's own messages and direct
  // conversations have no span at all. A deleted message loses its actions button, and bodyHtml
  // replaces its text.
  return html`<article class="${marks}" data-message-id="${id}" data-event-id="${eventId}" data-own="${String(isOwn)}">
    ${added.map((addition) => addition.beside?.(message))}
    ${!isOwn && !look.isDirect && html`<span class="tq-author">${!look.isContinued && actorHtml(author)}</span>`}
    <div class="tq-message tq-message-content" data-own="${String(isOwn)}" data-chat-bubble="${id}">
      ${!isOwn && !look.isDirect && !look.continues && html`<b class="tq-name" data-i18n-skip>${author.name}</b>`}
      ${forwardedHtml(message)}${quoteHtml(message)}
      ${attachmentsHtml(attachments, (file) => added.map((addition) => addition.underFile?.(file, message) ?? false))}
      ${poll && pollHtml(id, poll, isReadOnly)}
      <div class="tq-text">${bodyHtml(message, isUnfolded)}${metaHtml(message, isOwn, isUnderWay)}</div>
      ${mentionsHtml(message)}${cards.map(cardHtml)}
      ${acknowledgement && acknowledgementHtml(message, acknowledgement, isReadOnly)}
      ${reactionsHtml(id, reactions, isReadOnly)}
      ${added.map((addition) => addition.under?.(message))}
    </div>
    ${!deletedAt && html`<button class="btn btn-quiet btn-icon tq-more" type="button" data-act="actions:${id}" aria-haspopup="menu" aria-label="Действия с сообщением">${icon("ellipsis")}</button>`}
  </article>`;
}
