/*
 * Keeps a world's debt operations and debt starts as two named sets of records, each filled at
 * first from its seed.
 */
import type { DebtLedgerKey, DebtOperation } from "../../contracts/director";
import { worldRecords } from "../ground/records";
import { seedDebtEntries, seedDebtStarts } from "./seed";

export interface DebtEntry extends DebtOperation {
  ledger: DebtLedgerKey;
}

/** Oldest entry first. */
export const debtEntriesOf = worldRecords("owners.debtEntries", seedDebtEntries);

export const debtStartsOf = worldRecords("owners.debtStarts", seedDebtStarts);
