import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asNumber, asRecord, asText, parseJson } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { type Draft, type DraftPlace, EMPTY_DRAFT, signatureOf } from "./draft";

/** What the device and the server last agreed on. */
interface Agreement {
  revision: number;
  /** The signature of the draft. */
  base: string;
  /** That of a draft whose arrival nobody has heard of yet. The server may hold it while this one has been sent. */
  underWay?: string;
}

interface DraftStore {
  /** Settles once what a killed browser has left in the database alone is here. An answer that is taken before it takes its place. */
  readonly restored: Promise<unknown>;
  of(place: DraftPlace): Draft;
  agreementOf(place: DraftPlace): Agreement;
  /** False when the device refused it; what is typed then lives only as long as this page. */
  put(place: DraftPlace, draft: Draft, agreement?: Agreement): boolean;
}

const PREFIX = "tarkel:team-chat:draft:v1:";
const SUFFIX = ":context:v1";
const EMPTY_SIGNATURE = signatureOf(EMPTY_DRAFT);

/** The drafts on this device. All tabs of a person share them, so there is no second copy in memory. */
export function createDraftStore({ actor, news, signal }: ChatParts): DraftStore {
  const prefix = `${PREFIX}${encodeURIComponent(actor.id)}:`;

  function keyOf({ roomId, threadRootId }: DraftPlace): string {
    return `${prefix}${encodeURIComponent(roomId)}${threadRootId ? `:${threadRootId}` : ""}${SUFFIX}`;
  }

  function placeOf(key: string): DraftPlace {
    const [roomId = "", root] = key.slice(prefix.length, -SUFFIX.length).split(":");
    return { roomId: decodeURIComponent(roomId), ...(root && { threadRootId: Number(root) }) };
  }

  const recordOf = (place: DraftPlace) => asRecord(parseJson(readDurable(keyOf(place))));

  function agreementOf(place: DraftPlace): Agreement {
    const { revision, base, underWay } = asRecord(recordOf(place).sync);
    const agreed = { revision: asNumber(revision), base: asText(base) || EMPTY_SIGNATURE };
    return underWay ? { ...agreed, underWay: asText(underWay) } : agreed;
  }

  function onStorage({ key }: StorageEvent): void {
    if (key?.startsWith(prefix)) news.tell("draft", placeOf(key));
  }

  async function restore(): Promise<void> {
    await restoreDurable(prefix);
    if (signal.aborted) return;
    for (const key of durableKeys(prefix)) news.tell("draft", placeOf(key));
  }

  addEventListener("storage", onStorage, { signal });

  return {
    restored: restore(),
    of(place) {
      const { sync: _, actorId: _actor, roomId: _room, ...fields } = recordOf(place);
      return { ...EMPTY_DRAFT, ...fields };
    },
    agreementOf,
    put(place, draft, agreement = agreementOf(place)) {
      const record = { actorId: actor.id, ...place, ...draft, sync: agreement };
      const { stored } = writeDurable(keyOf(place), JSON.stringify(record));
      news.tell("draft", place);
      return stored;
    },
  };
}
