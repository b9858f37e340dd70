import { asNumber, asRecord, parseJson } from "../../../lib/parse";
import { readStored, writeStored } from "../../../lib/storage";

/** Where somebody was reading. */
export interface ReadingPosition {
  roomId: string;
  /** The first message that is at least partly visible. */
  messageId: number;
  /** From the top of the feed to the top of that message: negative when it begins above. */
  offset: number;
  /** The feed followed its newest message. */
  bottom: boolean;
}

/** Where a person was before they went to another message. */
export interface ReturnPoint extends ReadingPosition {
  /** Brings back what stood beside the feed, such as a thread. */
  beside: readonly (() => unknown)[];
}

const PREFIX = "tarkel:team-chat:position:";

interface Positions {
  /** The first jump sets it, and further ones leave it alone. */
  back: ReturnPoint | undefined;
  of(roomId: string): ReadingPosition | undefined;
  save(position: ReadingPosition): void;
}

/** One place for each person and room, which outlives a reload. */
export function createPositions(actorId: string): Positions {
  const held = new Map<string, ReadingPosition>();
  const keyOf = (roomId: string) => `${PREFIX}${encodeURIComponent(actorId)}:${encodeURIComponent(roomId)}`;

  function stored(roomId: string): ReadingPosition | undefined {
    const record = asRecord(parseJson(readStored(keyOf(roomId))));
    const messageId = asNumber(record.messageId);
    if (!(messageId > 0)) return undefined;
    return { roomId, messageId, offset: asNumber(record.offset), bottom: record.bottom === true };
  }

  return {
    back: undefined,
    of: (roomId) => held.get(roomId) ?? stored(roomId),
    save(position) {
      held.set(position.roomId, position);
      writeStored(keyOf(position.roomId), JSON.stringify({ actorId, ...position }));
    },
  };
}
