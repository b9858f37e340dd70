// A command counts only when the receipt's hashes name exactly it, and the card has become what it asked for.
import type { HiringEntity } from "../../../contracts/hiring";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import { storedCallback, storedText } from "../../../lib/domain/hiring-fields";
import { asRecord, asText, isRecord } from "../../../lib/parse";

const COMPARED = `name phone telegram chatUrl comment age status hiringOutcome firstExitDate firstExitAttendance
  sourceCode recruiterEmployeeId campaignDetail`.split(/\s+/);

/**
 * Holds just the fields that the body sets, in the form the card should have them afterwards. What
 * the body leaves out is not compared.
 */
function expectedAfter(entity: HiringEntity, body: WriteBody): WriteBody {
  const expected: WriteBody = {};
  for (const name of COMPARED) {
    const value = body[name];
    // Null is a value to compare; undefined means that the command does not touch the field.
    if (value !== undefined) expected[name] = typeof value === "string" ? storedText(entity, name, value) : value;
  }
  if (expected.recruiterEmployeeId === "") expected.recruiterEmployeeId = null;
  if (body.callback_at !== undefined) expected.callbackAt = storedCallback(asText(body.callback_at));
  if (body.scheduledDate !== undefined) {
    expected.scheduledAt = `${body.scheduledDate} ${body.time}`;
    // A moved appointment is expected as `planned`, whatever status the body carried. With date
    // and time unchanged, the body's status stands.
    if (expected.scheduledAt !== asRecord(body.expectedCurrent).scheduledAt) expected.status = "planned";
  }
  for (const flag of ["smsEnabledOverride", "smsConsentConfirmed"]) {
    // True is expected as 1 and false as 0. Null is set apart because `Number(null)` would make it
    // 0.
    if (body[flag] !== undefined) expected[flag] = body[flag] === null ? null : Number(body[flag]);
  }
  return expected;
}

export async function isHiringCommandAcknowledged(
  { actorRef, body, meta }: OutboxEntry,
  reply: Reply,
): Promise<boolean> {
  const { entity = "lead" } = meta;
  const id = asText(meta.entityId);
  const after = reply.offlineAfter;
  if (!isRecord(after)) return false;
  const receipt = asRecord(reply.offlineReceipt);
  // The hashes are computed here from the queued body and the returned state, so a receipt for
  // another body, baseline or result does not match.
  const named = {
    operation: `${entity}.${body.action}`,
    clientKey: body.clientKey,
    actorRef,
    city: body.city,
    entityId: id,
    requestHash: await hashOf(body),
    beforeHash: await hashOf(body.expectedCurrent),
    afterHash: await hashOf(after),
  };
  if (Object.entries(named).some(([name, value]) => asText(receipt[name]) !== value)) return false;
  // An SMS leaves the card as it was, so the state afterwards must equal the one before, and the
  // request must be reported as queued.
  if (body.action === "sms") return reply.requestQueued === true && isCanonicallyEqual(after, body.expectedCurrent);
  if (asText(asRecord(reply[entity]).id) !== id) return false;
  if (body.action === "convert") {
    const linked: unknown[] = Array.isArray(after.linkedInterviewIds) ? after.linkedInterviewIds : [];
    return after.status === "scheduled" && Boolean(reply.interviewId) && linked.includes(asText(reply.interviewId));
  }
  // A body with none of the compared fields gives an empty list, which passes; the checks above
  // decide alone then.
  return Object.entries(expectedAfter(entity, body)).every(([name, value]) => isCanonicallyEqual(after[name], value));
}
