import type { ScopedConfirmation } from "../../../contracts/outbox";
import { idsStartingWith, type OpenTransaction } from "./database";
import { OFFLINE } from "./state";

export const idPrefix = (actor: string) => `${actor}|scoped-confirmation|`;

export async function readConfirmations(
  { store, read }: OpenTransaction,
  actor: string,
): Promise<ScopedConfirmation[]> {
  const rows = await read<ScopedConfirmation[]>(store(OFFLINE.SNAPSHOTS).getAll(idsStartingWith(idPrefix(actor))));
  return rows.filter((row) => row.type === "scoped-confirmation" && row.schema === 1 && row.actorRef === actor);
}
