import { directorExpensesOf, ownersOf, payInsOf } from "../director/records";
import { fileFacts } from "../ground/files";
import type { World } from "../ground/world";
import { debtEntriesOf, debtStartsOf } from "./debt-records";

/** The owners' books for a month's backup. The debts belong to no month, so they are there whole. */
export function ownersRecordsOf(world: World, month: string) {
  return {
    partners: ownersOf(world).partners,
    expenses: directorExpensesOf(world)
      .filter(({ date }) => date.startsWith(month))
      .map((expense) => ({ ...expense, files: expense.files.map(fileFacts) })),
    payIns: payInsOf(world)
      .filter((payIn) => payIn.month === month)
      .map((payIn) => ({ ...payIn, receipt: payIn.receipt && fileFacts(payIn.receipt) })),
    debts: { starts: debtStartsOf(world), operations: debtEntriesOf(world) },
  };
}
