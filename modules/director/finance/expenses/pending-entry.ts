// The key of the entry that was sent and not confirmed. It is kept on the device, so that the same entry typed again
// after a reload, or in another tab, cannot become a second expense.
import { principalOf } from "../../../../lib/domain/identity";
import { readDurable, restoreDurable, writeDurable } from "../../../../lib/durable-storage";
import { globals } from "../../../../lib/globals";
import { newClientKey } from "../../../../lib/net/client-key";
import { asRecord, asText, parseJson } from "../../../../lib/parse";

/** No preference: those follow the account, and a choice made on another device would take the key along. */
const PREFIX = "tarkel:dir-expense:pending:v1:";

export interface ExpenseEntry {
  date: string;
  amount: number;
  comment: string;
}

export function createPendingEntry() {
  const restored = restoreDurable(PREFIX);
  const slot = () => PREFIX + principalOf(globals.state.profile ?? {});
  const signatureOf = ({ date, amount, comment }: ExpenseEntry) => JSON.stringify([date, amount, comment]);

  function knownKey(entry: ExpenseEntry): string {
    const { signature, clientKey } = asRecord(parseJson(readDurable(slot())));
    return signature === signatureOf(entry) ? asText(clientKey) : "";
  }

  return {
    async keyFor(entry: ExpenseEntry): Promise<string> {
      await restored;
      const clientKey = knownKey(entry) || `dir-expense:${newClientKey()}`;
      await writeDurable(slot(), JSON.stringify({ signature: signatureOf(entry), clientKey })).kept;
      return clientKey;
    },
    /** From now on the same values are a new expense. */
    settle(entry: ExpenseEntry): void {
      if (knownKey(entry)) writeDurable(slot(), null);
    },
  };
}
