import type {
  ChatActor,
  ChatBootstrapReply,
  ChatPeopleReply,
  ChatRoomReply,
  ChatRoomsReply,
} from "../../../contracts/chat";
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { asNumber } from "../../../lib/parse";
import { createDeletions, type Deletions } from "./deletions";
import { createFeeds, type Feeds } from "./feeds";
import { createNews, type NewsDesk } from "./news";
import { createPoll, type Poll } from "./poll";
import { type ChatFailure, type ChatRequest, createRequests, isLacking, ROOMS } from "./requests";
import { createRooms, type Rooms } from "./rooms";

const PEOPLE_FRESH_MS = 60_000;

/** What the person looks at: the chat itself, another screen, or another window. */
export type Attention = "chat" | "page" | "away";

/**
 * One person's chat, from the server's first answer to the end of their session. Whatever a part begins ends with
 * `signal`, so nothing of one account can reach the next.
 */
export interface ChatParts {
  readonly host: Host;
  readonly signal: AbortSignal;
  readonly actor: ChatActor;
  readonly request: ChatRequest;
  readonly news: NewsDesk;
  readonly rooms: Rooms;
  readonly feeds: Feeds;
  readonly deletions: Deletions;
  /** Observers read everything and write nothing. */
  isReadOnly(): boolean;
  /** Reads the list of rooms again, with its unread counts. Never rejects; false when it did not come. */
  refreshRooms(): Promise<boolean>;
  roomsReadAt(): number;
  /** Reads a room with its members, whom the list of rooms leaves out. */
  readRoom(roomId: string): Promise<void>;
  /** With whom a conversation can be started. Read at most once a minute; without a network those who are known. */
  people(): Promise<readonly ChatActor[]>;
  /** The session is over: another account, or no right to the chat. */
  end(): void;
}

export interface Chat extends ChatParts {
  readonly poll: Poll;
  attention(): Attention;
}

interface ChatSession {
  host: Host;
  /** Ended by the service, and by the chat itself when the server names another person. */
  life: AbortController;
  attention(): Attention;
  /** Whom the server named before in this session; empty at first. */
  actorId: string;
}

function roomOfPath(path: string, feeds: Feeds): string | undefined {
  const [, kind, id = ""] = /^\/(rooms|messages)\/([^/?]+)/.exec(path) ?? [];
  if (kind === "rooms") return decodeURIComponent(id);
  return feeds.find(Number(id))?.roomId;
}

/** Asks the server who is there and in which rooms. Rejects with a `ChatFailure`. */
export async function openChat({ host, life, attention, actorId }: ChatSession): Promise<Chat> {
  const { signal } = life;
  const news = createNews();
  const rooms = createRooms(news);
  const deletions = createDeletions();
  const isReadOnly = () => globalThis.TarkelObserverMode?.isReadOnly() ?? false;
  const end = () => life.abort();
  let actor: ChatActor | undefined;
  let roomsReadAt = 0;
  let refreshing: Promise<boolean> | undefined;
  let people: { items: readonly ChatActor[]; at: number } = { items: [], at: 0 };

  /** A refusal of one room takes that room; any other takes the chat. Of a room that is yet to be made it takes nothing. */
  function denied(path: string, { status, code }: ChatFailure): void {
    if (status === 403 && path === "/direct") return;
    const roomId = status === 403 ? roomOfPath(path, feeds) : undefined;
    if (roomId) {
      roomsReadAt = 0;
      rooms.remove(roomId);
    } else if (status === 401 || status === 403 || code === "actor_changed") {
      end();
    }
  }

  const request = createRequests({
    host,
    signal,
    isReadOnly,
    denied,
    clean: deletions.clean,
    actorId: () => actor?.id ?? "",
  });
  const person = (id: string) => people.items.find((known) => known.id === id) ?? rooms.person(id);
  const feeds = createFeeds({ request, news, actor: person });

  async function readRooms(): Promise<boolean> {
    const opened = rooms.watchOpened();
    try {
      const reply = await request<ChatRoomsReply>(ROOMS);
      if (reply.actor.id !== actor?.id) {
        end();
        return false;
      }
      roomsReadAt = Date.now();
      rooms.replace(reply.items, opened());
      return true;
    } catch {
      return false;
    }
  }

  function refreshRooms(): Promise<boolean> {
    refreshing ??= readRooms().finally(() => {
      refreshing = undefined;
    });
    return refreshing;
  }

  const query = "?includePeople=0&includeMembers=0";
  const reply = await request<ChatBootstrapReply>(`/bootstrap${query}`, isReadOnly() ? undefined : {});
  if (!reply.actor?.id) throw new Error("Не удалось определить аккаунт. Войди в систему заново.");
  if (actorId && reply.actor.id !== actorId)
    throw new Error("Аккаунт изменился. Обнови страницу CRM, чтобы подтвердить вход.");
  actor = reply.actor;
  roomsReadAt = Date.now();
  rooms.replace(reply.rooms ?? reply.items ?? []);
  // Its reply leases the commands for own edits, deletions and new groups.
  void refreshRooms();
  if (reply.coldTextProtocol === 1)
    warnOnFailure("[chat] the offline identity was not kept", () =>
      globalThis.TarkelPWA?.rememberActor(() => !signal.aborted),
    );

  const parts: ChatParts = {
    host,
    signal,
    actor,
    request,
    news,
    rooms,
    feeds,
    deletions,
    isReadOnly,
    refreshRooms,
    end,
    roomsReadAt: () => roomsReadAt,
    async readRoom(roomId) {
      const one = request<ChatRoomReply>(`/rooms/${encodeURIComponent(roomId)}`).then(({ room }) => room);
      const room = await one.catch(async (error: unknown) => {
        if (!isLacking(error)) throw error;
        const { items } = await request<ChatRoomsReply>("/rooms?includeMembers=1");
        return items.find(({ id }) => id === roomId);
      });
      // The page asks for them as long as it has none and no failure to show.
      if (!room?.members?.length) throw new Error("Сервер вернул неполный ответ.");
      rooms.put(room);
    },
    async people() {
      if (Date.now() - people.at <= PEOPLE_FRESH_MS) return people.items;
      try {
        const { items } = await request<ChatPeopleReply>("/people");
        people = { items, at: Date.now() };
      } catch (error) {
        const known = people.items.length ? people.items : rooms.people().filter(({ id }) => id !== actor?.id);
        if (!known.length) throw error;
        return known;
      }
      return people.items;
    },
  };
  const newest = Math.max(0, ...rooms.all.map(({ lastEventId }) => asNumber(lastEventId)));
  const start = asNumber(reply.lastEventId ?? reply.cursor, newest);
  return { ...parts, poll: createPoll(parts, start, attention), attention };
}
