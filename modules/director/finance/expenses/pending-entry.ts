// The key of the entry that was sent and not confirmed. It is kept on the device, so that the same entry typed again
// after a reload, or in another tab, cannot become a second expense. With it, which equal ones of colleagues the person
// has seen, for a repeat must be the same request.
import { principalOf } from "../../../../lib/domain/identity";
import { readDurable, restoreDurable, writeDurable } from "../../../../lib/durable-storage";
import { globals } from "../../../../lib/globals";
import { newClientKey } from "../../../../lib/net/client-key";
import { asRecord, asText, asTexts, parseJson } from "../../../../lib/parse";

/** No preference: those follow the account, and a choice made on another device would take the key along. */
const PREFIX = "tarkel:dir-expense:pending:v1:";

export interface ExpenseEntry {
  date: string;
  amount: number;
  comment: string;
}

interface Intent {
  clientKey: string;
  /** The colleagues' equal expenses that this one stands beside. */
  beside: readonly string[];
}

export function createPendingEntry() {
  const restored = restoreDurable(PREFIX);
  const slot = () => PREFIX + principalOf(globals.state.profile ?? {});
  const signatureOf = ({ date, amount, comment }: ExpenseEntry) => JSON.stringify([date, amount, comment]);

  function knownIntent(entry: ExpenseEntry): Intent {
    const { signature, clientKey, beside } = asRecord(parseJson(readDurable(slot())));
    const isKnown = signature === signatureOf(entry);
    return { clientKey: isKnown ? asText(clientKey) : "", beside: isKnown ? asTexts(beside) : [] };
  }

  const keep = (entry: ExpenseEntry, intent: Intent) =>
    writeDurable(slot(), JSON.stringify({ signature: signatureOf(entry), ...intent })).kept;

  return {
    async intentOf(entry: ExpenseEntry): Promise<Intent> {
      await restored;
      const known = knownIntent(entry);
      const intent = { ...known, clientKey: known.clientKey || `dir-expense:${newClientKey()}` };
      await keep(entry, intent);
      return intent;
    },
    /** The person has been asked about these equal ones, and means another. */
    allowBeside(entry: ExpenseEntry, ids: readonly string[]): unknown {
      const { clientKey, beside } = knownIntent(entry);
      return keep(entry, { clientKey, beside: [...beside, ...ids] });
    },
    /** From now on the same values are a new expense. */
    settle(entry: ExpenseEntry): void {
      if (knownIntent(entry).clientKey) writeDurable(slot(), null);
    },
  };
}
