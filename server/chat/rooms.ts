// The start of the chat, its rooms and people, and the poll that tells what happened since.
import type {
  ChatBootstrapReply,
  ChatCardsReply,
  ChatEventsReply,
  ChatPeopleReply,
  ChatRoomReply,
  ChatRoomsReply,
} from "../../contracts/chat";
import { principalOf } from "../../lib/domain/identity";
import { asText } from "../../lib/parse";
import type { RequestCall } from "../ground/call";
import { readText, readWhole } from "../ground/fields";
import { leaseOf } from "../ground/offline/leases";
import { profileOf } from "../ground/profile";
import { newId } from "../ground/records";
import { isManagement, noCity, ownCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { cardsToPick } from "./cards";
import { chatOf } from "./chat";
import { echo, type InRoom, inRoom, readTexts } from "./fields";
import { actorView, hasChat, knows, type Person, type Reader, readerOf, refuse } from "./people";
import { newRoom, type StoredRoom, tell } from "./records";
import { eventView, roomsOf, roomView } from "./views";

/**
 * Both the default and the highest number a client may ask for.
 */
const EVENTS_AT_ONCE = 100;
const MOST_MEMBERS = 200;

function account(call: RequestCall) {
  return { coldTextProtocol: 1, sessionPrincipal: principalOf(profileOf(call.world, call.account)) } as const;
}

/** Asked for unless the query says no. */
function wants(value: unknown): boolean {
  // Only the text "0" is a no, so a parameter that is left out keeps its part in the reply.
  return asText(value) !== "0";
}

function peopleOf({ me, people }: Reader, query = ""): Person[] {
  // Lower case by Russian rules on both sides makes the search ignore case. An empty query matches
  // everybody, since every string includes the empty one.
  const wanted = query.trim().toLocaleLowerCase("ru");
  const known = [...people.values()].filter((person) => knows(me, person));
  return known
    .filter(({ name }) => name.toLocaleLowerCase("ru").includes(wanted))
    .sort((a, b) => a.name.localeCompare(b.name, "ru"));
}

/**
 * Serves both the POST and the GET route. Its lastEventId is the length of the event list, which
 * equals the newest id because ids count from 1. A client can hand it to the events route as its
 * starting afterId.
 */
function bootstrap(call: RequestCall): ChatBootstrapReply & { ok: true } {
  const reader = readerOf(call);
  const { includeMembers, includePeople } = call.input;
  return {
    ok: true,
    actor: actorView(reader.me),
    rooms: roomsOf(reader).map((room) => roomView(reader, room, wants(includeMembers))),
    ...(wants(includePeople) && { people: peopleOf(reader).map(actorView) }),
    lastEventId: chatOf(call.world).events.length,
    ...account(call),
  };
}

/** Everybody's events share one numbering, so the cursor also moves past those that are not the person's. */
function eventsSince(call: RequestCall): ChatEventsReply & { ok: true } {
  const reader = readerOf(call);
  const { me } = reader;
  const { events } = chatOf(call.world);
  const after = readWhole(call.input.afterId || 0, "Событие", 0, Number.MAX_SAFE_INTEGER);
  // A missing, empty or zero limit becomes 100 before the range check.
  const limit = readWhole(call.input.limit || EVENTS_AT_ONCE, "Число записей", 1, EVENTS_AT_ONCE);
  // Holds the room objects themselves, so the filter below can test an event's room without
  // comparing ids. Events of rooms the person no longer has fall out here.
  const rooms = new Set(roomsOf(reader));
  // Skipping by position works only because an event's id is its place in the list: afterId 7
  // skips the ids 1 to 7. Events must therefore never be removed or reordered.
  const own = events
    .slice(after)
    .filter(({ room, onlyFor }) => rooms.has(room) && (onlyFor === undefined || onlyFor === me.id));
  const items = own.slice(0, limit);
  // Say there are 10 events, afterId is 4 and the person's own are 5, 7 and 9. With limit 2 they
  // get 5 and 7, and the cursor is 7. With limit 3 nothing is left, so the cursor goes to 10 and
  // event 10 is not searched again.
  const hasMore = own.length > limit;
  return {
    ok: true,
    actorId: me.id,
    roomIds: [...rooms].map(({ id }) => id),
    items: items.map((event) => eventView(reader, event)),
    nextCursor: hasMore ? (items.at(-1)?.id ?? after) : events.length,
    hasMore,
  };
}

function opened(found: InRoom): ChatRoomReply & { ok: true } {
  return { ...echo(found), id: found.room.id, room: roomView(found.reader, found.room, true) };
}

/**
 * The room must be in the map and its event recorded together: the event is how clients that poll
 * learn of the room, and tell also sets the room's lastEventId.
 */
function addRoom({ world, me }: Reader, fields: Parameters<typeof newRoom>[0]): StoredRoom {
  const chat = chatOf(world);
  const room = newRoom(fields);
  chat.rooms.set(room.id, room);
  tell(chat, { room, kind: "room", actorId: me.id });
  return room;
}

function findPeer(reader: Reader, id: unknown): Person {
  const peer = reader.people.get(asText(id));
  // A person who exists but whom the reader does not know gets the same 404 as an unknown id, so
  // the answer does not give them away.
  if (!peer || !knows(reader.me, peer)) throw refuse(404, "not_found", "Участник не найден");
  return peer;
}

export const roomRoutes = [
  write("POST /api/team-chat/bootstrap", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    unasked: true,
    apply: bootstrap,
  }),
  read("GET /api/team-chat/bootstrap", { who: hasChat, find: noCity, reply: bootstrap }),
  read("GET /api/team-chat/rooms", {
    who: hasChat,
    find: noCity,
    reply(call): ChatRoomsReply & { ok: true } {
      const reader = readerOf(call);
      return {
        ok: true,
        actor: actorView(reader.me),
        items: roomsOf(reader).map((room) => roomView(reader, room, wants(call.input.includeMembers))),
        offlineOperations: leaseOf(call, "personal"),
        offlineCurrent: null,
        ...account(call),
      };
    },
  }),
  read("GET /api/team-chat/rooms/:room", { who: hasChat, find: inRoom, reply: (_call, found) => opened(found) }),
  read("GET /api/team-chat/people", {
    who: hasChat,
    find: noCity,
    reply(call): ChatPeopleReply & { ok: true } {
      const reader = readerOf(call);
      return { ok: true, actorId: reader.me.id, items: peopleOf(reader, asText(call.input.q)).map(actorView) };
    },
  }),
  read("GET /api/team-chat/cards", {
    who: hasChat,
    find: noCity,
    reply(call): ChatCardsReply & { ok: true } {
      const reader = readerOf(call);
      // A photographer has none: their cabinet opens no card.
      const city = isManagement(call.account) ? ownCity(call, call.input.city) : undefined;
      // Without a city no cards are looked up, and the reply is an empty list, not an error.
      const items = city ? cardsToPick(reader, city, asText(call.input.type), asText(call.input.q)) : [];
      return { ok: true, actorId: reader.me.id, items };
    },
  }),
  read("GET /api/team-chat/events", { who: hasChat, find: noCity, reply: eventsSince }),
  write("POST /api/team-chat/groups", {
    who: hasChat,
    find: noCity,
    offline: {
      name: "chat.room.create",
      entityKey: (_found, call) => `chat-groups:${readerOf(call).me.id}`,
      baseline: null,
      conflictCode: "room_conflict",
    },
    apply(call) {
      const reader = readerOf(call);
      const title = readText(call.input.title, "Название", 100).trim();
      if (!title) throw refuse(400, "bad_request", "Укажи название группы");
      // The maker is taken out here and put first below, so they appear once. A list that names
      // only the maker becomes empty and is refused.
      const chosen = readTexts(call.input.memberIds, "Участники", MOST_MEMBERS).filter((id) => id !== reader.me.id);
      if (!chosen.length) throw refuse(400, "bad_request", "Выбери участников группы");
      // findPeer throws on the first id it cannot accept. As this comes before addRoom, one bad id
      // refuses the whole group and no room is left behind.
      const memberIds = [reader.me.id, ...chosen.map((id) => findPeer(reader, id).id)];
      const id = `group:${newId(call.world)}`;
      return opened({ city: null, reader, room: addRoom(reader, { id, kind: "group", title, memberIds }) });
    },
  }),
  // The pair itself is the key: a repeat answers the same room.
  write("POST /api/team-chat/direct", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const reader = readerOf(call);
      const { me, world } = reader;
      const peerId = asText(call.input.peerId);
      const { rooms } = chatOf(world);
      // The order of the two members does not matter. The last condition is needed because with
      // the person's own id as peer both tests would ask the same thing, and any of their direct
      // rooms would match.
      const isTheirs = ({ kind, memberIds }: StoredRoom) =>
        kind === "dm" && memberIds.includes(me.id) && memberIds.includes(peerId) && peerId !== me.id;
      const known = [...rooms.values()].find(isTheirs);
      // The peer is checked only when a room has to be made. A room that already exists is opened
      // without that check.
      const memberIds = known ? known.memberIds : [me.id, findPeer(reader, peerId).id];
      const room = known ?? addRoom(reader, { id: `dm:${newId(world)}`, kind: "dm", title: "", memberIds });
      // Done for a known room too, and a set makes repeats harmless. Only the caller is added, so
      // a still empty room does not show up for the other person.
      room.openedBy.add(me.id);
      return opened({ city: null, reader, room });
    },
  }),
];
