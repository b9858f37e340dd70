// What waits on the device of the texts that were written without a network.
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { durableKeys, readDurable } from "../../../lib/durable-storage";
import { parseJson } from "../../../lib/parse";
import { batchPrefix, parseEntry, type QueuedMessage, queuePrefix } from "../writing/entries";

export function coldTexts({ actorId, scope }: ColdChatCatalog): QueuedMessage[] {
  return durableKeys(queuePrefix(actorId))
    .flatMap((key) => parseEntry(readDurable(key), actorId) ?? [])
    .filter(({ coldScope }) => coldScope === scope)
    .sort((one, other) => one.createdAt.localeCompare(other.createdAt));
}

/** A damaged record is neither sent nor deleted. */
export function hasUnreadable({ actorId }: ColdChatCatalog): boolean {
  const records = durableKeys(queuePrefix(actorId)).filter((key) => !key.startsWith(batchPrefix(actorId)));
  return records.some((key) => parseJson(readDurable(key)) === null);
}
