/*
 * Compares the receipt in a server's reply with the queued entry that was sent. `acknowledged`
 * first checks what every write shares: the client key, the protocol, the hash of the body and the
 * principal. Then the entry's kind picks one of three proofs. False means that the write is not
 * proven, while a document accepted earlier whose file is now gone or changed throws an error for
 * manual review.
 */
import type { OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asRecord, asText } from "../../../lib/parse";
import { actor, guard, principal } from "../operations/host";
import { withoutFiles } from "../outbox/bodies";
import { isOwnToWrite, operationOf } from "./admission";
import { asList, fits, isDocumentId, isFilledText, isHash, isPositive } from "./forms";

/** Whether a reply proves that exactly this write was applied, for exactly this person. */

type Members = Record<string, unknown>;

/**
 * Only the expected names are compared; further members of the record are ignored.
 */
function states(record: Members, expected: Members): boolean {
  return Object.entries(expected).every(([name, value]) => isCanonicallyEqual(record[name], value));
}

function provesNewTasks({ body }: OutboxEntry, { ids }: Reply, receipt: Members): boolean {
  // One id for each assignee: two assignees with a single id prove nothing.
  const areIds =
    Array.isArray(ids) && ids.every(isPositive) && ids.length === asList(body.assignee_employee_ids).length;
  const operation = "task.create-files";
  return (
    areIds &&
    states(receipt, { accepted: true, operation, actor: body.expectedActor, cities: body.expectedCities, ids })
  );
}

function provesDocument({ body }: OutboxEntry, reply: Reply, receipt: Members): boolean {
  const { expectedActor, destination, contentSha256, sizeBytes } = body;
  // Tested before the receipt, so that a lost file ends in manual review and not in a plain false.
  if (reply.acceptedHistory && (reply.fileState === "missing" || reply.fileState === "changed")) {
    throw manualReviewError(
      "Сервер ранее принял документ, но его файл теперь удалён или повреждён. Местная копия сохранена для сверки",
    );
  }
  return (
    states(receipt, { operation: "document.upload", actor: expectedActor, destination, contentSha256, sizeBytes }) &&
    isDocumentId(receipt.documentId) &&
    states(reply, { id: receipt.documentId, size: sizeBytes }) &&
    (!reply.acceptedHistory || reply.fileState === "available")
  );
}

function provesTaskWrite(entry: OutboxEntry, reply: Reply, receipt: Members): boolean {
  const { body, meta } = entry;
  const { uid, aid } = actor();
  // The whole actor is compared for protocol 3 alone; spreading `false` adds no member.
  const expected = {
    accepted: true,
    operation: `task.${operationOf(entry)}`,
    taskId: meta.taskId,
    city: body.expectedCity,
    actorPrincipal: body.expectedActorId,
    employeeId: body.expectedEmployeeId,
    ...(body.offlineProtocol === 3 && { actor: body.expectedActor }),
  };
  const isThisAccount = asText(receipt.actorUid) === asText(uid) && asText(receipt.actorAccountId) === asText(aid);
  if (!states(receipt, expected) || !isThisAccount || !isHash(receipt.afterBaseline)) return false;
  // The returned task must carry the very baseline that the receipt names as the one after the
  // write.
  if (meta.kind === "task-command") {
    return states(asRecord(reply.task), {
      id: meta.taskId,
      offlineProtocol: 2,
      offlineBaseline: receipt.afterBaseline,
    });
  }
  // What remains is a file: the reply and the receipt must name the same id, and the hash and size
  // must be those that were queued.
  return (
    fits(/^[1-9]\d*$/, receipt.fileId) &&
    asText(reply.id) === receipt.fileId &&
    states(receipt, { sha256: body.sha256, bytes: body.bytes }) &&
    isFilledText(receipt.name) &&
    isFilledText(receipt.mime)
  );
}

export async function acknowledged(entry: OutboxEntry, reply: Reply): Promise<boolean> {
  const { body, meta } = entry;
  // Taken before the hashing, which waits, and tested after it, as the account may change
  // meanwhile.
  const holds = guard();
  const receipt = asRecord(reply.offlineReceipt);
  const requestHash = await hashOf(withoutFiles(body));
  const { clientKey, offlineProtocol } = body;
  if (!holds() || !isOwnToWrite(entry)) return false;
  if (!states(receipt, { clientKey, offlineProtocol, requestHash, actorPrincipal: principal() })) return false;
  if (meta.kind === "task-create-files") return provesNewTasks(entry, reply, receipt);
  return (meta.kind === "document-upload" ? provesDocument : provesTaskWrite)(entry, reply, receipt);
}
