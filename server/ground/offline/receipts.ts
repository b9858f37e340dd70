// The proof that a command was applied. The client compares every member, and resends for ever if one is wrong.
import type { OfflineReceipt } from "../../../contracts/offline-operations";
import type { SignedInProfile } from "../../../contracts/profile";
import { canonicalJson } from "../../../lib/canonical-json";
import { actorRefOf, principalOf } from "../../../lib/domain/identity";
import { resourcePrincipalOf } from "../../../lib/domain/offline-actor";
import { asRecord, asText } from "../../../lib/parse";
import { sha256Of } from "../bytes";
import type { Body } from "../http";
import { withoutFileData } from "./envelope";

interface Applied {
  operation: string;
  /** As it was sent. */
  body: Body;
  bodyHash: string;
  profile: SignedInProfile;
  /** That of the direct write. */
  reply: Body;
  /** The entity's baseline now; null once it is gone. */
  after: unknown;
}

/** The members that join the direct write's reply. */
export type ReceiptForm = (applied: Applied) => Body;

export const digestOf = (value: unknown) => sha256Of(canonicalJson(value));

/** For every operation of the catalogue. */
export const commandReceipt: ReceiptForm = ({ operation, body, bodyHash, profile, after }) => {
  const offlineReceipt: Record<keyof OfflineReceipt, unknown> = {
    accepted: true,
    offlineProtocol: 3,
    operation,
    clientKey: body.clientKey,
    entityKey: body.entityKey,
    city: body.expectedCity,
    actor: body.expectedActor,
    actorPrincipal: resourcePrincipalOf(profile),
    beforeHash: digestOf(body.expectedCurrent),
    afterHash: digestOf(after),
    requestHash: bodyHash,
  };
  return { offlineAfter: after, offlineReceipt };
};

function resourceReceipt(own: (applied: Applied) => Body): ReceiptForm {
  return (applied) => {
    const { operation, body, profile } = applied;
    const shared = {
      accepted: true,
      offlineProtocol: body.offlineProtocol,
      operation,
      clientKey: body.clientKey,
      actor: body.expectedActor,
      actorPrincipal: resourcePrincipalOf(profile),
      requestHash: digestOf(withoutFileData(body)),
    };
    return { offlineReceipt: { ...shared, ...own(applied) } };
  };
}

function taskMembers({ body, profile, after }: Applied): Body {
  const employeeId = asText(profile.employee_id);
  return {
    city: body.expectedCity,
    employeeId,
    actorUid: profile.id,
    actorAccountId: profile.accountId,
    afterBaseline: after,
  };
}

/** A task's baseline is a `digestOf`; the reply's `task` carries it as `offlineBaseline`. */
export const taskReceipt = resourceReceipt((applied) => ({
  ...taskMembers(applied),
  operation: `task.${asText(applied.body.action)}`,
  taskId: asRecord(applied.reply.task).id,
}));

/** The reply's `id` is the file's. */
export const taskFileReceipt = resourceReceipt((applied) => {
  const { taskId, sha256, bytes, name, mime } = applied.body;
  return { ...taskMembers(applied), taskId, fileId: asText(applied.reply.id), sha256, bytes, name, mime };
});

export const newTasksReceipt = resourceReceipt(({ body, reply }) => ({ cities: body.expectedCities, ids: reply.ids }));

/** The reply has the document's `id` and `size`. */
export const documentReceipt = resourceReceipt(({ body: { destination, contentSha256, sizeBytes }, reply }) => ({
  destination,
  contentSha256,
  sizeBytes,
  documentId: reply.id,
}));

/** For hiring edits, shift requests and reminders; `own` adds `entityId`, `slotId` and the like. */
export function scopedReceipt(own: (applied: Applied) => Body): ReceiptForm {
  return (applied) => {
    const { operation, body, profile } = applied;
    const shared = { operation, clientKey: body.clientKey, actorRef: actorRefOf(profile), city: body.city };
    return { offlineReceipt: { ...shared, ...own(applied) } };
  };
}

/** For a photographer's own contacts and galleries. It names the account, not the employee record. */
export function ownReceipt(own: (applied: Applied) => Body = () => ({})): ReceiptForm {
  return (applied) => {
    const { operation, body, bodyHash, profile } = applied;
    const shared = {
      operation,
      clientKey: body.clientKey,
      [body.expectedAccountPrincipal ? "actorPrincipal" : "actorRef"]: principalOf(profile),
      employeeId: asText(profile.employee_id),
      city: body.city,
      requestHash: bodyHash,
    };
    return { offlineReceipt: { ...shared, ...own(applied) } };
  };
}

/** New tasks and day notes are proven by the direct write's reply itself. */
export const replyAsReceipt: ReceiptForm = () => ({});
