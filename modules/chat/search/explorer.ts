/*
 * Lets a person search messages by text, kind, author and dates, and leads from a hit to its place
 * in the conversation. One call of `showSearch` keeps the whole state in its closure, and the
 * dialog's content is rendered from that state at each repaint. An input goes through `change`,
 * which stores it and plans a request; `search` then fills the hits, the cursor or the failure. A
 * chosen hit goes through `showFound`, which closes the dialog, but the closure lives on, so the
 * same hits can be shown again on the way back.
 */
import type { ChatActor, ChatMessage, ChatSearchReply, ChatSearchType } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { errorMessage } from "../../../lib/parse";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { fitsText } from "../rooms/filter";
import { personHtml } from "../rooms/people";
import type { ChatView } from "../view/context";
import { momentText, previewHtml } from "../view/words";
import "./search.css";

const WAIT_MS = 300;

/**
 * The keys double as query parameter names and as `data-search-field` values, so renaming one
 * means changing the markup and the request too. An empty string sets no restriction.
 */
export interface SearchFilter {
  q: string;
  /** Empty for all rooms. */
  roomId: string;
  type: ChatSearchType | "";
  authorId: string;
  dateFrom: string;
  dateTo: string;
}

const TYPES: readonly [SearchFilter["type"], string][] = [
  ["", "Все сообщения"],
  ["text", "Только текст"],
  ["photo", "Фото"],
  ["file", "Файлы"],
  ["audio", "Голосовые"],
  ["link", "Ссылки"],
  ["mention", "Упоминания"],
];

/** A message anywhere in the chat, as a row that leads to it. */
export function foundHtml(message: ChatMessage, roomTitle: string, chip?: Html): Html {
  const { id, roomId, threadRootId, author, createdAt } = message;
  return html`<button class="tq-found" type="button" data-key="${id}" data-found="${id}" data-room="${roomId}" data-root="${threadRootId}">
    <span class="tq-found-head"><b data-i18n-skip>${author.name}</b><time class="note">${momentText(createdAt)}</time></span>
    <span class="tq-found-text">${previewHtml(message)}</span>
    <span class="note">${chip}${typed(roomTitle)}</span></button>`;
}

/** Opens the room, and the thread where the message is an answer in one. */
export async function showFound(view: ChatView, { dataset }: HTMLElement, openThread: OpenThread): Promise<void> {
  const { found, room = "", root } = dataset;
  view.dialog.close();
  // A room's main feed leaves thread answers out, so an answer is reached through the message it
  // belongs to. With found "15" and root "10" the room opens at 10, and the thread then at 15;
  // without a root the room opens at 15. If the room does not open, the thread is not tried.
  if (!(await view.open(room, Number(root || found)))) return;
  if (root) await openThread(Number(root), Number(found));
}

export type OpenThread = (rootId: number, messageId: number) => Promise<boolean>;

