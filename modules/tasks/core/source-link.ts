import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { parseChatAddress } from "../../../lib/domain/chat-link";

const LAST_LINE = /(?:^|\n)Источник: (https?:\/\/[^\s<>]+)\s*$/;

/** The chat message that a task was made from, or nothing. Only an exact message link of this site counts. */
export function sourceAddress(descr: string): string | undefined {
  const [, address = ""] = LAST_LINE.exec(descr) ?? [];
  if (!URL.canParse(address)) return undefined;
  const { origin, pathname, username, password, hash, searchParams, href } = new URL(address);
  const isOwnPage = origin === location.origin && pathname === "/" && !username && !password && hash === "#chats";
  const isMessage = [...searchParams].length === 2 && parseChatAddress(searchParams) !== undefined;
  return isOwnPage && isMessage ? href : undefined;
}

export function sourceLinkHtml(descr: string): Html | undefined {
  const address = sourceAddress(descr);
  return address ? html`<p><a class="task-source" href="${address}">Исходное сообщение ↗</a></p>` : undefined;
}
