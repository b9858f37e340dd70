import type { OutboxEntry } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { type Answer, exchange, withQuery } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { isCheckOf } from "./authority";
import { citiesOf } from "./bodies";
import { failEntry } from "./fail";
import { accessFence, actingRef, type Fence, learnNewGrant, pauseAccess } from "./fence";
import { distrustIdentity } from "./identity-record";
import { familyOfRow, isShiftWrite } from "./kinds";
import { loadHooks } from "./owners";
import { actingHiringId, canWriteScoped, commandActor, isOneCity } from "./rights";
import { CITY_WITHDRAWN } from "./stamps";

/**
 * The questions to the live server just before a write leaves. True sends it, false passes it over for now, and an
 * error defers it with its message. The session cookie is shared by all tabs, so it may be somebody else's by now.
 */

export const PROBE_LIMIT_MS = 8000;
const GRANT_CHANGED = "Полномочия команды изменились";
const INCOMPATIBLE = "Ожидаем совместимую версию сервера. Запись сохранена на устройстве";

export function probe(path: string, signal?: AbortSignal): Promise<Answer> {
  return exchange(server, path, { cache: "no-store", signal }, PROBE_LIMIT_MS);
}

export const isDenied = ({ status }: Response) => status === 401 || status === 403;

/** Answers whether it was one. A 401 ends offline work in this page; a 403 tells of one right or city alone. */
export function heedDenial(response: Response): boolean {
  if (response.status === 401) distrustIdentity();
  else if (response.status === 403) learnNewGrant();
  return isDenied(response);
}

/** Nobody when the server denies the question. */
export async function signedInUser(failure: string, signal?: AbortSignal): Promise<SignedInProfile | undefined> {
  const { response, reply } = await probe("/api/me", signal);
  if (isDenied(response)) return undefined;
  if (!response.ok || response.redirected || "offlineSavedAt" in reply) throw new Error(failure);
  const user: SignedInProfile = asRecord(reply.user);
  if (!user.role) throw new Error("Профиль не подтверждён — запись сохранена");
  return user;
}

/** The signed-in person, as long as they are the fence's actor. Anybody else ends offline work in this page. */
export async function verifySender(fence: Fence): Promise<SignedInProfile | undefined> {
  const user = await signedInUser("Не удалось проверить доступ — запись сохранена");
  if (!fence.holds()) return undefined;
  if (user && actingRef(user) === fence.actor) return user;
  distrustIdentity();
  return undefined;
}

export async function verifyCheck({ body }: OutboxEntry, actor: string): Promise<boolean> {
  if (!isOneCity(body.expected_city)) {
    throw manualReviewError("У старого чека не сохранён исходный город. Нужна ручная сверка; сумма и ключ сохранены");
  }
  const fence = accessFence(actor);
  const user = await signedInUser("Не удалось подтвердить доступ к чеку. Исходная запись сохранена");
  if (!user) pauseAccess();
  if (!fence.holds()) return false;
  if (isCheckOf(user, body)) return true;
  learnNewGrant();
  throw manualReviewError(
    "Сотрудник, пользователь или исходный город чека изменился. Нужна ручная сверка; запись сохранена",
  );
}

/** The read that tells whether the server still speaks a kind's protocol, and the members that its reply must have. */
function protocolRead(entry: OutboxEntry): [path: string, markers: Record<string, unknown>] {
  const { body, meta } = entry;
  const city = asText(body.city);
  if (isShiftWrite(entry)) {
    const markers = { offlineWriteProtocol: 1, employeeId: body.expectedEmployeeId, city };
    return [withQuery("/api/my/open-slots", { week: meta.week ?? "" }), markers];
  }
  if (meta.kind === "task-create") return ["/api/tasks/assignees", { offlineCreateProtocol: 1 }];
  if (meta.kind === "summary-note") return [withQuery("/api/summary-notes", { city }), { offlineWriteProtocol: 1 }];
  const list = withQuery(meta.entity === "lead" ? "/api/leads" : "/api/interviews", { city });
  return [list, meta.kind === "hiring-edit" ? { offlineEditProtocol: 2 } : { offlineCommandProtocol: 3 }];
}

function areAssigneesUnmoved(entry: OutboxEntry, reply: Reply): boolean {
  const people = asRecords(reply.targets ?? reply.assignees ?? reply.items);
  const cities = [entry.body.assignee_employee_ids]
    .flat()
    .map((id) => people.find((person) => asText(person.id) === asText(id))?.city);
  return isCanonicallyEqual([...new Set(cities)].sort(), citiesOf(entry).sort());
}

/** Answers the server's reply to the kind's protocol read. */
async function requireProtocol(entry: OutboxEntry, actor: string): Promise<Reply> {
  const fence = accessFence(actor);
  const [path, markers] = protocolRead(entry);
  const { response, reply } = await probe(path);
  if (heedDenial(response)) throw new Error("Доступ изменился. Запись сохранена на устройстве");
  if (!fence.holds()) throw new Error("Аккаунт изменился");
  const isLive = response.ok && reply.ok && !("offlineSavedAt" in reply);
  const isMarked = Object.entries(markers).every(([name, value]) => asText(reply[name]) === asText(value));
  if (!isLive || !isMarked) throw new Error(INCOMPATIBLE);
  if (entry.meta.kind === "hiring-command" && reply.city !== entry.body.city) throw new Error(GRANT_CHANGED);
  return reply;
}

/** A write whose city was taken away is refused alone: what its person has entered elsewhere goes on. */
export async function isStillGranted(entry: OutboxEntry, user: SignedInProfile): Promise<boolean> {
  if (canWriteScoped(user, entry)) return true;
  await failEntry(entry, CITY_WITHDRAWN);
  learnNewGrant();
  return false;
}

async function verifyInCities(entry: OutboxEntry, fence: Fence): Promise<boolean> {
  const { body, meta } = entry;
  const user = await verifySender(fence);
  if (!user) return false;
  if (asText(body.expectedActorId) !== (isShiftWrite(entry) ? fence.actor : actingHiringId(user))) {
    distrustIdentity();
    return false;
  }
  if (!(await isStillGranted(entry, user))) return false;
  if (meta.kind === "hiring-command" && !isCanonicallyEqual(body.expectedActor, commandActor(user))) {
    learnNewGrant();
    throw new Error(GRANT_CHANGED);
  }
  const reply = await requireProtocol(entry, fence.actor);
  if (meta.kind !== "task-create" || areAssigneesUnmoved(entry, reply)) return fence.holds();
  await failEntry(entry, "Исполнители или их города изменились. Проверьте задачу");
  return false;
}

export async function verifyScoped(entry: OutboxEntry, actor: string): Promise<boolean> {
  const fence = accessFence(actor);
  const family = familyOfRow(entry);
  const hooks = await loadHooks(entry.meta.kind);
  if (family === "shift" || (family === "cities" && entry.meta.kind !== "hiring-create"))
    return verifyInCities(entry, fence);
  if (!hooks.verify) throw new Error("Раздел не загрузился. Запись сохранена на устройстве");
  return hooks.verify(entry);
}
