import type { ChatActor, ChatRoom, ChatRoomReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { ROLE_LABELS } from "../../../lib/domain/account-roles";
import { formatNumber } from "../../../lib/domain/money";
import { actorHtml } from "../view/avatar";
import type { ChatView } from "../view/context";
import { fitsText } from "./filter";

/** Nobody looks through a whole network, and drawing it would hold up the first letter. */
const MOST_SHOWN = 60;

let newestRequest = 0;

/** Without a network, or the server's own address for it, a room that is there already still opens. */
function heldRoom({ chat }: ChatView, peerId: string): ChatRoom | undefined {
  return chat.rooms.all.find(
    ({ kind, peer, members }) => kind === "dm" && [peer, ...members].some((person) => person?.id === peerId),
  );
}

/**
 * Opens the one room of the two, and makes it where there is none. Whoever has gone on to another room or dialog meanwhile
 * stays there, and of two presses the later counts.
 */
export async function openDirect(view: ChatView, peerId: string): Promise<boolean> {
  const { chat, signal } = view;
  if (peerId === chat.actor.id || chat.isReadOnly()) return false;
  const [request, stay, isSameDialog] = [++newestRequest, view.stay(), view.dialog.capture()];
  const { room } = await chat.request<ChatRoomReply>("/direct", { peerId }).catch((error: unknown) => {
    const room = heldRoom(view, peerId);
    if (!room) throw error;
    return { room };
  });
  if (signal.aborted) return false;
  chat.rooms.put(room);
  return request === newestRequest && view.stay() === stay && isSameDialog() && beginWriting(view, room.id);
}

/** Whoever has just chosen to whom they write goes on typing there. */
export function beginWriting(view: ChatView, roomId: string): Promise<boolean> {
  view.dialog.close();
  const opening = view.open(roomId);
  view.place("composer").querySelector("textarea")?.focus();
  return opening;
}

function roleHtml({ role, cityTitle }: ChatActor): Html | false {
  if (!role) return false;
  return html`<span class="note"><span>${ROLE_LABELS[role]}</span>${cityTitle && html` · <span>${cityTitle}</span>`}</span>`;
}

export function personHtml(person: ChatActor): Html {
  return html`${actorHtml(person)}<span class="tq-person"><b>${typed(person.name)}</b>${roleHtml(person)}</span>`;
}

/** Those whom a search leaves to choose from. */
export function foundPeopleHtml(
  people: readonly ChatActor[],
  query: string,
  rowHtml: (person: ChatActor) => Html,
): Html {
  const found = people.filter(({ name, cityTitle = "" }) => fitsText(query, name, cityTitle));
  const left = found.length - MOST_SHOWN;
  if (!found.length) return html`<p class="note">Ничего не найдено</p>`;
  return html`${found.slice(0, MOST_SHOWN).map(rowHtml)}${left > 0 && html`<p class="note" data-key="left">${`Ещё ${formatNumber(left)}: набери имя или город`}</p>`}`;
}
