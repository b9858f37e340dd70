import type { OutboxEntry, OutboxWrite, WriteAuthority, WriteBody } from "../../../contracts/outbox";
import {
  CLIENT_KEY,
  domain,
  ENTITY_KEY,
  operationDomain,
  transportMatches,
} from "../../../lib/domain/offline-catalogue";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { canWrite, demand, guard, isPresentActor, personalScope } from "./host";
import { releaseKey } from "./intents";
import { alive, leaseFor } from "./leases";
import { whenReadSaved } from "./read";
import { pathOf, sources } from "./store";

/** What the outbox asks about a command before it stores it. The questions of its delivery are in `delivery.ts`. */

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

/** The command has left the outbox, confirmed or removed. */
export async function release(body: WriteBody): Promise<void> {
  releaseKey(body.clientKey);
  if (body.storedSecrets) await (await loadSecurityOffline()).accepted({ body });
}
