import type { ChatActor, ChatRoom, ChatWorkspace } from "../../../contracts/chat";
import { matcherFor } from "../../../lib/domain/find-text";

/** All rooms, one of the fixed selections, or the id of an own folder. */
type Folder = "" | "dm" | "pinned" | "teams" | "archive" | (string & {});

export interface RoomFilter {
  query: string;
  folder: Folder;
}

export interface RoomMarks {
  workspace: Pick<ChatWorkspace, "folders" | "archivedRoomIds">;
  isPinned(roomId: string): boolean;
}

export function fitsText(query: string, ...texts: readonly string[]): boolean {
  return matcherFor(query)(...texts);
}

function isInFolder({ id, kind, system }: ChatRoom, folder: Folder, { workspace, isPinned }: RoomMarks): boolean {
  if (folder === "dm") return kind === "dm";
  if (folder === "pinned") return isPinned(id);
  if (folder === "teams") return system || ["staff", "team", "management"].includes(kind);
  return !folder || workspace.folders.some((own) => own.id === folder && own.roomIds.includes(id));
}

/** An archived room shows in the archive, and elsewhere only to who looks for it. */
function isShown(room: ChatRoom, { query, folder }: RoomFilter, marks: RoomMarks): boolean {
  const isArchived = marks.workspace.archivedRoomIds.includes(room.id);
  if (!fitsText(query, room.title) && !room.members.some(({ name }) => fitsText(query, name))) return false;
  if (folder === "archive") return isArchived;
  return (!isArchived || query.trim() !== "") && isInFolder(room, folder, marks);
}

/** A conversation that was just started has no message yet. The system's empty rooms have never had one. */
function timeOf({ lastMessage, system }: ChatRoom): number {
  if (!lastMessage) return system ? 0 : Number.MAX_SAFE_INTEGER;
  return Date.parse(lastMessage.createdAt) || 0;
}

/** Pinned first, then the newest. */
export function arrangeRooms(rooms: readonly ChatRoom[], filter: RoomFilter, marks: RoomMarks): ChatRoom[] {
  const rank = ({ id }: ChatRoom) => Number(marks.isPinned(id));
  return rooms
    .filter((room) => isShown(room, filter, marks))
    .sort((one, other) => rank(other) - rank(one) || timeOf(other) - timeOf(one));
}

/** Who is looked for and has no direct room in the list yet. */
export function strangers(people: readonly ChatActor[], query: string, rooms: readonly ChatRoom[]): ChatActor[] {
  const known = new Set(rooms.map(({ peer }) => peer?.id));
  return people.filter(({ id, name }) => !known.has(id) && fitsText(query, name));
}
