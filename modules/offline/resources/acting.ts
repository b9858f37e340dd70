import type { QueuedWrite } from "../../../contracts/offline-resources";
import type { OutboxKind, OutboxMeta, WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord, asText } from "../../../lib/parse";
import { actor, demand, type Guard, guard, outbox, personalScope, principal } from "../operations/host";

/** The acting person as tasks and documents name them. */

export const ACCESS_OFF = "Офлайн-доступ выключен на этом устройстве";

export const employeeId = () => asText(actor().employeeId);
export const isEmployee = () => actor().role === "employee";
export const isAccessOn = () => globalThis.TarkelOfflineAccess?.isEnabled() ?? true;

/** As `guard`, and only while offline access stays on. */
export function accessGuard(): Guard {
  const isStillOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const isSamePerson = guard();
  return () => isStillOn() && isSamePerson();
}

/** Whether a task list's `offlineTask` was stamped for this person with these cities. */
export function taskCapMatches(stamp: unknown): boolean {
  const given = asRecord(stamp);
  const { role, cities } = actor();
  return (
    given.protocol === 2 &&
    given.actorPrincipal === principal() &&
    asText(given.employeeId) === employeeId() &&
    given.role === role &&
    isCanonicallyEqual(given.cities, cities)
  );
}

export async function enqueue(path: string, body: WriteBody, meta: OutboxMeta): Promise<QueuedWrite> {
  const holds = guard();
  const { queueWrite, actingRef, flushQueue } = outbox();
  const entry = await queueWrite(path, body, { ...meta, actorRef: actingRef(), personalScope: personalScope() });
  demand(holds, "Аккаунт изменился. Запись сохранена для исходного владельца");
  void flushQueue();
  return { ...entry, clientKey: asText(body.clientKey) };
}

/** The upload that waits already. A browser that was killed in between still offers the file that it has just queued. */
export async function waitingUpload(kind: OutboxKind, facts: WriteBody): Promise<QueuedWrite | undefined> {
  const { pending } = await outbox().actionsSnapshot();
  const entry = pending.find(
    ({ status, meta, body }) =>
      status === "pending" &&
      meta.kind === kind &&
      Object.entries(facts).every(([name, value]) => isCanonicallyEqual(body[name], value)),
  );
  return entry && { ...entry, clientKey: asText(entry.body.clientKey) };
}
