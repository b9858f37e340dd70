// A write that adds money to the books: each press is a new record, and only one.
import { newClientKey } from "../../../lib/net/client-key";
import { type CommandHost, createCommand, type Write } from "../../../lib/screen/command";

/**
 * The page never sends it again, but a browser quietly does when a kept connection closes before the answer. The header
 * lets the server know that copy. No key outlives its request, so the caller holds its button until the outcome.
 */
export function createSingleWrite(host: CommandHost) {
  const command = createCommand(host, { failure: "Ошибка", keyField: false, keyHeaders: ["Idempotency-Key"] });
  return (write: Write) => command.send({ ...write, key: newClientKey() });
}
