/*
 * Shows the answers to one message as a page of the details panel, with a composer of its own.
 * Opening creates a Thread, which loads the answers and calls back on each change; paint then
 * rebuilds the rows, patches them into one lasting list element and settles the scroll position.
 * News of messages goes to the thread, while news of the queue repaints directly. Only one thread
 * is held at a time, and ending it aborts its signal so that late results paint nothing.
 */
import type { ChatMessage } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { type ListItem, patchList } from "../../../lib/dom/patch";
import { showAsIs } from "../../../lib/dom/still-rows";
import { bindActions } from "../../../lib/screen/actions";
import { pluralize } from "../../../lib/text";
import type { DetailsPage } from "../details/panel";
import type { Messages } from "../reading/messages";
import { createReadMarks } from "../reading/read-marks";
import { FOLLOWS_PX, firstInSight, flash, offsetIn } from "../reading/sight";
import type { ChatView, ViewPart } from "../view/context";
import { type Composer, createComposer, hasKeyboard } from "../writing/composer";
import { waitingHtml } from "../writing/waiting";
import { createThread, type Thread } from "./thread";
import "./threads.css";

interface Threads {
  readonly page: DetailsPage;
  readonly part: ViewPart;
  readonly composer: Composer;
  /** Shows the answers to a message of the open room, at one of them or at the newest. */
  open(rootId: number, messageId?: number): Promise<boolean>;
  /** How to come back to where the thread is read now. */
  remember(): (() => unknown) | undefined;
}

function answersText(count: number): string {
  return `${count} ${pluralize(count, "ответ", "ответа", "ответов")}`;
}