/** The search over messages: of one room or of all. */
export function showSearch(view: ChatView, wanted: Partial<SearchFilter>, openThread: OpenThread): void {
  const { chat } = view;
  let filter: SearchFilter = { q: "", roomId: "", type: "", authorId: "", dateFrom: "", dateTo: "", ...wanted };
  // Kept apart from the filter, because choosing all rooms empties `filter.roomId`, and the select
  // must still offer the way back to this room.
  const scope = filter.roomId;
  let people: readonly ChatActor[] = [];
  let authorQuery = "";
  let isChoosing = false;
  let items: ChatSearchReply["items"] = [];
  let cursor: string | null = null;
  let failure = "";
  let isBusy = false;
  // Number of the latest search. An answer that carries a lower one is dropped, since replies may
  // come in another order than they were asked for.
  let asked = 0;
  /** Set while something was changed that has not been asked for yet. */
  let timer: ReturnType<typeof setTimeout> | undefined;

  // A room alone is no search: with `roomId` "r" and `q` "  " this is still true, and nothing is
  // sent.
  const isEmpty = () => !Object.entries(filter).some(([name, value]) => name !== "roomId" && value.trim());

  async function search(isMore = false): Promise<void> {
    // Counted before the check for an empty filter, so that an answer still on its way cannot
    // refill a list that was just cleared.
    const own = ++asked;
    timer = undefined;
    if (isEmpty()) {
      [items, cursor, isBusy, failure] = [[], null, false, ""];
      return view.dialog.repaint();
    }
    isBusy = true;
    view.dialog.repaint();
    const query = new URLSearchParams({ limit: "30", timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone });
    // The cursor joins only when the next page is asked for; a changed filter starts from the
    // first page. Blank values are left out of the query.
    for (const [name, value] of Object.entries({ ...filter, ...(isMore && cursor && { cursor }) }))
      if (value.trim()) query.set(name, value.trim());
    try {
      const reply = await chat.request<ChatSearchReply>(`/search?${query}`);
      if (own !== asked) return;
      items = isMore ? [...items, ...reply.items] : reply.items;
      [cursor, failure] = [reply.nextCursor, ""];
    } catch (error) {
      // A late failure is dropped like a late answer, or it would cover the results of a newer
      // search.
      if (own !== asked) return;
      failure = errorMessage(error);
    }
    isBusy = false;
    view.dialog.repaint();
  }

  function change(next: Partial<SearchFilter>, pause = 0): void {
    filter = { ...filter, ...next };
    // Each change restarts the wait. Three letters typed 100 ms apart lead to one request, 300 ms
    // after the last; selects and dates pass no pause and ask at once.
    clearTimeout(timer);
    timer = setTimeout(search, pause);
    view.dialog.repaint();
  }

  function authorsHtml(): Html {
    const found = people.filter(({ name, role = "" }) => fitsText(authorQuery, name, role));
    return html`<div class="menu tq-authors" role="listbox" data-explore-author-options><button class="menu-item" type="button" role="option" data-key="all" data-author="">Все участники</button>${found.map(
      (person) =>
        html`<button class="menu-item" type="button" role="option" data-key="${person.id}" data-author="${person.id}">${personHtml(person)}</button>`,
    )}${!found.length && html`<p class="note">Подходящих авторов нет.</p>`}</div>`;
  }

  function choose(authorId: string): void {
    isChoosing = false;
    // The entry for all participants has an empty id, which matches nobody, so the query becomes
    // empty as well.
    authorQuery = people.find(({ id }) => id === authorId)?.name ?? "";
    const field = dialog.querySelector<HTMLInputElement>("[data-explore-author-query]");
    if (field) field.value = authorQuery;
    change({ authorId });
  }

  /** The open list covers the fields under it. */
  function leaveAuthors({ target }: Event): void {
    // Presses and focus inside the author field, its list included, leave the list open; otherwise
    // it would close before a click on a name could count.
    if (!isChoosing || (target instanceof Element && target.closest(".tq-author-field"))) return;
    isChoosing = false;
    view.dialog.repaint();
  }

  // The order of the checks matters. A failure covers hits that are still held, held hits stay
  // visible while a new search runs, and "nothing found" is left for a finished search with a
  // filter.
  function resultHtml(): Html {
    if (failure)
      return html`<p class="tone-bad" role="alert">${failure}</p><button class="btn btn-sm" type="button" data-act="search-retry">Повторить</button>`;
    if (items.length)
      return html`${items.map((message) => foundHtml(message, message.roomTitle))}${
        cursor &&
        html`<button class="btn btn-sm" type="button" data-search-more${isBusy && html` disabled`}>Показать ещё</button>`
      }`;
    if (isBusy) return html`<p class="note">Ищу…</p>`;
    if (isEmpty()) return html`<p class="note">Введи слово или выбери фильтр.</p>`;
    return emptyHtml({ icon: "search", title: "Ничего не найдено" });
  }

  /** The conversation that it leads to has a way back to the hits, as they were left. */
  async function openHit(id: string, hit: HTMLElement): Promise<void> {
    // Read before `showFound`, which closes the dialog that holds the list.
    const top = hit.parentElement?.scrollTop ?? 0;
    // Awaited only at the end: the call runs as far as its first wait, so `view.open` has already
    // been called when `view.stay()` is asked, and the way back is in place before the room has
    // finished loading.
    const opening = showFound(view, hit, openThread);
    const stay = view.stay();
    if (stay) stay.toHits = () => showHits(id, top);
    await opening;
  }

  // Shows the dialog anew from the kept state, then restores the scroll position and the focus. A
  // `timer` that is still set means that closing cancelled a planned search, so it is made now.
  function showHits(id: string, top: number): void {
    dialog = show();
    const hit = dialog.querySelector<HTMLElement>(`[data-found="${id}"]`);
    if (hit?.parentElement) hit.parentElement.scrollTop = top;
    hit?.focus();
    if (timer) void search();
  }

  function show(): HTMLDialogElement {
    // One controller for each showing, so that the listeners of a closed dialog go with it and a
    // reopened one gets its own.
    const ending = new AbortController();
    const element = view.dialog.show({
      title: "Поиск сообщений",
      isWide: true,
      closed() {
        // Cancels the wait but leaves `timer` set, which is how `showHits` learns that the last
        // change was never asked for.
        clearTimeout(timer);
        ending.abort();
      },
      content:
        () => html`<label class="tq-search">${icon("search")}<input class="input" type="search" placeholder="Текст сообщения" aria-label="Текст сообщения" value="${filter.q}" data-search-text></label>
        <div class="tq-search-filters">
          ${scope && html`<label class="field"><span class="field-label">Где</span><select class="input" data-search-field="roomId"><option value="${scope}">В этой переписке</option><option value=""${!filter.roomId && html` selected`}>Во всех</option></select></label>`}
          <label class="field"><span class="field-label">Что</span><select class="input" data-search-field="type">${TYPES.map(
            ([value, label]) =>
              html`<option value="${value}"${value === filter.type && html` selected`}>${label}</option>`,
          )}</select></label>
          <div class="field tq-author-field"><label class="field-label" for="tqSearchAuthor">Автор</label><input class="input" id="tqSearchAuthor" type="search" autocomplete="off" role="combobox" aria-expanded="${String(isChoosing)}" placeholder="Все участники" value="${authorQuery}" data-explore-author-query>${isChoosing && authorsHtml()}</div>
          <label class="field"><span class="field-label">С даты</span><input class="input" type="date" data-date-filter value="${filter.dateFrom}" data-search-field="dateFrom"></label>
          <label class="field"><span class="field-label">По дату</span><input class="input" type="date" data-date-filter value="${filter.dateTo}" data-search-field="dateTo"></label>
        </div><div class="tq-found-list">${resultHtml()}</div>`,
      actions: {
        click: {
          author: choose,
          found: openHit,
          "search-more": () => search(true),
          act: (name) => name === "search-retry" && search(),
          "explore-author-query": () => {
            isChoosing = true;
            view.dialog.repaint();
          },
        },
        input: {
          "search-text": (_, { value }) => change({ q: value }, WAIT_MS),
          "explore-author-query": (_, { value }) => {
            [authorQuery, isChoosing] = [value, true];
            // Whoever types another name no longer looks for the one that was chosen.
            if (filter.authorId) change({ authorId: "" });
            else view.dialog.repaint();
          },
        },
        change: { "search-field": (name, { value }) => change({ [name]: value }) },
      },
    });
    // `pointerdown` notices a press on something that takes no focus, `focusin` a move by
    // keyboard.
    for (const type of ["pointerdown", "focusin"])
      element.addEventListener(type, leaveAuthors, { signal: ending.signal });
    return element;
  }

  let dialog = show();
  dialog.querySelector("input")?.focus();
  // The search does not wait for the names. Until they come, or if they fail to, the author list
  // has nobody to offer, while the other filters work.
  chat.people().then(
    (known) => {
      people = [chat.actor, ...known];
      view.dialog.repaint();
    },
    () => undefined,
  );
  // Opened with a filter already given, it asks at once; otherwise the hint to enter something
  // stays.
  if (!isEmpty()) void search();
}
