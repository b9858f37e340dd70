/*
 * Shows the tasks made from messages under those messages, and opens tasks and CRM cards from
 * them. Badges are read from the server for the messages in sight, kept in a map by message, and
 * drawn from there by the addition's own drawing. Reads are set off by the chat's news and by
 * confirmed writes of tasks. Presses on a task, a card or the menu go through one common opener,
 * which finds the message, does the work and reports failures.
 */
import type { ChatMessage, ChatTaskBadge, ChatTasksReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { isRendered } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { followWrites, isJustConfirmed } from "../../../lib/screen/follow";
import type { MessageAddition } from "../reading/additions";
import type { Messages } from "../reading/messages";
import type { ChatView } from "../view/context";
import { makeTask, openCard, openLinkedTask } from "./workflow";
import "./task-badges.css";

const FRESH_MS = 30_000;
const MOST = 50;

const STATUS_TEXTS: Readonly<Record<string, string>> = {
  new: "Новая",
  in_progress: "В работе",
  review: "На проверке",
  done: "Готово",
  cancelled: "Отменена",
};

/**
 * The mark ties a task to its message: task 12 under message 7 gives "7:12", which onTask takes
 * apart again.
 */
function badgeHtml({ id, status, title, assignee, dueDate, dueTime, overdue }: ChatTaskBadge, messageId: number): Html {
  const due = dueDate && ` · ${dueDate}${dueTime && ` ${dueTime}`}`;
  return html`<button class="tq-task" type="button" data-key="${id}" data-chat-task="${messageId}:${id}">
    <span class="chip" data-status="${status}">${STATUS_TEXTS[status] ?? "Задача"}</span><b data-i18n-skip>${title}</b>
    <span class="note"><span data-i18n-skip>${assignee?.name}${due}</span>${overdue && " · Просрочена"}</span>
  </button>`;
}

/** Tasks made from messages, under those messages, and what else of the CRM a message opens. */
export function taskAddition(view: ChatView, drawn: Messages): MessageAddition {
  const { chat, signal } = view;
  // The room and messages of the last good read, or empty when the next refresh has to read
  // whatever the time.
  let asked = "";
  let at = 0;
  // One read at a time: a refresh that comes during another is dropped, not queued.
  let isBusy = false;
  /** How many changes of tasks from this device the server has confirmed: a read that began before one does not show it. */
  let changes = 0;
  let badges = new Map<number, readonly ChatTaskBadge[]>();

  function messageIdsInSight(): number[] {
    const frame = view.root.getBoundingClientRect();
    const isInSight = (element: Element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return isRendered(element) && bottom > frame.top && top < frame.bottom;
    };
    const ids = [...view.root.querySelectorAll<HTMLElement>("[data-message-id]")].filter(isInSight);
    const known = new Set(ids.map(({ dataset }) => Number(dataset.messageId)).filter((id) => id > 0));
    // Cut before sorting, so the first 50 in the page's order stay. Sorting then gives the same
    // messages the same key: 9 and 7 in room "r" make "r:7,9".
    return [...known].slice(0, MOST).sort((one, other) => one - other);
  }

  async function refresh(): Promise<void> {
    const stay = view.stay();
    if (!stay || isBusy || chat.attention() !== "chat") return;
    const ids = messageIdsInSight();
    const set = `${stay.roomId}:${ids}`;
    // The same messages are not read again within 30 seconds; one more message in sight changes
    // the key and is read at once.
    if (!ids.length || (set === asked && Date.now() - at < FRESH_MS)) return;
    isBusy = true;
    const seen = changes;
    try {
      const path = `/rooms/${encodeURIComponent(stay.roomId)}/tasks?messageIds=${ids.join(",")}`;
      const { items } = await chat.request<ChatTasksReply>(path, undefined, { signal: stay.signal });
      // If a change was confirmed during the read, the answer may be older than it. It is still
      // shown, but the key stays empty so that the next refresh does not wait out the 30 seconds.
      [asked, at] = [seen === changes ? set : "", Date.now()];
      // Cleared first, so a message that the reply leaves out loses its old badges. Messages out
      // of sight keep theirs.
      for (const id of ids) badges.delete(id);
      for (const { messageId, tasks } of items) badges.set(messageId, tasks);
    } catch {
      // After a failure no badges are better than stale ones, and the empty key allows another try
      // at once.
      [asked, badges] = ["", new Map()];
    } finally {
      isBusy = false;
    }
    if (!stay.signal.aborted) view.repaint();
  }

  /** A task that was just made from a message shows under it at once. */
  function changed(): void {
    changes += 1;
    asked = "";
    void refresh();
  }

  async function open(work: (message: ChatMessage) => Promise<void>, messageId: number): Promise<void> {
    const message = drawn.find(messageId);
    if (!message) return;
    try {
      await work(message);
      // Reached only when the work has succeeded; after a failure the chat stays in place to show
      // why.
      (await globals.teamChat())?.giveWay();
    } catch (error) {
      // The work may outlast this view. Then the error goes to a toast, and once the chat itself
      // has ended nobody is told.
      if (!signal.aborted) view.notice(errorMessage(error), true);
      else if (!chat.signal.aborted) chat.host.toast(errorMessage(error), "error");
    }
  }

  function onTask(mark: string): Promise<void> {
    const [messageId = 0, taskId = 0] = mark.split(":").map(Number);
    return open((message) => openLinkedTask(chat, message, taskId), messageId);
  }

  function onCard(ref: string, control: HTMLElement): Promise<void> {
    const messageId = Number(control.closest<HTMLElement>("[data-message-id]")?.dataset.messageId);
    return open(async ({ cards }) => {
      // The card is looked up in the message as it is now, so one that has become unavailable is
      // refused even if its button is still on the page.
      const card = cards.find((one) => one.ref === ref);
      if (!card?.available || !card.navigation) throw new Error("Карточка CRM недоступна");
      await openCard(chat, card.navigation);
    }, messageId);
  }

  bindActions(chat.host, view.root, { click: { "chat-task": onTask, "chat-card": onCard } }, signal);
  chat.news.on("synced", () => void refresh(), signal);
  // Which messages are in sight is measured from the layout, so this waits a frame for the changed
  // feed to be in place.
  chat.news.on("feed", () => requestAnimationFrame(() => void refresh()), signal);

  followWrites(chat.host, { path: "/api/tasks" }, (writes) => writes.some(isJustConfirmed) && changed(), signal);

  const mayMakeTasks = () => mayGiveTasks(chat.host.state) && !chat.host.state.portalMode;
  return {
    under: ({ id }) => {
      const tasks = badges.get(id);
      return tasks?.length
        ? html`<div class="tq-message-tasks">${tasks.map((task) => badgeHtml(task, id))}</div>`
        : false;
    },
    menu: (message) => ({
      task: mayMakeTasks() && {
        label: "Создать задачу",
        icon: "list-checks",
        // The message is found again by its number at the press, so the task is made from its
        // present text and not from the one the menu was built with.
        run: () => open((own) => makeTask(chat, own), message.id),
      },
    }),
  };
}
