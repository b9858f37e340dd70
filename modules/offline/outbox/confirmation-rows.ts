import type { OutboxEntry, ScopedConfirmation } from "../../../contracts/outbox";
import { idsStartingWith, type OpenTransaction } from "./database";
import { OFFLINE } from "./state";
import { noteChange } from "./stillness";

export const idPrefix = (actor: string) => `${actor}|scoped-confirmation|`;

interface HeldConfirmation {
  entry: OutboxEntry;
  confirmation: ScopedConfirmation;
}

/**
 * The server has confirmed these entries, and a full device has no room to note it. For this page they have left the queue. One
 * that later entries wait for stays in the database: after a reload it is sent once more under its key, and changes nothing.
 */
let held: readonly HeldConfirmation[] = [];

export const heldConfirmations = () => held;

export function holdConfirmations(next: readonly HeldConfirmation[]): void {
  held = next;
  noteChange();
}

export const isConfirmedHere = ({ id }: OutboxEntry) => held.some(({ entry }) => entry.id === id);

export async function readConfirmations(
  { store, read }: OpenTransaction,
  actor: string,
): Promise<ScopedConfirmation[]> {
  const rows = await read<ScopedConfirmation[]>(store(OFFLINE.SNAPSHOTS).getAll(idsStartingWith(idPrefix(actor))));
  return [...rows, ...held.map(({ confirmation }) => confirmation)].filter(
    (row) => row.type === "scoped-confirmation" && row.schema === 1 && row.actorRef === actor,
  );
}
