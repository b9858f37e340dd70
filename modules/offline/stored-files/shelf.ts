import type { ExpectedActor } from "../../../contracts/offline-operations";
import { LARGEST_FILE, LARGEST_TOTAL, MOST_FILES } from "../../../lib/domain/device-files";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord } from "../../../lib/parse";
import { demand, type Guard, isPresentActor } from "../operations/host";
import type { Lifetime } from "../operations/leases";
import { idsStartingWith } from "../outbox/database";
import { accessGuard } from "../resources/acting";
import { must } from "../resources/forms";
import { transact } from "../resources/rows";

/** What the stores of large files share: their limits, their guard, and the bounded way from the network to a row. */

export const ACCOUNT_CHANGED = "Аккаунт изменился.";

/** Its id starts with its type and a bar. */
export interface FileRow extends Lifetime {
  id: string;
  type: string;
  schema: 1;
  file: Blob;
}

export function isWritingActor(value: unknown): value is ExpectedActor {
  const actor = asRecord(value);
  return Object.keys(actor).sort().join() === "aid,cities,employeeId,readOnly,role,uid" && actor.readOnly === false;
}

/** True while the person whom the file was granted to is acting, with offline access on and the grant running. */
export function grantGuard({ actor, expiresAt }: { actor: ExpectedActor; expiresAt: number }): Guard {
  const holds = accessGuard();
  return () => holds() && isPresentActor(actor) && expiresAt > serverNow();
}

export function mediaTypeOf({ headers }: Response): string {
  return (headers.get("Content-Type") ?? "").replace(/;.*/s, "").trim().toLowerCase();
}

export function isPlainSuccess({ ok, redirected, type }: Response): boolean {
  return ok && !redirected && type !== "opaque";
}

export const isOwnReply = ({ url }: Response) => new URL(url, location.href).origin === location.origin;
export const declaresTooMuch = ({ headers }: Response) => Number(headers.get("Content-Length")) > LARGEST_FILE;

/** Stops at the announced size, so that a wrong reply cannot fill the phone's memory. */
export async function readBounded(
  body: NonNullable<Response["body"]>,
  { bytes, mime }: { bytes: number; mime: string },
  holds: Guard,
  refusal: string,
): Promise<Blob> {
  const reader = body.getReader();
  const chunks: BlobPart[] = [];
  let size = 0;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    size += part.value.length;
    if (size > bytes || !holds()) {
      await reader.cancel();
      throw new Error(refusal);
    }
    chunks.push(part.value);
  }
  return new Blob(chunks, { type: mime });
}

export async function headOf(file: Blob): Promise<Uint8Array> {
  return new Uint8Array(await file.slice(0, 40).arrayBuffer());
}

export function rowsOfType<Row extends FileRow>(type: string): Promise<Row[]> {
  return transact("readonly", (store, read) => read<Row[]>(store.getAll(idsStartingWith(`${type}|`))));
}

/** The limits count every account's rows, in the transaction that writes: two saves cannot both pass them. */
export async function shelve(row: FileRow, holds: Guard, refusal: string): Promise<void> {
  demand(holds, ACCOUNT_CHANGED);
  await transact(
    "readwrite",
    async (store, read) => {
      const rows = await read<FileRow[]>(store.getAll(idsStartingWith(`${row.type}|`)));
      const expired = rows.filter(({ expiresAt }) => expiresAt <= Date.now());
      const kept = [row, ...rows.filter((other) => other.id !== row.id && !expired.includes(other))];
      const bytes = kept.reduce((sum, { file }) => sum + file.size, 0);
      must(holds() && kept.length <= MOST_FILES && bytes <= LARGEST_TOTAL, refusal);
      for (const { id } of expired) store.delete(id);
      await read(store.put(row));
      demand(holds, refusal);
    },
    refusal,
  );
  demand(holds, ACCOUNT_CHANGED);
}

export async function unshelve(id: string, holds: Guard): Promise<void> {
  function drop(store: IDBObjectStore): void {
    demand(holds, ACCOUNT_CHANGED);
    store.delete(id);
  }
  await transact("readwrite", drop, "Не удалось удалить местную копию.");
}
