import type { Host } from "../../../contracts/host";
import { CHAT_LINK_KEYS, type ChatMessageAddress, parseChatAddress, pushActorOf } from "../../../lib/domain/chat-link";
import { errorMessage } from "../../../lib/parse";
import type { ChatSurface } from "../service/surface";
import { openChatPage } from "./page";

interface ChatLink extends ChatMessageAddress {
  /** The push was for this person alone. */
  expectedActorId?: string;
}

/** Throws, with a text for the person, when the address does not name a message as it should. */
export function linkOf(query: URLSearchParams): ChatLink {
  const address = parseChatAddress(query);
  if (!address) throw new Error("Не удалось определить исходное сообщение");
  const expectedActorId = pushActorOf(query);
  if (expectedActorId === undefined) throw new Error("Некорректное уведомление чата");
  return { ...address, ...(expectedActorId && { expectedActorId }) };
}

/** The page's address may name a message. It is opened once, whether that works or not. */
export function createLaunch(host: Host, surface: ChatSurface) {
  let isBusy = false;

  function forgetLink(search: string): void {
    if (location.search !== search) return;
    const url = new URL(location.href);
    for (const key of CHAT_LINK_KEYS) url.searchParams.delete(key);
    history.replaceState(history.state, "", url);
  }

  return async function openLinkOfPage(): Promise<void> {
    const { search } = location;
    const query = new URLSearchParams(search);
    const { chat } = surface.service;
    if (isBusy || !chat || !(query.has("chatRoom") || query.has("chatMessage"))) return;
    isBusy = true;
    try {
      const link = linkOf(query);
      const isForOther = link.expectedActorId !== undefined && link.expectedActorId !== chat.actor.id;
      if (isForOther) throw new Error("Сообщение недоступно");
      if (!(await openChatPage(host, surface))) return;
      if (!(await surface.open(link))) throw new Error("Сообщение недоступно");
    } catch (error) {
      if (!chat.signal.aborted) host.toast(errorMessage(error, "Сообщение недоступно"), "error");
    } finally {
      forgetLink(search);
      isBusy = false;
    }
  };
}
