import { asRecord, asText } from "../../parse";

/** Of a colleague who has closed it before: theirs are the words that stay. Empty where they are one's own. */
export function earlierWords(review: unknown, ownReason: string): string {
  const { reason, actor } = asRecord(review);
  if (reason === undefined || asText(reason) === ownReason.trim()) return "";
  return `Причина — ${asText(reason)} · ${asText(asRecord(actor).name)}`;
}
