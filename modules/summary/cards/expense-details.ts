/** The lines behind the days' expenses. Those that are held stay until newer ones arrive. */
import type { ExpenseKind } from "../../../contracts/expenses";
import type { Reply } from "../../../contracts/reply";
import { fetchExpenses } from "../../../lib/net/expenses";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import type { Summary } from "../context";

export interface ExpenseLine {
  date: string;
  kind: ExpenseKind;
  amount: number;
  category: string;
  comment: string;
  isPending: boolean;
  fileCount: number;
}

export interface ExpenseDetailsPack {
  /** Both kinds were read. */
  ok: boolean;
  /** Advertising first, then by size; without the rejected ones. */
  lines: readonly ExpenseLine[];
}

const KINDS: readonly ExpenseKind[] = ["expense", "ad"];

function linesOf(reply: Reply, askedKind: ExpenseKind, month: string): ExpenseLine[] {
  return asRecords(reply.items)
    .filter(({ date, approval }) => asText(date).startsWith(month) && approval !== "rejected")
    .map((item) => ({
      date: asText(item.date),
      kind: KINDS.find((kind) => kind === item.kind) ?? askedKind,
      amount: asNumber(item.amount),
      category: asText(item.category).trim(),
      comment: asText(item.comment).trim(),
      isPending: item.approval !== "approved",
      fileCount: asNumber(item.fileCount),
    }));
}

function inDrawerOrder(one: ExpenseLine, other: ExpenseLine): number {
  return Number(other.kind === "ad") - Number(one.kind === "ad") || Math.abs(other.amount) - Math.abs(one.amount);
}

export function createExpenseDetails(summary: Summary, onChange: () => void) {
  const { host } = summary;
  let pack: ExpenseDetailsPack | undefined;
  let running: AbortController | undefined;
  /** The day sums that the newest lines were read for. */
  let readFor = "";

  function daySums(): string {
    const days = summary.data()?.days ?? [];
    return days.map(({ date, expense, adExpense }) => `${date}:${expense}:${adExpense}`).join();
  }

  function clear(): void {
    running?.abort();
    running = undefined;
    pack = undefined;
  }

  async function reload(): Promise<void> {
    running?.abort();
    const own = new AbortController();
    running = own;
    readFor = daySums();
    const [city, month] = [host.city.code(), summary.month()];
    const kinds = await Promise.all(
      KINDS.map(async (kind) => {
        const reply = await fetchExpenses(host.transport, city, kind, own.signal);
        return reply.ok === true && Array.isArray(reply.items) && !reply._error
          ? linesOf(reply, kind, month)
          : undefined;
      }),
    );
    if (running !== own) return;
    running = undefined;
    pack = { ok: !kinds.includes(undefined), lines: kinds.flatMap((lines) => lines ?? []).sort(inDrawerOrder) };
    onChange();
  }

  /** A complete pack is used again, a failed one is read anew. */
  async function load(): Promise<void> {
    if (running || pack?.ok) return;
    pack = undefined;
    await reload();
  }

  /** After another read of the month. It is the city's whole book, so it is read again only if a day's sum has moved. */
  async function renew(): Promise<void> {
    if (readFor !== daySums() || !(running || pack?.ok)) await reload();
  }

  return { pack: () => pack, load, renew, clear };
}
