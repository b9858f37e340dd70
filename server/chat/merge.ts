// Two cards of one photographer become one: so do the two people that the chat knew.
import type { World } from "../ground/world";
import { chatOf } from "./chat";
import { type ChatFile, personalOf, type StoredMessage, type StoredRoom } from "./records";

/**
 * The value already held under the new id wins: if both cards voted in a poll, the vote of the one
 * that stays is kept and the other is dropped.
 */
function renameIn<Value>(values: Map<string, Value>, from: string, to: string): void {
  const value = values.get(from);
  if (value !== undefined && !values.has(to)) values.set(to, value);
  values.delete(from);
}

function renameAmong(ids: Set<string>, from: string, to: string): void {
  if (ids.delete(from)) ids.add(to);
}

/** Each pair has one direct room, so the later of two goes into the earlier. */
function joinDirectRooms(rooms: Map<string, StoredRoom>): void {
  const byPair = new Map<string, StoredRoom>();
  for (const room of rooms.values()) {
    if (room.kind !== "dm") continue;
    // Sorted so that the order of members does not matter, on a copy so that memberIds stays as it
    // is.
    const pair = [...room.memberIds].sort().join(" ");
    const first = byPair.get(pair);
    if (!first) {
      byPair.set(pair, room);
      continue;
    }
    // Paging finds its bounds by ascending ids, so the joined list must be sorted again.
    first.messages = [...first.messages, ...room.messages].sort((a, b) => a.id - b.id);
    first.uploads.push(...room.uploads);
    rooms.delete(room.id);
  }
}

export function moveChatPerson(world: World, fromEmployee: string, toEmployee: string): void {
  const [from, to] = [`e:${fromEmployee}`, `e:${toEmployee}`];
  const renamed = (id: string) => (id === from ? to : id);
  const own = (file: ChatFile) => Object.assign(file, { ownerId: renamed(file.ownerId) });

  function moveMessage(message: StoredMessage): void {
    message.actorId = renamed(message.actorId);
    // A message may have mentioned both cards; the Set leaves one mention.
    message.mentions = [...new Set(message.mentions.map(renamed))];
    // Changes just the closing id of an employee reference. Merging 7 into 3 turns employee:x:7
    // into employee:x:3, while employee:x:17 stays, as a colon must precede the id.
    message.cards = message.cards.map((ref) =>
      ref.replace(new RegExp(`^(employee:.+):${fromEmployee}$`), `$1:${toEmployee}`),
    );
    if (message.forwarded) message.forwarded.actorId = renamed(message.forwarded.actorId);
    if (message.poll) renameIn(message.poll.votes, from, to);
    if (message.acknowledgedBy) renameAmong(message.acknowledgedBy, from, to);
    for (const people of message.reactions.values()) renameAmong(people, from, to);
    renameIn(message.readers, from, to);
    message.files.forEach(own);
  }

  const { rooms, events } = chatOf(world);
  for (const room of rooms.values()) {
    room.memberIds = [...new Set(room.memberIds.map(renamed))];
    renameAmong(room.openedBy, from, to);
    renameIn(room.marks, from, to);
    room.uploads.forEach(own);
    room.messages.forEach(moveMessage);
  }
  // Has to follow the renaming of members: until then two rooms with the same colleague still show
  // different pairs.
  joinDirectRooms(rooms);
  for (const event of events) {
    event.actorId = renamed(event.actorId);
    if (event.onlyFor) event.onlyFor = renamed(event.onlyFor);
  }
  const { people, scheduled } = personalOf(world);
  // As with votes, personal records already kept under the remaining id win.
  renameIn(people, from, to);
  for (const text of scheduled) text.actorId = renamed(text.actorId);
}
