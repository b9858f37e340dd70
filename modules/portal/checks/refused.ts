// Corrections that the server has refused. They have left the outbox, where one would read as a check that was not sent, and stand at
// their check until the person has read of them: the answer may have come while the phone was in a pocket.
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import { fmtRub } from "../cabinet";

export interface RefusedCorrection {
  /** Of the check. */
  id: string;
  before: number;
  amount: number;
  message: string;
}

const storageKey = () => `tarkel:refused-corrections:${globalThis.TarkelPWA?.actingRef() ?? ""}`;

export function refusedCorrections(): RefusedCorrection[] {
  return asRecords(readStoredJson(storageKey())).map(({ id, before, amount, message }) => ({
    id: asText(id),
    before: asNumber(before),
    amount: asNumber(amount),
    message: asText(message),
  }));
}

const othersThan = (id: string) => refusedCorrections().filter((known) => known.id !== id);

export const keepRefused = (refused: RefusedCorrection) =>
  writeStoredJson(storageKey(), [...othersThan(refused.id), refused]);

export const forgetRefused = (id: string) => writeStoredJson(storageKey(), othersThan(id));

export const refusedText = ({ amount, message }: RefusedCorrection) =>
  `Правка чека на ${fmtRub(amount)} отклонена. ${message}`;
