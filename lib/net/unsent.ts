import { domain } from "../domain/offline-catalogue";

const MONEY = ["workday", "finance"];

async function waitingSums() {
  const outbox = globalThis.TarkelPWA;
  const entries = (await outbox?.queuedEntries().catch(() => [])) ?? [];
  return entries.filter(
    (entry) =>
      entry.status === "pending" &&
      MONEY.includes(domain(entry.path) ?? "") &&
      !entry.meta.kind?.startsWith("expense-") &&
      outbox?.maySendNow(entry),
  );
}

/**
 * A report is made of what the server holds, so the sums that were entered on this device have to get there first. Answers with a
 * warning where some have not.
 */
export async function sendBeforeReport(fileName: string, patienceMs?: number): Promise<string | undefined> {
  const waiting = await waitingSums();
  if (!waiting.length) return undefined;
  await globalThis.TarkelPWA?.askForAnswers(waiting, patienceMs);
  const { length } = await waitingSums();
  return length ? `${fileName}: в файле нет записей, которые ещё ждут отправки (${length})` : undefined;
}
