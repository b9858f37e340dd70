// What «Финансы» lists and adds up, with numbers for its sums: those that come as texts would be strung together.
import type { DebtLedger, DirectorDebtsLedger, DirectorExpenses, SettlementHistory } from "../../../contracts/director";
import { sumOf } from "../../../lib/domain/money";
import { asFigure, asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

/**
 * Shared by the expense and ledger sums, which both run on items that `readItems` has already
 * given numeric amounts.
 */
const amountOf = ({ amount }: { amount: number }) => amount;

/** The rest stays as it came. An empty comment may be left out. */
function readItems<Item extends { amount: number; comment: string }>(items: readonly Item[]): Item[] {
  return items.map((item) => ({ ...item, amount: asNumber(item.amount), comment: asText(item.comment) }));
}

export function readExpenses(reply: DirectorExpenses): DirectorExpenses {
  // A null `reversal` becomes undefined, so callers meet one empty form.
  const items = readItems(reply.items).map((item) => ({ ...item, reversal: item.reversal ?? undefined }));
  // Reversed items stay in the list but not in the substitute sum: 100, 40 and a reversed 30 give
  // 140. It counts when the reply has no usable total.
  const counted = items.filter(({ reversed }) => !reversed);
  return { ...reply, items, total: asNumber(reply.total, sumOf(counted, amountOf)) };
}

export function readHistory(reply: SettlementHistory): SettlementHistory {
  // No `?? 0` here: a payout without a total must not look like one of zero.
  const items = readItems(reply.items).map((item) => ({ ...item, total: asFigure(item.total) ?? undefined }));
  return { ...reply, items };
}

/**
 * Each figure may rest on the one before, so the order matters. With a start of 500, items of 200
 * and -50 and nothing else sent, `operations` is 150 and `total` 650.
 */
function readLedger(value: unknown): DebtLedger {
  const ledger = asRecord(value);
  const items = readItems(asRecords(ledger.items) as unknown as DebtLedger["items"]);
  const start = asNumber(ledger.start);
  const operations = asNumber(ledger.operations, sumOf(items, amountOf));
  return { ...ledger, items, start, operations, total: asNumber(ledger.total, start + operations) };
}

/**
 * `reply.ledgers` has to exist, which is why `loadDirDebts` runs `isDebts` first. Both ledgers are
 * read before the sum, so that their totals are numbers by then.
 */
export function readDebts(reply: DirectorDebtsLedger): DirectorDebtsLedger {
  const ledgers = { kantora: readLedger(reply.ledgers.kantora), kardo: readLedger(reply.ledgers.kardo) };
  const total = sumOf(Object.values(ledgers), (ledger) => ledger.total);
  return { ...reply, ledgers, grandTotal: asNumber(reply.grandTotal, total) };
}
