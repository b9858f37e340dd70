import type { OutboxEntry, OutboxWrite, WriteAuthority, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import {
  CLIENT_KEY,
  domain,
  ENTITY_KEY,
  operationDomain,
  transportMatches,
} from "../../../lib/domain/offline-catalogue";
import { globals } from "../../../lib/globals";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asText } from "../../../lib/parse";
import { attachmentsForWire } from "./attachments";
import { canWrite, demand, guard, isPresentActor, personalScope, principal } from "./host";
import { releaseKey } from "./intents";
import { alive, leaseFor } from "./leases";
import { read, whenReadSaved } from "./read";
import { pathOf, sources } from "./store";
import { catalogueOfDocuments } from "./verify";

/** What the outbox asks about a command: before it stores it, when it sends it, and once the server has answered. */

const fits = (pattern: RegExp, value: unknown) => typeof value === "string" && pattern.test(value);

export function queueable(path: string, body: WriteBody): boolean {
  const canonical = pathOf(path);
  return (
    canonical !== undefined &&
    body.offlineProtocol === 3 &&
    transportMatches(canonical, body) &&
    operationDomain(body.offlineOperation) === domain(canonical) &&
    fits(CLIENT_KEY, body.clientKey) &&
    fits(ENTITY_KEY, body.entityKey) &&
    fits(/./, body.expectedCity) &&
    body.expectedCurrent !== undefined &&
    isPresentActor(body.expectedActor)
  );
}

export async function authorityFor({ path, body, meta }: OutboxWrite): Promise<WriteAuthority> {
  const isAdmissible = queueable(path, body) && transportMatches(path, body, meta.method ?? "POST");
  if (!canWrite() || !isAdmissible || meta.personalScope !== personalScope()) {
    throw new Error("Исходный аккаунт или операция недоступны");
  }
  const holds = guard();
  async function findSource() {
    const [source] = await sources((each) => each === meta.readPath);
    demand(holds, "Аккаунт изменился. Исходная форма сохранена");
    const isGranted = source && source.domain === meta.domain && leaseFor(source.value, body.expectedCity);
    return isGranted ? source : undefined;
  }
  const source = (await findSource()) ?? (await whenReadSaved(meta.readPath ?? "").then(findSource));
  if (!source) throw new Error("Сначала откройте этот раздел с интернетом. Данные формы сохранены");
  return { valid: () => holds() && alive(source) && canWrite() };
}

export function withoutAttachments({ storedPhotos, storedFile, ...body }: WriteBody): WriteBody {
  return body;
}

export function confirmationBody({ body }: OutboxEntry): WriteBody {
  return structuredClone(withoutAttachments(body));
}

export async function wireBody(entry: OutboxEntry): Promise<WriteBody> {
  const body = { ...confirmationBody(entry), ...(await attachmentsForWire(entry.body)) };
  return entry.body.storedSecrets ? (await loadSecurityOffline()).wireBody(entry, body) : body;
}

/** True only when the reply proves that exactly this command, of this person, was applied. */
export async function acknowledged(entry: OutboxEntry, reply: Reply): Promise<boolean> {
  if (reply.ok !== true || !Object.hasOwn(reply, "offlineAfter")) return false;
  const sent = await wireBody(entry);
  const expected = {
    accepted: true,
    offlineProtocol: 3,
    operation: sent.offlineOperation,
    clientKey: sent.clientKey,
    entityKey: sent.entityKey,
    city: sent.expectedCity,
    actor: sent.expectedActor,
    actorPrincipal: principal(),
    beforeHash: await hashOf(sent.expectedCurrent),
    afterHash: await hashOf(reply.offlineAfter),
    requestHash: await hashOf(sent),
  };
  const receipt = asRecord(reply.offlineReceipt);
  return Object.entries(expected).every(([member, value]) => isCanonicallyEqual(receipt[member], value));
}

/** The saved documents are on the device even where their code has not been loaded yet. */
async function invalidateDocuments({ path, body }: OutboxEntry): Promise<void> {
  const resources = await globals.offlineResources?.();
  if (catalogueOfDocuments(body)) await resources?.invalidateDocument(decodeURIComponent(path.split("/")[3] ?? ""));
  else await resources?.invalidateDocumentFolders();
}

/** The command has left the outbox, confirmed or removed. */
export async function release(body: WriteBody): Promise<void> {
  releaseKey(body.clientKey);
  if (body.storedSecrets) await (await loadSecurityOffline()).accepted({ body });
}

/** Reads the source again, so that the copy on the device shows what was just confirmed. */
export async function confirmed(entry: OutboxEntry): Promise<void> {
  const { body, meta } = entry;
  const holds = guard();
  if (!holds() || meta.personalScope !== personalScope() || !isPresentActor(body.expectedActor)) return;
  await release(body);
  if (meta.domain === "documents") await invalidateDocuments(entry);
  if (!holds()) return;
  await read(catalogueOfDocuments(body) ?? meta.readPath ?? "");
  if (!holds()) return;
  const detail = { domain: meta.domain, clientKey: asText(body.clientKey) };
  dispatchEvent(new CustomEvent("tarkel:offline-operations-updated", { detail }));
}
