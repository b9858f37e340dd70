// What an interview's card knows of its messages.
import type { InterviewSms } from "../../contracts/hiring";
import { validatePhone } from "../../lib/domain/phone";
import type { Author } from "../ground/world";
import type { InCity, Interview } from "./records";

export const attemptIdOf = ({ id }: Interview) => `attempt-${id}`;

export function smsOf({ record }: InCity<Interview>): InterviewSms {
  const hasValidPhone = record.phone !== "" && validatePhone(record.phone).ok;
  return { hasValidPhone, ...(record.smsRequestedAt !== undefined && { manual: { state: "queued" } }) };
}

/** False when one was waiting already. It must leave the card's baseline as it is: a command's receipt proves that. */
export function requestManualSms({ world }: Author, { record }: InCity<Interview>): boolean {
  const isNew = record.smsRequestedAt === undefined;
  record.smsRequestedAt ??= world.now();
  return isNew;
}
