// The owners' own books. All amounts are whole roubles.
import type {
  ClosureSnapshot,
  DirectorExpenseItem,
  DirectorPartner,
  SettlementChange,
  SettlementPaymentRecord,
} from "../../contracts/director";
import type { StoredFile } from "../ground/files";
import { worldRecords } from "../ground/records";
import { utcTime, type World } from "../ground/world";
import { seedClosures, seedDirectorExpenses, seedPartners, seedPayIns } from "./seed";

export interface Voiding {
  by: string;
  at: number;
  reason: string;
}

export interface DirectorExpense {
  id: string;
  date: string;
  /** Never 0; a refund to the cash desk is negative. */
  amount: number;
  comment: string;
  files: StoredFile[];
  /** The author's name. */
  by: string;
  at: number;
  voided?: Voiding;
}

/** Money handed to a partner for a month, whenever that was done. */
export interface PayIn {
  id: number;
  /** The key stays when the partner leaves the split. */
  partner: string;
  month: string;
  amount: number;
  comment: string;
  by: string;
  at: number;
  receipt?: StoredFile;
  changes: SettlementChange[];
  voided?: Voiding;
}

/** How a month's money is shared once it has been closed. Later shares and owners change nothing of it. */
interface AgreedShares {
  partners?: DirectorPartner[];
}

export interface MonthClosure extends AgreedShares {
  closedAt: number;
  closedBy: string;
  /** A month that was closed before the server started has none yet: read it through `snapshotOf`. */
  snapshot?: ClosureSnapshot;
  /** Its report among the documents. A seeded closure has none. */
  reportId?: string;
}

/** Oldest first. */
export const directorExpensesOf = worldRecords("director.directorExpenses", seedDirectorExpenses);

interface Owners {
  partners: DirectorPartner[];
  /** Who has left the split. What they were paid, or are still owed, stays in the books. */
  former?: DirectorPartner[];
}

/** The shares hold for every month that was never closed. */
export const ownersOf = worldRecords("director.owners", (): Owners => ({ partners: seedPartners(), former: [] }));

/** Oldest first. */
export const payInsOf = worldRecords("director.payIns", seedPayIns);

/** By month. A month that is open, or open again, has no entry. */
export const closuresOf = worldRecords("director.closures", seedClosures);

/** Of the months that are open again: a late expense is no reason to share their money anew. */
export const reopenedSharesOf = worldRecords("director.reopenedShares", () => new Map<string, AgreedShares>());

/** Nothing for a month that was never closed. */
export function agreedSharesIn(world: World, month: string): AgreedShares | undefined {
  return closuresOf(world).get(month) ?? reopenedSharesOf(world).get(month);
}

export function directorExpenseItem({
  id,
  date,
  amount,
  comment,
  files,
  voided,
}: DirectorExpense): DirectorExpenseItem {
  const reversal = voided && { ...voided, at: utcTime(voided.at) };
  const receipts = { fileCount: files.length, receipt: files.length > 0 };
  return { id, date, amount, comment, reversed: Boolean(voided), reversal, ...receipts };
}

export function paymentRecord(payIn: PayIn): SettlementPaymentRecord {
  const { id, partner, amount, comment, by, at, receipt, changes, voided } = payIn;
  return {
    id,
    partner,
    mode: "add",
    amount,
    comment,
    by,
    at: utcTime(at),
    receipt: Boolean(receipt),
    receiptId: receipt?.id ?? "",
    editable: !voided,
    cancellable: !voided,
    voided: Boolean(voided),
    ...(voided && { deletedBy: voided.by, deletedAt: utcTime(voided.at), deletionReason: voided.reason }),
    edited: changes.length > 0,
    changes,
  };
}
