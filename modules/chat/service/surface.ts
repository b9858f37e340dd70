import type { Host } from "../../../contracts/host";
import { isNarrowScreen } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createDock } from "../outside/dock";
import { createLaunch } from "../outside/launch";
import { startPopups } from "../outside/popups";
import type { ChatView } from "../view/context";
import type { Attention } from "./chat";
import { type ChatService, createChatService } from "./service";

export interface ChatTarget {
  roomId: string;
  /** The message to stand in sight; without it the room opens where it was left. */
  messageId?: number;
}

/** There is one chat in the page. The chats page, the cabinet's tab and the dock take turns in showing it. */
export interface ChatSurface {
  readonly service: ChatService;
  /** The element that shows the chat now. */
  readonly place: HTMLElement | undefined;
  /** Takes the chat over from wherever it stands. What is typed, playing or open in it goes along. */
  show(place: HTMLElement, options?: { isDocked?: boolean }): void;
  /** The place is itself about to be moved within the page, and then has been. */
  moving(): void;
  moved(): void;
  /** Takes the chat off the screen, unless another place has taken it over. */
  hide(place: HTMLElement): void;
  /** Answers whether the message or room is on screen. The chat has to be shown. */
  open(target: ChatTarget): Promise<boolean>;
  /** What was opened out of the chat stands over it. */
  giveWay(): void;
  /** Brings the chat up over whatever is on screen, and opens the message. */
  reveal(target: ChatTarget): Promise<boolean>;
}

export function createSurface(host: Host): ChatSurface {
  const root = document.createElement("div");
  root.className = "tq-chat";
  let place: HTMLElement | undefined;
  let view: ChatView | undefined;
  let opening: Promise<ChatView | undefined> | undefined;
  let announced: object | undefined;

  function attention(): Attention {
    if (document.hidden) return "away";
    return view && root.isConnected ? "chat" : "page";
  }

  /** In the chat's own place while there is no chat to show. */
  function paintStatus(failure = service.failure): void {
    // An open conversation covers a phone's screen, and there is none.
    root.dataset.pane = "rooms";
    const actions = html`<div class="toolbar">
      <button class="btn" type="button" data-chat-retry>Повторить</button>
      <button class="btn" type="button" data-chat-cold>Чаты без связи</button>
    </div>`;
    const status = failure
      ? emptyHtml({ icon: "cloud-off", title: "Чаты не открылись", text: failure, action: actions })
      : emptyHtml({ icon: "messages-square", title: "Подключение…" });
    paint(root, html`<div class="tq-status" role="status">${status}</div>`);
  }

  async function openView(): Promise<ChatView | undefined> {
    const { chat } = service;
    if (!chat) {
      paintStatus();
      return undefined;
    }
    if (!root.hasChildNodes()) paintStatus();
    const opened = await globals.openChatView(chat, root);
    if (!opened || chat.signal.aborted || !place) {
      opened?.close();
      // Its files could not be had.
      if (!opened) paintStatus("Не удалось открыть чаты");
      return undefined;
    }
    view = opened;
    return opened;
  }

  function closeView(): void {
    view?.close();
    view = undefined;
    opening = undefined;
  }

  /** Makes the view fit who is signed in and whether the chat is shown at all. */
  function renew(): Promise<ChatView | undefined> {
    if (view?.signal.aborted || !place) closeView();
    if (!place) return Promise.resolve(undefined);
    opening ??= openView().finally(() => {
      if (!view) opening = undefined;
    });
    return opening;
  }

  function changed(): void {
    void renew();
    const { chat } = service;
    if (chat && chat !== announced) {
      announced = chat;
      const shown = { roomInSight, reveal, stay: () => view?.stay() };
      startPopups(chat, shown);
      chat.push.answer(shown);
      void openLinkOfPage();
    }
    dock.sync();
  }

  function roomInSight(): string | undefined {
    return view?.isInSight() && root.dataset.pane === "conversation" ? view.stay()?.roomId : undefined;
  }

  async function open({ roomId, messageId }: ChatTarget): Promise<boolean> {
    const shown = await renew();
    return (await shown?.open(roomId, messageId)) ?? false;
  }

  async function reveal(target: ChatTarget): Promise<boolean> {
    return (await dock.open()) && open(target);
  }

  const service = createChatService(host, attention, changed);

  async function writeOffline(): Promise<void> {
    if (!(await globals.openChatOffline?.()))
      host.toast("Нет сохранённых переписок. Сначала откройте чаты с интернетом", "warn");
  }

  function retry(): void {
    service.retry();
    void renew();
  }

  bindActions(host, root, { click: { "chat-retry": retry, "chat-cold": writeOffline } });

  const surface: ChatSurface = {
    service,
    get place() {
      return place;
    },
    show(next, { isDocked = false } = {}) {
      if (root.parentElement !== next) view?.moving();
      place = next;
      root.toggleAttribute("data-docked", isDocked);
      if (root.parentElement !== next) {
        next.append(root);
        view?.moved();
      }
      service.sync();
      void renew();
      dock.sync();
    },
    moving: () => view?.moving(),
    moved: () => view?.moved(),
    hide(from) {
      if (place !== from) return;
      place = undefined;
      closeView();
      // The dock's conversation is there again when it opens, or on the page. A phone's page begins with the list.
      if (!root.hasAttribute("data-docked") && isNarrowScreen()) root.dataset.pane = "rooms";
      root.remove();
      dock.sync();
    },
    open,
    giveWay: () => dock.giveWay(),
    reveal,
  };
  const dock = createDock(host, surface);
  const openLinkOfPage = createLaunch(host, surface);
  // A link within the open page changes no more than the address.
  for (const type of ["popstate", "hashchange"])
    addEventListener(type, () => void openLinkOfPage(), { signal: host.signal });
  return surface;
}
