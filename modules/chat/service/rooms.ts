import type { ChatActor, ChatRoom } from "../../../contracts/chat";
import type { NewsDesk } from "./news";
import { completeRoom } from "./records";

export interface Rooms {
  readonly all: readonly ChatRoom[];
  of(roomId: string): ChatRoom | undefined;
  /** Others' unread messages in all rooms: what every badge shows. */
  unread(): number;
  /** The server's whole list. Rooms that it lacks are gone, but for those `opened` while it was on its way. */
  replace(rooms: readonly ChatRoom[], opened?: readonly ChatRoom[]): void;
  /** One room, as a command's answer brings it. */
  put(room: ChatRoom): void;
  /** Drops every room that is not named. */
  keepOnly(roomIds: readonly string[]): void;
  remove(roomId: string): void;
  /** To be called before a question: names the rooms that were opened since, of which the answer may know nothing. */
  watchOpened(): () => readonly ChatRoom[];
  /** Everybody whom the list names, each once. */
  people(): readonly ChatActor[];
  /** A member or an author whom the list knows. */
  person(actorId: string): ChatActor | undefined;
}

/** A late answer never undoes a newer title or member list, and members stay known while the room is the same. */
function mergeRoom(held: ChatRoom | undefined, incoming: ChatRoom): ChatRoom {
  if (!held) return incoming;
  if (held.revision > incoming.revision) return held;
  const hasSameCount = !incoming.memberCount || held.memberCount === incoming.memberCount;
  const isSame = held.revision === incoming.revision && hasSameCount;
  const members = incoming.members.length ? incoming.members : isSame ? held.members : [];
  return { ...held, ...incoming, members, memberCount: incoming.memberCount || members.length };
}

export function createRooms(news: NewsDesk): Rooms {
  let rooms: readonly ChatRoom[] = [];
  const of = (roomId: string) => rooms.find(({ id }) => id === roomId);

  function people(): ChatActor[] {
    const named = rooms.flatMap(({ members, peer, lastMessage }) => [...members, peer, lastMessage?.author]);
    return [...new Map(named.flatMap((actor) => (actor ? [[actor.id, actor] as const] : []))).values()];
  }

  function set(next: readonly ChatRoom[]): void {
    const gone = rooms.filter(({ id }) => !next.some((room) => room.id === id));
    rooms = next;
    for (const { id, title } of gone) news.tell("roomGone", id, title);
    news.tell("rooms");
  }

  return {
    get all() {
      return rooms;
    },
    of,
    unread: () => rooms.reduce((sum, { unreadCount }) => sum + unreadCount, 0),
    replace(listed, opened = []) {
      const next = listed.map(completeRoom);
      const unlisted = opened.filter((room) => !next.some(({ id }) => id === room.id));
      set([...next.map((room) => mergeRoom(of(room.id), room)), ...unlisted]);
    },
    put: (room) => set([...rooms.filter(({ id }) => id !== room.id), mergeRoom(of(room.id), completeRoom(room))]),
    keepOnly(roomIds) {
      const kept = rooms.filter(({ id }) => roomIds.includes(id));
      if (kept.length !== rooms.length) set(kept);
    },
    remove: (roomId) => set(rooms.filter(({ id }) => id !== roomId)),
    watchOpened() {
      const known = new Set(rooms.map(({ id }) => id));
      return () => rooms.filter(({ id }) => !known.has(id));
    },
    people,
    person: (actorId) => people().find(({ id }) => id === actorId),
  };
}
