import { asText } from "../../../lib/parse";

/** By expense id, the files that wait on this device. Empty when the device's database fails: the book works on. */
export async function countQueuedExpenseFiles(): Promise<Map<string, number>> {
  const entries = (await globalThis.TarkelPWA?.queuedEntries().catch(() => undefined)) ?? [];
  const counts = new Map<string, number>();
  for (const { meta, status } of entries) {
    // One that the server has refused will not be sent by itself: the outbox's own list tells of it.
    if (status === "failed" || (meta.kind !== "expense-file" && meta.kind !== "expense-receipt")) continue;
    const id = asText(meta.expenseId);
    counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return counts;
}
