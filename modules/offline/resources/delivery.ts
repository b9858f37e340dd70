/*
 * Takes a queued write from the device to the server and reads the affected list again afterwards.
 * verify goes from local to remote: the owner, the earlier actions it depends on, the signed-in
 * account, and last a read that depends on the kind of write. It answers false when the write does
 * not belong to the acting person any more, and throws with a text when a check is refused.
 * wireBody replaces stored files by text once size and hash agree, and confirmed refreshes the
 * list and announces it.
 */
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import { areScopesOfOnePerson } from "../../../lib/domain/offline-actor";
import { isSavedCopy, withQuery } from "../../../lib/net/api";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { guard, host, isPresentActor, outbox, personalScope } from "../operations/host";
import { learnNewGrant } from "../outbox/fence";
import { heedDenial, probe } from "../outbox/verify";
import { isEmployee, taskCapMatches } from "./acting";
import { isOwnToWrite } from "./admission";
import { invalidateDocumentFolders } from "./document-changes";
import { asList, isIntact, must } from "./forms";
import { read } from "./read";
import { receiptOf } from "./task-view";

/** A queued write's way out: what must hold before it leaves, what goes on the wire, and what is read afterwards. */

const FILE_DAMAGED = "Локальный файл повреждён. Отправка остановлена";

/** The live server's word; empty after a denial. */
async function verifyRead(path: string): Promise<Reply> {
  const answer = await probe(path);
  // Looked at before the demand below, so that a denial is heeded as such. The empty reply then
  // fails whatever the caller tests, as it has neither a user nor a protocol.
  if (heedDenial(answer.response)) return {};
  const isLive = answer.response.ok && !answer.response.redirected && !isSavedCopy(answer);
  // A hotspot's sign-in page also answers 200, and says nothing about the account.
  must(isLive && !answer.reply.receiptUnknown, "Не удалось проверить доступ к исходной записи");
  return answer.reply;
}

async function demandPredecessors({ body, meta }: OutboxEntry): Promise<void> {
  // Only local ids stand for uploads of this device. Of "local-abc" and "17" the first waits for
  // the upload with key "abc", and the second asks for nothing.
  const localFiles = asList(body.photo_ids)
    .map(asText)
    .filter((id) => id.startsWith("local-"));
  const awaited = [
    ...(body.previousClientKey ? [{ kind: "task-command", key: body.previousClientKey }] : []),
    ...localFiles.map((id) => ({ kind: "task-file", key: id.slice("local-".length) })),
  ];
  if (!awaited.length) return;
  const { pending, confirmed } = await outbox().actionsSnapshot();
  for (const { kind, key } of awaited) {
    // Compared by key alone, whatever the status of the row: as long as the earlier write is in
    // the list, this one stays behind it.
    must(!pending.some((row) => row.body.clientKey === key), "Ожидает подтверждения предыдущего действия по задаче");
    // Having left the pending list is not enough. The predecessor needs a confirmation of its
    // kind, and its receipt must name the same task.
    must(
      confirmed.some((row) => row.kind === kind && row.body.clientKey === key && receiptOf(row).taskId === meta.taskId),
      "Подтверждение предыдущего действия отсутствует. Исходная запись сохранена",
    );
  }
}

/** The cookie is shared by all tabs, so it may be somebody else's by now. */
function demandActingPerson(me: Reply): void {
  const user: SignedInProfile = asRecord(me.ok === true && me.user);
  const scope = globalThis.TarkelOfflineResources?.scope(user) ?? "";
  if (scope === personalScope()) return;
  // The same person with other rights only needs the new grant, while anybody else puts the
  // identity in doubt. Both end in the error below, so the write is not sent on this pass.
  if (areScopesOfOnePerson(scope, personalScope())) learnNewGrant();
  else outbox().distrustIdentity();
  throw new Error("Аккаунт или права изменились. Предложение сохранено");
}

