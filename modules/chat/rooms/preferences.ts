import type {
  ChatPreferenceBody,
  ChatPreferenceReply,
  ChatPreferencesReply,
  ChatRoomPreference,
} from "../../../contracts/chat";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, errorMessage } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import type { ChatParts } from "../service/chat";
import { ChatFailure } from "../service/requests";

const STORED = "tq:chat:preferences:v1:";
const ATTEMPTS = 4;
const FRESH_MS = 60_000;

type Choice = "pinned" | "muted";
type Choices = Partial<Record<Choice, boolean>>;

/** Of one room: what the server last said, what the person wants beside it, and the write that is on its way. */
interface Standing {
  server?: ChatRoomPreference;
  wanted: Choices;
  write?: ChatPreferenceBody;
  isBusy: boolean;
  /** The person has been told that it waits. */
  isTold: boolean;
}

interface Preferences {
  isPinned(roomId: string): boolean;
  /** Its messages raise no popup. */
  isMuted(roomId: string): boolean;
  /** Holds at once on this device, and soon on the server. */
  change(roomId: string, choices: Choices): void;
}

/** Which rooms are pinned and muted. A choice survives a reload, and one made on another device meanwhile. */
export function createPreferences(chat: ChatParts): Preferences {
  const { actor, request, news, signal, isReadOnly } = chat;
  const key = STORED + actor.id;
  const standings = new Map<string, Standing>();
  let readAt = 0;

  function standingOf(roomId: string): Standing {
    const known = standings.get(roomId) ?? { wanted: {}, isBusy: false, isTold: false };
    standings.set(roomId, known);
    return known;
  }

  const isWaiting = ({ write, wanted }: Standing) => write !== undefined || Object.keys(wanted).length > 0;

  function has(roomId: string, choice: Choice): boolean {
    const { wanted, server } = standings.get(roomId) ?? {};
    return wanted?.[choice] ?? server?.[choice] ?? false;
  }

  function store(): void {
    const kept = [...standings].map(([roomId, { server, wanted }]) => [roomId, { server, wanted }]);
    writeStoredJson(key, Object.fromEntries(kept));
    news.tell("personal");
  }

  function restore(): void {
    for (const [roomId, value] of Object.entries(asRecord(readStoredJson(key)))) {
      const { server, wanted } = asRecord(value);
      const { revision = 0, pinned = false, muted = false }: Partial<ChatRoomPreference> = asRecord(server);
      const choices: Choices = asRecord(wanted);
      Object.assign(standingOf(roomId), { server: { roomId, revision, pinned, muted }, wanted: choices });
    }
  }

  async function read(): Promise<void> {
    const before = new Map([...standings].map(([roomId, { server }]) => [roomId, server]));
    const { items } = await request<ChatPreferencesReply>("/preferences");
    readAt = Date.now();
    const read = new Map(items.map((item) => [item.roomId, item]));
    for (const roomId of new Set([...standings.keys(), ...read.keys()])) {
      const standing = standingOf(roomId);
      // The answer to a write that came meanwhile is newer than this one.
      if (standing.server === before.get(roomId)) standing.server = read.get(roomId);
    }
    store();
  }

  function writeOf({ server, wanted }: Standing): ChatPreferenceBody {
    const { revision = 0, pinned = false, muted = false } = server ?? {};
    return { pinned, muted, ...wanted, expectedRevision: revision, clientKey: newClientKey() };
  }

  /** An outdated write is made anew from what the server has now, at the next attempt. */
  async function send(roomId: string, standing: Standing): Promise<void> {
    standing.write ??= writeOf(standing);
    const { write } = standing;
    try {
      const path = `/rooms/${encodeURIComponent(roomId)}/preferences`;
      standing.server = (await request<ChatPreferenceReply>(path, write)).preference;
    } catch (error) {
      if (!(error instanceof ChatFailure) || error.isTemporary) throw error;
      standing.write = undefined;
      if (error.code === "state_conflict") return read();
      standing.wanted = {};
      throw error;
    }
    standing.write = undefined;
    // What was changed again meanwhile is still wanted.
    for (const choice of ["pinned", "muted"] as const)
      if (standing.wanted[choice] === write[choice]) delete standing.wanted[choice];
  }

  async function save(roomId: string): Promise<void> {
    const standing = standingOf(roomId);
    if (standing.isBusy || isReadOnly() || !chat.rooms.of(roomId)) return;
    standing.isBusy = true;
    try {
      for (let attempt = 0; attempt < ATTEMPTS && isWaiting(standing); attempt++) await send(roomId, standing);
      standing.isTold = false;
    } catch (error) {
      // One that was refused for good is not tried again, and no longer holds here either.
      const isKept = isWaiting(standing);
      const text = isKept
        ? "Настройки на этом устройстве · синхронизация повторится при подключении."
        : errorMessage(error);
      if (!signal.aborted && !(isKept && standing.isTold)) news.tell("said", roomId, text, true);
      standing.isTold = isKept;
    } finally {
      standing.isBusy = false;
      if (!signal.aborted) store();
    }
  }

  function synchronise(): void {
    for (const [roomId, standing] of standings) if (isWaiting(standing)) void save(roomId);
    if (Date.now() - readAt > FRESH_MS) {
      readAt = Date.now();
      read().catch(() => undefined);
    }
  }

  restore();
  news.on("synced", synchronise);

  return {
    isPinned: (roomId) => has(roomId, "pinned"),
    isMuted: (roomId) => has(roomId, "muted"),
    change(roomId, choices) {
      if (isReadOnly()) return;
      Object.assign(standingOf(roomId).wanted, choices);
      store();
      void save(roomId);
    },
  };
}
