// The key of the entry that was sent and not confirmed. It is kept on the device, so that the same entry typed again
// after a reload, or in another tab, cannot become a second expense.
import { newClientKey } from "../../../../lib/net/client-key";
import { asRecord, asText, parseJson } from "../../../../lib/parse";
import { readStored, writeStored } from "../../../../lib/storage";

const PENDING = "tq:dir-expense:pending:v1";

export interface ExpenseEntry {
  date: string;
  amount: number;
  comment: string;
}

export function createPendingEntry() {
  /** For a device whose storage takes nothing. */
  let inMemory: string | undefined;
  const signatureOf = ({ date, amount, comment }: ExpenseEntry) => JSON.stringify([date, amount, comment]);

  function knownKey(entry: ExpenseEntry): string {
    const slots = [readStored(PENDING), inMemory].map((slot) => asRecord(parseJson(slot ?? "")));
    return asText(slots.find(({ signature }) => signature === signatureOf(entry))?.clientKey);
  }

  return {
    keyFor(entry: ExpenseEntry): string {
      const clientKey = knownKey(entry) || `dir-expense:${newClientKey()}`;
      inMemory = JSON.stringify({ signature: signatureOf(entry), clientKey });
      writeStored(PENDING, inMemory);
      return clientKey;
    },
    /** From now on the same values are a new expense. */
    settle(entry: ExpenseEntry): void {
      if (!knownKey(entry)) return;
      inMemory = undefined;
      writeStored(PENDING, null);
    },
  };
}
