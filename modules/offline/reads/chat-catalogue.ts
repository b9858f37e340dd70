// Chat history is kept only under the server's latest list of rooms: whoever leaves a room loses its pages here too, and
// what was taken back or changed in a room takes all pages of that room with it, whichever of them had it.
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { isPrincipal } from "../../../lib/domain/identity";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { isCatalogueRead } from "./address";
import type { Stores } from "./database";
import type { Owner } from "./owner";
import { type ReadPolicyMatch, ROOM_ID } from "./policy";
import type { SavedChatCatalog, SavedRead } from "./records";
import { areRows, isText } from "./shapes";
import { readTime, validTime } from "./time";

const MAX_ROOMS = 1500;
const IS_ROOM_ID = new RegExp(`^${ROOM_ID}$`);
const CHAT_ACTOR = /^(e:[\w.:-]{1,80}|t:[1-9]\d*|a:[0-9a-f]{32})$/;

type ChatFields = Pick<SavedRead, "chatHistory" | "chatRoomId" | "chatCatalogVersion">;

export function chatFieldsOf({ path, params }: ReadPolicyMatch, catalogue: SavedChatCatalog | undefined): ChatFields {
  if (path !== "/api/team-chat/search" && !path.startsWith("/api/team-chat/rooms/")) return {};
  const chatRoomId = decodeURIComponent(path).split("/")[4] ?? params.get("roomId") ?? "";
  return { chatHistory: true, chatRoomId, chatCatalogVersion: catalogue?.version };
}

/** A search over all rooms lasts only as long as the very list under which it was made. */
export function isUnderCatalogue(row: ChatFields, catalogue: SavedChatCatalog | undefined, scope: string): boolean {
  if (!row.chatHistory) return true;
  if (catalogue?.scope !== scope || !validTime(catalogue.savedAt)) return false;
  return row.chatRoomId ? catalogue.roomIds.includes(row.chatRoomId) : row.chatCatalogVersion === catalogue.version;
}

export function sessionPrincipalOf(principal: string): string {
  return principal.replace(/\|emp:.*$/, "");
}

interface CatalogueRead {
  owner: Owner;
  path: string;
  payload: unknown;
  startedAt: number;
}

/** A malformed list counts as no rooms at all: membership is never guessed. */
function nextCatalogue({ owner, path, payload, startedAt }: CatalogueRead, old: SavedChatCatalog | undefined) {
  const reply = asRecord(payload);
  const list = path.endsWith("/bootstrap") ? reply.rooms : reply.items;
  const isValid = areRows(list, ({ id }) => isText(id) && IS_ROOM_ID.test(id)) && list.length <= MAX_ROOMS;
  const rooms = (isValid ? list : []).map((room) => ({
    id: asText(room.id),
    title: (asText(room.title) || "Переписка").slice(0, 300),
    kind: asText(room.kind).slice(0, 30),
    city: asText(room.city).slice(0, 80),
  }));
  const actorId = CHAT_ACTOR.exec(asText(asRecord(reply.actor).id))?.[0] ?? "";
  const sessionPrincipal = sessionPrincipalOf(owner.actor);
  const isCold =
    reply.coldTextProtocol === 1 && reply.sessionPrincipal === sessionPrincipal && isPrincipal(sessionPrincipal);
  const roomIds = [...new Set(rooms.map(({ id }) => id))].sort();
  // A server that does not count the changes of texts has only the room's last event to go by.
  const texts = Object.fromEntries(
    (isValid ? list : []).map(({ id, textChanges, lastEventId }) => [id, asNumber(textChanges ?? lastEventId)]),
  );
  const isSame = old?.actorId === actorId && isCanonicallyEqual([old.roomIds, old.texts], [roomIds, texts]);
  const catalogue: SavedChatCatalog = {
    id: "chatCatalog",
    scope: owner.scope,
    version: (old?.version ?? 0) + (isSame ? 0 : 1),
    startedAt,
    acceptedAt: readTime(),
    savedAt: Date.now(),
    roomIds,
    texts,
    actorId,
    coldTextProtocol: isCold ? 1 : 0,
    sessionPrincipal,
    coldRooms: actorId && isCold ? rooms : [],
  };
  const removed =
    !isValid ||
    Boolean(old?.roomIds.some((id) => !catalogue.roomIds.includes(id))) ||
    (Boolean(old?.actorId) && old?.actorId !== actorId) ||
    (old?.coldTextProtocol === 1 && !isCold);
  const isOtherReader = removed && (old?.actorId !== actorId || old.coldTextProtocol > catalogue.coldTextProtocol);
  return { catalogue, removed, isOtherReader };
}

/** Writes the new list and deletes what it no longer covers. Answers whether anything was taken from the person. */
export async function acceptChatCatalog(stores: Stores, read: CatalogueRead, old: SavedChatCatalog | undefined) {
  const { catalogue, removed, isOtherReader } = nextCatalogue(read, old);
  stores.putRecord(catalogue);
  for (const row of await stores.rowsUnder(`${read.owner.scope}|/api/team-chat/`)) {
    const { chatRoomId = "" } = row;
    const isLost = row.chatHistory
      ? isOtherReader ||
        !catalogue.roomIds.includes(chatRoomId) ||
        catalogue.texts[chatRoomId] !== old?.texts?.[chatRoomId]
      : (removed || catalogue.version !== old?.version) && isCatalogueRead(row.path);
    if (isLost) stores.deleteRow(row.id);
  }
  return removed;
}
