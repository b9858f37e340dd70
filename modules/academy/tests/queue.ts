// A test that waits on the device for the server to judge it.
import type { AcademyTestRead } from "../../../contracts/academy";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord, asText } from "../../../lib/parse";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { type Answers, type DraftScope, SUBMIT_PATH } from "./draft";

export const WAITING_TEXT =
  "Отправка сохранена · ожидает подключения и проверки сервером. Оценка, XP и новый сертификат появятся только после проверки сервером.";
const OPERATION = "academy.test.submit";
/** Always there, also when the test itself has been deleted. */
const SOURCE = "/api/academy/overview";

/** Whether the server has granted this test to be submitted later. */
export function isQueueable({ offlineOperations }: AcademyTestRead): boolean {
  return offlineOperations?.protocol === 3;
}

const isSubmissionOf =
  (entityKey: string) =>
  ({ body }: OutboxEntry) =>
    body.offlineOperation === OPERATION && body.entityKey === entityKey;

async function submissionsOf(entityKey: string): Promise<OutboxEntry[]> {
  return ((await globalThis.TarkelPWA?.queuedEntries()) ?? []).filter(isSubmissionOf(entityKey));
}

const entityKeyOf = ({ test, offlineOperations }: AcademyTestRead) =>
  `academy-test:${offlineOperations?.actor.employeeId}:${test.id}`;

/** The key of a submission that waits, whichever page or tab has made it. Empty without one. */
export async function waitingKeyOf(read: AcademyTestRead): Promise<string> {
  const submissions = await submissionsOf(entityKeyOf(read));
  return asText(submissions.findLast(({ status }) => status === "pending")?.body.clientKey);
}

/** A refused submission holds back every later one. Its answers are still in the draft, so it may give way. */
export const discardRefused = (read: AcademyTestRead) => replaceRefused(isSubmissionOf(entityKeyOf(read)));

/** Answers the key under which the submission waits. The same answers wait only once, also after a reload. */
export async function queueTest(read: AcademyTestRead, answers: Answers, scope: DraftScope): Promise<string> {
  const engine = globalThis.TarkelOfflineOperations;
  const { offlineOperations: lease, offlineCurrent: current, test } = read;
  if (!engine || !isQueueable(read) || !current || lease?.actor.role !== "employee" || lease.city !== scope.city) {
    throw new Error("Откройте этот тест с интернетом. Ответы сохранены.");
  }
  if (!scope.isCurrent() || !isCanonicallyEqual(lease.actor, engine.actor())) {
    throw new Error("Аккаунт или права изменились. Откройте тест заново; ответы сохранены.");
  }
  const entityKey = entityKeyOf(read);
  await discardRefused(read);
  const twin = (await submissionsOf(entityKey)).find(
    ({ body }) => isCanonicallyEqual(body.answers, answers) && isCanonicallyEqual(body.expectedCurrent, current),
  );
  if (!scope.isCurrent()) throw new Error("Аккаунт изменился. Ответы сохранены.");
  if (twin) return asText(twin.body.clientKey);
  const response = await engine.request(
    SUBMIT_PATH,
    { method: "POST", body: { testId: test.id, answers } },
    { operation: OPERATION, city: scope.city, current, entityKey, readPath: SOURCE, title: test.title },
  );
  if (!scope.isCurrent()) throw new Error("Аккаунт изменился. Отправка сохранена для исходного владельца.");
  return asText(asRecord(await response.json()).clientKey);
}
