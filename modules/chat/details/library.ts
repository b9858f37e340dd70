/*
 * Shows the files and links of the room in view, one type at a time, as a tab of the details
 * panel. A single shelf holds the room, the type, the items loaded so far and where the next page
 * begins. Choosing a type, coming into sight or painting for another room puts a new shelf in its
 * place and loads the first page. Messages deleted meanwhile are taken out both of arriving pages
 * and, through the news, of the items already held.
 */
import type { ChatLibraryItem, ChatLibraryReply, ChatLibraryType } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { fileHtml } from "../reading/files";
import type { MessageTarget } from "../reading/messages";
import type { ChatView } from "../view/context";
import { roomTime } from "../view/words";
import type { DetailsPage } from "./panel";

const TYPES: readonly { value: ChatLibraryType; label: string; icon: string }[] = [
  { value: "photo", label: "Фото", icon: "image" },
  { value: "file", label: "Файлы", icon: "file-text" },
  { value: "audio", label: "Голосовые", icon: "mic" },
  { value: "link", label: "Ссылки", icon: "link" },
];

/**
 * Filled in place while it is current, and replaced as a whole by `open`. Its identity is what
 * tells `load` whether a reply still concerns the screen.
 */
interface Shelf {
  roomId: string;
  type: ChatLibraryType;
  items: readonly ChatLibraryItem[];
  /** 0 before the first page, null after the last. */
  next: number | null;
  isBusy: boolean;
  failure: string;
}

/**
 * The second half keeps items of the same message apart: attachment 7 of message 12 gives "12 7",
 * and a link uses its address instead. The key marks the element for `patch` and finds the photo
 * again in `showPhoto`.
 */
const keyOf = ({ messageId, attachment, url }: ChatLibraryItem) => `${messageId} ${attachment?.id ?? url}`;

/** Who puts a name before the host can make one site look like another. */
function linkHtml(url: string): Html {
  // An address that cannot be parsed gives null, so the protocol stays empty and is turned down
  // below together with schemes such as mailto.
  const { protocol = "", username = "", password = "" } = URL.parse(url) ?? {};
  if (!/^https?:$/.test(protocol) || username || password)
    return html`<span class="tq-file">${icon("link")}<span>Ссылка недоступна</span></span>`;
  return html`<a class="tq-file" href="${url}" target="_blank" rel="noopener noreferrer">${icon("link")}<span data-i18n-skip>${url}</span></a>`;
}

