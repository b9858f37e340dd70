import type { ProvenWrite } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { savedReadAt } from "../../../lib/net/read-boundary";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

/**
 * For a list's read: gives a copy what it may not know yet, which `receiptsIn` tells. Also what came while the list was on its way:
 * a phone that finds a signal reads and sends at once.
 */
export async function withLaterReceipts(path: string, reply: Reply): Promise<Reply> {
  const savedAt = savedReadAt(reply);
  if (savedAt === undefined) return reply;
  const askedAt = asNumber(reply.offlineAskedAt, savedAt);
  const proven = await globalThis.TarkelPWA?.provenWrites(path).catch(() => undefined);
  return { ...reply, laterReceipts: proven?.filter((write) => write.savedAt >= askedAt) };
}

/** Oldest first. The copy may know some of them. */
export function receiptsIn({ laterReceipts }: Reply): ProvenWrite[] {
  return asRecords(laterReceipts).map(({ path, body, receipt, savedAt }) => ({
    path: asText(path),
    body: asRecord(body),
    receipt: asRecord(receipt),
    savedAt: asNumber(savedAt),
  }));
}