/** The read that tells whether the server still takes such a write from this person. */
function protocolCheck({ body, meta }: OutboxEntry): [path: string, test: (reply: Reply) => unknown, refusal: string] {
  if (meta.kind === "document-upload") {
    // The city alone: when the folder has moved meanwhile, it is for the write itself to be told so.
    return [
      withQuery("/api/documents/offline-capabilities", { city: asText(body.city) }),
      (reply) => reply.ok === true && reply.offlineProtocol === 1 && reply.uploadAllowed && isPresentActor(reply.actor),
      "Сервер не подтвердил безопасный протокол загрузки. Файл и ключ сохранены",
    ];
  }
  // The whole reply is tested, not just its status: a server that answers without this protocol
  // number would not handle the attachments as they are sent.
  if (meta.kind === "task-create-files") {
    return [
      "/api/tasks/assignees",
      (reply) => reply.offlineCreateFilesProtocol === 3 && isPresentActor(reply.offlineActor),
      "Сервер не подтвердил протокол вложений",
    ];
  }
  // Employees read their own list, others that of the city. The stamp on the list decides, so the
  // task itself need not be in it.
  return [
    isEmployee() ? "/api/my/tasks" : withQuery("/api/tasks", { city: asText(body.expectedCity) }),
    (reply) => taskCapMatches(reply.offlineTask),
    "Нет доступа к исходной задаче",
  ];
}

export async function verify(entry: OutboxEntry): Promise<boolean> {
  // Made before the first wait and asked after each read, since the account can change while the
  // network answers.
  const holds = guard();
  if (!isOwnToWrite(entry)) return false;
  // Needs only the outbox on the device, so a write that has to wait costs no request.
  await demandPredecessors(entry);
  const me = await verifyRead("/api/me");
  if (!holds()) return false;
  demandActingPerson(me);
  const [path, isSpoken, refusal] = protocolCheck(entry);
  const reply = await verifyRead(path);
  if (!holds()) return false;
  must(isSpoken(reply), refusal);
  return true;
}

async function withFileAsText({ file, ...fields }: WriteBody, member: string, refusal: string): Promise<WriteBody> {
  // Attachments and single uploads name size and hash differently, and whichever pair is present
  // is used. The Blob itself is left out of the result: file, bytes and sha256 become bytes,
  // sha256 and data.
  const isWhole = await isIntact(file, fields.bytes ?? fields.sizeBytes, fields.sha256 ?? fields.contentSha256);
  if (!isWhole || !(file instanceof Blob)) throw manualReviewError(refusal);
  return { ...fields, [member]: await host().blobData(file) };
}

export async function wireBody({ body, meta: { kind } }: OutboxEntry): Promise<WriteBody> {
  if (kind === "task-file") return withFileAsText(body, "data", FILE_DAMAGED);
  if (kind === "document-upload") return withFileAsText(body, "dataBase64", FILE_DAMAGED);
  if (kind !== "task-create-files") return body;
  // One damaged attachment rejects the whole body, so a task is not sent with part of its files.
  const files = asRecords(body.files).map((file) => withFileAsText(file, "data", "Сохранённое вложение повреждено"));
  return { ...body, files: await Promise.all(files) };
}

export async function confirmed({ body, meta }: OutboxEntry): Promise<void> {
  const holds = guard();
  if (!holds() || meta.personalScope !== personalScope()) return;
  const kind = meta.kind === "document-upload" ? "documents" : "tasks";
  const lists = {
    documents: withQuery("/api/documents", { city: asText(body.city) }),
    tasks: isEmployee() ? "/api/my/tasks" : "/api/tasks",
  };
  // The saved folders are dropped first, as the uploaded document is missing from them.
  if (kind === "documents") await invalidateDocumentFolders(holds);
  const { ok, headers } = await read(kind, lists[kind]);
  // An answer with this header came from the device and brings no news, so nobody is told.
  if (!holds() || !ok || headers.has("X-Tarkel-Offline")) return;
  dispatchEvent(new CustomEvent("tarkel:offline-resource-updated", { detail: { kind } }));
}
