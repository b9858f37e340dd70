/** The module's rows in the device's snapshot store. Each names its owner by `actorRef`. */

const ROW_TYPES = ["security-key", "security-secret", "security-intent"] as const;

export function outbox() {
  if (!globalThis.TarkelPWA) throw new Error("Не подтверждён аккаунт");
  return globalThis.TarkelPWA;
}

export const actorRef = () => globalThis.TarkelPWA?.actingRef() ?? "";

export function signedInActor(): string {
  const actor = actorRef();
  if (!actor) throw new Error("Не подтверждён аккаунт");
  return actor;
}

export function demandActor(actor: string, message = "Аккаунт изменился"): void {
  if (actorRef() !== actor) throw new Error(message);
}

/** Answers the row that stands under this id afterwards: when two tabs race, the first one's. */
export function keepFirst<Row extends { id: string }>(row: Row, failure: string): Promise<Row> {
  const { transactOutbox, OFFLINE } = outbox();
  return transactOutbox(
    OFFLINE.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const first = await read<Row | undefined>(store(OFFLINE.SNAPSHOTS).get(row.id));
      if (!first) store(OFFLINE.SNAPSHOTS).put(row);
      return first ?? row;
    },
    failure,
  );
}

/** Without an owner, everybody's. */
export function deleteRows(owner: string | undefined): Promise<void> {
  const { transactOutbox, OFFLINE } = outbox();
  return transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const snapshots = store(OFFLINE.SNAPSHOTS);
    for (const type of ROW_TYPES) {
      const rows = await read(snapshots.getAll(IDBKeyRange.bound(`${type}|`, `${type}|\uffff`)));
      for (const row of rows) if (owner === undefined || row.actorRef === owner) snapshots.delete(row.id);
    }
  });
}
