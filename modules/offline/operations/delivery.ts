import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asText } from "../../../lib/parse";
import { attachmentsForWire } from "./attachments";
import { confirmationBody, release } from "./hooks";
import { guard, isPresentActor, personalScope, principal } from "./host";
import { read } from "./read";
import { catalogueOfDocuments } from "./verify";

/** What the outbox asks about a command when it sends it, and once the server has answered. */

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
