// Whoever changes an expense says so, and screens that show its month read again: in this tab and in the others.
import type { ExpenseKind, ExpenseMutationMessage } from "../../contracts/expenses";
import { asRecord } from "../parse";

const EXPENSE_SYNC_EVENT = "tarkel:expense-mutated";
const EXPENSE_SYNC_CHANNEL = "tarkel-ops-expenses";
const REMEMBERED_NOTICES = 500;

export interface ExpenseChange {
  action?: string;
  kind?: ExpenseKind;
  id?: string;
  city: string;
  date: string;
  /** Where the record stood before it was moved. */
  previousCity?: string;
  previousDate?: string;
}

const sourceId = `expense-${Date.now()}-${Math.random().toString(36).slice(2)}`;
let noticesSent = 0;
let channel: BroadcastChannel | undefined;

function scopesOf({ city, date, previousCity, previousDate }: ExpenseChange): ExpenseMutationMessage["scopes"] {
  const monthOf = (text = "") => /^\d{4}-\d\d/.exec(text)?.[0] ?? "";
  const before = { city: previousCity || city, month: monthOf(previousDate || date) };
  const after = { city: city || before.city, month: monthOf(date || previousDate) };
  const hasMoved = before.city !== after.city || before.month !== after.month;
  return (hasMoved ? [before, after] : [after]).filter((scope) => scope.city && scope.month);
}

/** False, and nothing is sent, when the change names no city or no month. */
export function announceExpenseChange(change: ExpenseChange): boolean {
  const scopes = scopesOf(change);
  if (!scopes.length) return false;
  const { action = "update", kind = "expense", id = "" } = change;
  const at = Date.now();
  const eventId = `${sourceId}:${at}:${++noticesSent}`;
  const detail: ExpenseMutationMessage = { type: "expense-mutated", eventId, sourceId, scopes, action, kind, id, at };
  dispatchEvent(new CustomEvent(EXPENSE_SYNC_EVENT, { detail }));
  try {
    channel ??= new BroadcastChannel(EXPENSE_SYNC_CHANNEL);
    channel.postMessage(detail);
  } catch {
    // The other tabs learn of it from their live refresh.
  }
  return true;
}

/** Hears every notice once, although it reaches the sender's own tab by both ways. */
export function onExpenseNotice(listener: (notice: Record<string, unknown>) => void, signal: AbortSignal): void {
  const seen = new Set<unknown>();

  function hear(message: unknown): void {
    const notice = asRecord(message);
    if (notice.type !== "expense-mutated" || seen.has(notice.eventId)) return;
    if (seen.size >= REMEMBERED_NOTICES) seen.clear();
    if (notice.eventId) seen.add(notice.eventId);
    listener(notice);
  }

  addEventListener(EXPENSE_SYNC_EVENT, (event) => event instanceof CustomEvent && hear(event.detail), { signal });
  try {
    const others = new BroadcastChannel(EXPENSE_SYNC_CHANNEL);
    others.addEventListener("message", ({ data }) => hear(data));
    signal.addEventListener("abort", () => others.close());
  } catch {
    // Without a channel, other tabs' changes come with the live refresh.
  }
}