export function createThreads(view: ChatView, messages: () => Messages): Threads {
  const { chat, root, signal } = view;
  const list = document.createElement("div");
  const writing = document.createElement("div");
  list.className = "tq-discussion-messages";
  writing.className = "tq-composer tq-discussion-compose";
  writing.dataset.requiresWrite = "";
  list.tabIndex = 0;
  list.setAttribute("role", "log");
  list.setAttribute("aria-label", "Обсуждение");

  let thread: Thread | undefined;
  // Belongs to the current thread alone, whereas signal lasts as long as the view.
  let ending = new AbortController();
  let follows = true;
  // The answer still to be scrolled to; 0 means none.
  let target = 0;
  /** From the top of the list, for an answer at which somebody was reading. */
  let targetOffset: number | undefined;
  let waitingBefore = 0;

  const composer = createComposer(view, {
    host: writing,
    place: () => thread && { roomId: thread.roomId, threadRootId: thread.rootId },
    placeholder: "Ответить",
  });
  const marks = createReadMarks(view, list, () =>
    (thread?.items ?? []).filter(({ readBy }) => !readBy.some(({ id }) => id === chat.actor.id)),
  );
  // A list in a hidden panel is still connected but has no height.
  const isShown = () => list.isConnected && list.clientHeight > 0;

  // At most one row comes back: an error hides the busy note, and that hides the button for older
  // answers.
  function endsHtml({ isBusy, error, hasOlder }: Thread): ListItem[] {
    const items: ListItem[] = [];
    if (error)
      items.push({
        key: "error",
        content: html`<div class="tq-discussion-error" role="alert"><p class="tone-bad">${error}</p><button class="btn btn-sm" type="button" data-discussion="latest">Последние ответы</button></div>`,
      });
    else if (isBusy) items.push({ key: "busy", content: html`<p class="note">Загружаю…</p>` });
    else if (hasOlder)
      items.push({
        key: "older",
        content: html`<button class="btn btn-quiet btn-sm tq-page" type="button" data-act="thread-more">Показать более ранние</button>`,
      });
    return items;
  }

  function itemsOf(shown: Thread): ListItem[] {
    const { root: first, items, isPast, roomId, rootId } = shown;
    const one = (message: ChatMessage) => ({ key: String(message.id), content: messages().html(message) });
    // The root's own count includes answers that are not loaded: with 20 of 40 here, the heading
    // still says 40. Until the root is known, the loaded ones are counted.
    const count = first?.replyCount ?? items.length;
    const waiting = chat.queue.waiting(roomId, rootId);
    const head: Html = html`<div class="tq-day" role="separator"><span>${count ? answersText(count) : "Ответов пока нет"}</span></div>`;
    return [
      ...(first ? [one(first)] : []),
      { key: "answers", content: head },
      ...endsHtml(shown),
      ...items.map(one),
      ...(isPast
        ? [
            {
              key: "latest",
              content: html`<button class="btn btn-quiet btn-sm tq-page" type="button" data-discussion="latest">Последние ответы</button>`,
            },
          ]
        : []),
      ...waiting.map((entry) => ({ key: entry.payload.clientKey, content: waitingHtml(entry) })),
    ];
  }

  // The target is kept until its row exists, so a paint before the answers arrive does not lose
  // it. Once found it is cleared, or each later paint would pull the reader back.
  function showTarget(): void {
    const entry = target ? list.querySelector<HTMLElement>(`[data-message-id="${target}"]`) : null;
    if (!entry) return;
    target = 0;
    follows = false;
    if (targetOffset !== undefined) {
      // An answer now 300 px from the top that was left at 120 scrolls the list by 180.
      list.scrollTop += offsetIn(list, entry) - targetOffset;
      return;
    }
    entry.scrollIntoView({ block: "center" });
    flash(entry);
  }

  function paint(): void {
    if (!thread) return;
    const waiting = chat.queue.waiting(thread.roomId, thread.rootId).length;
    // One's own new answer is always shown.
    const hasWritten = waiting > waitingBefore;
    // Growth from 1 to 2 means a new answer was written; a fall from 2 to 1 only means that one
    // left the queue.
    waitingBefore = waiting;
    if (hasWritten) follows = true;
    const items = itemsOf(thread);
    // As in the feed.
    showAsIs(() => patchList(list, items));
    composer.paint();
    showTarget();
    // Has to follow showTarget, which turns follows off when it has found its answer.
    if (follows) list.scrollTop = list.scrollHeight;
    marks.soon(400);
    if (hasWritten && thread.isPast) void thread.toLatest();
  }

  function end(): void {
    ending.abort();
    thread = undefined;
  }

  async function open(rootId: number, messageId?: number, offset?: number): Promise<boolean> {
    const roomId = view.stay()?.roomId;
    if (!roomId) return false;
    targetOffset = offset;
    // The root is not among the answers, so asking for it opens the thread at its newest.
    target = messageId && messageId !== rootId ? messageId : 0;
    // The same thread is reused unless the wanted answer is not loaded; then it is created afresh
    // around that answer.
    const isLoaded = thread?.rootId === rootId && (!target || thread.items.some(({ id }) => id === target));
    if (!isLoaded) {
      end();
      ending = new AbortController();
      const own = AbortSignal.any([signal, ending.signal]);
      thread = createThread(chat, { roomId, rootId, target, signal: own, changed: () => !own.aborted && paint() });
      // Entries already waiting are counted now, so the first paint does not take them for newly
      // written ones and leave the target.
      [follows, waitingBefore] = [!target, chat.queue.waiting(roomId, rootId).length];
      list.replaceChildren();
    }
    view.showDetails("discussion");
    // Whoever opens it to answer types at once. On a phone the keyboard would cover what the others have written.
    if (!target && hasKeyboard()) composer.focus();
    // A loaded thread gets no change to announce, so it is painted here to reach the new target.
    if (isLoaded) paint();
    else await Promise.all([thread?.load(), composer.enter?.({ roomId, signal })]);
    // If the thread was closed during the wait, undefined is compared and the answer is false.
    return thread?.error === "";
  }

  chat.news.on("messages", (news) => thread?.take(news), signal);
  chat.news.on("queue", (roomId) => roomId === thread?.roomId && paint(), signal);
  list.addEventListener(
    "scroll",
    () => {
      // Scrolling up stops the following and a return near the end resumes it: 2000 high, scrolled
      // 1400 with 600 visible, leaves 0. The loaded end of a past stretch is not the newest
      // answer, so it never counts.
      follows = !thread?.isPast && list.scrollHeight - list.scrollTop - list.clientHeight < FOLLOWS_PX;
      marks.soon(250);
    },
    { signal, passive: true },
  );
  bindActions(
    chat.host,
    root,
    {
      click: {
        act(value) {
          // "open-thread:42" gives the name and "42"; "thread-more" has no id.
          const [name, id] = value.split(":");
          if (name === "open-thread") return open(Number(id));
          return name === "thread-more" ? thread?.load(true) : undefined;
        },
        discussion() {
          follows = true;
          return thread?.toLatest();
        },
      },
    },
    signal,
  );

  return {
    composer,
    open,
    // Thread, answer and offset are taken now, because the thread may have ended by the time the
    // returned function runs. With no answer in sight it reopens at the newest.
    remember() {
      if (!thread || !isShown()) return undefined;
      const { rootId } = thread;
      const answer = firstInSight(list, rootId);
      const [messageId, offset] = answer ? [Number(answer.dataset.messageId), offsetIn(list, answer)] : [];
      return () => open(rootId, messageId, offset);
    },
    page: {
      tab: "discussion",
      label: "Обсуждение",
      isOffered: () => thread !== undefined,
      paint(host) {
        // Putting the nodes in again on every paint would lose the scroll position and the focus
        // in the composer.
        if (list.parentElement !== host) host.replaceChildren(list, writing);
        paint();
      },
    },
    part: { leave: end },
  };
}
