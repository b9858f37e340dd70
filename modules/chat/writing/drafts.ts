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
  agree(place: DraftPlace, agreement: Agreement): void;
  /** False when the device refused it; what is typed then lives only as long as this page. */
  put(place: DraftPlace, draft: Draft): boolean;
}

const PREFIX = "tarkel:team-chat:draft:v1:";
const SUFFIX = ":context:v1";
/** Apart: a tab that only talks to the server must not write over the letter that is being typed in another one. */
const AGREED = ":agreed:v1";
const EMPTY_SIGNATURE = signatureOf(EMPTY_DRAFT);

/** The drafts on this device. All tabs of a person share them, so there is no second copy in memory. */
export function createDraftStore({ actor, news, signal }: ChatParts): DraftStore {
  const prefix = `${PREFIX}${encodeURIComponent(actor.id)}:`;

  function keyOf({ roomId, threadRootId }: DraftPlace, suffix = SUFFIX): string {
    return `${prefix}${encodeURIComponent(roomId)}${threadRootId ? `:${threadRootId}` : ""}${suffix}`;
  }

  const isDraft = (key: string) => key.startsWith(prefix) && key.endsWith(SUFFIX);

  function placeOf(key: string): DraftPlace {
    const [roomId = "", root] = key.slice(prefix.length, -SUFFIX.length).split(":");
    return { roomId: decodeURIComponent(roomId), ...(root && { threadRootId: Number(root) }) };
  }

  const recordOf = (key: string) => asRecord(parseJson(readDurable(key)));

  function agreementOf(place: DraftPlace): Agreement {
    const key = keyOf(place, AGREED);
    // A draft that an older version has left carries it itself, until the first talk with the server.
    const { revision, base, underWay } = readDurable(key) ? recordOf(key) : asRecord(recordOf(keyOf(place)).sync);
    const agreed = { revision: asNumber(revision), base: asText(base) || EMPTY_SIGNATURE };
    return underWay ? { ...agreed, underWay: asText(underWay) } : agreed;
  }

  function onStorage({ key }: StorageEvent): void {
    if (key && isDraft(key)) news.tell("draft", placeOf(key));
  }

  async function restore(): Promise<void> {
    await restoreDurable(prefix);
    if (signal.aborted) return;
    for (const key of durableKeys(prefix).filter(isDraft)) news.tell("draft", placeOf(key));
  }

  addEventListener("storage", onStorage, { signal });

  return {
    restored: restore(),
    of(place) {
      const { actorId: _actor, roomId: _room, ...fields } = recordOf(keyOf(place));
      return { ...EMPTY_DRAFT, ...fields };
    },
    agreementOf,
    agree: (place, agreement) => writeDurable(keyOf(place, AGREED), JSON.stringify(agreement)),
    put(place, draft) {
      const record = { actorId: actor.id, ...place, ...draft };
      const { stored } = writeDurable(keyOf(place), JSON.stringify(record));
      news.tell("draft", place);
      return stored;
    },
  };
}
