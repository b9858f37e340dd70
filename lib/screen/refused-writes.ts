// What becomes of a save that waited on the device and was refused, once its person has decided about it.
import type { OutboxEntry } from "../../contracts/outbox";
import { writeKeyOf } from "./follow";

/** Where the person has to decide in the list of what was not sent. */
export const TAKE_OUT_REFUSED = "Нажми плашку «Не отправлено» и убери отклонённое предложение.";

/** The refused ones among these writes leave the queue, unless something else that was done to the record would go with them. */
export async function dropRefused(keys: ReadonlySet<string>): Promise<void> {
  const outbox = globalThis.TarkelPWA;
  const entries = (await outbox?.queuedEntries()) ?? [];
  const isOwn = ({ body }: OutboxEntry) => keys.has(writeKeyOf(body));
  for (const entry of entries.filter((each) => each.status === "failed" && isOwn(each)))
    if (outbox?.chainedTo(entry, entries).every(isOwn)) await outbox.discardWithFollowers(entry);
}
