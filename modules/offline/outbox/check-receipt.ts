import type { WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isCalendarDate } from "../../../lib/domain/dates";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { isWholeIn } from "./domain-rules";
import { isOneCity } from "./rights";

/** The proof that a photographer's check lies in the main database, with this sum and under this key. */
export function isCheckAcknowledged(reply: Reply, envelope: WriteBody): boolean {
  const { expected_city: city, expected_employee_id: employeeId, client_key: clientKey } = envelope;
  if (!isOneCity(city) || !employeeId || !clientKey || envelope.expected_actor !== `emp:${employeeId}`) return false;
  if (reply.ok !== true || reply.durable !== true || reply.receiptUnknown) return false;
  const [proof, check] = [asRecord(reply.durableProof), asRecord(reply.check)];
  const amount = Number(proof.amountMinor) / 100;
  return (
    typeof proof.checkId === "string" &&
    proof.checkId !== "" &&
    proof.checkId === asText(check.id) &&
    proof.clientKey === clientKey &&
    proof.employeeId === employeeId &&
    proof.city === city &&
    proof.source === "manual" &&
    isWholeIn(proof.amountMinor, 1) &&
    amount === asNumber(envelope.amount) &&
    amount === asNumber(check.amount) &&
    proof.businessDate === reply.dayDate &&
    isCalendarDate(asText(proof.businessDate))
  );
}
