// A sum that somebody was typing when the account or its rights changed. It waits for the one who has typed it.
import { asNumber, asRecord } from "../../../lib/parse";
import { readStoredJson, writeStored, writeStoredJson } from "../../../lib/storage";

interface TypedSum {
  amount: number;
  /** Whose day it is. */
  enteredAt: number;
}

const keyOf = (actor: string) => `tarkel:check:typed:${actor}`;

export function keepTypedSum(actor: string, sum: TypedSum): void {
  writeStoredJson(keyOf(actor), sum);
}

/** Once: after that it stands in the dialog. */
export function takeTypedSum(actor: string): TypedSum | undefined {
  const { amount, enteredAt } = asRecord(readStoredJson(keyOf(actor)));
  writeStored(keyOf(actor), null);
  return asNumber(amount) > 0 ? { amount: asNumber(amount), enteredAt: asNumber(enteredAt) } : undefined;
}
