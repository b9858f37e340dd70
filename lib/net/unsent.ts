import type { OutboxEntry } from "../../contracts/outbox";
import { domain } from "../domain/offline-catalogue";

const REPORTED = ["workday", "finance"];

/** An expense's own files are in no report. */
const isReported = ({ path, meta: { kind } }: OutboxEntry) =>
  kind === "summary-note" || (REPORTED.includes(domain(path) ?? "") && !kind?.startsWith("expense-"));

async function waitingForReport() {
  const outbox = globalThis.TarkelPWA;
  const entries = (await outbox?.queuedEntries().catch(() => [])) ?? [];
  return entries.filter((entry) => entry.status === "pending" && isReported(entry) && outbox?.maySendNow(entry));
}

/**
 * A report is made of what the server holds, so what was entered on this device has to get there first. Answers with a
 * warning where some have not.
 */
export async function sendBeforeReport(fileName: string, patienceMs?: number): Promise<string | undefined> {
  const waiting = await waitingForReport();
  if (!waiting.length) return undefined;
  await globalThis.TarkelPWA?.askForAnswers(waiting, patienceMs);
  const { length } = await waitingForReport();
  return length ? `${fileName}: в файле нет записей, которые ещё ждут отправки (${length})` : undefined;
}
