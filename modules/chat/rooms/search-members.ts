import type { ChatRoomsReply } from "../../../contracts/chat";
import { errorMessage } from "../../../lib/parse";
import type { ChatView } from "../view/context";

const WAIT_MS = 250;
const FRESH_MS = 60_000;
const SHORTEST = 2;

interface MemberSearch {
  /** The search has changed. Two letters are enough to have the members of all rooms read. */
  typed(query: string): void;
  /** Why the members are not known; empty otherwise. */
  failure(): string;
}

/** Rooms are read without their members, who are only asked for once somebody looks for a name. */
export function createMemberSearch({ chat, signal }: ChatView, changed: () => void): MemberSearch {
  let timer: ReturnType<typeof setTimeout>;
  let loadedAt = 0;
  let isBusy = false;
  let failure = "";

  async function load(): Promise<void> {
    isBusy = true;
    const opened = chat.rooms.watchOpened();
    try {
      const reply = await chat.request<ChatRoomsReply>("/rooms?includeMembers=1");
      if (signal.aborted) return;
      if (reply.actor.id !== chat.actor.id) return chat.end();
      if (!Array.isArray(reply.items) || !reply.items.every(({ id, members }) => id && Array.isArray(members)))
        throw new Error("Сервер не подтвердил состав переписок. Повтори поиск.");
      chat.rooms.replace(reply.items, opened());
      [loadedAt, failure] = [Date.now(), ""];
    } catch (error) {
      failure = `Поиск участников не обновлён: ${errorMessage(error)}`;
    } finally {
      isBusy = false;
      if (!signal.aborted) changed();
    }
  }

  signal.addEventListener("abort", () => clearTimeout(timer));

  return {
    typed(query) {
      clearTimeout(timer);
      if (query.trim().length < SHORTEST) failure = "";
      else if (!isBusy && Date.now() - loadedAt > FRESH_MS) timer = setTimeout(load, WAIT_MS);
    },
    failure: () => failure,
  };
}
