import type { DebtLedgerKey } from "../../contracts/director";

/** The two ledgers of what the network owes, in the order in which they are shown. */
export const DDBT_LEDGERS: readonly DebtLedgerKey[] = ["kantora", "kardo"];

export const DDBT_TITLES: Readonly<Record<DebtLedgerKey, string>> = { kantora: "Кантора", kardo: "Кардо" };