/** The files and links of a room, the newest first. */
export function createLibraryPage(view: ChatView, jump: (target: MessageTarget) => unknown): DetailsPage {
  const { chat, signal } = view;
  const panel = view.place("details");
  let shelf: Shelf = { roomId: "", type: "photo", items: [], next: 0, isBusy: false, failure: "" };

  function open(type: ChatLibraryType): void {
    shelf = { roomId: view.stay()?.roomId ?? "", type, items: [], next: 0, isBusy: false, failure: "" };
    void load();
  }

  async function load(): Promise<void> {
    // Held across the wait, because `shelf` may point to another room or type by the time the
    // reply comes.
    const own = shelf;
    // A failure leaves `next` as it was, so the retry button, which has the same action as the one
    // for more, asks for the same page again.
    if (!own.roomId || own.isBusy || own.next === null) return;
    Object.assign(own, { isBusy: true, failure: "" });
    view.repaint();
    try {
      // Before the first page `next` is 0, the spread adds nothing and `beforeId` is left out.
      // With `next` at 40 the query becomes type=photo&beforeId=40.
      const query = new URLSearchParams({ type: own.type, ...(own.next && { beforeId: String(own.next) }) });
      const path = `/rooms/${encodeURIComponent(own.roomId)}/library?${query}`;
      const reply = await chat.request<ChatLibraryReply>(path);
      // Deleted while the page was on its way.
      const items = reply.items.filter(({ messageId: id }) => !chat.deletions.isDeleted({ roomId: own.roomId, id }));
      Object.assign(own, { items: [...own.items, ...items], next: reply.nextBeforeId ?? null });
    } catch (error) {
      own.failure = errorMessage(error);
    }
    own.isBusy = false;
    // A reply for a replaced shelf is written to that old object and causes no repaint.
    if (own === shelf && !signal.aborted) view.repaint();
  }

  function sourceHtml({ messageId, threadRootId, author, createdAt }: ChatLibraryItem): Html {
    return html`<button class="tq-source note" type="button" data-library-source="${messageId}" data-root="${threadRootId}">${typed(author.name)} · <span>${roomTime(createdAt)}</span></button>`;
  }

  function itemHtml(item: ChatLibraryItem): Html {
    const { attachment, url = "" } = item;
    const key = keyOf(item);
    if (item.type === "photo" && attachment)
      return html`<button class="tq-shelf-photo" type="button" data-key="${key}" data-library-photo="${key}" aria-label="Открыть фото"><img src="${attachment.url}" alt="${attachment.name}" loading="lazy" decoding="async"></button>`;
    const content = attachment ? fileHtml(attachment) : linkHtml(url);
    return html`<div class="tq-shelf-item" data-key="${key}">${content}${sourceHtml(item)}</div>`;
  }

  // The room is called empty only after the last page. If a page held nothing but deleted messages
  // and `next` is still set, the button for more is shown instead.
  function endHtml({ isBusy, failure, next, items }: Shelf): Html | false {
    if (failure)
      return html`<p class="tone-bad" role="alert">${failure}</p><button class="btn btn-sm" type="button" data-act="library-more">Повторить</button>`;
    if (isBusy) return html`<p class="note">Загружаю…</p>`;
    if (!items.length && next === null) return emptyHtml({ icon: "folder", title: "Здесь пока пусто" });
    return (
      next !== null && html`<button class="btn btn-sm" type="button" data-act="library-more">Показать ещё</button>`
    );
  }

  function showPhoto(key: string): unknown {
    const photos = shelf.items.flatMap((item) => (item.attachment ? { key: keyOf(item), ...item.attachment } : []));
    const items = photos.map(({ url, name }) => ({ url, name }));
    // The gallery runs through the photos loaded so far. A key that is no longer among them gives
    // -1, which becomes 0, the first photo.
    const i = Math.max(
      0,
      photos.findIndex((photo) => photo.key === key),
    );
    return globals.showReceiptGallery({ items, i });
  }

  chat.news.on(
    "messages",
    (messages) => {
      const gone = new Set(messages.filter(({ deletedAt }) => deletedAt).map(({ id }) => id));
      const left = shelf.items.filter(({ messageId }) => !gone.has(messageId));
      // Equal lengths mean that nothing on the shelf was deleted, and the repaint is spared.
      if (left.length === shelf.items.length) return;
      shelf.items = left;
      view.repaint();
    },
    signal,
  );
  bindActions(
    chat.host,
    panel,
    {
      click: {
        "library-type": (type) => open(TYPES.find(({ value }) => value === type)?.value ?? "photo"),
        "library-photo": showPhoto,
        "library-source": (id, { dataset }) =>
          jump({ id: Number(id), threadRootId: Number(dataset.root) || undefined }),
        act: (name) => name === "library-more" && load(),
      },
    },
    signal,
  );

  return {
    tab: "library",
    label: "Файлы",
    // Starts again from the first page with the type last chosen, so files sent while the tab was
    // out of sight are included.
    shown: () => open(shelf.type),
    paint(host) {
      // `open` replaces the shelf before `load` asks for a repaint, so a paint that follows finds
      // the room matching and does not open again. The shelf is read only after this line, since
      // it may be a new one.
      if (shelf.roomId !== view.stay()?.roomId) open(shelf.type);
      const { type, items } = shelf;
      patch(
        host,
        html`${pillsHtml({ label: "Что показать", mark: "data-library-type", chosen: type, choices: TYPES })}
          <div class="tq-library" data-type="${type}">${items.map(itemHtml)}</div>${endHtml(shelf)}`,
      );
    },
  };
}
