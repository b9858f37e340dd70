/*
 * Draws the list of rooms with the search and folders above it, and turns presses there into an
 * opened room, a dialog or a new filter. Its own state is the filter and the people fetched last;
 * rooms, queue, folders and preferences are read again at each `paint`, which redraws both places.
 * News, the member search and the waiting groups all lead to that same `paint`. Typing filters the
 * rooms at hand first, and paints again once the people have come.
 */
import type { ChatActor, ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { sumOf } from "../../../lib/domain/money";
import { bindActions } from "../../../lib/screen/actions";
import { iconButtonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { showAttention } from "../personal/attention";
import { showReminders } from "../personal/reminders";
import type { OpenThread } from "../search/explorer";
import { roomAvatarHtml } from "../view/avatar";
import type { ChatView, ViewPart } from "../view/context";
import { previewHtml, roomTime } from "../view/words";
import type { QueuedMessage } from "../writing/entries";
import { waitingText } from "../writing/waiting";
import { arrangeRooms, type RoomFilter, type RoomMarks, strangers } from "./filter";
import { createGroups, type WaitingGroup } from "./groups";
import { openDirect, personHtml } from "./people";
import { createMemberSearch } from "./search-members";
import { showPeople } from "./start";
import "./rooms.css";

/**
 * A message still in the queue goes before the last one the server knows. Own messages begin with
 * "Вы", those of a direct room have no name, and elsewhere the author's name is cut at its first
 * space. A room with neither message has no preview.
 */
function previewOf({ kind, lastMessage }: ChatRoom, ownId: string, waiting?: QueuedMessage): Html | undefined {
  if (waiting) {
    const [name, label] = waiting.blocked ? ["alert-circle", "Не отправлено"] : ["clock", "Ожидает отправки"];
    return html`<span class="tq-room-waits${waiting.blocked && " tone-bad"}" role="img" aria-label="${label}">${icon(name)}</span> <span>Вы: </span>${typed(waitingText(waiting))}`;
  }
  if (!lastMessage) return undefined;
  const text = previewHtml(lastMessage);
  if (lastMessage.actorId === ownId) return html`<span>Вы: </span>${text}`;
  return kind === "dm" ? text : html`${typed(`${lastMessage.author.name.split(" ")[0]}: `)}${text}`;
}

/**
 * Disabled while it waits, as there is nothing to correct yet; a refused group can be pressed and
 * opens its form again.
 */
function groupHtml({ key, title, error }: WaitingGroup): Html {
  const state = error ? html`<span class="tone-bad">${error}</span>` : html`<span>Ожидает подтверждения</span>`;
  return html`<button class="tq-room tq-room-local" type="button" data-record data-key="${key}" data-waiting-group="${key}"${!error && html` disabled`}>
    <span class="tq-room-icon" aria-hidden="true">${icon(error ? "circle-alert" : "clock")}</span>
    <span class="tq-room-text"><b data-i18n-skip>${title}</b><span class="note">${state}</span></span>
  </button>`;
}

/**
 * Nothing is drawn for zero. A count of 120 shows as "99+", while its label still says 120.
 */
function unreadHtml(count: number, isMuted = false): Html | false {
  return (
    count > 0 &&
    html`<span class="count${isMuted ? " is-muted" : ""}" aria-label="Непрочитанных: ${count}">${count > 99 ? "99+" : count}</span>`
  );
}

function strangerHtml(person: ChatActor): Html {
  return html`<button class="tq-room" type="button" data-record data-key="${person.id}" data-dm="${person.id}" data-requires-write>${personHtml(person)}</button>`;
}

/** These two stand among the folders and open a list of messages. */
const DUE = "reminders";
const ATTENTION = "attention";
const ATTENTION_CHOICE = {
  label: "Ответить",
  icon: "inbox",
  marks: { title: "Требует ответа", "aria-pressed": null },
};

/** The list of rooms with its search and folders: pinned ones first, then the newest. */
export function createRoomList(view: ChatView, openThread: OpenThread): ViewPart {
  const { chat, signal } = view;
  const { preferences, workspace } = chat;
  const list = view.place("rooms");
  const tools = view.place("roomTools");
  const search = createMemberSearch(view, paint);
  const groups = createGroups(view, paint);
  let filter: RoomFilter = { query: "", folder: "" };
  let people: readonly ChatActor[] = [];

  // Built at each paint, so that a change of the folders or the archive shows at once.
  const marks = (): RoomMarks => ({ workspace: workspace.data, isPinned: preferences.isPinned });

  function rowHtml(room: ChatRoom, waiting?: QueuedMessage): Html {
    const { id, title, unreadCount, lastMessage } = room;
    const isOpen = id === view.stay()?.roomId;
    const isMuted = preferences.isMuted(id);
    return html`<button class="tq-room" type="button" data-record data-key="${id}" data-chat-room="${id}" aria-current="${String(isOpen)}">
      ${roomAvatarHtml(room)}
      <span class="tq-room-text"><span class="tq-room-title"><b data-i18n-skip>${title}</b>${
        preferences.isPinned(id) && html`<span role="img" aria-label="Закреплена">${icon("pin")}</span>`
      }${isMuted && html`<span role="img" aria-label="Без уведомлений">${icon("bell-off")}</span>`}</span>
        <span class="note">${previewOf(room, chat.actor.id, waiting)}</span></span>
      <span class="tq-room-end"><time class="note">${roomTime(lastMessage?.createdAt)}</time>${unreadHtml(
        unreadCount,
        isMuted,
      )}</span>
    </button>`;
  }

  function toolsHtml(): Html {
    const { folders, archivedRoomIds } = workspace.data;
    const due = workspace.due().length;
    // Ids of archived rooms that the list does not hold fall out here: three ids with one unknown
    // give "Архив · 2", and the unread sum covers the same two.
    const archived = archivedRoomIds.flatMap((id) => chat.rooms.of(id) ?? []);
    return html`<div class="tq-find">
        <label class="tq-search">${icon("search")}<input class="input" type="search" placeholder="Поиск чатов и людей" aria-label="Поиск чатов и людей" data-room-query></label>
        ${!chat.isReadOnly() && iconButtonHtml({ label: "Новая переписка", icon: "square-pen", marks: { "data-act": "directory" } })}</div>
      ${pillsHtml({
        label: "Папки",
        mark: "data-room-folder",
        chosen: filter.folder,
        choices: [
          { value: "", label: "Все" },
          { value: "dm", label: "Личные", icon: "user" },
          { value: "pinned", label: "Закреплённые", icon: "pin" },
          { value: "teams", label: "Команды", icon: "users" },
          ...folders.map(({ id, name }) => ({ value: id, label: typed(name), icon: "folder" })),
          {
            value: "archive",
            label: archived.length ? `Архив · ${archived.length}` : "Архив",
            icon: "archive",
            // The menu's badge counts them too, and no other row of the list would show why.
            count: unreadHtml(sumOf(archived, ({ unreadCount }) => unreadCount)),
          },
          ...(due ? [{ value: DUE, label: `Пора ответить · ${due}`, icon: "alarm-clock" }] : []),
          ...(chat.isReadOnly() ? [] : [{ value: ATTENTION, ...ATTENTION_CHOICE }]),
        ],
      })}`;
  }

  // The order of the checks matters: without any rooms, neither the search nor the folder is the
  // reason for the empty list.
  function emptyListHtml(): Html {
    if (!chat.rooms.all.length) return emptyHtml({ icon: "messages-square", title: "Переписок пока нет" });
    if (filter.query.trim()) return emptyHtml({ icon: "search", title: "Ничего не найдено" });
    return emptyHtml({ icon: "folder", title: "Здесь пока пусто" });
  }

  function paint(): void {
    const rooms = arrangeRooms(chat.rooms.all, filter, marks());
    const waiting = chat.queue.newest();
    // One letter filters the rooms but offers no people and leaves the waiting groups in place.
    // From two letters on, people are offered and the waiting groups are hidden, since the filter
    // does not apply to them.
    const isSearching = filter.query.trim().length > 1;
    // Compared with all rooms and not the filtered ones, or somebody whose direct room is archived
    // or outside the chosen folder would be offered as new.
    const others = isSearching && !chat.isReadOnly() ? strangers(people, filter.query, chat.rooms.all) : [];
    const failure = search.failure();
    patch(tools, toolsHtml());
    patch(
      list,
      html`${failure && html`<p class="tq-room-note tone-bad" role="alert">${failure}</p>`}
      ${!isSearching && groups.waiting().map(groupHtml)}${rooms.map((room) => rowHtml(room, waiting.get(room.id)))}
      ${others.length > 0 && html`<h3 class="tq-room-note note">Люди</h3>${others.map(strangerHtml)}`}
      ${!rooms.length && !others.length && emptyListHtml()}`,
    );
  }

  // Merges the change, so that choosing a folder keeps the query and typing keeps the folder.
  function change(next: Partial<RoomFilter>): void {
    filter = { ...filter, ...next };
    paint();
  }

  // The two special values open their own lists and leave the filter alone, so the folder chosen
  // before stays chosen.
  function choose(folder: string): void {
    if (folder === DUE) showReminders(view, openThread);
    else if (folder === ATTENTION) showAttention(view, openThread);
    else change({ folder });
  }

  // Paints the matching rooms before it asks for people, so typing does not wait for the request.
  async function find(query: string): Promise<void> {
    change({ query });
    search.typed(query);
    if (query.trim().length < 2 || chat.isReadOnly()) return;
    // If the request fails, the people fetched before remain. An answer that comes late is still
    // matched with what is typed by then, because `paint` reads the current filter.
    people = await chat.people().catch(() => people);
    paint();
  }

  // These kinds change what a row shows: the rooms themselves, messages waiting to be sent, and
  // pins, mutes or folders.
  for (const kind of ["rooms", "queue", "personal"] as const) chat.news.on(kind, paint, signal);
  // A sync reloads the workspace, and a failed reload is passed over without a message.
  chat.news.on("synced", () => workspace.load().catch(() => undefined), signal);
  bindActions(
    chat.host,
    tools,
    {
      click: {
        "room-folder": choose,
        act: (name) => name === "directory" && showPeople(view, groups),
      },
      input: { "room-query": (_, { value }) => find(value) },
    },
    signal,
  );
  bindActions(
    chat.host,
    list,
    {
      click: {
        "chat-room": (id) => view.open(id),
        dm: (id) => openDirect(view, id),
        "waiting-group": (key) => groups.edit(groups.waiting().find((group) => group.key === key)),
      },
    },
    signal,
  );
  return { paint };
}
